// Flat passes that clear the regions of a tree, by the values of the run's block and its step-over.
#pragma once

#include "cfiles/strategies/PathRun.h"

// Replaces the regions' pass lists. Their borders are already the path of the tool's centre, oriented, and at one
// height; kPointClass1 marks a wall, kPointClass2 an open side. What lies within `reach` of a pass counts as cut,
// and what lies less than `slack` beyond that may stay. Another pattern than Linear, Offset and PartOffset makes no
// passes. Fails as the patterns do (tahcutpat.h).
Status path_FillArea(CutPattern pattern, double reach, const PathRun &run, NestTree &regions, double slack = 0);

// The reach at which no gap stays wider than the step-over; with the tolerance, or every slight bend would get a spur.
inline double path_FinishingReach(const PathRun &run) { return run.stepover / 2 + run.tolerance; }

// The radius of the tool's flat end, but at least half the step-over.
double path_EffectiveRadius(const PathRun &run);
