#include "cfiles/strategies/PathSetup.h"

#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

TEST(PathSetup, MakesTheToolThatIsProjected) {
  using enum ProjectedTool;
  const struct {
    ProjectedTool which;
    const char *tool;
    double stock, flatAngle, radius, corner;
  } kCases[] = {
      {PlateauSubstitute, "flat:10", 0, 0.5, 5.025, 0.015},    {PlateauSubstitute, "flat:10", 0.5, 0.5, 5.01, 0.01},
      {PlateauSubstitute, "flat:10", -0.5, 0.5, 5.015, 0.015}, {PlateauSubstitute, "flat:10", 0, 3, 5.01, 5.01},
      {PlateauSubstitute, "bull:10:1", 0, 1, 5.02, 1.02},      {HillSubstitute, "ball:10", 0, 0, 5.02, 5.02},
      {HillSubstitute, "bull:10:1", 0.5, 0, 5.01, 5.01},       {ValleyReference, "ball:10", 0, 0, 7.5, 7.5}};
  for (const auto &[which, tool, stock, flatAngle, radius, corner] : kCases) {
    const MopCutParams cut{
        .intol = 0.01, .outtol = 0.01, .stock = stock, .flatAngle = flatAngle, .refToolDiameter = 15};
    Owned<MillToolRecord> made;
    ASSERT_OK(job_MakeProjectedTool(which, cut, *ParseTool(tool), 0.01, made));
    EXPECT_TRUE(IsNear({made->radius, made->cornerRadius}, {radius, corner})) << tool;
  }
}

TEST(PathSetup, KeepsTheProjectionWhilePartToolAndTolerancesStay) {
  MillJob job =
      ReadJob("solid box 0 0 0 9 9 9\ntool ball:6\noperation ParallelFinishing\noperation HorizontalFinishing");
  Workpiece workpiece = WorkpieceOf(job);
  ASSERT_FALSE(ComputeJob(job, workpiece));
  const ObjectId built = workpiece.partProjection->id;
  ASSERT_FALSE(ComputeJob(job, workpiece));
  EXPECT_EQ(workpiece.partProjection->id, built);
  job.operations[1].record->strategy->cut.stock += 0.1;
  ASSERT_FALSE(ComputeJob(job, workpiece));
  EXPECT_NE(workpiece.partProjection->id, built);
}

}  // namespace
