/*
 * Finds how far a box reaches from the rotation axis, and the radial line on which a drop at a
 * query point runs.
 */
#include "cfiles/contact/rotary/RotaryAxis.h"

#include "cfiles/base/geometry/bs.h"

double RotaryAxis::RadiusOf(const BoundingBox &box) const {
  double radius = 0;
  for (const double x : {box.min.x, box.max.x}) {
    for (const double y : {box.min.y, box.max.y}) {
      radius = std::max({radius, RadiusOf(Vec3{x, y, box.min.z}), RadiusOf(Vec3{x, y, box.max.z})});
    }
  }
  return radius;
}

RadialLine RotaryAxis::LineThrough(const Vec3 &query) const {
  const Vec3 foot = FootOf(query);
  const auto outwards = [&](const Vec3 &v) { return UnitOrZero(v - direction * Dot(v, direction), kPointTolerance); };
  Vec3 radial = outwards(query - foot);
  // A query on the axis has no outward direction, so Z without its part along the axis stands in,
  // or X when the axis itself runs along Z.
  if (radial == Vec3{}) radial = outwards(kAxisZ);
  if (radial == Vec3{}) radial = outwards(kAxisX);
  return {query, radial, foot};
}
