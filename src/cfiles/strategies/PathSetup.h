// What lies between an operation and a driver that works from the part (PathRun.h): the tool that is projected, the
// projections of part and stock, and the sampling step. A row of operations.cpp says which it needs:
//
//   OnPart<path_ValleyReMachining, PathSetup{.tool = ProjectedTool::ValleyReference, .fineStep = true}>
#pragma once

#include <span>

#include "cfiles/strategies/Job.h"
#include "cfiles/strategies/PathRun.h"

// For any but its own tool the driver starts on the other's projection, and goes on with path_SwitchProjection.
enum class ProjectedTool {
  Own,
  PlateauSubstitute,  // has a corner, so that its contact tells a floor from a wall
  HillSubstitute,     // a ball, whose contact follows the slope
  ValleyReference,    // the ball that went before
};

// How the driver is shown the stock.
enum class StockView {
  None,
  Plain,          // projected with the operation's tolerances
  WithAllowance,  // and with its allowance
};

struct PathSetup {
  ProjectedTool tool = ProjectedTool::Own;
  StockView stock = StockView::None;
  bool fineStep = false;  // two thirds of the sampling step
  bool needsPart = true;  // else a missing part counts as an empty one
  ProjectionMode mode = ProjectionMode::Grid;
};

using PathDriver = std::function<Status(const PathJob &job, ClsToolpath &toolpath)>;

// Brings the workpiece's projections up to date and calls the driver. BadArgument without the part or the stock that is
// needed; BadTolerances; and the failures of proj_CreateOrUpdate.
Status job_RunPathDriver(const PathDriver &driver, const PathSetup &setup, Job &job);

// Fails as MTOOL_Create does.
Status job_MakeProjectedTool(ProjectedTool which, const MopCutParams &cut, const MillToolRecord &tool,
                             double samplingStep, Owned<MillToolRecord> &made);

// Whether it works on what roughing has left, and knows only the part and what stands of the stock.
bool job_FinishesPart(MopType type);

// A new finishing starts above the steps that the last roughing before it has left: with its skim links, and where it
// begins to come down at the approach feed. Values that are larger stay, and so does any other operation.
void job_ClearRoughing(std::span<const MopRecord *const> earlier, bool metric, MopRecord &op);

// A reference ball that is no larger than the tool would have left it nothing: it becomes half as large again.
void job_RaiseReferenceDiameter(const MillToolRecord &tool, MopCutParams &cut);
