// The pass projector lays a whole pass, planned in XY, onto the part: it asks a source for point after point, projects
// the lines between them (projline.h), shows them in the view and hands on their positions. Each line gives both its
// ends, so the position at a joint comes twice.
#pragma once

#include "cfiles/contact/projection/projline.h"

struct PassPoint {
  Vec3 point;
  bool isFloor = false;  // between two such points no tip goes below the straight line
};

// Writes the next point and tells whether more follow. With `false` it may also leave the point as it is.
using PassSource = std::function<bool(PassPoint &next)>;

struct PassProjector;
void proj_FreePassProjector(PassProjector *&projector);

struct PassProjector {
  static constexpr auto kFree = &proj_FreePassProjector;

  Owned<LineProjector> line;
  ElemArray<ToolPosition> positions;  // of the current line
  PassSource source;
  PositionSink output;
};

// Fails as proj_CreateLineProjector does.
Status proj_CreatePassProjector(Projection &projection, PassSource source, PositionSink output,
                                Owned<PassProjector> &projector);

inline void proj_SetPassSource(PassSource source, PassProjector &projector) { projector.source = std::move(source); }

// Runs the source to its end. A point within kPointTolerance of the one before it, seen from above, is passed over; a
// pass of one point gives nothing. An invalid position on a floor has its tip there. BadArgument without a source.
Status proj_RunPass(PassProjector &projector);
