// What the part says about the levels of an operation: how deep they go, where its flats lie, and on which side of a
// curve the tool must run. Those that take a projector set lines of their own on it, and fail as it does.
#pragma once

#include "cfiles/passes/levels/tah.h"

struct Geom;
struct HeightMap;
struct LineProjector;

// As tah_ComputeStepDownLevels, with the depth of the map's lowest place in the region for the rough depth and the
// finishing depth together.
Status tah_ComputeStepDownLevelsToPart(const StepDown &steps, std::span<const double> islandTops,
                                       const NestNode &region, const HeightMap &map, ZLevels &levels);
// The same down to the lowest place beside a curve, or to the bottom of the part where there is nothing beside it.
Status tah_ComputeProfileStepDownLevels(const StepDown &steps, double halfWidth, const Trace &profile,
                                        LineProjector &projector, ZLevels &levels);
// The probe, whose radius is at most `halfWidth`, is dropped up to twice that from the curve.
Status tah_MinHeightAcrossProfile(double halfWidth, const Trace &profile, LineProjector &projector, double &height);

// For each flat of the part more than `window` below the top, the height `offset` and kAboveIsland above it. Highest
// first, and more than the window apart.
ElemArray<double> tah_CollectFlatHeights(double window, const Geom &part, double top, double offset);

// Turns each curve so that the part is lower on its left, where the tool runs; with `reversed`, on its right. A curve
// about which the part says nothing counts as right as it is. Aborted when the user cancels.
Status tahzlevel_OrientRegions(bool reversed, double halfWidth, LineProjector &projector, TraceList &curves);
