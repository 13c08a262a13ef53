// Places on passes. A pass must not gain an element so short that rounding decides its direction: leads follow that.
#pragma once

#include <vector>

#include "cfiles/trace/trace.h"

// A place this near to a corner is that corner.
inline constexpr double kSnapDistance = 1e-4;

// The place nearest to a point, seen from above.
TraceLocation trace_LocateNear(const Vec3 &point, const Trace &trace);
// Moves the start of a closed trace there, and leaves no element without length. An open one stays as it is.
void trace_StartNear(const Vec3 &point, Owned<Trace> &trace);
// A few, from the longest down: away from corners leads have room.
std::vector<Vec3> trace_MiddlesOfLongestElements(const Trace &trace);
