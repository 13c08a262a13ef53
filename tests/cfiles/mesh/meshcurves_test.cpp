#include "cfiles/mesh/meshcurves.h"

#include <set>

#include "cfiles/mesh/meshquery.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using Chains = std::vector<std::vector<Vec3>>;

Chains ChainsOf(const TraceList &list) {
  Chains chains;
  for (const TraceListNode &node : list) chains.push_back(Positions(*node.trace));
  return chains;
}

// Unit tiles at the heights 0 and 1, with holes. `length` is that of the outlines of both levels.
Soup RandomTiles(Random &random, int size, int &length) {
  Soup soup;
  std::set<std::array<int, 3>> tiles;
  for (int i = 0; i < size * size; ++i) {
    const int x = i % size, y = i / size, z = random.Chance(0.2);
    if (random.Chance(0.2)) continue;
    tiles.insert({x, y, z});
    const Vec3 at{1.0 * x, 1.0 * y, 1.0 * z};
    soup.push_back({at, at + kAxisX, at + Vec3{1, 1}});
    soup.push_back({at, at + Vec3{1, 1}, at + kAxisY});
    if (random.Chance(0.1)) std::swap(soup.back()[0], soup.back()[1]);
  }
  length = 0;
  for (const auto [x, y, z] : tiles) length += 4 - 2 * (tiles.contains({x + 1, y, z}) + tiles.contains({x, y + 1, z}));
  return soup;
}

// Searches all edges at every step.
Chains ChainedByBruteForce(const Mesh &mesh) {
  std::vector<const MeshEdge *> left;
  for (const MeshTriangle &triangle : mesh.triangles) {
    for (const MeshEdge *edge : triangle.edges) {
      if (mesh_IsFeatureEdge(*edge) && std::ranges::count(left, edge) == 0) left.push_back(edge);
    }
  }
  Chains chains;
  while (!left.empty()) {
    std::vector<Vec3> &chain = chains.emplace_back(1, left[0]->Start());
    do {
      const Vec3 at = chain.back();
      const auto next =
          std::ranges::find_if(left, [&](const MeshEdge *e) { return e->Start() == at || e->End() == at; });
      if (next == left.end()) break;
      chain.push_back((*next)->Start() == at ? (*next)->End() : (*next)->Start());
      left.erase(next);
    } while (chain.back() != chain.front());
  }
  return chains;
}

TEST(MeshCurves, ChainsEdgesAsASearchThroughAllWould) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const Soup soup = Placed(TerrainSoup(random, 20, 7, 2), random.Frame(1000));
    const Owned<Mesh> mesh = trial % 2 ? MeshOf(soup) : FinishedMeshOf(soup);
    TraceList features, boundary;
    mesh_ExtractEdgeCurves(EdgeCurves::Feature, *mesh, features);
    ASSERT_EQ(ChainsOf(features), ChainedByBruteForce(*mesh));
    mesh_ExtractEdgeCurves(EdgeCurves::Boundary, *mesh, boundary);
    ASSERT_EQ(bslist_Count(boundary), 1);
    EXPECT_EQ(ring_Count(*boundary.head->trace), 4 * 7 + 1);
  }
}

TEST(MeshCurves, FlatAreasGiveLevelLoopsThatDoNotTouchThemselves) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    int expectedLength = 0;
    const CoordFrame frame = random.Frame(1000);
    const Soup soup = Placed(RandomTiles(random, 9, expectedLength) + FanSoup(3, 2, 5), frame);
    TraceList outlines;
    mesh_ExtractFlatAreaBoundaries(&frame, *(trial % 2 ? MeshOf(soup) : FinishedMeshOf(soup)), outlines);
    double length = 0;
    for (const TraceListNode &node : outlines) length += trace_GetLength(*node.trace);
    ASSERT_NEAR(length, expectedLength, 1e-6);
    for (const std::vector<Vec3> &loop : ChainsOf(outlines)) {
      ASSERT_EQ(loop.front(), loop.back());
      for (const Vec3 &point : loop) {
        ASSERT_EQ(std::count(loop.begin() + 1, loop.end(), point), 1);
        ASSERT_NEAR(Dot(point - loop[0], frame.axes.z), 0, 1e-9);
      }
    }
  }
}

TEST(MeshCurves, ASliverJoinsAFlatAreaButStartsNone) {
  const Vec3 a{0, 0}, middle{1, 0}, b{2, 0}, north{1, 1}, south{1, -1};
  const Soup soup{{a, middle, b}, {a, b, north}, {a, south, middle}, {middle, south, b}};
  TraceList level, steep;
  mesh_ExtractFlatAreaBoundaries(nullptr, *MeshOf(soup), level);
  EXPECT_EQ(ChainsOf(level), (Chains{{b, north, a, south, b}}));
  mesh_ExtractFlatAreaBoundaries(nullptr, *MeshOf(Placed(soup, {{}, {kAxisX, kAxisZ, -kAxisY}})), steep);
  EXPECT_TRUE(steep.empty());
}

}  // namespace
