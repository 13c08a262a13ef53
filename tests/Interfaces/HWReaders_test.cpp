/*
 * Builds small STEP and IGES files in memory, sends them to ReadCadPart through a temporary file
 * and measures what comes out: mesh count, area, signed volume, box, and the colour, level and
 * name records. IGES entities refer to each other by directory number: the one at place i of its
 * list, from 0, is 2i + 1, so an entity put in the middle shifts the numbers of those behind it.
 * The default tolerance is in millimetres and is divided by 25.4 where a part comes in inches. The
 * sign of the volume tells which way the faces look.
 */
#include <map>
#include <regex>

#include "Interfaces/HWIGESInterface.h"
#include "Interfaces/cadfiles.h"
#include "Interfaces/readers.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

constexpr double kTolerance = kDefaultCadTolerance;

// The text has to go through a file because ReadCadPart takes a path. Callers give the name an
// ending that suits the text.
Status ReadText(const std::string &name, const std::string &text, CadPart &part) {
  return ReadCadPart(WriteTempFile(name, text), kTolerance, part);
}

IgesEntity Dressed(IgesEntity entity, int color, int level, const std::string &label) {
  entity.color = color;
  entity.level = level;
  entity.label = label;
  return entity;
}

// An entity marked so comes in only through the one that uses it. Without the mark the flat patch
// under PLATE would be a surface of its own, and the tests would find three surface records
// instead of two.
IgesEntity Subordinate(IgesEntity entity) {
  entity.subordinate = true;
  return entity;
}

// A plate of 4 by 2 with a round hole that is given only in space; a plain patch; a line and a point.
std::string MixedIges(int unitFlag, const std::string &unitName) {
  // Face 144 trims surface 1 with curve 5, which follows circle 3; colour -9 points to the colour
  // entity 314 in fifth place. The circle about (1, 1) starts at (1.5, 1), so its radius is 0.5
  // and the plate keeps an area of 8 - pi / 4.
  return IgesFileOf(unitFlag, unitName,
                    {Subordinate(IgesPatch({0, 0, 0}, {4, 2, 0})),
                     Subordinate({100, {0, 1, 1, 1.5, 1, 1.5, 1}}),
                     Subordinate({142, {0, 1, 0, 3, 2}}),
                     Dressed({144, {1, 0, 1, 0, 5}}, 2, 7, "PLATE"),
                     {314, {100, 50, 20}},
                     Dressed(IgesPatch({0, 0, 1}, {1, 1, 1}), -9, 8, "LID"),
                     Dressed({110, {0, 0, 0, 0, 3, 4}}, 4, 9, "EDGE"),
                     Dressed({116, {1, 2, 3, 0}}, 3, 0, "")});
}

void ExpectRecord(const RhinoObjectInfo &record, RgbColor color, int level, const std::string &name) {
  EXPECT_EQ(record.color, color) << name;
  EXPECT_EQ(record.level, level) << name;
  EXPECT_EQ(record.name, name);
}

// A parallelogram that faces along the cross product of its sides.
IgesEntity Side(const Vec3 &corner, const Vec3 &first, const Vec3 &second) {
  // The unit patch only lends its form: its corners are all overwritten below.
  IgesEntity patch = IgesPatch({}, {1, 1});
  // The parameters end with four corners of three numbers each and then four limits, 12 + 4 = 16.
  auto number = patch.parameters.end() - 16;
  for (const Vec3 &point : {corner, corner + first, corner + second, corner + first + second}) {
    for (const int axis : {0, 1, 2}) *number++ = point[axis];
  }
  return patch;
}

// Which of 3 x 3 equal columns are full, so that a plate can have a window.
using Columns = std::array<std::string_view, 3>;
// The first index runs along x, the second along y. The block is one cell with 6 sides; the window
// is 8 cells with 8 bottoms, 8 tops, 12 outer walls and 4 inner ones, 32 sides in all.
constexpr Columns kBlock{"...", ".#.", "..."}, kWindow{"###", "#.#", "###"};

// Their loose sides, seen from outside; the top comes last.
std::vector<IgesEntity> SidesOf(const Columns &columns, const Vec3 &low, const Vec3 &size) {
  std::vector<IgesEntity> sides, tops;
  // Cells beyond the grid count as empty, so the outermost columns get their outer walls without a
  // special case.
  const auto isFull = [&](int i, int j) { return i >= 0 && i < 3 && j >= 0 && j < 3 && columns[i][j] == '#'; };
  const Vec3 x = kAxisX * size.x, y = kAxisY * size.y, z = kAxisZ * size.z;
  for (const int i : {0, 1, 2}) {
    for (const int j : {0, 1, 2}) {
      if (!isFull(i, j)) continue;
      const Vec3 corner = low + x * i + y * j;
      // The order of the two directions makes the side face away from the solid: y cross x is -z
      // for this bottom, and z cross y is -x for the next wall.
      sides.push_back(Side(corner, y, x));
      if (!isFull(i - 1, j)) sides.push_back(Side(corner, z, y));
      if (!isFull(i + 1, j)) sides.push_back(Side(corner + x, y, z));
      if (!isFull(i, j - 1)) sides.push_back(Side(corner, x, z));
      if (!isFull(i, j + 1)) sides.push_back(Side(corner + y, z, x));
      tops.push_back(Side(corner + z, x, y));
    }
  }
  // Other code relies on this order: for a block, index 1 is the wall at low x, and pop_back takes
  // off the lid.
  sides.insert(sides.end(), tops.begin(), tops.end());
  return sides;
}

// Exchanging the second and third corner swaps the two directions of the side, so its cross
// product changes sign while it covers the same area. Turning it twice restores it.
void TurnOver(IgesEntity &side) {
  const auto second = side.parameters.end() - 13;  // of four corners, before the four limits of the parameters
  std::swap_ranges(second, second + 3, second + 3);
}

// Each place swaps with a random one at or before it. The signed size keeps an empty list from
// entering the loop.
void Shuffle(std::vector<IgesEntity> &sides, Random &random) {
  for (int i = std::ssize(sides) - 1; i > 0; --i) std::swap(sides[i], sides[random.Int(0, i)]);
}

// The parameter is the first sample to read. In steps of five, instance 2 takes samples 2, 7, 12
// and so on, and the range from 0 to 4 covers each sample once; range and step have to stay equal.
class RealFile : public testing::TestWithParam<int> {};

TEST_P(RealFile, HasEveryFace) {
  const std::vector<CadSample> samples = CadSamples();
  if (samples.empty()) GTEST_SKIP() << "the sample files are not here";
  for (std::size_t i = GetParam(); i < samples.size(); i += 5) {
    const CadSample &sample = samples[i];
    SCOPED_TRACE(sample.path);
    CadPart part;
    ASSERT_OK(ReadCadPart(sample.path, kTolerance, part));
    const double tolerance = sample.unit == "mm" ? kTolerance : kTolerance / kMillimetresPerInch;
    const MeshFacts facts = FactsOf(*part.surfaces);
    EXPECT_EQ(part.surfaces->metric, sample.unit == "mm");
    EXPECT_EQ(geom_CountMeshes(*part.surfaces), sample.faces);
    EXPECT_EQ(part.missingFaces, 0);
    EXPECT_NEAR(facts.area, sample.area, 0.005 * sample.area);
    // A sample without volume compares 0 with 0, which drops the check. Otherwise a surface that
    // is off by the tolerance all over changes the volume by area times tolerance.
    EXPECT_NEAR(sample.volume == 0 ? 0 : facts.volume, sample.volume, sample.area * tolerance);
    EXPECT_TRUE(IsNear(part.surfaces->box.min, sample.box.min, 1.5 * tolerance));
    EXPECT_TRUE(IsNear(part.surfaces->box.max, sample.box.max, 1.5 * tolerance));
    if (!sample.path.ends_with("as1-oc-214.stp")) continue;
    // Counts the records of each colour, 160 in all, so a colour given to the wrong face shows
    // even when the geometry is right.
    std::map<PackedColor, int> colors;
    for (const RhinoObjectInfo &record : part.surfaceAttributes) ++colors[bs_RgbToColor(record.color)];
    EXPECT_EQ(colors,
              (std::map<PackedColor, int>{{0xFF0000, 42}, {0x00FF00, 32}, {0xFF, 64}, {0xFFCC, 18}, {0x80FF, 4}}));
  }
}
INSTANTIATE_TEST_SUITE_P(EveryFifth, RealFile, testing::Range(0, 5));

TEST(HWReaders, AStepSolidFacesOutwardsAndHasItsName) {
  CadPart part;
  ASSERT_OK(ReadText("cube.STP", StepCube(10), part));
  EXPECT_NEAR(FactsOf(*part.surfaces).volume, 1000, 1e-6);
  ASSERT_EQ(part.surfaceAttributes.size(), 6u);
  // The name is expected with one byte for each letter; \xFC is the Latin-1 code of its second
  // one.
  ExpectRecord(part.surfaceAttributes[5], kColorOfPlainEntity, 0, "W\xFCrfel");
}

TEST(HWReaders, IgesComesInItsFamilyOfUnitsWithItsAttributes) {
  const struct {
    int flag;
    const char *name;
    // The factor leads to millimetres or to inches, whichever family the unit belongs to: a foot
    // becomes 12 inches, not 304.8 millimetres.
    double scale;
    bool metric;
  } kUnits[] = {{2, "MM", 1, true}, {4, "FT", 12, false}, {6, "M", 1000, true}};
  for (const auto &[flag, name, scale, metric] : kUnits) {
    SCOPED_TRACE(name);
    CadPart part;
    ASSERT_OK(ReadText("mixed.igs", MixedIges(flag, name), part));
    EXPECT_EQ(part.surfaces->metric, metric);
    EXPECT_EQ(part.missingFaces, 0);
    EXPECT_TRUE(IsNear(part.surfaces->box.max, Vec3{4, 2, 1} * scale, 1e-6));
    const double tolerance = metric ? kTolerance : kTolerance / kMillimetresPerInch;
    // The hole has a circumference of 2 * pi * 0.5 = pi before scaling, so a facet error of one
    // tolerance along it changes the area by at most this margin.
    EXPECT_NEAR(FactsOf(*part.surfaces->meshes.front()).area, (8 - kPi / 4) * Square(scale), kPi * scale * tolerance);
    ASSERT_EQ(part.surfaceAttributes.size(), 2u);
    ExpectRecord(part.surfaceAttributes[0], {255, 0, 0}, 7, "PLATE");
    // Colour entity 314 gives percentages: 100, 50 and 20 of 255 are 255, 127.5 rounded to 128,
    // and 51.
    ExpectRecord(part.surfaceAttributes[1], {255, 128, 51}, 8, "LID");
    // The point comes before the line although the file has them the other way round, and the
    // curve records follow the same order.
    const std::vector<const Trace *> traces = trace_TracesOf(part.curves->traces);
    ASSERT_EQ(traces.size(), 2u);
    EXPECT_TRUE(IsNear(trace_FirstPosition(*traces[0]), Vec3{1, 2, 3} * scale, 1e-6));
    EXPECT_NEAR(trace_GetLength(*traces[1]), 5 * scale, 1e-6);
    ExpectRecord(part.curveAttributes.at(0), {0, 255, 0}, 0, "");
    ExpectRecord(part.curveAttributes.at(1), {0, 0, 255}, 9, "EDGE");
  }
}

// Stacks three solids whose sides arrive as unconnected patches. The volume comes out right and
// positive only if the reader finds out which sides belong together and turns them outwards.
TEST(HWReaders, SolidsOfLooseIgesFacesFaceOutwards) {
  Random random;
  for (int trial = 0; trial < Trials(6); ++trial) {
    const Vec3 size{random.Real(5, 50), random.Real(5, 50), random.Real(2, 50)};
    // Gives 0, 0.5 or 1: no side is turned, each one by chance, or all of them.
    const double turned = random.Int(0, 2) / 2.0;
    const bool agree = turned != 0.5;  // then they may be mixed, too
    std::vector<IgesEntity> sides;
    double volume = 0;
    for (int solid = 0; solid < 3; ++solid) {  // each touches the one before
      const Columns &columns = random.Chance() ? kBlock : kWindow;
      std::vector<IgesEntity> own = SidesOf(columns, kAxisZ * (solid * size.z), size);
      Shuffle(own, random);
      sides.insert(sides.end(), own.begin(), own.end());
      volume += (columns == kBlock ? 1 : 8) * size.x * size.y * size.z;
    }
    for (IgesEntity &side : sides) {
      if (random.Chance(turned)) TurnOver(side);
    }
    // Up to here the sides of one solid stand together in the file. This mixes the solids, but
    // only when all sides agree in direction.
    if (agree && random.Chance()) Shuffle(sides, random);
    CadPart part;
    ASSERT_OK(ReadText("solids.igs", IgesFileOf(2, "MM", sides), part));
    EXPECT_NEAR(FactsOf(*part.surfaces).volume, volume, 1e-6 * volume) << trial;
  }
}

// The blocks are centred on the origin, so each side adds a sixth of the volume, with a minus sign
// if it faces inwards. Five inward sides give -5/6; turning one of them back adds 2/6 and gives
// -1/2; a block of double size holds 8 volumes, less the hollow 7.
TEST(HWReaders, OpenIgesSurfacesAndHollowsKeepTheirSides) {
  Random random;
  const Vec3 size{random.Real(40, 100), random.Real(10, 30), random.Real(5, 300)};
  const Vec3 low{-1.5 * size.x, -1.5 * size.y, -size.z / 2};
  std::vector<IgesEntity> pocket = SidesOf(kBlock, low, size);
  for (IgesEntity &side : pocket) TurnOver(side);
  std::vector<IgesEntity> hollow = SidesOf(kBlock, low * 2, size * 2);
  // The hollow needs all six inner sides, so it is put together before the pocket loses its lid.
  hollow.insert(hollow.end(), pocket.begin(), pocket.end());
  pocket.pop_back();
  std::vector<IgesEntity> endTurned = pocket;
  TurnOver(endTurned[1]);
  const double volume = size.x * size.y * size.z;
  for (const auto &[sides, expected] :
       {std::pair(pocket, -volume * 5 / 6), std::pair(endTurned, -volume / 2), std::pair(hollow, volume * 7)}) {
    CadPart part;
    ASSERT_OK(ReadText("open.igs", IgesFileOf(2, "MM", sides), part));
    EXPECT_NEAR(FactsOf(*part.surfaces).volume, expected, 1e-6 * volume);
  }
}

// As assemblies are written: each level lists all that is below it, the surfaces behind the faces too.
TEST(HWReaders, IgesGroupsOnlyListTheirParts) {
  const auto groupOf = [](const std::vector<double> &members) {
    // A group gives the number of its members first and then their directory numbers.
    IgesEntity group{.type = 402, .parameters = {double(members.size())}, .form = 7};
    group.parameters.insert(group.parameters.end(), members.begin(), members.end());
    return group;
  };
  const auto blanked = [](IgesEntity entity) {
    entity.blanked = true;
    return entity;
  };
  // The numbers run from 1 to 19. Only face 7 may come in, and once, though three groups list it:
  // patch 9 is subordinate, and patch 11 is not but serves the blanked face 13.
  const std::vector<IgesEntity> assembly{Subordinate(IgesPatch({0, 0, 0}, {4, 2, 0})),
                                         Subordinate({100, {0, 1, 1, 1.5, 1, 1.5, 1}}),
                                         Subordinate({142, {0, 1, 0, 3, 2}}),
                                         {144, {1, 0, 1, 0, 5}},
                                         Subordinate(IgesPatch({50, 0, 0}, {60, 9, 0})),
                                         IgesPatch({0, 0, 5}, {4, 2, 5}),
                                         blanked({144, {11, 0, 0, 0}}),
                                         groupOf({1, 7}),
                                         groupOf({15, 7, 9, 13}),
                                         groupOf({17, 15, 7, 1})};
  CadPart part;
  ASSERT_OK(ReadText("groups.igs", IgesFileOf(2, "MM", assembly), part));
  EXPECT_EQ(part.missingFaces, 0);
  EXPECT_FALSE(part.lostPlaces);
  EXPECT_EQ(geom_CountMeshes(*part.surfaces), 1);
  EXPECT_NEAR(FactsOf(*part.surfaces).area, 8 - kPi / 4, kPi * kTolerance);

  CadPart onlyBlanked;
  // When all there is to see is blanked, it comes in all the same instead of leaving an empty
  // part.
  ASSERT_OK(ReadText("blanked.igs", IgesFileOf(2, "MM", {blanked(IgesPatch({}, {4, 2})), groupOf({1})}), onlyBlanked));
  EXPECT_EQ(geom_CountMeshes(*onlyBlanked.surfaces), 1);
  EXPECT_EQ(onlyBlanked.missingFaces, 0);
}

TEST(HWReaders, IgesGivesItsHeaderAndOnlyWhatIsAskedFor) {
  IgesHeader header;
  HWImport import;
  double tolerance = 0.001;
  const std::string path = WriteTempFile("mixed.igs", MixedIges(10, "CM"));
  ASSERT_OK(HWIGESInterface_ReadFile(path, HWContent::Curves, false, tolerance, header, import));
  EXPECT_TRUE(import.curves && !import.surfaces);
  // The tolerance is changed in place, here to 25.4 times its value, so the second call below
  // starts from 0.0254.
  EXPECT_NEAR(tolerance, 0.0254, 1e-12);
  // The product name holds a comma and a semicolon, the usual separators of IGES, so a header
  // split at these signs would fail here.
  EXPECT_EQ(header.product + header.unitName + header.organization, "a,b;c dCMShop");
  EXPECT_EQ(header.resolution, 1e-7);
  // A colour definition alone is no geometry, so the file counts as empty.
  const std::string empty = WriteTempFile("empty.igs", IgesFileOf(2, "MM", {{314, {1, 2, 3}}}));
  EXPECT_EQ(HWIGESInterface_ReadFile(empty, HWContent::All, true, tolerance, header, import), kIgesFileIsEmpty);
  ExpectSurvivesDamage(IgesFileOf(2, "MM", {}), "head.igs",
                       [&](const std::string &damaged) { return HwIgesReadGlobal(damaged, header); });
}

TEST(HWReaders, ACutFileIsRefused) {
  for (const auto &[name, text] : {std::pair("cut.stp", StepCube(10)), std::pair("cut.igs", MixedIges(2, "MM"))}) {
    for (const std::size_t length : {std::size_t{0}, text.size() / 2, text.size() - 12}) {
      CadPart part;
      EXPECT_EQ(ReadText(name, text.substr(0, length), part), Status::LoadFailed) << name << length;
    }
  }
}

// Takes a face out of the shell, misspells it, points its plane to nowhere or to itself, or moves
// a corner far away. The read may fail, but if it succeeds it has to deliver six faces or report a
// missing one.
TEST(HWReaders, NoFaceIsLostWithoutAWord) {
  const std::pair<std::string, std::string> kDamages[] = {
      {"CLOSED_SHELL('',(#111,", "CLOSED_SHELL('',("},      {"#111=FACE_SURFACE", "#111=FACE_SURFAC"},
      {"#110=PLANE('',#109", "#110=PLANE('',#999"},         {"#110=PLANE('',#109", "#110=PLANE('',#110"},
      {"(0.000000,0.000000,10.000000)", "(1.E100,0.,10.)"},
  };
  for (const auto &[good, bad] : kDamages) {
    std::string text = StepCube(10);
    // Without this check a change in the cube's text would leave nothing to damage.
    ASSERT_NE(text.find(good), text.npos) << good;
    CadPart part;
    if (ReadText("bad.stp", text.replace(text.find(good), good.size(), bad), part) != Status::Ok) continue;
    EXPECT_TRUE(part.surfaceAttributes.size() == 6 || part.missingFaces > 0) << bad;
  }
}

TEST(HWReaders, OnlySolidsOfStepHaveToClose) {
  // Removes the line of face 111 and its entry in the shell, so no reference dangles and the cube
  // is merely open.
  const std::string solid = std::regex_replace(StepCube(10), std::regex("#111=.*\n|#111,"), "");
  std::string surface = std::regex_replace(solid, std::regex("CLOSED_SHELL"), "OPEN_SHELL");
  surface = std::regex_replace(surface, std::regex("FACETED_BREP_SHAPE"), "MANIFOLD_SURFACE_SHAPE");
  // The surface model takes a list of shells, hence the second pair of parentheses round the
  // reference.
  surface =
      std::regex_replace(surface, std::regex(R"(FACETED_BREP\('',(#\d+)\))"), "SHELL_BASED_SURFACE_MODEL('',($1))");
  for (const auto &[text, missing] : {std::pair(solid, 1), std::pair(surface, 0)}) {
    CadPart part;
    ASSERT_OK(ReadText("open.stp", text, part));
    EXPECT_EQ(geom_CountMeshes(*part.surfaces), 5);
    EXPECT_EQ(part.missingFaces, missing);
  }
}

TEST(HWReaders, ALostUnitOrInstanceIsReported) {
  const auto cubeInUnit = [](const char *unit) {
    std::string cube = StepCube(10);
    // Only the two characters of the reference are replaced. If the text is not found, replace
    // throws, so an undamaged cube cannot slip through.
    return cube.replace(cube.find("#8))"), 2, unit);
  };
  IgesEntity patch = IgesPatch({}, {4, 4});
  patch.subordinate = true;
  const IgesEntity figure{.type = 308, .parameters = {0, 0, 1, 1}, .subordinate = true};
  // In the array, 412 repeats patch 3 in 3 columns and 2 rows, 10 apart. In the last file, figure
  // 3 holds patch 1 and is placed twice, at x = 9 in its own size and at x = 20 doubled.
  const std::pair<const char *, std::string> files[] = {
      {"missing.stp", cubeInUnit("#998")},
      {"other.stp", cubeInUnit("#2")},
      {"array.igs", IgesFileOf(2, "MM", {IgesPatch({}, {1, 1}), patch, {412, {3, 1, 0, 0, 0, 3, 2, 10, 10, 0, 0, 0}}})},
      {"scaled.igs", IgesFileOf(2, "MM", {patch, figure, {408, {3, 9, 0, 0, 1}}, {408, {3, 20, 0, 0, 2}}})}};
  for (const auto &[name, text] : files) {
    CadPart part;
    EXPECT_TRUE(ReadText(name, text, part) != Status::Ok || part.lostPlaces) << name;
    // The comparison counts as 1 or 0: one missing face for the scaled file and none for the
    // others.
    EXPECT_EQ(part.missingFaces, std::string_view(name) == "scaled.igs") << name;  // that patch is left out
  }
}

TEST(HWReaders, CancelHoldsAtEveryStage) {
  // This file has both curves and faces, so both faceting stages are reached.
  const std::string path = WriteTempFile("mixed.igs", MixedIges(2, "MM"));
  for (const std::string_view stage : {"Reading File", "Creating Objects", "Faceting Curves", "Faceting Faces"}) {
    // The progress text serves as the signal: the abort is requested from inside the read, just as
    // the stage announces itself.
    host_Table().progress.setText = [&](std::string_view text) {
      if (text == stage) appsup_RequestAbort();
    };
    CadPart part;
    EXPECT_EQ(ReadCadPart(path, kTolerance, part), Status::Aborted) << stage;
    EXPECT_FALSE(appsup_IsBusy());
  }
}

}  // namespace
