// The driver of drilling, tapping, boring and reverse boring. It finds the holes in the chosen curves, puts them in
// order, and writes one canned cycle for each, with the transfers between them; the post-processor expands the cycles.
#pragma once

#include "cfiles/machining/mop.h"
#include "cfiles/machining/pathparams.h"

struct DrillToolRecord;

// Appends to a toolpath that has its header records; a failure leaves it empty. All is in the machining frame.
// BadArgument with neither a part nor curves, or for a type that makes no holes; BadDrillDepth; BadClearance;
// BadHoleDiameter for a countersink that is wider than its tool.
Status DPath_Drilling(const JobBoxes &boxes, const DrillToolRecord &tool, const MopFeedsSpeeds &feeds,
                      const MopRegions &curves, const MopHoleParams &hole, const MopHoleAuxParams &aux,
                      const MopClearanceParams &clearance, ClsToolpath &toolpath);

// The top of each curve's hole: the centre of an arc or circle, the centroid of any other closed curve, else the start.
ElemArray<Vec3> DPath_CollectHoles(bool skipDuplicates, const MopRegions &curves);

// Into rows, as the sort fields of the block say. Holes share a row when they are within the general tolerance of
// their neighbour across it.
void DPath_SortHoles(const MopHoleParams &params, ElemArray<Vec3> &holes);
