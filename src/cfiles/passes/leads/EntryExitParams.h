// The leads of a 2.5-axis operation. Each type of operation keeps them in other fields of its entry/exit block; here
// they have one form. Angles are in radians.
#pragma once

#include "cfiles/machining/MopParams.h"

// Down into the material.
struct RampLead {
  MaterialEntry kind = MaterialEntry::None;  // one of the three ramps, or None
  double angle = 0, height = 0;
  double legLength = 0;  // of a LinearRamp
  double helixRadius = 0;
};

// Level, between the pass and the side of it that is away from the wall.
struct SideLead {
  LeadKind kind = LeadKind::None;  // only Line and Arc make one
  double length = 0, angle = 0;    // of a line; 0 is in line with the pass
  double radius = 0;               // of a quarter circle

  bool IsWanted() const;
};

struct EntryExitParams {
  // In the order in which the tool takes them.
  double approachHeight = 0;  // straight down
  SideLead approach, entry;
  RampLead ramp;
  SideLead exit, departure;

  bool onEveryLevel = false;  // of a profile; else only its first is entered and its last left
};

// For Pocketing, Profiling, Facing and Engraving; any other type has no leads.
EntryExitParams pathentryexit_GetEntryExitParams(MopType type, const MopEntryExitParams &block);
