#include <gmock/gmock.h>

#include "Interfaces/cadfiles.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using testing::HasSubstr;

TEST(LabMeshCad, ListsObjectsAndTellsOfMissingFaces) {
  IgesEntity patch = IgesPatch({0, 0, 0}, {2, 3, 0});
  patch.color = 2;
  patch.label = "TOP";
  const std::string path =
      WriteTempFile("a.IGES", IgesFileOf(1, "IN", {patch, IgesPatch({}, {1e9, 1e9, 0}), {116, {1, 2, 3, 0}}}));
  const Outcome outcome = RunLab("mesh", {path, "--tolerance", "0.1", "info", "objects"});
  EXPECT_EQ(outcome.exitCode, 0);
  EXPECT_EQ(outcome.err, "1 faces missing\n");
  EXPECT_THAT(outcome.out, HasSubstr("unit inch\n"));
  EXPECT_THAT(
      outcome.out,
      HasSubstr("faces 1\nfaces missing 1\ncurves 1\nface 255 0 0 0 6.000000 TOP\ncurve 192 192 192 0 0.000000\n"));
}

TEST(LabMeshCad, TheCurvesOfAFileBecomeAStock) {
  const std::string path =
      WriteTempFile("a.igs", IgesFileOf(2, "MM", {IgesPolyline({{0, 0}, {4, 0}, {4, 3}, {0, 0}})}));
  ASSERT_EQ(RunLab("mesh", {path, "curves", TempPath("a.mrg")}).exitCode, 0);
  const Outcome outcome = RunLab("mesh", {TempPath("a.mrg"), "extrude", "-1", "9", "info"});
  EXPECT_THAT(outcome.out, HasSubstr("boundary edges 0\n"));
  EXPECT_THAT(outcome.out, HasSubstr("volume 60.000000\n"));
  EXPECT_EQ(RunLab("mesh", {WriteTempFile("none.igs", IgesFileOf(2, "MM", {{314, {1, 2, 3}}})), "info"}).exitCode, 1);
}

}  // namespace
