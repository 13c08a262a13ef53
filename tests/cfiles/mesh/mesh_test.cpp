/*
 * Builds meshes from loose triangles and from numbered points, and checks that corners merge,
 * edges pair up and bad triangles are left out. The Built tests run each soup through both ways of
 * building and expect equal results. The others cover room and copying, the classes of edges, what
 * display visits, and the geometry of single triangles.
 */
#include "cfiles/mesh/mesh.h"

#include <algorithm>

#include "cfiles/base/host/host.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/meshdisplay.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

// Closed, with 12 triangles, 18 edges, 8 vertices and a volume of 24.
const Soup kBox = BoxSoup({{0, 0, 0}, {2, 3, 4}});

// Both ways to a mesh must come to the same.
class Built : public testing::TestWithParam<Owned<Mesh> (*)(const Soup &)> {
 protected:
  static MeshFacts Facts(const Soup &soup) {
    // The parameter is the building function itself, so a test body does not know which way it
    // runs.
    const Owned<Mesh> mesh = GetParam()(soup);
    EXPECT_EQ(FaultOf(*mesh), "");
    return FactsOf(*mesh);
  }
};

INSTANTIATE_TEST_SUITE_P(, Built, testing::Values(MeshOf, FinishedMeshOf),
                         [](const auto &way) { return way.index == 0 ? "FromAFaceSet" : "FromLooseTriangles"; });

TEST_P(Built, ABodyIsClosedHoweverItsCornersScatterAndItsTrianglesAreOrdered) {
  Random random;
  for (int round = 0; round < Trials(60); ++round) {
    Soup soup = Placed(SphereSoup(10, static_cast<int>(random.Magnitude(8, 5000))), random.Frame(1000));
    // The volume is taken before the corners are moved, to compare with afterwards.
    const double volume = Facts(soup).volume, scatter = random.Magnitude(1e-9, 4e-7);
    for (int i = 0; i < std::ssize(soup); ++i) {
      // Each triangle has its own copy of a corner, and the copies move apart. The body closes
      // again only if they merge.
      for (Vec3 &corner : soup[i]) corner += random.Point(scatter);
      // Rotating the corners changes where a triangle starts but not its direction.
      std::ranges::rotate(soup[i], soup[i].begin() + random.Int(0, 2));
      // The partner is at or before i and thus already scattered, so each triangle is moved
      // exactly once.
      std::swap(soup[i], soup[random.Int(0, i)]);
    }
    const MeshFacts facts = Facts(soup);
    ASSERT_EQ(facts.triangles, std::ssize(soup));
    ASSERT_EQ(facts.boundaryEdges + facts.flippedEdges, 0);
    // Euler's formula for a closed surface without handles; a crack or a wrongly merged vertex
    // would upset it.
    ASSERT_EQ(facts.vertices - facts.edges + facts.triangles, 2);
    // Moving a surface by a small distance changes its volume by about area times distance, hence
    // a tolerance that grows with the area.
    ASSERT_NEAR(facts.volume, volume, facts.area * 1e-6);
  }
}

TEST_P(Built, FaultyTrianglesDoNotOpenABody) {
  const auto [a, b, c] = kBox[0];
  // In turn: the box's first triangle again from another corner, two equal corners, two corners
  // that merge by tolerance, and a single point. Each is tried before and after the box, as the
  // first to arrive could otherwise claim an edge.
  const Soup faults[] = {{{b, c, a}}, {{a, a, c}}, {{a, a + Vec3{5e-7, 0, 0}, b}}, {{a, a, a}}};
  for (const Soup &fault : faults) {
    for (const Soup &soup : {fault + kBox, kBox + fault}) {
      const MeshFacts facts = Facts(soup);
      EXPECT_EQ(std::tuple(facts.triangles, facts.edges, facts.boundaryEdges, facts.leftOut), std::tuple(12, 18, 0, 1));
    }
  }
}

TEST_P(Built, HolesAndFlipsAreKeptAndCounted) {
  Soup soup = kBox;
  std::swap(soup[0][0], soup[0][1]);
  // The turned triangle now runs the same way as its neighbour along each of its three edges.
  EXPECT_EQ(Facts(soup).flippedEdges, 3);
  soup.erase(soup.begin());
  EXPECT_EQ(Facts(soup).boundaryEdges, 3);
}

TEST_P(Built, BodiesMayTouchAlongAnEdge) {
  // The boxes share the edge at x = 2, y = 3, so two of the 16 corners merge. Four triangles meet
  // there, and none may count as open.
  const MeshFacts facts = Facts(kBox + BoxSoup({{2, 3, 0}, {4, 6, 4}}));
  EXPECT_EQ(std::tuple(facts.triangles, facts.vertices, facts.boundaryEdges), std::tuple(24, 14, 0));
  EXPECT_NEAR(facts.volume, 48, 1e-12);
}

TEST_P(Built, TrianglesWithoutAreaAreDeletedAndHideNoNeighbour) {
  const Vec3 a{0, 0, 0}, b{1, 0, 0};
  // The first two triangles lie on a line and use the same edge as the third. They keep their
  // slots when deleted, so the real triangle stays at index 2, and their corners still count
  // towards the box.
  const Owned<Mesh> mesh = GetParam()({{a, b, {2, 0, 0}}, {b, a, {3, 0, 0}}, {a, b, {0, 1, 0}}});
  EXPECT_EQ(FaultOf(*mesh), "");
  EXPECT_EQ(mesh_CountTriangles(*mesh).deleted, 2);
  EXPECT_EQ(mesh->triangles[0].normal, kAxisZ);
  EXPECT_EQ(mesh->box.max.x, 3);
  EXPECT_TRUE(mesh_IsExposedEdge(*mesh->triangles[2].edges[0]));
}

TEST_P(Built, OnlyCornersWithinTheToleranceMergeAndTheOldestStays) {
  const Triangle first{Vec3{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  // The corner 2e-6 away stays separate. The other is about 8.7e-7 off and takes the position of
  // the earlier vertex.
  const Soup soup = SoupOf(*GetParam()({first, {Vec3{0, 1, 2e-6}, {1 + 5e-7, 5e-7, -5e-7}, {1, 1, 0}}}));
  EXPECT_EQ(soup, (Soup{first, {Vec3{0, 1, 2e-6}, {1, 0, 0}, {1, 1, 0}}}));
}

// The 50,000 triangles have as many spokes as rim edges. All spokes meet in one vertex, which
// makes looking up its edges costly if done by a plain scan.
TEST_P(Built, AFanIsNoTrouble) { EXPECT_EQ(FactsOf(*GetParam()(FanSoup(100, 1, 50000))).edges, 100000); }

TEST(Mesh, TakesNoTriangleBeyondItsRoom) {
  const Owned<Mesh> mesh = mesh_Create(std::string(200, 'n'), 2);
  EXPECT_EQ(mesh->name.size(), 131u);
  ASSERT_OK(mesh_AddTriangle(kBox[0], {}, *mesh));
  Owned<Mesh> copy;
  ASSERT_OK(mesh_Copy(*mesh, copy));
  // A copy has room just for the triangles it holds, so it refuses a second one that its source
  // still takes.
  EXPECT_EQ(mesh_AddTriangle(kBox[1], {}, *copy), Status::BadArgument);
  ASSERT_OK(mesh_AddTriangle(kBox[1], {}, *mesh));
  EXPECT_EQ(mesh_AddTriangle(kBox[2], {}, *mesh), Status::BadArgument);
  // Adding does not merge corners: two triangles give six vertices although they share an edge.
  EXPECT_EQ(mesh->vertices.size(), 6);
}

TEST(Mesh, ACopyOutlivesItsSource) {
  Owned<Mesh> mesh = FinishedMeshOf(kBox), copy;
  ASSERT_OK(mesh_Copy(*mesh, copy));
  // Wiping the source before it is freed makes a pointer that still leads into it show up as a
  // fault in the copy.
  for (MeshVertex &vertex : mesh->vertices) vertex = {};
  for (MeshEdge &edge : mesh->edges) edge = {};
  mesh.reset();
  EXPECT_EQ(FaultOf(*copy), "");
  EXPECT_EQ(SoupOf(*copy), kBox);
  EXPECT_EQ(std::tuple(copy->id, copy->triangles[0].mark), std::tuple(0, 0));
  EXPECT_EQ(mesh_Copy(*mesh_Create("Empty"), copy), Status::BadArgument);
}

TEST(FaceSet, SkipsTriplesThatNameNoTriangle) {
  ElemArray<Vec3> points;
  points.elements = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
  VertexNumbers triples;
  Owned<Mesh> mesh;
  EXPECT_EQ(MESHFaceSet_CreateMeshFromPoints("Quad", points, triples, mesh), Status::BadArgument);
  // Triples 0 1 2 and 2 1 3 are good. Of the rest, 3 3 1 repeats a point, while 4 and -1 lie
  // outside 0 to 3; these make the three left out. The incomplete 0 3 at the end is ignored and
  // not counted.
  triples.elements = {0, 1, 2, 3, 3, 1, 0, 1, 4, -1, 1, 2, 2, 1, 3, 0, 3};
  ASSERT_OK(MESHFaceSet_CreateMeshFromPoints("Quad", points, triples, mesh));
  EXPECT_EQ(SoupOf(*mesh), (Soup{{points[0], points[1], points[2]}, {points[2], points[1], points[3]}}));
  // Two triangles with a common side have five edges, and each edge is listed at both its ends.
  EXPECT_EQ(std::tuple(mesh->edges.size(), mesh->incidencePool.size(), mesh->leftOut), std::tuple(5, 10, 3));
  EXPECT_EQ(MESHFaceSet_FindEdge(mesh->vertices[0], mesh->vertices[3]), nullptr);
}

TEST(MeshQuery, TellsEdgesApart) {
  struct Case {
    Vec3 left, right;  // the far corners of the two faces of an edge along y
    bool feature, exposed;
  };
  const Case cases[] = {{{-1, 0, 0}, {1, 0, 0}, false, true},      {{-1, 0, -1}, {1, 0, -1}, true, true},
                        {{-1, 0, 3}, {1, 0, 1}, true, false},      {{-1, 0, 0.01}, {1, 0, 0.01}, false, false},
                        {{1, 0, 0.01}, {1, 0, 0.02}, false, true}, {{-1, 0, 0}, {0, 0, -1}, true, true}};
  for (const Case &c : cases) {
    const Vec3 a{0, -1, 0}, b{0, 1, 0};
    // The second triangle runs back along the edge, so both normals point to +z in the flat case.
    // The shared edge is created first and therefore has index 0.
    const Owned<Mesh> mesh = MeshOf({{a, b, c.left}, {b, a, c.right}});
    EXPECT_EQ(mesh_IsFeatureEdge(mesh->edges[0]), c.feature) << c.left << c.right;
    EXPECT_EQ(mesh_IsExposedEdge(mesh->edges[0]), c.exposed) << c.left << c.right;
  }
}

TEST(MeshDisplay, DrawsABoxCrispAndASphereRound) {
  // The repeated triangle must not be drawn: the counts below are those of the plain box.
  const Owned<Mesh> box = FinishedMeshOf(kBox + Soup{kBox[0]}), sphere = MeshOf(SphereSoup(1, 800));
  int edges = 0, creases = 0, triangles = 0, lines = 0;
  meshdisplay_ForEachEdge(*box, [&](auto &...) { ++edges; });
  meshdisplay_ForEachFeatureEdge(*box, [&](auto &...) { ++creases; });
  meshdisplay_ForEachTriangle(*box, [&](auto &...) { ++triangles; });
  host_Table().display.drawTempLine = [&](auto &&...) { ++lines; };
  meshdisplay_DrawTriangleEdges(*box);
  // Of the 18 edges, the six diagonals of the faces are no creases. Lines are drawn for each
  // triangle, so shared edges come twice: 12 * 3 = 36.
  EXPECT_EQ(std::tuple(edges, creases, triangles, lines), std::tuple(18, 12, 12, 36));
  meshdisplay_ForEachShadedTriangle(*box, [](const auto &c) { EXPECT_TRUE(IsNear(c[0].normal, c[1].normal)); });
  meshdisplay_ForEachShadedTriangle(*sphere, [](const auto &corners) {
    // On a unit sphere about the origin, a vertex's position is also its exact normal; the
    // tolerance allows for the flat facets.
    for (const ShadedCorner &corner : corners) EXPECT_TRUE(IsNear(corner.normal, corner.vertex->position, 0.06));
  });
  EXPECT_TRUE(mesh_IsFeatureVertex(box->vertices[0]));
  EXPECT_FALSE(mesh_IsFeatureVertex(sphere->vertices[0]));
}

TEST(Tri, ContainsItsInsideAtEverySizeButNotItsRim) {
  for (const double size : {1.0 / 4096, 1.0, 4096.0}) {
    const Vec3 a{0, 0, 0}, b{size, 0, 1}, c{0, size, 2};
    for (const Triangle &triangle : {Triangle{a, b, c}, Triangle{c, b, a}}) {
      // Just above the side along x, with a height that must be ignored.
      EXPECT_TRUE(tri_ContainsPointXY({size / 2, size * 1e-6, 9}, triangle));
      // A corner, the middle of the slanted side and a point beyond it; the rim counts as outside
      // in either direction of the triangle.
      for (const Vec3 &out : {a, Midpoint(b, c), b + c}) EXPECT_FALSE(tri_ContainsPointXY(out, triangle));
    }
    Vec3 normal;
    // Three points on a line have no normal, which the result must report.
    EXPECT_FALSE(tri_Normal(a, b, b * 2, normal));
    ASSERT_TRUE(tri_Normal(a, InXY(b), InXY(c), normal));
    EXPECT_EQ(normal, kAxisZ);
  }
}

}  // namespace
