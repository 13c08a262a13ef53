// Curves that run on one line, seen from above: the rim and the foot of a wall, or an outline that was drawn twice.
#pragma once

#include <functional>

#include "cfiles/trace/trace.h"

// Twins are everywhere within the tolerance of each other.
bool trace_AreTwins(double tolerance, const Trace &curve, const Trace &other);

// So far apart copies of one outline may lie: those of a spline are fitted apart. 0.05 mm, or 0.002 inch.
double trace_MostBetweenCopies();

// Whether a curve goes for its twin.
using TwinRule = std::function<bool(const Trace &curve, const Trace &twin, bool isTwinLater)>;

void trace_DropTwins(double tolerance, const TwinRule &isReplaced, TraceList &curves);

// Of a pair of doubles.
enum class DoubleHeights { Same, Any };

// Of closed curves, which bound areas: an outline that was drawn twice would be a thin ring, and what is inside it an
// opening. Only the last copy stays, as in a nest tree.
void trace_DropDoubles(DoubleHeights heights, TraceList &curves);
