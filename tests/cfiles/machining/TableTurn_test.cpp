/*
 * Checks the rise that turn_RiseAfter puts between a cut and the operations after it when the
 * table is about to turn. Job sets up a random cut, workpiece and rotary centre; its RiseBefore
 * brings the result from the cut's frame to the world, where it can be held against HighestCorner,
 * a plain search over a full turn.
 */
#include "cfiles/machining/TableTurn.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"

namespace {

// Members are initialised in the order they stand, so `random` has to come before `machine` and
// `end`, which draw from it.
struct Job {
  Random &random;
  Owned<ToolEntry> tool = ParseToolEntry("ball:8");
  MopRecord cut, turn, rings;
  MachineRecord machine{.kind = MachineKind::FourAxis, .primaryCentre = random.Point(30), .primaryAxis = kAxisX};
  BoundingBox workpiece;
  Vec3 end = random.Point(60);

  explicit Job(Random &given) : random(given) {
    for (int i = 0; i < 2; ++i) bbox_AddPoint(workpiece, random.Point(60));
    cut.tool = tool.get();
    cut.toolpath = ToolpathOf("CUT 1,2,3");
    cut.toolpath->msys.origin = random.Point(40);  // the zero that was set
    // Added last and in the local frame, so that the cut stops at `end` in the world wherever its
    // origin lies.
    cls_AddGoto(ToLocal(cut.toolpath->msys, end), *cut.toolpath);
    turn.toolpath = ToolpathOf("MOTION/START");
    cls_AddRotateTable(ClsTableAxis::A, machine.primaryCentre, {90, false}, *turn.toolpath);
    rings.toolpath = ToolpathOf("MOTION/START");
  }

  // The highest that a corner comes while the table turns.
  double HighestCorner() const {
    double top = -DBL_MAX;
    for (int corner = 0; corner < 8; ++corner) {
      const Vec3 at{corner & 1 ? workpiece.min.x : workpiece.max.x, corner & 2 ? workpiece.min.y : workpiece.max.y,
                    corner & 4 ? workpiece.min.z : workpiece.max.z};
      // Whole degrees miss the true top by half a degree at most: about 0.004 for a corner 100
      // away from the axis.
      for (int angle = 0; angle < 360; ++angle) {
        const Vec3 turned = bs_RotateVector(at - machine.primaryCentre, kAxisX, angle * kRadiansPerDegree);
        top = std::max(top, turned.z + machine.primaryCentre.z);
      }
    }
    return top;
  }

  // With its place in the world.
  std::optional<ClsRecord> RiseBefore(std::vector<MopRecord *> next) const {
    std::optional<ClsRecord> rise = turn_RiseAfter(cut, next, workpiece, machine);
    if (rise) rise->position() = ToWorld(cut.toolpath->msys, rise->position());
    return rise;
  }
};

TEST(TableTurn, TheToolRisesAboveEveryCornerThatComesRound) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    Job job(random);
    const std::optional<ClsRecord> rise = job.RiseBefore({&job.turn, &job.rings});
    const double top = job.HighestCorner(), highest = top + 15;
    // The ball of 8 has a corner radius of 4. With the top at 20, a missing rise is right if the
    // tool already ends above 24, and a rise has to end between 24 and 35.
    if (!rise) {
      EXPECT_GT(job.end.z, top + job.tool->mill->cornerRadius);
      continue;
    }
    EXPECT_TRUE(IsNear(InXY(rise->position()), InXY(job.end)));
    EXPECT_GT(rise->position().z, job.end.z);
    EXPECT_GT(rise->position().z, top + job.tool->mill->cornerRadius);  // the centre of the ball may be programmed
    EXPECT_LT(rise->position().z, highest);
  }
}

TEST(TableTurn, AndToTheClearanceOfRings) {
  Random random;
  Job job(random);
  // The tool axis is Y here. Once the table has brought it upright, a point 300 along Y from the
  // centre stands 300 above the centre, with or without a turn before it.
  cls_AddGotoAxis(job.machine.primaryCentre + Vec3{5, 300, 0}, kAxisY, *job.rings.toolpath);
  for (const std::vector<MopRecord *> &next : {std::vector{&job.rings}, std::vector{&job.turn, &job.rings}}) {
    const std::optional<ClsRecord> rise = job.RiseBefore(next);
    ASSERT_TRUE(rise);
    EXPECT_NEAR(rise->position().z, job.machine.primaryCentre.z + 300, 1e-9);
  }
}

TEST(TableTurn, NothingIsAddedWhereTheToolStandsHighOrTheTableStandsStill) {
  Random random;
  Job job(random);
  EXPECT_FALSE(job.RiseBefore({}));
  // The operation that comes next doesn't turn the table, so the turn after it asks nothing of
  // this cut.
  EXPECT_FALSE(job.RiseBefore({&job.cut, &job.turn}));
  MopRecord away;
  away.toolpath = ToolpathOf("TRANSFER 0,0,500");
  cls_AddRotateTable(ClsTableAxis::A, job.machine.primaryCentre, {90, false}, *away.toolpath);
  EXPECT_FALSE(job.RiseBefore({&away}));
  // This has to come last: it raises the end of the cut for good, and height alone could then
  // explain a missing rise above.
  cls_AddGoto({0, 0, 400}, *job.cut.toolpath);
  EXPECT_FALSE(job.RiseBefore({&job.turn}));
}

}  // namespace
