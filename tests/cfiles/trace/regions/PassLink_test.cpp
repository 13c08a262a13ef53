/*
 * Tests clipping traces by a region and linking the clipped passes into chains. A pocket holds the
 * boundaries, their tree and the buffers that clipping fills; the linking functions then take the
 * pieces of passes and boundaries from it. The random tests compare the results with point
 * classification and with separately clipped passes, while the small figures have answers that can
 * be worked out by hand.
 */
#include "cfiles/trace/regions/PassLink.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/regions/TraceClip.h"
#include "support/check.h"

namespace {

struct Pocket {
  TraceList boundaries;
  NestTree tree;
  ElemArray<TraceIntersection> crossings;
  PassPieces boundaryPieces, passPieces;

  explicit Pocket(TraceList list) : boundaries(std::move(list)) {
    // The order matters: the tree is built from the nodes, and the orientation follows from the
    // levels in the tree.
    tracenest_MakeNodes(boundaries, tree);
    tracenest_BuildTree(tree);
    tracenest_OrientTree(tree);
  }

  Status Clip(TraceList passes) {
    // Clips by the first top node and its islands only, while Classify asks the whole tree. The
    // two agree as long as a pocket has a single outermost boundary.
    return tracegraph_ClipPassesByRegion(*tree.head, crossings, passes, boundaryPieces, passPieces);
  }
  Containment Classify(const Vec3 &point) const { return tracenest_ClassifyPointInTree(point, tree); }
};

Pocket RandomPocket(Random &random, const CoordFrame &frame) {
  // The islands stay apart: the loop around x = -18 reaches at most to -4, and the circle begins
  // at 9.
  return Pocket(
      Moved(ListOf(RandomLoop(random, 14, {}, 100), RandomLoop(random, 6, {-18, 0}, 14), Circle({18, 5}, 9)), frame));
}

TraceList Passes(double from, double to, double step) {
  TraceList passes;
  for (double y = from; y <= to; y += step) trace_AppendToList(Polyline({{-150, y}, {150, y}}), passes);
  return passes;
}

bool IsOnAny(const Vec3 &point, const TraceList &list) {
  for (const TraceListNode &node : list) {
    if (trace_FindClosestPoint(point, *node.trace).distance < 1e-7) return true;
  }
  return false;
}

TEST(TraceClip, KeepsExactlyThePointsInTheRegionAtTheirHeight) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const CoordFrame frame = random.FrameXY(1000);
    Pocket pocket = RandomPocket(random, frame);
    const bool ramps = trial % 2;
    const Owned<Trace> trace = Moved(*RandomTrace(random, 5, 100, ramps ? 0 : 0.5), frame);
    // On a ramp a cut end must take its height from its place along the trace. The other trials
    // stay level at 7.
    for (TracePoint &point : *trace) point.position.z = ramps ? random.Real(-20, 20) : 7;
    TraceList list = ListOf(trace_Copy(*trace));
    trace_ClipTraceListByRegion(pocket.crossings, pocket.tree.head, list);
    for (const Vec3 &point : Samples(*trace, 20)) {
      // Points on the boundary count as kept.
      ASSERT_EQ(IsOnAny(point, list), pocket.Classify(point) != Containment::Outside);
    }
  }
}

TEST(TraceClip, AnUncutTraceKeepsTheDataOfItsNode) {
  Pocket pocket(ListOf(Rectangle({}, {10, 10}), Circle({5, 5}, 1)));
  TraceList list = ListOf(Polyline({{1, 1}, {2, 1}}), Polyline({{-1, 5}, {9, 5}})), kept;
  list.head->mark = 7;
  trace_ClipByRegion(*list.head, *pocket.tree.head, pocket.crossings, kept);
  EXPECT_EQ(kept.head->mark, 7);
  EXPECT_EQ(Positions(*kept.head->trace), Positions(*list.head->trace));

  trace_FindRegionIntersections(*list.head->next, *pocket.tree.head, pocket.tree.head->children, pocket.crossings);
  // The line at y = 5 runs from x = -1 to 9. It enters the square at 0 and crosses the circle at 4
  // and 6, but ends before the far side at 10.
  EXPECT_EQ(pocket.crossings.size(), 3);
  // Without a region the list keeps both traces, although the crossings of the call above are
  // still in the buffer.
  trace_ClipTraceListByRegion(pocket.crossings, nullptr, list);
  EXPECT_EQ(bslist_Count(list), 2);
}

TEST(PassLink, ZigzagsCutEveryPassOnceAndStayInTheRegion) {
  Random random;
  for (int trial = 0; trial < Trials(150); ++trial) {
    const CoordFrame frame = random.FrameXY(1000);
    Pocket pocket = RandomPocket(random, frame);
    TraceList passes = Moved(Passes(-120, 120, random.Real(3, 12)), frame), inside = trace_CopyTraceList(passes);
    trace_ClipTraceListByRegion(pocket.crossings, pocket.tree.head, inside);
    // Linking leaves out pieces this short, so they must not count in the length to cut either.
    trace_RemoveShortTraces(bs_GetTolerance(Tolerance::General), inside);
    double toCut = 0;
    for (const TraceListNode &piece : inside) toCut += trace_GetLength(*piece.trace);

    ASSERT_OK(pocket.Clip(std::move(passes)));
    List<PassChain> chains;
    tracegraph_LinkPassesZigzag(pocket.passPieces, pocket.boundaryPieces, chains);
    // Fewer chains than pieces means that at least some passes were linked.
    ASSERT_LT(bslist_Count(chains), bslist_Count(inside));
    for (const PassChain &chain : chains) {
      bool cutting = false;
      Vec3 reached = trace_FirstPosition(*chain.traces.head->trace);
      for (const TraceListNode &move : chain.traces) {
        // Flips at every move, so a chain must begin with a cut and then alternate between links
        // and cuts.
        cutting = !cutting;
        ASSERT_EQ(move.motionCode, cutting ? MotionCode::Cut : kMotionLink);
        ASSERT_TRUE(
            IsNear(trace_FirstPosition(*move.trace), std::exchange(reached, trace_LastPosition(*move.trace)), 1e-6));
        // The ends of a link lie on the passes as well, so only the middle tells whether it
        // follows a boundary.
        ASSERT_TRUE(IsOnAny(trace_GetMiddlePoint(*move.trace), cutting ? inside : pocket.boundaries));
        if (cutting) toCut -= trace_GetLength(*move.trace);
      }
      ASSERT_TRUE(cutting) << "a chain ends with a pass";
    }
    // A pass left out would leave a positive rest, and one cut twice a negative one.
    ASSERT_NEAR(toCut, 0, 1e-6);
  }
}

TEST(PassLink, OneWayGroupsThePassesOnEachSideOfAnIsland) {
  for (const bool reverseAll : {false, true}) {
    Pocket pocket(ListOf(Rectangle({}, {20, 12}), Rectangle({8, 4}, {12, 8})));
    ASSERT_OK(pocket.Clip(Passes(-3, 15, 2)));
    // Passes start at y = -3 and advance by 2. Those at 1, 3, 5, 7, 9 and 11 cross the square, the
    // other four miss it.
    ASSERT_EQ(pocket.passPieces.size(), 6);
    List<PassChain> chains;
    tracegraph_LinkPassesOneWay(reverseAll, pocket.passPieces, pocket.boundaryPieces, chains);
    std::vector<std::vector<double>> heights;
    for (const PassChain &chain : chains) {
      heights.emplace_back();
      for (const TraceListNode &pass : chain.traces) {
        heights.back().push_back(trace_FirstPosition(*pass.trace).y);
        EXPECT_EQ(trace_FirstPosition(*pass.trace).x > trace_LastPosition(*pass.trace).x, reverseAll);
        EXPECT_EQ(pass.motionCode, MotionCode::Cut);
      }
    }
    // The island from y = 4 to 8 cuts the passes at 5 and 7 in two, so these heights come once for
    // each side. The direction of the passes does not change the groups.
    EXPECT_EQ(heights, (std::vector<std::vector<double>>{{1, 3}, {5, 7}, {5, 7}, {9, 11}}));
  }
}

TEST(PassLink, PassesThatMeetNoBoundary) {
  Pocket pocket(ListOf(Rectangle({}, {10, 10})));
  EXPECT_EQ(pocket.Clip({}), Status::BadArgument);
  ASSERT_OK(
      pocket.Clip(ListOf(Polyline({{1, 1}, {9, 1}}), Polyline({{1, 2}, {1.005, 2}}), Polyline({{1, 20}, {9, 20}}))));
  EXPECT_EQ(pocket.passPieces.size(), 1);
  EXPECT_TRUE(pocket.boundaryPieces.empty());
}

}  // namespace
