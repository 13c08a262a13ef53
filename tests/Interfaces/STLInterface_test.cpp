/*
 * Checks the STL reader on bytes made up in memory, in both the text and the binary form. Read
 * puts the bytes into a temporary file and passes it to STLInterface_Read; the resulting Geom is
 * then compared triangle by triangle or through its MeshFacts. Two of those facts recur: leftOut
 * counts triangles that were dropped, and cutShort tells that the file seems to have lost some of
 * its content.
 */
#include "Interfaces/STLInterface.h"

#include <algorithm>

#include "Interfaces/writers.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/meshstl.h"
#include "cfiles/mesh/shapes.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

const Soup kBox = BoxSoup({{-1.5, 0, 0}, {2, 3, 4.25}});
// They share the edge from (0, 0, 0) to (0, 1, 0), and are also the fan into which a facet with
// the four corners below is split.
const Triangle kFirst{Vec3{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, kSecond{Vec3{0, 0, 0}, {0, 1, 0}, {-1, 1, 0}};

std::string Facet(const std::string &corners) {
  return "facet normal 0 0 1\nouter loop\n" + corners + "endloop\nendfacet\n";
}
const std::string kCorners = "vertex 0 0 0\nvertex 1 0 0\nvertex 0 1 0\n", kFacet = Facet(kCorners);

Status Read(const std::string &bytes, Owned<Geom> &geom) {
  return STLInterface_Read(WriteTempFile("part.stl", bytes), geom);
}

TEST(Stl, ReadsWhatProgramsReallyWrite) {
  struct Case {
    const char *what;
    std::string bytes;
    Soup triangles;
    int leftOut = 0;
  };
  const std::string text = AsciiStlOf(kBox);
  const auto withCorner = [](const std::string &x) {
    return Facet("vertex 5 5 5\nvertex 6 5 5\nvertex " + x + " 7 5\n");
  };
  // A bad corner drops its whole facet and counts in leftOut, be it nan, 1e999, a number readable
  // only in part or one cut off by the end of the file, while 1e-999 becomes 0. The binary count
  // sits at byte 80: lowered from 3 to 1, it keeps one triangle and leaves out two. Trailing zeros
  // and stray bytes count for nothing.
  const Case cases[] = {
      {"binary", BinaryStlOf(kBox), kBox},
      {"binary that begins like text", BinaryStlOf(kBox).replace(0, 14, "solid a\nfacet "), kBox},
      {"binary with bytes behind", BinaryStlOf(kBox) + "end", kBox},
      {"binary with too low a count", BinaryStlOf({kFirst, kSecond, kBox[0]}).replace(80, 1, "\1"), {kFirst}, 2},
      {"binary filled up with zeros", BinaryStlOf(kBox) + std::string(512, '\0'), kBox},
      {"binary that is not finite", BinaryStlOf({{Vec3{INFINITY, 0, 0}}, kFirst, {Vec3{0, NAN, 0}}}), {kFirst}, 2},
      {"text", text, kBox},
      {"CR LF", Replaced(text, "\n", "\r\n"), kBox},
      {"CR alone", Replaced(text, "\n", "\r"), kBox},
      {"tabs", Replaced(text, " ", "\t"), kBox},
      {"no final lines", text.substr(0, text.rfind(" endloop")), kBox},
      {"one triangle", "solid\n" + kFacet + "endsolid", {kFirst}},
      {"an odd name", "solid vertex \xE4" + std::string(300, 'x') + "\n" + kFacet + "endsolid vertex\n", {kFirst}},
      {"exponents", Facet("VERTEX -0.0E+000 1e-999 .0\nVERTEX +10e-1 0. 0\nVERTEX 0 0.1E1 0\n"), {kFirst}},
      {"no normal", "facet normal\n" + kCorners, {kFirst}},
      {"four corners", Facet(kCorners + "vertex -1 1 0\n"), {kFirst, kSecond}},
      {"two corners", Facet("vertex 5 5 5\nvertex 6 5 5\n") + kFacet, {kFirst}, 1},
      {"not finite",
       withCorner("nan") + withCorner("-INF") + withCorner("1e999") + withCorner("-1.#IND") + kFacet,
       {kFirst},
       4},
      {"read only in part", withCorner("1,5") + withCorner("1.5D+02") + kFacet, {kFirst}, 2},
      {"cut within a number", kFacet + "facet\nvertex 5 5 5\nvertex 6 5 5\nvertex 5 6 5.0", {kFirst}, 1},
  };
  for (const Case &c : cases) {
    SCOPED_TRACE(c.what);
    Owned<Geom> geom;
    ASSERT_OK(Read(c.bytes, geom));
    EXPECT_EQ(SoupOf(*geom), c.triangles);
    EXPECT_EQ(FactsOf(*geom).leftOut, c.leftOut);
  }
}

TEST(Stl, TellsOfWhatABinaryFileLacks) {
  // Past the 80 bytes of header and the 4 of the count lies the bare 50-byte record. Behind a file
  // that states one triangle it calls for a warning, but 512 zeros do not, though ten records
  // would fit in them.
  const std::string last = BinaryStlOf({kSecond}).substr(84), zeros(512, '\0');
  for (const auto &[behind, isWarned] : {std::pair(last, true), {"end", false}, {zeros, false}}) {
    Owned<Geom> geom;
    ASSERT_OK(Read(BinaryStlOf({kFirst}) + behind, geom));
    EXPECT_EQ(FactsOf(*geom).cutShort, isWarned) << behind.size();
  }
  Owned<Geom> geom;
  ASSERT_OK(Read(BinaryStlOf({{Vec3{0, NAN, 0}}, kFirst}), geom));
  EXPECT_TRUE(FactsOf(*geom).cutShort);
}

TEST(Stl, TellsOfZerosThatAFailedCopyLeftWithin) {
  const Soup sphere = SphereSoup(50, 300);
  const std::string text = AsciiStlOf(sphere);
  for (const std::string &whole : {BinaryStlOf(sphere), text, text + std::string(512, '\0')}) {
    std::string damaged = whole;
    // In the binary file this wipes out records 162 to 172 in whole or part, since (8192 - 84) /
    // 50 is 162. The file must reach beyond byte 8704, or the zeros would lie at its end, where
    // they are accepted.
    damaged.replace(8192, 512, 512, '\0');
    for (const std::string &bytes : {whole, damaged}) {
      Owned<Geom> geom;
      ASSERT_OK(Read(bytes, geom));
      EXPECT_EQ(FactsOf(*geom).cutShort, bytes == damaged) << bytes.size();
    }
  }
}

TEST(Stl, RefusesWhatHoldsNoPart) {
  const std::string binary = BinaryStlOf(kBox);
  // A binary file must hold all the triangles it states, so one lost byte or a count of 2147483647
  // is refused. Keywords may be in small letters or capitals, as the cases above show, but not
  // mixed.
  const std::pair<std::string, Status> cases[] = {
      {"", Status::BadArgument},
      {BinaryStlOf({}), Status::BadArgument},
      {BinaryStlOf({Triangle{}}), Status::BadArgument},
      {binary.substr(0, binary.size() - 1), Status::BadArgument},
      {std::string(binary).replace(80, 4, "\xFF\xFF\xFF\x7F"), Status::BadArgument},
      {Replaced(AsciiStlOf(kBox), "vertex", "Vertex"), Status::BadArgument},
      {std::string(300, 'x'), Status::BadFileFormat},
  };
  Owned<Geom> geom;
  for (const auto &[bytes, status] : cases) EXPECT_EQ(Read(bytes, geom), status) << bytes.size();
  EXPECT_EQ(STLInterface_Read(TempPath("missing.stl"), geom), Status::CannotOpenFile);
  // One geom serves all the calls, so none of the failures may have put anything into it.
  EXPECT_EQ(geom, nullptr);
}

TEST(Stl, ThousandsOfSolidsMakeOneClosedMesh) {
  std::string text;
  for (const Triangle &triangle : SphereSoup(50, 3000)) text += AsciiStlOf({triangle});
  Owned<Geom> geom;
  ASSERT_OK(Read(text, geom));
  const MeshFacts facts = FactsOf(*geom);
  // Each triangle is a solid of its own in the text; no edge is left open only if equal corners
  // are joined across solids.
  EXPECT_EQ(std::tuple(geom_CountMeshes(*geom), facts.boundaryEdges), std::tuple(1, 0));
  EXPECT_NEAR(facts.volume / (4 * kPi / 3 * 50 * 50 * 50), 1, 0.01);
}

TEST(Stl, BodiesThatTouchAlongEdgesKeepTheirVolumeWhenGivenTwice) {
  Soup cubes;  // the 32 black ones of a chequered block
  for (int i = 0; i < 64; ++i) {
    // Counts through a 4 by 4 by 4 block: i = 6 gives (2, 1, 0), whose odd sum of 3 keeps the
    // cube.
    const int x = i % 4, y = i / 4 % 4, z = i / 16;
    const Vec3 low{1.0 * x, 1.0 * y, 1.0 * z};
    if ((x + y + z) % 2) cubes = cubes + BoxSoup({low, low + Vec3{1, 1, 1}});
  }
  Random random;
  Soup twice = cubes + cubes;
  for (int i = 0; i < std::ssize(twice); ++i) {
    // Turning the corners round keeps the way a triangle faces, so a copy must be known by its
    // corners in cyclic order, wherever the shuffle puts it.
    std::ranges::rotate(twice[i], twice[i].begin() + random.Int(0, 2));
    std::swap(twice[i], twice[random.Int(0, i)]);
  }
  Owned<Geom> geom;
  ASSERT_OK(Read(BinaryStlOf(twice), geom));
  const MeshFacts facts = FactsOf(*geom);
  // 32 cubes of 12 triangles remain and as many copies go. Where two cubes touch along an edge,
  // four faces meet, and these must be paired without leaving an open or flipped edge.
  EXPECT_EQ(std::tuple(facts.triangles, facts.leftOut, facts.boundaryEdges, facts.flippedEdges),
            std::tuple(32 * 12, 32 * 12, 0, 0));
  EXPECT_NEAR(facts.volume, 32, 1e-9);
}

TEST(Stl, ComesBackAsItWasWritten) {
  // Held until the end of the test, so that writing and reading both happen under it; a number
  // written with a comma would not read back.
  const CommaLocale comma;
  const Owned<Geom> written = GeomOf(kBox);
  geom_AddMesh(mesh_Create("empty", 1), *written);
  geom_AddMesh(MeshOf({kFirst}), *written);
  for (const GeomSource source : {GeomSource::AsciiStl, GeomSource::BinaryStl}) {
    const auto write = source == GeomSource::AsciiStl ? geom_WriteStlAscii : geom_WriteStlBinary;
    Owned<Geom> geom;
    ASSERT_OK(write(TempPath("box.stl"), *written));
    ASSERT_OK(STLInterface_Read(TempPath("box.stl"), geom));
    EXPECT_EQ(SoupOf(*geom), kBox + Soup{kFirst});
    EXPECT_EQ(std::tuple(geom->name, geom->source, geom->metric), std::tuple("box.stl", source, false));
    const std::string bytes = ReadFile(TempPath("box.stl"));
    // Text can spare its last byte, but a binary file loses part of a record.
    EXPECT_EQ(Read(bytes.substr(0, bytes.size() - 1), geom) == Status::Ok, source == GeomSource::AsciiStl);
  }
}

TEST(Stl, SurvivesDamage) {
  for (const std::string &good : {BinaryStlOf(kBox), AsciiStlOf(kBox)}) {
    ExpectSurvivesDamage(good, "part.stl", [](const std::string &path) {
      Owned<Geom> geom;
      QX_TRY(STLInterface_Read(path, geom));
      // A damaged file may be refused, but one that is accepted must yield a sound mesh.
      EXPECT_EQ(FaultOf(*geom->meshes.front()), "");
      return Status::Ok;
    });
  }
}

}  // namespace
