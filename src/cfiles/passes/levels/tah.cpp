/*
 * Computes cutting heights in two separate ways: tah_ComputeStepHeights fills an array, with or
 * without a table, and tah_ComputeStepDownLevels makes levels from two depths and the island tops.
 * Both have their steps counted, and limited, by tah_CountSteps. The levels are gathered in a set
 * sorted from the highest down, so equal heights merge and islands may come in any order; the list
 * is touched only when all heights are known.
 */
#include "cfiles/passes/levels/tah.h"

#include <set>

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kRoundingSlack = 1 - 1e-6;  // the pages hand in floats

using Heights = std::set<double, std::greater<>>;

// The last is exactly `depth` below the top.
Status AddEqualSteps(double top, double depth, double step, Heights &heights) {
  int count = 0;
  QX_TRY(tah_CountSteps(depth, step, count));
  for (int i = 1; i <= count; ++i) heights.insert(top - depth * (double(i) / count));
  return Status::Ok;
}

// Drops the heights from a tolerance below the island's top to twice kAboveIsland above it, so
// that no two levels nearly coincide. As the set runs downwards, the higher bound comes first.
void AddIslandTop(double islandTop, Heights &heights) {
  heights.erase(heights.lower_bound(islandTop + 2 * kAboveIsland), heights.upper_bound(islandTop - kPointTolerance));
  heights.insert(islandTop + kAboveIsland);
}

// From 10 to 0 by 4 with a table of 7 and 5 this gives 7, 5, 1, 0: a round takes the entries
// within one step, and only a round without any makes a step of its own. The caller must have
// ruled out a step that does not lower the height.
void StepThroughTable(double top, double bottom, double step, std::span<const double> table,
                      ElemArray<double> &heights) {
  for (double current = top; current > bottom + kPointTolerance;) {
    const double start = current, next = current - step;
    for (const double entry : table) {
      const bool isBelow = entry < current - kPointTolerance;
      if (isBelow && entry > std::max(next, bottom) + kPointTolerance) current = array_Append(entry, heights);
    }
    if (current == start) current = array_Append(next > bottom + kPointTolerance ? next : bottom, heights);
  }
}

}  // namespace

void tah_FreeLevelContents(ZLevels &levels) {
  for (ZLevel &level : levels) level = {.height = level.height};
}

Status tah_CountSteps(double length, double step, int &count) {
  // The slack makes a quotient of 3.000001 count as 3 steps, not 4.
  const double steps = step == 0 ? 0 : std::ceil(length / step * kRoundingSlack);
  // Written as a negation so that NaN is refused too, before the cast to int, which is undefined
  // for values out of range.
  if (!(steps >= 0 && steps <= kMaxSteps)) return Status::BadArgument;
  count = static_cast<int>(steps);
  return Status::Ok;
}

Status tah_ComputeStepHeights(double top, double bottom, double step, std::span<const double> table,
                              ElemArray<double> &heights) {
  ElemArray<double> found;
  if (top - bottom > kPointTolerance) {
    int count = 0;
    // Also refuses a step so small that it is lost in rounding against the top; the loop over the
    // table would never end with it.
    if (!(top - step < top)) return Status::BadArgument;
    QX_TRY(tah_CountSteps(top - bottom, step, count));
    if (table.empty()) {
      // Counting down to 0 makes the last height exactly the bottom.
      for (int i = count - 1; i >= 0; --i) array_Append(bottom + (top - bottom) * i / count, found);
    } else {
      StepThroughTable(top, bottom, step, table, found);
    }
  } else {
    for (const double entry : table) array_Append(entry, found);
  }
  if (found.empty()) array_Append(bottom, found);
  heights = std::move(found);
  return Status::Ok;
}

Status tah_ComputeStepDownLevels(const StepDown &steps, std::span<const double> islandTops, ZLevels &levels) {
  Heights heights;
  const auto lowest = [&] { return heights.empty() ? steps.top : *heights.rbegin(); };
  QX_TRY(AddEqualSteps(steps.top, steps.roughDepth, steps.roughStep, heights));
  QX_TRY(AddEqualSteps(lowest(), steps.finishDepth, steps.finishStep, heights));
  const double bottom = lowest();
  // Changes the set only when neither depth gave a step; the top then becomes the single level.
  heights.insert(bottom);
  for (const double top : islandTops) {
    if (top < steps.top - kPointTolerance && top >= bottom - kPointTolerance) AddIslandTop(top, heights);
  }
  for (const double height : heights) bslist_Append(MakeOwned<ZLevel>(), levels)->height = height;
  return Status::Ok;
}

StepDown tah_StepDownTo(double bottom, StepDown steps) {
  const double depth = steps.top - bottom < kPointTolerance ? 0 : steps.top - bottom;
  // With a finishing depth of 1, a way of 10 is split into 9 and 1, while a way of 0.6 is
  // finishing alone.
  const bool roughs = depth >= steps.finishDepth + kPointTolerance;
  steps.roughDepth = roughs ? depth - steps.finishDepth : 0;
  if (!roughs) steps.finishDepth = depth;
  return steps;
}
