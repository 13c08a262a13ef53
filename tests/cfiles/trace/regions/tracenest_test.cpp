/*
 * Tests the tree that nests closed traces by containment: building it, rearranging it, asking it
 * about points and turning it back into lists. Random scatters of loops are compared with simpler
 * ways to the same answer, namely inserting nodes one by one and counting the boundaries around a
 * point. A fixed set of squares gives trees that can be written out as text. Nodes refer to the
 * traces of the list they were made from, so a list has to outlive its tree.
 */
#include "cfiles/trace/regions/tracenest.h"

#include <string>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// Loops that lie in a disc and do not cross.
void Scatter(Random &random, const Vec3 &centre, double radius, int depth, TraceList &list) {
  trace_AppendToList(random.Chance(0.3) ? Circle(centre, radius) : RandomLoop(random, 12, centre, radius), list);
  for (const Vec3 &side : {kAxisX, -kAxisX, kAxisY, -kAxisY}) {
    // A child covers 0.1 to 0.3 of the radius from the centre. The centres of neighbours are about
    // 0.28 of the radius apart, more than the 0.2 that two children need, so siblings never touch.
    if (depth > 0 && random.Chance()) Scatter(random, centre + side * (0.2 * radius), 0.1 * radius, depth - 1, list);
  }
}

// The marks of the list nodes, with children in brackets.
std::string Shape(const NestTree &tree, bool sorted = false) {
  std::vector<std::string> parts;
  for (const NestNode &node : tree) {
    parts.push_back(std::to_string(node.source->mark) +
                    (node.children.empty() ? "" : "(" + Shape(node.children, sorted) + ")"));
  }
  // With doubles the order of siblings may differ between two right trees, so sorting the parts at
  // every level makes them comparable.
  if (sorted) std::sort(parts.begin(), parts.end());
  std::string text;
  for (const std::string &part : parts) text += (text.empty() ? "" : " ") + part;
  return text;
}

NestTree Build(TraceList &list) {
  NestTree tree;
  tracenest_MakeNodes(list, tree);
  tracenest_BuildTree(tree);
  return tree;
}

TEST(TraceNest, TheTreeIsThatOfInsertingOneByOne) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    TraceList list;
    // The centres are 300 apart and the discs reach 100, so the list has three separate outermost
    // loops.
    for (int i = 0; i < 3; ++i) Scatter(random, {300.0 * i, 0}, 100, 3, list);
    const bool doubles = trial % 2;  // then the order of siblings is free
    for (TraceListNode &node : list) {
      // Copies go to the end of the list that is being walked, so the loop comes to them too and
      // may copy them again. The chance of 0.2 makes it end.
      if (doubles && random.Chance(0.2)) trace_AppendToList(trace_Copy(*node.trace), list);
    }
    for (TraceListNode &node : list) node.mark = random.Int(0, 1'000'000);
    // Sorting by random marks shuffles the list, so that children may come before their parents.
    // The marks are then replaced by the place in the list, which Shape prints.
    bslist_Sort([](const TraceListNode &a, const TraceListNode &b) { return a.mark > b.mark; }, list);
    list = Moved(list, random.FrameXY(1000));
    int number = 0;
    for (TraceListNode &node : list) node.mark = number++;

    NestTree flat, inserted;
    tracenest_MakeNodes(list, flat);
    while (!flat.empty()) tracenest_InsertNode(bslist_PopHead(flat), inserted);
    ASSERT_EQ(Shape(Build(list), doubles), Shape(inserted, doubles));
  }
}

TEST(TraceNest, APointIsInTheTreeWhenAnOddNumberOfBoundariesHoldIt) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    TraceList list;
    Scatter(random, {}, 100, 3, list);
    NestTree tree = Build(list);
    const RegionClassifier top(*tree.head);
    tracenest_ForEachNode(tree, [&](NestNode &near, int) {
      const BoundingBox box = trace_GetTightBox(*near.boundary);
      // Points spread around each box test the small loops as well, and the corner is certain to
      // lie on a boundary.
      const Vec3 point = bbox_Centre(box) + random.Point(bbox_Size(box).x / 2),
                 corner = trace_FirstPosition(*near.boundary);
      int around = 0;
      tracenest_ForEachNode(tree, [&](NestNode &node, int) {
        around += trace_ClassifyPoint(point, *node.boundary) == Containment::Inside;
      });
      EXPECT_EQ(tracenest_ClassifyPointInTree(point, tree), around % 2 ? Containment::Inside : Containment::Outside);
      EXPECT_EQ(tracenest_ClassifyPointInTree(corner, tree), Containment::OnBoundary);
      for (const Vec3 &p : {point, corner}) {
        // The prepared classifier must agree with the plain function for the first top node and
        // its direct children, also on a boundary.
        EXPECT_EQ(top.Classify(p), tracenest_ClassifyPointInRegion(p, *tree.head, tree.head->children));
      }
    });
  }
}

// Squares whose width is their mark: 90(40(30(20)) 10) 5.
struct Squares {
  TraceList list;
  NestTree tree;

  Squares() {
    // Each square runs from (x, x) to (x + width, x + width): 40 spans 5 to 45 and holds 30 from
    // 10 to 40, which holds 20 from 15 to 35. The order is mixed on purpose of nesting, with 20
    // ahead of the squares around it.
    for (const auto &[x, width] : {std::pair{100.0, 5}, {60.0, 10}, {0.0, 90}, {15.0, 20}, {5.0, 40}, {10.0, 30}}) {
      trace_AppendToList(Rectangle({x, x}, {x + width, x + width}), list)->mark = width;
    }
    tree = Build(list);
  }
};

std::vector<int> Widths(const TraceList &list) {
  std::vector<int> widths;
  for (const TraceListNode &node : list) {
    // A quarter of the length is the width, and the sign is negative for a clockwise square. Nodes
    // whose trace has been moved away are skipped.
    if (node.trace)
      widths.push_back(std::lround(trace_GetLength(*node.trace) / 4) * (SignedArea(*node.trace) < 0 ? -1 : 1));
  }
  return widths;
}

TEST(TraceNest, Rearranging) {
  EXPECT_EQ(Shape(Squares().tree), "90(40(30(20)) 10) 5");
  Squares regions, flat;
  tracenest_SplitIntoRegions(regions.tree);
  // 40 is an island in 90, so 30 inside it bounds material again and becomes a region of its own,
  // with 20 as its island.
  EXPECT_EQ(Shape(regions.tree), "90(40 10) 30(20) 5");
  NestTree nodes;
  tracenest_FlattenTree(flat.tree, nodes);
  EXPECT_EQ(Shape(nodes), "90 40 30 20 10 5");
  EXPECT_TRUE(flat.tree.empty());
}

TEST(TraceNest, BackToLists) {
  Squares squares;
  TraceList copies, moved;
  tracenest_OrientTree(squares.tree);
  tracenest_CollectTraces(squares.tree, copies);
  // Copies come depth first, with the sign changing from level to level.
  EXPECT_EQ(Widths(copies), (std::vector{90, -40, 30, -20, -10, 5}));
  tracenest_ReverseTree(squares.tree);
  tracenest_MoveTreeTraces(squares.tree, moved);
  // Moving goes region by region instead, each outer boundary followed by its islands: 90 with 40
  // and 10, then 30 with 20, then 5.
  EXPECT_EQ(Widths(moved), (std::vector{-90, 40, 10, -30, 20, -5}));
  EXPECT_TRUE(Widths(squares.list).empty());
}

TEST(TraceNest, AlternatingBoundariesSkipOneThatTurnsAsItsParent) {
  Squares squares;
  for (TraceListNode &node : squares.list) {
    if (node.mark == 30 || node.mark == 10) ring_Reverse(*node.trace);
  }
  TraceList list;
  tracenest_ExtractAlternatingBoundaries(squares.tree, list);
  // 40 turns the same way as 90 and is skipped. 30 is then measured against 90, from which it
  // differs, and 20 against 30. The skipped trace stays in its list.
  EXPECT_EQ(Widths(list), (std::vector{90, 5, -10, -30, 20}));
  EXPECT_EQ(Widths(squares.list), std::vector{40});
  EXPECT_TRUE(squares.tree.empty());
}

TEST(TraceNest, BoxesAndTheNearestBoundary) {
  Squares squares;
  NestNode &outer = *squares.tree.head;
  for (TracePoint &point : *outer.children.head->boundary) point.position.z = -3;
  // The box of a node list covers the top boundaries only, so the lowered island shows just in the
  // box of its parent node below.
  EXPECT_EQ(tracenest_GetNodeListBoundingBox(squares.tree), (BoundingBox{{0, 0, 0}, {105, 105, 0}}));
  EXPECT_EQ(tracenest_GetNodeBoundingBox(outer), (BoundingBox{{0, 0, -3}, {90, 90, 0}}));
  // The point is 3 above the top of the island 10, but 17 from the nearest side of the outer
  // square.
  const BoundaryFoot island = tracenest_FindClosestBoundaryPoint({65, 73}, outer, outer.children);
  EXPECT_EQ(island.node->source->mark, 10);
  EXPECT_TRUE(IsNear(island.point, {65, 70}));
  // At y = 80 it is 10 from the island's top at 70 and 10 from the outer side at 90.
  EXPECT_EQ(tracenest_FindClosestBoundaryPoint({65, 80}, outer, outer.children).node, &outer) << "on a tie";
}

TEST(TraceNest, AnyDepth) {
  const int depth = Trials(200'000);
  TraceList list;
  // Each square lies within the next, so the tree is a single chain as deep as the list is long.
  // Steps that called themselves for each level could run out of stack here.
  for (double r = 1; r <= depth; ++r) trace_AppendToList(Rectangle({-r, -r}, {r, r}), list);
  NestTree tree = Build(list);
  int deepest = 0;
  tracenest_ForEachNode(tree, [&](NestNode &, int level) { deepest = std::max(deepest, level); });
  EXPECT_EQ(deepest, depth - 1);
}

}  // namespace
