#include <filesystem>

#include "cfiles/mesh/shapes.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

Outcome Simulate(const std::string &job) {
  WriteTempFile("block.stl", BinaryStlOf(BoxSoup({{}, {60, 10, 8}})));
  WriteTempFile("slot.cls", "FEDRAT/100\nGOTO/10,-9,6\nGOTO/10,19,6\n");
  // Its frame stands on its head, below the block.
  WriteTempFile("under.cls", "MSYS/40,0,0,1,0,0,0,-1,0\nRAPID\nGOTO/0,9,-0.1\nGOTO/0,-19,-0.1\n");
  return RunLab("mill",
                {WriteTempFile("job.txt", job), TempPath("out.cls"), TempPath("out.stl"), TempPath("out.stock.png")});
}

TEST(LabMillSimulation, PrintsClashesVolumeAndBands) {
  const Outcome outcome = Simulate(
      "stock mesh block.stl\npart block.stl\ncompare 1\ntool flat:4\nprogram slot.cls\nprogram under.cls\n"
      "tool lollipop:1:0.5\nholder 6 10 1.9\nprogram slot.cls\n");
  ASSERT_EQ(outcome.exitCode, 0) << outcome.err;
  double volume = 0, bands[5] = {};
  ASSERT_EQ(std::sscanf(outcome.out.c_str(),
                        "clash 2 tool 40.0000 19.0000 0.1000\nclash 3 holder 10.0000 19.0000 6.0000\n"
                        "volume %lf\nbands %lf %lf %lf %lf %lf\n",
                        &volume, bands, bands + 1, bands + 2, bands + 3, bands + 4),
            6)
      << outcome.out;
  EXPECT_NEAR(volume, 4800 - 80 - 4, 2);  // the holder takes nothing
  EXPECT_NEAR(bands[0], 8 * (4 + 2), 3);
  EXPECT_EQ(bands[4], 0);
  EXPECT_TRUE(ReadFile(TempPath("out.stock.png")).starts_with("\x89PNG"));
}

TEST(LabMillSimulation, WritesNothingWhenTheMapCannotShowAnOperation) {
  const Outcome outcome =
      Simulate("stock box 0 0 0 60 10 8\nmodel map\ntool flat:4\nprogram slot.cls\nprogram under.cls\n");
  EXPECT_EQ(outcome.exitCode, 1);
  EXPECT_EQ(outcome.err, "lab: the stock model cannot show operation 2\n");
  EXPECT_FALSE(std::filesystem::exists(TempPath("out.cls")));
}

}  // namespace
