// The axis about which the part turns in 4th-axis work, and the lines on which the tool comes at it.
#pragma once

#include "cfiles/base/geometry/bbox.h"

// The line from the axis through a query point, at right angles to the axis.
struct RadialLine {
  Vec3 query;
  Vec3 direction;  // of unit length, away from the axis
  Vec3 foot;       // on the axis

  // How far out a point lies, measured along this line; below 0 beyond the axis.
  double HeightOf(const Vec3 &point) const { return Dot(point - foot, direction); }
};

struct RotaryAxis {
  Vec3 point;
  Vec3 direction = kAxisX;  // of unit length

  double StationOf(const Vec3 &place) const { return Dot(place - point, direction); }
  Vec3 FootOf(const Vec3 &place) const { return point + direction * StationOf(place); }
  double RadiusOf(const Vec3 &place) const { return Distance(place, FootOf(place)); }
  // The distance of the box's farthest corner from the axis.
  double RadiusOf(const BoundingBox &box) const;

  // For a point on the axis it leads up, as nearly as it can.
  RadialLine LineThrough(const Vec3 &query) const;

  // X along the axis and Z along a radial direction.
  Matrix3 AxesFacing(const Vec3 &radial) const { return {direction, Cross(radial, direction), radial}; }
};
