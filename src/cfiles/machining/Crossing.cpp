/*
 * Asks for the rise before a table turn first, and otherwise compares the last position of one
 * toolpath with the first of the next, in the coordinates of the former, to add at most one
 * position between them.
 */
#include "cfiles/machining/Crossing.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/TableTurn.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

// Null when none moves the tool, or when the table turns before.
const MopRecord *NextThatMoves(std::span<MopRecord *const> operations) {
  for (const MopRecord *op : operations) {
    // Tested before the toolpath, so an operation that turns the table ends the search even if it
    // also moves the tool.
    if (op->rotation) return nullptr;
    if (op->toolpath && cls_FirstPositionRecord(*op->toolpath)) return op;
  }
  return nullptr;
}

bool IsUpright(const ClsRecord *position) { return position && position->kind == ClsKind::Goto; }

}  // namespace

std::vector<ClsRecord> crossing_MovesAfter(const MopRecord &op, std::span<MopRecord *const> next,
                                           const BoundingBox &workpiece, const MachineRecord &machine) {
  if (const std::optional<ClsRecord> rise = turn_RiseAfter(op, next, workpiece, machine)) return {*rise};
  const MopRecord *follower = NextThatMoves(next);
  if (!op.toolpath || !follower || follower->tool != op.tool) return {};
  const ClsRecord *last = cls_LastPositionRecord(*op.toolpath);
  const ClsRecord *first = cls_FirstPositionRecord(*follower->toolpath);
  const CoordFrame &frame = op.toolpath->msys, &nextFrame = follower->toolpath->msys;
  if (!IsUpright(last) || !IsUpright(first) || !bs_PointsEqualTol(frame.axes.z, nextFrame.axes.z, kPointTolerance))
    return {};

  const Vec3 from = last->position(), to = ToLocal(frame, ToWorld(nextFrame, first->position()));
  if (DistanceXY(from, to) <= kPointTolerance) return {};
  std::vector<ClsRecord> moves;
  const auto add = [&](const Vec3 &place) { moves.emplace_back(*last).position() = place; };
  // From z = 10 to z = 25 the tool rises to 25 on the spot; from 25 to 10 it crosses at 25. The
  // follower's own first move does the rest. Equal heights need nothing.
  if (to.z > from.z + kPointTolerance) add({from.x, from.y, to.z});
  if (from.z > to.z + kPointTolerance) add({to.x, to.y, from.z});
  return moves;
}
