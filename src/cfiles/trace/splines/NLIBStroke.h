// NURBS curves as traces. Every corner of a curve is a point of its trace, and the chords between the points stay
// within the tolerance; a tolerance of 0 means the general one. A curve that comes back to its start gives a trace that
// is closed exactly, whatever the rounding: an open one has no inside, and a hole would be drilled where it starts.
//
// NullReference for an empty curve, NurbsFailed for one that is not sound or wider than kWidestNurbs.
#pragma once

#include "cfiles/trace/splines/NlibInterface.h"

// Damaged files have curves and faces of any size, which would never be done.
inline constexpr double kWidestNurbs = 1e7;
inline bool NLIBStroke_IsTooWide(const BoundingBox &box) {
  const Vec3 size = bbox_Size(box);
  return !(std::max({size.x, size.y, size.z}) <= kWidestNurbs);
}

// A circle or an arc comes as such, a curve that stays at one point as that point.
Status NLIBStroke_StrokeCurve(double tolerance, const NlibCurve &curve, Owned<Trace> &trace);
// The pieces of a composite come as one trace.
Status NlibInterface_StrokeCurveRecord(double tolerance, const NurbsCurveRecord &record, Owned<Trace> &trace);

// A trim curve, as a polyline of the parameter plane. It takes half the tolerance, measured on the surface; the facets
// need the other half.
Status NLIBStroke_StrokeCurveOnSurface(double tolerance, const NlibCurve &curve, const NlibSurface &surface,
                                       Owned<Trace> &trace);

// From the first direction towards the second; a full circle when its ends meet. Degenerate for parallel directions.
Status NLIBStroke_StrokeArc(const Vec3 &centre, const Vec3 &startDirection, const Vec3 &secondDirection, double radius,
                            double sweepDegrees, Owned<Trace> &trace);
