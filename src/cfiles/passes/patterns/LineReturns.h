// Lines that are all cut one way. From the end of one the tool returns over the ground between it and the line before,
// a little above it, and goes sideways into the next, as in a zigzag. So it meets nothing that still stands, and need
// not be lifted over it. Where the machine may bend that way out of there, as along most lines that are aslant, it
// returns over what stands on both ways, or above everything when that is not known.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"

struct LineReturns {
  double rise = 0;      // above the cut; without one a millimetre, or 0.04 inch
  double farthest = 0;  // from one line to the next; the tool's diameter
  double transferHeight = 0;
  // Whether something is in the way sideways that the region does not know; may be empty.
  std::function<Status(const Trace &way, bool &isBlocked)> findObstacle = {};
  // The lowest tip that passes over all that stands on a straight way; empty when that is not known.
  std::function<double(const Vec3 &from, const Vec3 &to)> standingTop = {};
};

// Joins the region's pass lists where it can. Fails as `findObstacle` does.
Status returns_JoinLines(const LineReturns &rules, NestNode &region);
