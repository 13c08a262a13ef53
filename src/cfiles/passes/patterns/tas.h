// Spirals and helices as polylines, and the pattern that clears a region on a spiral.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"

// A spiral that covers a curve.
struct SpiralSize {
  int turns = 0;
  double size = 0;  // its outer radius
  double pitch = 0;
  Vec3 centre;  // of the curve's area, with z 0
};

// Sizes a spiral by the curve's points. With a count the pitch follows from it. Else the number of turns follows from
// the pitch, and the spiral's size from both. BadStepover for a pitch that is not above kPointTolerance.
Status tas_ComputeTurns(const Trace &curve, std::optional<int> count, double pitch, SpiralSize &spiral);

// Both start at angle 0 and stop one point short of their last turn's end; null without a turn.

// A helix, from the centre's height.
Owned<Trace> tas_MakeSpiralTrace(double tolerance, int turns, double risePerTurn, double radius, const Vec3 &centre,
                                 Orientation sense);
// Level with the centre.
Owned<Trace> tas_MakeInwardSpiralTrace(double tolerance, int turns, double outerRadius, double pitch,
                                       const Vec3 &centre, Orientation sense);

// Replaces the pass lists of every region: each part of the spiral that lies in it is one. With a count of 0 the
// step-over decides. BadSpiralDiameter for a region without extent.
Status tas_MakeSpiralPasses(const PatternValues &values, double levelZ, int turns, NestTree &tree);

// The spiral leaves a wall at once, and so a round pocket out of round. There its outermost turn gets a full turn along
// the wall beside it, unless there are passes along all walls anyway.
void tas_FollowRoundWalls(const PatternValues &values, NestTree &tree);

// The steps that spokes share with it (tar.h).

// tas_ComputeTurns for a region's boundary within the tolerance; the centre lies at the level.
Status tas_SizeRegion(const PatternValues &values, double levelZ, int turns, const NestNode &region,
                      SpiralSize &spiral);
// Keeps the parts in the region that are longer than the general tolerance.
void tas_ClipToRegion(const NestNode &region, TraceList &passes);
// pattern_AddWallPasses, at the level.
void tas_AddWallPasses(const PatternValues &values, double levelZ, NestNode &region);
