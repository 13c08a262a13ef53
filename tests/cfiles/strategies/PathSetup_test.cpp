/*
 * Checks what is prepared before a path is cut: the tool used for the projection, the reuse of a
 * projection between computations, and the remark about a part that sticks out of its stock. The
 * first test calls the tool maker with a table of cases. The other two write a job as text, read
 * it and compute it, then look at the workpiece's projection or at the operation's remarks.
 */
#include "cfiles/strategies/PathSetup.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/random.h"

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
  // ComputeJob gives something that counts as true when it fails, hence the FALSE.
  ASSERT_FALSE(ComputeJob(job, workpiece));
  const ObjectId built = workpiece.partProjection->id;
  ASSERT_FALSE(ComputeJob(job, workpiece));
  EXPECT_EQ(workpiece.partProjection->id, built);
  // The changed stock belongs to the second operation, so it is the projection left at the end
  // that must be a new one.
  job.operations[1].record->strategy->cut.stock += 0.1;
  ASSERT_FALSE(ComputeJob(job, workpiece));
  EXPECT_NE(workpiece.partProjection->id, built);
}

// A part of 30 x 20 x 10 on which the block leaves something to rough.
TEST(PathSetup, RoughingAsksAboutAPartThatStandsOutOfItsStock) {
  // The order matters: `kind` is an index into this list, and the expectation below takes kind < 2
  // for the two that ask.
  constexpr const char *kOperations[] = {"HorizontalRoughing", "PlungeRoughing", "HorizontalReRoughing"};
  Random random;
  int asked = 0;
  for (int trial = Trials(60); trial > 0; --trial) {
    const bool metric = random.Chance(), hasRegion = random.Chance(0.2);
    const int kind = random.Int(0, 2);  // re-roughing begins with what another one has left
    const double unit = metric ? 1 : 0.04;
    double beyond[6];  // the block goes so far beyond the part, downwards last
    for (double &side : beyond) side = random.Chance(0.8) ? 0.1 * random.Int(0, 40) : -0.1 * random.Int(1, 20);
    // Puts a space before each number, which parts the words of the job. After "flat:" substr(1)
    // takes it off again.
    const auto at = [&](double length) { return text_Format(" %.9g", length * unit); };
    const std::string text = std::string(metric ? "" : "units inch\n") + "solid box 0 0 0" + at(30) + at(20) + at(10) +
                             "\nsolid box" + at(10) + at(5) + at(10) + at(20) + at(15) + at(14) + "\nstock box" +
                             at(-beyond[0]) + at(-beyond[1]) + at(-beyond[5]) + at(30 + beyond[2]) +
                             at(20 + beyond[3]) + at(14 + beyond[4]) + "\ntool flat:" + at(4).substr(1) +
                             (hasRegion ? "\nregion rect" + at(-9) + at(-9) + at(39) + at(29) : "") + "\noperation " +
                             kOperations[kind] + "\ncut stepdownPercent 20\n";
    SCOPED_TRACE(text);
    MillJob job = ReadJob(text);
    // A job that can't be computed says nothing about the remark and is passed over. The count at
    // the end makes sure that enough are left.
    if (ComputeJob(job)) continue;
    const std::string remarks = remarks_Text(job.operations.front().remarks);
    // The largest amount by which a side or the top of the part stands out. The sixth value, for
    // the bottom, is left out, since sticking out downwards isn't asked about.
    const double out = -std::min({beyond[0], beyond[1], beyond[2], beyond[3], beyond[4]});
    // The comma ends the number, so that 1 isn't found in 1.2.
    const bool isAsked = remarks.find("The part sticks out of its stock by" + at(out) + ",") != remarks.npos;
    // Lengths go in steps of 0.1, so 0.29 lies between 0.2, which passes quietly, and 0.3, which
    // is asked about, without depending on how 0.3 is rounded. A region silences the question.
    EXPECT_EQ(isAsked, out > 0.29 && !hasRegion && kind < 2) << remarks;
    asked += isAsked;
  }
  EXPECT_GE(asked, Trials(60) / 6);
}

}  // namespace
