// The drivers of 2.5-axis milling: curves, a tool and a depth become a linked toolpath.
//
//   QX_TRY(path25_Pocketing({boxes, tool, cut, entryExit, clearance, regions}, toolpath));
//
// A failure leaves the toolpath empty: BadArgument without a curve, BadTolerances, BadStepover, BadStepdown, BadZLevels
// for a depth below 0, BadClearance, OpenLoop and SelfIntersecting for the curves, NoToolpath when the tool fits
// nowhere, Aborted.
//
// To write a driver, start at PlanarRun.h, which has what all drivers do. The folders beside it:
//
//   operations/ the drivers, each with what it alone needs
//   curves/     what curves mean to each other and to the part (StackedCurves.h), and which is cut first (InnerFirst.h)
//   levels/     the levels of an area (AreaLevels.h), what they have cut (LevelsAbove.h), their order (LevelWriter.h)
//   part/       what of the part the tool keeps off (PartInTheWay.h); what links are tried against (LinkFloors.h)
#pragma once

#include <functional>

#include "cfiles/machining/HoleEnds.h"
#include "cfiles/machining/pathparams.h"
#include "cfiles/trace/trace.h"

struct ClsToolpath;
struct DrillToolRecord;
struct Geom;
struct StandingStock;
struct StandingWindow;

// What a driver works from. Everything is borrowed, and in the machining frame.
struct PlanarJob {
  JobBoxes boxes;
  const MillToolRecord &tool;
  const MopCutParams &cut;
  const MopEntryExitParams &entryExit;
  const MopClearanceParams &clearance;
  const TraceList &regions;
  // Tells what is an island and, if the block asks for it, the depth and the side. May be null: then the typed depth
  // and side count. A thin tool is dropped onto the part, so a projection that the caller has of it goes stale.
  Geom *part = nullptr;
  double samplingStep = 0;  // the largest radius of that tool
  // Finds what earlier operations have left. It may overwrite the offsets in the part's meshes, and a toolpath whose
  // driver has called it goes out of date when an earlier operation changes. May be empty.
  std::function<Status(const StandingStock *&standing)> findStanding = {};
  // The same for all of the stock or a window of it, with the true height at each point of the map. May be empty.
  std::function<Status(const StandingWindow &window, StandingStock &points)> findStandingPoints = {};
  HoleDepthJudge judgeDepths = {};
  // Asks when the tool goes far below the stock. Call it once the toolpath is complete. May be empty.
  std::function<void()> doubtBelowStock = {};
};

// Clears everything around the islands. The tool comes in from the air, and runs out over the boundaries.
Status path25_Facing(const PlanarJob &job, ClsToolpath &toolpath);
// Clears only what a tool of `refToolDiameter` has left in facing, pocketing or profiling. NoToolpath if it has left
// nothing.
Status path25_ReMachining(const PlanarJob &job, ClsToolpath &toolpath);

// Clears everything inside the boundaries and outside their islands.
Status path25_Pocketing(const PlanarJob &job, ClsToolpath &toolpath);
// The same, and then finishes the walls down to `finishStock`.
Status path25_AdvancedPocketing(const PlanarJob &job, ClsToolpath &toolpath);

// Cuts beside each curve, open or closed, in passes that step in towards it.
Status path25_Profiling(const PlanarJob &job, ClsToolpath &toolpath);
// The same with roughing and finishing passes of their own widths and steps.
Status path25_AdvancedProfiling(const PlanarJob &job, ClsToolpath &toolpath);
// Whether the tool of a profile runs on the curves, not beside them.
bool path25_RunsOnCurves(const MopCutParams &cut);

// Mills a round hole about the centre of each curve: down a helix and out on a spiral, level by level. BadHoleDiameter,
// BadDrillDepth, BadHelixPitch, and BadArgument for a bad step-down.
Status path25_HolePocketing(const PlanarJob &job, ClsToolpath &toolpath);
// Mills a thread in or round each curve, from the curve's height down. BadHoleDiameter, and BadDrillDepth for a bad
// length.
Status path25_ThreadMilling(const PlanarJob &job, ClsToolpath &toolpath);

// Whether the thread's length and leads give the pitch of the tool, within 1 %. A tool without a pitch cuts any thread.
bool path25_HasPitchOf(const MillToolRecord &tool, const MopCutParams &cut);
// Makes the thread four turns long, in the pitch of the tool.
void path25_FitThread(const MillToolRecord &tool, MopCutParams &cut);

// Runs on the curves, or carves up to them (passes/engraving/Carving.h).
Status path25_Engraving(const PlanarJob &job, ClsToolpath &toolpath);
// Makes the milling tool that engraves as a hole-making tool does: with its point, or with a flat end.
Status path25_MakeEngravingTool(const DrillToolRecord &drill, Owned<MillToolRecord> &tool);
