// Whether there is a gap between two convex bodies, of which no more is known than their farthest point in any
// direction. All differences between a point of one and a point of the other make a convex body too, and the search
// closes in on its point nearest to the origin (the method of Gilbert, Johnson and Keerthi).
#pragma once

#include <array>

#include "cfiles/base/geometry/vec3.h"

// Up to three of the differences, and the point between them that is nearest to the origin.
class NearestSimplex {
 public:
  // Keeps only those that the new nearest point needs. It is the origin when they surround that.
  Vec3 Add(const Vec3 &point);

 private:
  std::array<Vec3, 3> corners;
  int count = 0;
};

// True only with a proof: a plane with more than `width` of room between the bodies. `a` and `b` give the farthest
// point in a unit direction. `way`, of unit length, is a guess at the direction from b to a, and becomes that plane's
// normal.
template <class FarthestOfA, class FarthestOfB>
bool convex_HasGap(FarthestOfA &&a, FarthestOfB &&b, double width, Vec3 &way) {
  constexpr int kMaxSteps = 50;
  NearestSimplex simplex;
  Vec3 normal = way;
  for (int step = 0; step < kMaxSteps; ++step) {
    const Vec3 difference = a(-normal) - b(normal);
    if (Dot(difference, normal) > width) return way = normal, true;
    const Vec3 nearest = simplex.Add(difference);
    const double distance = Length(nearest);
    if (distance <= width) break;
    normal = nearest / distance;
  }
  return false;
}
