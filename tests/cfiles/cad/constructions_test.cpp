// Random figures in planes of any slope, far from the origin: what is found touches what it should, and none is missed.
#include <gmock/gmock.h>

#include "cfiles/cad/CADGeomCnstr.h"
#include "cfiles/cad/CADLine.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using testing::DoubleNear;
// Wider than rounding at the origin would need, as the frames lie far from it.
constexpr double kNear = 1e-5;

// Figures are given flat and handed over in world coordinates. The circles that Radii finds are in
// the coordinates of plane instead, which that call sets too, so both members hold only for the
// latest call.
struct Construction : testing::Test {
  Vec3 At(const Vec3 &flat) const { return ToWorld(frame, flat); }
  FittedCurve Line(const Vec3 &a, const Vec3 &b) const { return {At(a), At(b)}; }
  FittedCurve Round(const Vec3 &centre, double radius) const {
    return CADGeomCnstr_NearestElement(*Moved(*Circle(centre, radius), frame), {});
  }
  Vec3 Anywhere() { return InXY(random.Point(50)); }
  Vec3 Way() { return UnitOrZero(Anywhere()); }

  // A point, a line or a circle that touches this circle.
  FittedCurve Touching(const Vec3 &centre, double radius) {
    const Vec3 way = Way(), touch = centre + way * radius, along = Cross(kAxisZ, way);
    // The sign chooses the side. For a circle of radius 5, own = 3 touches from outside, -3 lies
    // within it and -8 encloses it.
    const double own = random.Real(1, 30) * (random.Chance() ? 1 : -1);
    // A line of no length stands for a point. The true line starts 3 beyond the touching point, so
    // it has to be taken as endless for the circle to be found.
    const FittedCurve kinds[] = {Line(touch, touch), Line(touch + along * 3, touch + along * 9),
                                 Round(touch + way * own, std::abs(own))};
    return kinds[random.Int(0, 2)];
  }

  std::vector<double> Radii(const std::vector<FittedCurve> &entities) {
    EXPECT_OK(CADGeomCnstr_CircleTangent(entities, plane, circles));
    std::vector<double> radii;
    // Rounded to six decimals and sorted, so that tests can compare whole lists for equality.
    for (const TangentCircle &circle : circles) radii.push_back(std::round(circle.radius * 1e6) / 1e6);
    std::ranges::sort(radii);
    return radii;
  }

  Random random;
  CoordFrame frame = random.Frame(1000), plane;
  std::vector<TangentCircle> circles;
};

double Gap(const Vec3 &centre, double radius, const FittedCurve &entity) {
  if (entity.straight) {
    // For a point the direction is zero, nothing is subtracted, and what remains is the plain
    // distance from the centre to that point.
    const Vec3 away = centre - entity.start, way = UnitOrZero(entity.end - entity.start);
    return std::abs(Length(away - way * Dot(away, way)) - radius);
  }
  const double apart = Distance(centre, entity.Centre());
  // Circles touch from outside at the sum of their radii and from inside at the difference; the
  // better match counts.
  return std::min(std::abs(apart - radius - entity.arc.radius), std::abs(apart - std::abs(radius - entity.arc.radius)));
}

// Of the line with the circle where it ends on it.
double CosineAt(const Vec3 &end, const CandidateLine &line, const FittedCurve &circle) {
  EXPECT_NEAR(circle.ClosestPoint(end).distance, 0, kNear);
  // 0 means the line touches the circle there, 1 that it meets it squarely. The absolute value
  // makes the line's direction irrelevant.
  return std::abs(Dot(UnitOrZero(line.end - line.start), UnitOrZero(end - circle.Centre())));
}

TEST_F(Construction, ACircleIsFoundAgainFromWhatTouchesIt) {
  for (int trial = 0; trial < Trials(2000); ++trial) {
    frame = random.Frame(1000);
    const Vec3 centre = Anywhere();
    const double radius = random.Real(1, 30);
    const std::vector entities{Touching(centre, radius), Touching(centre, radius), Touching(centre, radius)};
    // Other circles may touch the same three figures, so the known one only has to be among those
    // found. Each of the others must touch all three as well.
    ASSERT_THAT(Radii(entities), testing::Contains(DoubleNear(radius, 1e-3))) << trial;
    EXPECT_LE(circles.size(), 8);
    for (const auto &[found, size] : circles) {
      for (const FittedCurve &entity : entities) EXPECT_LT(Gap(ToWorld(plane, found), size, entity), 2e-4) << trial;
    }
  }
}

TEST_F(Construction, KnownFiguresHaveAllTheirCircles) {
  using Sizes = std::vector<double>;
  // The triangle with sides 3, 4 and 5 has area 6 and half perimeter 6. Its inner circle has
  // radius 6 / 6, the outer ones 6 / 3, 6 / 2 and 6 / 1.
  EXPECT_EQ(Radii({Line({}, {3, 0}), Line({3, 0}, {0, 4}), Line({0, 4}, {})}), (Sizes{1, 2, 3, 6}));
  EXPECT_NEAR(circles[CADGeomCnstr_ChooseCandidate(circles, ToLocal(plane, At({1, 1.5}))).value()].radius, 1, kNear);
  // Parallels 4 apart fix the radius at 2, with one circle on each side of the slanted line. A
  // third parallel, as in the next case, leaves none.
  EXPECT_EQ(Radii({Line({}, {3, 0}), Line({0, 4}, {3, 4}), Line({}, {1, 1})}), (Sizes{2, 2}));
  EXPECT_EQ(Radii({Line({}, {3, 0}), Line({0, 4}, {3, 4}), Line({0, 7}, {1, 7})}), Sizes{});
  EXPECT_EQ(Radii({Round({}, 1), Round({10, 0}, 2), Round({3, 9}, 3)}).size(), 8);
  // A centre 4 above or below the origin is 5 from each circle's centre, which is 4 + 1.
  EXPECT_EQ(Radii({Round({-3, 0}, 1), Round({3, 0}, 1), Line({}, {})}), (Sizes{4, 4}));
  EXPECT_EQ(Radii({Line({}, {1, 0}), Line({}, {}), Line({0, 6}, {0, 6})}), Sizes{3});
  // With only two figures, the circle spans the shortest way from the point to the rim, 5 - 1, so
  // its radius is 2.
  EXPECT_EQ(Radii({Round({}, 5), Line({1, 0}, {1, 0})}), Sizes{2});
  EXPECT_EQ(CADGeomCnstr_CircleTangent({{Line({}, {}), Line({1, 1}, {1, 1}), Line({3, 3}, {3, 3})}}, plane, circles),
            Status::Collinear);
  EXPECT_EQ(CADGeomCnstr_CircleTangent({{Round({}, 1), Round({9, 0}, 1), Round({0, 9, 0.01}, 1)}}, plane, circles),
            Status::NotPlanar);
}

TEST_F(Construction, LinesBetweenCirclesTouchOrMeetSquarely) {
  for (int trial = 0; trial < Trials(500); ++trial) {
    frame = random.Frame(1000);
    const FittedCurve a = Round(Anywhere(), random.Real(1, 50)), b = Round(Anywhere(), random.Real(1, 50));
    const double apart = Distance(a.Centre(), b.Centre()), ra = a.arc.radius, rb = b.arc.radius;
    const struct {
      CandidateLines lines;
      int count, cosineAtA, cosineAtB;
    } cases[] = {{CADLine_TangentTo2(a, b), 2 * (apart > std::abs(ra - rb)) + 2 * (apart > ra + rb), 0, 0},
                 {CADLine_NormalTo2(a, b), 4, 1, 1},
                 {CADLine_NormalTangent(a, b), 4 * (apart > ra), 0, 1}};
    for (const auto &[lines, count, cosineAtA, cosineAtB] : cases) {
      EXPECT_EQ(lines.size(), count) << trial;
      for (const CandidateLine &line : lines) {
        EXPECT_NEAR(CosineAt(line.start, line, a), cosineAtA, kNear);
        EXPECT_NEAR(CosineAt(line.end, line, b), cosineAtB, kNear);
      }
    }
  }
}

TEST_F(Construction, LinesAtALineAndFromAPoint) {
  // Compares by index and by end, so the order of the candidates and their direction are part of
  // what is expected.
  const auto expect = [&](const CandidateLines &lines, const CandidateLines &flat) {
    ASSERT_EQ(lines.size(), flat.size());
    for (std::size_t i = 0; i < flat.size(); ++i)
      EXPECT_LT(Distance(lines[i].start, At(flat[i].start)) + Distance(lines[i].end, At(flat[i].end)), kNear);
  };
  const FittedCurve circle = Round({}, 3), beside = Line({5, 1}, {5, 2});
  expect(CADLine_NormalTo2(circle, beside), {{{3, 0}, {5, 0}}, {{-3, 0}, {5, 0}}});
  // This line runs through the circle's centre, and no candidate is expected.
  expect(CADLine_NormalTo2(circle, Line({1, 1}, {2, 2})), {});
  expect(CADLine_NormalTangent(circle, beside), {{{5, 3}, {0, 3}}, {{5, -3}, {0, -3}}});
  expect(CADLine_NormalTangent(Line({}, {2, 0}), beside), {{{2, 0}, {5, 0}}});
  expect(CADLine_NormalTangent(Line({}, {2, 1}), beside), {});
  // The line already touches the circle, so the candidate lies along it, from its nearer end to
  // the touching point.
  expect(CADLine_TangentTo2(Line({9, 3}, {4, 3}), circle), {{{4, 3}, {0, 3}}});
  expect(CADLine_TangentTo2(beside, circle), {});

  const Owned<Trace> round = Moved(*Circle({}, 3), frame);
  // The sides are 3, 4 and 5: the touching point is at x = 9 / 5 and y = 12 / 5, above or below by
  // the side asked for.
  expect({CADLine_TangentFrom(At({5, 0}), *round, TangentSide::Right).value()}, {{{5, 0}, {1.8, 2.4}}});
  expect({CADLine_TangentFrom(At({5, 0}), *round, TangentSide::Left).value()}, {{{5, 0}, {1.8, -2.4}}});
  EXPECT_FALSE(CADLine_TangentFrom(At({1, 0}), *round, TangentSide::Left));
  EXPECT_FALSE(CADLine_TangentFrom(At({5, 0, 1}), *round, TangentSide::Left));

  // The end is about 1.4 degrees off the normal at (0, 3), near enough to be drawn onto it.
  Vec3 end = At({0.1, 7});
  EXPECT_EQ(CADLine_SnapEnd(CADLine_FrameAt(*round, {}, At({0, 2})), end), LineSnap::Normal);
  EXPECT_LT(Distance(end, At({0, 7})), 0.002);
  const Owned<Trace> line = Moved(*Polyline({{}, {5, 0}}), frame);
  end = At({3.1, -4});
  // A straight line doesn't fix a plane, so the normal is passed along. The end may lie on the
  // other side of the line from the pick.
  EXPECT_EQ(CADLine_SnapEnd(CADLine_FrameAt(*line, frame.axes.z, At({3, 1})), end), LineSnap::Normal);
  EXPECT_LT(Distance(end, At({3, -4})), 0.002);
}

}  // namespace
