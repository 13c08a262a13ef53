// What the block and the other operations tell of the depth of holes, and of mills.
#pragma once

#include "cfiles/machining/HoleEnds.h"
#include "cfiles/strategies/Job.h"

// Asks when
// - holes lie beside the block, as those of another view of the drawing;
// - without a part, much material stands above the curves at which holes begin, as on the second side of a drawing;
// - a hole ends far below the block and the part. Where an earlier one from the same side goes as low, that was
//   accepted;
// - a hole that is wider than deep ends in the block, but the point of its drill comes out below it;
// - a tap, an inside thread, a reamer or a boring bar meets metal in a hole that an earlier operation has made, or that
//   only a later one makes. Where the job makes no hole it may have been there before.
//
// It says nothing without a stock. What earlier mills have cleared stands in the workpiece, which must be up to date.
void job_DoubtHoleDepths(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes);

// For a toolpath of a mill that is complete: asks when it goes far below the block, unless an earlier operation from
// the same side goes as low, is up to date and was accepted. The text says what to check, and takes how far it is. A
// round or pointed end doesn't count, but V-carved letters may not come out at all.
void job_DoubtMillDepth(std::string_view text, const MillToolRecord &tool, const Job &job);
