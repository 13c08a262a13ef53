#include "cfiles/mesh/TRI.h"

#include "cfiles/base/bs.h"

double tri_TwiceAreaXY(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2) { return std::abs(CrossXY(c1 - c0, c2 - c0)); }

bool tri_Normal(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2, Vec3 &normal) {
  // Measured in lengths of the first side, so that a small triangle is not taken for a flat one.
  const double side = Distance(c0, c1), unit = side > kZeroTolerance ? side : 1;
  const Vec3 product = Cross((c1 - c0) / unit, (c2 - c0) / unit);
  const double length = Length(product);
  if (!(length > kZeroTolerance)) return false;
  normal = product / length;
  return true;
}

bool tri_ContainsPointXY(const Vec3 &point, const Triangle &triangle) {
  constexpr double kBorderShare = 1e-12;  // of the area, so that the triangle's size plays no part
  const auto &[c0, c1, c2] = triangle;
  const double twiceArea = tri_TwiceAreaXY(c0, c1, c2), border = kBorderShare * twiceArea;
  const auto [least, most] =
      std::minmax({CrossXY(c1 - c0, point - c0), CrossXY(c2 - c1, point - c1), CrossXY(c0 - c2, point - c2)});
  return twiceArea > kZeroTolerance && (least > border || most < -border);
}
