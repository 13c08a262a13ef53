// The last guard of a pass that has heights of its own: whatever planned it, no cut goes more than the projection's
// mean tolerance into the part.
//
// Beside an upright wall the tip jumps: a chord that cuts a hair into a round boss finds the top of the boss. So the
// pass first steps aside, by no more than the reach, and rises only where that fails.
#pragma once

#include "cfiles/contact/projection/projline.h"
#include "cfiles/trace/trace.h"

// New points take their other fields from the start of their element. An arc that is in the way becomes lines.
// Fails as the projector does; Aborted.
Status path_LiftOverPart(LineProjector &projector, double reach, Trace &trace);
// Not the lines of which `isClear` knows already that they cut nothing.
using ClearLine = std::function<bool(const Vec3 &from, const Vec3 &to)>;
Status path_LiftOverPart(LineProjector &projector, double reach, const ClearLine &isClear, Trace &trace);
// Only the points for which `guarded` holds, and the elements between two of them.
Status path_LiftOverPart(LineProjector &projector, double reach, const std::function<bool(const TracePoint &)> &guarded,
                         Trace &trace);
