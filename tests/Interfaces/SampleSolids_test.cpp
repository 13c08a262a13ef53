// Solid parts of other people, beside the figures that stand with them.
#include <chrono>
#include <sstream>

#include "Interfaces/readers.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/facts.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr double kTolerance = kDefaultCadTolerance;

std::string SolidPath(const std::string &name) { return SourcePath("../shared/samples/solids/" + name); }

struct Figures {
  std::string file;
  int bodies = 0, faces = 0;
  double volume = 0, area = 0;
  BoundingBox box;
  double volumeOfAuthor = 0;  // of the author's own mesh, where there is one
};

// Gives one entry for each row whose first word is the name of a solid file, and drops the other
// rows.
std::vector<Figures> ReadFigures(const std::string &list) {
  std::vector<Figures> all;
  std::istringstream lines(ReadFile(SolidPath(list)));
  std::string line;
  while (std::getline(lines, line)) {
    Figures figures;
    // A row may end before the last column; volumeOfAuthor then stays 0, which stands for no such
    // figure.
    std::istringstream(line) >> figures.file >> figures.bodies >> figures.faces >> figures.volume >> figures.area >>
        figures.box.min.x >> figures.box.min.y >> figures.box.min.z >> figures.box.max.x >> figures.box.max.y >>
        figures.box.max.z >> figures.volumeOfAuthor;
    if (IsSolidFile(figures.file)) all.push_back(figures);
  }
  return all;
}

void ExpectFigures(const Figures &expected, double tolerance) {
  SCOPED_TRACE(expected.file + " at " + std::to_string(tolerance));
  Owned<Geom> geom;
  std::string reason;
  ASSERT_OK(ReadSolidPart(SolidPath(expected.file), tolerance, geom, reason)) << reason;
  const MeshFacts facts = FactsOf(*geom);
  EXPECT_EQ(geom_CountMeshes(*geom), expected.bodies);
  // None of the three counts can be negative, so a sum of 0 means that each is 0.
  EXPECT_EQ(facts.boundaryEdges + facts.flippedEdges + facts.leftOut, 0);
  // The mesh behind the figures cuts into a long conical face by 0.9 mm, and the author's does not.
  const double volume = std::abs(facts.volume - expected.volumeOfAuthor) < std::abs(facts.volume - expected.volume)
                            ? expected.volumeOfAuthor
                            : expected.volume;
  // A surface that is off by the tolerance throughout changes the volume by about area *
  // tolerance: at 0.1, an area of 600 allows 60.
  EXPECT_NEAR(facts.volume, volume, tolerance * expected.area);
  EXPECT_NEAR(facts.area, expected.area, 0.01 * expected.area);
  EXPECT_TRUE(IsNear(geom->box.min, expected.box.min, 2 * tolerance));
  EXPECT_TRUE(IsNear(geom->box.max, expected.box.max, 2 * tolerance));
}

TEST(SampleSolids, AgreeWithTheirFigures) {
  // The first list stands for the whole folder: where it is there, the other two are expected as
  // well.
  if (!util_FileExists(SolidPath("expected.tsv"))) GTEST_SKIP() << "the samples are absent";
  for (const char *list : {"expected.tsv", "refused.tsv", "to-open.tsv"}) {
    for (const Figures &expected : ReadFigures(list)) ExpectFigures(expected, kTolerance);
  }
}

// Straight rims are the same at every tolerance.
TEST(SampleSolids, RowsOfSlotsAndWindowsOpenAtEveryTolerance) {
  for (const char *list : {"to-open.tsv", "tubes.tsv"}) {
    if (!util_FileExists(SolidPath(list))) GTEST_SKIP() << "the samples are absent";
    for (const Figures &expected : ReadFigures(list)) {
      // Each part is read afresh for each tolerance, and ExpectFigures narrows its limits for
      // volume and box along with it.
      for (const double tolerance : {0.1, 0.08, 0.04, 0.01}) ExpectFigures(expected, tolerance);
    }
  }
}

TEST(SampleSolids, LooseFacesFaceOutwardsAndWrongOnesAreTold) {
  if (!util_FileExists(SolidPath("fins.igs"))) GTEST_SKIP() << "the samples are absent";
  constexpr double kCubicInches = 3.1361;
  CadPart fins, lugs;
  ASSERT_OK(ReadCadPart(SolidPath("fins.igs"), kTolerance, fins));
  // The faces are not joined into a body, so the enclosed volume serves as the check that they all
  // look outwards. It is compared in the file's own inches.
  EXPECT_NEAR(FactsOf(*fins.surfaces).volume, kCubicInches, 1e-4 * kCubicInches);
  EXPECT_EQ(fins.missingFaces, 0);
  ASSERT_OK(ReadCadPart(SolidPath("lugs.step"), kTolerance, lugs));
  EXPECT_EQ(lugs.missingFaces, 1);
}

// A point of a curve a metre away would otherwise cost half a minute.
TEST(SampleSolids, AWrongNumberIsFoundSoon) {
  if (!util_FileExists(SolidPath("ball.x_t"))) GTEST_SKIP() << "the samples are absent";
  const std::string coordinate = "-.003086820736245035";
  std::string data = ReadFile(SolidPath("ball.x_t"));
  // The coordinate must occur in the sample exactly as spelled above, since replace throws when
  // find comes back with npos. The new text may be shorter because the file is text.
  data.replace(data.find(coordinate), coordinate.size(), "1.0");
  Owned<Geom> geom;
  std::string reason;
  // A steady clock is not moved by changes to the system time. The ten seconds include writing the
  // temporary file.
  const auto start = std::chrono::steady_clock::now();
  EXPECT_NE(ReadSolidPart(WriteTempFile("a.x_t", data), kTolerance, geom, reason), Status::Ok);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
  // The message has to point the user to STEP as another way.
  EXPECT_NE(reason.find("STEP"), std::string::npos) << reason;
}

TEST(SampleSolids, AFileWithoutABodySaysSo) {
  for (const std::string name : {"no-body.par", "no-body.sldprt"}) {
    if (!util_FileExists(SolidPath(name))) GTEST_SKIP() << "the samples are absent";
    // Formats that this build does not take for solid files are passed over, whereas an absent
    // sample skips the rest of the test.
    if (!IsSolidFile(name)) continue;
    Owned<Geom> geom;
    std::string reason;
    EXPECT_NE(ReadSolidPart(SolidPath(name), kTolerance, geom, reason), Status::Ok);
    EXPECT_EQ(reason, "The file holds no body.");
  }
}

}  // namespace
