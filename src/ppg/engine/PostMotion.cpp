/*
 * Keeps track of where the machine stands and where the next move ends, and writes that move.
 * post_SetLinearTarget shifts the old end into `run.from`, sets the new one in `run.to` and marks
 * the axes that move; post_WriteMotionBlock then chooses the lines by the motion code. The target
 * therefore has to be set before the block is written. The axis words may show steps in
 * incremental mode, but `run.to.absolute` stays a position.
 */
#include "ppg/engine/PostMotion.h"

#include <cmath>

#include "ppg/engine/PostArc.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostFeed.h"

namespace {

using enum PostSlot;

// An axis that stands still keeps its mark: its last change may not have been written yet.
void HoldAxis(PostRun &run, int axis) {
  if (!run.IsIncremental()) return;
  // The word still holds the last step. Were it 5 and written again, the axis would move by 5 once
  // more, so it becomes 0 and counts as written.
  post_SetAxisWords(run, axis, 0);
  run.MarkWritten(ppg_AxisSlot(NextX, axis));
}

void MoveAxis(PostRun &run, int axis, double target) {
  // From 10 to 12.5 the word shows 12.5, or 2.5 in incremental mode. `run.from` must already be
  // the start of this move.
  post_SetAxisWords(run, axis, run.IsIncremental() ? target - run.from.absolute[axis] : target);
  run.MarkChanged(ppg_AxisSlot(NextX, axis));
  run.SetLength(kNextAbsSlots[axis], target);
  run.to.absolute[axis] = target;
}

// For machines that reach X and Y by a radius and a turning table. Lines turn it the short way, arcs backwards.
void SetPolarWords(PostRun &run) {
  const Vec3 before{std::cos(run.to.polarAngle), std::sin(run.to.polarAngle), 0}, now = InXY(run.to.absolute);
  if (double turn = 0; postmath_VectorAngle(before, now, kAxisZ, turn) == Status::Ok) {
    // The angle runs on past a full turn, so the table needn't spin back: on a line, 350 to 10
    // degrees gives 370, and 10 to 350 gives -10. Where no angle is found, the last one stays.
    const bool backwards = run.MotionIs(CcwArc) || run.MotionIs(CwArc) ? turn > 0 : turn > kPi;
    run.to.polarAngle += backwards ? turn - kTwoPi : turn;
  }
  run.SetLength(NextNonmdlL, run.Round(Length(now)));
  run.SetLength(NextNonmdlE, run.Round(run.to.polarAngle * run.definition.GENERALMOTION_ScaleFactor));
}

void WriteLinearBlock(PostRun &run) {
  if (run.definition.MOTION_LinearBlock.empty()) run.CountError();
  post_WriteBlock(run, run.definition.MOTION_LinearBlock, PostWriteMode::NumberedWhole, PostRepeat::Drop);
}

// Whether the motion code would stand alone, as it does when the tool-change macro has made the move.
bool RapidHasNoWordLeft(const PostRun &run) {
  if (run.IsChanged(NextX) || run.IsChanged(NextY) || run.IsChanged(NextZ)) return false;
  // Words of this kind show the position whether it has changed or not, so such a block still has
  // something to say.
  return !ppg_Mentions(run.definition.MOTION_RapidBlock, "[NEXT_NONMDL_");
}

void WriteRapidBlock(PostRun &run) {
  if (!ppg_HasText(run.definition.MOTION_RapidBlock)) run.CountError();
  if (RapidHasNoWordLeft(run)) return;
  post_WriteLines(run, run.definition.MOTION_RapidBlock, PostWriteMode::Numbered, PostRepeat::Drop);
}

}  // namespace

void post_SetRapid(PostRun &run) {
  run.SetMotion(Rapid);
  post_SetRapidFeed(run);
}

Vec3 post_MachinePoint(const PostRun &run, const Vec3 &point, double zScale) {
  // The offset is added after scaling but before zScale: a scaled height of 10 with an offset of 5
  // and a zScale of 0.5 gives 7.5. Rounding here means that later comparisons and steps use the
  // numbers as written, and rounding errors don't add up.
  const double z = (run.Scaled(point.z, 2) + run.Real(ToolZoffset)) * zScale;
  return {run.Round(run.Scaled(point.x, 0)), run.Round(run.Scaled(point.y, 1)), run.Round(z)};
}

int post_SetLinearTarget(PostRun &run, const Vec3 &point, double zScale, PostAxes axes) {
  // The exchange stands first so that the flag is cleared even if another condition already makes
  // all axes due.
  const bool all = std::exchange(run.allAxesDue, false) || axes == PostAxes::All || !run.definition.GENERAL_ModalXYZ;
  const Vec3 target = post_MachinePoint(run, point, zScale);
  run.from = run.to;
  run.to.cl = point;
  int changed = 0;
  for (int axis = 0; axis < 3; ++axis) {
    // Saves the word as it was before this move, which post_RewindTarget needs.
    Tab_CopyValue(run[ppg_AxisSlot(CurrX, axis)], run[ppg_AxisSlot(NextX, axis)]);
    const bool moves = all || run.Differ(target[axis], run.from.absolute[axis]);
    moves ? MoveAxis(run, axis, target[axis]) : HoldAxis(run, axis);
    changed += moves;
  }
  // Needs the new X and Y, so it comes after the loop.
  if (run.tracksPolar) SetPolarWords(run);
  return changed;
}

void post_SetAxisWords(PostRun &run, int axis, double value) {
  run.SetLength(ppg_AxisSlot(NextX, axis), value);
  run.SetLength(ppg_AxisSlot(NextNonmdlX, axis), value);
}

// Goes back one move and no further: afterwards start and end are the same point.
void post_RewindTarget(PostRun &run) {
  run.to = run.from;
  for (int axis = 0; axis < 3; ++axis) {
    post_SetAxisWords(run, axis, run.Real(ppg_AxisSlot(CurrX, axis)));
    run.SetLength(kNextAbsSlots[axis], run.to.absolute[axis]);
  }
}

void post_WriteMotionBlock(PostRun &run) {
  if (run.MotionIs(Linear)) return WriteLinearBlock(run);
  if (run.MotionIs(Rapid)) return WriteRapidBlock(run);
  if (run.file.curve.circle) post_WriteCurve(run);
}

void post_SetStock(PostRun &run, const PostClStockBox &box) {
  for (int axis = 0; axis < 3; ++axis) {
    const auto set = [&](PostSlot ofX, double length) {
      run.SetLength(ppg_AxisSlot(ofX, axis), run.Round(run.Scaled(length, 0)));
    };
    set(StockMinX, box.min[axis]);
    set(StockMaxX, box.max[axis]);
    set(StockLengthX, box.max[axis] - box.min[axis]);
  }
}

void post_SetToolChangePoint(PostRun &run, const PostClPoint &point) {
  for (int axis = 0; axis < 3; ++axis) {
    run.SetLength(ppg_AxisSlot(ToolChgPtX, axis), run.Round(run.Scaled(point[axis], axis)));
  }
}
