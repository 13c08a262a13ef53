/*
 * Moves a box of 1 by 3 by 4 as a whole part and as a single mesh, and checks the resulting
 * extents, signed volume and ids. Further tests cover the marks given out for searches, the test
 * against a boundary, and the exact bytes of both STL formats, including output that fails.
 */
#include "cfiles/mesh/geom.h"

#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/mesh/meshstl.h"
#include "cfiles/mesh/meshtransform.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/files.h"

namespace {

const BoundingBox kExtent{{1, 0, 0}, {2, 3, 4}};

testing::AssertionResult IsNearBox(const BoundingBox &actual, const BoundingBox &expected) {
  // Returns the result for the first corner that is off, so that its message reaches the report.
  return IsNear(actual.min, expected.min) ? IsNear(actual.max, expected.max) : IsNear(actual.min, expected.min);
}

TEST(Geom, FollowsItsMeshesThroughEveryMove) {
  struct Case {
    std::function<void(Geom &)> move;
    BoundingBox box;
    double volume;
  };
  // The box has volume 12, and each copy adds 12 more. Doubling gives 12 * 8 = 96, while a
  // negative factor leaves the shape as it was. A turn by 90 degrees about the x = 1 line takes y
  // from 0 to 3 into x from 1 down to -2.
  const Case cases[] = {
      {[](Geom &g) {
         geom_Translate(g, {1, 2, 3});
       },
       {{2, 2, 3}, {3, 5, 7}},
       12},
      {[](Geom &g) { geom_Scale(g, 2); }, {{2, 0, 0}, {4, 6, 8}}, 96},
      {[](Geom &g) { geom_Scale(g, -2); }, kExtent, 12},
      {[](Geom &g) {
         // Mirrored at y = 5, the range 0 to 3 becomes 7 to 10. The corner order stays, so the
         // volume turns negative. In the next case the original is kept beside its image, and 12 -
         // 12 leaves 0.
         EXPECT_OK(geom_Mirror(false, g, MirrorPlane::XZ, {9, 5, 9}));
       },
       {{1, 7, 0}, {2, 10, 4}},
       -12},
      {[](Geom &g) { EXPECT_OK(geom_Mirror(true, g, MirrorPlane::XY, {})); }, {{1, 0, -4}, {2, 3, 4}}, 0},
      {[](Geom &g) { geom_RotateMeshesInPlace(g, kAxisX, kAxisZ, kPi / 2, geom_SelectAllMeshes(g)); },
       {{-2, 0, 0}, {1, 1, 4}},
       12},
      {[](Geom &g) { EXPECT_OK(geom_RotateMeshes(2, g, {}, kAxisZ, kPi / 2, geom_SelectAllMeshes(g))); },
       {{-3, -3, 0}, {2, 3, 4}},
       36},
      {[](Geom &g) {
         // Two copies at steps of 5 join the original, so x reaches 2 + 2 * 5 = 12 and the volume
         // 3 * 12.
         EXPECT_OK(geom_TranslateMeshes(2, g, {5, 0, 0}, geom_SelectAllMeshes(g)));
       },
       {{1, 0, 0}, {12, 3, 4}},
       36},
  };
  for (const Case &c : cases) {
    SCOPED_TRACE(&c - cases);
    const Owned<Geom> geom = GeomOf(BoxSoup(kExtent));
    const ObjectId before = geom->id;
    c.move(*geom);
    // The id has to grow even in the case where the negative scale changes neither box nor volume.
    EXPECT_GT(geom->id, before);
    EXPECT_TRUE(IsNearBox(geom->box, c.box));
    EXPECT_NEAR(FactsOf(*geom).volume, c.volume, 1e-9);
    for (const Owned<Mesh> &mesh : geom->meshes) EXPECT_EQ(FaultOf(*mesh), "");
  }
}

TEST(Geom, GoesIntoAFrameAndBack) {
  const CoordFrame frame = Random().Frame(100);
  const Owned<Geom> geom = GeomOf(BoxSoup(kExtent));
  // Set beforehand to show that a transform clears the flags.
  geom->flags = Geom::kSilhouetteMarked;
  geom_Transform(FrameMapping::ToWorld, *geom, frame);
  EXPECT_EQ(geom->flags, 0u);
  // Measured along the frame's own axes, as the box along the world axes grows when the part is
  // turned.
  EXPECT_TRUE(IsNearBox(geom_BBoxInFrame(frame, *geom), kExtent));
  geom_Transform(FrameMapping::ToLocal, *geom, frame);
  EXPECT_TRUE(IsNearBox(geom->box, kExtent));
}

TEST(Geom, NeverGivesOutAMarkThatAnElementStillCarries) {
  const Owned<Geom> geom = GeomOf(BoxSoup(kExtent));
  MeshEdge &edge = geom->meshes.front()->edges[0];
  edge.mark = geom_NextMark(*geom);
  // Twenty requests from five below the maximum push the counter past its end. Simply starting
  // over would soon reach the low mark that the edge still holds.
  geom->stamp = std::numeric_limits<MeshMark>::max() - 5;
  for (int search = 0; search < 20; ++search) ASSERT_NE(geom_NextMark(*geom), edge.mark);
}

TEST(MeshTransform, KeepsTheIdWhenNothingIsAsked) {
  const Owned<Mesh> mesh = MeshOf(BoxSoup(kExtent));
  const ObjectId before = mesh->id;
  mesh_Translate(*mesh, {});
  mesh_Rotate(*mesh, {}, kAxisZ, 0);
  mesh_Scale(*mesh, 1);
  EXPECT_EQ(mesh->id, before);
  // A factor of 0 leaves its axis alone: x stays 1 to 2, while y doubles to 6.
  mesh_ScaleXYZ(*mesh, 0, 2, 1);
  EXPECT_GT(mesh->id, before);
  EXPECT_TRUE(IsNearBox(mesh->box, {{1, 0, 0}, {2, 6, 4}}));
}

TEST(MeshQuery, AMeshIsInsideABoundaryWhenNoVertexIsOutside) {
  const CoordFrame frame = Random().Frame(100);
  const Owned<Mesh> mesh = MeshOf(Placed(BoxSoup(kExtent), frame));
  // The mesh ends at x = 2, so these limits cut it, touch it and clear it. Touching counts as
  // inside. The boundary lies at height 9, above the mesh, because height in the frame plays no
  // part.
  for (const double right : {1.9, 2.0, 2.1}) {
    const Owned<Trace> boundary = Moved(*Rectangle({0, -1, 9}, {right, 4, 9}), frame);
    EXPECT_EQ(mesh_IsInsideTrace(frame, *boundary, *mesh), right >= 2) << right;
  }
}

TEST(StlOutput, TextIsOneSolidOfTheLiveTrianglesInEveryLocale) {
  // Has to stay in scope while the text is written, or the decimal points would not be put to the
  // test.
  const CommaLocale comma;
  const Triangle triangle{Vec3{0, 0, 0}, {1.5, 0, 0}, {1.5, 250, 0}};
  OutputFile file;
  // The first triangle has no area and must not appear in the output.
  ASSERT_OK(mesh_WriteStlAscii(file, *FinishedMeshOf({Triangle{}, triangle})));
  EXPECT_EQ(file.Bytes(),
            "SOLID\r\n"
            "  FACET NORMAL 0.000000e+00 0.000000e+00 1.000000e+00\r\n"
            "    OUTER LOOP\r\n"
            "      VERTEX   0.000000e+00 0.000000e+00 0.000000e+00\r\n"
            "      VERTEX   1.500000e+00 0.000000e+00 0.000000e+00\r\n"
            "      VERTEX   1.500000e+00 2.500000e+02 0.000000e+00\r\n"
            "    ENDLOOP\r\n"
            "  ENDFACET\r\n"
            "ENDSOLID\r\n");
}

TEST(StlOutput, BinaryIsOneBodyForEachMesh) {
  const Soup soup = BoxSoup(kExtent) + Soup{Triangle{}};
  const Owned<Geom> geom = geom_Create(true, GeomSource::Built);
  for (int i = 0; i < 2; ++i) geom_AddMesh(FinishedMeshOf(soup), *geom);
  ASSERT_OK(geom_WriteStlBinary(TempPath("two.stl"), *geom));
  const std::string bytes = ReadFile(TempPath("two.stl")), expected = BinaryStlOf(soup);
  // The file holds two complete bodies one after the other, each with its own header and count,
  // rather than one body with all triangles.
  ASSERT_EQ(bytes.size(), 2 * expected.size());
  EXPECT_EQ(bytes.substr(0, expected.size()), bytes.substr(expected.size()));
  // The 23 characters of text are filled up with 57 zero bytes to the 80 of an STL header; the
  // triangle count takes the next four.
  EXPECT_EQ(bytes.substr(0, 84), "Tessaly STL File Output" + std::string(57, '\0') + expected.substr(80, 4));
  // The first record starts at 84 with a normal of 12 bytes, which is skipped here. Then come 36
  // bytes of corners and two attribute bytes, which hold the character 0 and not the value zero.
  EXPECT_EQ(bytes.substr(96, 38), expected.substr(96, 36) + "00");
}

TEST(StlOutput, ReportsAFileThatCannotBeWritten) {
  const Owned<Geom> geom = GeomOf(BoxSoup(kExtent));
  // The first path opens but refuses the data, the second cannot be opened at all; both must give
  // the same status.
  for (const std::string &path : {std::string("/dev/full"), TempPath("no/such/folder.stl")}) {
    EXPECT_EQ(geom_WriteStlAscii(path, *geom), Status::WriteFailed);
    EXPECT_EQ(geom_WriteStlBinary(path, *geom), Status::WriteFailed);
  }
}

}  // namespace
