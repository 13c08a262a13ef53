/*
 * Runs the mesh verb on small solids whose measures are easy to work out, and compares the printed
 * facts and written files with them. Most inputs are boxes built in memory and saved as temporary
 * files, some of them damaged on purpose. The tests cover reading by extension, warnings, single
 * verbs, chains of verbs, pictures, regions and failures.
 */
#include <gmock/gmock.h>
#include <zlib.h>

#include <algorithm>

#include "Interfaces/writers.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// Sides of 2, 3 and 4 give an area of 2 * (6 + 8 + 12) = 52 and a volume of 24.
const Soup kBox = BoxSoup({{0, 0, 0}, {2, 3, 4}});

TEST(LabMesh, ConvertsAndTellsWhatAPartIsMadeOf) {
  // A second copy of one triangle has to be left out while reading, which keeps the count at 12.
  Soup soup = kBox + Soup{kBox[5]};
  // Swapping two corners turns a triangle over, so its 3 edges disagree with their neighbours.
  // Seen from the middle of the box each of the 12 triangles stands for 2 of the volume, so this
  // one takes away 4 and leaves 20.
  std::swap(soup[0][0], soup[0][1]);
  const std::string in = WriteTempFile("in.STL", BinaryStlOf(soup));
  // The option stands between a verb and the output, to show that its place doesn't matter.
  EXPECT_EQ(RunLab("mesh", {in, "info", "--ascii", TempPath("out.stl")}).out,
            "triangles 12\nvertices 8\nedges 18\nboundary edges 0\n"
            "box 0.000000 0.000000 0.000000 2.000000 3.000000 4.000000\n"
            "area 52.000000\nvolume 20.000000\nunit none\n"
            "triangles left out while reading 1\nedges with flipped neighbours 3\n");
  EXPECT_THAT(ReadFile(TempPath("out.stl")), testing::StartsWith("SOLID"));
}

TEST(LabMesh, KnowsAFormatByItsExtension) {
  // The mixed case of the extension is deliberate: it must not matter.
  EXPECT_THAT(RunLab("mesh", {WriteTempFile("in.Fx", FXOf({PolygonsOf(kBox)})), "info"}).out,
              testing::HasSubstr("volume 24.000000\nunit mm\n"));
  EXPECT_THAT(RunLab("mesh", {WriteTempFile("in.wrl", Vrml1Of(PolygonsOf(kBox))), "info"}).out,
              testing::HasSubstr("volume 24.000000\nunit none\n"));
}

TEST(LabMesh, TellsOfAFileWithoutItsEnd) {
  const std::string in = WriteTempFile("in.stl", AsciiStlOf(kBox).substr(0, 900));
  EXPECT_THAT(RunLab("mesh", {in, "info"}).out, testing::EndsWith("file cut short perhaps\n"));
}

TEST(LabMesh, WarnsOfATransformThatItPassedOver) {
  // Wraps the box in a scaling that the reader passes over. Info tells of it in its output, while
  // a conversion warns on stderr.
  const std::string in =
      WriteTempFile("in.wrl", "Transform { scale 2 2 2 children \n" + Vrml2Of(PolygonsOf(kBox)) + "}");
  EXPECT_THAT(RunLab("mesh", {in, "info"}).out, testing::EndsWith("transforms passed over\n"));
  EXPECT_THAT(RunLab("mesh", {in, TempPath("out.stl")}).err, testing::HasSubstr("transforms that were passed over"));
}

TEST(LabMesh, MovesTheFacetsToTheTip) {
  const std::string in = WriteTempFile("in.stl", BinaryStlOf(kBox));
  // On the sides the tip lies 5 out from the facet and 5 below the contact, so x runs from -5 to 7
  // and z starts at -5. On top the tip is the contact, which leaves 4.
  EXPECT_THAT(RunLab("mesh", {in, "offset", "ball:10", "info"}).out,
              testing::HasSubstr("box -5.000000 -5.000000 -5.000000 7.000000 8.000000 4.000000\n"));
}

TEST(LabMesh, DrawsThePartInTheMiddleOfAPng) {
  ASSERT_EQ(RunLab("mesh", {WriteTempFile("in.stl", BinaryStlOf(kBox)), TempPath("out.png")}).exitCode, 0);
  const std::string png = ReadFile(TempPath("out.png"));
  // In a PNG each line starts with a byte for its filter, followed here by 1000 pixels of 3 bytes.
  constexpr int kLineBytes = 1 + 3 * 1000;
  std::vector<Bytef> lines(800 * kLineBytes);
  uLongf size = lines.size();
  // The compressed data starts right after the chunk's four-letter name. What follows the zlib
  // stream does no harm, as the stream marks its own end.
  const std::size_t data = png.find("IDAT") + 4;
  ASSERT_EQ(uncompress(lines.data(), &size, reinterpret_cast<const Bytef *>(&png[data]), png.size() - data), Z_OK);
  EXPECT_EQ(size, lines.size());
  // Row 400 and pixel 500, one byte further for the filter.
  const Bytef *middle = &lines[400 * kLineBytes + 1 + 3 * 500];
  EXPECT_LT(middle[0], middle[2]);  // blue: a front
  // The red of the first pixel: the corner is background and stays white.
  EXPECT_EQ(lines[1], 255);
  EXPECT_THAT(png, testing::EndsWith("IEND\xAE\x42\x60\x82"));
}

TEST(LabMesh, PutsAStockRoundThePartAndKeepsItInAnArchive) {
  const std::string ball = WriteTempFile("in.stl", BinaryStlOf(SphereSoup(5, 200))), out = TempPath("out.qxp");
  // The box is put round the cylinder, not the ball, and replaces it: 12 triangles are left. The
  // cylinder's facets may make it a little wider than 5, hence the loose digits in x and y.
  ASSERT_EQ(RunLab("mesh", {ball, "stock", "cylinder", "stock", "box", out}).exitCode, 0);
  const std::string info = RunLab("mesh", {out, "info"}).out;
  EXPECT_THAT(info, testing::StartsWith("triangles 12\nvertices 8\n"));
  EXPECT_THAT(info, testing::ContainsRegex("box -5.0[0-9]* -5.0[0-9]* -5.000000 5.0[0-9]* 5.0[0-9]* 5.000000\n"));
}

TEST(LabMesh, WritesFlatsAndEdgesAsRegions) {
  const std::string in = WriteTempFile("in.stl", BinaryStlOf(kBox)), out = TempPath("out.mrg");
  // The flats are the top and the bottom, each with an outline of 2 * (2 + 3) = 10. The edges are
  // four of each side: 4 * (2 + 3 + 4) = 36.
  for (const auto &[verb, length] : {std::pair("flats", 20), std::pair("edges", 36)}) {
    ASSERT_EQ(RunLab("mesh", {in, verb, out}).exitCode, 0);
    TraceList curves;
    int duplicates = 0;
    ASSERT_OK(trace_ReadRegionFile(out, curves, duplicates));
    double total = 0;
    for (const TraceListNode &node : curves) total += trace_GetLength(*node.trace);
    EXPECT_EQ(total, length);
  }
}

TEST(LabMesh, BadInputGivesOneLineAndExitCode1) {
  const std::string in = WriteTempFile("in.stl", BinaryStlOf(kBox));
  // The two commands with out.mrg and flats check both directions of the rule that curves and
  // *.mrg go together. The cut file should have 84 + 12 * 50 = 684 bytes, of which 500 are kept.
  const std::vector<std::string> commands[] = {{},
                                               {in},
                                               {in, "dance"},
                                               {in, "stock", "cone", "info"},
                                               {in, TempPath("out.mrg")},
                                               {in, "flats", TempPath("out.stl")},
                                               {in, "offset", "spoon:3", TempPath("out.stl")},
                                               {in, TempPath("no/folder.png")},
                                               {"part.doc", "info"},
                                               {WriteTempFile("cut.stl", BinaryStlOf(kBox).substr(0, 500)), "info"}};
  for (const auto &command : commands) {
    const Outcome outcome = RunLab("mesh", command);
    EXPECT_EQ(outcome.exitCode, 1);
    EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 1) << outcome.err;
  }
}

}  // namespace
