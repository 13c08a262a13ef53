// Curves that lie in a plane of any slope.
#pragma once

#include "cfiles/trace/TRACEArcFit.h"

// A copy in the coordinates of the plane; and the way back, on which null stays null.
Owned<Trace> CADTrace_InPlane(const Trace &trace, const CoordFrame &plane);
Owned<Trace> CADTrace_FromPlane(Owned<Trace> flat, const CoordFrame &plane);

// Any other curve stays as it is.
void CADTrace_ArcFitPlanar(const ArcFitLimits &limits, Trace &trace);

// Of the area within a closed curve. BadArgument when it is not planar; fails as trace_IsPlanar does.
Status CADTrace_GetPlanarCentroid(const Trace &trace, Vec3 &centroid);
