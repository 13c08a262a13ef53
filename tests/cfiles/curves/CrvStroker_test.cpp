/*
 * Strokes curves into parameters and checks the chords between them. Stroked expects success and
 * hands back the parameters, so the checks that expect a failure call CrvStroker_StrokeParams
 * themselves. Curves come in as evaluators, either the engine's own bound to an ellipse or a plain
 * function wrapped by Along, and an optional splitter offers parameters to begin with.
 */
#include "cfiles/curves/CrvStroker.h"

#include "cfiles/curves/cv.h"
#include "support/check.h"
#include "support/random.h"

namespace {

using Params = std::vector<double>;

CurveEvaluator Along(const std::function<Vec3(double)> &curve) {
  return [=](double t, Vec3 &point) {
    point = curve(t);
    return Status::Ok;
  };
}

Params Stroked(double tolerance, double t0, double t1, const CurveEvaluator &curve, const CurveSplitter &split = {}) {
  ElemArray<double> params;
  EXPECT_OK(CrvStroker_StrokeParams(tolerance, t0, t1, params, curve, split));
  return params.elements;
}

TEST(CrvStroker, KeepsAnEllipseWithinTheTolerance) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const CoordFrame frame = random.Frame(1000);
    const double major = random.Magnitude(1, 2000), minor = major * random.Real(0.2, 1);
    const Ellipse ellipse{frame.origin, frame.axes.z, frame.axes.x, minor, major};
    const double from = random.Real(-4, 4), to = from + (trial % 2 ? kTwoPi : random.Real(0.1, 6));
    // A tolerance of 0 is accepted, and the bounds below hold the chords to about 0.01 then.
    const Params params = Stroked(0, from, to, std::bind_front(CrvStroker_EvaluateEllipse, ellipse));
    ASSERT_EQ(std::pair(params.front(), params.back()), std::pair(from, to));
    const auto at = [&](double t) { return Vec3{major * std::cos(t), minor * std::sin(t)}; };
    double worst = 0;
    for (std::size_t i = 1; i < params.size(); ++i) {
      ASSERT_LT(params[i - 1], params[i]);
      // A chord strays most near its middle; even at 0.4 a flat arc is still 4 * 0.4 * 0.6 = 0.96
      // of its greatest height away.
      const Vec3 between = at(std::lerp(params[i - 1], params[i], random.Real(0.4, 0.6)));
      worst = std::max(worst, cv_ClosestPointOnSegment(between, at(params[i - 1]), at(params[i])).distance);
    }
    ASSERT_LT(worst, 0.0101);
    ASSERT_TRUE(worst > 0.002 || params.size() == 2) << "needlessly fine";
    Vec3 point;
    ASSERT_OK(CrvStroker_EvaluateEllipse(ellipse, to, point));
    ASSERT_TRUE(IsNear(point, ToWorld(frame, at(to))));
  }
}

TEST(CrvStroker, BeginsWithTheSplittersParametersAndAlwaysEnds) {
  const CurveEvaluator line = Along([](double t) { return kAxisX * t; });
  const auto knots = [](double t0, double t1, ElemArray<double> &params) {
    // For 1 to 5 this is 5, 3, 1, 2, 3, 99: out of order, with a duplicate and a value past the
    // end. The stroke must make 1, 2, 3, 5 of it.
    params.elements = {t1, 3, t0, 2, 3, 99};
    return Status::Ok;
  };
  EXPECT_EQ(Stroked(0.01, 1, 5, line), (Params{1, 5}));
  EXPECT_EQ(Stroked(0.01, 1, 5, line, knots), (Params{1, 2, 3, 5}));
  EXPECT_EQ(Stroked(0.01, 1, 1, line), Params{});
  // The curve jumps at 0 and swings ever faster towards it, so no chord from there gets close
  // enough, and the splitting has to end by a least step.
  const CurveEvaluator spike = Along([](double t) { return t == 0 ? kAxisX : Vec3{0, std::sin(std::log2(t)), t}; });
  EXPECT_GE(Stroked(0.01, 0, 1, spike)[1], std::ldexp(1, -40));

  ElemArray<double> params;
  EXPECT_EQ(CrvStroker_StrokeParams(0.01, 2, 1, params, line), Status::BadArgument);
  EXPECT_EQ(CrvStroker_StrokeParams(-1, 1, 2, params, line), Status::BadArgument);
  EXPECT_EQ(CrvStroker_StrokeParams(0.01, 1, 2, params, {}), Status::NullReference);
  const Ellipse twisted{.normal = kAxisX};
  // The range, tolerance and evaluator are in order here, so the status is that of the ellipse,
  // passed on.
  EXPECT_EQ(CrvStroker_StrokeParams(0.01, 1, 2, params, std::bind_front(CrvStroker_EvaluateEllipse, twisted)),
            Status::Degenerate);
}

}  // namespace
