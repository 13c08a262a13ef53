/*
 * Checks the height that a depth counts from at a place, both for the curve round it and for its
 * whole region. The same drawing is moved into random frames, while places and expected heights
 * stay in frame coordinates.
 */
#include "CmdTargets/operations/CurveTops.h"

#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/random.h"

namespace {

Owned<Trace> Square(double low, double high, double z) { return Rectangle({low, low, z}, {high, high, z}); }

// A pocket with two islands, one of them higher, and a pocket in that one; beside them a pocket in four pieces, and a
// slanting line.
TraceList Drawing() {
  TraceList curves = ListOf(Square(0, 50, 0), Square(10, 15, -3), Square(20, 40, 2), Square(25, 35, 1));
  const Vec3 corners[] = {{60, 0, 4}, {70, 0, 4}, {70, 10, 4}, {60, 10, 4}};
  for (int i = 0; i < 4; ++i) trace_AppendToList(Polyline({corners[i], corners[(i + 1) % 4]}), curves);
  trace_AppendToList(Polyline({{100, 0, 5}, {100, 50, 8}}), curves);
  return curves;
}

// At (12, 12) the curve is the low island at -3, but the region also has the island at 2, so it
// gives 2. The slanting line gives 8, its upper end, though it is at 5.3 beside (98, 5).
TEST(CurveTops, ADepthCountsFromTheCurveRoundThePlace) {
  const struct {
    Vec3 place;
    double ofCurve, ofRegion;
  } cases[] = {{{5, 5, -9}, 0, 2},  {{12, 12, -9}, -3, 2}, {{22, 30, -9}, 2, 2}, {{30, 30, -9}, 1, 1},
               {{-5, 5, -9}, 0, 2}, {{65, 5, -9}, 4, 4},   {{75, 5, -9}, 4, 4},  {{98, 5, -9}, 8, 8}};
  Random random;
  for (int trial = 0; trial < Trials(20); ++trial) {
    const CoordFrame frame = random.Frame(50);
    const TraceList curves = Moved(Drawing(), frame);
    for (const auto &c : cases) {
      EXPECT_NEAR(curvetop_At(c.place, false, frame, mop_RegionsOf(curves)), c.ofCurve, 1e-6) << c.place;
      EXPECT_NEAR(curvetop_At(c.place, true, frame, mop_RegionsOf(curves)), c.ofRegion, 1e-6) << c.place;
    }
  }
  // Without curves, the place's own height comes back.
  EXPECT_EQ(curvetop_At({1, 2, 3}, true, {}, {}), 3);
}

}  // namespace
