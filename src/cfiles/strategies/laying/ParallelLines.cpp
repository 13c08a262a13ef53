/*
 * Measures the region in a frame turned to the angle, spaces lines evenly over its height there,
 * and clips each one, back in world coordinates, to the region. The block's side decides where the
 * count starts, its direction which way a line runs. The caller's list is replaced only at the
 * end, so a failure or an abort leaves it as it was.
 */
#include "cfiles/strategies/laying/ParallelLines.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/cv.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClip.h"

namespace {

constexpr double kMostLines = 1e6;

// Whether a line runs along the angle or against it. In climb milling what is still to be cut lies on the right.
bool RunsForward(const MopCutParams &cut, int line) {
  if (cut.cutDirection == CutDirection::Mixed) return line % 2 == 0;
  return (cut.cutDirection == CutDirection::Climb) == (cut.cutSide == CutSide::Top);
}

}  // namespace

Status path_MakeParallelLines(const PathRun &run, double angle, const NestNode &region, std::vector<TraceList> &lines) {
  const Vec3 along = path_DirectionAt(angle);
  const CoordFrame frame{.axes = {along, LeftOf(along), kAxisZ}};
  const BoundingBox box = trace_GetBoundingBoxInFrame(&frame, *region.boundary);
  const double steps = std::max(std::ceil(bbox_Size(box).y / run.stepover - kPointTolerance), 1.0);
  // Written this way round so that a NaN is refused as well as an infinite count. It must come
  // before the count is used as a size.
  if (!(steps <= kMostLines)) return Status::BadStepover;
  std::vector<TraceList> made(static_cast<std::size_t>(steps) + 1);
  // Keeps the outermost lines off the border itself. The quarter of the height keeps the limits of
  // the clamp in order for a very flat region.
  const double inset = std::min(run.tolerance / 2, bbox_Size(box).y / 4);
  ElemArray<TraceIntersection> records;
  for (int i = 0; i <= steps; ++i) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const double share = run.cut.cutSide == CutSide::Top ? 1 - i / steps : i / steps;
    const double y = std::clamp(std::lerp(box.min.y, box.max.y, share), box.min.y + inset, box.max.y - inset);
    Vec3 from = ToWorld(frame, {box.min.x - run.radius, y, 0}), to = ToWorld(frame, {box.max.x + run.radius, y, 0});
    if (!RunsForward(run.cut, i)) std::swap(from, to);
    trace_ClipByRegion(*trace_MakeLineNode(from, to), region, records, made[i]);
  }
  lines = std::move(made);
  return Status::Ok;
}

void path_DefaultRegionTo(BoundingBox box, PathRun &run) {
  if (!run.regions.empty() || !bbox_IsValid(box)) return;
  bbox_ExpandBy(box, run.radius);
  bslist_Append(trace_MakeBoxRectangleNode(box), run.boundaries);
  tracenest_MakeNodes(run.boundaries, run.regions);
}

Vec3 path_DirectionAt(double degrees) {
  return {std::cos(degrees * kRadiansPerDegree), std::sin(degrees * kRadiansPerDegree), 0};
}
