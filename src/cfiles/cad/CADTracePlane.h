// Curves that lie in a plane of any slope.
#pragma once

#include "cfiles/trace/trace.h"

// The way back from trace_CopyInFrame, on which null stays null.
Owned<Trace> CADTrace_FromPlane(Owned<Trace> flat, const CoordFrame &plane);

// The centroid of the area within a closed curve. BadArgument when the curve is not planar; fails as trace_IsPlanar
// does.
Status CADTrace_GetPlanarCentroid(const Trace &trace, Vec3 &centroid);
