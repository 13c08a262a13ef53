// Checks the depth of holes, and of mills, against the block and the other operations.
#pragma once

#include "cfiles/machining/HoleEnds.h"
#include "cfiles/strategies/Job.h"

// Asks the user when
// - holes lie beside the block, like those in another view of the drawing
// - without a part, much material stands above the whole drawing, as when its second side is cut
// - a hole ends far below the block and the part, unless an earlier hole from the same side goes as low: that was
//   accepted
// - a hole that is wider than deep ends in the block, but the point of its drill comes out below
// - a tap, an inside thread, a reamer or a boring bar meets metal in a hole that an earlier operation has made, or that
//   only a later one makes. If no operation makes the hole, it may have been there before.
//
// Without a stock nothing is asked. `workpiece.standing` must be up to date: it shows what earlier mills have cleared.
void job_DoubtHoleDepths(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes);

// Asks the user when a mill goes far below the block, unless an earlier operation from the same side goes as low, is up
// to date and was accepted. The round or pointed end of the mill doesn't count, but V-carved letters must not come out
// at all. Call this when the toolpath is complete. `text` says what to check, and has %1 for the distance.
void job_DoubtMillDepth(std::string_view text, const MillToolRecord &tool, const Job &job);
