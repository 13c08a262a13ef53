/*
 * Checks how crossings found along the rows and columns of a grid become contours. SBuff_Init lays
 * out the grid, crossings are then filed in its row and column rings together with their grid
 * node, and the tracing takes them out again and links them from cell to cell. Chains that stay
 * open can afterwards be joined to each other or closed. The tests feed this path with hand-made
 * crossings, with random black and white patterns and with real tool drops, and compare whole
 * level lines with brute force.
 */
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/contact/grid/SBUFFScan.h"
#include "cfiles/contact/levels.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// The contour tests use it merely because SBuff_Init needs a projection; their crossings do not
// depend on the block.
DropRig Block() { return DropRig(BoxSoup({{0, 0, -10}, {10, 10, 0}}), *ParseTool("flat:2")); }

// A crossing on every edge between a black node and a white one; the grid's step is 1.
void FileBorders(const std::function<bool(GridNode)> &isBlack, Random &random, ToolHeightGrid &grid) {
  // The second node is the next one to the right or above, so each edge is looked at once, and the
  // loops below fill a ring in ascending order. The crossing is filed under the lower node and
  // stays at least 0.1 away from both nodes.
  const auto file = [&](GridNode from, GridNode to, Trace &ring) {
    if (!grid.HasColumn(to.column) || !grid.HasRow(to.row) || isBlack(from) == isBlack(to)) return;
    TracePoint crossing{.position = Lerp(grid.Place(from), grid.Place(to), random.Real(0.1, 0.9))};
    crossing.secondPosition = crossing.position + random.Direction();
    SBuff_SetNode(from, crossing);
    ring_Append(ring, crossing);
  };
  for (int c = 0; grid.HasColumn(c); ++c) {
    for (int r = 0; grid.HasRow(r); ++r) {
      file({c, r}, {c + 1, r}, grid.rowRings[r]);
      file({c, r}, {c, r + 1}, grid.columnRings[c]);
    }
  }
}

}  // namespace

TEST(ToolHeightGrid, CountsItsNodesAndIsUsedAgain) {
  const DropRig rig = Block();
  ToolHeightGrid grid;
  ASSERT_OK(SBuff_Init(kWithSecondRings, *rig.projection, 4, {{}, {11, 10, 0}}, grid));
  // Column 3 would stand at 12, outside a box that is 11 wide. It is counted and has a ring, yet
  // HasColumn denies it.
  EXPECT_TRUE(grid.columns == 4 && grid.rows == 3 && !grid.HasColumn(3) && grid.secondRowRings.size() == 3);
  ring_Append(grid.columnRings[3], {});
  ASSERT_OK(SBuff_Init(0, *rig.projection, 4, {{}, {4, 4, 0}}, grid));
  // The smaller grid keeps its four column rings for later use, but the crossing left in the last
  // one must be gone although that column is no longer in use.
  EXPECT_TRUE(grid.columns == 2 && grid.columnRings.size() == 4 && grid.columnRings[3].empty());
  EXPECT_EQ(SBuff_Init(0, *rig.projection, 0, grid.box, grid), Status::BadArgument);
  EXPECT_EQ(SBuff_Init(0, *rig.projection, 1, {}, grid), Status::BadArgument);
  // The refused calls above must have left grid.box alone: with the empty box stored, this would
  // be a bad argument too.
  EXPECT_EQ(SBuff_Init(0, *rig.projection, 1e-12, grid.box, grid), Status::OutOfMemory);
}

TEST(ToolHeightGrid, WhatTouchesNothingLiesBelowEveryLevelAndCancelKeepsWhatWasFiled) {
  const DropRig rig = Block();
  ToolHeightGrid grid;
  const auto passes = [](const ToolPosition &a, const ToolPosition &b) { return (a.tip.z > -5) != (b.tip.z > -5); };
  int edges = 0, cancelAt = -1;
  const auto file = [&](GridNode node, const ElemArray<ToolPosition> &positions, Trace &ring) {
    EXPECT_TRUE(IsNear(positions[0].query, grid.Place(node)));
    EXPECT_TRUE(passes(positions[0], positions.back()));
    ring_Append(ring, {});
    if (++edges == cancelAt) appsup_RequestAbort();
    return Status::Ok;
  };
  ASSERT_OK(SBuff_Init(0, *rig.projection, 4, {{-3, -3, 0}, {13, 13, 0}}, grid));
  ASSERT_OK(SBuff_ProcessRows(*rig.projection, grid, passes, file));
  // The nodes stand at -3, 1, 5, 9 and 13 in both directions, and the block carries the middle
  // three. Three rows and three columns each pass its border twice, which makes 12.
  EXPECT_EQ(edges, 12);

  const Abortable busy;
  // The request is made while the second edge is filed. Both crossings of row 1 are kept, and row
  // 2 is not begun.
  cancelAt = edges + 2;
  ASSERT_OK(SBuff_Init(0, *rig.projection, 4, grid.box, grid));
  EXPECT_EQ(SBuff_ProcessRows(*rig.projection, grid, passes, file), Status::Aborted);
  EXPECT_TRUE(ring_Count(grid.rowRings[1]) == 2 && grid.rowRings[2].empty());
}

TEST(ToolHeightGrid, CollectsTheCornerAroundABlockAsOneLoop) {
  DropRig rig(BoxSoup({{0, 0, 0}, {10, 10, 5}}) + BoxSoup({{-9, -9, -1}, {19, 19, 0}}), *ParseTool("ball:4"));
  ToolHeightGrid grid;
  ASSERT_OK(SBuff_Init(0, *rig.projection, 0.7, {{-5, -5, 0}, {15, 15, 0}}, grid));
  const auto jumps = [&](ElemArray<TracePoint> &crossings) {
    for (int k = 1; k < rig.positions.size(); ++k) {
      const Vec3 &a = rig.positions[k - 1].tip, &b = rig.positions[k].tip;
      // Of two neighbouring positions on either side of z = 1 the lower is taken, where the ball
      // stands on the plate and beside the block.
      if ((a.z > 1) != (b.z > 1)) array_Append({.position = a.z < b.z ? a : b}, crossings);
    }
    return Status::Ok;
  };
  ElemArray<TracePoint> scratch;
  ASSERT_OK(SBuff_CollectCrossings(*rig.projector, scratch, grid, jumps));
  TraceList loops;
  ASSERT_OK(SBUFFTrace_TraceContours(true, grid, grid.columnRings, grid.rowRings, {}, {}, loops));
  ASSERT_EQ(bslist_Count(loops), 1);
  EXPECT_TRUE(trace_IsClosed(*loops.head->trace));
  // The tip stays 2, the radius of the ball, away from the block: four sides of 10 and a quarter
  // circle at each corner, together 40 + 2 * pi * 2.
  EXPECT_NEAR(trace_GetLength(*loops.head->trace), 40 + kTwoPi * 2, 0.2);
}

TEST(Contours, OfRandomPatternsAreClosedUnlessTheyLeaveTheGrid) {
  Random random;
  const DropRig rig = Block();
  ToolHeightGrid grid;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const int last = random.Int(2, 12);
    // A fraction of a step beyond the last column must not add another one.
    ASSERT_OK(SBuff_Init(0, *rig.projection, 1, {{}, {last + random.Real(0, 0.9), 1.0 * last, 0}}, grid));
    const std::uint64_t pattern[] = {random.Bits(), random.Bits(), random.Bits()};
    // A row takes up to 13 bits, and three rows in turn use different words. At row 12, column 12
    // the shift is 4 * 13 + 12 = 64, which wraps to 0, so that node shares its colour with node
    // (0,0).
    FileBorders([&](GridNode n) { return pattern[n.row % 3] >> (n.row / 3 * 13 + n.column) % 64 & 1; }, random, grid);
    TraceList contours;
    ASSERT_OK(SBUFFTrace_TraceContours(trial % 2, grid, grid.columnRings, grid.rowRings, {}, {}, contours));

    const auto onRim = [&](const Vec3 &p) { return p.x == 0 || p.y == 0 || p.x == last || p.y == last; };
    for (const TraceListNode &node : contours) {
      const std::vector<Vec3> points = Positions(*node.trace);
      ASSERT_GE(points.size(), 2u) << trial;
      const bool closed = trace_IsClosed(*node.trace);
      // A contour may be open only if it enters and leaves through the rim; then both of its ends
      // lie there, otherwise neither does.
      ASSERT_EQ(onRim(points.front()) + onRim(points.back()), closed ? 0 : 2) << trial;
      // Two crossings of the same cell differ by no more than its step of 1 in x and in y.
      for (std::size_t k = 1; k < points.size(); ++k) ASSERT_TRUE(bs_PointsEqualTol(points[k - 1], points[k], 1));
    }
    // Tracing empties the rings, so anything left here is a crossing that no contour took.
    for (int k = 0; k < last; ++k) ASSERT_TRUE(grid.rowRings[k].empty() && grid.columnRings[k].empty()) << trial;
  }
}

TEST(Contours, TheNextCrossingIsChosenByNumberDirectionAndDistance) {
  struct Case {
    std::vector<double> onTop;  // x of the crossings on the top side of the one cell
    double plain, byDistance;   // of the one that is chosen; 0: none
  };
  const DropRig rig = Block();
  // Seen from (0, 9), x = 1 is 1.4 away, 2 is 2.2, 5 is 5.1, 8 is 8.1 and 9 is 9.1. Of two
  // crossings the plain choice takes the nearer, of more the one most nearly straight ahead in +x.
  // By distance the nearest is taken, but none when the second is almost as near, as with 8 and 9.
  for (const Case &test :
       {Case{{}, 0, 0}, {{9}, 9, 9}, {{1, 9}, 1, 1}, {{8, 9}, 8, 0}, {{1, 5, 9}, 9, 1}, {{1, 2, 5, 9}, 9, 0}}) {
    ToolHeightGrid grid;
    ASSERT_OK(SBuff_Init(0, *rig.projection, 10, {{}, {10, 10, 0}}, grid));
    for (const double x : test.onTop) SBuff_SetNode({0, 1}, ring_Append(grid.rowRings[1], {.position = {x, 10}})->data);
    const TracePoint current{.position = {0, 9}, .secondPosition = {1, 9}};
    const auto xOf = [](const std::optional<CellCrossing> &next) { return next ? next->node->data.position.x : 0; };
    EXPECT_EQ(xOf(SBUFFTrace_NextCrossing(grid, grid.columnRings, grid.rowRings, {}, current)), test.plain);
    EXPECT_EQ(xOf(SBUFFTrace_NextCrossingByDistance(grid, grid.columnRings, grid.rowRings, Distance, {}, current)),
              test.byDistance);
  }
}

TEST(Contours, PiecesOfALoopAreJoinedInAnyOrderAndDirection) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    TraceList pieces;
    for (int k = 0; k < 6; ++k) {
      const auto at = [&](double share) { return bs_RotateVector({10, 0, 0}, kAxisZ, (k + share) * kTwoPi / 6); };
      // A piece covers 0.98 of its 60 degrees, leaving a gap of 1.2 degrees or 0.21 at radius 10,
      // just within the reach of 0.3 used below.
      Owned<Trace> piece = Polyline({at(0), at(0.5), at(0.98)});
      if (random.Chance()) ring_Reverse(*piece);
      pieces.head = trace_AppendToList(std::move(piece), pieces);
      // Moving the head varies the place where the next piece is put in and where the joining
      // begins.
      pieces.head = bslist_GetAt(pieces, random.Int(0, k));
    }
    // This loop starts at (10, 0), where the first arc starts too, but being closed it must not be
    // joined. The head stays on an arc, so the checks below look at the joined circle.
    trace_AppendToList(Polygon({{10, 0}, {20, 0}, {20, 5}}), pieces);
    SBUFFScan_JoinOpenChains(0.3, pieces);
    ASSERT_EQ(bslist_Count(pieces), 2);
    EXPECT_TRUE(trace_IsClosed(*pieces.head->trace));
    EXPECT_NEAR(trace_GetLength(*pieces.head->trace), 62.2, 0.1);
  }
}

TEST(Contours, OfEquallyNearChainsTheShorterIsJoinedAndOnlyAGapBehindTheStartIsClosed) {
  TraceList chains;
  trace_AppendToList(Polyline({{-9, 0}, {0, 0}}), chains);
  trace_AppendToList(Polyline({{0, 1}, {0, 5}, {0, 9}}), chains);
  trace_AppendToList(Polyline({{0, -1}, {0, -9}}), chains);
  SBUFFScan_JoinOpenChains(1.5, chains);
  // Both candidates begin 1 from the end at (0, 0) and are 8 long; the one with two points wins
  // over the one with three, so short means few points here.
  EXPECT_EQ(Positions(*chains.head->trace), (std::vector<Vec3>{{-9, 0}, {0, 0}, {0, -1}, {0, -9}}));

  // The chain sets out from (0, 0) in +x. An end at x = -1 lies behind that start and may be
  // closed, one at x = 1 lies ahead of it. In the last case the place is the same as in the first,
  // and the node alone forbids closing.
  for (const auto &[endX, endColumn, closes] : {std::tuple{-1.0, 3, true}, {1.0, 3, false}, {-1.0, 4, false}}) {
    TraceList list;
    Trace &chain = *trace_AppendToList(Polyline({{0, 0}, {5, 0}, {endX, 2}}), list)->trace;
    SBuff_SetNode({endColumn, 0}, chain.back());
    SBUFFScan_CloseChains(list);
    EXPECT_EQ(trace_IsClosed(chain), closes);
  }
}

TEST(LevelLines, PartWhereTheTipCanStandFromWhereItCannot) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const Soup soup = Placed(HardPart(trial, random), random.FrameXY(50));
    const Owned<MillToolRecord> tool = ParseTool(kToolsOfEveryShape[trial % 7], 20);
    DropRig rig(soup, *tool);
    const BruteForceDrop judge(*tool, SoupOf(*rig.geom));
    const double z = random.Real(rig.geom->box.min.z - 1, rig.geom->box.max.z);
    const auto isBlocked = [&](const Vec3 &place, double wider) {
      // A place where the tool touches nothing counts as free, however low the level.
      return judge.TipAt(place, wider).value_or(-DBL_MAX) > z + 1e-6;
    };
    // Blocked for a tool 0.01 wider but free for one 0.01 narrower: the true border passes within
    // about that distance.
    const auto isOnBorder = [&](const Vec3 &place) { return isBlocked(place, 0.01) && !isBlocked(place, -0.01); };
    TraceList contours;
    ASSERT_OK(TraceLevel(*rig.projection, z, 1, contours));

    for (const TraceListNode &node : contours) {
      ASSERT_TRUE(trace_IsClosed(*node.trace)) << trial;
      const std::vector<Vec3> points = Positions(*node.trace);
      for (std::size_t k = 1; k < points.size(); k += 5) {
        ASSERT_TRUE(isOnBorder(points[k])) << trial << points[k];
        // A random place between two points is tested too, as a chord could cut a corner although
        // its ends are right.
        ASSERT_TRUE(isOnBorder(Lerp(points[k - 1], points[k], random.Real(0, 1)))) << trial << points[k];
      }
    }
  }
}
