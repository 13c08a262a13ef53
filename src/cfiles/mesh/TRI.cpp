/*
 * Answers questions about single triangles, some in space and some as seen from above, from the
 * corners and normal that the caller hands in. Apart from these it keeps one number, the model's
 * size, which is shared by all callers and is 1 until it is set.
 */
#include "cfiles/mesh/TRI.h"

#include "cfiles/curves/cv.h"

namespace {

double modelSize = 1;

}  // namespace

double tri_TwiceAreaXY(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2) { return std::abs(CrossXY(c1 - c0, c2 - c0)); }

bool tri_Normal(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2, Vec3 &normal) {
  // Measured in lengths of the first side, so that a small triangle is not taken for a flat one.
  const double side = Distance(c0, c1), unit = side > kZeroTolerance ? side : 1;
  const Vec3 product = Cross((c1 - c0) / unit, (c2 - c0) / unit);
  const double length = Length(product);
  // Put this way round, the test also turns away a length that is not a number.
  if (!(length > kZeroTolerance)) return false;
  normal = product / length;
  return true;
}

bool tri_ContainsPointXY(const Vec3 &point, const Triangle &triangle) {
  constexpr double kBorderShare = 1e-12;  // of the area, so that the triangle's size plays no part
  const auto &[c0, c1, c2] = triangle;
  const double twiceArea = tri_TwiceAreaXY(c0, c1, c2), border = kBorderShare * twiceArea;
  // One product for each side: all of one sign means inside, whichever way the triangle is wound.
  // A point on a side shared by two triangles is in neither.
  const auto [least, most] =
      std::minmax({CrossXY(c1 - c0, point - c0), CrossXY(c2 - c1, point - c1), CrossXY(c0 - c2, point - c2)});
  return twiceArea > kZeroTolerance && (least > border || most < -border);
}

std::vector<Vec3> tri_Above(double height, const Triangle &triangle) {
  std::vector<Vec3> left;
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = triangle[i], &b = triangle[(i + 1) % 3];
    if (a.z >= height) left.push_back(a);
    // The ends lie on different sides of the height, so the divisor can't be zero. Corner heights
    // 4, 4 and 0 cut at 2 leave four points; 0, 0 and 4 leave three.
    if ((a.z >= height) != (b.z >= height)) left.push_back(Lerp(a, b, (height - a.z) / (b.z - a.z)));
  }
  return left;
}

std::optional<Vec3> tri_PlaneHeightAt(const Vec3 &point, const Vec3 &planePoint, const Vec3 &normal) {
  if (std::abs(normal.z) < kPointTolerance) return std::nullopt;
  const double height = planePoint.z + DotXY(planePoint - point, normal) / normal.z;
  return Vec3{point.x, point.y, std::abs(height) < kPointTolerance ? 0 : height};
}

NearestPoint tri_ClosestPointTo(const Triangle &triangle, const Vec3 &normal, const Vec3 &point) {
  NearestPoint onSides{{}, DBL_MAX};
  int turns = 0;
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = triangle[i], &b = triangle[(i + 1) % 3];
    const double turn = Dot(Cross(b - a, point - a), normal);
    turns += (turn > 0) - (turn < 0);
    const Foot foot = cv_ClosestPointOnSegment(point, a, b);
    if (foot.distance < onSides.distance) onSides = {foot.point, foot.distance};
  }
  const double below = Dot(triangle[0] - point, normal);
  // Three turns of one sign put the foot inside the triangle; a zero turn leaves the answer to the
  // sides. The normal must have unit length, since the product with it is taken as a distance.
  return std::abs(turns) == 3 ? NearestPoint{point + normal * below, std::abs(below)} : onSides;
}

void tri_SetModelSize(double radius) { modelSize = radius > 0 ? radius : 1; }
double tri_ModelSize() { return modelSize; }
