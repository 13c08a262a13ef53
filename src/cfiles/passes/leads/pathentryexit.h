// Leads for the pass lists of a 2.5-axis level: an approach and an entry before the first pass of each, an exit and a
// departure after its last. Each is a pass of its own (PassCodes.h). A level lead that would cut into a wall is made
// smaller, and left out where no size fits (SideLeads.h); so is a ramp without room (TAHOffset.h). Neither is a
// failure.
//
// If a list starts where the one before it ends, the tool stays down, and there are no leads between them. A list that
// opens with a connection comes in over cleared ground, and gets neither entry nor exit. `comesIn` can change that.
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
  // Cutter compensation is switched on by the approach line, and off by the departure. Both lead off the walls by the
  // largest offset. A level lead without compensation that begins that far from the walls stays so.
  bool compensation = false;
  double largestOffset = 0;
  CutDirection direction = CutDirection::Climb;
  // The functions from here on may be empty.
  std::function<bool(const Trace &lead)> isBlocked;  // by more than those walls
  // Whether a level lead runs into the part; `onPass` is where it, or the lead that it prolongs, leaves its pass.
  std::function<bool(const Trace &lead, const Vec3 &onPass)> entersPart;
  // Whether a level lead takes more than its level's step.
  std::function<bool(const Trace &lead)> cutsTooDeep;
  // The least height at which a ramp may begin at a place. It is above the material, for the tool plunges to the ramp.
  std::function<double(const Vec3 &place)> rampFrom;
  // Whether the tool gets to the start of a list without a ramp, and its level way there, if it needs one. Set this for
  // regions that the tool enters from the air: it replaces the test for an open side. If it is false, a connection that
  // opens the list is dropped, also one that switches the compensation on (`switchesOn`).
  std::function<bool(const Vec3 &start, bool switchesOn, Owned<Trace> &way)> comesIn;
  // Asked if `comesIn` is false: a way that comes onto the first pass elsewhere and runs along the pass to its start,
  // or null.
  std::function<Owned<Trace>(const Trace &pass)> comesInAlong;
  // Called for every end of a pass list that was to have a level lead and has no room for one, or none for the line
  // that switches the compensation.
  std::function<void(const NestNode &node)> hasNoRoom;
};

// Gives a closed pass another start if its level leads don't fit where it starts, in any size, but do elsewhere. Lists
// of several passes stay as they are.
void pathentryexit_MakeRoom(const LeadRules &rules, NestNode &node);

// These add the leads to the pass lists of a node. Its boundary is the border of the tool's centre, with the region on
// its left, or the curve of a profile. Aborted when the user cancels.
Status pathentryexit_AddEntriesToNode(const LeadRules &rules, NestNode &node);
Status pathentryexit_AddExitsToNode(const LeadRules &rules, NestNode &node);
Status pathentryexit_AddEntryExitToNode(const LeadRules &rules, NestNode &node);
// Adds the leads to every region of a tree, also to those inside islands.
Status pathentryexit_AddEntryExitToTree(const LeadRules &rules, NestTree &tree);
