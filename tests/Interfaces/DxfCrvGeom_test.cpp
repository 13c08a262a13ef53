/*
 * Strokes a parabola through the evaluate and split callbacks, measures the chords against the
 * exact curve, then offers parameters outside 0 to 1.
 */
#include "Interfaces/DxfCrvGeom.h"

#include "cfiles/curves/CrvStroker.h"
#include "support/check.h"

namespace {

// The parabola y = 2x - x^2, leaning back so that z = y / 2.
const QuadraticSegment kArch{{0, 0, 0}, {1, 2, 1}, {2, 0, 0}};

TEST(QuadraticSegment, IsStrokedWithinTheTolerance) {
  constexpr double kTolerance = 0.001;
  ElemArray<double> params;
  ASSERT_OK(CrvStroker_StrokeParams(kTolerance, 0, 1, params, std::bind_front(DxfCrvGeom_Evaluate, kArch),
                                    std::bind_front(DxfCrvGeom_InitialSplit, kArch)));
  const auto onParabola = [](double x) { return Vec3{x, 2 * x - x * x, x - x * x / 2}; };
  Vec3 previous = kArch.start, point;
  for (int i = 1; i < params.size(); ++i, previous = point) {
    ASSERT_OK(DxfCrvGeom_Evaluate(kArch, params[i], point));
    EXPECT_TRUE(IsNear(point, onParabola(2 * params[i])));
    // Since x is 2t, halfway in x is halfway in t, where a parabola strays furthest from its
    // chord. One distance per chord is enough.
    const Vec3 middle = onParabola((previous.x + point.x) / 2);
    EXPECT_LE(Length(Cross(middle - previous, UnitOrZero(point - previous))), kTolerance);
  }
  EXPECT_EQ(point, kArch.end);
}

TEST(QuadraticSegment, HasNoPointBeyondItsEnds) {
  Vec3 point = kAxisZ;
  // NaN fails every comparison, so a test for t < 0 or t > 1 alone would accept it.
  for (const double t : {-1e-300, 1.0000001, std::nan("")}) {
    EXPECT_EQ(DxfCrvGeom_Evaluate(kArch, t, point), Status::BadArgument);
  }
  EXPECT_EQ(point, kAxisZ);
}

}  // namespace
