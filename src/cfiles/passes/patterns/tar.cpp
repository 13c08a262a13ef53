/*
 * Clears each region with straight spokes round its centroid. The wheel reaches to the farthest
 * point of the boundary; its spokes are made in cutting order and clipped to the region, and only
 * then are the remaining parts put into pass lists, since whether two can be joined depends on
 * their clipped ends. Wall passes come last, and with them all lists are set to the level.
 */
#include "cfiles/passes/patterns/tar.h"

#include <bit>

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/passes/patterns/tas.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// Every second spoke ends half way to the centre, every second of the rest half way again, and so on: they are nowhere
// farther apart than at the rim.
double InnerRadius(int spoke, double size) {
  // With a size of 80, spokes 1 and 3 end at 40, spoke 2 at 20 and spoke 4 at 10. Spoke 0 has no
  // set bit to count up to, and reaches the centre itself.
  return spoke == 0 ? 0 : std::ldexp(size, -1 - std::countr_zero(unsigned(spoke)));
}

TraceList MakeSpokes(const PatternValues &values, bool oneWay, int count, const SpiralSize &wheel) {
  const bool outward = values.side == CutSide::Inside;
  const bool clockwise = outward != (values.direction == CutDirection::Conventional);
  TraceList spokes;
  for (int i = 0; i < count; ++i) {
    const double angle = (clockwise ? -kTwoPi : kTwoPi) * i / count;
    const Vec3 direction{std::cos(angle), std::sin(angle), 0};
    Vec3 from = wheel.centre + direction * InnerRadius(i, wheel.size), to = wheel.centre + direction * wheel.size;
    // The ends are laid out for an outward run. From the Outside they are swapped, and to and fro
    // every odd spoke does the opposite of the even ones.
    if (outward == (!oneWay && i % 2)) std::swap(from, to);
    bslist_Append(trace_MakeLineNode(from, to), spokes);
  }
  return spokes;
}

void ListSpokes(TraceList spokes, bool oneWay, NestNode &region) {
  const RegionGuard guard(region);
  for (TraceListNode &spoke : spokes) {
    TraceListHolder *last = oneWay ? nullptr : bslist_GetLast(region.passLists);
    const Vec3 &start = trace_FirstPosition(*spoke.trace);
    if (last && guard.HoldsLine(pattern_EndOf(*last), start)) {
      bslist_Append(pattern_Connection(pattern_EndOf(*last), start), last->traces);
      bslist_Append(pass_Make(kPassCut, std::move(spoke.trace)), last->traces);
    } else {
      pattern_OpenList(pass_Make(kPassCut, std::move(spoke.trace)), region.passLists);
    }
  }
}

Status MakeRadialPasses(const PatternValues &values, double levelZ, bool oneWay, int count, NestNode &region) {
  bslist_FreeAll(region.passLists);
  SpiralSize wheel;
  QX_TRY(tas_SizeRegion(values, levelZ, 1, region, wheel));
  if (count == 0 && values.stepover > kPointTolerance) {
    if (tah_CountSteps(kTwoPi * wheel.size, values.stepover, count) != Status::Ok) return Status::BadStepover;
  }
  // Also catches a count of 0 whose step-over was too small to divide by.
  if (count < 1 || count > kMaxSteps) return Status::BadStepover;
  TraceList spokes = MakeSpokes(values, oneWay, count, wheel);
  tas_ClipToRegion(region, spokes);
  ListSpokes(std::move(spokes), oneWay, region);
  tas_AddWallPasses(values, levelZ, region);
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

}  // namespace

// The count is handed on by value, so with 0 each region works out its own.
Status tar_MakeRadialPasses(const PatternValues &values, double levelZ, bool oneWay, int count, NestTree &tree) {
  return pattern_ForEachRegion(
      tree, [&](NestNode &region) { return MakeRadialPasses(values, levelZ, oneWay, count, region); });
}
