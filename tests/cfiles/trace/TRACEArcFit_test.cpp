/*
 * Fits arcs to polylines and checks which points survive, how far the result strays and whether
 * existing arcs stay. Fan supplies points on a circle, and Fitted numbers them before the fit so
 * that the outcome can be written as a short string of indices. The random test measures the
 * distance in both directions with FarthestFrom, since either one alone could miss a stray piece.
 */
#include "cfiles/trace/TRACEArcFit.h"

#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using Points = std::vector<Vec3>;
constexpr ArcFitLimits kLimits{.tolerance = 0.01, .minArcLength = 0.02};

// Both ends are included, so the fan spans count - 1 steps: 37 points at 2.5 degrees make 90
// degrees.
Points Fan(double radius, double stepDegrees, int count) {
  Points points;
  for (int i = 0; i < count; ++i) {
    points.push_back(cvArc_PointAtAngle(cvArc_Circle({}, radius), i * stepDegrees * kRadiansPerDegree));
  }
  return points;
}

Points operator+(Points a, const Points &b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// The indices of the points that are left; those of interior points in brackets. Empty when all are left.
std::string Fitted(const Points &points, const CoordFrame &frame, const ArcFitLimits &limits) {
  TraceList list = ListOf(Moved(*Polyline(points), frame));
  std::uint64_t index = 0;
  // The numbers must be set before the fit, which takes points out.
  for (TracePoint &point : *list.head->trace) point.spare = index++;
  TRACEArcFit_FitArcsInList(limits, list);
  std::string left;
  for (const TracePoint &point : *list.head->trace) {
    // An interior point is looked up by its exact position among the moved input, not by its
    // number. One that is no input point would show up as points.size().
    const auto same = [&](const Vec3 &p) { return ToWorld(frame, p) == point.position; };
    const std::string found = std::to_string(std::ranges::find_if(points, same) - points.begin());
    left += point.IsArcInterior() ? "(" + found + ") " : std::to_string(point.spare) + " ";
  }
  return trace_HasArcs(*list.head->trace) ? left : "";
}

TEST(ArcFit, ReplacesWhatFollowsACircleAndNothingElse) {
  const Points quarter = Fan(10, 2.5, 37);
  Points back;  // on from the quarter's end, turning the other way
  // This is the quarter turned half round about its end (0, 10). Index 36 would give that end
  // again, so the loop starts at 35.
  for (int i = 35; i >= 0; --i) back.push_back(Vec3{0, 20} - quarter[i]);
  // The quarter is 15.7 long, so a minimum of 16 rejects it. Steps of 5 degrees at radius 10 leave
  // the chord 0.0095 from the circle, within the tolerance of 0.01, while steps of 10 degrees
  // leave 0.038 and stay lines. Three points are too few for an arc, four are enough. A full turn
  // gets two interior points, at 24 and 48 of 72.
  const struct {
    Points points;
    std::string left;
    ArcFitLimits limits = kLimits;
  } cases[] = {
      {quarter, "0 (18) 36 "},
      {quarter, "", {0.01, 16}},
      {Fan(10, 2.5, 3), ""},
      {Fan(10, 2.5, 4), "0 (1) 3 "},
      {Fan(10, 5, 73), "0 (24) (48) 72 "},
      {Fan(10, 10, 37), ""},
      {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}, ""},
      {Points{{30, 0}, {20, 0}} + quarter + Points{{0, 30}}, "0 1 2 (20) 38 39 "},
      {Fan(10, 5, 37) + Points{{10, 0}}, "0 (18) 36 37 "},                      // a D
      {{{0, 0}, {10, 0.001}, {20, 0.001, 5}, {30, 0}}, ""},                     // a peak beside a flat arc
      {Fan(0.01, 10, 7), "0 (3) 6 ", {.tolerance = 0.001, .minArcLength = 0}},  // its ends are near, but it is open
  };
  for (const auto &c : cases) {
    for (const CoordFrame &frame : {CoordFrame{}, OddFrame(), Random().Frame(100)}) {
      EXPECT_EQ(Fitted(c.points, frame, c.limits), c.left) << "case " << &c - cases;
    }
  }
  const Owned<Trace> bend = Polyline(quarter + back);
  TRACEArcFit_FitTrace(kLimits, *bend);
  // Two arcs that share the point where the turn changes: start, middle, joint, middle, end.
  EXPECT_EQ(ring_Count(*bend), 5);
}

// Measures one way: the largest distance from a point to its nearest curve. Parts of the trace far
// from all the points go unnoticed.
double FarthestFrom(const Trace &trace, const Points &points) {
  std::vector<FittedCurve> curves;
  for (const TraceElement &element : trace_Elements(trace)) curves.push_back(trace_FitElement(element));
  double farthest = 0;
  for (const Vec3 &point : points) {
    double nearest = DBL_MAX;
    for (const FittedCurve &curve : curves) nearest = std::min(nearest, curve.ClosestPoint(point).distance);
    farthest = std::max(farthest, nearest);
  }
  return farthest;
}

TEST(ArcFit, StaysNearThePolylineBothWays) {
  Random random;
  int pointsBefore = 0, pointsAfter = 0;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const Owned<Trace> exact = trial % 2 ? RandomLoop(random, 6, {}, 20) : RandomTrace(random, 5, 20);
    const Owned<Trace> noisy = trace_StrokeArcs(random.Magnitude(0.001, 0.01), *exact);
    // Loops come at odd trials and noise at trials 0 and 1 of every four, so both kinds of trace
    // occur with and without noise.
    for (TracePoint &point : *noisy) point.position += InXY(random.Point(trial % 4 < 2 ? 0.005 : 0));
    const Owned<Trace> polyline = Moved(*noisy, random.Frame(1000)), fitted = ring_Copy(*polyline);
    TRACEArcFit_FitTrace(kLimits, *fitted);
    ASSERT_LE(FarthestFrom(*fitted, Samples(*polyline, 2)), 0.020001) << "trial " << trial;
    ASSERT_LE(FarthestFrom(*polyline, Samples(*fitted, 10)), 0.025) << "trial " << trial;
    pointsBefore += ring_Count(*polyline);
    pointsAfter += ring_Count(*fitted);
  }
  // The sums run over all trials, so single traces may shrink less. A fit that did nothing would
  // pass the distance checks but fail here.
  EXPECT_LT(pointsAfter, pointsBefore / 4);
}

TEST(ArcFit, LeavesTheArcsThatATraceHas) {
  const Owned<Trace> trace = Polyline(Fan(10, 2.5, 13));
  // Points 5, 6 and 7 become an arc. The lines on either side are fitted separately, 0 to 5 with
  // middle 2 and 7 to 12 with middle 9, which makes three elements.
  ring_GetAt(*trace, 6)->flags = kPointArcInterior;
  TRACEArcFit_FitTrace(kLimits, *trace);
  const Points all = Fan(10, 2.5, 13);
  EXPECT_EQ(Positions(*trace), (Points{all[0], all[2], all[5], all[6], all[7], all[9], all[12]}));
  EXPECT_EQ(trace_CountElements(*trace), 3);
}

}  // namespace
