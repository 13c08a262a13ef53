/*
 * Cuts one straight move of a random tool into a block and checks each node of the height map from
 * both sides. CutEngine_CutSegment lowers the map in place, so a copy made beforehand supplies the
 * old heights. The lower bound uses the nearest approach with the lowest tip, the upper bound the
 * tool at places along the move.
 */
#include "cfiles/contact/stock/CutEngine.h"

#include "cfiles/curves/cv.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Often pointed, and then far wider at its top than in the block.
ToolFigure RandomFigure(Random &random) {
  const double diameter = random.Chance(0.3) ? 0 : random.Real(0.2, 12),
               angle = random.Chance() ? random.Real(1, 80) : 0;
  const double corner = random.Chance() ? diameter * random.Real(0.1, 0.5) : 0;
  Owned<MillToolRecord> tool;
  // With neither diameter nor taper the tool would have no width, so it gets a diameter of 1.
  EXPECT_OK(MTOOL_Create({.diameter = diameter > 0 || angle > 0 ? diameter : 1,
                          .cornerRadius = corner,
                          .fluteLength = random.Real(8, 60),
                          .totalLength = 80,
                          .taperAngle = angle},
                         tool));
  ToolFigure figure = TPOS_FigureOf(*tool).value();
  // Narrower, as it shows what is surely cut.
  const double less = random.Chance() ? random.Real(0, 0.3) * figure.topRadius : 0;
  for (double *radius : {&figure.flatRadius, &figure.sideRadius, &figure.topRadius}) *radius -= less;
  if (random.Chance(0.3)) figure.headHeight = random.Real(0, 12);
  return figure;
}

TEST(CutEngine, LowersEachNodeToWhereTheToolHasPassedOverIt) {
  constexpr int kPlaces = 50;
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const ToolFigure figure = RandomFigure(random);
    const double top = random.Real(-100, 100);
    Owned<HeightMap> map;
    ASSERT_OK(GBUFF_CreateBoxStock({{0, 0, top - 10}, {20, 15, top}}, {}, {0.05, 0.5}, map));
    const HeightMap before = *map;
    // Moves may start or end beside the block, above it, or below its bottom, which is 10 under
    // the top.
    const auto somewhere = [&] { return Vec3{random.Real(-9, 29), random.Real(-9, 24), top + random.Real(-12, 4)}; };
    const Vec3 from = somewhere();
    Vec3 to = somewhere();
    if (random.Chance()) to.z = from.z;
    CutEngine_CutSegment(figure, from, to, CellMark::Cut, *map);
    for (int i = 0; i < map->nx; ++i) {
      for (int j = 0; j < map->ny; ++j) {
        const double was = before.Height({i, j}), is = map->Height({i, j}), slack = 2e-3;
        const auto heightAt = [&](double distance, double tip) {
          // Material that stands higher above the lower end of the move than the head allows is
          // left alone: with a head height of 5 and the lower tip 6 below the surface, the node
          // keeps its height.
          const bool isLip = was - std::min(from.z, to.z) > figure.headHeight;
          return distance < figure.topRadius && !isLip ? std::min(was, tip + figure.HeightAt(distance)) : was;
        };
        const Vec3 node = map->Point({i, j});
        const double nearest = cv_ClosestPointOnSegment2D(node, from, to).distance;
        // No node may be lower than this, even where the nearest place and the lowest tip don't
        // coincide.
        ASSERT_GE(is, heightAt(nearest, std::min(from.z, to.z)) - slack) << "trial " << trial;
        for (int k = 0; k <= kPlaces; ++k) {
          const Vec3 tip = Lerp(from, to, double(k) / kPlaces);
          // Nor higher than the tool leaves it at any of these 51 places.
          ASSERT_LE(is, heightAt(DistanceXY(tip, node), tip.z) + slack) << "trial " << trial;
        }
      }
    }
  }
}

}  // namespace
