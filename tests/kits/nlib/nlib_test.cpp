/*
 * Checks the nlib routines against results obtained in another way. Random surfaces are compared
 * with PointByDefinition, which sums over the whole net with the recursive BasisFunction.
 * Constructed shapes are put into the exact equations they should satisfy, a fitted curve is
 * probed at its knots, and unsound input must give NurbsFailed. The arcs, revolved and random
 * shapes come from splines.h, and Line adds a straight profile.
 */
#include <climits>
#include <functional>

#include "kits/nlib/construct.h"
#include "kits/nlib/sampling.h"
#include "kits/nlib/splines.h"
#include "support/check.h"

namespace {

// By the recursion that defines it.
double BasisFunction(const std::vector<double> &knots, int i, int degree, double t) {
  // The span is half open, so at the very end of the range the shares are all zero. That is why
  // the end is compared at range * (1 - 1e-13).
  if (degree == 0) return knots[i] <= t && t < knots[i + 1];
  const auto share = [&](int from) {
    const double width = knots[from + degree] - knots[from];
    // Knots that coincide have no width, and 0 takes the place of 0 / 0.
    return width > 0 ? (t - knots[from]) / width : 0;
  };
  return share(i) * BasisFunction(knots, i, degree - 1, t) +
         (1 - share(i + 1)) * BasisFunction(knots, i + 1, degree - 1, t);
}

Vec3 PointByDefinition(const NlibSurface &surface, const Vec3 &place) {
  NlibPoint sum{{}, 0};
  for (int i = 0; i < surface.u.PointCount(); ++i) {
    for (int j = 0; j < surface.v.PointCount(); ++j) {
      const double share = BasisFunction(surface.u.values, i, surface.u.degree, place.x) *
                           BasisFunction(surface.v.values, j, surface.v.degree, place.y);
      sum.weighted += surface.At(i, j).weighted * share;
      sum.weight += surface.At(i, j).weight * share;
    }
  }
  return A_extpoc(sum);
}

NlibCurve Line(const Vec3 &a, const Vec3 &b) {
  NlibCurve line;
  EXPECT_OK(N_igs106({{a, b}}, line));
  return line;
}

TEST(Nlib, EvaluatesAsTheDefinitionSays) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const Vec3 range{random.Magnitude(1e-3, 1e4), random.Magnitude(1e-3, 1e4)};
    const NlibSurface surface = RandomSurface(random, 10, 5, range);
    ASSERT_OK(E_surdef(surface));
    const Vec3 place{random.Real(0, range.x), random.Real(0, range.y)};
    Vec3 point;
    ASSERT_OK(N_surevn(surface, place, point));
    EXPECT_TRUE(IsNear(point, PointByDefinition(surface, place)));
    // Index 1 is the place evaluated singly above, index 2 the end of both ranges.
    const PointGrid grid = nlib_PointsAt(surface, {{0, place.x, range.x}}, {{0, place.y, range.y}});
    EXPECT_TRUE(IsNear(grid.At(1, 1), point));
    EXPECT_TRUE(IsNear(grid.At(2, 2), PointByDefinition(surface, range * (1 - 1e-13))));
    // A thousandth beyond the end must be refused, not clamped.
    EXPECT_EQ(N_surevn(surface, {range.x * 1.001, place.y}, point), Status::NurbsFailed);
  }
}

TEST(Nlib, RefusesWhatIsNotSound) {
  const std::function<void(NlibCurve &)> kFaults[] = {
      [](NlibCurve &c) { c.knots.degree = 0; },
      [](NlibCurve &c) { c.knots.degree = INT_MAX; },
      [](NlibCurve &c) { c.knots.values.pop_back(); },
      [](NlibCurve &c) { c.knots.values[3] = 2; },
      [](NlibCurve &c) { c.knots.values[3] = NAN; },
      [](NlibCurve &c) { std::ranges::fill(c.knots.values, 1); },
      [](NlibCurve &c) { c.points[1].weight = 0; },
      [](NlibCurve &c) { c.points[1].weight = -1; },
      [](NlibCurve &c) { c.points[1].weighted.y = INFINITY; },
  };
  // The circle is made anew for each fault, so that one fault cannot hide another; the index
  // printed tells which went unnoticed.
  for (const auto &spoil : kFaults) {
    NlibCurve curve = ArcCurve({}, 1);
    spoil(curve);
    EXPECT_EQ(E_curdef(curve), Status::NurbsFailed) << &spoil - kFaults;
  }
  NlibSurface surface;
  for (const double sweep : {0.0, 361.0, double(NAN)}) {
    EXPECT_EQ(N_igs120(Line(kAxisX, kAxisY), {}, kAxisZ, 10, 10 + sweep, surface), Status::NurbsFailed);
  }
  // Both points of the axis coincide, which leaves it without a direction.
  EXPECT_EQ(N_igs120(Line(kAxisX, kAxisY), {}, {}, 0, 90, surface), Status::NurbsFailed);
}

TEST(Nlib, ConstructorsAgreeWithTheExactShapes) {
  NlibSurface extruded, plane;
  // The circle starts at {3, 0, 0}, and {3, 0, 8} is where that point ends up, so the shift is 8
  // straight up.
  ASSERT_OK(N_igs122(ArcCurve({}, 3), {3, 0, 8}, extruded));
  // The corners form no parallelogram but all satisfy z = x + 1, so the surface must be flat.
  ASSERT_OK(N_cmsbil({0, 0, 1}, {4, 0, 5}, {1, 3, 2}, {6, 2, 7}, plane));
  const struct {
    NlibSurface surface;
    std::function<double(const Vec3 &)> miss;
    bool closedInU, closedInV;
  } kShapes[] = {
      {extruded, [](const Vec3 &p) { return LengthXY(p) - 3; }, true, false},
      {Revolved(Line({3, 0}, {3, 8})), [](const Vec3 &p) { return LengthXY(p) - 3; }, false, true},
      {Revolved(Line({0, 0}, {4, 8})), [](const Vec3 &p) { return LengthXY(p) - p.z / 2; }, false, true},
      {Revolved(ArcCurve({}, 5, -90, 90)), [](const Vec3 &p) { return Length(p) - 5; }, false, true},
      {Revolved(ArcCurve({7, 0}, 2)), [](const Vec3 &p) { return std::hypot(LengthXY(p) - 7, p.z) - 2; }, true, true},
      {plane, [](const Vec3 &p) { return p.z - p.x - 1; }, false, false},
  };
  Random random;
  for (const auto &[surface, miss, closedInU, closedInV] : kShapes) {
    for (int i = 0; i < 100; ++i)
      EXPECT_NEAR(miss(nlib_PointAt(surface, {random.Real(0, 1), random.Real(0, 1)})), 0, 1e-12);
    EXPECT_EQ(U_issurc(surface, kAlongU), closedInU);
    EXPECT_EQ(U_issurc(surface, kAlongV), closedInV);
  }
  // A quarter of the range in u is 90 degrees of the circle.
  EXPECT_TRUE(IsNear(nlib_PointAt(extruded, {0.25, 1}), {0, 3, 8}));
}

TEST(Nlib, RevolvesRightHandedInDegrees) {
  NlibSurface surface;
  ASSERT_OK(N_igs120(Line({1, 2, 0}, {5, 2, 0}), {7, 0, 0}, {9, 0, 0}, 90, 315, surface));
  // Turning by 90 degrees about a parallel of X takes y = 2 to z = 2. At 315 degrees y is 2 cos
  // 315 = sqrt(2) and z is 2 sin 315 = -sqrt(2).
  EXPECT_TRUE(IsNear(nlib_PointAt(surface, {0, 0}), {1, 0, 2}));
  EXPECT_TRUE(IsNear(nlib_PointAt(surface, {1, 1}), {5, std::sqrt(2), -std::sqrt(2)}));
}

TEST(Nlib, AFittedCurveGoesThroughItsPointsWithoutAKink) {
  Random random;
  std::vector<Vec3> points(7);
  for (Vec3 &point : points) point = random.Point(10);
  NlibCurve curve;
  ASSERT_OK(N_fitgcd(points, 3, kAxisY * 5, {}, curve));
  const std::vector<double> knots = nlib_KnotsInRange(curve.knots, 1);
  ASSERT_EQ(knots.size(), points.size());
  constexpr double kStep = 1e-6;
  const auto bend = [&](double t, double side) {
    const auto at = [&](int steps) { return nlib_PointAt(curve, t + side * steps * kStep); };
    // A second difference from samples on one side of t, so that the bend before a knot can be
    // compared with the one after it.
    return (at(0) - at(1) * 2 + at(2)) / Square(kStep);
  };
  for (std::size_t i = 0; i < points.size(); ++i) {
    EXPECT_TRUE(IsNear(nlib_PointAt(curve, knots[i]), points[i]));
    // No direction is given for the end, where the bend has to vanish instead. Dividing by 1e-12
    // magnifies rounding errors, hence the wide tolerance of 2.
    const Vec3 after = i + 1 < points.size() ? bend(knots[i], 1) : Vec3{};
    EXPECT_TRUE(i == 0 || IsNear(bend(knots[i], -1), after, 2)) << i;
  }
  EXPECT_TRUE(IsNear(UnitOrZero(nlib_PointAt(curve, kStep) - points[0]), kAxisY, 1e-3));
}

}  // namespace
