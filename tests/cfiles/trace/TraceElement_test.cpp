/*
 * Checks how a trace is read as points, lines, arcs and circles, which follows from the interior
 * marks between end points. Patterns of letters stand for traces, and the walk forward must agree
 * with the walk backward in kind, index and points. Further tests cover searches with a minimum
 * length, the geometry of arcs, and the two ways of stepping through points.
 */
#include "cfiles/trace/TraceElement.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// A point for each letter; an `i` is an interior point, with another flag beside that.
Owned<Trace> TraceOf(std::string_view letters) {
  // The points lie on a parabola, so no three are in line and every marked triple is a true arc.
  Owned<Trace> trace = ring_Create<TracePoint>();
  for (double x = 0; const char letter : letters) {
    trace_AppendPoint(*trace, {x, x * x}, letter == 'i' ? kPointArcInterior | kPointClass1 : kPointClass1);
    ++x;
  }
  return trace;
}

}  // namespace

TEST(TraceElement, BothWalksReadTheSameElements) {
  using enum ElementKind;
  // One interior point makes an arc and two make a circle, even if the ends differ. Interior
  // points with no end point after them belong to no element, so "PPii" is just a line.
  const struct {
    const char *points;
    std::vector<ElementKind> kinds;
  } cases[] = {{"", {}},           {"P", {Point}},  {"PP", {Line}},
               {"PiiP", {Circle}}, {"PiP", {Arc}},  {"Pi", {}},
               {"PPii", {Line}},   {"PiPi", {Arc}}, {"PPiPiiPiPP", {Line, Arc, Circle, Arc, Line}}};
  for (const auto &c : cases) {
    SCOPED_TRACE(c.points);
    const Owned<Trace> trace = TraceOf(c.points);
    std::vector<TraceElement> elements;
    for (const TraceElement &element : trace_Elements(*trace)) elements.push_back(element);
    ASSERT_EQ(elements.size(), c.kinds.size());
    EXPECT_EQ(trace_CountElements(*trace), std::ssize(c.kinds));

    int index = std::ssize(elements);
    TraceElement element;
    // A null cursor starts the walk at the end. The index counts down along with it, and 0
    // afterwards shows that both walks met the same number of elements.
    for (TraceNode *cursor = nullptr; trace_PrevElement(*trace, cursor, element);) {
      ASSERT_EQ(element.index, --index);
      EXPECT_EQ(elements[index].index, index);
      EXPECT_EQ(element.kind, c.kinds[index]);
      EXPECT_TRUE(trace_ElementsEqual(element, elements[index]));
      int point = 0;
      for (TraceNode *node = element.startNode; node != element.endNode; node = node->next) {
        EXPECT_EQ(element.points[point++], &node->data);
        // Start and interior nodes lead back to this element. The end node is left out because it
        // may start the next one.
        EXPECT_TRUE(trace_ElementsEqual(trace_ElementAtNode(node), element));
      }
      EXPECT_EQ(element.points[point], &element.endNode->data);
    }
    EXPECT_EQ(index, 0);
  }
}

TEST(TraceElement, SearchesPassOverShortElements) {
  // The lengths are 0, 5, 0, 1e-9, about 2 and 0. With a minimum of 1e-6 elements 1 and 4 are
  // neighbours, but at 1e-14 element 3 counts and stands between them.
  const Owned<Trace> trace = Polyline({{0, 0}, {0, 0}, {5, 0}, {5, 0}, {5, 1e-9}, {5, 2}, {5, 2}});
  TraceElement first, last;
  ASSERT_OK(trace_FirstElementAtLeast(1e-6, *trace, first));
  ASSERT_OK(trace_LastElementAtLeast(1e-6, *trace, last));
  EXPECT_EQ(first.index, 1);
  EXPECT_EQ(last.index, 4);
  EXPECT_TRUE(trace_IsNextElement(1e-6, *trace, first, last));
  EXPECT_FALSE(trace_IsNextElement(1e-14, *trace, first, last));
  EXPECT_FALSE(trace_IsNextElement(1e-6, *trace, last, {}));
  EXPECT_EQ(trace_FirstElementAtLeast(6, *trace, first), Status::BadArgument);
  EXPECT_EQ(trace_LastElementAtLeast(6, *trace, last), Status::BadArgument);
  EXPECT_FALSE(trace_HasArcs(*trace));
}

TEST(TraceElement, KnowsTheMiddleAndTheQuadrantsOfArcs) {
  const Owned<Trace> arc = trace_MakeArc3Points({5, 0}, {3, 4}, {-5, 0}), circle = Circle({1, 1, 2}, 3);
  const TraceElement half = *trace_Elements(*arc), whole = *trace_Elements(*circle);
  EXPECT_TRUE(trace_HasArcs(*arc));
  // The middle is found by halving the sweep and is not the stored interior point (3, 4). The
  // quadrant points include both ends of the half circle.
  EXPECT_TRUE(IsNear(trace_ElementMidpoint(half), {0, 5}));
  EXPECT_EQ(trace_ElementQuadrantPoints(half).size(), 3);
  // The box is 0.01 wider than the circle in x and y, but not in height.
  EXPECT_TRUE(IsNear(trace_ElementBox(whole).max, {4.01, 4.01, 2}));

  Vec3 middle;
  // The third point is itself marked as interior, so the answer is for the whole circle: (-2, 1)
  // lies opposite its start.
  ASSERT_OK(trace_ArcElementMidpoint(*whole.points[0], *whole.points[1], *whole.points[2], middle));
  EXPECT_TRUE(IsNear(middle, {-2, 1, 2}));
  ElemArray<Vec3> quadrants;
  ASSERT_OK(trace_ArcQuadrantPoints(*whole.points[0], *whole.points[1], *whole.points[2], quadrants));
  ASSERT_EQ(quadrants.size(), 4);
  EXPECT_TRUE(IsNear(quadrants[3], {1, -2, 2}));
  EXPECT_EQ(trace_ArcQuadrantPoints({}, {}, {}, quadrants), Status::AlgorithmFailed);
}

TEST(Trace, PointSourcesEndInTheirOwnWays) {
  const Owned<Trace> trace = Polyline({{1, 0}, {2, 0}});
  trace->back().flags = kPointMark;
  Vec3 point;
  TracePointSource plain(*trace);
  EXPECT_TRUE(trace_NextPoint(plain, point) && point.x == 1);
  EXPECT_TRUE(trace_NextPoint(plain, point) && point.x == 2);
  EXPECT_FALSE(trace_NextPoint(plain, point));

  bool marked = true;
  TracePointSource withMark(*trace);
  EXPECT_TRUE(trace_NextPointWithMark(withMark, point, marked) && point.x == 1 && !marked);
  // This source returns false along with the last point, which is still delivered. A loop that
  // stops at false without using the point would lose it.
  EXPECT_TRUE(!trace_NextPointWithMark(withMark, point, marked) && point.x == 2 && marked);
}
