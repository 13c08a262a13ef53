// The drivers of 2.5-axis milling: curves, a tool and a depth become a linked toolpath.
//
//   QX_TRY(path25_Pocketing({boxes, tool, cut, entryExit, clearance, regions}, toolpath));
//
// A failure leaves the toolpath empty: BadArgument without a curve, BadTolerances, BadStepover, BadStepdown, BadZLevels
// for a depth below 0, BadClearance, OpenLoop and SelfIntersecting for the curves, NoToolpath when the tool fits
// nowhere, Aborted.
//
// To write one: PlanarRun.h has what all do. Below it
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

// All is borrowed, and in the machining frame.
struct PlanarJob {
  JobBoxes boxes;
  const MillToolRecord &tool;
  const MopCutParams &cut;
  const MopEntryExitParams &entryExit;
  const MopClearanceParams &clearance;
  const TraceList &regions;
  // May be null: then it tells neither the depth nor the side, whatever the block asks of it. It also tells what an
  // island is. A thin tool is dropped onto it, so a projection that the caller has of it goes stale.
  Geom *part = nullptr;
  double samplingStep = 0;  // the largest radius of that tool
  // What earlier operations have left; the part's mesh offsets go stale. Who asks goes out of date with those
  // operations. May be empty.
  std::function<Status(const StandingStock *&standing)> findStanding = {};
  // A piece of it, closely.
  std::function<Status(const StandingWindow &window, StandingStock &points)> findStandingPoints = {};
  HoleDepthJudge judgeDepths = {};
  // Called when the toolpath is complete: asks where it goes far below the stock and the part.
  std::function<void()> doubtBelowStock = {};
};

// All around the islands: the tool comes in from the air, and passes over the boundaries.
Status path25_Facing(const PlanarJob &job, ClsToolpath &toolpath);
// Only what a tool of `refToolDiameter` has left in facing, pocketing or profiling; NoToolpath when that is nothing.
Status path25_ReMachining(const PlanarJob &job, ClsToolpath &toolpath);

// All inside the boundaries and outside their islands.
Status path25_Pocketing(const PlanarJob &job, ClsToolpath &toolpath);
// The same, and then the walls down to `finishStock`.
Status path25_AdvancedPocketing(const PlanarJob &job, ClsToolpath &toolpath);

// Beside each curve, open or closed, in passes that step in towards it.
Status path25_Profiling(const PlanarJob &job, ClsToolpath &toolpath);
// The same with roughing and finishing passes of their own widths and steps.
Status path25_AdvancedProfiling(const PlanarJob &job, ClsToolpath &toolpath);
// Whether either runs on the curves in place of beside them.
bool path25_RunsOnCurves(const MopCutParams &cut);

// A round hole about the centre of each curve: down a helix and out on a spiral, level by level. BadHoleDiameter,
// BadDrillDepth, BadHelixPitch, and BadArgument for a step-down that is none.
Status path25_HolePocketing(const PlanarJob &job, ClsToolpath &toolpath);
// A thread in or round each curve, from its height down. BadHoleDiameter; BadDrillDepth for the length.
Status path25_ThreadMilling(const PlanarJob &job, ClsToolpath &toolpath);

// Whether length and leads give the pitch of the tool, within 1 %. One without a pitch cuts any.
bool path25_HasPitchOf(const MillToolRecord &tool, const MopCutParams &cut);
// Four turns in its pitch.
void path25_FitThread(const MillToolRecord &tool, MopCutParams &cut);

// On the curves, or carving up to them (passes/engraving/Carving.h).
Status path25_Engraving(const PlanarJob &job, ClsToolpath &toolpath);
// The milling tool that engraves as a hole-making tool does: its point, or a flat end.
Status path25_MakeEngravingTool(const DrillToolRecord &drill, Owned<MillToolRecord> &tool);
