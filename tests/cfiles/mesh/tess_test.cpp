/*
 * Checks the triangulation of polygons given as index lists or as traces. Random polygons are
 * built flat and counter-clockwise, then placed in space; the returned triples are judged by
 * Covers on the flat corners, so its tolerances do not depend on scale or frame. Fixed cases pin
 * down the order of the triples and the refusals, and random tangles check only the bounds on the
 * counts.
 */
#include "cfiles/mesh/tess.h"

#include <numeric>

#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using Points = std::vector<Vec3>;
using Numbers = std::vector<std::int32_t>;

Status Triangulate(const Points &corners, Owned<TessWork> &work) {
  ElemArray<Vec3> points;
  ElemArray<std::int32_t> polygon;
  points.elements = corners;
  polygon.elements.resize(corners.size());
  // The polygon visits the points in their given order, so the resulting triples index the corners
  // directly.
  std::iota(polygon.begin(), polygon.end(), 0);
  return tess_Triangulate(points, polygon, work);
}

// Counter-clockwise: a star, or columns on a grid, of which many corners are in line or straight.
Points RandomPolygon(Random &random, int size) {
  Points corners;
  if (random.Chance()) {
    corners = Positions(*RandomLoop(random, 4 * size, {}, 10, 0));
    // The loop ends on its first point again, while corner lists here do not repeat it.
    corners.pop_back();
  } else {
    for (const int side : {1, -1}) {
      for (int column = 0; column < size; ++column) {
        // The first pass runs along the bottom from left to right, the second along the top from
        // right to left. Size 1 gives a rectangle.
        const double x = side > 0 ? column : size - column, y = -side * random.Int(1, 3);
        // When neighbouring columns are equally high, the corner is already there. It stays once,
        // in the middle of a straight line.
        if (corners.empty() || corners.back() != Vec3{x, y}) corners.push_back({x, y});
        corners.push_back({x + side, y});
      }
    }
  }
  // Any corner may come first, so the result cannot lean on a convenient start.
  std::ranges::rotate(corners, corners.begin() + random.Int(0, corners.size() - 1));
  return corners;
}

// Triangles that were clipped off a polygon cover it exactly when none is turned over and their areas add up.
testing::AssertionResult Covers(const Points &corners, std::span<const std::int32_t> triples, int winding) {
  double sum = 0;
  for (std::size_t i = 0; i < triples.size(); i += 3) {
    const Vec3 &a = corners[triples[i]], &b = corners[triples[i + 1]], &c = corners[triples[i + 2]];
    sum += std::abs(CrossXY(b - a, c - a)) / 2;
    // The winding is 1 for counter-clockwise triples and -1 for clockwise ones; a tiny negative
    // area passes as rounding.
    if (winding * CrossXY(b - a, c - a) < -1e-9) return testing::AssertionFailure() << "turned over at " << a;
  }
  const double missing = std::abs(SignedArea(*Polygon(corners))) - sum;
  return std::abs(missing) < 1e-8 ? testing::AssertionSuccess() : testing::AssertionFailure() << "missing " << missing;
}

TEST(Tess, CoversAPolygonOfAnySizeAnywhereInSpace) {
  Random random;
  Owned<TessWork> work;
  for (int trial = 0; trial < Trials(4000); ++trial) {
    // The first trial takes one large polygon, the others small ones.
    Points flat = RandomPolygon(random, trial == 0 ? 100 : random.Int(1, 12)), placed;
    const int winding = random.Chance() ? 1 : -1;
    if (winding < 0) std::ranges::reverse(flat);
    const double scale = trial % 2 ? 1 : random.Magnitude(1e-4, 1e3);
    const CoordFrame frame = trial % 4 == 1 ? CoordFrame{} : random.Frame(100 * scale);
    for (const Vec3 &corner : flat) placed.push_back(ToWorld(frame, corner * scale));
    ASSERT_OK(Triangulate(placed, work));
    // The winding is negated because tess_Triangulate returns triangles that run against the
    // polygon's direction.
    ASSERT_TRUE(Covers(flat, work->RealTriangles(), -winding)) << "trial " << trial << ", scale " << scale;
    // Cutting n corners down takes n - 2 triangles, whether they are real or belong to removed
    // corners.
    ASSERT_EQ(work->realCount + work->removedCount + 2, std::ssize(flat));
  }
}

TEST(Tess, PutsRemovedCornersBehindTheRealTriangles) {
  const struct {
    Points corners;
    Numbers triples;
    int real;
  } cases[] = {
      {{{0, 0}, {2, 0}, {2, 2}, {0, 2}}, {3, 2, 1, 3, 1, 0}, 2},
      {{{0, 0}, {2, 0}, {2, 0}, {2, 2}, {0, 2}}, {4, 3, 1, 4, 1, 0, 2, 3, 1}, 2},
      {{{0, 0}, {1, 0}, {2, 0}, {2, 2}, {0, 2}}, {4, 3, 2, 4, 2, 0, 1, 2, 0}, 2},
  };
  Owned<TessWork> work;
  for (const auto &c : cases) {
    ASSERT_OK(Triangulate(c.corners, work));
    EXPECT_EQ(work->triangles.elements, c.triples);
    EXPECT_EQ(work->realCount, c.real);
  }
  // All three points lie on one line, so the polygon has no plane.
  EXPECT_EQ(Triangulate({{0, 0, 0}, {1, 1, 1}, {3, 3, 3}}, work), Status::AlgorithmFailed);
  EXPECT_EQ(Triangulate({}, work), Status::BadArgument);
  ElemArray<Vec3> points;
  ElemArray<std::int32_t> polygon;
  points.elements = {{0, 0}, {1, 0}, {0, 1}};
  // Index 3 lies just past the three points.
  polygon.elements = {0, 1, 3};
  EXPECT_EQ(tess_Triangulate(points, polygon, work), Status::BadArgument);
}

TEST(Tess, PromisesNoMoreThanItMadeOfATangle) {
  Random random;
  Owned<TessWork> work;
  for (int trial = 0; trial < Trials(5000); ++trial) {
    Points corners(random.Int(1, 12));
    // Few possible positions make repeated corners, crossings and straight runs common, and some
    // corners leave the plane.
    for (Vec3 &corner : corners) corner = {1.0 * random.Int(0, 3), 1.0 * random.Int(0, 2), 1.0 * random.Chance(0.1)};
    // Failure is an allowed answer for a tangle; only successful results must keep their counts
    // consistent.
    if (Triangulate(corners, work) != Status::Ok) continue;
    ASSERT_EQ(work->triangles.size(), 3 * (work->realCount + work->removedCount));
    ASSERT_LE(work->realCount + work->removedCount + 2, std::ssize(corners));
  }
}

TEST(Tess, CoversALoopAndUsesAllItsPoints) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const Points corners = RandomPolygon(random, random.Int(1, 8));
    const Owned<Trace> loop = Moved(*Polygon(corners), trial % 2 ? CoordFrame{} : random.FrameXY(100));
    int number = 0;
    // The triples refer to these numbers, which follow the order of the corners, so Covers can
    // look them up.
    for (TracePoint &point : *loop) tess_SetVertexNumber(number++, point);
    ElemArray<std::int32_t> triples;
    tess_TriangulateTrace(*loop, triples);
    // Here the triangles keep the direction of the loop, hence winding 1, unlike those of
    // tess_Triangulate.
    ASSERT_TRUE(Covers(corners, triples.elements, 1)) << "trial " << trial;
    if (trial % 2 == 0) continue;  // rounding may turn the last sliver over
    ASSERT_EQ(triples.size(), 3 * (std::ssize(corners) - 2)) << "trial " << trial;
  }
}

}  // namespace
