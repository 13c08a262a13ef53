// Putting directed pieces together into loops: after boundaries were cut at their crossings, or a part was sliced.
#pragma once

#include "cfiles/trace/trace.h"

// Which piece a walk takes where several leave, seen from above. Going back counts as the sharpest turn to the left.
// Among counter-clockwise loops the rightmost turn gives their outline, the leftmost the areas between their sides.
enum class TurnRule { Rightmost = 0, Leftmost = 1 };

// Replaces the pieces by one trace, in a new node, for each loop and each open run. Every piece is used once and keeps
// its direction; one that closes on itself stays alone. Ends meet within the tolerance (at least kTouchTolerance), seen
// from above. Nothing is snapped or cleaned: a seam keeps both its points, and a loop is closed only within twice
// the tolerance.
void tracegraph_ResolveLoops(double tolerance, TurnRule rule, TraceList &pieces);
