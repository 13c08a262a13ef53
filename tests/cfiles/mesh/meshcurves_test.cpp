/*
 * Compares curves taken from meshes with answers worked out independently: a plain search over
 * edges, a set of unit tiles, and a solid of unit cells. Random shapes are shuffled, placed by a
 * frame and built into meshes, and the extracted traces come back as point lists through ChainsOf.
 * For flat areas, RunsRoundItsFace samples a predicate for the material beside a loop, so a test
 * brings either the loop or the predicate into the same coordinates first.
 */
#include "cfiles/mesh/meshcurves.h"

#include <map>
#include <set>

#include "cfiles/mesh/insideout.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceEdit.h"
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

// The same triangles in another order, each from any of its corners.
Soup Shuffled(Random &random, Soup soup) {
  // Swapping each triangle with one at or before it reaches any order. Rotating the corners,
  // unlike swapping two, keeps the sense of rotation and so the normal.
  for (int i = 0; i < std::ssize(soup); ++i) {
    std::swap(soup[i], soup[random.Int(0, i)]);
    std::ranges::rotate(soup[i], soup[i].begin() + random.Int(0, 2));
  }
  return soup;
}

using Tiles = std::set<std::array<int, 3>>;

// Unit tiles at the heights 0 and 1, with holes. Some triangles are turned over, but never half of an area.
Soup RandomTiles(Random &random, int size, Tiles &tiles) {
  Soup soup;
  for (int i = 0; i < size * size; ++i) {
    const int x = i % size, y = i / size, z = random.Chance(0.2);
    if (random.Chance(0.2)) continue;
    tiles.insert({x, y, z});
    const Vec3 at{1.0 * x, 1.0 * y, 1.0 * z};
    soup.push_back({at, at + kAxisX, at + Vec3{1, 1}});
    soup.push_back({at, at + Vec3{1, 1}, at + kAxisY});
    // Only a tile in an odd column with a left neighbour at its height may turn, and then just one
    // of its two triangles. The neighbour, in an even column, stays as it is, so at most one
    // triangle in four of such a pair is reversed.
    const bool mayTurn = x % 2 && tiles.contains({x - 1, y, z});
    if (mayTurn && random.Chance(0.3)) std::ranges::reverse(soup.end()[-random.Int(1, 2)]);
  }
  return Shuffled(random, soup);
}

int OutlineLength(const Tiles &tiles) {
  int length = 0;
  // Each tile brings four sides, and each side shared at the same height takes away two. Looking
  // only towards +x and +y meets a shared side once: two tiles in a row give (4 - 2) + 4 = 6.
  for (const auto [x, y, z] : tiles) length += 4 - 2 * (tiles.contains({x + 1, y, z}) + tiles.contains({x, y + 1, z}));
  return length;
}

// Searches all edges at every step.
Chains ChainedByBruteForce(const Mesh &mesh) {
  std::vector<const MeshEdge *> left;
  for (const MeshTriangle &triangle : mesh.triangles) {
    for (const MeshEdge *edge : triangle.edges) {
      // Two triangles can share an edge, so it is taken once, where it is first met. This order
      // decides where chains begin, and the test compares chains exactly, with their order and
      // direction.
      if (mesh_IsFeatureEdge(*edge) && std::ranges::count(left, edge) == 0) left.push_back(edge);
    }
  }
  Chains chains;
  while (!left.empty()) {
    // The first edge left touches this starting point, so the search below picks it first and the
    // chain runs from its start to its end.
    std::vector<Vec3> &chain = chains.emplace_back(1, left[0]->Start());
    do {
      const Vec3 at = chain.back();
      const auto next =
          std::ranges::find_if(left, [&](const MeshEdge *e) { return e->Start() == at || e->End() == at; });
      // An open chain ends here. It is not extended backwards from its first point; edges there
      // begin a later chain.
      if (next == left.end()) break;
      chain.push_back((*next)->Start() == at ? (*next)->End() : (*next)->Start());
      left.erase(next);
    } while (chain.back() != chain.front());
  }
  return chains;
}

// Whether the material of a level face lies to the left, as seen from outside, and no more of that face to the right.
template <class Holds>
bool RunsRoundItsFace(const std::vector<Vec3> &loop, Holds &&holds) {
  for (std::size_t i = 1; i < loop.size(); ++i) {
    // Samples half a unit into the segment, which is the middle of its first unit step and thus
    // clear of cell corners.
    const Vec3 along = UnitOrZero(loop[i] - loop[i - 1]), at = loop[i - 1] + along / 2;
    const auto hasFace = [&](const Vec3 &point, const Vec3 &out) {
      // A face lies here if there is material a quarter inside and none a quarter outside.
      return holds(point - out / 4) && !holds(point + out / 4);
    };
    const auto suits = [&](const Vec3 &out) {
      // With out = z and along = x the left is +y. For a step from (0, 0, 1) the face is sought at
      // (0.5, 0.25, 1) and must be missing at (0.5, -0.25, 1).
      const Vec3 left = Cross(out, along) / 4;
      return hasFace(at + left, out) && !hasFace(at - left, out);
    };
    // A level face may look up or down, and the same loop direction has opposite left sides in the
    // two cases, so either may suit.
    if (!suits(kAxisZ) && !suits(-kAxisZ)) return false;
  }
  return true;
}

TEST(MeshCurves, ChainsEdgesAsASearchThroughAllWould) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const Soup soup = Placed(TerrainSoup(random, 20, 7, 2), random.Frame(1000));
    // Odd trials build the mesh through a face set, even ones triangle by triangle, so both ways
    // of building are chained.
    const Owned<Mesh> mesh = trial % 2 ? MeshOf(soup) : FinishedMeshOf(soup);
    TraceList features, boundary;
    mesh_ExtractEdgeCurves(EdgeCurves::Feature, *mesh, features);
    ASSERT_EQ(ChainsOf(features), ChainedByBruteForce(*mesh));
    mesh_ExtractEdgeCurves(EdgeCurves::Boundary, *mesh, boundary);
    ASSERT_EQ(bslist_Count(boundary), 1);
    // The rim of 7 x 7 cells has 28 edges; the closed ring repeats its first point, which makes
    // 29.
    EXPECT_EQ(ring_Count(*boundary.head->trace), 4 * 7 + 1);
  }
}

TEST(MeshCurves, FlatAreasGiveLevelLoopsThatDoNotTouchThemselves) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    Tiles tiles;
    const CoordFrame frame = random.Frame(1000);
    // The fan adds sloping triangles among the tiles. The expected length counts tiles alone, so
    // none of the fan may enter an outline.
    const Soup soup = Placed(RandomTiles(random, 9, tiles) + FanSoup(3, 2, 5), frame);
    const auto holds = [&](const Vec3 &p) {
      // Treats each tile as the top of a slab half a unit thick. Below a tile at 1, z = 0.75 gives
      // top 1 and a depth of 0.25, which holds; z = 1.25 gives top 2 and 0.75, which does not.
      const int top = static_cast<int>(std::ceil(p.z));
      return top - p.z < 0.5 && tiles.contains({int(std::floor(p.x)), int(std::floor(p.y)), top});
    };
    TraceList outlines;
    mesh_ExtractFlatAreaBoundaries(&frame, *(trial % 2 ? MeshOf(soup) : FinishedMeshOf(soup)), outlines);
    double length = 0;
    for (const TraceListNode &node : outlines) length += trace_GetLength(*node.trace);
    ASSERT_NEAR(length, OutlineLength(tiles), 1e-6);
    for (std::vector<Vec3> &loop : ChainsOf(outlines)) {
      ASSERT_EQ(loop.front(), loop.back());
      for (const Vec3 &point : loop) {
        // The first point is skipped because it equals the last. Any other repeat would mean that
        // the loop touches itself, as where two tiles meet only at a corner.
        ASSERT_EQ(std::count(loop.begin() + 1, loop.end(), point), 1);
        ASSERT_NEAR(Dot(point - loop[0], frame.axes.z), 0, 1e-9);
      }
      for (Vec3 &point : loop) point = ToLocal(frame, point);
      ASSERT_TRUE(RunsRoundItsFace(loop, holds));
    }
  }
}

TEST(MeshCurves, ASliverJoinsAFlatAreaButStartsNone) {
  const Vec3 a{0, 0}, middle{1, 0}, b{2, 0}, north{1, 1}, south{1, -1};
  // The first triangle has no area, as its corners lie in line. It alone links the long edge from
  // a to b with the two short ones through middle, so the outline is one loop without middle.
  const Soup soup{{a, middle, b}, {a, b, north}, {a, south, middle}, {middle, south, b}};
  TraceList level, steep;
  mesh_ExtractFlatAreaBoundaries(nullptr, *MeshOf(soup), level);
  EXPECT_EQ(ChainsOf(level), (Chains{{b, north, a, south, b}}));
  // This frame turns the XY plane upright. The real triangles are then steep, and the sliver alone
  // must not begin an area.
  mesh_ExtractFlatAreaBoundaries(nullptr, *MeshOf(Placed(soup, {{}, {kAxisX, kAxisZ, -kAxisY}})), steep);
  EXPECT_TRUE(steep.empty());
}

// Unit cells: columns that stand on 0 or 1 and end at 2 or 3, with gaps between them.
class CellSolid {
 public:
  explicit CellSolid(Random &random) {
    for (auto &row : columns) {
      for (Column &column : row) {
        if (random.Chance(0.8)) column = {random.Int(0, 1), random.Int(2, 3)};
      }
    }
  }

  bool Holds(const Vec3 &p) const {
    // This comes before the casts, which round towards zero: x = -0.5 would otherwise land in
    // column 0.
    if (p.x < 0 || p.x >= kSize || p.y < 0 || p.y >= kSize) return false;
    const Column &column = columns[int(p.x)][int(p.y)];
    return p.z > column.bottom && p.z < column.top;
  }

  // The triangles of each plane, which face out.
  std::vector<Soup> Faces(Random &random) const {
    std::map<std::array<double, 4>, Soup> faces;
    // Three layers suffice, since columns end at 3 or lower.
    for (int i = 0; i < 3 * kSize * kSize; ++i) {
      const Vec3 centre = Vec3{i % kSize + 0.5, i / kSize % kSize + 0.5, i / kSize / kSize + 0.5};
      for (int side = 0; side < 6 && Holds(centre); ++side) {
        Vec3 out, along;
        // Sides 0 to 5 are -x, +x, -y, +y, -z, +z: side 3 gives axis 1 and sign +1.
        out[side / 2] = side % 2 ? 1 : -1;
        along[(side / 2 + 1) % 3] = 1;
        if (Holds(centre + out)) continue;
        // Along, across and out form a right-handed set, so the two triangles below run
        // counter-clockwise seen from outside.
        const Vec3 across = Cross(out, along), a = centre + (out - along - across) / 2;
        // The direction and the distance along it name a plane, so separate patches in one plane
        // share a soup.
        Soup &face = faces[{out.x, out.y, out.z, Dot(a, out)}];
        face.push_back({a, a + along, a + along + across});
        face.push_back({a, a + along + across, a + across});
      }
    }
    std::vector<Soup> all;
    for (auto &[plane, face] : faces) all.push_back(Shuffled(random, face));
    return all;
  }

  static constexpr int kSize = 6;

 private:
  struct Column {
    int bottom = 0, top = 0;
  };
  Column columns[kSize][kSize];
};

// Upright or upside down.
CoordFrame RandomQuarterTurn(Random &random) {
  Matrix3 axes;
  // A quarter turn about z, and below a half turn about x, keep the axes right-handed. With
  // whole-number origins, cell faces stay on whole coordinates.
  for (int turns = random.Int(0, 3); turns > 0; --turns) axes = {axes.y, -axes.x, axes.z};
  if (random.Chance()) axes = {axes.x, -axes.y, -axes.z};
  return {{1.0 * random.Int(-500, 500), 1.0 * random.Int(-500, 500), 1.0 * random.Int(-500, 500)}, axes};
}

TEST(MeshCurves, FlatAreasHaveTheMaterialOnTheLeftSeenFromOutside) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    const CellSolid solid(random);
    const CoordFrame frame = RandomQuarterTurn(random);
    const bool isClosed = random.Chance(), isMirrored = random.Chance(), hasCopy = random.Chance();
    Owned<Geom> part = geom_Create(true, GeomSource::Built);
    Soup whole;
    for (const Soup &face : solid.Faces(random)) {
      if (!isClosed) geom_AddMesh(MeshOf(Placed(face, frame)), *part);
      whole = whole + face;
    }
    if (isClosed) geom_AddMesh(MeshOf(Placed(Shuffled(random, whole), frame)), *part);
    // Taken before mirroring, because it later separates the original meshes from the copies
    // appended behind them.
    const int count = geom_CountMeshes(*part);

    // A plane on the part's side, beside it or through it.
    const double gap = random.Int(-2, 2);
    const Vec3 point{part->box.max.x + gap, 0, 0};
    const auto holds = [&](const Vec3 &p) { return solid.Holds(ToLocal(frame, p)); };
    // Reflects the question instead of the solid: with the plane at x = 10, a point at x = 12 is
    // looked up at x = 8.
    const auto mirrorHolds = [&](const Vec3 &p) { return holds({2 * point.x - p.x, p.y, p.z}); };
    if (isMirrored || hasCopy) {
      ASSERT_EQ(geom_Mirror(hasCopy, *part, MirrorPlane::YZ, point), Status::Ok);
    }
    // A positive gap keeps the solid and its copy apart, by 2 for a gap of 1, so joining them in
    // one mesh makes no shared faces.
    const bool isOneMesh = isClosed && hasCopy && gap > 0 && random.Chance();
    if (isOneMesh) part = GeomOf(SoupOf(*part));

    // The pointers are gathered only now, since replacing the part above would have left them
    // dangling.
    std::vector<const Mesh *> meshes;
    for (const Owned<Mesh> &mesh : part->meshes) meshes.push_back(mesh.get());
    const MeshMark insideOut = geom_MarkInsideOut(*part);
    const auto check = [&](std::span<const Mesh *const> chosen, auto &&material) {
      for (const Mesh *mesh : chosen) {
        TraceList outlines;
        MarkedOutlines turned{insideOut, {}};
        mesh_ExtractFlatAreaBoundaries(nullptr, *mesh, outlines, &turned);
        // Outlines put in the separate list run the other way round. Once reversed they join the
        // rest, and one rule holds for both.
        trace_ReverseTraceList(turned.list);
        bslist_AppendList(std::move(turned.list), outlines);
        for (const std::vector<Vec3> &loop : ChainsOf(outlines)) ASSERT_TRUE(RunsRoundItsFace(loop, material));
      }
    };
    SCOPED_TRACE(testing::Message() << "trial " << trial << " closed " << isClosed << " copy " << hasCopy << " gap "
                                    << gap);
    if (isOneMesh) {
      check(meshes, [&](const Vec3 &p) { return holds(p) || mirrorHolds(p); });
    } else if (hasCopy) {
      check(std::span(meshes).first(count), holds);
      check(std::span(meshes).subspan(count), mirrorHolds);
    } else if (isMirrored) {
      check(meshes, mirrorHolds);
    } else {
      check(meshes, holds);
    }
    // A failed ASSERT inside the lambda leaves only the lambda, so the test has to stop itself
    // here.
    if (HasFatalFailure()) return;
  }
}

}  // namespace
