/*
 * Checks moving, turning, scaling, mirroring, ramping and raising traces, and their box in a
 * frame. A table applies each change to a list with a single point and records which fields of the
 * point follow and whether the node gets a new id. The other tests compare heights, corners and
 * boxes with values worked out by hand.
 */
#include "cfiles/trace/TraceTransform.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

TEST(TraceTransform, EachChangeTakesItsOwnFieldsAlong) {
  constexpr Vec3 kOld{1, 2, 3}, kPivot{10, 20, 30};
  // Static, so that the lambdas below can use it without a capture and still turn into plain
  // function pointers.
  static constexpr CoordFrame kFrame{kPivot, {kAxisY, kAxisZ, kAxisX}};
  const struct {
    void (*change)(TraceList &);
    // carried is expected of both the second and the third position. Under ToWorld, (1, 2, 3)
    // becomes pivot + 1 * Y + 2 * Z + 3 * X = (13, 21, 32), while the vector leaves out the pivot
    // and gives (3, 1, 2).
    Vec3 position, carried, vector, further;
    bool newId;
  } cases[] = {
      {[](TraceList &l) { trace_TranslateTraceList(l, kAxisX); }, {2, 2, 3}, {2, 2, 3}, kOld, kOld, true},
      {[](TraceList &l) { trace_RotateTraceList(l, kAxisX, kAxisZ, kPi / 2); },
       {-1, 0, 3},
       {-1, 0, 3},
       kOld,
       kOld,
       true},
      {[](TraceList &l) { trace_ScaleTraceList(l, 2); }, 2 * kOld, 2 * kOld, 2 * kOld, 2 * kOld, true},
      {[](TraceList &l) { trace_ScaleXYZ(*l.head->trace, 6, 3, 2); },
       {6, 6, 6},
       {6, 6, 6},
       {6, 6, 6},
       {6, 6, 6},
       false},
      {[](TraceList &l) { trace_MirrorTraceList(l, MirrorPlane::XY, kAxisZ); }, {1, 2, -1}, kOld, kOld, kOld, true},
      {[](TraceList &l) { trace_MirrorTraceList(l, MirrorPlane::YZ, {}); }, {-1, 2, 3}, kOld, kOld, kOld, true},
      {[](TraceList &l) { trace_SetZTraceList(9, l); }, {1, 2, 9}, kOld, kOld, kOld, false},
      {[](TraceList &l) { trace_TransformTraceList(FrameMapping::ToWorld, kFrame, l); },
       {13, 21, 32},
       kOld,
       {3, 1, 2},
       kOld,
       true},
      {[](TraceList &l) { trace_TransformTraceList(FrameMapping::ToLocal, kFrame, l); },
       {-18, -27, -9},
       kOld,
       {2, 3, 1},
       kOld,
       true},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(&c - cases);
    TraceList list = ListOf(Polyline({kOld}));
    list.head->objectId = -1;
    // The reference is read again after the change, so the point has to be altered in place, not
    // replaced.
    const TracePoint &point = list.head->trace->front() = {0, kOld, 0, kOld, kOld, kOld, kOld};
    c.change(list);
    EXPECT_TRUE(IsNear(point.position, c.position));
    EXPECT_TRUE(IsNear(point.secondPosition, c.carried) && IsNear(point.thirdPosition, c.carried));
    EXPECT_EQ(std::pair(point.vector, point.furtherTriple), std::pair(c.vector, c.further));
    EXPECT_EQ(list.head->objectId != -1, c.newId);
  }
}

TEST(TraceTransform, RampsWithTheDistanceSeenFromAbove) {
  // From above the path is 1 + 3 long, so its corner gets 2 + 8 * 1 / 4 = 4, whatever its old
  // height. The plunge has no length from above: it stays at 2 until its last point gets 10.
  const Owned<Trace> path = Polyline({{0, 0, 7}, {1, 0, -7}, {1, 3, 0}}), plunge = Polyline({{}, kAxisZ, 2 * kAxisZ});
  trace_RampZ(2, 10, *path);
  trace_RampZ(2, 10, *plunge);
  EXPECT_EQ(Positions(*path), (std::vector<Vec3>{{0, 0, 2}, {1, 0, 4}, {1, 3, 10}}));
  EXPECT_EQ(Positions(*plunge), (std::vector<Vec3>{{0, 0, 2}, {0, 0, 2}, {0, 0, 10}}));
}

TEST(TraceTransform, RaisesToALevelWithCornersWhereItIsMet) {
  // The third figure is a half circle around (0, 0, 3) with radius 5, so it reaches down to -2
  // although its three points lie above 0. The fourth gets no lower than 1 and keeps its arc.
  TraceList list = ListOf(Polyline({{0, 0, 1}, {1, 0, -1}, {2, 0, 1}}), Circle({0, 0, -4}, 3),
                          trace_MakeArc3Points({-5, 0, 3}, {-4.8, 0, 1.6}, {5, 0, 3}),  // dips between its points
                          trace_MakeArc3Points({-5, 0, 6}, {0, 0, 1}, {5, 0, 6}));
  trace_RaiseTraceListToLevel(0, list);
  const auto at = [&](int i) -> const Trace & { return *bslist_GetAt(list, i)->trace; };
  EXPECT_EQ(Positions(at(0)), (std::vector<Vec3>{{0, 0, 1}, {0.5, 0, 0}, {1, 0, 0}, {1.5, 0, 0}, {2, 0, 1}}));
  EXPECT_EQ(Positions(at(1)), Positions(*Circle({}, 3)));
  EXPECT_FALSE(trace_HasArcs(at(2)));
  EXPECT_EQ(trace_GetBoundingBox(at(2)).min.z, 0);
  // A flat stretch from x = -4 to 4 remains, with an arc of 5 * asin(0.6) on either side.
  EXPECT_NEAR(trace_GetLength(at(2)), 8 + 10 * std::asin(0.6), 0.01);
  EXPECT_EQ(ring_Count(at(3)), 3);
}

TEST(TraceTransform, BoxInAFrame) {
  const CoordFrame frame = Random().Frame(100);
  // In the frame the circle is level, so its box there has no height and runs 500 to each side of
  // (1, 2, 3).
  const BoundingBox box = trace_GetBoundingBoxInFrame(&frame, *Moved(*Circle({1, 2, 3}, 500), frame));
  EXPECT_TRUE(IsNear(box.min, {-499, -498, 3}, 0.011));
  EXPECT_TRUE(IsNear(box.max, {501, 502, 3}, 0.011));
}

}  // namespace
