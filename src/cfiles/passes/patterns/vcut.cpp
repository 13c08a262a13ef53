#include "cfiles/passes/patterns/vcut.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/PassLink.h"

namespace {

// Shares of the step-over.
constexpr double kOffSide = 0.001;   // at least: no line lies on a straight side
constexpr double kOffCorner = 1e-5;  // nor runs through a corner

// In the frame of the lines, in which these run along x.
std::vector<double> SortedCornerHeights(const CoordFrame &frame, const NestNode &region) {
  std::vector<double> heights;
  for (const Trace *border : tracenest_RegionBoundaries(region, region.children)) {
    for (const TracePoint &point : *border) heights.push_back(ToLocal(frame, point.position).y);
  }
  std::ranges::sort(heights);
  return heights;
}

// Spreads lines evenly between two heights, from the bottom up. The first and the last keep off the sides: a side may
// only be straight within the tolerance, and a line on it would end early on one level, and leave the next one twice
// the depth there.
Status SpreadLines(double low, double high, const PatternValues &values, std::vector<double> &heights) {
  const double step = values.stepover, offSide = std::max(kOffSide * step, std::min(values.tolerance, step / 10));
  if (high - low < 2 * offSide) {
    heights = {(low + high) / 2};
    return Status::Ok;
  }
  int gaps = 0;
  if (tah_CountSteps(high - low, step, gaps) != Status::Ok) return Status::BadStepover;
  for (int i = 0; i <= gaps; ++i) heights.push_back(low + (high - low) * i / gaps);
  heights.front() += offSide;
  heights.back() -= offSide;
  return Status::Ok;
}

void AvoidCorners(const std::vector<double> &corners, double step, std::vector<double> &heights) {
  const double middle = (heights.front() + heights.back()) / 2;
  for (double &height : heights) {
    const auto corner = std::ranges::lower_bound(corners, height - kPointTolerance);
    if (corner == corners.end() || *corner > height + kPointTolerance) continue;
    height += std::copysign(kOffCorner * step, middle - height);
  }
}

Status MakeLines(const PatternValues &values, const NestNode &region, TraceList &lines) {
  const Vec3 along{std::cos(values.angle), std::sin(values.angle), 0};
  const CoordFrame frame{{0, 0, trace_FirstPosition(*region.boundary).z}, {along, LeftOf(along), kAxisZ}};
  const BoundingBox box = trace_GetBoundingBoxInFrame(&frame, *region.boundary);
  std::vector<double> heights;
  QX_TRY(SpreadLines(box.min.y, box.max.y, values, heights));
  AvoidCorners(SortedCornerHeights(frame, region), values.stepover, heights);
  const bool fromTop = values.side == CutSide::Top;
  if (fromTop) std::ranges::reverse(heights);
  const double beyond = values.stepover + 2 * bs_GetTolerance(Tolerance::General);
  double from = box.min.x - beyond, to = box.max.x + beyond;
  if (fromTop != (values.direction == CutDirection::Climb)) std::swap(from, to);
  for (const double y : heights) {
    bslist_Append(trace_MakeLineNode(ToWorld(frame, {from, y, 0}), ToWorld(frame, {to, y, 0})), lines);
  }
  return Status::Ok;
}

// Puts each cut into a list of its own. Each start gets its own ramp then; in one list the tool would plunge beside the
// last cut.
List<TraceListHolder> OneListEach(List<PassChain> chains) {
  List<TraceListHolder> lists;
  for (PassChain &chain : chains) {
    while (!chain.traces.empty()) pattern_OpenList(bslist_PopHead(chain.traces), lists);
  }
  return lists;
}

}  // namespace

Status vcut_HatchRegion(const PatternValues &values, const NestNode &region, List<TraceListHolder> &lists) {
  bslist_FreeAll(lists);
  if (!(values.stepover >= kPointTolerance)) return Status::BadArgument;
  TraceList lines;
  QX_TRY(MakeLines(values, region, lines));
  ElemArray<TraceIntersection> crossings;
  PassPieces borderPieces, cuts;
  QX_TRY(tracegraph_ClipPassesByRegion(region, crossings, lines, borderPieces, cuts));
  if (appsup_CheckAbort()) return Status::Aborted;
  if (values.direction == CutDirection::Mixed) {
    tracegraph_LinkPassesZigzag(cuts, borderPieces, lists);
  } else {
    tracegraph_LinkPassesOneWay(false, cuts, borderPieces, lists);
    lists = OneListEach(std::move(lists));
  }
  pattern_AddWallPasses(values, region, lists);
  return Status::Ok;
}
