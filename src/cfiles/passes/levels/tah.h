// The heights at which an operation cuts, highest first, and what it keeps for each.
//
//   ZLevels levels;
//   QX_TRY(tah_ComputeStepDownLevels({.top = 0, .roughDepth = 10, .roughStep = 3}, {}, levels));  // -2.5 ... -10
//
// LevelCurves.h gathers the curves of a level, LevelsFromPart.h asks the part for depths and sides.
#pragma once

#include <span>

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/regions/tracenest.h"

struct ZLevel : ListNode<ZLevel> {
  double height = 0;
  // The trees borrow their boundaries from the lists, and carry the passes.
  TraceList regions;
  NestTree nest;
  TraceList finishRegions;  // the same once more, for finishing passes
  NestTree finishNest;
};

using ZLevels = List<ZLevel>;

// The first empties the list. The second keeps the levels, but of each only its height.
inline void tah_FreeLevels(ZLevels &levels) { bslist_FreeAll(levels); }
void tah_FreeLevelContents(ZLevels &levels);

inline constexpr int kMaxSteps = 100'000;
// How far above the top of an island it is cleared: enough for the island not to count there.
inline constexpr double kAboveIsland = 1e-5;

// The fewest steps that cover a length; 2.1 takes three of 0.7, whatever the rounding. 0 for a step of 0. BadArgument
// for a count below 0 or above kMaxSteps.
Status tah_CountSteps(double length, double step, int &count);

// Replaces `heights` by those below the top, down to the bottom. Without a table the steps are made equal. Else the
// heights of the table (highest first) are among them, and the stepping starts anew below each. BadArgument for a depth
// that the step does not cover in kMaxSteps.
Status tah_ComputeStepHeights(double top, double bottom, double step, std::span<const double> table,
                              ElemArray<double> &heights);

// Roughing from the top, then finishing below that, each in equal steps of at most its own.
struct StepDown {
  double top = 0;
  double roughDepth = 0, roughStep = 0;
  double finishDepth = 0, finishStep = 0;
};

// Appends the levels; without any depth, one at the top. Those of `islandTops` that lie between top and bottom get a
// level kAboveIsland above them. Fails as tah_CountSteps does.
Status tah_ComputeStepDownLevels(const StepDown &steps, std::span<const double> islandTops, ZLevels &levels);

// The same steps down to `bottom`, the finishing depth being the last of the way.
StepDown tah_StepDownTo(double bottom, StepDown steps);
