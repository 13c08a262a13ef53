// Straight lines across a region, at equal distances that never exceed the step-over.
#pragma once

#include <vector>

#include "cfiles/strategies/PathRun.h"

// Each line as the parts of it that lie in the region, which may be none. The run's block says on which side they
// start and which way they run; the angle is in degrees. BadStepover for one that makes more than a million lines.
Status path_MakeParallelLines(const PathRun &run, double angle, const NestNode &region, std::vector<TraceList> &lines);

// For a run without regions: makes the rectangle round a box, grown by the tool's radius, its region.
void path_DefaultRegionTo(BoundingBox box, PathRun &run);

// The direction at this angle, of unit length.
Vec3 path_DirectionAt(double degrees);
