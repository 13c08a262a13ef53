/*
 * Checks the loops at a given distance from curves, as read from a diagram, against brute-force
 * distances, against a polygon-clipping library and against the direct way for single circles.
 * DiagramOf fetches a diagram, LoopsOf finds the loops in it, and Outlines turns them into traces,
 * which ExpectOutlinesAtDistance then measures. The later tests cover how diagrams are reused and
 * kept, and which requests are refused.
 */
#include "VRONI/vor.h"

#include <polyclipping/clipper.hpp>

#include "VRONI/distances.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.005;

// The caller does not own the diagram. Asking again for the same curves gives the same one, until
// it is freed.
const VorDiagram &DiagramOf(const TraceList &curves, double reach = 10) {
  const VorDiagram *diagram = nullptr;
  EXPECT_OK(vor_GetDiagram(kTolerance, reach, trace_TracesOf(curves), {}, diagram));
  return *diagram;
}

VorLoops LoopsOf(const TraceList &curves, double distance) {
  VorLoops loops;
  EXPECT_OK(vor_FindLoops(DiagramOf(curves, distance), distance, loops));
  return loops;
}

TraceList Outlines(const TraceList &curves, double distance) {
  TraceList outlines;
  for (const VorLoop &loop : LoopsOf(curves, distance)) {
    // A loop is read together with the diagram it was found in, so that one is asked for again
    // with the same tolerance and reach.
    vor_LoopToTraces(DiagramOf(curves, distance), loop, distance, VorSide::Both, 0, outlines);
  }
  return outlines;
}

// On a coarse grid they touch, overlap and cross in one point.
TraceList RandomHeap(Random &random) {
  const bool coarse = random.Chance();
  const auto point = [&] {
    return coarse ? Vec3{5.0 * random.Int(-4, 4), 5.0 * random.Int(-4, 4), 0} : InXY(random.Point(20));
  };
  TraceList heap;
  for (int left = random.Int(2, 40); left > 0; --left) trace_AppendToList(Polyline({point(), point()}), heap);
  // On the grid both ends can fall on the same one of its 81 points, which leaves a segment
  // without length.
  trace_RemoveDegenerateTraces(heap);
  return random.Chance() ? Moved(heap, random.FrameXY(500)) : std::move(heap);
}

// Both ways: the outlines lie at the distance, and what is farther away is on their left.
void ExpectOutlinesAtDistance(const TraceList &curves, double distance, Random &random) {
  const TraceList outlines = Outlines(curves, distance);
  const CurveDistance away(curves);
  for (const TraceListNode &node : outlines) {
    ASSERT_TRUE(trace_IsClosed(*node.trace));
    for (const Vec3 &point : Samples(*node.trace, 4)) ASSERT_NEAR(away(point), distance, kTolerance / 4) << point;
  }
  const Vec3 centre = bbox_Centre(trace_GetListBoundingBox(curves));
  for (int i = 0; i < 30; ++i) {
    const Vec3 point = centre + InXY(random.Point(40));
    // So near the outline, within its tolerance, either answer would be acceptable.
    if (std::abs(away(point) - distance) < kTolerance) continue;
    // Works because the outlines are taken on both sides. In the middle of a large ring a point is
    // enclosed by the outer and the inner outline, an even number, and is indeed farther away than
    // the distance.
    ASSERT_EQ(IsInRegion(point, outlines), away(point) < distance) << point;
  }
}

TEST(DistanceLoops, OfHeapsOfSegmentsLieAtTheDistance) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const TraceList heap = RandomHeap(random);
    // 2.5 is half the grid's step, so the offsets of neighbouring parallel segments meet exactly.
    const double distance = random.Chance(0.3) ? 2.5 : random.Magnitude(0.01, 10);
    const CurveDistance away(heap);
    for (const VorLoop &loop : LoopsOf(heap, distance)) {
      // The loops' own corners are held to 1e-6; the traces made from them only to a quarter of
      // the tolerance, 0.00125.
      for (const VorPiece &piece : loop.pieces) ASSERT_NEAR(away(piece.start), distance, 1e-6) << trial;
    }
    // A fatal failure in the helper returns only from the helper; this passes it on and ends the
    // test at that trial.
    ASSERT_NO_FATAL_FAILURE(ExpectOutlinesAtDistance(heap, distance, random)) << trial;
  }
}

TEST(DistanceLoops, OfPocketsAndTanglesLieAtTheDistance) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    // Each fourth trial takes an open-ended mix from RandomTrace instead of a pocket.
    const TraceList curves = trial % 4 ? RandomPocket(random) : ListOf(RandomTrace(random, random.Int(1, 6), 20));
    for (int i = 0; i < 4; ++i) {
      ASSERT_NO_FATAL_FAILURE(ExpectOutlinesAtDistance(curves, random.Magnitude(0.05, 12), random)) << trial;
    }
  }
}

// On the grid their corners are all but as far from each other, which has led the sweep astray.
TEST(DistanceLoops, OfAnglesWithEqualArmsLieAtTheDistance) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const Vec3 at = InXY(random.Point(50));
    const double arm = random.Real(8, 25), width = arm * random.Real(0.05, 0.6);
    const auto corner = [&](double right, double up) { return at + Vec3{right, up, 0}; };
    // An L. With arm 10 and width 2 it runs (0,0), (10,0), (10,10), (8,10), (8,2), (0,2): from
    // (10,0) two corners are both 10 away, and from (8,2) two are both 8 away.
    const TraceList angle = ListOf(Polyline({at, corner(arm, 0), corner(arm, arm), corner(arm - width, arm),
                                             corner(arm - width, width), corner(0, width), at}));
    ASSERT_NO_FATAL_FAILURE(ExpectOutlinesAtDistance(angle, random.Magnitude(0.5, 10), random)) << trial;
  }
}

// As the polygon-clipping library has it.
double AreaOfInset(const TraceList &pocket, double distance) {
  constexpr double kScale = 1e6;
  // The library works on integers, so lengths are multiplied by a million first. The arc tolerance
  // is in those units as well: 0.0005 becomes 500.
  ClipperLib::ClipperOffset offsetter(2, kScale * kTolerance / 10);
  for (const TraceListNode &node : pocket) {
    ClipperLib::Path path;
    for (const Vec3 &p : Positions(*trace_StrokeArcs(kTolerance / 10, *node.trace))) {
      path.emplace_back(std::llround(p.x * kScale), std::llround(p.y * kScale));
    }
    offsetter.AddPath(path, ClipperLib::jtRound, ClipperLib::etClosedPolygon);
  }
  ClipperLib::Paths insets;
  // A negative offset shrinks the wall and, since the islands run the other way round, widens
  // them.
  offsetter.Execute(insets, -distance * kScale);
  double area = 0;
  // Holes have negative area, so a plain sum subtracts them; areas scale by the square.
  for (const ClipperLib::Path &inset : insets) area += ClipperLib::Area(inset) / Square(kScale);
  return area;
}

TEST(DistanceLoops, EncloseTheAreaThatClipperFinds) {
  Random random;
  for (int trial = 0; trial < Trials(20); ++trial) {
    const TraceList pocket = RandomPocket(random);
    const double distance = random.Real(0.2, 10);
    double area = 0, length = 0;
    for (const TraceListNode &outline : Outlines(pocket, distance)) {
      // Outlines has both sides; those outside the wall or within an island are no part of the
      // inset.
      if (!IsInRegion(trace_FirstPosition(*outline.trace), pocket)) continue;
      area += SignedArea(*outline.trace);
      length += trace_GetLength(*outline.trace);
    }
    // An outline that is off by a quarter of the tolerance all along shifts the area by that times
    // its length: 0.25 for a length of 200.
    ASSERT_NEAR(area, AreaOfInset(pocket, distance), kTolerance / 4 * length + 1e-4) << trial;
  }
}

TEST(DistanceLoops, SurviveCurvesThatTouch) {
  Random random;
  // The first two rectangles are 0.00001 apart; the circle in the second case just touches the
  // side at y = 0; the third has the same circle twice.
  const TraceList cases[] = {
      ListOf(Rectangle({0, 0, 0}, {10, 10, 0}), Rectangle({10.00001, 0, 0}, {20, 10, 0})),
      ListOf(Rectangle({0, 0, 0}, {20, 20, 0}), Circle({10, 5, 0}, 5)),
      ListOf(Circle({}, 10), Circle({}, 10)),
      ListOf(Rectangle({0, 0, 0}, {20, 20, 0}), Circle({10, 10, 0}, 1e-4)),
      ListOf(trace_MakeArc3Points({0, 0, 0}, {0.3, 0.08, 0}, {0.6, 0, 0})),  // tighter than the distance
      ListOf(Rectangle({0, 0, 0}, {20, 2, 0})),                              // a slot exactly twice the distance wide
  };
  for (const TraceList &curves : cases) {
    // Each case is tried in place, where coordinates tie exactly, and then moved, where rounding
    // breaks the ties. A failure does not keep the remaining cases from running.
    ExpectOutlinesAtDistance(curves, 1, random);
    ExpectOutlinesAtDistance(Moved(curves, OddFrame()), 1, random);
  }
}

// All that a trace says: positions and flags.
std::vector<std::pair<Vec3, std::uint32_t>> PointsOf(const TraceList &list) {
  std::vector<std::pair<Vec3, std::uint32_t>> points;
  for (const TraceListNode &node : list) {
    for (const TracePoint &point : *node.trace) points.emplace_back(point.position, point.flags);
  }
  return points;
}

// To the last bit.
TEST(OffsetCircle, IsWhatTheDiagramGives) {
  Random random;
  int made = 0;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const double tolerance = random.Magnitude(1e-4, 0.1);
    // Both sizes are multiples of the tolerance, down to half of it, so circles smaller than the
    // tolerance occur as well.
    const double radius = tolerance * random.Magnitude(0.5, 500), distance = tolerance * random.Magnitude(0.5, 1e6);
    Owned<Trace> circle = Moved(*Circle(random.Point(10), radius), random.FrameXY(500));
    if (random.Chance()) ring_Reverse(*circle);
    // The flags are compared too, so some circles carry one to see that both ways treat it alike.
    if (random.Chance()) trace_SetPointFlags(kPointClass2, *circle);
    const VorSide side = random.Chance() ? VorSide::Left : VorSide::Right;
    TraceList alone, fromLoops;
    // The direct way may decline a circle; there is then nothing to compare.
    if (!vor_OffsetCircle(*circle, distance, tolerance, side, 7, alone)) continue;
    const VorDiagram *diagram = nullptr;
    ASSERT_OK(vor_GetDiagram(tolerance, distance, std::array{&std::as_const(*circle)}, {}, diagram));
    VorLoops loops;
    ASSERT_OK(vor_FindLoops(*diagram, distance, loops));
    for (const VorLoop &loop : loops) vor_LoopToTraces(*diagram, loop, distance, side, 7, fromLoops);
    ASSERT_EQ(PointsOf(alone), PointsOf(fromLoops)) << trial;
    // Two empty lists are equal as well, so only trials that gave an outline count towards the
    // minimum below.
    made += !alone.empty();
  }
  EXPECT_GT(made, Trials(60));
}

TEST(DistanceLoops, DiagramsAreGivenAgainAndKept) {
  const TraceList square = ListOf(Rectangle({}, {10, 10, 0}));
  const VorDiagram &diagram = DiagramOf(square);
  // The same square 3 lower gives the same diagram, since height plays no part in it.
  EXPECT_EQ(&DiagramOf(ListOf(Rectangle({0, 0, -3}, {10, 10, -3}))), &diagram);
  vor_KeepDiagram(diagram, true);
  // Asks for six other diagrams and then has them freed; the one marked as kept must outlast both,
  // at the same address and still usable.
  for (int radius = 1; radius < 7; ++radius) DiagramOf(ListOf(Circle({}, radius)));
  vor_FreeDiagrams();
  EXPECT_EQ(&DiagramOf(square), &diagram);
  EXPECT_TRUE(vor_ClassifyPoint(diagram, {5, 5, 0}).inFirst);
  // Lets go again, so that the hold does not outlast the test.
  vor_KeepDiagram(diagram, false);
}

TEST(DistanceLoops, RefuseWhatTheyCannotDo) {
  const TraceList circle = ListOf(Circle({}, 77));
  const VorDiagram *diagram = nullptr;
  EXPECT_EQ(vor_GetDiagram(0, 1, trace_TracesOf(circle), {}, diagram), Status::BadArgument);
  EXPECT_EQ(vor_GetDiagram(1, 1, trace_TracesOf(ListOf(Polyline({{}, {NAN, 0, 0}}))), {}, diagram),
            Status::BadArgument);
  VorLoops loops;
  // Zero is no distance, and 1e4 lies far beyond the reach of 10 that DiagramOf asks for by
  // default.
  for (const double distance : {0.0, 1e4})
    EXPECT_EQ(vor_FindLoops(DiagramOf(circle), distance, loops), Status::BadArgument);
  // A single point gives no loops but is no error either: LoopsOf expects success.
  EXPECT_TRUE(LoopsOf(ListOf(Polyline({{1, 2, 3}})), 1).empty());
  const Abortable busy;
  // Requested last, so that the abort cannot decide the outcome of the checks above.
  appsup_RequestAbort();
  EXPECT_EQ(vor_GetDiagram(1, 1, trace_TracesOf(circle), {}, diagram), Status::Aborted);
}

}  // namespace
