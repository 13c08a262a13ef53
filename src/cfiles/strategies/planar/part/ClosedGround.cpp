#include "cfiles/strategies/planar/part/ClosedGround.h"

#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr double kHair = 1e-5;
constexpr int kCornerSlices = 12;  // so that a ball enters a slope between two of them by less than 0.002 of its radius
constexpr std::size_t kMostSlices = 40;
constexpr double kSpared = 0.2;  // of the tolerance: by so much the tool may enter

// What the triangles of a round wall may stray from it.
double FacetTolerance() { return bs_GetTolerance(Tolerance::General); }

// How much nearer a wall may be if the tool only follows it.
double FollowingSlack() { return 0.8 * FacetTolerance(); }

// The height above its tip at which the tool has reached its full width.
double FullHeightOf(const MillToolRecord &tool) {
  const bool widens = tool.taperAngle > 0 || MTOOL_ShankRadius(tool) > tool.topRadius + kPointTolerance ||
                      !MTOOL_IsParametricKind(tool.shape);
  return widens ? tool.fluteLength + kHair : tool.cornerRadius;
}

bool IsClosedList(const TraceList &traces) {
  return std::ranges::all_of(traces, [](const TraceListNode &node) { return trace_IsClosedXY(*node.trace); });
}

}  // namespace

bool GroundBorder::IsOnWay(const TraceList &traces) const {
  const auto isHit = [&](const TraceListNode &node) {
    return area->index.IsNearer(*node.trace, distance - FollowingSlack()) ||
           path25_IsInRegion(trace_FirstPosition(*node.trace), area->outlines);
  };
  return std::ranges::any_of(traces, isHit);
}

bool GroundBorder::IsNear(const TraceList &traces) const {
  const auto isWithin = [&](const TraceListNode &outline) {
    return path25_IsInRegion(trace_FirstPosition(*outline.trace), traces);
  };
  return IsOnWay(traces) || (IsClosedList(traces) && std::ranges::any_of(area->outlines, isWithin));
}

ClosedGround::ClosedGround(const BoundingBox &lookedAt, const PlanarRun &planarRun)
    : within(lookedAt), run(planarRun), tolerance(planarRun.tolerance), fullHeight(FullHeightOf(planarRun.job.tool)) {}

void ClosedGround::Add(const Triangle &corners) {
  if (!bbox_Overlaps2D(tri_Box(corners), within)) return;
  const bool isUpright = !(tri_TwiceAreaXY(corners[0], corners[1], corners[2]) > 0);
  (isUpright ? upright : triangles).push_back(corners);
  box = bbox_Union(box, tri_Box(corners));
}

bool ClosedGround::MayGrow(const ToolPlace &place) const {
  return JustAbove(place.partFrom) < box.max.z && place.levelZ + fullHeight > place.partFrom;
}

double ClosedGround::AllowanceAt(const ToolPlace &place) const {
  const double nearer = place.hair > 0 ? std::max(place.hair, FollowingSlack()) : 0;
  return place.allowance - nearer - kSpared * tolerance;
}

// The heights of the slices of the part that are compared with the tool. They lie just below each change of the part,
// where it reaches farthest for how wide the tool is there, and close together beside the tool's round end. If that
// makes too many, they are spread evenly.
std::vector<double> ClosedGround::HeightsOfChange(double from, double to, double levelZ) const {
  std::set<double> heights{from};
  for (const Triangle &corners : triangles) {
    for (const Vec3 &corner : corners) {
      if (corner.z - kHair > from && corner.z - kHair < to) heights.insert(corner.z - kHair);
    }
  }
  if (to < box.max.z) heights.insert(to);
  const double cornerTop = std::min(levelZ + run.job.tool.cornerRadius, to);
  for (int i = 1; i < kCornerSlices && cornerTop > from; ++i) {
    heights.insert(from + (cornerTop - from) * i / kCornerSlices);
  }
  if (heights.size() <= kMostSlices) return {heights.begin(), heights.end()};
  std::vector<double> evenly;
  for (std::size_t i = 0; i <= kMostSlices; ++i) evenly.push_back(std::lerp(from, to, double(i) / kMostSlices));
  return evenly;
}

const CoveredArea &ClosedGround::AreaAbove(double height) {
  const auto [found, isNew] = areas.try_emplace(height);
  if (!isNew) return found->second;
  return found->second = path25_AreaAbove(height, triangles, tolerance);
}

TipContours &ClosedGround::ContoursAbove(double height) {
  const auto found = tips.find(height);
  if (found != tips.end()) return found->second;
  std::vector<Triangle> above;
  for (const std::vector<Triangle> *kind : {&triangles, &upright}) {
    for (const Triangle &corners : *kind) {
      path25_ForEachPieceAbove(height, corners, [&](const Triangle &piece) { above.push_back(piece); });
    }
  }
  return tips.try_emplace(height, within, above, run).first->second;
}

bool ClosedGround::AppendContour(const ToolPlace &place, std::vector<GroundBorder> &borders) {
  // What is lower than the tip is in no one's way, so one map serves all levels.
  const double from = JustAbove(place.partFrom);
  const double allowance = AllowanceAt(place), margin = std::max(allowance, 0.0);
  // The contour is drawn in, so that some distance is left to keep from it, as from a slice.
  const double inset = std::max(2 * FollowingSlack() - allowance, 0.0);
  const auto [found, isNew] = contours.try_emplace({from, place.levelZ, allowance});
  Contour &contour = found->second;
  if (isNew) {
    TipContours &traced = ContoursAbove(from);
    CoveredArea &inner = contour.inner;
    contour.isKnown = traced.At(place.levelZ, inset, inner.outlines, contour.byShank) == Status::Ok &&
                      traced.At(place.levelZ, margin - allowance, contour.closed, contour.byShank) == Status::Ok;
    inner.index = CurveIndex(inner.outlines);
  }
  if (!contour.isKnown) return false;
  if (!contour.closed.empty()) {
    borders.push_back({&contour.inner, allowance + inset, &contour.closed, margin, contour.byShank});
  }
  return true;
}

void ClosedGround::AppendBorders(const ToolPlace &place, std::vector<GroundBorder> &borders) {
  const double from = JustAbove(std::max(place.partFrom, place.levelZ));
  if (!(from < box.max.z)) return;
  const double to = std::max(from, place.levelZ + fullHeight);
  const bool widens = to > from, hasContours = !place.inHole && MTOOL_IsParametricKind(run.job.tool.shape);
  if (widens && hasContours && AppendContour(place, borders)) return;
  if (appsup_IsAbortRequested()) return;  // the next poll ends the work
  const std::size_t first = borders.size();
  const std::vector<double> heights = HeightsOfChange(from, to, place.levelZ);
  const bool areEven = heights.size() > kMostSlices;
  for (std::size_t i = 0; i < heights.size(); ++i) {
    const CoveredArea &area = AreaAbove(heights[i]);
    // Over an upright wall only the highest slice counts.
    if (borders.size() > first && borders.back().area->size - area.size <= Square(tolerance)) borders.pop_back();
    if (area.outlines.empty()) continue;
    const double height = heights[areEven ? std::min(i + 1, heights.size() - 1) : i] - place.levelZ;
    double radius = 0;
    if (MTOOL_CutRadiusAtHeight(run.job.tool, height, radius) != Status::Ok) continue;
    const double distance = radius + AllowanceAt(place);
    borders.push_back({&area, distance, &area.outlines, distance, MTOOL_IsShankWidest(run.job.tool, height)});
  }
}
