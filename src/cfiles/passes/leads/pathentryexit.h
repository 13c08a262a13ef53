// Leads for the pass lists of a 2.5-axis level: an approach and an entry before the first pass of each, an exit and a
// departure after its last. Each is a pass of its own (PassCodes.h). A level lead that would cut into a wall is made
// smaller, and left out where no size fits (SideLeads.h); so is a ramp without room (TAHOffset.h). Neither is a
// failure.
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
  // Cutter compensation is switched on by the approach line, and off by the departure. These lines lie clear of the
  // walls by the largest offset, and so does all that has no compensation.
  bool compensation = false;
  double largestOffset = 0;
  CutDirection direction = CutDirection::Climb;
  // The functions from here on may be empty.
  std::function<bool(const Trace &lead)> isBlocked;  // by more than those walls
  // Whether a level lead runs into the part; `onPass` is where it, or the lead that it prolongs, leaves its pass.
  std::function<bool(const Trace &lead, const Vec3 &onPass)> entersPart;
  // Whether a level lead takes more than its level's step.
  std::function<bool(const Trace &lead)> cutsTooDeep;
  // The least height at which a ramp begins at a place: above the material, or the tool would plunge to it.
  std::function<double(const Vec3 &place)> rampFrom;
  // For a region that the tool comes into from the air, in place of the test for an open side: whether it needs no ramp
  // to this start, and its level way in, if it has one. A ramp takes the place of a connection that begins there, also
  // of one that switches the compensation on.
  std::function<bool(const Vec3 &start, bool switchesOn, Owned<Trace> &way)> comesIn;
  // Asked where that gives no way: one that comes onto a closed first pass elsewhere and runs along it to its start.
  // May be empty, or give null.
  std::function<Owned<Trace>(const Trace &pass)> comesInAlong;
  std::function<void(const Vec3 &start)> plunges;  // called where it has no ramp either
  // Called for every end of a pass list that was to have a level lead and has no room for one, or none for the line
  // that switches the compensation.
  std::function<void(const NestNode &node)> hasNoRoom;
};

// Where the level leads of a closed pass don't fit, in any size, it gets another start if there is one at which they
// do. For lists of one pass.
void pathentryexit_MakeRoom(const LeadRules &rules, NestNode &node);

// The node's boundary is the border of the tool's centre, with the region on its left, or the curve of a profile.
// Aborted when the user cancels.
Status pathentryexit_AddEntriesToNode(const LeadRules &rules, NestNode &node);
Status pathentryexit_AddExitsToNode(const LeadRules &rules, NestNode &node);
Status pathentryexit_AddEntryExitToNode(const LeadRules &rules, NestNode &node);
// Every region, also those inside islands.
Status pathentryexit_AddEntryExitToTree(const LeadRules &rules, NestTree &tree);
