// How far from the mouse a segment or a trace shows, in whole pixels of the 3D view.
#pragma once

#include <optional>

#include "cfiles/trace/trace.h"
#include "objects/Viewport.h"

// What is nearer than this is hit.
inline constexpr int kHitPixels = 5;

struct SegmentDistance {
  int pixels = 0;  // cut off
  double t = 0;    // of the nearest point: 0 at the start, 1 at the end
};

// A segment of up to one pixel counts as its start.
SegmentDistance PixelDistancePointSegment(WindowPoint start, WindowPoint end, WindowPoint point);

inline SegmentDistance PixelDistanceToSegment(const CViewport &camera, const Vec3 &a, const Vec3 &b,
                                              WindowPoint point) {
  return PixelDistancePointSegment(camera.PixelOf(a), camera.PixelOf(b), point);
}
inline SegmentDistance PixelDistanceToSegment3D(const CViewport &camera, const Vec3 &a, const Vec3 &b, const Vec3 &p) {
  return PixelDistanceToSegment(camera, a, b, camera.PixelOf(p));
}

// The point under the pixel on the first piece of the trace that is hit. Arcs are followed as closely as they are
// drawn.
std::optional<Vec3> PickTrace(const CViewport &camera, WindowPoint pixel, const Trace &trace);
