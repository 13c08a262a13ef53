// The part of a trimmed face that lies in a rectangle of the parameter plane. Handing it down a quadtree, halved at
// each split, leaves every leaf with its own small polygons; no point is ever asked whether it is inside.
#pragma once

#include <array>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/trace/trace.h"

// Places nearer to each other than this share of the parameter range are one.
inline constexpr double kSamePlaceShare = 1e-9;

// A closed polygon that does not repeat its first corner. The face lies to its left.
using TrimPolygon = std::vector<Vec3>;

TrimPolygon trim_PolygonOf(const Trace &loop);
// Negative for a hole.
double trim_SignedArea(const TrimPolygon &polygon);
// Whether it encloses more than that, be it in two halves of a figure eight whose signed areas cancel.
bool trim_Encloses(double area, const TrimPolygon &polygon);
BoundingBox trim_BoxOf(const TrimPolygon &polygon);

struct TrimCell {
  BoundingBox range;
  std::vector<TrimPolygon> polygons;
};

TrimCell trim_WholeCell(const BoundingBox &range);
// The cell of a face whose loops are these closed polylines. Points outside the range, or a hair inside, move onto its
// sides.
TrimCell trim_CellOfLoops(const BoundingBox &range, const TraceList &loops);

// The lower part and the upper one, at a coordinate of axis 0 or 1. Corners within `snap` of the line move onto it.
// Both parts get the very same points on the line, and neither keeps what only runs along it.
std::array<TrimCell, 2> trim_Halve(TrimCell cell, int axis, double at, double snap);

// Calls `visit(corner, part)` for each part of a cell that is split at `centre`, until one fails. The corner is that
// of a quadtree's child, and a half has two.
template <class Visit>
Status trim_ForEachPart(TrimCell cell, bool splitX, bool splitY, const Vec3 &centre, const Vec3 &snap, Visit &&visit) {
  auto [low, high] =
      splitX ? trim_Halve(std::move(cell), 0, centre.x, snap.x) : trim_Halve(std::move(cell), 1, centre.y, snap.y);
  if (splitX != splitY) {
    QX_TRY(visit(0, std::move(low)));
    return visit(2, std::move(high));
  }
  auto [lowerLeft, upperLeft] = trim_Halve(std::move(low), 1, centre.y, snap.y);
  auto [lowerRight, upperRight] = trim_Halve(std::move(high), 1, centre.y, snap.y);
  QX_TRY(visit(0, std::move(lowerLeft)));
  QX_TRY(visit(1, std::move(lowerRight)));
  QX_TRY(visit(2, std::move(upperRight)));
  return visit(3, std::move(upperLeft));
}
