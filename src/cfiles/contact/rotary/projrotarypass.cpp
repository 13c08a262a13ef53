/*
 * Both runs clear one position list, let the line projector append to it segment by segment, and
 * pass it to the output at the end. The list lives in the pass projector and is kept until the
 * next run. A failing status from a segment ends the run before the output has seen a position.
 */
#include "cfiles/contact/rotary/projrotarypass.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/projection/projline.h"

namespace {

Status HandOver(const RotaryPassProjector &projector) {
  for (const ToolPosition &position : projector.positions) QX_TRY(projector.output(position));
  return Status::Ok;
}

}  // namespace

void proj_FreeRotaryPassProjector(RotaryPassProjector *&projector) { delete std::exchange(projector, nullptr); }

Status proj_CreateRotaryPassProjector(const RotaryAxis &axis, Projection &projection, RotarySource source,
                                      PositionSink output, Owned<RotaryPassProjector> &projector) {
  Owned<RotaryPassProjector> made(new RotaryPassProjector{.source = std::move(source), .output = std::move(output)});
  // The line projector's sink appends to the list inside `made`, so that object has to exist
  // first. Moving its owner later leaves the list where it is.
  QX_TRY(proj_CreateRotaryLineProjector(axis, projection, proj_AppendTo(made->positions), made->line));
  projector = std::move(made);
  return Status::Ok;
}

Status proj_RunRotaryPass(RotaryPassProjector &projector) {
  if (!projector.source) return Status::BadArgument;
  array_Clear(projector.positions);
  Vec3 from;
  bool more = projector.source(from);
  for (Vec3 to = from; more;) {
    if (appsup_CheckAbort()) return Status::Aborted;
    more = projector.source(to);
    // `from` stays put when a step is too short, so tiny steps add up until one segment is long
    // enough. It also drops the repeat when the source ends without writing a point.
    if (Distance(from, to) <= kZeroTolerance) continue;
    proj_SetRotarySegment(std::exchange(from, to), to, *projector.line);
    QX_TRY(proj_ProjectRotarySegment(*projector.line));
  }
  return HandOver(projector);
}

Status proj_RunRotarySegment(RotaryPassProjector &projector) {
  if (!projector.source) return Status::BadArgument;
  array_Clear(projector.positions);
  Vec3 from;
  projector.source(from);
  Vec3 to = from;
  projector.source(to);
  if (Distance(from, to) <= kZeroTolerance) return Status::Ok;
  if (appsup_CheckAbort()) return Status::Aborted;
  proj_SetRotaryGridSegment(from, to, *projector.line);
  QX_TRY(proj_ProjectRotaryGridSegment(*projector.line));
  return HandOver(projector);
}
