#include "cfiles/machining/TableTurn.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/files/clsmill.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

constexpr double kLeastRoomShare = 0.01;  // of the workpiece's radius

struct Turn {
  Vec3 direction;        // of the axis
  double clearance = 0;  // from the axis, of the first position after it
};

// The line of a rotary axis in the coordinates of a toolpath. The axis stands still, but each toolpath counts from its
// own zero.
ClsRotaryLine LineIn(const ClsToolpath &toolpath, const Vec3 &direction, const MachineRecord &machine) {
  return {ToLocal(toolpath.msys, machine.primaryCentre), direction};
}

Vec3 DirectionOf(ClsTableAxis axis) {
  return axis == ClsTableAxis::A ? kAxisX : axis == ClsTableAxis::B ? kAxisY : kAxisZ;
}

// The turn that the table makes before the next position, or with it; none if it makes none.
std::optional<Turn> NextTurn(std::span<MopRecord *const> operations, const MachineRecord &machine) {
  std::optional<Turn> turn;
  for (const MopRecord *op : operations) {
    if (!op->toolpath) continue;
    for (const ClsRecord &record : op->toolpath->records) {
      if (record.kind == ClsKind::Rotabl) turn = Turn{DirectionOf(record.rotabl().axis)};
      if (record.kind == ClsKind::GotoAxis && machine.kind == MachineKind::FourAxis) {
        const ClsRotaryLine line = LineIn(*op->toolpath, machine.primaryAxis, machine);
        return Turn{line.direction, cls_DistanceFromRotaryLine(record.position(), line)};
      }
      if (record.IsPosition()) return turn;
    }
  }
  return turn;
}

double RadiusOf(const BoundingBox &box, const CoordFrame &frame, const ClsRotaryLine &line) {
  double radius = 0;
  for (const double x : {box.min.x, box.max.x}) {
    for (const double y : {box.min.y, box.max.y}) {
      for (const double z : {box.min.z, box.max.z})
        radius = std::max(radius, cls_DistanceFromRotaryLine(ToLocal(frame, Vec3{x, y, z}), line));
    }
  }
  return radius;
}

// The room between the workpiece and the programmed point that the tool needs. This point may be the centre of the
// tool's round end.
double RoomFor(const ToolEntry *tool, double radius) {
  const double least = kLeastRoomShare * radius;
  return tool ? std::max(Tool_Record(*tool).radius, least) + Tool_Record(*tool).cornerRadius : least;
}

}  // namespace

std::optional<ClsRecord> turn_RiseAfter(const MopRecord &op, std::span<MopRecord *const> next,
                                        const BoundingBox &workpiece, const MachineRecord &machine) {
  const ClsRecord *last = op.toolpath ? cls_LastPositionRecord(*op.toolpath) : nullptr;
  const std::optional<Turn> turn = last ? NextTurn(next, machine) : std::nullopt;
  if (!turn || !bbox_IsValid(workpiece)) return std::nullopt;
  const ClsRotaryLine line = LineIn(*op.toolpath, turn->direction, machine);
  const double radius = RadiusOf(workpiece, op.toolpath->msys, line);
  const double height = std::max(radius + RoomFor(op.tool, radius), turn->clearance);
  const Vec3 up = last->kind == ClsKind::GotoAxis ? last->gotoAxis().axis : kAxisZ;
  const double rise = height - Dot(last->position() - line.centre, up);
  if (!(rise > kPointTolerance)) return std::nullopt;
  ClsRecord move = *last;
  move.position() += up * rise;
  return move;
}
