/*
 * Facets trimmed faces and judges the meshes by brute force. Loops are drawn in the unit square,
 * FaceOf stretches them over the parameter range of a surface, and FaultOfFacets returns the first
 * fault as text, so an empty string means a good mesh. The random and the hard surfaces pass
 * through ExpectFacetedWell; crossing loops, bad faces, cancelling and extruded stock have tests
 * that call the library themselves.
 */
#include "cfiles/nurbs/NlibFacet.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/nurbs/faces.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "kits/nlib/construct.h"
#include "kits/nlib/splines.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.01;

using Loops = std::vector<NlibCurve>;

NlibCurve Box(double x0, double y0, double x1, double y1) {
  return PolygonCurve({{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}});
}
NlibCurve Diamond(double x, double y, double r) {
  return PolygonCurve({{x - r, y}, {x, y - r}, {x + r, y}, {x, y + r}});
}

// Corner i lies i to i + 0.5 steps round the centre, so the angles rise and the outline can't
// cross itself. With 5 corners a step is 72 degrees and neighbours are 36 to 108 degrees apart;
// below 180 the centre stays inside.
NlibCurve Star(Random &random, const Vec3 &centre, double radius) {
  std::vector<Vec3> corners(random.Int(5, 12));
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const double angle = kTwoPi * (i + random.Real(0, 0.5)) / corners.size();
    corners[i] = centre + Vec3{std::cos(angle), std::sin(angle)} * (radius * random.Real(0.75, 1));
  }
  if (random.Chance()) std::ranges::reverse(corners);
  return PolygonCurve(corners);
}

Loops RandomLoops(Random &random) {
  const int kind = random.Int(0, 2);
  Loops loops{kind == 0 ? Box(0, 0, 1, 1) : kind == 1 ? ArcCurve({0.5, 0.5}, 0.5) : Star(random, {0.5, 0.5}, 0.5)};
  // The holes stay apart and inside: the centres are at least 0.2 apart with radii up to 0.09, and
  // the farthest hole reaches 0.13 + 0.09 = 0.22 from the middle, while the sides of an outer star
  // come no nearer than 0.375 * cos(54°) = 0.2204.
  for (const Vec3 &centre : {Vec3{0.4, 0.45}, Vec3{0.6, 0.45}, Vec3{0.5, 0.63}}) {
    const double radius = random.Magnitude(1e-4, 0.09);
    if (random.Chance(0.7)) loops.push_back(random.Chance() ? ArcCurve(centre, radius) : Star(random, centre, radius));
  }
  return loops;
}

// Cells are split at halves, quarters and eighths: these run along their sides and through their corners, and touch.
Loops GridLoops(Random &random) {
  Loops loops{random.Chance() ? Box(0, 0, 1, 1) : PolygonCurve({{0, 0}, {1, 0}, {1, 0.875}, {0.875, 1}, {0, 1}})};
  // x and y take 0.125, 0.375 and 0.625, and kind 3 leaves a place empty. The fractions are exact
  // in binary: a diamond at 0.125 has its corners exactly on 0 and 0.25, where it meets the border
  // and the next diamond.
  for (double x = 0.125; x < 0.75; x += 0.25) {
    for (double y = 0.125; y < 0.75; y += 0.25) {
      const int kind = random.Int(0, 3);
      if (kind == 0) loops.push_back(Diamond(x, y, 0.125));
      if (kind == 1) loops.push_back(ArcCurve({x, y}, 0.125));
      if (kind == 2) loops.push_back(Box(x, y, x + 0.125, y + 0.125));
    }
  }
  return loops;
}

NlibSurface Bilinear(const Vec3 &p00, const Vec3 &p10, const Vec3 &p01, const Vec3 &p11) {
  NlibSurface surface;
  EXPECT_OK(N_cmsbil(p00, p10, p01, p11, surface));
  return surface;
}

// Degree d takes 40 + d points and 41 + 2d knots, which leaves 40 spans. The one lifted point
// raises d + 1 of them, so with degree 3 just 4 spans aren't flat, and a coarse sampling would
// miss them.
NlibSurface RibOnFlatSpans(int degree, int rib) {
  NlibCurve profile{{degree}};
  for (int i = 0; i <= 40 + 2 * degree; ++i) profile.knots.values.push_back(i);
  for (int i = 0; i < 40 + degree; ++i) profile.points.push_back({{i * 0.5, 0, i == rib ? 0.5 : 0}});
  NlibSurface surface;
  EXPECT_OK(N_igs122(profile, nlib_PointAt(profile, 0) + kAxisY * 10, surface));
  return surface;
}

std::vector<NlibSurface> HardSurfaces(Random &random) {
  NlibCurve slope, spoke;
  EXPECT_OK(N_igs106({{{0, 0}, {2, 3}}}, slope));
  EXPECT_OK(N_igs106({{{0, 0}, {3, 0}}}, spoke));
  // Ribs at 4 to 38 keep their whole rise inside the knot range. The twisted square after them is
  // 1.5 high in its middle, where a straight diagonal between its corners at 0 stays at 0: two
  // triangles would be 150 tolerances off.
  return {RibOnFlatSpans(3, random.Int(4, 38)),
          RibOnFlatSpans(1, random.Int(4, 38)),
          Bilinear({0, 0, 0}, {100, 0, 3}, {0, 100, 3}, {100, 100, 0}),
          Bilinear({0, 0}, {30, 0}, {12, 20}, {18, 20}),  // flat, but at an uneven pace
          Bilinear({0, 0}, {30, 0}, {0, 20}, {30, 20}),
          Revolved(ArcCurve({}, 2, -90, 90)),
          Revolved(ArcCurve({2, 0}, 0.5)),
          Revolved(slope),
          Revolved(spoke)};
}

// The quadtree's mesh, and that of the kit's tessellator on its own.
void ExpectFacetedWell(Random &random, const NlibSurface &surface, const Loops &loops) {
  const Owned<NurbsFace> face = FaceOf(Placed(surface, random.Frame(100)), loops);
  Owned<Mesh> mesh;
  ASSERT_OK(NlibInterface_FacetFace(kTolerance, *face, mesh));
  // The name tells which way the mesh was made. Without this line a fall back to the tessellator
  // could pass the check below unnoticed.
  EXPECT_EQ(mesh->name, "TestMesh") << "the quadtree gave up";
  EXPECT_EQ(FaultOfFacets(random, *face, *mesh, kTolerance), "");
  if (face->untrimmed) return;
  ASSERT_OK(NlibInterface_TessellateFace(kTolerance, *face, mesh));
  EXPECT_EQ(FaultOfFacets(random, *face, *mesh, kTolerance), "") << "by the tessellator";
}

TEST(NlibFacet, RandomFacesAreWithinTheTolerance) {
  Random random;
  for (int trial = 0; trial < Trials(40) && !HasFailure(); ++trial) {
    SCOPED_TRACE(trial);
    const Vec3 range{random.Chance() ? 0.001 : 10000, random.Chance() ? 0.001 : 10000};
    const NlibSurface surface = RandomSurface(random, 5, random.Magnitude(0.01, 0.5), range);
    ExpectFacetedWell(random, surface,
                      trial % 4 == 3   ? Loops{}
                      : trial % 4 == 2 ? GridLoops(random)
                                       : RandomLoops(random));
  }
}

TEST(NlibFacet, RibsTwistsPolesAndSeamsAreWithinTheTolerance) {
  Random random;
  const std::vector<NlibSurface> surfaces = HardSurfaces(random);
  for (int trial = 0; trial < Trials(3 * int(surfaces.size())); ++trial) {
    SCOPED_TRACE(trial);
    // With nine surfaces, trial 12 is round 1 on surface 3: grid loops on the flat piece with the
    // uneven pace.
    const int round = trial / int(surfaces.size());
    const Loops loops = round == 0 ? RandomLoops(random) : round == 1 ? GridLoops(random) : Loops{};
    ExpectFacetedWell(random, surfaces[trial % surfaces.size()], loops);
  }
}

TEST(NlibFacet, AFaceNarrowerThanTheToleranceKeepsItsArea) {
  Random random;
  // On the plane of side 20 the strip is 0.005 high, half a tolerance, so a mesh shrunk to a line
  // would still lie near enough to the face. Hence the area is checked as well: 20 * 0.005 = 0.1.
  constexpr double kWidth = 0.005 / 20;
  const NlibSurface plane = Bilinear({0, 0}, {20, 0}, {0, 20}, {20, 20});
  const Loops strip{PolygonCurve({{0, 0.1}, {1, 0.7}, {1, 0.7 + kWidth}, {0, 0.1 + kWidth}})};
  ExpectFacetedWell(random, plane, strip);
  ExpectFacetedWell(random, Revolved(ArcCurve({}, 2, -90, 90)), strip);
  Owned<Mesh> mesh;
  ASSERT_OK(NlibInterface_FacetFace(kTolerance, *FaceOf(plane, strip), mesh));
  EXPECT_NEAR(FactsOf(*mesh).area, 0.1, 1e-9);
  // The face was a temporary and is gone by now, so a link to it would dangle.
  EXPECT_EQ(mesh->sourceFace, nullptr);
}

TEST(NlibFacet, LoopsThatCrossGoToTheTessellator) {
  Random random;
  const NlibSurface surface = RandomSurface(random, 5, 0.3, {1, 1});
  for (const Loops &loops : {Loops{PolygonCurve({{0, 0}, {1, 1}, {1, 0}, {0, 1}})},
                             Loops{Box(0.1, 0.1, 0.7, 0.7), ArcCurve({0.6, 0.6}, 0.3), Diamond(0.4, 0.5, 0.2)}}) {
    const Owned<NurbsFace> face = FaceOf(surface, loops);
    Owned<Mesh> mesh;
    ASSERT_OK(NlibInterface_FacetFace(kTolerance, *face, mesh));
    EXPECT_EQ(FaultOfFacets(random, *face, *mesh, kTolerance), "");
  }
}

TEST(NlibFacet, ABadFaceIsCountedAndTheRestGoesOn) {
  const NlibSurface plane = Bilinear({0, 0}, {1, 0}, {0, 1}, {1, 1});
  Owned<Geom> geom = geom_Create(true, GeomSource::Built);
  geom_AddFace(FaceOf(Bilinear({0, 0}, {1e100, 0}, {0, 1}, {1, 1, 1e100}), {}), *geom);
  geom_AddFace(FaceOf(plane, {Box(0.5, 0, 0.5, 1)}), *geom);  // no area, so not missing
  geom_AddFace(FaceOf(plane, {}), *geom);
  ASSERT_OK(geom_FacetSurfaces(kTolerance, *geom));
  EXPECT_EQ(geom->missingFaces, 1);
  ASSERT_EQ(geom_CountMeshes(*geom), 1);
  EXPECT_EQ(FactsOf(*geom).triangles, 2);
  EXPECT_EQ(geom->meshes.front()->sourceFace, geom->faces.back());
  // Clearing the meshes must also reset the pointer that the face keeps to its mesh, or it would
  // outlive the mesh.
  ring_Clear(geom->meshes);
  EXPECT_EQ(geom->faces.back()->GetMesh(), nullptr);
}

TEST(NlibFacet, CancelEndsEvenOneEndlessFace) {
  // At radius 1e4 a chord of 2.8 already strays by 1e-4, so a full mesh would take hundreds of
  // millions of triangles. The test ends soon only if the work polls while it runs.
  const Owned<NurbsFace> ball = FaceOf(Revolved(ArcCurve({}, 1e4, -90, 90)), {Box(0, 0, 1, 1)});
  int polls = 0;
  host_Table().pumpMessages = [&] {
    if (++polls % 2 == 0) appsup_RequestAbort();
  };
  for (const bool byTessellator : {false, true}) {
    const Abortable busy;
    Owned<Mesh> mesh;
    EXPECT_EQ(
        byTessellator ? NlibInterface_TessellateFace(1e-4, *ball, mesh) : NlibInterface_FacetFace(1e-4, *ball, mesh),
        Status::Aborted);
  }
}

TEST(ExtrudedStock, IsClosedAndHasTheVolumeOfItsRegions) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    TraceList boundaries;
    double area = 0, length = 0;
    for (const Vec3 &centre : {Vec3{}, Vec3{130, 0}}) {
      const int depth = random.Int(1, 4);
      for (int level = 0; level < depth; ++level) {
        const double radius = 50 * std::pow(0.25, level);
        Owned<Trace> loop = random.Chance() ? Circle(centre, radius) : RandomLoop(random, 12, centre, radius);
        // Even levels add area and odd ones are holes in them. The sum is taken before
        // ring_Reverse, as turning a loop flips the sign of its area.
        area += SignedArea(*loop) * (level % 2 == 0 ? 1 : -1);
        length += trace_GetLength(*loop);
        if (random.Chance()) ring_Reverse(*loop);
        trace_AppendToList(std::move(loop), boundaries);
      }
    }
    boundaries = Moved(boundaries, random.FrameXY(1000));
    NestTree regions;
    tracenest_MakeNodes(boundaries, regions);
    tracenest_BuildTree(regions);
    BoundingBox box = tracenest_GetNodeListBoundingBox(regions);
    // The base lies at -2 and the top at 3, hence the factor 5 in the volume below.
    box.min.z = box.max.z = -2;
    Owned<Geom> stock;
    ASSERT_OK(geom_CreateExtrudedStock(3, kTolerance, regions, box, stock));
    const MeshFacts facts = FactsOf(*stock);
    EXPECT_EQ(facts.boundaryEdges + facts.flippedEdges, 0);
    EXPECT_NEAR(facts.volume, 5 * area, 5 * length * kTolerance);
  }
}

}  // namespace
