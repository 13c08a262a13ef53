/*
 * Checks when a projection is rebuilt or kept, and that drops on it agree with a brute-force drop
 * over the same triangles. Update brings a rig's projection to a tool and tolerances, and a
 * changed id shows that it was replaced; WorstError then compares 300 drops. The offsets are
 * stored in the meshes and so are shared by the projections of one geometry, which is why
 * cancelled builds and a second projection are tried here.
 */
#include <gmock/gmock.h>

#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr MachiningTolerances kFine{0.01, 0.01};
const Soup kBlock = BoxSoup({{0, 0, 0}, {20, 30, 5}});

Status Update(DropRig &rig, const MillToolRecord &tool, const MachiningTolerances &tolerances = kFine) {
  return proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, tool, *rig.geom, rig.projection);
}

// The worst of many drops, against this tool standing `lift` higher.
double WorstError(DropRig &rig, const MillToolRecord &tool, double lift = 0) {
  // The triangles are taken anew on each call, so the judge follows moves of the part. Raising the
  // part by `lift` raises each expected tip by as much.
  const BruteForceDrop judge(tool, Placed(SoupOf(*rig.geom), {kAxisZ * lift}));
  Random random(1);
  double worst = 0;
  for (int i = 0; i < 300; ++i) {
    const Vec3 place = bbox_Centre(rig.geom->box) + random.Point(25);
    worst = std::max(worst, std::abs(judge.ErrorOf(TipHeightOf(rig.Drop(place)), place)));
  }
  return worst;
}

// Two meshes, so that a build can end between them.
Owned<Geom> TwoBodies() {
  Random random(1);
  Owned<Geom> geom = GeomOf(TerrainSoup(random, 30, 6, 4));
  geom_AddMesh(MeshOf(SphereSoup(8, 100)), *geom);
  return geom;
}

TEST(Projection, IsRebuiltOnlyWhenStale) {
  const Owned<MillToolRecord> tool = ParseTool("taper:4:20", 5);
  DropRig rig(kBlock, *tool);
  const auto rebuilds = [&](const MillToolRecord &with, const MachiningTolerances &tolerances) {
    const ObjectId id = rig.projection->id;
    EXPECT_OK(Update(rig, with, tolerances));
    return rig.projection->id != id;
  };
  EXPECT_FALSE(rebuilds(*tool, kFine));
  EXPECT_TRUE(rebuilds(*tool, {0.01, 0.01, 0.5}));
  EXPECT_TRUE(rebuilds(*tool, kFine));
  geom_Translate(*rig.geom, {1, 2, 3});
  EXPECT_TRUE(rebuilds(*tool, kFine));
  // At 20 degrees, flutes of 9 instead of 5 add 4 tan 20 = 1.46 to the largest radius, though the
  // tool's text is the same.
  EXPECT_TRUE(rebuilds(*ParseTool("taper:4:20", 9), kFine)) << "longer flutes make it wider";

  // No Update follows this move, so the drops themselves must cope with a projection that is out
  // of date.
  geom_Translate(*rig.geom, {7, 2, 3});
  EXPECT_LT(WorstError(rig, *ParseTool("taper:4:20", 9)), 1e-6);
  const ObjectId id = rig.projection->id;
  EXPECT_OK(proj_Refresh(*rig.projection));
  // Stock of -0.6 would shrink a radius of 0.5 below nothing. Such a refusal must leave the
  // present projection in place, hence the unchanged id.
  EXPECT_EQ(Update(rig, *ParseTool("ball:1"), {0.01, 0.01, -0.6}), Status::NegativeTolerance);
  EXPECT_EQ(Update(rig, *ParseTool("flat:1"), {0.01, 0.01, -0.6}), Status::NegativeTolerance);
  EXPECT_EQ(rig.projection->id, id);
}

TEST(Projection, LeavesStockAndUnevenTolerancesOnThePart) {
  // Half the difference of the tolerances, (0.21 - 0.01) / 2 = 0.1, adds to the stock of 0.4. The
  // flat tool thus grows by 0.5 all round into a bull nose of 7, and its own tip stands 0.5 above
  // that one's.
  DropRig rig(TwoBodies(), *ParseTool("flat:6"), {0.01, 0.21, 0.4});
  EXPECT_LT(WorstError(rig, *ParseTool("bull:7:0.5"), 0.5), 1e-6);
  ASSERT_OK(Update(rig, *ParseTool("ball:6"), {0.01, 0.01, -1}));
  EXPECT_LT(WorstError(rig, *ParseTool("ball:4"), -1), 1e-6);
  // The point of a cone of 30 degrees sinks twice as far as its side.
  ASSERT_OK(Update(rig, *ParseTool("taper:0:30", 20), {0.01, 0.01, -1}));
  EXPECT_LT(WorstError(rig, *ParseTool("taper:0:30", 19), -1), 1e-6);
}

TEST(Projection, DropsOtherShapesAsWhatHoldsThem) {
  for (const MillToolShape shape : {MillToolShape::Lollipop, MillToolShape::Dovetail, MillToolShape::Derive}) {
    const double angle = shape == MillToolShape::Derive ? -5 : shape == MillToolShape::Dovetail ? 20 : 0;
    Owned<MillToolRecord> tool;
    // The tool is dropped as the flat cylinder of its diameter, 10. The shank of 4 is thinner and
    // decides nothing.
    ASSERT_OK(MTOOL_Create(
        {.diameter = 10, .fluteLength = 8, .totalLength = 40, .taperAngle = angle, .shape = shape, .shankDiameter = 4},
        tool));
    DropRig rig(TwoBodies(), *tool);
    EXPECT_LT(WorstError(rig, *ParseTool("flat:10")), 1e-6) << int(shape);
  }
}

TEST(Projection, AfterACancelOrAFailureTheNextUseIsRight) {
  const Owned<MillToolRecord> mine = ParseTool("ball:4"), other = ParseTool("flat:12");
  DropRig rig(TwoBodies(), *mine);
  // Leaves the geometry half changed: the first mesh has offsets for `other`, the second still
  // those from before. `busy` ends with the call.
  const auto cancelled = [&](Owned<Projection> &projection) {
    const Abortable busy;
    Mesh &first = *rig.geom->meshes.front();
    EXPECT_OK(MOFF_OffsetMesh(0.01, *other, first, first.offsets));  // as far as the build had come
    appsup_RequestAbort();
    return proj_CreateOrUpdate(ProjectionMode::Grid, kFine, *other, *rig.geom, projection) == Status::Aborted;
  };
  ASSERT_TRUE(cancelled(rig.projection));
  ASSERT_OK(Update(rig, *mine));
  EXPECT_LT(WorstError(rig, *mine), 1e-6);

  ASSERT_TRUE(cancelled(rig.projection));
  EXPECT_LT(WorstError(rig, *mine), 1e-6) << "without an update";

  ASSERT_TRUE(cancelled(rig.projection));
  ASSERT_OK(Update(rig, *other));
  EXPECT_LT(WorstError(rig, *other), 1e-6);

  EXPECT_EQ(Update(rig, *other, {0, 0}), Status::BadTolerances);
  EXPECT_LT(WorstError(rig, *other), 1e-6);
  ASSERT_OK(Update(rig, *mine));

  Owned<Projection> second;
  ASSERT_TRUE(cancelled(second));
  EXPECT_FALSE(second);
  EXPECT_LT(WorstError(rig, *mine), 1e-6);
  // Two projections for different tools now share one set of offsets, so the first must renew them
  // before its next drop.
  ASSERT_OK(proj_Create(ProjectionMode::Grid, kFine, MTOOL_Copy(*other), *rig.geom, second));
  EXPECT_LT(WorstError(rig, *mine), 1e-6);

  Mesh &mesh = *rig.geom->meshes.back();
  ASSERT_OK(MOFF_OffsetMesh(0.01, *other, mesh, mesh.offsets));
  ASSERT_OK(Update(rig, *mine));
  EXPECT_LT(WorstError(rig, *mine), 1e-6);
}

int CountSilhouetteEdges(const Geom &geom) {
  int count = 0;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (const MeshEdge &edge : mesh->edges) count += (edge.flags & MeshEdge::kSilhouette) != 0;
  }
  return count;
}

TEST(Silhouette, IsWhereThePartEnds) {
  const Soup square = HeightFieldSoup(10, 1, [](double, double) { return 7; });
  EXPECT_EQ(CountSilhouetteEdges(*DropRig(square, *ParseTool("ball:2")).geom), 4);

  // From above, the block ends at four top and four bottom edges, 8 in all; its upright edges are
  // mere points. The small box stands within that outline and adds none.
  DropRig rig(kBlock + BoxSoup({{5, 6, 5}, {9, 12, 8}}), *ParseTool("ball:2"));
  EXPECT_EQ(CountSilhouetteEdges(*rig.geom), 8);
  EXPECT_TRUE(TPOS_IsOnMarkedEdge(rig.Drop({-0.5, 9, 0})));
  EXPECT_TRUE(TPOS_IsOnMarkedEdge(rig.Drop({-0.5, -0.5, 0})));
  EXPECT_FALSE(TPOS_IsOnMarkedEdge(rig.Drop({4.5, 9, 0})));
  EXPECT_FALSE(TPOS_IsOnMarkedEdge(rig.Drop({15, 9, 0})));

  geom_AddMesh(MeshOf(Placed(HeightFieldSoup(90, 1, [](double, double) { return 0; }), {{-20, -41, -1}})), *rig.geom);
  ASSERT_OK(Update(rig, *ParseTool("ball:2")));
  EXPECT_EQ(CountSilhouetteEdges(*rig.geom), 4) << "the block now stands on a plate";

  const Abortable busy;
  appsup_RequestAbort();
  EXPECT_EQ(proj_MarkSilhouetteEdges(0.01, *rig.projection->grid, *rig.geom), Status::Aborted);
  // Marks set before the abort may be incomplete, so the flag must not vouch for them.
  EXPECT_FALSE(rig.geom->flags & Geom::kSilhouetteMarked);
}

TEST(Projection, LogsItsPhases) {
  appsup_SetLogPath(TempPath("log"));
  DropRig rig(kBlock, *ParseTool("ball:2"));
  ASSERT_OK(Update(rig, *ParseTool("ball:3")));
  appsup_SetLogPath("");
  EXPECT_THAT(ReadFile(TempPath("log")),
              testing::ContainsRegex("Starting Silhoutte processing.*Ending Silhoutte processing.*Projection Object "
                                     "Statistics:.*Grid Statistics.*Offset Geom.*Starting grid building.*Ending grid"));
}

}  // namespace
