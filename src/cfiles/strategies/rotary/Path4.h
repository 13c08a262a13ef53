// The drivers for a machine with a rotary table.
//
// The machine turns the part, but the paths are planned as if the tool went round it, always pointing at the axis.
// Between two positions the station along the axis, the angle about it and the tip's distance from it all change at a
// steady rate. Every position has its tool axis, and a toolpath begins and ends at the clearance radius.
//
//   RotaryJobs.h  from an operation to these drivers     RotaryPieces.h  laying and writing passes
//   RotaryLinks.h the ways between them
#pragma once

#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/strategies/PathRun.h"

// All is borrowed, and in the machining frame.
struct RotaryJob {
  RotaryAxis axis;  // along X or Y, with the station 0 where that coordinate is 0
  JobBoxes boxes;
  const MopCutParams &cut;
  const MopEntryExitParams &entryExit;
  const MopClearanceParams &clearance;
};

// Turns the table about X or Y, after a move to the retract point if there is one.
void path_RotateTable(const std::optional<Vec3> &retractPoint, ClsTableAxis axis, const Vec3 &centre,
                      const MopRotateParams &rotation, ClsToolpath &toolpath);

// The projections are in collision mode. Both drivers fail as path_RunDriver and the rotary projectors do;
// BadTolerances; BadClearance.

// Rings about the axis or lines along it, in layers above the finished surface. BadAngleRange, BadSweepAngle;
// BadStepover, BadStepdown, BadZLevels; NoToolpath with a remark if the high station isn't above the low one, or if
// there is nothing of the part between them.
Status Path4_ParallelFinishing(const RotaryJob &job, Owned<Projection> &projection, ClsToolpath &toolpath);

// Along curves, at depths below them; with a projection, below where they fall onto the part. BadArgument without
// curves; NoToolpath with a remark for a number of passes below 1.
Status Path4_Engraving(const RotaryJob &job, const TraceList &curves, Projection *projection, double toolRadius,
                       ClsToolpath &toolpath);
