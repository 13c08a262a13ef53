/*
 * Turns arcs and straight edges into polygons like those a mesh gives, and checks that
 * CADOutline_Fit finds the lines and arcs again. AppendArc lays out the chords, AsOutline disturbs
 * them, and Moved puts the result into a random plane. The fit replaces the outline in place, so
 * expected places are kept flat in the corners and taken through the same frame for measuring.
 */
#include "cfiles/cad/CADOutline.h"

#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using Points = std::vector<Vec3>;
constexpr double kTolerance = 0.04, kStraight = 0.03;

// Counter-clockwise, both ends included, in chords that come as near to the arc as a mesher may choose.
void AppendArc(Random &random, const Vec3 &centre, double radius, double from, double sweep, Points &points) {
  // The sagitta is how far a chord's middle falls short of the arc, radius * (1 - cos(half the
  // chord's angle)), which the next line solves for the angle. The cap of radius / 50 allows about
  // 0.4 radians a chord, so a full turn has at least 16.
  const double sagitta = std::min(random.Magnitude(0.001, kTolerance), radius / 50);
  const int chords = std::max(3, static_cast<int>(std::ceil(sweep / (2 * std::acos(1 - sagitta / radius)))));
  for (int i = 0; i <= chords; ++i) {
    const double angle = from + sweep * i / chords;
    points.push_back(centre + radius * Vec3{std::cos(angle), std::sin(angle), 0});
  }
}

// As meshes have them: points in the middle of lines and chords, and a beginning anywhere.
Owned<Trace> AsOutline(Random &random, const Points &corners) {
  Points points;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Vec3 &next = corners[(i + 1) % corners.size()];
    // Drops corners that coincide, as where two arcs of a slot meet or where the last point closes
    // on the first.
    if (Distance(corners[i], next) < 1e-9) continue;
    points.push_back(corners[i]);
    if (random.Chance(0.2)) points.push_back(Lerp(corners[i], next, random.Real(0.1, 0.9)));
  }
  std::ranges::rotate(points, points.begin() + random.Int(0, static_cast<int>(points.size()) - 1));
  return Polygon(points);
}

double DistanceFrom(const Trace &trace, const Vec3 &point) {
  double nearest = DBL_MAX;
  for (const TraceElement &element : trace_Elements(trace)) {
    nearest = std::min(nearest, trace_FitElement(element).ClosestPoint(point).distance);
  }
  return nearest;
}

TEST(CADOutline, ARimIsOneCircleWhereverItBegins) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const double radius = random.Magnitude(0.5, 100);
    Points corners;
    AppendArc(random, {}, radius, random.Real(0, 6), kTwoPi, corners);
    corners.pop_back();
    const CoordFrame frame = random.Frame(200);
    Owned<Trace> rim = Moved(*AsOutline(random, corners), frame);
    CADOutline_Fit(kTolerance, rim);
    // The beginning must not leave a seam that splits the rim into two arcs.
    ASSERT_EQ(ring_Count(*rim), 4) << "trial " << trial << " radius " << radius;
    const TraceElement circle = *trace_Elements(*rim);
    ASSERT_EQ(circle.kind, ElementKind::Circle);
    EXPECT_NEAR(trace_FitElement(circle).arc.radius, radius, 1e-5 * radius) << "trial " << trial;
  }
}

TEST(CADOutline, StraightEdgesStayStraightBetweenRoundCorners) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const double radius = random.Magnitude(0.5, 30), width = random.Magnitude(0.3, 100);
    const double height = random.Chance(0.3) ? 0 : random.Magnitude(0.3, 100);  // 0: a slot
    // In the order of the quarter arcs, from angle 0 on, so that the gaps between one arc's end
    // and the next one's start become the straight edges.
    const Vec3 centres[] = {{width, height}, {0, height}, {}, {width, 0}};
    Points corners;
    for (int i = 0; i < 4; ++i) AppendArc(random, centres[i], radius, i * kPi / 2, kPi / 2, corners);
    const CoordFrame frame = random.Frame(200);
    Owned<Trace> outline = Moved(*AsOutline(random, corners), frame);
    CADOutline_Fit(kTolerance, outline);
    // Four arcs and four lines make eight, which leaves two to spare.
    EXPECT_LE(trace_CountElements(*outline), 10) << "trial " << trial;
    for (const Vec3 &corner : corners) {
      ASSERT_LE(DistanceFrom(*outline, ToWorld(frame, corner)), kStraight) << "trial " << trial;
    }
    // Looks along the lower and upper edges between their ends, where an arc drawn across an edge
    // would bulge although it meets both corners.
    for (const double y : {-radius, height + radius}) {
      for (const double share : {0.25, 0.5}) {
        const double off = DistanceFrom(*outline, ToWorld(frame, {share * width, y, 0}));
        ASSERT_LE(off, kStraight) << "trial " << trial << " radius " << radius << " width " << width;
      }
    }
  }
}

TEST(CADOutline, RoundedCoordinatesLeaveAnArcWhole) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    Points corners;
    AppendArc(random, random.Point(50), random.Real(20, 100), random.Real(0, 6), random.Real(3, 5), corners);
    // Moves each coordinate by up to 0.0005, so the points no longer lie exactly on one circle.
    for (Vec3 &corner : corners) corner = {std::round(1000 * corner.x) / 1000, std::round(1000 * corner.y) / 1000, 0};
    Owned<Trace> segment = Polygon(corners);
    CADOutline_Fit(kTolerance, segment);
    // One arc and the chord that closes it, as the sweep stays below a full turn.
    EXPECT_EQ(trace_CountElements(*segment), 2) << "trial " << trial;
  }
}

TEST(CADOutline, AHexagonStaysOne) {
  Points corners;
  // All six corners lie on a circle of radius 3, but that passes the middle of a side by 3 * (1 -
  // cos 30°), about 0.4, ten times the tolerance.
  for (int i = 0; i < 6; ++i) corners.push_back({3 * std::cos(i * kPi / 3), 3 * std::sin(i * kPi / 3), 0});
  Owned<Trace> hexagon = Polygon(corners);
  CADOutline_Fit(kTolerance, hexagon);
  EXPECT_EQ(ring_Count(*hexagon), 7);
  EXPECT_FALSE(trace_HasArcs(*hexagon));
}

}  // namespace
