// One call of a 3-axis or 4th-axis driver: what it is given, what all drivers work out from that, and how their passes
// are linked.
//
//   Status path_SpiralMachining(const PathJob &job, ClsToolpath &toolpath) {
//     return path_Run("Spiral Machining", job, RegionNeed::Boundary, toolpath, [](PathRun &run) {
//       QX_TRY(WriteSpirals(run));  // calls path_Poll for every pass
//       return path_LinkRun(true, run);
//     });
//   }
//
// The drivers plan on a sampled field of tool tips (field/Field.h), and lay their passes onto the part
// (laying/PassLayer.h).
#pragma once

#include <span>

#include "cfiles/contact/projection/projline.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/machining/pathparams.h"
#include "cfiles/strategies/DriverFrame.h"
#include "cfiles/trace/regions/tracenest.h"

// All is borrowed, and in the machining frame.
struct PathJob {
  Owned<Projection> &projection;  // of the part
  const MopCutParams &cut;
  const MopEntryExitParams &entryExit;
  const MopClearanceParams &clearance;
  const TraceList &regions;               // may be empty
  const MillToolRecord *tool = nullptr;   // the operation's, where the projection was built for another
  BoundingBox stock;                      // empty for a driver that is not shown the stock
  Projection *stockProjection = nullptr;  // likewise; it may lie on the part's own meshes
  double samplingStep = 0;
  std::span<const double> cutLevels;        // given outright, in place of the block's steps
  const StandingStock *standing = nullptr;  // for a driver that is not shown the stock; null when none is known
  double roughStep = 0;                     // the deepest that stands in it
  // Pointwise, for every driver; empty when none is known. A projector on the part is slower after it, for it may have
  // to take its offsets back.
  StandingPointsFinder findStandingPoints = {};
  BoundingBox block = {};  // the stock's box, also for a driver that is not shown the stock
};

enum class RegionNeed {
  Optional = 0,  // closed boundaries
  Boundary = 1,  // at least one of them
  Curve = 2,     // at least one curve, open or closed, which the driver prepares itself
};

// The tool on the part, for all who look where it can stand.
struct TipProbe {
  LineProjector projector;  // for all who drop the tool (laying/Drops.h); each sets lines of its own
  double tolerance = 0;     // the mean: a tip may stand so far below where the projection puts it
  double radius = 0;        // the largest of the tool that cuts, without the allowance
};

struct PathRun : TipProbe {
  const PathJob &job;
  ClsToolpath &toolpath;
  const MopCutParams &cut = job.cut;
  MopEntryExitParams entryExit = job.entryExit;  // the run's own, as the linker reads it

  Owned<MillToolRecord> tool;  // without the allowance
  double allowance = 0;        // by which the projection's tool is grown; its tips hold it
  double stepover = 0;         // the driver's to set
  double linkClearance = 0;
  double transferHeight = 0;

  TraceList boundaries;  // as polylines
  NestTree regions;      // over them, each with its islands and oriented; empty when none was given
  double regionTop = 0;  // of the highest, also where a lower double stands for it

  bool boundariesCross = false;  // beyond the block and the part, where clamps are
  bool heldOffByShank = false;   // for a driver that leaves out what the shank can't reach; else the toolpath tells

  // Shares of the progress bar.
  double phaseStart = 0, phaseEnd = 1, shown = 0;

  Projection &projection() const { return *job.projection; }
};

// path_RunDriver round path_BeginRun and `work`, with a progress bar.
Status path_Run(std::string_view logName, const PathJob &job, RegionNeed need, ClsToolpath &toolpath,
                const std::function<Status(PathRun &)> &work);

// Fills a new run. BadArgument without a projection or the curves that are needed; BadTolerances; BadClearance; and the
// failures of trace_PrepareRegions.
Status path_BeginRun(RegionNeed need, PathRun &run);

// Sets the step-over that the cut block asks for. Scallops are those of a ball. BadStepover.
Status path_SetStepover(PathRun &run);

// The work that follows fills the progress bar from where it stands up to this share of it.
void path_BeginPhase(double end, PathRun &run);
// Shows which share of the phase is done; the bar never goes back. Aborted when the user has cancelled.
Status path_Poll(double done, PathRun &run);

// Replaces the placeholders, adds entry and exit, all tried against the part, and then fits arcs. NoToolpath when no
// move was written.
Status path_LinkRun(bool allowDirect, PathRun &run);

// For a projection on the part: how deep the block lets the tool go.
inline double path_LowestTipOf(const MopCutParams &cut) { return cut.useBottomZ ? cut.bottomZ : DBL_MAX; }

// Rebuilds the job's projection for the run's own tool. What the driver needs of the old one it must take first.
Status path_SwitchProjection(PathRun &run);
