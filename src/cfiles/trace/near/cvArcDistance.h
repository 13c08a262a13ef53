// Closest points of circles, points and segments, seen from above. A circle is given by three points, and its
// parameter is the fraction of a turn from the first of them, in the direction in which they follow each other.
// For the elements of traces, with their ends, there is trace_ElementDistance.
#pragma once

#include "cfiles/curves/FittedCurve.h"

// Circles that cross give their first crossing, circles about one centre the first point of the smaller. Three points
// that make no circle count as the segment from the first to the third.
PointPair cvArc_ClosestPointsOfCircles3Pts(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &q1,
                                           const Vec3 &q2, const Vec3 &q3);

// These two fail as cvArc_Through3Points2D does. From the centre, the nearest point is the circle's first.
Status cvArc_ClosestPointOnCircle3Pts(const Vec3 &point, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Foot &foot);
// The segment's point nearest to the CENTRE, and the circle's point nearest to that: the closest pair only for a
// segment outside the circle.
Status cvArc_ClosestPointsSegmentCircle3Pts(const Vec3 &a, const Vec3 &b, const Vec3 &p1, const Vec3 &p2,
                                            const Vec3 &p3, PointPair &pair);

// The nearest of the four pairs of ends.
PointPair cvArc_ClosestEndPoints(const Vec3 &a1, const Vec3 &b1, const Vec3 &a2, const Vec3 &b2);

// The closest points of any two fitted curves, between their ends; distance 0 where they cross.
PointPair cvArc_ClosestPointsOfCurves(const FittedCurveXY &first, const FittedCurveXY &second);
