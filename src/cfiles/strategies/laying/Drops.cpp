/*
 * Sets a line on the caller's projector, prepares it and reads the answers from it. A single place
 * is asked as a line whose two ends coincide. The projector holds one line at a time, so after
 * path_DropAt or path_ProjectLine a caller that still needs its former line must prepare that
 * again.
 */
#include "cfiles/strategies/laying/Drops.h"

#include "cfiles/curves/cv.h"

Status path_PrepareLine(const Vec3 &from, const Vec3 &to, LineProjector &projector) {
  proj_SetLine(from, to, projector);
  return proj_PrepareLine(projector);
}

Status path_DropAt(const Vec3 &place, LineProjector &projector, ToolPosition &position) {
  QX_TRY(path_PrepareLine(place, place, projector));
  position = proj_PositionAt(projector, InXY(place));
  return Status::Ok;
}

ToolPosition path_WithNearestContact(ToolPosition position, LineProjector &projector) {
  constexpr double kLevelShare = 0.01;  // of the tolerance
  const Projection &projection = *projector.projection;
  TPOS_TakeNearestContact(*projection.tool, kLevelShare * projection.tolerances.Mean(), *projection.geom,
                          projector.index, position);
  return position;
}

Status path_ProjectLine(const Vec3 &from, const Vec3 &to, LineProjector &projector,
                        std::vector<ToolPosition> &positions) {
  proj_SetLine(from, to, projector);
  positions.clear();
  PositionSink owners = std::exchange(projector.append, [&](const ToolPosition &position) {
    positions.push_back(position);
    return Status::Ok;
  });
  const Status status = status_Guard([&] { return proj_ProjectLine(projector); });
  // The callback refers to `positions`, so it must be off the projector before the return. That is
  // why the status is held back here: a failure takes the same way out.
  projector.append = std::move(owners);
  return status;
}

std::vector<Vec3> path_TipsOverMove(const Vec3 &from, const Vec3 &to, const std::vector<ToolPosition> &positions) {
  std::vector<Vec3> tips;
  for (const ToolPosition &position : positions) {
    // The move's own height at this place is the least the tip gets. On a move from z 0 to z 10, a
    // position a quarter of the way along gets 2.5 or more.
    const double share = cv_ClosestPointOnSegment2D(position.query, from, to).t;
    tips.push_back(path_TipNotBelow(std::lerp(from.z, to.z, share), position));
  }
  return tips;
}

Vec3 path_AwayFromContact(const ToolPosition &position) {
  return UnitOrZero(InXY(position.tip - position.contact), kPointTolerance);
}

std::span<MeshEdge *const> path_EdgesAtContact(const ToolPosition &position) {
  const MeshElement &element = position.element;
  if (element.kind == MeshElementKind::Vertex) return element.vertex->Edges();
  if (element.kind == MeshElementKind::Edge) return {&element.edge, 1};
  return {};
}
