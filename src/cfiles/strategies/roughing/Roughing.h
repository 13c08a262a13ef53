// Roughing takes the stock away round the part and inside it, and leaves the allowance. No rapid move touches material.
//
//   RoughWork.h     where the tool may stand, and what material is still there
//   RoughBorder.h   the walls and open sides of one area of a level
//   RoughArea.h     its passes                RoughEntries.h   the way into each, and the moves between them
//   RoughSteps.h    how deep they would cut
//
// Both drivers need the job's stock and its projection, else BadArgument, and keep the tool's centre within the
// regions, if there are any. NoToolpath when there is nothing to cut; they also fail as path_Run does, and with
// BadStepover.
#pragma once

#include "cfiles/strategies/PathRun.h"

enum class RoughStock {
  Whole,
  // What an earlier operation has left, projected with the allowance. A thin skin on the part is not worth a cut.
  Rest,
};

// Flat cuts, level by level. Fails as path_ComputeCutLevels does.
Status path_HorizontalRoughing(RoughStock stock, const PathJob &job, ClsToolpath &toolpath);

// Straight down and up again, at points along parallel lines.
Status path_PlungeRoughing(const PathJob &job, ClsToolpath &toolpath);

inline Status path_RequireStock(const PathJob &job) {
  const Projection *stock = job.stockProjection;
  return stock && stock->geom && stock->tool && bbox_IsValid(job.stock) ? Status::Ok : Status::BadArgument;
}
