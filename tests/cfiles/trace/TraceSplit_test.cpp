/*
 * Checks cutting traces at crossings and at given places, moving the start of a closed trace, and
 * turning tangles into separate loops. The random tests run one operation and compare what has to
 * survive it: total length, signed area, the ends of the pieces, and samples that still lie on the
 * old trace. Some operations change or take over their input, so a copy is made first where the
 * old state is needed. Small figures with known coordinates cover the options, the refusals and
 * the choice of loops.
 */
#include "cfiles/trace/TraceSplit.h"

#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceRegions.h"
#include "support/check.h"

namespace {

double TotalLength(const TraceList &list) {
  double sum = 0;
  for (const TraceListNode &node : list) sum += trace_GetLength(*node.trace);
  return sum;
}

// Shows only that the piece does not stray from the trace, not that it covers it, which is why the
// tests compare lengths as well.
testing::AssertionResult LiesOn(const Trace &piece, const Trace &trace) {
  for (const Vec3 &point : Samples(piece, 4)) {
    const double distance = trace_FindClosestPoint(point, trace).distance;
    if (distance > 1e-6) return testing::AssertionFailure() << point << " is " << distance << " away";
  }
  return testing::AssertionSuccess();
}

// A place, now and then a corner, and how far along the trace it is.
struct Place : TraceLocation {
  double along = 0;

  Place(Random &random, const Trace &on) {
    const int chosen = random.Int(0, trace_CountElements(on) - 1);
    // One place in five falls exactly on an end of its element, a corner that the neighbouring
    // element may share.
    const double t = random.Chance(0.2) ? random.Int(0, 1) : random.Real(0, 1);
    for (const TraceElement &element : trace_Elements(on)) {
      // Elements before the chosen one count in full, the chosen one by its share t. With lengths
      // 4 and 6, chosen = 1 and t = 0.5 this gives 4 + 3 = 7.
      along += trace_ElementLength(element) * (element.index == chosen ? t : 1);
      static_cast<TraceLocation &>(*this) = {&on, element.startNode, trace_FitElement(element).PointAt(t), t, chosen};
      if (element.index == chosen) break;
    }
  }
};

// A star, a circle, or a star with a circle hanging on it; anywhere in space.
Owned<Trace> ClosedFigure(Random &random) {
  Owned<Trace> trace = RandomLoop(random, 5, {}, 20);
  // The centre lies 4 to the left of the last point, so the rim passes through that point and the
  // two can be joined there.
  if (random.Chance(0.3)) trace_Join(Circle(trace_LastPosition(*trace) - Vec3{4, 0}, 4), trace);
  // Makes both ends equal to the last bit, whatever rounding the join left.
  trace->back() = trace->front();
  if (random.Chance(0.2)) trace = Circle({}, 7);
  if (random.Chance()) ring_Reverse(*trace);
  return Moved(*trace, random.Frame(100));
}

// Such a crossing counts, and pulls the corner onto itself.
bool CrossesJustBeyondACorner(const Trace &trace, const TraceList &others) {
  ElemArray<TraceIntersection> records;
  CrossingIndex(others).FindIntersections(trace, records);
  // A parameter out of range on either trace marks a crossing on the extension of an element.
  // Moving a corner there would alter the lengths that the caller compares, so it skips such
  // trials.
  return std::ranges::any_of(records, [](const TraceIntersection &record) {
    return !cv_IsInRange(record.a.parameter) || !cv_IsInRange(record.b.parameter);
  });
}

TEST(TraceSplit, PiecesMakeUpTheirTraceAndMeetOthersOnlyAtTheirEnds) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    const Owned<Trace> trace = RandomTrace(random, 5, 50);
    // Every point starts out marked as split, so the flag check below fails unless the marks away
    // from the cuts are cleared.
    trace_SetPointFlags(kPointSplit | kPointClass2, *trace);
    TraceList a = ListOf(trace_Copy(*trace)), b = ListOf(RandomLoop(random, 7, {}, 50), Circle({}, 12));
    trace_SetMotionCodeTraceList(MotionCode::ZTranslation, a);
    // Taken before the split, which cuts up b in place.
    const TraceList others = trace_CopyTraceList(b);
    if (CrossesJustBeyondACorner(*trace, others)) continue;
    ASSERT_OK(trace_SplitListsAtIntersections(a, b));
    ASSERT_NEAR(TotalLength(a), trace_GetLength(*trace), 1e-6);
    ASSERT_NEAR(TotalLength(b), TotalLength(others), 1e-6);

    Vec3 reached = trace_FirstPosition(*trace);
    for (const TraceListNode &node : a) {
      const Trace &piece = *node.trace;
      // reached holds the end of the piece before. The exchange hands it over for the comparison
      // and moves it on, so for the crossing check below it is the end of this piece.
      ASSERT_EQ(trace_FirstPosition(piece), std::exchange(reached, trace_LastPosition(piece)));
      ASSERT_TRUE(LiesOn(piece, *trace));
      ASSERT_EQ(trace_GetMotionCode(piece), MotionCode::ZTranslation);
      for (const TracePoint &point : piece) {
        // The two outer ends of the whole trace are no cuts. head->prev is the last node of the
        // list.
        const bool cut =
            (&point == &piece.front() && &node != a.head) || (&point == &piece.back() && &node != a.head->prev);
        ASSERT_EQ(point.flags & ~kPointArcInterior, kPointClass2 | (cut ? kPointSplit : 0));
      }
      ElemArray<TraceIntersection> records;
      CrossingIndex(others).FindIntersections(piece, records);
      for (const TraceIntersection &record : records) {
        ASSERT_LT(std::min(Distance(record.a.point, reached), Distance(record.a.point, trace_FirstPosition(piece))),
                  1e-4);
      }
    }
  }
}

TEST(TraceSplit, ThePieceThroughTheOldStartComesLast) {
  // The sides cross at (5, 5). The loop over (10, 10) and (10, 0) is complete when the walk gets
  // back there; what remains runs through the old start (0, 0) and so comes second.
  const TraceList pieces = trace_SplitAtSelfIntersections(*Polygon({{0, 0}, {10, 10}, {10, 0}, {0, 10}}));
  ASSERT_EQ(bslist_Count(pieces), 2);
  EXPECT_EQ(Positions(*bslist_GetLast(pieces)->trace), (std::vector<Vec3>{{5, 5}, {0, 10}, {0, 0}, {5, 5}}));
  EXPECT_TRUE(trace_SplitAtSelfIntersections(*Circle({}, 1)).empty());
  TraceList none, one = ListOf(Circle({}, 1));
  EXPECT_EQ(trace_SplitListAtMutualCrossings(none), Status::BadArgument);
  EXPECT_EQ(trace_SplitListsAtIntersections(one, none), Status::BadArgument);
}

TEST(TraceSplit, AtAndBetweenLocationsByLength) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const Owned<Trace> trace = ClosedFigure(random);
    const double length = trace_GetLength(*trace);
    const Place from(random, *trace), to(random, *trace);

    TraceList halves;
    trace_SplitAtLocation(*trace, from, halves);
    ASSERT_NEAR(trace_GetLength(*halves.head->trace), from.along, 1e-7);
    ASSERT_NEAR(TotalLength(halves), length, 1e-7);
    ASSERT_TRUE(halves.head->trace->back().flags & halves.head->next->trace->front().flags & kPointSplit);

    // The way forward between the places, past the start if need be: on a length of 10, from 8 to
    // 3 is 3 - 8 + 10 = 5.
    const double ahead = to.along - from.along + (to.along < from.along ? length : 0);
    // With both places nearly the same, the walk could be nothing or a full round, so no length
    // can be demanded.
    if (ahead < 1e-6 || ahead > length - 1e-6) continue;
    for (const WalkDirection direction : {WalkDirection::Forward, WalkDirection::Backward}) {
      const Owned<Trace> piece = trace_ExtractBetween(direction, *trace, from, to);
      ASSERT_NEAR(trace_GetLength(*piece), direction == WalkDirection::Forward ? ahead : length - ahead, 1e-7);
      ASSERT_EQ(trace_FirstPosition(*piece), from.point);
      ASSERT_EQ(trace_LastPosition(*piece), to.point);
      ASSERT_TRUE(LiesOn(*piece, *trace));
    }
  }
}

TEST(TraceSplit, ANewStartKeepsTheFigure) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const Owned<Trace> trace = ClosedFigure(random), before = trace_Copy(*trace);
    const Place place(random, *trace);
    if (trial % 2) trace_SetStartAtLocation(place, *trace);
    if (trial % 2 == 0) trace_SetStartNearest(*Polyline({place.point}), *trace);
    ASSERT_TRUE(trace_IsClosed(*trace));
    ASSERT_TRUE(IsNear(trace_FirstPosition(*trace), place.point, 1e-7));
    ASSERT_NEAR(trace_GetLength(*trace), trace_GetLength(*before), 1e-7);
    // Comparing with the sign also shows that the direction has not been reversed.
    ASSERT_NEAR(SignedArea(*trace), SignedArea(*before), 1e-6);
    ASSERT_TRUE(LiesOn(*trace, *before));
    ASSERT_TRUE(ring_Count(*before) != 4 || ring_Count(*trace) == 4) << "a circle stays a circle";
  }
  const Owned<Trace> open = Polyline({{0, 0}, {5, 0}, {5, 5}});
  trace_SetStartNearestPoint({5, 2}, *open);
  EXPECT_EQ(Positions(*open), (std::vector<Vec3>{{0, 0}, {5, 0}, {5, 5}}));
}

TEST(TraceRegions, ATangleBecomesLoopsOfTheSameLengthAndAreaThatDoNotCrossThemselves) {
  Random random;
  for (int trial = 0; trial < Trials(3000); ++trial) {
    SCOPED_TRACE(trial);
    TraceList list = ListOf(Moved(*RandomTrace(random, random.Int(3, 9), 50), random.FrameXY(1000))), regions;
    trace_CloseXY(*list.head->trace);
    const std::vector<Vec3> before = Positions(*list.head->trace);
    ASSERT_OK(trace_PrepareRegions({}, 0, list, regions));
    ASSERT_EQ(Positions(*list.head->trace), before);
    double area = 0;
    for (const TraceListNode &region : regions) {
      ASSERT_TRUE(trace_IsClosed(*region.trace));
      // Loops keep their direction, so opposite ones cancel in the sum just as they do in the
      // signed area of the tangle.
      area += SignedArea(*region.trace);
      // A loop may touch itself in a corner.
      ElemArray<TraceIntersection> records;
      trace_FindSelfIntersections(*region.trace, records);
      for (const TraceIntersection &record : records) {
        const TraceElement element = trace_ElementAtNode(record.a.node);
        ASSERT_LT(std::min(Distance(record.a.point, element.Start()), Distance(record.a.point, element.End())), 1e-3);
      }
    }
    ASSERT_NEAR(TotalLength(regions), TotalLength(list), 1e-3);
    ASSERT_NEAR(area, SignedArea(*list.head->trace), 1e-2);
  }
}

TEST(TraceRegions, AnOutlineWhoseFilletsOverlapIsOneLoop) {
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    // Two fillets need a height of 2 * r and get a little less, so the side between them runs
    // backwards by the overlap. With r = 5 and an overlap of 0.2 it goes from 5 down to 4.8. The
    // tiny loop this makes must not come out as a second region.
    const double r = random.Real(2, 10), overlap = random.Magnitude(1e-3, 0.3), height = 2 * r - overlap;
    SCOPED_TRACE(text_Format("radius %g, overlap %g", r, overlap));
    const double along = r * std::sqrt(0.5);
    Owned<Trace> slot = Polyline({{}, {20, 0}});
    trace_AppendArc(*slot, {20 + along, r - along}, {20 + r, r});
    trace_AppendPoint(*slot, {20 + r, height - r});
    trace_AppendArc(*slot, {20 + along, height - r + along}, {20, height});
    for (const Vec3 &corner : {Vec3{0, height}, Vec3{}}) trace_AppendPoint(*slot, corner);
    const TraceList list = ListOf(Moved(*slot, random.FrameXY(100)));
    TraceList regions;
    ASSERT_OK(trace_PrepareRegions({}, 0.0025, list, regions));
    ASSERT_EQ(bslist_Count(regions), 1);
  }
}

// On a coarse grid, sides run along each other and through corners.
TEST(TraceRegions, ATangleOnAGridKeepsItsAreaWhereverItLies) {
  Random random;
  for (int trial = 0; trial < Trials(5000); ++trial) {
    SCOPED_TRACE(trial);
    std::vector<Vec3> corners(random.Int(4, 9));
    for (Vec3 &corner : corners) corner = {10.0 * random.Int(0, 3), 10.0 * random.Int(0, 3)};
    // One trial in four stays on exact multiples of 10; the others are moved, so that sides which
    // coincide do so only up to rounding.
    const TraceList list = ListOf(Moved(*Polygon(corners), trial % 4 ? random.FrameXY(1000) : CoordFrame{}));
    TraceList regions;
    ASSERT_OK(trace_PrepareRegions({}, 0.01, list, regions));
    double area = 0;
    for (const TraceListNode &region : regions) area += SignedArea(*region.trace);
    ASSERT_NEAR(area, SignedArea(*list.head->trace), 1e-3) << testing::PrintToString(corners);
  }
}

TEST(TraceRegions, ATiltedCircleIsTheEllipseThatOneSeesFromAbove) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const double radius = random.Real(1, 50);
    const CoordFrame frame = random.Frame(100);
    // The cosine of the tilt, by which the circle shrinks in one direction when seen from above. A
    // radius of 10 and a cosine of 0.5 give half-axes of 10 and 5 and an area of 157.08.
    const double narrowness = std::abs(frame.axes.z.z);
    if (radius * narrowness < 0.1) continue;
    SCOPED_TRACE(text_Format("%d: radius %g, %g as wide", trial, radius, narrowness));
    const Owned<Trace> circle = Moved(*Circle({}, radius), frame);
    for (const bool keepHeights : {false, true}) {
      TraceList regions;
      ASSERT_OK(trace_PrepareRegions({.keepHeights = keepHeights}, 0, ListOf(trace_Copy(*circle)), regions));
      ASSERT_EQ(bslist_Count(regions), 1);
      const Trace &region = *regions.head->trace;
      const double hair = bs_GetTolerance(Tolerance::General);
      double area = 0;
      ASSERT_OK(trace_GetArea(region, area));
      // The outline is at most 2 * pi * radius long, so shifting it by a hair changes the area by
      // about 6.3 * radius * hair at most.
      ASSERT_NEAR(area, kPi * Square(radius) * narrowness, 7 * radius * hair);
      ASSERT_NEAR(trace_GetTightBox(region).max.z, trace_GetTightBox(*circle).max.z, keepHeights ? hair : 1e-8);
    }
  }
}

TEST(TraceRegions, UprightArcsAndTheRimsOfUprightHolesInSlopingFacesStayArcs) {
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    SCOPED_TRACE(trial);
    const double radius = random.Real(1, 20), slope = random.Real(0, 0.5), turn = random.Real(0, 6);
    const int arcs = random.Int(3, 24);
    // Seen from above the rim is a true circle, but in space it is an ellipse in a plane of the
    // given slope.
    const auto onRim = [&](int i) {
      const double angle = turn + i * kPi / arcs;
      return Vec3{radius * std::cos(angle), radius * std::sin(angle), slope * radius * std::cos(angle)};
    };
    Owned<Trace> rim = Polyline({onRim(0)}), upright = Polyline({{-radius, 0}});
    // Odd places are interior points and even ones are ends. The remainder brings the last end
    // back to place 0 exactly: for 3 arcs the ends are 2, 4 and 0.
    for (int i = 1; i <= arcs; ++i) trace_AppendArc(*rim, onRim(2 * i - 1), onRim(2 * i % (2 * arcs)));
    // Seen from above this half circle is a straight line, yet it has to stay an arc.
    trace_AppendArc(*upright, {0, 0, radius}, {radius, 0});
    for (const Trace *trace : {rim.get(), upright.get()}) {
      TraceList regions;
      ASSERT_OK(trace_PrepareRegions({.keepOpen = true}, 0, ListOf(trace_Copy(*trace)), regions));
      ASSERT_EQ(ring_Count(*regions.head->trace), ring_Count(*trace));
      ASSERT_TRUE(trace_HasArcs(*regions.head->trace));
    }
  }
}

TEST(TraceRegions, Options) {
  const auto prepared = [](const PrepareOptions &options, Owned<Trace> trace) {
    TraceList regions;
    EXPECT_OK(trace_PrepareRegions(options, 0, ListOf(std::move(trace)), regions));
    // An empty result stands for any number of regions other than one and matches none of the
    // expected values.
    return bslist_Count(regions) == 1 ? Positions(*regions.head->trace) : std::vector<Vec3>{};
  };
  const std::vector<Vec3> line{{0, 0}, {9, 0}}, bowTie{{0, 0}, {9, 9}, {9, 0}, {0, 9}, {0, 0}};
  const std::vector<Vec3> tilted{{0, 0}, {9, 0}, {9, 9, 1}, {0, 0}}, doubled{{0, 0}, {9, 0}, {9, 0}, {9, 9}, {0, 0}};
  EXPECT_EQ(prepared({.keepOpen = true}, Polyline(line)), line);
  EXPECT_EQ(prepared({.keepSelfCrossings = true}, Polyline(bowTie)), bowTie);
  EXPECT_EQ(prepared({.keepHeights = true}, Polyline(tilted)), tilted);
  EXPECT_EQ(prepared({.keepEmptyElements = true}, Polyline(doubled)), doubled);

  // The refused calls get a list that already holds a circle, to show that they leave it alone.
  TraceList untouched = ListOf(Circle({}, 1));
  EXPECT_EQ(trace_PrepareRegions({}, 0.01, {}, untouched), Status::BadArgument);
  EXPECT_EQ(trace_PrepareRegions({}, 0.01, ListOf(Polyline(line)), untouched), Status::OpenLoop);
  EXPECT_EQ(trace_PrepareCurves(0.01, {}, untouched), Status::BadArgument);
  EXPECT_EQ(ring_Count(*untouched.head->trace), 4);
}

TEST(TraceRegions, CurvesAreRoundedSimplifiedAndJoinedButStayOpen) {
  TraceList curves;
  // The middle point is only 0.001 off and goes, and the 1e-11 is rounded away. The second curve
  // then ends where the first does and is joined on in reverse.
  ASSERT_OK(trace_PrepareCurves(
      0.01, ListOf(Polyline({{0, 0}, {2, 0.001}, {5 + 1e-11, 0}}), Polyline({{5, 5, 1}, {5, 0}})), curves));
  ASSERT_EQ(bslist_Count(curves), 1);
  EXPECT_EQ(Positions(*curves.head->trace), (std::vector<Vec3>{{0, 0}, {5, 0}, {5, 5, 1}}));
}

TEST(TraceRegions, WhichLoopsOfAnUnevenBowTieAreKept) {
  const auto bowTie = [] { return Polygon({{-2, -2}, {6, 6}, {6, -6}, {-2, 2}}); };  // areas 4 and 36
  // The loops measure 2 by 4 and 6 by 12. A minLength of 3 leaves only the larger and 7 leaves
  // neither, so it is not compared with the perimeters, which are about 9.7 and 29.
  for (const auto &[minLength, count, area] : {std::tuple{1.0, 2, -32.0}, {3.0, 1, -36.0}, {7.0, 1, -32.0}}) {
    Owned<Trace> trace = bowTie();
    TraceList loops;
    trace_ResolveSelfIntersections(minLength, trace, loops);
    ASSERT_EQ(bslist_Count(loops), count);
    EXPECT_NEAR(SignedArea(*loops.head->trace) + (count > 1 ? SignedArea(*loops.head->next->trace) : 0), area, 1e-9);
    EXPECT_EQ(!trace, minLength == 7) << "without a loop to keep, the trace itself is handed on";
  }
  TraceList list = ListOf(bowTie(), Rectangle({}, {1, 2}));
  // The bow tie is reduced to its larger loop, while the rectangle, which has no crossing, keeps
  // its area.
  trace_KeepLongestLoopInList(list);
  EXPECT_NEAR(SignedArea(*list.head->trace), -36, 1e-9);
  EXPECT_NEAR(SignedArea(*list.head->next->trace), 2, 1e-9);
}

}  // namespace
