// Programs written by hand, so that it is known what each does wrong.
#include "cfiles/base/text/text.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

struct Program {
  const char *name;
  double z = 0;           // above the finished surface, of one cut
  const char *code = "";  // of one cut
  int cuts = 0;           // that are left out
  bool good = false;
};

const Program kPrograms[] = {{"Good", 0, "G01", 0, true},
                             {"TooDeep", -0.2, "G01"},
                             {"TooHigh", 0.3, "G01"},
                             {"AtRapid", 0, "G00"},
                             {"CutShort", 0, "G01", 1}};

class LabNc : public testing::TestWithParam<Program> {
 protected:
  static void MakePart(const std::string &job) {
    ASSERT_EQ(RunLab("mill", {WriteTempFile("job.txt", job), TempPath("part.qxp")}).exitCode, 0);
  }

  // One cut along X for each place, a word such as "Y3."; the second is the one that may be wrong.
  static int Judge(const std::vector<std::string> &places, double height) {
    const Program &program = GetParam();
    std::string nc = "%\nG21 G17 G40 G49 G80 G94\nG91 G28 Z0\nT1 M06\nG00 G90 X-5. Y0. S900 M03\nG43 H1 Z30.\n";
    for (int i = 0; i < std::ssize(places) - program.cuts; ++i) {
      const bool own = i == 1;
      nc += "G00 X-5. " + places[i] + text_Format("\nZ%.3f\n", height + (own ? program.z : 0));
      nc += std::string(own ? program.code : "G01") + " X35. F500.\nG00 Z30.\n";
    }
    return RunLab("nc", {WriteTempFile("a.nc", nc + "M30\n%\n"), TempPath("part.qxp")}).exitCode;
  }
};

TEST_P(LabNc, JudgesABlock) {
  MakePart(
      "solid box 0 0 0 30 20 5\nstock box 0 0 0 30 20 6\ntool flat:6\nregion rect 5 5 9 9 z 5\noperation Engraving\n");
  EXPECT_EQ(Judge({"Y2.", "Y7.", "Y12.", "Y18."}, 5), !GetParam().good);
}

TEST_P(LabNc, JudgesABarOnTheTable) {
  MakePart(
      "solid lying prism 0 30 circle 0 0 9\nstock solid lying prism 0 30 circle 0 0 10\nrotary x 0 0 0\n"
      "tool flat:6\nregion circle 15 0 3 z 9\noperation FourthAxisEngraving\n");
  std::vector<std::string> places;
  for (int angle = 0; angle > -360; angle -= 8) places.push_back("Y0. A" + std::to_string(angle) + ".");
  EXPECT_EQ(Judge(places, 9), !GetParam().good);
}

INSTANTIATE_TEST_SUITE_P(Programs, LabNc, testing::ValuesIn(kPrograms),
                         [](const auto &test) { return std::string(test.param.name); });

}  // namespace
