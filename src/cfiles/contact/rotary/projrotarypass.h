// The rotary pass projector lays a whole pass, planned about an axis, onto the part: it asks a source for points,
// projects the segments between them (projrotary.h) and, only when all has gone well, hands on their positions. Each
// segment gives both its ends, so the position at a joint comes twice.
#pragma once

#include "cfiles/contact/rotary/projrotary.h"

// Writes the next point and tells whether more follow. With `false` it may also leave the point as it is.
using RotarySource = std::function<bool(Vec3 &next)>;

struct RotaryPassProjector;
void proj_FreeRotaryPassProjector(RotaryPassProjector *&projector);

struct RotaryPassProjector {
  static constexpr auto kFree = &proj_FreeRotaryPassProjector;

  Owned<RotaryLineProjector> line;
  ElemArray<ToolPosition> positions;  // of the last run
  RotarySource source;
  PositionSink output;
};

// Fails as proj_CreateRotaryLineProjector does.
Status proj_CreateRotaryPassProjector(const RotaryAxis &axis, Projection &projection, RotarySource source,
                                      PositionSink output, Owned<RotaryPassProjector> &projector);

inline void proj_SetRotaryPassSource(RotarySource source, RotaryPassProjector &projector) {
  projector.source = std::move(source);
}

// Both pass over a segment without length. BadArgument without a source, Aborted when the user cancels.

// Runs the source to its end, point by point.
Status proj_RunRotaryPass(RotaryPassProjector &projector);
// Asks the source twice, for a line along the axis (proj_ProjectRotaryGridSegment).
Status proj_RunRotarySegment(RotaryPassProjector &projector);
