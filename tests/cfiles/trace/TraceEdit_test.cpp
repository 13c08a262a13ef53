/*
 * Runs the functions that clean, join, filter, copy and close traces on small known lists and on
 * random ones. Assortment gives the filters five traces whose first x is their name, so Names
 * shows which ones stayed, which moved and in what order. The closing tests compare snapping in XY
 * with snapping in space, and check that closing or opening twice does no more than once.
 */
#include "cfiles/trace/TraceEdit.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// The tests tell traces apart by the x of their first points.
std::vector<double> Names(const TraceList &list) {
  std::vector<double> names;
  for (const TraceListNode &node : list) names.push_back(trace_FirstPosition(*node.trace).x);
  return names;
}

// In order: a single point, a closed rectangle, two equal points, a line of length 2, and an open
// trace whose ends are 0.01 apart.
TraceList Assortment() {
  return ListOf(Polyline({{1, 0}}), Rectangle({2, 0}, {5, 5}), Polyline({{3, 0}, {3, 0}}), Polyline({{4, 0}, {4, 2}}),
                Polyline({{5, 0}, {9, 0}, {9, 9}, {5, 0.01}}));
}

// A line, an arc or a circle without length.
void AppendDegenerate(Random &random, Trace &trace) {
  // The trace must already have a point. None, one or two interior points at the same place give a
  // line, an arc or a circle.
  const Vec3 here = trace_LastPosition(trace);
  for (int i = random.Int(0, 2); i > 0; --i) trace_AppendPoint(trace, here, kPointArcInterior);
  trace_AppendPoint(trace, here);
}

}  // namespace

TEST(TraceEdit, CleaningTakesOutExactlyTheElementsWithoutLength) {
  Random random;
  for (int trial = 0; trial < Trials(500); ++trial) {
    const Owned<Trace> clean = RandomTrace(random, random.Int(1, 5), 10);
    Owned<Trace> dirty = ring_Create<TracePoint>();
    for (const TracePoint &point : *clean) {
      // Elements without length go in just after an end point. Put after an interior point, they
      // would change the arc or circle being copied.
      ring_Append(*dirty, point);
      while (!point.IsArcInterior() && random.Chance()) AppendDegenerate(random, *dirty);
    }
    trace_RemoveDegenerateElements(dirty);
    ASSERT_EQ(Positions(*dirty), Positions(*clean));
    ASSERT_EQ(trace_CountElements(*dirty), trace_CountElements(*clean));
  }
}

TEST(TraceEdit, BothJoinsDropThePointAtTheSeam) {
  for (const auto join : {trace_Join, trace_JoinCleaned}) {
    Owned<Trace> head;
    // The head starts as null and takes over the first trace. The arc starts at its end (1, 0), so
    // that point is kept once, while the gap from (3, 0) to (4, 0) keeps both points and becomes a
    // line.
    join(Polyline({{0, 0}, {1, 0}}), head);
    join(trace_MakeArc3Points({1, 0}, {2, 1}, {3, 0}), head);
    join(Polyline({{4, 0}, {5, 0}}), head);
    EXPECT_EQ(Positions(*head), (std::vector<Vec3>{{0, 0}, {1, 0}, {2, 1}, {3, 0}, {4, 0}, {5, 0}}));
    head = Polyline({{1, 1}});
    join(Polyline({{1, 1}}), head);
    // Two equal single points leave nothing after the join, so the head is null again and callers
    // must be ready for that.
    EXPECT_FALSE(head);
  }
}

TEST(TraceEdit, FiltersKeepTheOrderAndRenewTheId) {
  using Order = std::vector<double>;
  // Limits are strict: trace 4 is exactly 2 long and is dropped by a minimum of 2, and its ends, 2
  // apart, do not count as closable. Single points and repeated points are not taken for closed
  // traces.
  const struct {
    void (*filter)(TraceList &, TraceList &);
    Order kept, moved;
  } cases[] = {
      {[](TraceList &list, TraceList &) { trace_RemoveDegenerateTraces(list); }, {2, 4, 5}, {}},
      {[](TraceList &list, TraceList &) { trace_RemoveDegenerateElementsInList(list); }, {2, 4, 5}, {}},
      {[](TraceList &list, TraceList &) { trace_RemoveShortTraces(2, list); }, {2, 5}, {}},
      {trace_SplitOffNullTraces, {2, 4, 5}, {1, 3}},
      {trace_SplitOffClosedTraces, {1, 3, 4, 5}, {2}},
      {[](TraceList &list, TraceList &closed) { trace_ExtractClosableTraces(2, list, closed); }, {1, 3, 4}, {2, 5}},
  };
  for (const auto &c : cases) {
    TraceList list = Assortment(), other;
    // Drawn after the list was built, so a higher id at the head can only have been given by the
    // filter.
    const ObjectId before = NextObjectId();
    c.filter(list, other);
    EXPECT_EQ(Names(list), c.kept);
    EXPECT_EQ(Names(other), c.moved);
    EXPECT_GT(list.head->objectId, before);
  }
}

TEST(TraceEdit, ACopiedListHasTracesOfItsOwn) {
  TraceList list = Assortment();
  trace_SetMotionCodeTraceList(MotionCode::Cut, list);
  list.head->next->objectId = 4711;
  list.head->linkedTrace = list.head->next->trace.get();
  const TraceList copy = trace_CopyTraceList(list);
  trace_ReverseTraceList(list);
  // The node before the head is the last one, here the trace that ends at y = 0.01. Its copy still
  // starts at 0, so the points are not shared.
  EXPECT_EQ(trace_FirstPosition(*list.head->prev->trace).y, 0.01);
  EXPECT_EQ(trace_FirstPosition(*copy.head->prev->trace).y, 0);
  EXPECT_EQ(trace_GetMaxId(copy), std::max(4711, copy.head->objectId));
  // The link is copied as a plain pointer, so it still points to a trace in the source list. The
  // motion code is not carried over.
  EXPECT_EQ(copy.head->linkedTrace, list.head->linkedTrace);
  EXPECT_EQ(trace_GetMotionCode(*list.head->trace), MotionCode::Cut);
  EXPECT_EQ(trace_GetMotionCode(*copy.head->trace), MotionCode::Unset);
}

TEST(TraceEdit, ChangesCoordinatesAndFlagsButNotTheElements) {
  const Owned<Trace> trace = trace_MakeArc3Points({1 + 4e-10, -2.5 + 4e-10}, {2, 1}, {3, 0});
  trace_RoundCoordinates(*trace);
  trace_OffsetZ(2, *trace);
  EXPECT_TRUE(IsNear(trace_FirstPosition(*trace), {1, -2.5, 2}, 1e-15));
  trace_SetPointFlags(kPointClass2, *trace);
  // Setting a class adds to the flags. Were the interior mark lost, the arc would turn into two
  // lines.
  EXPECT_EQ(ring_GetAt(*trace, 1)->flags, kPointArcInterior | kPointClass2);
  EXPECT_EQ(trace_GetPointClass(trace->front()), 2);
  EXPECT_EQ(trace_GetPointClass({.flags = kPointClass2 | kPointSplit}), 1);
}

TEST(TraceClosure, SnapsInXYOrInSpace) {
  const auto nearlyClosed = [](const Vec3 &end) {
    TraceList list = ListOf(Polyline({{0, 0}, {4, 0}, {4, 3}, end}));
    list.head->trace->front().flags = kPointMark;
    return list;
  };
  // A gap of exactly 0.25 is still closed. Snapping in XY also takes over the height of the start,
  // so an end 1 higher closes, but an end already above the start is left as it is.
  const struct {
    Vec3 end;
    bool inXY, inSpace;
  } cases[] = {
      {{0, 0.25, 0}, true, true}, {{0, 0.25, 1}, true, false}, {{0, 0, 0.25}, false, true}, {{0, 0.26}, false, false}};
  for (const auto &c : cases) {
    TraceList flat = nearlyClosed(c.end), spatial = nearlyClosed(c.end);
    trace_SnapCloseTraceList(0.25, flat);
    trace_SnapClose3DTraceList(0.25, spatial);
    EXPECT_EQ(trace_IsClosed(*flat.head->trace), c.inXY) << c.end;
    EXPECT_EQ(flat.head->trace->back().flags, 0u);
    EXPECT_EQ(trace_IsClosed(*spatial.head->trace), c.inSpace) << c.end;
    // Snapping in space gives the end the flags of the start as well, while snapping in XY does
    // not.
    EXPECT_EQ(spatial.head->trace->back().flags == kPointMark, c.inSpace);
  }
}

TEST(TraceClosure, ClosesAndOpensOnce) {
  const TraceList list = ListOf(Polyline({{0, 0}, {4, 0}, {4, 3}}));
  Trace &trace = *list.head->trace;
  EXPECT_EQ(trace_AreAllClosedXY(list), Status::AlgorithmFailed);
  for (int i = 0; i < 2; ++i) trace_CloseXY(trace);
  EXPECT_EQ(ring_Count(trace), 4);
  EXPECT_OK(trace_AreAllClosedXY(list));
  for (int i = 0; i < 2; ++i) trace_RemoveClosingPoint(trace);
  EXPECT_EQ(ring_Count(trace), 3);
  EXPECT_EQ(trace_AreAllClosedXY({}), Status::NullReference);
}
