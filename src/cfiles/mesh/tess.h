// Simple polygons cut into triangles, one ear after the other. Corners are known by their numbers in a table of
// points, and a triangle is three such numbers. The time grows at least with the square of the corners.
//
//   Owned<TessWork> work;  // kept from face to face
//   QX_TRY(tess_Triangulate(points, face, work));
//   for (const std::int32_t corner : work->RealTriangles()) ...
#pragma once

#include <span>

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/trace.h"

enum class CornerKind { Reflex = -1, Flat = 0, Convex = 2 };

struct TessVertex {
  Vec3 position;  // in the polygon's plane; z is 0
  std::int32_t number = 0;
  CornerKind kind = CornerKind::Flat;
};

struct TessWork;
void tess_Free(TessWork *&work);

struct TessWork {
  static constexpr auto kFree = &tess_Free;

  bool clockwise = false;  // in its plane
  int vertexCount = 0;     // still in the polygon
  Ring<TessVertex> polygon;

  // The real triangles, which wind AGAINST the polygon; then one without area for each corner that was removed because
  // it repeated its neighbour or lay on a line with both.
  ElemArray<std::int32_t> triangles;
  int realCount = 0;
  int removedCount = 0;

  std::span<const std::int32_t> RealTriangles() const { return {triangles.data(), std::size_t{3} * realCount}; }
};

// A planar polygon anywhere in space, which does not repeat its first corner. Makes `work` when it is null. Of a
// polygon that crosses itself a part may stay without triangles.
// BadArgument without points or for a number outside them; AlgorithmFailed when all corners lie on one line.
Status tess_Triangulate(const ElemArray<Vec3> &points, const ElemArray<std::int32_t> &polygon, Owned<TessWork> &work);

// The number of a trace's point lies in the low half of its spare field.
inline std::int32_t tess_GetVertexNumber(const TracePoint &point) { return static_cast<std::int32_t>(point.spare); }
inline void tess_SetVertexNumber(std::int32_t number, TracePoint &point) {
  point.spare = (point.spare >> 32 << 32) | static_cast<std::uint32_t>(number);
}

// A counter-clockwise loop of lines, seen from above, which loses the points that are clipped. Appends triangles that
// wind WITH it. A point on a side is used too, if need be by a triangle without area, so that no neighbour gets a
// crack.
void tess_TriangulateTrace(Trace &loop, ElemArray<std::int32_t> &triangles);
