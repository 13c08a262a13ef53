/*
 * Makes curves and surfaces for tests: random ones that are still sound, and exact arcs, polygons
 * and revolved shapes from the nlib constructors. RandomKnots comes first for the random ones,
 * since the knots determine how many points have to be drawn. Whether weights vary is decided once
 * for a whole shape.
 */
#include "kits/nlib/splines.h"

#include "kits/nlib/construct.h"
#include "support/check.h"

namespace {

NlibKnots AnyKnots(Random &random, double range) {
  return RandomKnots(random, random.Int(1, 5), random.Int(1, 4), range, random.Chance(0.7));
}

}  // namespace

NlibKnots RandomKnots(Random &random, int degree, int spans, double range, bool clamped) {
  NlibKnots knots{degree};
  double at = 0;
  const auto addEnd = [&] {
    // Adds degree + 1 knots. Clamped ones share one value, while the others go on by 1 to 3.
    for (int i = 0; i <= degree; ++i) knots.values.push_back(at += i == 0 || !clamped ? random.Real(1, 3) : 0);
  };
  addEnd();
  for (int span = 1; span < spans; ++span) {
    knots.values.insert(knots.values.end(), random.Chance(0.3) ? random.Int(1, degree) : 1, at += random.Real(1, 3));
  }
  addEnd();
  const double low = knots.Low(), width = knots.High() - low;
  // Low becomes 0 and High becomes range; the outer knots of an unclamped end land beyond them.
  for (double &knot : knots.values) knot = (knot - low) / width * range;
  return knots;
}

NlibCurve RandomCurve(Random &random, double extent, double range) {
  NlibCurve curve{AnyKnots(random, range)};
  const bool rational = random.Chance();
  for (int i = 0; i < curve.knots.PointCount(); ++i) {
    curve.points.push_back(NlibPointAt(random.Point(extent), rational ? random.Real(0.5, 2) : 1));
  }
  return curve;
}

NlibSurface RandomSurface(Random &random, double size, double relief, const Vec3 &range) {
  NlibSurface surface{AnyKnots(random, range.x), AnyKnots(random, range.y)};
  const int rows = surface.u.PointCount(), columns = surface.v.PointCount();
  const bool rational = random.Chance();
  for (int i = 0; i < rows; ++i) {
    for (int j = 0; j < columns; ++j) {
      // Points shift by at most 0.2 of a step, so neighbours stay at least 0.6 apart and the net
      // does not fold over.
      const double x = (i + random.Real(-0.2, 0.2)) / (rows - 1), y = (j + random.Real(-0.2, 0.2)) / (columns - 1);
      const Vec3 position{x * size, y * size, random.Real(-relief, relief)};
      surface.net.push_back(NlibPointAt(position, rational ? random.Real(0.8, 1.25) : 1));
    }
  }
  return surface;
}

NlibCurve ArcCurve(const Vec3 &centre, double radius, double startDegrees, double endDegrees) {
  NlibCurve point;
  NlibSurface ring;
  EXPECT_OK(N_curpoi(centre + kAxisX * radius, point));
  EXPECT_OK(N_igs120(point, centre, centre + kAxisZ, startDegrees, endDegrees, ring));
  // The point was turned along v, so the first row of the net is the arc.
  return {ring.v, {ring.net.begin(), ring.net.begin() + ring.v.PointCount()}};
}

NlibCurve PolygonCurve(std::vector<Vec3> corners) {
  corners.push_back(corners.front());
  NlibCurve curve;
  EXPECT_OK(N_igs106(corners, curve));
  return curve;
}

NlibSurface Revolved(NlibCurve profile) {
  // Weighted coordinates can be swapped without dividing, as they share one weight.
  for (NlibPoint &point : profile.points) std::swap(point.weighted.y, point.weighted.z);
  NlibSurface surface;
  EXPECT_OK(N_igs120(profile, {}, kAxisZ, 0, 360, surface));
  return surface;
}

NlibSurface Placed(NlibSurface surface, const CoordFrame &frame) {
  // Moving the origin is no linear step on weighted coordinates, so they are divided, placed and
  // weighted again.
  for (NlibPoint &point : surface.net) point = NlibPointAt(ToWorld(frame, A_extpoc(point)), point.weight);
  return surface;
}
