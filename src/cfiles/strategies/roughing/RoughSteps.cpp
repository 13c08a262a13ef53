#include "cfiles/strategies/roughing/RoughSteps.h"

#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr double kWidthThatCounts = 0.8;  // of the tool; beside walls it may shave more off
constexpr double kLittleMore = 0.1;       // of a step
constexpr std::size_t kNodesThatCount = 3;

}  // namespace

RoughSteps::RoughSteps(StandingStock before, const MillToolRecord &tool, double step)
    : standing(std::move(before)),
      radius(MTOOL_LargestRadius(tool)),
      figure(TPOS_FigureOf(tool).value_or(TPOS_Disc(radius))),
      cutter(TPOS_FigureOf(tool), standing),
      deepest(step) {}

// The tip that would just touch what stands; -DBL_MAX where that is no more than a step. Passes of many short elements
// need no look at each.
double RoughSteps::TopOver(const Vec3 &tip) {
  if (Distance(tip, last.tip) < radius / 4) return last.top;
  const HeightMap &map = standing.map;
  const double usual = tip.z + (1 + kLittleMore) * deepest;
  double highest = -DBL_MAX;
  std::size_t nodes = 0;
  // No tool is anywhere lower than at its tip.
  GBUFFSCAN_ForEachNodeNear(
      tip, tip, kWidthThatCounts * radius, map, [&](float height) { return height > usual; },
      [&](std::size_t node, double distance) {
        const double top = map.heights[node] - figure.HeightAt(distance);
        if (top <= usual) return;
        highest = std::max(highest, top);
        ++nodes;
      });
  last = {tip, nodes < kNodesThatCount ? -DBL_MAX : highest};
  return last.top;
}

double RoughSteps::TopOver(const TraceElement &element) {
  const FittedCurveXY curve = trace_FitElementXY(element);
  const double count = std::ceil(2 * trace_ElementLength(element) / radius);
  double top = -DBL_MAX;
  for (int i = 1; i <= count; ++i) {
    const Vec3 place = curve.PointAt(i / count);
    top = std::max(top, TopOver({place.x, place.y, std::min(element.Start().z, element.End().z)}));
  }
  return top;
}

bool RoughSteps::IsTooDeep(const TraceElement &element) { return TopOver(element) > -DBL_MAX; }

std::vector<double> RoughSteps::HeightsOver(const Trace &pass) {
  double top = -DBL_MAX;
  for (const TraceElement &element : trace_Elements(pass)) top = std::max(top, TopOver(element));
  const double own = trace_FirstPosition(pass).z, count = std::max(std::ceil((top - own) / deepest - kLittleMore), 1.0);
  std::vector<double> heights;
  for (int i = 1; i <= count; ++i) heights.push_back(std::lerp(top, own, i / count));
  return heights;
}

void RoughSteps::NoteCut(const TraceList &passes) {
  last = {};
  for (const TraceListNode &pass : passes) {
    const Owned<Trace> way = trace_StrokeArcs(standing.map.cellSize / 4, *pass.trace);
    for (const TracePoint &point : *way) cutter.GoTo(point.position);
  }
  cutter.Lift();
}
