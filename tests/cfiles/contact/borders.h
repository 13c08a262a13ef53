// Following the border of an area that is known only point by point, in steps too small to cut a corner.
#pragma once

#include <functional>

#include "cfiles/trace/trace.h"

using AreaTest = std::function<bool(const Vec3 &point)>;

// The closed borders of a bounded area that pass through a point of the seeds, each once and at the height of its seed.
// They keep within the tolerance, and have the area on their left. The work grows with length / tolerance.
TraceList FollowBorders(const AreaTest &isInside, const TraceList &seeds, double tolerance);
