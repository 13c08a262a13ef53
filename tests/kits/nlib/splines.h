// Curves and surfaces for tests and benchmarks.
#pragma once

#include "kits/nlib/nlib.h"
#include "support/random.h"

// Over 0..range, with so many spans of uneven length. Some inner knots stand several times, up to a crease.
NlibKnots RandomKnots(Random &random, int degree, int spans, double range, bool clamped);

// Of degree 1 to 5, within +-extent; rational and unclamped by chance.
NlibCurve RandomCurve(Random &random, double extent, double range);
// The same as a landscape over about 0..size in x and y, with heights within +-relief.
NlibSurface RandomSurface(Random &random, double size, double relief, const Vec3 &range);

// Level; counter-clockwise from one angle to the other.
NlibCurve ArcCurve(const Vec3 &centre, double radius, double startDegrees = 0, double endDegrees = 360);
// Closed.
NlibCurve PolygonCurve(std::vector<Vec3> corners);
// About the Z axis, all the way round. The profile is given in XY, with y for the height.
NlibSurface Revolved(NlibCurve profile);

NlibSurface Placed(NlibSurface surface, const CoordFrame &frame);
