/*
 * Compares the point table with a plain search through all its points, for each of its three ways
 * of measuring a gap. Tables are filled with random points, one at a time with moves in between or
 * in a single call, and each answer must match the search. The last two tests take edge cases:
 * signed zeros, huge and non-finite coordinates, and the GRID functions, which keep their points
 * in an array of the caller.
 */
#include "cfiles/trace/near/pointhash.h"

#include <algorithm>
#include <cmath>

#include "support/check.h"
#include "support/random.h"

namespace {

// Indices come out ascending, so the front one is the lowest match, which is the one Find has to
// name. A gap equal to the tolerance still matches.
std::vector<int> SearchAll(const PointHash &table, const Vec3 &point, PointMatch match, double tolerance) {
  std::vector<int> found;
  for (int i = 0; i < table.size(); ++i) {
    const Vec3 d = table[i] - point;
    const double gap = match == PointMatch::DistanceXY ? LengthXY(d)
                       : match == PointMatch::Distance ? Length(d)
                                                       : std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    if (gap <= tolerance) found.push_back(i);
  }
  return found;
}

TEST(PointHash, AnswersAsASearchThroughAllPoints) {
  Random random;
  for (int trial = 0; trial < Trials(120); ++trial) {
    const auto match = static_cast<PointMatch>(trial % 3);
    const double tolerance = random.Magnitude(1e-9, 1);
    const Vec3 centre = random.Chance() ? Vec3{} : random.Point(5000);
    PointHash table(tolerance, match);
    std::vector<int> found;
    for (int i = 0; i < 600; ++i) {
      // Points set off from an earlier one by an amount scaled to 1.5 tolerances give gaps on both
      // sides of the limit.
      const Vec3 point = i > 0 && random.Chance() ? table[random.Int(0, i - 1)] + random.Point(1.5 * tolerance)
                                                  : centre + random.Point(30 * tolerance);
      const std::vector<int> expected = SearchAll(table, point, match, tolerance);
      table.FindAll(point, found);
      ASSERT_EQ(found, expected);
      ASSERT_EQ(table.Find(point), expected.empty() ? PointHash::kNone : expected.front());
      ASSERT_EQ(table.Add(point), i);
      // The next round then searches a table in which a point no longer lies where it was added,
      // but keeps its index.
      table.Move(random.Int(0, i), centre + random.Point(30 * tolerance));
    }
  }
}

TEST(PointHash, FilledAtOnceItNamesTheOnlyMateOfEachPoint) {
  Random random;
  for (const PointMatch match : {PointMatch::DistanceXY, PointMatch::Distance, PointMatch::EachAxis}) {
    std::vector<Vec3> points(600);
    for (Vec3 &point : points) point = random.Point(match == PointMatch::DistanceXY ? 20 : 7);
    PointHash table(1, match);
    const std::vector<int> mates = table.AddAll(points);
    for (int i = 0; i < std::ssize(points); ++i) {
      std::vector<int> others = SearchAll(table, points[i], match, 1), found;
      table.FindAll(points[i], found);
      ASSERT_EQ(found, others);
      // A search at a point of the table also finds that point itself, which is no mate.
      std::erase(others, i);
      ASSERT_EQ(mates[i], others.empty() ? PointHash::kNone : others.size() == 1 ? others[0] : PointHash::kSeveral);
    }
  }
}

TEST(PointHash, TakesMinusZeroAndCoordinatesOfAnySize) {
  PointHash table(0, PointMatch::EachAxis);
  for (const Vec3 &point : {Vec3{0, 0, 0}, Vec3{1e308, -1e308, 1e18}}) {
    const int index = table.Add(point);
    EXPECT_EQ(table.Find(point), index);
  }
  // Minus zero equals zero but has other bits, so both must be found alike, even at a tolerance of
  // 0.
  EXPECT_EQ(table.Find({-0.0, -0.0, -0.0}), 0);
  // NaN is near nothing, so the point is added as the third.
  EXPECT_EQ(table.FindOrAdd({NAN, 0, INFINITY}), 2);
}

TEST(PointHash, AFullPointTableTakesNoNewPoint) {
  PointHash table = GRID_CreateHashTable(0);
  Vec3 points[2] = {}, *found = nullptr;
  int count = 0;
  ASSERT_OK(GRID_FindOrAddPoint(table, points, count, {1, 2, 3}, found, 1));
  // The limit of 1 is below the size of the array, so a write past it would show in points[1].
  EXPECT_EQ(GRID_FindOrAddPoint(table, points, count, {4, 5, 6}, found, 1), Status::BadArgument);
  ASSERT_OK(GRID_FindOrAddPoint(table, points, count, {1 + 5e-7, 2, 3}, found, 1));
  EXPECT_EQ(found, points);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(points[0], (Vec3{1, 2, 3}));
  EXPECT_EQ(points[1], Vec3{});
}

}  // namespace
