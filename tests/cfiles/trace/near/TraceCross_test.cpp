/*
 * Finds crossings between traces and within one trace, and compares them with a search of each
 * element against each other. The comparison is exact and in order, so the index has to meet the
 * elements in the same sequence and compute the same numbers. Further tests cover geometry that is
 * sensitive to rounding: overlaps, tangents, corners, nearly smooth joints and rounded
 * coordinates. Crossings are found in plan, while the recorded points keep the heights of their
 * own traces.
 */
#include "cfiles/trace/near/TraceCross.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using Records = ElemArray<TraceIntersection>;

Records Crossings(const Trace &a, const Trace &b) {
  Records records;
  trace_FindIntersections(a, b, records);
  return records;
}

Records SelfCrossings(const Trace &trace) {
  Records records;
  trace_FindSelfIntersections(trace, records);
  // Ties the yes-or-no query to the full search wherever this helper is used.
  EXPECT_EQ(trace_HasSelfIntersection(trace), !records.empty());
  return records;
}

// The angles may fall as well as rise: from 135 to 45 the middle point is at 90 and the arc runs
// clockwise.
Owned<Trace> ArcOfTen(double fromDegrees, double toDegrees) {
  const auto at = [](double degrees) { return cvArc_PointAtAngle(cvArc_Circle({}, 10), degrees * kRadiansPerDegree); };
  return trace_MakeArc3Points(at(fromDegrees), at((fromDegrees + toDegrees) / 2), at(toDegrees));
}

// The plain search: every element against every other.

bool NearlyOn(double parameter) { return parameter > -1e-6 && parameter < 1.000001; }

template <class Add>
void ForEachPlainCrossing(const Trace &first, const Trace &second, Add &&add) {
  for (const TraceElement &a : trace_Elements(first)) {
    BoundingBox near = trace_ElementBox(a);
    // Without the margin, boxes that merely touch could miss each other by a rounding error and
    // the pair would be skipped.
    bbox_ExpandBy(near, 1e-6);
    for (const TraceElement &b : trace_Elements(second)) {
      // Such an element has no direction to intersect with, as when a corner is repeated.
      if (trace_ElementLength(a) < 1e-14 || trace_ElementLength(b) < 1e-14) continue;
      if (!bbox_Overlaps2D(near, trace_ElementBox(b))) continue;
      for (const ElementCrossing &x : trace_IntersectElements(a, b).crossings) {
        // The parameters may overshoot an element by a millionth, so that a hit at a joint is not
        // lost between two neighbours.
        if (!NearlyOn(x.paramA) || !NearlyOn(x.paramB)) continue;
        add(a, b, TraceLocation{&first, a.startNode, x.pointA, x.paramA, a.index},
            TraceLocation{&second, b.startNode, x.pointB, x.paramB, b.index});
      }
    }
  }
}

void AppendPlainCrossings(const Trace &a, const Trace &b, Records &records) {
  // Adding goes through the library's own function, so what it does with repeated hits at a corner
  // applies to both sides of the comparison.
  ForEachPlainCrossing(a, b, [&](auto &, auto &, auto onA, auto onB) { trace_AddIntersection(onA, onB, records); });
}

// For traces that are open and have no element without length.
Records PlainSelfCrossings(const Trace &trace) {
  Records records;
  ForEachPlainCrossing(trace, trace, [&](const TraceElement &a, const TraceElement &b, auto onA, auto onB) {
    // Neighbours always share a joint, which is no crossing. Two lines can meet nowhere else, but
    // with an arc a second meeting is possible. It is told from the joint by its parameter on `b`,
    // which is near 0 at the joint.
    const bool secondMeeting = b.index == a.index + 1 && (a.IsCurved() || b.IsCurved()) && onB.parameter > 1e-6;
    // Demanding a later index for `b` counts each pair of elements once and leaves out an element
    // against itself.
    if (b.index > a.index + 1 || secondMeeting) trace_AddSelfIntersection(onA, onB, records);
  });
  return records;
}

void ExpectSame(const Records &actual, const Records &expected) {
  // `tie` holds references into the records, so the fields are compared exactly, node addresses
  // included, and without any tolerance.
  const auto fields = [](const TraceLocation &l) { return std::tie(l.trace, l.node, l.index, l.parameter, l.point); };
  ASSERT_EQ(actual.size(), expected.size());
  for (int i = 0; i < actual.size(); ++i) {
    ASSERT_EQ(fields(actual[i].a), fields(expected[i].a)) << i;
    ASSERT_EQ(fields(actual[i].b), fields(expected[i].b)) << i;
  }
}

// Short and long elements, circles, and on a grid those that overlap and cross in their corners.
TraceList MixedTraces(Random &random) {
  TraceList list = ListOf(RandomTrace(random, 12, 50), RandomLoop(random, 90, random.Point(20), 30),
                          Circle(random.Point(30), random.Real(1, 40)), RandomTrace(random, 8, 500));
  for (int i = 0; i < 2; ++i) {
    std::vector<Vec3> corners(10);
    // Corners lie on multiples of 10 from -20 to 20, so sides often overlap or share corners. The
    // two polygons are at heights 0 and 1, yet they still have to cross in plan.
    for (Vec3 &corner : corners) corner = 10 * Vec3(random.Int(-2, 2), random.Int(-2, 2), i);
    trace_AppendToList(Polygon(corners), list);
  }
  // One frame for the whole list keeps the overlaps but makes them inexact, since the turned
  // coordinates are rounded.
  return Moved(list, random.FrameXY(1000));
}

TEST(TraceCross, TheIndexFindsWhatThePlainSearchFinds) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    const TraceList list = MixedTraces(random);
    Records plain, mutual, pairwise;
    for (const TraceListNode &a : list) {
      for (const TraceListNode *b = bslist_Next(&a, list); b; b = bslist_Next(b, list)) {
        const int before = plain.size();
        AppendPlainCrossings(*a.trace, *b->trace, plain);
        // Appends to what earlier pairs have left in `pairwise`, so the total can be compared with
        // `plain` after the loops.
        trace_FindIntersections(*a.trace, *b->trace, pairwise);
        // `plain` has grown exactly when this pair crosses, which is what the quick query has to
        // answer.
        ASSERT_EQ(trace_Intersects(*a.trace, *b->trace), plain.size() > before);
      }
    }
    // Takes the whole list in one call and has to report the pairs in the order of the loops
    // above.
    CrossingIndex(list).FindMutualIntersections(mutual);
    ExpectSame(pairwise, plain);
    ExpectSame(mutual, plain);

    // A random trace is open, as the plain search for self-crossings requires.
    const Owned<Trace> tangle = Moved(*RandomTrace(random, 40, 100), random.FrameXY(1000));
    ExpectSame(SelfCrossings(*tangle), PlainSelfCrossings(*tangle));
  }
}

TEST(TraceCross, ClosedTracesCrossAnEvenNumberOfTimesAtPointsOfBoth) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    Owned<Trace> a = RandomLoop(random, 7, {}, 20), b = Circle(InXY(random.Point(10)), random.Real(5, 20));
    if (random.Chance()) b = RandomLoop(random, 9, random.Point(10), 20);
    if (random.Chance()) ring_Reverse(*b);
    // At height 5 the traces do not touch in space, so the crossings must come from the plan view.
    trace_SetZ(5, *b);
    const Records records = Crossings(*a, *b);
    // A closed trace that enters another must leave it again, so an odd number means a crossing
    // lost or counted twice.
    EXPECT_EQ(records.size() % 2, 0);
    for (const TraceIntersection &record : records) {
      for (const TraceLocation &at : {record.a, record.b}) {
        ASSERT_TRUE(IsNear(trace_FitElement(trace_ElementAtNode(at.node)).PointAt(at.parameter), at.point, 1e-7));
      }
    }
  }
}

TEST(TraceCross, EachSideHasTheHeightOfItsOwnElement) {
  // The ramp climbs 20 over a length of 10, so at x = 2 its height is 4, while the other line
  // stays at 7.
  const Owned<Trace> ramp = Polyline({{0, 0, 0}, {10, 0, 20}}), level = Polyline({{2, -1, 7}, {2, 1, 7}});
  const Records records = Crossings(*ramp, *level);
  ASSERT_EQ(records.size(), 1);
  EXPECT_TRUE(IsNear(records[0].a.point, {2, 0, 4}));
  EXPECT_TRUE(IsNear(records[0].b.point, {2, 0, 7}));
}

TEST(TraceCross, ACrossingThroughACornerIsThatCornerOnTheNextElement) {
  Random random;
  for (int trial = 0; trial < Trials(3000); ++trial) {
    const CoordFrame frame = random.FrameXY(1000);
    const Owned<Trace> bend = Moved(*Polyline({{-3, -4}, {0, 0}, {-2, 5}}), frame);
    const Owned<Trace> line = Moved(*Polyline({{-7, 0}, {random.Chance() ? 0. : 6., 0}}), frame);
    const Records records = Crossings(*bend, *line);
    // The line meets both elements of the bend at the corner, which gives two records. Both name
    // element 1 at parameter 0, even the one found at the end of element 0.
    ASSERT_EQ(records.size(), 2);
    for (const TraceIntersection &record : records) {
      ASSERT_EQ(std::tuple(record.a.index, record.a.parameter, record.a.point), std::tuple(1, 0., Positions(*bend)[1]));
    }
  }
}

TEST(TraceCross, ElementsThatOverlapOrTouchCrossAtThesePoints) {
  const Vec3 at45{std::sqrt(50.), std::sqrt(50.)};
  // The points are listed in the order in which the first trace meets them, so the first two rows
  // have the same pair in opposite order. The arc through (0, 0), (1, 0), (4, 0) has no circle and
  // is met as a line, and a single point crosses nothing.
  const struct {
    Owned<Trace> a, b;
    std::vector<Vec3> points;
  } cases[] = {
      {ArcOfTen(0, 90), ArcOfTen(45, 135), {at45, {0, 10}}},
      {ArcOfTen(135, 45), ArcOfTen(0, 90), {{0, 10}, at45}},
      {ArcOfTen(0, 40), ArcOfTen(50, 90), {}},
      {Polyline({{0, 0}, {10, 0}}), Polyline({{15, 0}, {5, 0}}), {{5, 0}, {10, 0}}},
      {Polyline({{-5, 10}, {5, 10}}), Circle({}, 10), {{0, 10}}},
      {ArcOfTen(90, 180), Polyline({{20, 6}, {-20, 6}}), {{-8, 6}}},  // the circle is met first beside the arc
      {trace_MakeArc3Points({0, 0}, {1, 0}, {4, 0}), Polyline({{3, 1}, {3, -1}}), {{3, 0}}},
      {Polyline({{0, 0}}), Polyline({{-1, 0}, {1, 0}}), {}},
  };
  for (const auto &c : cases) {
    const Owned<Trace> a = Moved(*c.a, OddFrame()), b = Moved(*c.b, OddFrame());
    const ElementCrossings found = trace_IntersectElements(*trace_Elements(*a), *trace_Elements(*b));
    ASSERT_EQ(found.count, std::ssize(c.points)) << &c - cases;
    for (int i = 0; i < found.count; ++i) {
      // Taken back to the plain frame so that the table can use simple coordinates.
      EXPECT_TRUE(IsNear(ToLocal(OddFrame(), found.crossings[i].pointA), c.points[i])) << &c - cases;
    }
  }
}

TEST(TraceCross, ArcsThatJoinAlmostSmoothlyTouch) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const Owned<Trace> first = ArcOfTen(-60, 0), second = ArcOfTen(0, 50);
    // Puts the shared end at the origin, so that scaling and turning leave it in place. Moved
    // back, the arcs meet at (10, 0) with directions that differ by 1e-9 to 1e-4 radians.
    trace_Translate(*second, {-10, 0});
    trace_Scale(*second, random.Real(0.2, 5));
    trace_Rotate(*second, {}, kAxisZ, random.Magnitude(1e-9, 1e-4));
    trace_Translate(*second, {10, 0});
    const CoordFrame frame = random.FrameXY(100);
    ASSERT_TRUE(trace_Intersects(*Moved(*first, frame), *Moved(*second, frame)));
  }
}

TEST(TraceCross, JointsAreNoSelfCrossings) {
  // The corner (9, 0) is repeated and the closing point is doubled, so elements without length lie
  // between the joints.
  EXPECT_EQ(SelfCrossings(*Polygon({{0, 0}, {9, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0}})).size(), 0);
  EXPECT_EQ(SelfCrossings(*Polygon({{0, 0}, {9, 9}, {9, 0}, {0, 9}})).size(), 1);

  // The line ends at the origin, where an arc of radius 2 about (-2, 0) begins. The arc comes
  // round and meets the line again at (-4, 0), and that is the one crossing to report.
  const Owned<Trace> hook = Polyline({{-10, 0}, {0, 0}});
  trace_AppendArc(*hook, {-2, 2}, {-2, -2});
  const Records records = SelfCrossings(*hook);
  ASSERT_EQ(records.size(), 1);
  EXPECT_TRUE(IsNear(records[0].a.point, {-4, 0}));
}

// Large radii between short sides, with coordinates as a file or a drawing has rounded them.
TEST(TraceCross, RoundedRectanglesNeverCrossThemselves) {
  Random random;
  for (int trial = 0; trial < Trials(6000); ++trial) {
    const double radius = random.Magnitude(1, 1000);
    // In about half of the trials y is exactly twice the radius, so the short sides vanish and the
    // arcs meet end to end.
    const double x = 2 * radius + random.Magnitude(0.1, 100), y = 2 * radius + random.Int(0, 1) * random.Real(1, 50);
    const Owned<Trace> slot =
        Moved(*trace_MakeRoundedRectangle({}, {x, 0}, {x, y}, {0, y}, radius)->trace, random.FrameXY(1000));
    const int decimals = 3 * random.Int(1, 4);
    for (TracePoint &p : *slot) {
      // Rounding follows the move, so the joints between sides and arcs are no longer exactly
      // tangent. It is to 3, 6, 9 or 12 decimals.
      p.position = {bs_RoundToDecimals(p.position.x, decimals), bs_RoundToDecimals(p.position.y, decimals)};
    }
    ASSERT_FALSE(trace_HasSelfIntersection(*slot)) << radius << " " << x << " " << y << " " << decimals;
  }
}

TEST(TraceCross, MarginsLeaveOutOnlyTheEndsOfATrace) {
  const Owned<Trace> path = Polyline({{0, 0}, {100, 0}, {200, 0}});
  // Half a unit from either end of the path does not count, but 99.5 does, although it is as close
  // to the inner joint at 100.
  for (const auto &[x, expected] : {std::pair{0.5, false}, {2, true}, {99.5, true}, {198, true}, {199.5, false}}) {
    // Starts as the wrong answer, so the call has to set it in both cases.
    bool crosses = !expected;
    ASSERT_OK(trace_CrossesAwayFromEnds(0.01, *path, *Polyline({{x, -1}, {x, 1}}), crosses));
    EXPECT_EQ(crosses, expected) << x;
  }
  bool crosses = false;
  EXPECT_EQ(trace_CrossesAwayFromEnds(0.01, *path, *Polyline({{1, 0}}), crosses), Status::BadArgument);
}

TEST(TraceCross, CollectsEachPlaceOnceForEachOtherTrace) {
  const TraceList list = ListOf(Polyline({{-5, -5}, {15, 15}}), Rectangle({}, {10, 10}), Rectangle({10, 10}, {20, 20}));
  Records records = Crossings(*list.head->trace, *list.head->next->trace);
  // The diagonal passes through two opposite corners of the first square, and each corner is met
  // on two sides.
  EXPECT_EQ(records.size(), 4);
  trace_CollectCrossingsWithList(*list.head->trace, list, records);
  // The earlier records are replaced. The corners (0, 0) and (10, 10) count once for the first
  // square, and (10, 10) once more for the second. The diagonal is in the list itself but adds
  // nothing.
  EXPECT_EQ(records.size(), 3);
}

}  // namespace
