/*
 * Counts holes in surfaces whose openings are known: a ball, cut balls, and a terrain with round
 * gaps. Those removes triangles by their centroids, and count places what is left in a random
 * frame before asking geom_CountHoles. All sizes scale with one random size, so the expected
 * counts do not depend on it.
 */
#include "cfiles/mesh/meshholes.h"

#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

// The triangles in whose middle that holds.
template <class IsWanted>
Soup Those(IsWanted &&isWanted, Soup soup) {
  std::erase_if(soup, [&](const Triangle &c) { return !isWanted((c[0] + c[1] + c[2]) / 3); });
  return soup;
}

TEST(MeshHoles, AreWhatASurfaceLacksWithinItsRims) {
  Random random;
  for (int trial = Trials(30); trial > 0; --trial) {
    SCOPED_TRACE(trial);
    const double size = random.Magnitude(1, 1000), narrowest = size / 20;
    const CoordFrame frame = random.Frame(1000);
    const auto count = [&](const Soup &soup) { return geom_CountHoles(narrowest, *GeomOf(Placed(soup, frame))); };
    const Soup ball = SphereSoup(size / 2, 5000), terrain = TerrainSoup(random, size, 50, size / 200);
    const auto below = [&](double height) { return [=](const Vec3 &point) { return point.z < height; }; };
    EXPECT_EQ(count(ball + terrain), 0);
    // The cut at 0.45 of the size leaves a mouth of radius about 0.22 of the size, small enough
    // against the ball to count as a hole.
    EXPECT_EQ(count(Those(below(0.45 * size), ball)), 1);
    EXPECT_EQ(count(Those(below(random.Real(-0.2, 0.2) * size), ball)), 0);                               // a bowl
    EXPECT_EQ(count(Those([&](const Vec3 &point) { return std::abs(point.z) < 0.2 * size; }, ball)), 0);  // a tube

    const int holes = random.Int(1, 4);
    const auto toNearestHole = [&](const Vec3 &point) {
      double distance = size;
      for (int i = 0; i < holes; ++i) {
        // Centres lie at a quarter and three quarters of the size; i = 3 gives (0.75, 0.75). Using
        // the point's own z leaves only the sideways distance.
        const Vec3 centre{(i % 2 + 0.5) * size / 2, (i / 2 + 0.5) * size / 2, point.z};
        distance = std::min(distance, Distance(point, centre));
      }
      return distance;
    };
    const auto without = [&](double radius) {
      return Those([=](const Vec3 &point) { return toNearestHole(point) >= radius; }, terrain);
    };
    const Soup sieve = without(size / 10);
    EXPECT_EQ(count(sieve), holes);
    // These gaps are about size / 20 across, no more than the narrowest width asked for, while
    // those of the sieve are about size / 5.
    EXPECT_EQ(count(without(size / 40)), 0);
    EXPECT_EQ(count(sieve + ShardsSoup(random, size, 1000)), 0);

    // Faces that were given corners of their own fill them.
    const Soup fillings = Those([=](const Vec3 &point) { return toNearestHole(point) < size / 10; }, terrain);
    EXPECT_EQ(count(sieve + Placed(fillings, {{0, 0, narrowest / 4}})), 0);
  }
}

}  // namespace
