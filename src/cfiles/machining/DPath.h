// The driver of drilling, tapping, boring and reverse boring. It finds the holes in the chosen curves, puts them in
// order, and writes one canned cycle for each, with the transfers between them; the post-processor expands the cycles.
#pragma once

#include <functional>

#include "cfiles/machining/HoleEnds.h"
#include "cfiles/machining/mop.h"
#include "cfiles/machining/pathparams.h"

struct DrillToolRecord;

// How low the tip can go on a level way without touching what still stands; -DBL_MAX over nothing. Empty when only the
// holes are known.
using StandingOnWay = std::function<double(const Vec3 &from, const Vec3 &to)>;

// Appends to a toolpath that has its header records; a failure leaves it empty. All is in the machining frame.
// BadArgument with neither a part nor curves, or for a type that makes no holes; BadDrillDepth; BadClearance;
// BadHoleDiameter for a countersink that is wider than its tool.
//
// Each hole is fed into from the approach distance above what stands over it: its cycle tells that as the clearance. A
// skim crosses above what stands on its way. HoleCurves.h tells which curves are holes, from the part when there is
// one.
Status DPath_Drilling(const JobBoxes &boxes, const DrillToolRecord &tool, const MopFeedsSpeeds &feeds,
                      const MopRegions &curves, const MopHoleParams &hole, const MopHoleAuxParams &aux,
                      const MopClearanceParams &clearance, ClsToolpath &toolpath, const StandingOnWay &standing = {},
                      const Geom *part = nullptr, const HoleDepthJudge &judgeDepths = {});

// How deep a cycle makes its hole as wide as the tool; below 0 where only the point goes in. None where it makes none.
std::optional<double> DPath_WideDepth(const DrillToolRecord &tool, const ClsCycle &cycle);

// Into rows, as the sort fields of the block say. Holes share a row when they are within the general tolerance of
// their neighbour across it.
void DPath_SortHoles(const MopHoleParams &params, std::span<Vec3> holes);
