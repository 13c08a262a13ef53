// What holds for all triangle formats alike, and for each the files that programs really write.
#include <algorithm>

#include "Interfaces/KVBInterface.h"
#include "Interfaces/readers.h"
#include "Interfaces/writers.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/facts.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

// kC lies higher than the rest, so the four corners are not flat and it shows along which diagonal
// a reader splits them: kFirst and kSecond meet along kA to kC.
const Vec3 kA{0, 0, 0}, kB{1, 0, 0}, kC{1, 1, 0.5}, kD{0, 1, 0};
const Triangle kFirst{kA, kB, kC}, kSecond{kA, kC, kD};
const Polygons kTriangle{{kA, kB, kC}, {{0, 1, 2}}}, kQuad{{kA, kB, kC, kD}, {{0, 1, 2, 3}}};
const Soup kBox = BoxSoup({{-1.5, 0, 0}, {2, 3, 4.25}});

auto ReaderOf(std::string_view extension) {
  // The extension must be in the list, as the result of the search is used unchecked.
  return std::ranges::find(MeshFormats(), extension, &MeshFormat::extension)->read;
}

Status Read(const std::string &extension, const std::string &bytes, Owned<Geom> &geom) {
  // The file name is part of what is tested: a mesh without a name of its own is expected to carry
  // this path.
  return ReaderOf(extension)(WriteTempFile("part" + extension, bytes), geom);
}

// One soup for each mesh, in the order of the file, compared exactly. leftOut is the number of
// triangles the reader had to drop.
struct Good {
  const char *what;
  std::string bytes;
  std::vector<Soup> meshes;
  int leftOut = 0;
};

void ExpectRead(const std::string &extension, std::initializer_list<Good> cases) {
  for (const Good &c : cases) {
    SCOPED_TRACE(c.what);
    Owned<Geom> geom;
    // A failed read ends the function, so the cases behind it are not tried.
    ASSERT_OK(Read(extension, c.bytes, geom));
    std::vector<Soup> meshes;
    for (const Owned<Mesh> &mesh : geom->meshes) meshes.push_back(SoupOf(*mesh));
    EXPECT_EQ(meshes, c.meshes);
    EXPECT_EQ(FactsOf(*geom).leftOut, c.leftOut);
  }
}

struct Bad {
  const char *what;
  std::string bytes;
  Status status = Status::BadArgument;
};

void ExpectRefused(const std::string &extension, std::initializer_list<Bad> cases) {
  for (const Bad &c : cases) {
    Owned<Geom> geom;
    EXPECT_EQ(Read(extension, c.bytes, geom), c.status) << c.what;
    // A refused file must not leave a half-filled result behind.
    EXPECT_EQ(geom, nullptr) << c.what;
  }
}

// All formats.

struct Written {
  std::string extension, bytes;
  GeomSource source;
  // Only text files have their line ends changed or their decimal points damaged.
  bool isText = true;
};

std::vector<Written> InEveryFormat(const Soup &soup) {
  const Polygons body = PolygonsOf(soup);
  return {{".stl", BinaryStlOf(soup), GeomSource::BinaryStl, false},
          {".stl", AsciiStlOf(soup), GeomSource::AsciiStl},
          {".raw", RawOf(soup), GeomSource::Raw},
          {".ff", FFOf(soup), GeomSource::PartnerFF, false},
          {".fx", FXOf({body}), GeomSource::PartnerFX, false},
          {".wrl", Vrml1Of(body), GeomSource::Vrml},
          {".wrl", Vrml2Of(body), GeomSource::Vrml},
          {".dxf", DxfOf(Dxf3dFacesOf(body)), GeomSource::Dxf},
          {".dxf", DxfOf(DxfPolyfaceOf(body)), GeomSource::Dxf}};
}

// Closed, with dents and bumps, turned and moved, on places that single precision holds exactly.
Soup RandomPart(Random &random) {
  Polygons body = PolygonsOf(SphereSoup(20, random.Int(20, 600)));
  const CoordFrame frame = random.Frame(100);
  for (Vec3 &point : body.points) {
    // Points are moved rather than triangles, so faces that use the same point stay joined.
    point = ToWorld(frame, point * random.Real(0.7, 1.3));
    // Steps of 1/4096 need 12 bits behind the point, and a float has 24 in all, so places below
    // 4096 are exact. 1.0003 becomes 4097/4096.
    for (int axis = 0; axis < 3; ++axis) point[axis] = std::round(point[axis] * 4096) / 4096;
  }
  Soup soup;
  for (const auto &f : body.faces) soup.push_back({body.points[f[0]], body.points[f[1]], body.points[f[2]]});
  return soup;
}

void ExpectClosedPart(const Geom &geom, const Soup &soup) {
  double volume = 0;
  // Each triangle spans a tetrahedron with the origin. Their signed volumes add up to that of the
  // part, wherever the origin lies, provided the surface is closed.
  for (const auto &[a, b, c] : soup) volume += Dot(a, Cross(b, c)) / 6;
  const MeshFacts facts = FactsOf(geom);
  EXPECT_EQ(SoupOf(geom), soup);
  EXPECT_NEAR(facts.volume, volume, 1e-6);
  // In a closed surface each edge belongs to two triangles: a tetrahedron has 2 * 6 = 3 * 4.
  EXPECT_EQ(std::tuple(2 * facts.edges, facts.boundaryEdges, facts.flippedEdges, facts.leftOut),
            std::tuple(3 * std::ssize(soup), 0, 0, 0));
  EXPECT_EQ(FaultOf(*geom.meshes.front()), "");
}

TEST(Formats, TheSamePartComesBackFromEach) {
  const CommaLocale comma;
  Random random;
  // Three trials are the least that bring up each of the three line ends below.
  for (int trial = 0; trial < 3 + Trials(20); ++trial) {
    const Soup soup = RandomPart(random);
    for (Written file : InEveryFormat(soup)) {
      SCOPED_TRACE(static_cast<int>(file.source));
      if (file.isText) file.bytes = Replaced(file.bytes, "\n", std::array{"\n", "\r\n", "\r"}[trial % 3]);
      // Every other trial loses the end of its last line as well.
      if (file.isText && trial % 2) file.bytes.resize(file.bytes.find_last_not_of("\r\n") + 1);
      Owned<Geom> geom;
      ASSERT_OK(Read(file.extension, file.bytes, geom));
      ASSERT_EQ(std::tuple(geom->source, geom_CountMeshes(*geom)), std::tuple(file.source, 1));
      EXPECT_EQ(geom->metric, file.extension == ".ff" || file.extension == ".fx");
      EXPECT_EQ(geom->meshes.front()->name, TempPath("part" + file.extension).substr(0, Mesh::kMaxNameLength));
      ExpectClosedPart(*geom, soup);
      // Without a line end, the last number of a RAW file may have lost digits, so the reader has
      // to say so although nothing is missing here.
      EXPECT_EQ(FactsOf(*geom).cutShort, file.extension == ".raw" && trial % 2);
    }
  }
}

// A triangle that is left out for it would be a hole in the part that nobody sees.
TEST(Formats, ADamagedNumberIsToldOrChangesNothing) {
  // The fractions matter: they put decimal points into the text, and the damage goes right behind
  // those.
  const Soup soup{kFirst, {kA, kC, Vec3{-12.25, 34.5, 56.125}}};
  for (const Written &file : InEveryFormat(soup)) {
    Owned<Geom> whole, geom;
    ASSERT_OK(Read(file.extension, file.bytes, whole));
    const Soup all = SoupOf(*whole);
    for (std::size_t place = file.bytes.find('.'); file.isText && place != file.bytes.npos;
         place = file.bytes.find('.', place + 1)) {
      SCOPED_TRACE(file.extension + " damaged at " + std::to_string(place));
      std::string damaged = file.bytes;
      // Turns 34.5 into 34.x, one place at a time.
      damaged[place + 1] = 'x';
      // A refusal is a good answer, and so is a file without meshes.
      if (Read(file.extension, damaged, geom) != Status::Ok || geom->meshes.empty()) continue;
      // The same triangles may come back when the damaged number is one that they do not depend
      // on.
      EXPECT_TRUE(FactsOf(*geom).cutShort || SoupOf(*geom) == all);
    }
  }
}

// Whether what is left is a whole file too: a RAW file may end with any line, and the FX file with its first block.
bool LooksWhole(const Written &file, std::string_view left, const Soup &soup) {
  // Cut right behind its first block, the file with two blocks is as long as one written with that
  // block alone.
  if (file.extension == ".fx") return left.size() == FXOf({PolygonsOf(soup)}).size();
  return file.extension == ".raw" && left.ends_with('\n');
}

TEST(Formats, AFileCutAtAnyByteIsRefusedOrSaysSo) {
  const Soup soup{kFirst, {kA, kC, Vec3{-12.25, 34.5, 56.125}}};
  const Polygons body = PolygonsOf(soup);
  std::vector<Written> files = InEveryFormat(soup);
  // Two bodies in one file, so that a cut can also fall between them, where the first is already
  // complete.
  files.push_back({".fx", FXOf({body, body})});
  files.push_back({".wrl", "Group { children [\n" + Vrml2Of(body) + Vrml2Of(body) + "] }\n"});
  files.push_back({".dat", "0 0 1 1 2 2 0 0 0 56.125\n"});
  for (const Written &file : files) {
    Owned<Geom> whole, geom;
    ASSERT_OK(Read(file.extension, file.bytes, whole));
    EXPECT_FALSE(FactsOf(*whole).cutShort) << file.extension;
    const Soup all = SoupOf(*whole);
    // These may end with a number, so that one which lost digits has to be taken.
    const bool mayErr = file.extension == ".raw" || file.extension == ".dat";
    // Stops one byte short of the whole file, which was read above.
    for (std::size_t size = 0; size < file.bytes.size(); ++size) {
      SCOPED_TRACE(file.extension + " cut at " + std::to_string(size));
      const std::string left = file.bytes.substr(0, size);
      if (Read(file.extension, left, geom) != Status::Ok || geom->meshes.empty()) continue;
      ASSERT_TRUE(FactsOf(*geom).cutShort || SoupOf(*geom) == all || LooksWhole(file, left, soup));
      // Being told of a cut is not enough: what was read must still be triangles of the whole
      // file, not ones with a shortened number.
      for (const Triangle &triangle : SoupOf(*geom)) ASSERT_TRUE(mayErr || std::ranges::count(all, triangle) > 0);
    }
  }
}

TEST(Formats, SurviveDamage) {
  // Faces of five, three and four corners, so that damage also meets the splitting of larger
  // faces.
  const Polygons house{{kA, kB, {1, 1, 0}, {0.5, 2, 0}, kD, {0, 0, 1}}, {{0, 1, 2, 3, 4}, {0, 5, 1}, {0, 4, 3, 5}}};
  const std::pair<std::string, std::string> files[] = {
      {".raw", RawOf(kBox)},
      {".dat", "0 0 0.5 0.25 3 4\n1 2 3 4\n5 6 7 8\n9 10 11 12\n"},
      {".ff", FFOf(kBox)},
      {".fx", FXOf({kTriangle, PolygonsOf(kBox)})},
      {".wrl", Vrml2Of(house) + Replaced(Vrml1Of(house), "FaceSet", "TriangleStripSet")},
      {".dxf", DxfOf(Dxf3dFacesOf(kQuad) + DxfPolyfaceOf(kQuad) + Dxf3dFacesOf(kTriangle))}};
  for (const auto &file : files) {
    SCOPED_TRACE(file.first);
    ExpectSurvivesDamage(file.second, "part" + file.first, [&](const std::string &path) {
      Owned<Geom> geom;
      // A refusal leaves here; only files that are still accepted must give sound meshes with a
      // finite box.
      QX_TRY(ReaderOf(file.first)(path, geom));
      for (const Owned<Mesh> &mesh : geom->meshes) {
        EXPECT_EQ(FaultOf(*mesh), "");
        EXPECT_TRUE(IsFinite(mesh->box.min) && IsFinite(mesh->box.max));
      }
      return Status::Ok;
    });
  }
}

TEST(Formats, TellOfAMissingFile) {
  for (const auto &[extension, read] : MeshFormats()) {
    Owned<Geom> geom;
    // The RAW reader answers a missing file with a status of its own.
    const bool isRaw = std::string_view(extension) == ".raw";
    EXPECT_EQ(read(TempPath("missing"), geom), isRaw ? Status::NullReference : Status::CannotOpenFile) << extension;
  }
}

TEST(Formats, TheExamplePartIsClosed) {
  Owned<Geom> geom;
  ASSERT_OK(ReaderOf(".stl")(SourcePath("examples/mould.stl"), geom));
  // Compared with itself, the soup proves nothing; what counts here are the edges and the volume.
  ExpectClosedPart(*geom, SoupOf(*geom));
}

// Each format.

TEST(Raw, ReadsLinesOfNineNumbers) {
  // The same triangle as kFirst, but with a plus sign, an exponent, and points without digits
  // behind or before them.
  const std::string line = "0 0 0 +1 0 0 1e0 1. .5\n";
  // Lines with fewer or more than nine numbers are passed over without counting as left out. The
  // title has nine words as well, so counting words alone would not tell it from a triangle.
  ExpectRead(".raw", {{"eight and ten", "1 2 3 4 5 6 7 8\n" + line + "1 2 3 4 5 6 7 8 9 0\n", {{kFirst}}},
                      {"a byte order mark", "\xEF\xBB\xBF" + line, {{kFirst}}},
                      {"commas behind", Replaced(line, " ", ", "), {{kFirst}}},
                      {"a long line", std::string(5000, ' ') + line, {{kFirst}}},
                      {"a title of nine words", "Part 7 of 12 scanned on 3 May 2004\n" + line, {{kFirst}}}});
  ExpectRefused(".raw", {{"empty", ""}, {"no triangle", "1 2 3\n"}, {"decimal commas", "0 0 0 1,5 0 0 0 1,5 0\n"}});
}

TEST(ScannerGrid, PutsEveryHeightOverItsNode) {
  Random random;
  // More columns than rows, so that mixing them up cannot go unnoticed.
  const int rows = random.Int(3, 30), columns = rows + random.Int(1, 9);
  // The second line holds the step between rows, then the one between columns. The number of rows
  // is written with .9 behind it and has to be cut, not rounded.
  std::string text = text_Format("17 18\r\n0.5 2.5E-1\r\n%d.9 %d", rows, columns);
  std::vector<Vec3> nodes;
  for (int i = 0; i < rows * columns; ++i) {
    // Nodes run along a row first: with 4 columns, node 6 lies in column 2 of row 1, at x 0.5 and
    // y 0.5.
    nodes.push_back({i % columns * 0.25, i / columns * 0.5, random.Real(-9, 9)});
    text += text_Format("%s%.17g", random.Chance() ? "\r\n" : "\t", nodes.back().z);
  }
  Owned<Geom> geom;
  ASSERT_OK(Read(".dat", text, geom));
  const Mesh &mesh = *geom->meshes.front();
  EXPECT_TRUE(std::ranges::equal(mesh.vertices, nodes, {}, &MeshVertex::position));
  EXPECT_TRUE(std::ranges::all_of(mesh.triangles, [](const MeshTriangle &face) { return face.normal.z > 0; }));
  const MeshFacts facts = FactsOf(mesh);
  // Two triangles a cell, and only the rim is open: 3 rows of 4 nodes give 12 triangles and 10
  // boundary edges.
  EXPECT_EQ(std::tuple(facts.triangles, facts.boundaryEdges, facts.flippedEdges),
            std::tuple(2 * (rows - 1) * (columns - 1), 2 * (rows + columns - 2), 0));
  EXPECT_EQ(std::tuple(geom->metric, geom->source), std::tuple(true, GeomSource::Scanner));
}

TEST(ScannerGrid, SplitsCellsAndDistrustsCounts) {
  // A cell is split from kB to kD, unlike the faces of other formats here. The gap is at kA, so it
  // costs only the triangle that touches it.
  ExpectRead(".dat", {{"one cell", "0 0 1 1 2 2 0 0 0 .5", {{{kD, kA, kB}, {kB, kC, kD}}}},
                      {"a gap", "0 0 1 1 2 2 NaN 0 0 .5", {{{kB, kC, kD}}}, 1}});
  // 65536 * 65536 is 0 in 32 bits, and -2 * -2 is 4, just the number of heights that follow, as is
  // 1 * 4. The product alone therefore cannot show that the counts are good.
  ExpectRefused(".dat", {{"a short header", "0 0 1 1 2", Status::EndOfData},
                         {"a height too few", "0 0 1 1 2 2 0 0 0\n", Status::EndOfData},
                         {"huge counts", "0 0 1 1 65536 65536 0 0 0 0", Status::EndOfData},
                         {"a stray word", "0 0 1 1 2 2 mm 0 0 0 0", Status::BadFileFormat},
                         {"one row", "0 0 1 1 1 4 0 0 0 0"},
                         {"negative counts", "0 0 1 1 -2 -2 0 0 0 0"},
                         {"no steps", "0 0 0 0 2 2 0 0 0 0"}});
}

TEST(PartnerFiles, HoldWhatTheyClaimOrAreRefused) {
  const std::string ff = FFOf({kFirst, kSecond}), fx = FXOf({kTriangle});
  const auto withCounts = [&](const std::string &counts) {
    // The three counts are fields of ten characters each, side by side from byte 98 on, so exactly
    // 30 are exchanged.
    return std::string(fx).replace(98, 30, counts.c_str(), 30);
  };
  const auto counts = [](int vertices, int triangles, int extras) {
    return text_Format("%10d%10d%10d", vertices, triangles, extras);
  };
  const Polygons pointsOnly{{kA, kB}, {}}, notFinite{{kA, kB, kC, {NAN, 0, 0}}, {{0, 2, 3}, {0, 1, 2}}};
  // A block without faces gives no mesh and is no fault. One whose only triangle has no area gives
  // none either, but that triangle counts as left out.
  ExpectRead(".fx", {{"blocks", FXOf({kTriangle, pointsOnly, PolygonsOf(kBox)}), {{kFirst}, kBox}},
                     {"bytes behind", fx + "END", {{kFirst}}},
                     {"not finite", FXOf({notFinite}), {{kFirst}}, 1},
                     {"a block without area", FXOf({kTriangle, {{kA, kB, kB}, {{0, 1, 2}}}}), {{kFirst}}, 1}});
  // A bad index refuses the whole file, even when the block before it was good.
  ExpectRefused(".fx", {{"no block", FXOf({})},
                        {"no triangle", FXOf({pointsOnly})},
                        {"cut", fx.substr(0, fx.size() - 1)},
                        {"an index beyond", FXOf({kTriangle, {{kA, kB, kC}, {{0, 1, 3}}}})},
                        {"a negative index", FXOf({{{kA, kB, kC}, {{0, 1, 2}, {0, -1, 2}}}})},
                        {"too many vertices", withCounts(counts(900000000, 1, 2))},
                        {"too many triangles", withCounts(counts(3, 357913942, 2))},
                        {"extra data backwards", withCounts(counts(3, 1, -16))},
                        {"no counts", withCounts(std::string(30, ' '))}});
  ExpectRefused(".ff", {{"no triangle", FFOf({})}, {"cut", ff.substr(0, ff.size() - 1)}, {"header", ff.substr(0, 83)}});

  Owned<Geom> geom;
  // The name of the format is matched with its case: Fx is refused, while FX reads the very same
  // file.
  EXPECT_EQ(KVBInterface_ReadFile(WriteTempFile("a.fx", fx), "Fx", geom), Status::BadArgument);
  EXPECT_OK(KVBInterface_ReadFile(TempPath("a.fx"), "FX", geom));
}

TEST(Dxf, ReadsFacesAndPolyfaceMeshes) {
  const std::string face = Dxf3dFacesOf(kTriangle), polyface = DxfPolyfaceOf(kQuad);
  const std::string other = Dxf3dFacesOf(PolygonsOf({kSecond})),
                    twoFaces = DxfPolyfaceOf(PolygonsOf({kFirst, kSecond}));
  const Soup both{kFirst, kSecond};
  // Changes a group of the good polyface mesh and wraps the result as a whole file, so each case
  // differs from a readable one in one place.
  const auto with = [&](const std::string &from, const std::string &to) { return DxfOf(Replaced(polyface, from, to)); };
  // Single faces from all over the file are gathered into one mesh, which comes behind the
  // polyface meshes. Corner numbers count from 1, so 0 as the fourth means a triangle. Polylines
  // of other kinds are read without giving a mesh. Renaming group 21 to 31 takes a y away, and
  // that face is left out.
  ExpectRead(
      ".dxf",
      {{"faces come last", DxfOf(face + polyface + other + DxfPolyfaceOf(kTriangle)), {both, {kFirst}, both}},
       {"four corners", DxfOf(Dxf3dFacesOf(kQuad)), {both}},
       {"a fourth corner of 0", with(" 74\n     4", " 74\n0"), {{kFirst}}},
       {"a line among the faces", DxfOf(DxfPolyfaceOf({kQuad.points, {{0, 3}, {0, 1, 2}}})), {{kFirst}}},
       {"a 3D polyline", with(" 70\n    64", " 70\n72"), {}},
       {"a 2D polyline", with(" 70\n    64", " 70\n1"), {}},
       {"a polyline without flags", DxfOf("0\nPOLYLINE\n0\nSEQEND\n" + face), {{kFirst}}},
       {"a layer named like an entity", DxfOf(Replaced(face, "  8\n0", "8\nPOLYLINE")), {{kFirst}}},
       {"an empty value", DxfOf(Replaced(face, "  8\n0", "8\n")), {{kFirst}}},
       {"a lost line", DxfOf("0\nLINE\n8\n" + face), {{kFirst}}},
       {"no final lines", face, {{kFirst}}},
       {"groups in another order",
        DxfOf(
            "0\n3DFACE\n13\n1\n23\n1\n33\n.5\n8\nA\n10\n0\n11\n1\n12\n1\n20\n0\n21\n0\n22\n1\n32\n.5\n31\n0\n30\n0\n"),
        {{kFirst}}},
       {"corners in another order",
        DxfOf(Replaced(Replaced(polyface, " 74\n     4\n", ""), " 71\n     1\n", "74\n4\n71\n1\n")),
        {both}},
       {"a group missing", DxfOf(Replaced(other, " 21\n", " 31\n") + face), {{kFirst}}, 1},
       {"no face that can be read", DxfOf(Replaced(other, " 21\n", " 31\n") + polyface), {both}, 1},
       {"more faces than claimed", DxfOf(Replaced(twoFaces, " 72\n     2", " 72\n1")), {both}}});
  // A negative corner number marks a hidden edge, so its sign is dropped, and the lowest int has
  // no positive counterpart. Fewer faces than claimed are refused although another whole mesh
  // follows, while more than claimed were accepted above.
  ExpectRefused(".dxf", {{"a corner beyond", with(" 74\n     4", " 74\n5")},
                         {"the lowest int", with(" 74\n     4", " 74\n-2147483648")},
                         {"a negative count", with(" 71\n     4", " 71\n-4")},
                         {"fewer vertices", with(" 71\n     4", " 71\n2000000000"), Status::NoValidData},
                         {"more vertices", with(" 71\n     4", " 71\n3"), Status::NoValidData},
                         {"fewer faces", Replaced(polyface, " 72\n     1", " 72\n2") + polyface, Status::NoValidData},
                         {"cut", polyface.substr(0, polyface.rfind(" 73\n")), Status::NoValidData}});
}

// Six points, so 5 is the last valid index. The first four are kA to kD.
const std::string kPoints = "coord Coordinate { point [ 0 0 0, 1 0 0, 1 1 .5, 0 1 0, 0 2 0, 1 2 0 ] }\n";

std::string Set(const std::string &fields, const std::string &kind = "Face") {
  return "Shape { geometry Indexed" + kind + "Set {\n" + fields + "} }\n";
}
std::string Indices(const std::string &list) { return "coordIndex [ " + list + " ]\n"; }

TEST(Vrml, ReadsWhatProgramsReallyWrite) {
  const Vec3 e{0, 2, 0}, f{1, 2, 0};
  const std::string first = Indices("0, 1, 2, -1"), one = Set(kPoints + first);
  const Vec3 dent{0.25, 0.25, 0};
  // The outline turns inwards at the dent, so a cut from kB to kD would run outside the face. Only
  // the cut from kA to the dent gives the two triangles expected here.
  const Polygons dented{{kA, kB, dent, kD}, {{1, 2, 3, 0}}};
  const Triangle below{kA, kB, dent}, beside{dent, kD, kA};
  // A strip is read as a row of quads, each pair of indices closing one with the pair before: 0 1
  // and 3 2 give the corners 0 1 2 3, then 3 2 and 4 5 give 3 2 5 4. An odd index at the end has
  // no partner and counts as left out.
  const Soup strip{kFirst, {kC, kD, kA}, {kD, kC, f}, {f, e, kD}};
  // A face of two corners is dropped silently. USE takes the points read before, though no text
  // here gives them the name A, but a set that breaks off before its points gives nothing. A list
  // of indices counts once its closing bracket is there, and also without a last -1.
  ExpectRead(
      ".wrl",
      {{"two faces", Set(kPoints + Indices("0, 1, 2, -1, 0, 1, -1, 0, 2, 3, -1")), {{kFirst, kSecond}}},
       {"four corners", Vrml1Of(kQuad), {{kFirst, {kC, kD, kA}}}},
       {"a dent", Vrml1Of(dented), {{beside, below}}},
       {"a strip", Set(kPoints + Indices("0 1 3 2 4 5 -1"), "TriangleStrip"), {strip}},
       {"an odd strip", Set(kPoints + Indices("0 1 3 2 4 -1"), "TriangleStrip"), {{strip[0], strip[1]}}, 1},
       {"shared points", one + Set("coord USE A " + Indices("0 2 3 -1")), {{kFirst}, {kSecond}}},
       {"indices before points", one + Vrml2Of(PolygonsOf({kSecond})), {{kFirst}, {kSecond}}},
       {"no commas", Replaced(one, ",", ""), {{kFirst}}},
       {"no blanks", "IndexedFaceSet{coord Coordinate{point[0,0,0,1,0,0,1,1,.5]}coordIndex[0,1,2,-1]}", {{kFirst}}},
       {"no last -1", Set(kPoints + Indices("0 1 2 -1 0 2 3")), {{kFirst, kSecond}}},
       {"comments", "# Coordinate\n" + Replaced(one, ",", ", # 7 ]\n"), {{kFirst}}},
       {"strings", "WorldInfo { info \"a \\\" {\n# Coordinate\" } " + one, {{kFirst}}},
       {"other lists",
        Set(kPoints + "texCoord TextureCoordinate { point [ 9 9 ] } texCoordIndex [ 7 ] " + first),
        {{kFirst}}},
       {"lines are no faces", Set(kPoints + Indices("0 2 3 0 -1"), "Line") + one, {{kFirst}}},
       {"no final braces", one.substr(0, one.rfind(']') + 1), {{kFirst}}},
       {"cut within indices", one + one.substr(0, one.rfind(']')), {{kFirst}}},
       {"cut before its points", one + "IndexedFaceSet { " + Indices("0 2 3 -1"), {{kFirst}}}});
  // Only -1 ends a face; any other negative index is refused. 4294967296 would become the valid
  // index 0 if it were cut to 32 bits.
  ExpectRefused(".wrl", {{"an index beyond", Set(kPoints + Indices("0 1 6 -1"))},
                         {"a negative index", Set(kPoints + Indices("0 1 2 3 -2 -1"))},
                         {"not decimal", Set(kPoints + Indices("1 2 0x3 -1"))},
                         {"beyond an int", Set(kPoints + Indices("1 2 4294967296 -1"))}});
}

TEST(Vrml, NotesTheTransformsThatItPassesOver) {
  // Noted only if it would change a place: moves by zero, turns by an angle of 0 and scales of 1
  // are not, nor is a transform of textures.
  const std::pair<std::string, bool> cases[] = {
      {"DEF A Transform { translation 0 0 5 }", true},
      {"Transform { children [ Group { } ] rotation 0 0 1 1.57 }", true},
      {"Transform { scale 1 1 25.4 }", true},
      {"Separator { Scale { scaleFactor 2 2 2 } }", true},
      {"MatrixTransform { matrix 1 0 0 0 0 1 0 0 0 0 1 0 7 0 0 1 }", true},
      {"MatrixTransform { matrix 1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1 }", false},
      {"Transform { translation 0 -0 0.0 rotation 1 0 0 0 scale 1 1 1 center 5 5 5 }", false},
      {"Transform { children Appearance { textureTransform TextureTransform { scale 2 2 rotation 1 } } }", false}};
  for (const auto &[nodes, noted] : cases) {
    Owned<Geom> geom;
    ASSERT_OK(Read(".wrl", nodes + Set(kPoints + Indices("0 1 2 -1")), geom));
    EXPECT_EQ(FactsOf(*geom).transformIgnored, noted) << nodes;
    // The points come back as written, whether or not a transform was noted.
    EXPECT_EQ(SoupOf(*geom), Soup{kFirst});
  }
}

TEST(Vrml, LargerFacesKeepTheirOutlineAndSide) {
  constexpr int kCorners = 14;
  Random random;
  Polygons prism;  // over a star, 3 high
  std::vector<int> bottom, top;
  for (int i = 0; i < kCorners; ++i) {
    // Radii of 9 and 4 take turns, so every second corner points inwards and the top and bottom
    // cannot be split as a plain fan.
    const Vec3 corner = Vec3{std::cos(i * kTwoPi / kCorners), std::sin(i * kTwoPi / kCorners), 0} * (i % 2 ? 4 : 9);
    // Even numbers are the bottom points, odd ones the top points above them. The remainder joins
    // the last side to the first.
    const int here = 2 * i, next = 2 * ((i + 1) % kCorners);
    prism.points.insert(prism.points.end(), {corner, corner + 3 * kAxisZ});
    prism.faces.push_back({here, next, next + 1, here + 1});
    // Built backwards, so that the bottom faces down while the top faces up.
    bottom.insert(bottom.begin(), here);
    top.push_back(here + 1);
  }
  // A corner given twice must not change the result.
  top.push_back(top.back());
  prism.faces.insert(prism.faces.end(), {bottom, top});
  const CoordFrame frame = random.Frame(50);
  for (Vec3 &point : prism.points) point = ToWorld(frame, point);

  Owned<Geom> geom;
  ASSERT_OK(Read(".wrl", Vrml2Of(prism), geom));
  const MeshFacts facts = FactsOf(*geom);
  // The star consists of 14 triangles around its centre, each with sides 4 and 9 and the angle
  // between them.
  const double base = kCorners * 4 * 9 * std::sin(kTwoPi / kCorners) / 2;
  EXPECT_NEAR(facts.volume, 3 * base, 1e-9);
  EXPECT_NEAR(facts.area, 2 * base + kCorners * 3 * Distance(prism.points[0], prism.points[2]), 1e-9);
  // The sides give 2 * 14 triangles, the top and bottom 14 - 2 each: 28 + 24 = 52.
  EXPECT_EQ(std::tuple(facts.triangles, facts.boundaryEdges, facts.flippedEdges), std::tuple(4 * kCorners - 4, 0, 0));
}

TEST(Vrml, ThousandsOfSetsTakeOnlyTheirOwnOfTheSharedPoints) {
  const Polygons body = PolygonsOf(SphereSoup(50, 3000));
  // The points stand once in front, without faces; the sets that follow have only indices.
  std::string text = Vrml1Of({body.points, {}});
  for (const auto &f : body.faces) text += Set(Indices(text_Format("%d %d %d -1", f[0], f[1], f[2])));
  Owned<Geom> geom;
  ASSERT_OK(Read(".wrl", text, geom));
  EXPECT_EQ(SoupOf(*geom), SphereSoup(50, 3000));
  // If each set copied all the points, the size would grow with the square of the part's.
  for (const Owned<Mesh> &mesh : geom->meshes) ASSERT_EQ(mesh->vertices.size(), 3);
}

}  // namespace
