/*
 * Measures in whole window pixels how near the mouse is to a segment, and walks a trace piece by
 * piece to find the first hit.
 */
#include "objects/HitTests.h"

#include <algorithm>

#include "cfiles/trace/TraceStroke.h"

SegmentDistance PixelDistancePointSegment(WindowPoint start, WindowPoint end, WindowPoint point) {
  // Converted to double before subtracting, so that distant pixels can't overflow an int.
  const auto fromStart = [&](WindowPoint to) { return Vec3{double(to.x) - start.x, double(to.y) - start.y, 0}; };
  const Vec3 along = fromStart(end), to = fromStart(point);
  const double lengthSquared = Dot(along, along);
  const double t = lengthSquared <= 1 ? 0 : std::clamp(Dot(to, along) / lengthSquared, 0.0, 1.0);
  // Capped before the cast, since a double beyond the range of int has no defined conversion.
  return {static_cast<int>(std::min(Distance(to, along * t), 2e9)), t};
}

std::optional<Vec3> PickTrace(const CViewport &camera, WindowPoint pixel, const Trace &trace) {
  const Owned<Trace> stroked = trace_StrokeArcs(camera.WorldLengthOfPixels(0.5), trace);
  const Vec3 *previous = nullptr;
  for (const TracePoint &point : *stroked) {
    const Vec3 *from = std::exchange(previous, &point.position);
    // The first point only starts a piece, unless it is the sole one; then it is tested as a
    // segment of no length.
    if (!from && &point != &stroked->back()) continue;
    if (!from) from = previous;
    const SegmentDistance distance = PixelDistanceToSegment(camera, *from, point.position, pixel);
    if (distance.pixels < kHitPixels) return Lerp(*from, point.position, distance.t);
  }
  return std::nullopt;
}
