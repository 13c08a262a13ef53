/*
 * Builds small 3dm files with a Writer3dm, reads them back and compares the result with figures
 * worked out by hand. In the ordinary path a test adds objects, Read sends the bytes through a
 * temporary file and ReadCadPart, and the CadPart is then measured. The tests of refusal and
 * damage call ON_ReadModel on bytes instead. The last tests take real sample files and skip
 * themselves where those are absent.
 */
#include "Interfaces/Rhino2Interface.h"

#include <numbers>
#include <sstream>

#include "Interfaces/3dmfiles.h"
#include "Interfaces/readers.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/TRI.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

using std::numbers::pi;
constexpr double kTolerance = kDefaultCadTolerance;
constexpr RgbColor kRed{200, 0, 0}, kGreen{0, 200, 0}, kBlue{0, 0, 200}, kGold{200, 150, 0};
enum ColorSource { kOwn = 1, kMaterial = 2, kParent = 3 };

CadPart Read(const Writer3dm &file) {
  CadPart part;
  EXPECT_OK(ReadCadPart(WriteTempFile("part.3dm", file.File()), kTolerance, part));
  return part;
}

Writer3dm::Object Square(const Writer3dm &file, double side) {
  return file.Polyline({{0, 0}, {side, 0}, {side, side}, {0, side}, {0, 0}});
}

// The hole runs clockwise, and is a diamond of area 2.
Writer3dm::Object Plate(const Writer3dm &file) {
  return file.Extrusion({Square(file, 10), file.Polyline({{4, 5}, {5, 6}, {6, 5}, {5, 4}, {4, 5}})}, 2);
}
// (10 * 10 - 2) * 2, from the square, its hole and the height of the Plate; a change there must be
// carried over here.
constexpr double kPlateVolume = 196;

// With 4-byte lengths and with 8.
struct File3dm : testing::TestWithParam<int> {
  Writer3dm file{GetParam()};
};

TEST_P(File3dm, UnitsComeOutInTheirFamily) {
  using enum CurveUnits;
  // The scale is how many inches or millimetres one unit of the file comes to. System 11 takes its
  // size from metresPerUnit, so 0.25 m gives 250 mm; the other systems must ignore that value,
  // which stays set throughout.
  const struct {
    int system;
    CurveUnits family;
    double scale;
  } cases[] = {{9, Inches, 12}, {3, Millimetres, 10}, {19, Inches, 36}, {11, Millimetres, 250}, {0, Unknown, 1}};
  file.metresPerUnit = 0.25;
  file.Add(Plate(file));
  file.Add(file.Arc({}, 1, 0, pi));
  for (const auto &[system, family, scale] : cases) {
    file.unitSystem = system;
    const CadPart part = Read(file);
    EXPECT_EQ(part.units, family);
    // Two caps, one wall round the square and one round the hole.
    EXPECT_EQ(part.faces, 4);
    EXPECT_NEAR(FactsOf(*part.surfaces).volume / std::pow(scale, 3), kPlateVolume, 1e-6) << system;
    EXPECT_NEAR(trace_GetLength(*part.curves->traces.begin()->trace) / scale, pi, 1e-6);
  }
}

// Objects that come through are named after their expected area or length, so a record that slips
// to another object shows up in the string compared at the end.
TEST_P(File3dm, NamesColoursAndLayersStayWithTheirObjects) {
  file.AddMaterial(kGold);
  file.AddMaterial(kBlue);
  file.AddLayer(u"Black", {0, 0, 0});
  file.AddLayer(u"Gr\u00FCn \u03A9\U0001F600", kGreen, false, 0);
  const auto triangle = [&](double side) { return file.Mesh({{}, {side, 0}, {0, 2}}, {{0, 1, 2, 2}}); };
  file.Add(triangle(1), {u"1", 1});
  file.Add(file.Polyline({{}, {5, 0}}), {u"5", 0, kOwn, kRed});
  file.Add(file.Plane({}, {2, 1}), {u"2", 1, kMaterial});
  file.Add(file.OfUnknownClass(0x10), {u"lost"});
  file.Add(file.OfUnknownClass(0x200), {u"an annotation"});
  file.Add(file.Point({}), {u"0", 1});
  file.Add(triangle(0), {u"no area"});
  file.Add(triangle(3), {u"3", 0, kMaterial, {}, 1});
  file.Add(file.Plane({}, {4, 1}), {u"4", 0, kOwn, kRed});
  const CadPart part = Read(file);
  // Three objects leave no record, the two of unknown class and the triangle without area, yet
  // just one counts as a missing face.
  EXPECT_EQ(part.missingFaces, 1);
  ASSERT_EQ(part.layers.size(), 2u);
  EXPECT_EQ(part.layers[0].color, kColorOfPlainEntity);
  EXPECT_EQ(std::tuple(part.layers[1].name, part.layers[1].visible), std::tuple("Gr\xFCn ??", false));
  std::string seen;
  const auto note = [&](const RhinoObjectInfo &record, double size) {
    const RgbColor color = record.colorByLayer ? part.layers[record.level].color : record.color;
    seen +=
        text_Format("%s=%g %d %d,%d,%d; ", record.name.c_str(), size, record.level, color.red, color.green, color.blue);
  };
  for (int i = 0; const Owned<Mesh> &mesh : part.surfaces->meshes)
    note(part.surfaceAttributes.at(i++), FactsOf(*mesh).area);
  for (int i = 0; const auto &node : part.curves->traces)
    note(part.curveAttributes.at(i++), trace_GetLength(*node.trace));
  // Faces come before meshes and points before curves, although they were added mixed. Object 2
  // names no material and still gets gold, 3 names material 1 and gets blue, and 1 and 0 take the
  // green of their layer.
  EXPECT_EQ(seen, "2=2 1 200,150,0; 4=4 0 200,0,0; 1=1 1 0,200,0; 3=3 0 0,0,200; 0=0 1 0,200,0; 5=5 0 200,0,0; ");
}

TEST_P(File3dm, ATrimOnARevolutionIsAtItsAngle) {
  for (const bool transposed : {false, true}) {
    // The writer serves both turns, and the first cylinder would otherwise stay in the second
    // file.
    file.objects.clear();
    std::vector<Vec3> corners{{0, 0}, {20, 0}, {20, 1}, {0, 1}, {0, 0}};
    if (transposed) {
      for (Vec3 &corner : corners) std::swap(corner.x, corner.y);
    }
    const auto cylinder = file.Revolution(file.Polyline({{50, 0, 0}, {50, 0, 10}}), transposed);
    file.Add(file.Brep(cylinder, {{file.Polyline(corners), 0, 4}}, transposed));
    const CadPart part = Read(file);
    // The trim reaches 20 along the angle, which is 20 degrees or pi / 9, so y ends at 50 * sin(pi
    // / 9) = 17.1. Over that piece the outward normal's x stays above 0.93, hence the 0.9 below.
    EXPECT_TRUE(IsNear(part.surfaces->box.max, {50, 50 * std::sin(pi / 9), 10}, 1e-3));
    EXPECT_GT((*part.surfaces->meshes.begin())->triangles[0].normal.x, 0.9) << "it looks outwards";
  }
}

TEST_P(File3dm, ATrimMayUsePartOfItsCurveBackwards) {
  // The arc begins at parameter 1, so 1 to 1.5 is its upper half, from (5, 0) to (-5, 0). The line
  // from 0.25 to 0.75 covers the same span, and taken backwards it closes the loop.
  const auto halfAndMore = file.PolyCurve({file.Polyline({{9, 9}, {5, 0}}), file.Arc({}, 5, 0, 2 * pi)});
  const auto line = file.Polyline({{10, 0}, {-10, 0}});
  file.Add(file.Brep(file.Plane({-20, -20}, {20, 20}), {{halfAndMore, 1, 1.5}, {line, 0.25, 0.75, true}}));
  const CadPart part = Read(file);
  EXPECT_NEAR(FactsOf(*part.surfaces).area, pi * 25 / 2, 5 * pi * kTolerance);
  EXPECT_TRUE(IsNear(part.surfaces->box.min, {-5, 0, 0}));
}

// Block 1 holds a plate and a pyramid of volume 1, and block 2 holds block 1 twice, the second
// time mirrored in x. The outermost instance swaps x and y, which mirrors too, so one copy is
// mirrored once and the other twice. It also doubles z and moves by 100.
void AddBlocks(Writer3dm &file) {
  const std::vector<Vec3> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 3}};
  const auto pyramid = file.Mesh(corners, {{0, 3, 2, 1}, {0, 1, 4, 4}, {1, 2, 4, 4}, {2, 3, 4, 4}, {3, 0, 4, 4}});
  file.AddBlock(1, {11, 12});
  file.AddBlock(2, {21, 22});
  file.Add(file.Instance(2, {kAxisY, kAxisX, kAxisZ * 2, {100, 0, 0}}), {.colorSource = kOwn, .color = kRed});
  file.Add(Plate(file), {.colorSource = kParent, .memberId = 11});
  file.Add(pyramid, {.colorSource = kOwn, .color = kBlue, .memberId = 12});
  file.Add(file.Instance(1, {kAxisX, kAxisY, kAxisZ, {}}), {.colorSource = kParent, .memberId = 21});
  file.Add(file.Instance(1, {-kAxisX, kAxisY, kAxisZ, {-5, 0, 0}}), {.colorSource = kParent, .memberId = 22});
}

TEST_P(File3dm, NestedAndMirroredBlocksFaceOutwards) {
  AddBlocks(file);
  const CadPart part = Read(file);
  EXPECT_NEAR(FactsOf(*part.surfaces).volume, 2 * 2 * (kPlateVolume + 1), 1e-6);
  // Within block 2, x runs from -15 to 10, y from 0 to 10 and z from 0 to 3; swapping x and y,
  // doubling z and adding 100 gives this box.
  EXPECT_TRUE(IsNear(part.surfaces->box.min, {100, -15, 0}));
  EXPECT_TRUE(IsNear(part.surfaces->box.max, {110, 10, 6}));
  // The plate asks its parent, an instance that asks its own, so red comes down two levels, while
  // the pyramid keeps its blue.
  EXPECT_EQ(part.surfaceAttributes.front().color, kRed);
  EXPECT_EQ(part.surfaceAttributes.back().color, kBlue);
}

TEST_P(File3dm, WhatABlockLacksIsCounted) {
  const std::array<Vec3, 4> inPlace{kAxisX, kAxisY, kAxisZ, {}};
  // Three things are missing: member 13, which no object has, block 1 within itself through member
  // 12, and block 7, which does not exist.
  file.AddBlock(1, {11, 12, 13});
  file.Add(file.Plane({}, {1, 1}), {.memberId = 11});
  file.Add(file.Instance(1, inPlace), {.memberId = 12});
  file.Add(file.Instance(1, inPlace));
  file.Add(file.Instance(7, inPlace));
  const CadPart part = Read(file);
  EXPECT_EQ(std::pair(part.faces, part.missingFaces), std::pair(1, 3));
}

Status ReadBytes(const std::string &bytes) {
  InputFile input(bytes);
  ON_Model model;
  return ON_ReadModel(input, model);
}

TEST_P(File3dm, IsRefusedWhenItCannotBeTrusted) {
  file.Add(file.Point({1, 2, 3}));
  const std::string good = file.File();
  // Where the closing chunk starts, its length found by building one like it. A file cut exactly
  // here still reads; a cut at any other byte is refused, even within that chunk.
  const std::size_t endMark = good.size() - file.Chunk(0x7FFF, "1234").size();
  for (std::size_t size = 0; size < good.size(); ++size) {
    EXPECT_EQ(ReadBytes(good.substr(0, size)), size == endMark ? Status::Ok : Status::Unreadable3dm) << size;
  }
  std::string moved = good;
  // These two bytes are the high end of a little-endian 1.0, such as the point's x. The flipped
  // bit makes it 1.0625, still a valid number, so only the checksum gives the change away.
  moved[moved.find("\xF0\x3F", good.size() - 200)] ^= 1;
  EXPECT_EQ(ReadBytes(moved), Status::Unreadable3dm);
  EXPECT_OK(ReadBytes(WithMendedSums(moved)));
  for (const int version : {1, 90}) EXPECT_EQ(ReadBytes(Writer3dm{version}.File()), Status::Unsupported);
  // Each block lists one member twice, and that member is an instance of the next block, so the
  // copies go 2, 4, 8 and on to 2^49. The reader must refuse this without unfolding it.
  for (int level = 1; level < 50; ++level) {
    file.AddBlock(level, {100 + level, 100 + level});
    file.Add(file.Instance(level + 1, {}), {.memberId = 100 + level});
  }
  file.Add(file.Instance(1, {}));
  EXPECT_EQ(ReadBytes(file.File()), Status::Unreadable3dm) << "it doubles 49 times";
}

TEST(File3dmDamage, IsSurvived) {
  Writer3dm file{50};
  file.AddMaterial(kGold);
  file.AddLayer(u"A", kGreen);
  AddBlocks(file);
  const auto arc = file.Arc({}, 0.4, 0, 2 * pi);
  file.Add(file.Brep(file.Revolution(file.Polyline({{1, 0, 0}, {1, 0, 1}}), false), {{Square(file, 1), 0.5, 4}}, true));
  file.Add(file.PolyCurve({arc, arc}));
  ExpectSurvivesDamage(file.File(), [](InputFile &damaged) {
    std::string bytes(damaged.Size(), '\0');
    QX_TRY(damaged.Read(bytes.data(), bytes.size()));
    // Without mended checksums the damage would be refused early and hardly reach the code that
    // parses and converts.
    InputFile mended(WithMendedSums(bytes));
    ON_Model model;
    QX_TRY(ON_ReadModel(mended, model));
    HWImport import;
    return Rhino2Interface_Convert(std::move(model), HWContent::All, 0.1, import);
  });
}

INSTANTIATE_TEST_SUITE_P(Lengths, File3dm, testing::Values(4, 70));

// Other people's files, from beside the source tree.

std::string SamplePath(const std::string &name) { return SourcePath("../shared/samples/3dm/" + name); }

void ExpectFigures(std::istringstream row) {
  std::string name, unit, area, volume;
  std::array<int, 5> counts;
  // The counts are layers, faces, missing faces, meshes and traces. Area and volume are read as
  // text because a dash may stand for either; the box's six numbers stay in the stream for later.
  row >> name >> unit >> counts[0] >> counts[1] >> counts[2] >> counts[3] >> counts[4] >> area >> volume;
  SCOPED_TRACE(name);
  CadPart part;
  ASSERT_OK(ReadCadPart(SamplePath(name), kTolerance, part));
  EXPECT_EQ(part.units, unit == "mm"     ? CurveUnits::Millimetres
                        : unit == "inch" ? CurveUnits::Inches
                                         : CurveUnits::Unknown);
  // Faces and plain meshes share one list of records, so those beyond the faces are meshes.
  const int meshes = std::ssize(part.surfaceAttributes) - part.faces, layers = part.layers.size();
  EXPECT_EQ((std::array{layers, part.faces, part.missingFaces, meshes, cvgeom_CountTraces(part.curves.get())}), counts);
  if (area == "-") return;
  const MeshFacts facts = FactsOf(*part.surfaces);
  EXPECT_NEAR(facts.area, std::stod(area), 0.01 * facts.area);
  if (volume != "-") {
    EXPECT_NEAR(facts.volume, std::stod(volume), facts.area * kTolerance);
  }
  for (const Vec3 &corner : {part.surfaces->box.min, part.surfaces->box.max}) {
    for (const double value : {corner.x, corner.y, corner.z}) {
      double expected = 0;
      row >> expected;
      EXPECT_NEAR(value, expected, 1.5 * kTolerance);
    }
  }
}

TEST(Samples3dm, AgreeWithTheirFigures) {
  if (!util_FileExists(SamplePath("expected.tsv"))) GTEST_SKIP() << "the samples are absent";
  std::istringstream rows(ReadFile(SamplePath("expected.tsv")));
  std::string row;
  for (std::getline(rows, row); std::getline(rows, row);) ExpectFigures(std::istringstream(row));
}

double DistanceTo(const Geom &geom, const Vec3 &point) {
  double nearest = HUGE_VAL;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      // No point of the triangle is farther than this from corner 0. With nearest 1 and sides of 3
      // and 4, a corner 20 away leaves at least 13, so the costly search can be skipped.
      const double reach = Distance(corners[0], corners[1]) + Distance(corners[0], corners[2]);
      if (Distance(corners[0], point) < nearest + reach)
        nearest = std::min(nearest, Distance(point, tri_ClosestPointTo(corners, triangle.normal, point).point));
    }
  }
  return nearest;
}

TEST(Samples3dm, TheirDisplayMeshesLieOnOurFaces) {
  if (!util_FileExists(SamplePath("expected.tsv"))) GTEST_SKIP() << "the samples are absent";
  int tried = 0;
  for (const char *name :
       {"v2_T-Joint1.3dm", "v3_HumanHead2.3dm", "v4_Gear.3dm", "v4_MechPartA.3dm", "v4_WishBone.3dm", "blocks.3dm"}) {
    InputFile input;
    ON_Model model;
    CadPart part;
    ASSERT_OK(input.Open(SamplePath(name)));
    ASSERT_OK(ON_ReadModel(input, model, ON_DisplayMeshes::AsObjects));
    ASSERT_OK(ReadCadPart(SamplePath(name), kTolerance, part));
    std::vector<Vec3> vertices;
    for (const ON_Object &object : model.objects) {
      if (auto *mesh = std::get_if<ON_Mesh>(&object.geometry))
        std::ranges::copy(mesh->vertices, std::back_inserter(vertices));
    }
    // The step exceeds a fortieth of the vertices, so at most 40 are tried in a file: 100 vertices
    // give a step of 3 and 34 tries.
    for (std::size_t i = 0; i < vertices.size(); i += vertices.size() / 40 + 1, ++tried) {
      EXPECT_LT(DistanceTo(*part.surfaces, vertices[i]), 1.5 * kTolerance + model.absoluteTolerance) << name;
    }
  }
  // Keeps the test from passing when the files yield few or no display meshes.
  EXPECT_GT(tried, 100);
}

}  // namespace
