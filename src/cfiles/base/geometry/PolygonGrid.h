// Boost.Polygon works on whole numbers. On finer grids than this its unions of many triangles now and then come out
// empty, or damage the memory.
//
//   const PolygonGrid grid(box);
//   const Point corner = grid.PointAt<Point>(place);
#pragma once

#include <cmath>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/geometry/bs.h"

class PolygonGrid {
 public:
  // For what lies in this box, seen from above; points come back at this height.
  explicit PolygonGrid(const BoundingBox &box, double z = 0)
      : origin(InXY(bbox_Centre(box)) + kAxisZ * z),
        unit(std::max(LengthXY(bbox_Size(box)), kPointTolerance) / kStepsAlongDiagonal) {}

  template <class Point>
  Point PointAt(const Vec3 &place) const {
    const Vec3 steps = (place - origin) / unit;
    return {static_cast<int>(std::lround(steps.x)), static_cast<int>(std::lround(steps.y))};
  }

  template <class Point>
  Vec3 PlaceOf(const Point &point) const {
    return origin + Vec3{point.x() * unit, point.y() * unit, 0};
  }

  double LengthOf(double steps) const { return steps * unit; }
  double AreaOf(double squareSteps) const { return squareSteps * unit * unit; }

 private:
  static constexpr double kStepsAlongDiagonal = 1 << 22;

  Vec3 origin;
  double unit;
};
