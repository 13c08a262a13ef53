/*
 * Grows cell trees over one rectangle around random circles and compares them with answers found
 * independently. Neighbour lists are checked against a search through all leaves. The triangulated
 * leaves are checked by outline length, area and normals, which together reveal cracks and
 * overlaps. A last table pins how many cells the refinement makes for boxes of known position.
 */
#include "cfiles/mesh/QTREE.h"

#include <set>

#include "cfiles/curves/cv.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

const BoundingBox kRange{{0.1, -0.7}, {1.4, 2.2}};

Owned<QuadCell> RefinedAroundHoles(Random &random, int count) {
  TraceList holes;
  while (count-- > 0) {
    // Centres keep 0.1 away from the border of kRange and radii end at 0.1, so a circle can touch
    // the border but not cross it.
    trace_AppendToList(Circle({random.Real(0.2, 1.3), random.Real(-0.6, 2.1)}, random.Magnitude(0.001, 0.1)), holes);
  }
  Owned<QuadCell> root = QTREE_CreateRoot(kRange);
  EXPECT_OK(QTREE_RefineForTraces(*root, holes));
  return root;
}

QuadCells LeavesOf(QuadCell &root) {
  QuadCells leaves;
  EXPECT_OK(QTREE_GetLeaves(root, leaves));
  return leaves;
}

// The leaves whose opposite side lies within the cell's side, in its direction.
std::vector<QuadCell *> NeighboursByBruteForce(int side, const QuadCell &cell, const QuadCells &leaves) {
  // Side s runs from corner s to corner s + 1, so the side facing it on a neighbour has the
  // corners s + 2 and s + 3, modulo 4. A larger leaf that reaches past the cell's side is not
  // found.
  const Vec3 from = QTREE_GetCorner(side, cell), to = QTREE_GetCorner((side + 1) % 4, cell);
  const auto onSide = [&](int corner, const QuadCell *leaf) {
    return cv_ClosestPointOnSegment(QTREE_GetCorner(corner % 4, *leaf), from, to).distance < 1e-12;
  };
  std::vector<QuadCell *> found;
  std::ranges::copy_if(leaves, back_inserter(found),
                       [&](auto *c) { return onSide(side + 2, c) && onSide(side + 3, c); });
  // The expected order is along the side from its first corner, as the test compares the lists
  // element by element.
  std::ranges::sort(found, {}, [&](const QuadCell *leaf) { return Dot(leaf->centre, to - from); });
  return found;
}

TEST(QuadTree, FindsTheLeavesAcrossEverySide) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    const Owned<QuadCell> root = RefinedAroundHoles(random, 8);
    // Odd trials compare a subdivided tree, even ones the tree just as the refinement left it. The
    // leaves must be collected after this step.
    if (trial % 2) {
      ASSERT_OK(QTREE_Subdivide(*root, 2));
    }
    const QuadCells leaves = LeavesOf(*root);
    for (const QuadCell *leaf : leaves) {
      for (const QuadSide side : kQuadSides) {
        ASSERT_EQ(QTREE_GetNeighbours(side, *leaf).elements, NeighboursByBruteForce(int(side), *leaf, leaves));
      }
    }
  }
}

Owned<Mesh> MeshOfLeaves(QuadCell &root) {
  int pointCount = 0, triangleCount = 0;
  ElemArray<double> parameters;
  VertexNumbers triples;
  EXPECT_OK(QTREE_NumberCorners(root, pointCount, parameters));
  EXPECT_OK(QTREE_TriangulateLeaves(root, triangleCount, triples));
  ElemArray<Vec3> points;
  // Parameters lie flat in pairs: point 3 has its two coordinates at 6 and 7.
  for (int i = 0; i < pointCount; ++i) array_Append({parameters[2 * i], parameters[2 * i + 1]}, points);
  Owned<Mesh> mesh;
  EXPECT_OK(MESHFaceSet_CreateMeshFromPoints("", points, triples, mesh));
  // Equal counts mean that building the mesh dropped no triangle as degenerate or duplicate.
  EXPECT_EQ(FactsOf(*mesh).triangles, triangleCount);
  return mesh;
}

TEST(QuadTree, CoversItsRangeWithoutCracksThroughEveryPattern) {
  Random random;
  std::set<unsigned> masks;
  // Runs ten trials at least, then goes on until all 16 combinations of the four side bits have
  // turned up, or 500 trials are spent.
  for (int trial = 0; trial < 10 || (masks.size() < 16 && trial < 500); ++trial) {
    const int limit = trial < 3 ? 1 : 2;
    const Owned<QuadCell> root = RefinedAroundHoles(random, limit == 1 ? 6 : 50);
    ASSERT_OK(QTREE_Subdivide(*root, limit));
    const Owned<Mesh> mesh = MeshOfLeaves(*root);
    double border = 0;
    // Neighbours that disagree about a midpoint leave unpaired edges within the range, and these
    // would make the sum longer than the outline, 8.4.
    for (const MeshEdge &edge : mesh->edges) border += edge.triangles[1] ? 0 : Distance(edge.Start(), edge.End());
    ASSERT_NEAR(border, 2 * (1.3 + 2.9), 1e-9);
    ASSERT_NEAR(FactsOf(*mesh).area, 1.3 * 2.9, 1e-9);
    for (const MeshTriangle &triangle : mesh->triangles) ASSERT_GT(triangle.normal.z, 0);
    for (const QuadCell *leaf : LeavesOf(*root)) {
      unsigned mask = 0;
      std::array<std::int32_t, 4> numbers;
      ASSERT_OK(QTREE_SideMidpoints(*leaf, mask, numbers));
      masks.insert(mask);
      Vec3 midpoint;
      ASSERT_EQ(QTREE_SideMidpoint(QuadSide::South, *leaf, midpoint) == Status::Ok, bool(mask & 1));
      // The numbers start uninitialised, so an entry is read only when its bit is set. It indexes
      // the mesh's vertices directly, which holds as long as no points merge.
      if (mask & 1) {
        ASSERT_TRUE(IsNear(midpoint, mesh->vertices[numbers[0]].position));
      }
    }
    // The set gathers over trials, so one entry means that all leaves of the trials so far share a
    // single mask.
    if (limit == 1) {
      ASSERT_EQ(masks.size(), 1u);
    }
  }
  EXPECT_EQ(masks.size(), 16u);
}

TEST(QuadTree, RefinesUntilTheBoxIsCut) {
  const struct {
    Vec3 low, high;
    // Each split adds two cells. The box from 1 to 3 both ways lies clear of the middle lines at 4
    // twice before a line at 2 cuts it: three splits, 1 + 2 * 3 = 7.
    int cells;
  } cases[] = {
      {{3, 3}, {5, 5}, 3},
      {{7, 7}, {9, 9}, 1},
      {{1, 3}, {3, 5}, 5},
      {{1, 1}, {3, 3}, 7},
      {{-5e-7, 3}, {-5e-7, 5}, 1 + 2 * 23},  // clear of every centre, until the cells are no wider than points
  };
  for (const auto &c : cases) {
    const Owned<QuadCell> root = QTREE_CreateRoot({{0, 0}, {8, 8}});
    ASSERT_OK(QTREE_RefineForTraces(*root, ListOf(Rectangle(c.low, c.high))));
    int cells = 0;
    ASSERT_OK(QTREE_CountCells(*root, cells));
    EXPECT_EQ(cells, c.cells) << c.low;
    if (cells > 1) {
      // Subdivision is accepted for a root only, and a child exists only once the root has been
      // split.
      EXPECT_EQ(QTREE_Subdivide(*QTREE_GetChild(0, root.get())), Status::BadArgument);
    }
  }
}

}  // namespace
