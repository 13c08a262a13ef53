/*
 * Checks bodies generated around a part: box and cylinder stock, planes, extruded walls and faces,
 * and merged meshes. Results are measured by their boxes, by FactsOf and by triangle normals, and
 * compared with figures worked out by hand. Refused input is checked by status.
 */
#include "cfiles/mesh/meshstock.h"

#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

const BoundingBox kPart{{0, 0, 0}, {10, 20, 30}};

TEST(MeshStock, ABoxGrowsSidewaysAndUpwards) {
  // The second box has its corners swapped and must give the same results.
  for (const BoundingBox &box : {kPart, BoundingBox{kPart.max, kPart.min}}) {
    const Owned<Mesh> stock = mesh_CreateBoxStock(box, {1, 2, 3});
    EXPECT_EQ(stock->box, (BoundingBox{{-1, -2, 0}, {11, 22, 33}}));
    const MeshFacts facts = FactsOf(*stock);
    // A box has 12 sides and 6 face diagonals, hence 18 edges. The sideways allowances count twice
    // and the upper one once: 10 + 2, 20 + 4 and 30 + 3 give the volume below.
    EXPECT_EQ(std::tuple(facts.vertices, facts.edges, facts.triangles, facts.flippedEdges), std::tuple(8, 18, 12, 0));
    EXPECT_NEAR(facts.volume, 12 * 24 * 33, 1e-9);
    EXPECT_EQ(mesh_CreateBasePlane(box, {1, 2, 3})->box, (BoundingBox{{-1, -2, 0}, {11, 22, 0}}));
    const Owned<Mesh> parting = mesh_CreatePartingPlane(box);
    EXPECT_EQ(parting->box, (BoundingBox{{0, 0, 15}, {10, 20, 15}}));
    for (const MeshTriangle &triangle : parting->triangles) EXPECT_EQ(triangle.normal, kAxisZ);
  }
}

TEST(MeshStock, RefusesWhatHasNoExtent) {
  const BoundingBox flat{{0, 0, 5}, {10, 20, 5}};
  Owned<Geom> geom;
  EXPECT_EQ(geom_CreateBoxStock(flat, {1, 1, 0}, geom), Status::BadArgument);
  EXPECT_EQ(geom_CreateBoxStock({}, {1, 1, 1}, geom), Status::BadArgument);
  EXPECT_EQ(geom_CreatePartingPlane({{0, 0, 0}, {0, 1, 1}}, geom), Status::BadArgument);
  // The two directions coincide and so span no plane for the circle.
  EXPECT_EQ(geom_CreateCylinderStock({}, kAxisZ, kAxisZ, 1, 1, geom), Status::Degenerate);
  EXPECT_FALSE(geom);
  // The same flat box is accepted once the allowance gives it height.
  EXPECT_OK(geom_CreateBoxStock(flat, {0, 0, 1}, geom));
  EXPECT_OK(geom_CreatePartingPlane(flat, geom));
}

TEST(MeshStock, ACylinderOfAnySizeIsClosedAndKeepsTheTolerance) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    const CoordFrame frame = random.Frame(500);
    const double radius = random.Magnitude(0.5, 1000), height = random.Real(1, 100);
    Owned<Geom> geom;
    ASSERT_OK(geom_CreateCylinderStock(frame.origin, frame.axes.x, frame.axes.z, height, radius, geom));
    EXPECT_EQ(geom->source, GeomSource::CylinderStock);
    EXPECT_EQ(FactsOf(*geom).boundaryEdges, 0);
    for (const MeshTriangle &triangle : geom->meshes.front()->triangles) {
      const Vec3 normal = ToLocal(frame.axes, triangle.normal), at = ToLocal(frame, mesh_TriangleCentroid(triangle));
      // Splits the caps from the side: in the cylinder's own frame a cap normal is along z and a
      // side normal has no z part.
      if (std::abs(normal.z) > 0.5) {
        ASSERT_NEAR(at.z, normal.z < 0 ? 0 : height, 1e-9);
      } else {
        // The dot product is the distance of a flat side from the axis. It must lie between radius
        // - 0.01 and radius, with 0.00001 to spare for rounding.
        ASSERT_NEAR(Dot(at, normal), radius - 0.005, 0.00501) << "radius " << radius;
      }
    }
  }
}

TEST(MeshStock, AWallFacesOutwardsAndPassesOverRepeatedPoints) {
  const Owned<Mesh> wall = mesh_CreateExtrusion(*Polygon({{0, 0}, {2, 0}, {2, 0}, {2, 2}, {0, 2}}), kAxisZ, 3);
  // The repeated point gives no side of its own, so four sides with two triangles each remain.
  ASSERT_EQ(wall->triangles.size(), 8);
  for (const MeshTriangle &triangle : wall->triangles) {
    // Each wall stands 1 away from the centre (1, 1); a normal facing inwards would give -1.
    EXPECT_NEAR(Dot(mesh_TriangleCentroid(triangle) - Vec3{1, 1}, triangle.normal), 1, 1e-12);
  }
  EXPECT_EQ(FactsOf(*wall).area, 24);
  EXPECT_FALSE(mesh_CreateExtrusion({}, kAxisZ, 1));
  EXPECT_EQ(FactsOf(*mesh_CreateQuad({{{0, 0}, {2, 0}, {2, 3}, {0, 3}, {0, 0}}})).area, 6);
}

TEST(MeshStock, AFaceWithAHoleBecomesOneClosedBody) {
  Soup frame = HeightFieldSoup(3, 3, [](double, double) { return 1; });
  // Only the two triangles of the middle cell, from 1 to 2, fit in this box, which leaves a face
  // of area 8.
  std::erase_if(frame, [](const Triangle &t) { return bbox_Contains2D(tri_Box(t), {{0.9, 0.9}, {2.1, 2.1}}); });
  for (const double top : {6.0, -4.0}) {
    Owned<Geom> body;
    // The face lies at z = 1, so the shift is 5 up or 5 down and both ways must give a body with
    // consistent outward faces.
    ASSERT_OK(geom_ExtrudeFace(*MeshOf(frame), {0, 0, top - 1}, body));
    ASSERT_EQ(geom_CountMeshes(*body), 1);
    EXPECT_EQ(body->box, (BoundingBox{{0, 0, std::min(top, 1.0)}, {3, 3, std::max(top, 1.0)}}));
    const MeshFacts facts = FactsOf(*body);
    EXPECT_EQ(std::tuple(facts.boundaryEdges, facts.flippedEdges), std::tuple(0, 0));
    // Two faces of 8, plus walls 5 high along the outer rim of 12 and the hole's rim of 4.
    EXPECT_NEAR(facts.area, 2 * 8 + 5 * (12 + 4), 1e-9);
    EXPECT_NEAR(facts.volume, 8 * 5, 1e-9);
  }
}

TEST(MeshStock, MergingNeedsTrianglesButNoLiveOnes) {
  const Owned<Geom> geom = geom_Create(true, GeomSource::Built);
  Owned<Mesh> merged;
  EXPECT_EQ(geom_MergeMeshes(*geom, merged), Status::BadArgument);
  // A triangle with three equal corners: it is there to merge, but adds nothing to the box.
  geom_AddMesh(FinishedMeshOf({Triangle{}}), *geom);
  ASSERT_OK(geom_MergeMeshes(*geom, merged));
  EXPECT_FALSE(bbox_IsValid(merged->box));
}

}  // namespace
