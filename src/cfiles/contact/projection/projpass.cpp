/*
 * Pulls points from the source and turns each pair of neighbours into one projected line. A line's
 * positions are gathered in full, raised to the floor if need be and drawn before the first is
 * handed to the output, so a line whose projection fails hands on nothing.
 */
#include "cfiles/contact/projection/projpass.h"

#include "cfiles/base/geometry/bs.h"

namespace {

void RaiseToFloor(const Vec3 &from, const Vec3 &to, ElemArray<ToolPosition> &positions) {
  for (ToolPosition &position : positions) {
    const double floor = Lerp(from, to, DistanceXY(from, position.query) / DistanceXY(from, to)).z;
    if (!position.valid || position.tip.z < floor) position.tip = {position.query.x, position.query.y, floor};
  }
}

Status RunLine(const PassPoint &from, const PassPoint &to, PassProjector &projector) {
  proj_SetLine(from.point, to.point, *projector.line);
  QX_TRY(proj_ProjectLine(*projector.line));
  if (from.isFloor && to.isFloor) RaiseToFloor(from.point, to.point, projector.positions);
  display_DrawToolPositionChain(projector.positions);
  for (const ToolPosition &position : projector.positions) QX_TRY(projector.output(position));
  return Status::Ok;
}

}  // namespace

void proj_FreePassProjector(PassProjector *&projector) { delete std::exchange(projector, nullptr); }

Status proj_CreatePassProjector(Projection &projection, PassSource source, PositionSink output,
                                Owned<PassProjector> &projector) {
  // Made on the heap first, because the line projector keeps a reference to its positions, which
  // stay in place when the owner moves.
  Owned<PassProjector> made(new PassProjector{.source = std::move(source), .output = std::move(output)});
  QX_TRY(proj_CreateLineProjector(projection, made->positions, made->line));
  projector = std::move(made);
  return Status::Ok;
}

Status proj_RunPass(PassProjector &projector) {
  if (!projector.source) return Status::BadArgument;
  PassPoint from;
  bool more = projector.source(from);
  // The floor flag is taken over even from a point that is passed over, so the latest flag given
  // at a place counts. `to` starts as `from`, so a source that ends without writing gives no line.
  for (PassPoint to = from; more; from.isFloor = to.isFloor) {
    more = projector.source(to);
    if (DistanceXY(from.point, to.point) <= kPointTolerance) continue;
    QX_TRY(RunLine(from, to, projector));
    from = to;
  }
  return Status::Ok;
}
