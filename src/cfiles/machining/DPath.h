// The driver of drilling, tapping, boring and reverse boring. It finds the holes in the chosen curves, puts them in
// order, and writes one canned cycle for each, with the transfers between them; the post-processor expands the cycles.
#pragma once

#include <functional>

#include "cfiles/machining/HoleEnds.h"
#include "cfiles/machining/mop.h"
#include "cfiles/machining/pathparams.h"

struct DrillToolRecord;

// How low the tip can go on a level way without touching what still stands; -DBL_MAX where nothing stands. Empty when
// only the holes are known.
using StandingOnWay = std::function<double(const Vec3 &from, const Vec3 &to)>;

// Makes holes at the curves; HoleCurves.h tells which of them are holes. The moves are appended to a toolpath that has
// its header records. A failure leaves it empty. All arguments are in the machining frame.
//
// The feed into a hole begins at the approach distance above what stands over it. The cycle's clearance gives that
// height, measured from the top of the hole. In skim mode the tool crosses to the next hole just above what stands on
// its way.
//
// - BadArgument: there is neither a part nor a curve, or the type makes no holes.
// - BadHoleDiameter: a countersink is wider than its tool.
// - BadDrillDepth: the depth isn't above 0.
// - BadClearance: the clearance mode has no name.
Status DPath_Drilling(const JobBoxes &boxes, const DrillToolRecord &tool, const MopFeedsSpeeds &feeds,
                      const MopRegions &curves, const MopHoleParams &hole, const MopHoleAuxParams &aux,
                      const MopClearanceParams &clearance, ClsToolpath &toolpath, const StandingOnWay &standing = {},
                      const Geom *part = nullptr, const HoleDepthJudge &judgeDepths = {});

// How deep a cycle makes its hole as wide as the tool; below 0 where only the point goes in. None for a back bore or a
// countersink, which make no hole.
std::optional<double> DPath_WideDepth(const DrillToolRecord &tool, const ClsCycle &cycle);

// Puts the holes in rows, as the sort fields of the block say. Two neighbours are in one row if they differ by no more
// than the general tolerance across it.
void DPath_SortHoles(const MopHoleParams &params, std::span<Vec3> holes);
