#include "cfiles/contact/drop/ConvexGap.h"

namespace {

// The foot of the origin on the line or plane through some corners, where it lies between them.
struct Candidate {
  Vec3 foot;
  std::array<Vec3, 3> corners;
  int count = 0;  // none where it doesn't
};

Candidate OnSide(const Vec3 &a, const Vec3 &b) {
  const Vec3 way = b - a;
  const double along = -Dot(a, way), squaredLength = Dot(way, way);
  if (along <= 0 || along >= squaredLength) return {};
  return {a + way * (along / squaredLength), {a, b}, 2};
}

Candidate OnFace(const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  const Vec3 normal = Cross(b - a, c - a);
  const auto isInside = [&](const Vec3 &from, const Vec3 &to) { return Dot(Cross(from, to - from), normal) > 0; };
  if (!isInside(a, b) || !isInside(b, c) || !isInside(c, a)) return {};
  return {normal * (Dot(a, normal) / Dot(normal, normal)), {a, b, c}, 3};
}

bool SurroundOrigin(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
  const auto facesOrigin = [](const Vec3 &p, const Vec3 &q, const Vec3 &r, const Vec3 &apex) {
    const Vec3 normal = Cross(q - p, r - p);
    return Dot(normal, apex - p) * Dot(normal, -p) > 0;
  };
  return facesOrigin(a, b, c, d) && facesOrigin(a, b, d, c) && facesOrigin(a, c, d, b) && facesOrigin(b, c, d, a);
}

}  // namespace

// The new point was found in the direction of the origin, so it is always among those that are needed.
Vec3 NearestSimplex::Add(const Vec3 &point) {
  if (count == 3 && SurroundOrigin(corners[0], corners[1], corners[2], point)) return {};
  Candidate nearest{point, {point}, 1};
  const auto consider = [&](const Candidate &other) {
    if (other.count > 0 && Dot(other.foot, other.foot) < Dot(nearest.foot, nearest.foot)) nearest = other;
  };
  for (int i = 0; i < count; ++i) {
    consider(OnSide(point, corners[i]));
    for (int j = 0; j < i; ++j) consider(OnFace(point, corners[i], corners[j]));
  }
  corners = nearest.corners;
  count = nearest.count;
  return nearest.foot;
}
