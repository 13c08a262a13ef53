/*
 * Tests a partner's batch job from the bottom up: the parameter text, the binary file of
 * boundaries, then whole jobs. The fixture writes the files that the job text names, and Run
 * stores the text beside them and runs it. Most job tests append sections to one good text. This
 * works because a section may be opened again and the last value of a key wins, which the first
 * test establishes.
 */
#include "KVBBatchJob/KVBBatchJob.h"

#include <gmock/gmock.h>

#include "KVBBatchJob/aims_fsls_io.h"
#include "KVBBatchJob/paramfile.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

TEST(ParamFile, ReadsSectionsAndKeys) {
  // Holds a key ahead of any section, a padded section name with text behind it, a comment, a key
  // without a value, an unclosed bracket, and a section that is opened twice.
  InputFile file(
      "Early := 1\n[ Stock ] x\r\n A B :=  1:=2 c \r\n;C := 1\nEmpty :=\n[stock]\nN := 12abc\n[Open\nM := "
      "x\n[Stock]\nN := 1\nN := 2.5");
  ParamStore store;
  ASSERT_OK(paramstore_Restore(file, store));
  // The value is split off at the first := and may hold another. Both Stock blocks fill one
  // section, where the later N replaces the earlier, while stock in small letters is a section of
  // its own.
  EXPECT_THAT(store["Stock"].values, testing::ElementsAre(testing::Pair("A B", "1:=2 c"), testing::Pair("N", "2.5")));
  // Digits at the start are enough for a whole number; the letters behind them are ignored.
  EXPECT_EQ(store["stock"].GetInt("N"), 12);
  EXPECT_EQ(store["stock"].GetInt("M"), std::nullopt);
  // N is in both sections, and a search without a section finds the one in Stock.
  EXPECT_EQ(store.FindText("N"), "2.5");
  EXPECT_EQ(store.FindText("Early"), std::nullopt);
  EXPECT_THAT(store.passedOver, testing::ElementsAre("Early := 1", "Empty :="));
  // Backslashes become slashes, the single-byte letters become UTF-8, and the path is taken from
  // the job file's folder. The literal is split since the e would otherwise count as a hex digit
  // of the escape before it.
  EXPECT_EQ(paramfile_ResolvePath("/jobs/a.txt",
                                  "parts\\Gr\xF6\xDF"
                                  "e.stl"),
            "/jobs/parts/Größe.stl");
  EXPECT_EQ(paramfile_ResolvePath("jobs/a.txt", "/Größe.stl"), "/Größe.stl");
}

// One record of the boundary file. PathFileOf writes the type as an integer and the numbers as
// doubles.
struct PathRecord {
  int type;
  std::vector<double> numbers;
};

std::string PathFileOf(const std::vector<PathRecord> &records, bool swapped = false) {
  std::string bytes;
  // Reverses the bytes of one value at a time, so integers and doubles both come out in the other
  // byte order while their sequence stays.
  const auto put = [&](auto value) {
    std::string one(reinterpret_cast<const char *>(&value), sizeof value);
    bytes += swapped ? std::string(one.rbegin(), one.rend()) : one;
  };
  for (const int word : {1, 2, 0, 16, -1, 16, -1}) put(word);
  // The type stands on both sides of the numbers, each time behind a zero. A record with six
  // doubles thus takes 16 + 48 = 64 bytes.
  for (const auto &[type, numbers] : records) {
    for (const int word : {0, type}) put(word);
    for (const double number : numbers) put(number);
    for (const int word : {0, type}) put(word);
  }
  for (const int word : {16, -2, 16, -2}) put(word);
  return bytes;
}

// Three quarters of a disc of radius 10, a circle of radius 2 that runs clockwise, and one that is never ended.
const std::vector<PathRecord> kBoundaries = {{0},
                                             {2, {0, -10, 1, 0, 0, 1}},
                                             {2, {0, 0, 1, 10, 0, 1}},
                                             {3, {10, 0, 1, 0, -10, 1, 0, 0, 1, 0, 0, 1}},
                                             {4, {1, 2, 3}},
                                             {0},
                                             {3, {7, 5, 1, 7, 5, 1, 5, 5, 1, 0, 0, -3}},
                                             {1},
                                             {0},
                                             {2, {0, 0, 0, 1, 1, 1}}};

TEST(PathFile, GivesBoundariesInEitherByteOrder) {
  for (const bool swapped : {false, true}) {
    InputFile file(PathFileOf(kBoundaries, swapped));
    TraceList read;
    ASSERT_OK(aims_fsls_io_ReadBoundaries(file, 0.001, read));
    // The last figure is never ended, so it is left out without failing the read.
    ASSERT_EQ(bslist_Count(read), 2);
    EXPECT_TRUE(trace_IsClosed(*read.head->trace) && trace_IsClosed(*read.head->next->trace));
    // Three quarters of a disc of radius 10 is 0.75 * 100 * pi. The sign carries the direction:
    // the clockwise circle of radius 2 below has -4 * pi.
    EXPECT_NEAR(SignedArea(*read.head->trace), 75 * kPi, 0.05);
    EXPECT_NEAR(SignedArea(*read.head->next->trace), -4 * kPi, 0.02);
  }
  ExpectSurvivesDamage(PathFileOf(kBoundaries), [](InputFile &file) {
    TraceList read;
    return aims_fsls_io_ReadBoundaries(file, 0.01, read);
  });
}

// A job that runs as it stands. It has both a roughing and a pencil section, and the first is
// taken as long as it is usable.
const std::string kJob =
    "[InputOutputFile]\nPartFileName := part.stl\n"
    "[Tools]\nToolType := 3\nToolDiameter := 8\nCornerRadius := 1\n"
    "[FacetTolerance]\nStockFacetingTolerance := 0.1\n"
    "[Stock]\nStockGeometry := Box\nBoxBasicPointXc := 5\nBoxBasicPointYc := 0\nBoxBasicPointZc := 0\n"
    "BoxLength := -10\nBoxWidth := 20\nBoxHeight := 30\n"
    "[HrizontalRoughing]\nIntol := 0.01\nOuttol := 0.03\nCutType := Linear\nLinearAngleOfCuts := 30\nCutDirection := "
    "Mix\n"
    "CutLevelsType := ZDepthTable\nZDepthTableFileName := depths.txt\nEngageRetractInMaterialType := RampHelix\n"
    "RampPathAngle := 3\nRampPathRadius := 2\nRampPathDistance := 9\n"
    "[PencilParameter]\nIntol := 0.02\nValleyAngle := 20\nSslantJudgmentAngle := 45\nSteepIntact := 4\n"
    "[Regions]\nRegionsFileName := .\\regions.bin\n"
    "[ClearancePlane]\nClearancePlaneType := StockMaxZDist\nZDist := 7\n";

class PartnerJob : public testing::Test {
 protected:
  PartnerJob() {
    WriteTempFile("part.stl", BinaryStlOf(BoxSoup({{}, {4, 5, 6}})));
    WriteTempFile("depths.txt", "Number of levels 2\n12.5\n3\n");
    // Announces two billion levels and holds one, so the count cannot be relied on to size memory.
    WriteTempFile("short.txt", "Number of levels 2000000000\n12.5\n");
    WriteTempFile("regions.bin", PathFileOf(kBoundaries));
    // A start and one straight line, with nothing that closes the figure.
    WriteTempFile("open.bin", PathFileOf({kBoundaries[0], kBoundaries[1]}));
  }
  // Runs into the same job object again and again, so the tests with several cases also see
  // whether results of an earlier run linger.
  Status Run(const std::string &text) { return KVBBatchJob_Run(WriteTempFile("job.prj", text), job); }

  KVBBatchJob job;
};

TEST_F(PartnerJob, MakesARoughing) {
  ASSERT_OK(Run(kJob));
  const MopRecord &op = *job.operation;
  const auto &[entryExit, cut] = *op.strategy;
  EXPECT_EQ(std::pair(op.type, op.name), std::pair(MopType::HorizontalRoughing, std::string("ROUGH")));
  // A negative length runs backwards from the base point: x goes from 5 to 5 - 10 = -5, and the
  // box still has its smaller corner first.
  EXPECT_EQ(job.stock->box, (BoundingBox{{-5, 0, 0}, {5, 20, 30}}));
  EXPECT_EQ(op.tool->mill->shape, MillToolShape::CornerRadius);
  EXPECT_EQ(op.regions->traces, mop_RegionsOf(job.regions));
  EXPECT_THAT(std::span(*op.cutLevels), testing::ElementsAre(12.5, 3));
  EXPECT_EQ(std::tuple(cut.outtol, cut.cutAngle, cut.cutDirection), std::tuple(0.03, 30.0, CutDirection::Mixed));
  // The ramp distance of 9 in the text is not taken over: a helix has its radius, and the distance
  // stays 0.
  EXPECT_EQ(std::tuple(entryExit.rampAngleDeg, entryExit.helixRadius, entryExit.rampDistance),
            std::tuple(3.0, 2.0, 0.0));
  EXPECT_EQ(op.clearance->stockOffset, 7);
}

TEST_F(PartnerJob, MakesAPencilTracing) {
  // The unreadable Intol makes the roughing section unusable, which lets the pencil section have
  // its turn.
  ASSERT_OK(Run(kJob + "[HrizontalRoughing]\nIntol := none\n[Tools]\nToolType := 1\n"));
  const MopCutParams &cut = job.operation->strategy->cut;
  EXPECT_EQ(job.operation->type, MopType::PencilTracing);
  EXPECT_EQ(job.tool->mill->shape, MillToolShape::Ball);
  EXPECT_EQ(job.tool->mill->toolNumber, 1);
  // The text still describes a box, but a pencil tracing gets no stock.
  EXPECT_EQ(job.stock, nullptr);
  // The valley angle of 20 is turned into the included angle 180 - 20 = 160.
  EXPECT_EQ(std::tuple(cut.maxIncludedAngle, cut.splitCuts, cut.steepLimitLength()), std::tuple(160.0, 1, 4.0));
}

TEST_F(PartnerJob, SaysWhatItLacks) {
  // Each change overrides one key of the good job. A roughing with a bad depth table or bad
  // regions ends the job; unlike a bad Intol, it does not hand over to the pencil section.
  const std::pair<const char *, Status> cases[] = {
      {"[InputOutputFile]\nPartFileName := part.Stl", kJobHasNoPart},
      {"[Tools]\nCornerRadius := none", kJobHasNoTool},
      {"[HrizontalRoughing]\nZDepthTableFileName := short.txt", kJobHasNoOperation},
      {"[Regions]\nRegionsFileName := depths.txt", kJobHasNoOperation},
      {"[Regions]\nRegionsFileName := open.bin", kJobHasNoOperation}};
  for (const auto &[change, status] : cases) EXPECT_EQ(Run(kJob + change), status) << change;
}

TEST_F(PartnerJob, GoesOnWithoutAStockAndSaysWhy) {
  // The first line of a change completes the StockGeometry key that is appended below; the rest
  // are further keys of that section.
  const std::pair<const char *, Status> cases[] = {
      {"PartOffsetStock\nPartOffsetStockValue := 0", Status::BadArgument},
      {"Box\nBoxLength := none", Status::BadArgument},
      {"Sphere", Status::BadArgument},
      {"ImportStock\nImportStockFileName := none.fx", Status::CannotOpenFile}};
  for (const auto &[change, status] : cases) {
    ASSERT_OK(Run(kJob + "[Stock]\nStockGeometry := " + change));
    // The job itself succeeds, and the reason for the absent stock is found in stockStatus. The
    // cast gives both pairs the same type.
    EXPECT_EQ(std::pair(job.stock.get(), job.stockStatus), std::pair(static_cast<StockRecord *>(nullptr), status))
        << change;
  }
}

TEST_F(PartnerJob, SurvivesDamage) {
  ExpectSurvivesDamage(kJob, "job.prj", [&](const std::string &path) {
    // Damage can cost the job its part, tool or operation, each with a status of its own. They are
    // folded into one before the helper sees them.
    return KVBBatchJob_Run(path, job) == Status::Ok ? Status::Ok : Status::LoadFailed;
  });
}

}  // namespace
