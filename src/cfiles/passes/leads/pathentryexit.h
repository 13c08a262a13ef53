// Leads for the pass lists of a 2.5-axis level: an approach and an entry before the first pass of each, an exit and a
// departure after its last. Each is a pass of its own (PassCodes.h). A level lead that would cut into a wall is left
// out, and so is a ramp without room (TAHOffset.h); neither is a failure.
//
// A list that starts where the one before it ends is not left and entered again. One that opens with a connection comes
// in over cleared ground, and gets neither entry nor exit.
#pragma once

#include <functional>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/leads/EntryExitParams.h"
#include "cfiles/trace/regions/tracenest.h"

struct LeadRules {
  EntryExitParams params;
  const CurveIndex &walls;   // the part's own curves
  double touchDistance = 0;  // that the tool's centre keeps from them: its cut radius and the stock
  double tolerance = 0;      // by which a lead may come nearer
  double ceiling = 0;        // of ramps
  // Cutter compensation is switched on by the approach line, and off by the departure.
  bool compensation = false;
  CutDirection direction = CutDirection::Climb;
  bool startsAtWall = false;                         // with compensation, the first ramp then comes down away from it
  std::function<bool(const Trace &lead)> isBlocked;  // by more than those walls; may be empty
  // The least height at which a ramp to this start begins: above the material, or the tool would plunge to it. May be
  // empty.
  std::function<double(const Vec3 &start)> rampFrom;
};

// The node's boundary is the border of the tool's centre, with the region on its left, or the curve of a profile.
// Aborted when the user cancels.
Status pathentryexit_AddEntriesToNode(const LeadRules &rules, NestNode &node);
Status pathentryexit_AddExitsToNode(const LeadRules &rules, NestNode &node);
Status pathentryexit_AddEntryExitToNode(const LeadRules &rules, NestNode &node);
// Every region, also those inside islands.
Status pathentryexit_AddEntryExitToTree(const LeadRules &rules, NestTree &tree);
