// From entities made by hand, of kinds that the translator's program never sends.
#include "Interfaces/HWInterface.h"

#include <map>

#include "Interfaces/cadfiles.h"
#include "cfiles/base/files/ChildProcess.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/nurbs/faces.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "kits/hwnlib/HwAnswer.h"
#include "kits/nlib/construct.h"
#include "kits/nlib/sampling.h"
#include "kits/nlib/splines.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

constexpr double kTolerance = 0.01;

using Curves = std::vector<NlibCurve>;

NlibCurve Box(double x0, double y0, double x1, double y1) {
  return PolygonCurve({{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}});
}

// The parameters run from 0 to 1 both ways, so lengths in a trim loop grow by size and areas by
// its square: a radius of 0.3 on Plane(10) is 3 in space.
NlibSurface Plane(double size) {
  NlibSurface plane;
  EXPECT_OK(N_cmsbil({0, 0}, {size, 0}, {0, size}, {size, size}, plane));
  return plane;
}

// A loop holds its curves in the parameter plane first and those in space second. With inSpace the
// first list stays empty, so the importer has only the space curve to work from.
HwNlibTrimmedSurface Entity(const std::string &label, NlibSurface surface, const Curves &loops, bool inSpace = false) {
  HwNlibTrimmedSurface entity{{HwNlibColor{100, 0, 0}, 0, label}, std::move(surface)};
  for (const NlibCurve &loop : loops)
    entity.loops.push_back(inSpace ? HwNlibTrimLoop{{}, {loop}} : HwNlibTrimLoop{{loop}});
  return entity;
}

HWImport Imported(std::vector<HwNlibTrimmedSurface> entities) {
  HWImport import;
  EXPECT_OK(HWInterface_CreateObjects({{}, {}, std::move(entities)}, HWContent::All, true, 1, kTolerance, import));
  EXPECT_OK(HWInterface_FacetAll(kTolerance, import));
  return import;
}

// A fine polyline.
NlibCurve InSpace(const NlibSurface &surface, const NlibCurve &loop, bool wrapsInV = false) {
  std::vector<Vec3> points;
  // 1/1024 is exact in binary, so t reaches exactly 1 and the polyline gets 1025 points, the last
  // at the loop's own end.
  for (double t = 0; t <= 1; t += 1.0 / 1024) {
    Vec3 place = nlib_PointAt(loop, t);
    // Brings v back into one turn, for instance 1.125 to 0.125.
    if (wrapsInV) place.y -= std::floor(place.y);
    points.push_back(nlib_PointAt(surface, place));
  }
  NlibCurve curve;
  EXPECT_OK(N_igs106(points, curve));
  return curve;
}

TEST(HWInterface, RecordsStayWithFacesThatAreSplitOrLost) {
  // The outer square of "island" comes last, so nesting can't be read from the order of the loops.
  // "touching" has a hole that meets its outline at the corner (1, 0), and "narrow" is 0.005 wide
  // in space, half of kTolerance.
  const HWImport import = Imported({
      Entity("island", Plane(10), {ArcCurve({0.5, 0.5}, 0.3), Box(0.4, 0.4, 0.6, 0.6), Box(0, 0, 1, 1)}),
      Entity("absurd", Plane(1e100), {}),
      Entity("no area", Plane(10), {Box(0.2, 0, 0.2, 1)}),
      Entity("eight", Plane(10), {PolygonCurve({{0, 0}, {1, 1}, {1, 0}, {0, 1}})}),
      Entity("touching", Plane(10),
             {PolygonCurve({{0, 0}, {1, 0}, {1, 1}}), PolygonCurve({{1, 0}, {0.5, 0.1}, {0.9, 0.5}})}),
      Entity("narrow", Plane(10), {Box(0, 0.5, 1, 0.5005)}),
      Entity(std::string(300, 'x'), Plane(3), {}),
  });
  EXPECT_EQ(import.missingFaces, 1);
  // Areas in space: "island" leaves 100 less a circle of radius 3, plus a square of side 2.
  // "eight" crosses itself into two triangles of 25. "touching" is 50 less 12. "absurd" and "no
  // area" have no entry, as they must leave no mesh.
  std::multimap<std::string, double> expected{
      {"island", 100 - 9 * kPi}, {"island", 4}, {"eight", 25}, {"eight", 25}, {"touching", 38}, {"narrow", 0.05},
      {std::string(253, 'x'), 9}};
  ASSERT_EQ(import.surfaceAttributes.size(), expected.size());
  // Records and meshes are walked in step, so a split face needs one record for each piece and a
  // lost face must leave none behind, or all later pairs would shift.
  auto record = import.surfaceAttributes.begin();
  for (const Owned<Mesh> &mesh : import.surfaces->meshes) {
    const double area = FactsOf(*mesh).area;
    const auto fits = [&](const auto &one) {
      return one.first == record->name && std::abs(area / one.second - 1) < 0.002;
    };
    const auto found = std::ranges::find_if(expected, fits);
    ASSERT_NE(found, expected.end()) << record->name << " has " << area;
    // The record moves on only here, after the name has been compared and reported.
    EXPECT_EQ(mesh->sourceFace->material.color, record++->color);
    // Each expected entry can be used once, so the two equal "eight" entries need two meshes.
    expected.erase(found);
  }
}

TEST(HWInterface, ARingNarrowerThanItsStrokesStaysOneFace) {
  // In space the radii are 4 and 3.999, a gap of 0.001 against a tolerance of 0.01. The inner
  // circle starts at 7 degrees, so the corners of the two stroked circles need not line up and
  // their chords can cross.
  const Curves loops{ArcCurve({0.5, 0.5}, 0.4), ArcCurve({0.5, 0.5}, 0.3999, 7, 367)};
  const HWImport import = Imported({Entity("", Plane(10), loops)});
  ASSERT_EQ(geom_CountMeshes(*import.surfaces), 1);
  Random random;
  EXPECT_EQ(FaultOfFacets(random, *FaceOf(Plane(10), loops), *import.surfaces->meshes.front(), kTolerance), "");
}

TEST(HWInterface, TrimsInSpaceGiveTheSameFaceAsThoseInTheParameterPlane) {
  Random random;
  for (int trial = 0; trial < Trials(10); ++trial) {
    const NlibSurface surface = Placed(RandomSurface(random, 5, 0.3, {1, 1}), random.Frame(50));
    const Curves loops{random.Chance() ? Box(0, 0, 1, 1) : ArcCurve({0.5, 0.5}, 0.45), ArcCurve({0.45, 0.55}, 0.2)};
    // Even trials pass the loops as space curves, odd ones as parameter curves. The reference face
    // is built from the parameter loops in both cases.
    const bool inSpace = trial % 2 == 0;
    const Curves given = inSpace ? Curves{InSpace(surface, loops[0]), InSpace(surface, loops[1])} : loops;
    const HWImport import = Imported({Entity("", surface, given, inSpace)});
    ASSERT_EQ(geom_CountMeshes(*import.surfaces), 1);
    EXPECT_EQ(FaultOfFacets(random, *FaceOf(surface, loops), *import.surfaces->meshes.front(), kTolerance), "")
        << trial;
  }
}

TEST(HWInterface, ATrimInSpaceIsCutAtTheSeam) {
  NlibCurve line;
  ASSERT_OK(N_igs106({{{3, 0}, {3, 10}}}, line));
  const NlibSurface cylinder = Revolved(line);
  // The box runs from 0.75 to 1.125 in v, past the seam at 1, so it should come back as two faces,
  // 0.75 to 1 and 0 to 0.125.
  const HWImport import = Imported({Entity("", cylinder, {InSpace(cylinder, Box(0.2, 0.75, 0.6, 1.125), true)}, true)});
  ASSERT_EQ(geom_CountMeshes(*import.surfaces), 2);
  // 0.4 of the height 10 is 4, and 0.375 of a turn at radius 3 is the other side.
  EXPECT_NEAR(FactsOf(*import.surfaces).area, 4 * 0.375 * kTwoPi * 3, 0.05);
}

TEST(HWInterface, CurvesOfAnySizeKeepTheirShape) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    const double extent = std::pow(10, random.Real(-1, 2));
    const NlibCurve curve = RandomCurve(random, extent, 1);
    HWImport import;
    ASSERT_OK(HWInterface_CreateObjects({{}, {{{}, curve}}}, HWContent::Curves, true, 1, kTolerance, import));
    ASSERT_OK(HWInterface_FacetAll(kTolerance, import));
    const Trace &trace = *import.curves->traces.head->trace;
    // Below a diagonal of 5 the limit follows the curve's size instead of kTolerance: a diagonal
    // of 0.1 allows 0.0002. A fixed 0.01 would let a small curve lose its shape unnoticed.
    const double most = std::min(kTolerance, 0.002 * Length(bbox_Size(trace_GetTightBox(trace))));
    for (const double t : nlib_Samples(curve.knots, curve.knots.Low(), curve.knots.High())) {
      EXPECT_LE(trace_FindClosestPoint(nlib_PointAt(curve, t), trace).distance, 1.5 * most) << extent;
    }
  }
}

TEST(HWInterface, TheTranslatorsAnswerIsNotTrusted) {
  ChildProcess translator;
  std::string answer;
  ASSERT_OK(translator.Start({ProgramPath("hwtranslate"), "step", WriteTempFile("cube.stp", StepCube(1))}));
  ASSERT_OK(translator.Read(20, answer));  // the count, and the head of the first face
  // The last four of the 20 bytes give the length of the face's body, so the next read takes
  // exactly that body and leaves the rest of the answer in the pipe.
  InputFile head(answer.substr(16));
  std::int32_t length = 0;
  ASSERT_OK(archive_Read(length, head));
  ASSERT_OK(translator.Read(length, answer));
  // The model and import are new for each call, so nothing left by one damaged answer reaches the
  // next.
  ExpectSurvivesDamage(answer, [](InputFile &bytes) {
    HwNlibModel model;
    HWImport import;
    QX_TRY(HwTakeEntity(HwMessage::Face, bytes, model));
    QX_TRY(HWInterface_CreateObjects(std::move(model), HWContent::All, true, 1, 1, import));
    return HWInterface_FacetAll(1, import);
  });
}

}  // namespace
