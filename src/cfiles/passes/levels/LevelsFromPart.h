// What the part says about the levels of an operation: how deep they go, where its flats lie, and on which side of a
// curve the tool must run. The probes are those of Ground.h, and all fail as its routines do.
#pragma once

#include <functional>

#include "cfiles/passes/levels/Ground.h"
#include "cfiles/passes/levels/tah.h"

struct Geom;

// As tah_ComputeStepDownLevels, but the rough and the finishing depth together lead down to the highest ground in the
// region, or to the bottom of the part where there is no ground. Ground above the top gets a single level, at its own
// height.
Status tah_ComputeStepDownLevelsToPart(const StepDown &steps, std::span<const double> islandTops,
                                       const NestNode &region, double toolRadius, Projection &probe, ZLevels &levels);
// The same down to the highest ground on the lower side of a curve; on both sides where neither is.
Status tah_ComputeProfileStepDownLevels(const StepDown &steps, double halfWidth, const Trace &profile,
                                        const SweptGround &swept, LineProjector &probe, ZLevels &levels);

// For each flat of the part more than `window` below the top, the height `offset` and kAboveIsland above it. Highest
// first, and more than the window apart.
ElemArray<double> tah_CollectFlatHeights(double window, const Geom &part, double top, double offset);

// Up to which side a face ends at a curve, if its cut goes below that; else it leaves None.
using FindEdge = std::function<Status(const Trace &, GroundStep &)>;

// Turns each curve so that the part is lower on its left, where the tool runs; with `reversed`, on its right. A curve
// about which the part says nothing counts as right as it is. Beside a taller wall a cut that goes below its curve
// would mill away the face that ends there, so that face alone counts, however little of the curve is its edge. Aborted
// when the user cancels.
Status tahzlevel_OrientRegions(bool reversed, double halfWidth, const FindEdge &findEdge, LineProjector &projector,
                               TraceList &curves);
