#include "cfiles/mesh/meshholes.h"

#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

// Without the triangles for which that holds.
template <class IsGone>
Soup Without(IsGone &&isGone, Soup soup) {
  std::erase_if(soup, [&](const Triangle &c) { return isGone((c[0] + c[1] + c[2]) / 3); });
  return soup;
}

TEST(MeshHoles, AreWhatASurfaceLacksWithinItsRims) {
  Random random;
  for (int trial = Trials(100); trial > 0; --trial) {
    SCOPED_TRACE(trial);
    const double size = random.Magnitude(1, 1000);
    const CoordFrame frame = random.Frame(1000);
    const Soup ball = SphereSoup(size / 2, 5000), terrain = TerrainSoup(random, size, 50, size / 200);
    const auto count = [&](const Soup &soup) { return geom_CountHoles(size / 20, *GeomOf(Placed(soup, frame))); };
    const auto isAbove = [&](double height) { return [=](const Vec3 &point) { return point.z > height; }; };
    EXPECT_EQ(count(ball + terrain), 0);
    EXPECT_EQ(count(Without(isAbove(random.Real(-0.3, 0.3) * size), ball)), 0);  // a bowl
    EXPECT_EQ(count(Without([&](const Vec3 &point) { return std::abs(point.z) > 0.1 * size; }, ball)), 0);  // a tube

    const int holes = random.Int(1, 4);
    const auto isInHole = [&](double radius) {
      return [=](const Vec3 &point) {
        for (int i = 0; i < holes; ++i) {
          const Vec3 centre{(i % 2 + 0.5) * size / 2, (i / 2 + 0.5) * size / 2, point.z};
          if (Distance(point, centre) < radius * size) return true;
        }
        return false;
      };
    };
    EXPECT_EQ(count(Without(isInHole(0.1), terrain)), holes);
    EXPECT_EQ(count(Without(isInHole(0.03), terrain)), 0);
    EXPECT_EQ(count(Without(isAbove(0.45 * size), ball)), 1);
    EXPECT_EQ(count(Without(isInHole(0.1), terrain) + ShardsSoup(random, size, 1000)), 0);
  }
}

}  // namespace
