// New curves and surfaces. Each is checked by E_curdef or E_surdef before it is handed out.
#pragma once

#include "kits/nlib/nlib.h"

// From their definition. Positions are plain, not weighted; without weights all are 1. A net has the row of each u
// after the other.

Status U_makcu2(NlibKnots knots, std::vector<NlibPoint> points, NlibCurve &curve);
Status U_maksu2(NlibKnots u, NlibKnots v, std::vector<NlibPoint> net, NlibSurface &surface);
Status N_igs126(NlibKnots knots, std::span<const Vec3> positions, std::span<const double> weights, NlibCurve &curve);
Status N_igs128(NlibKnots u, NlibKnots v, std::span<const Vec3> positions, std::span<const double> weights,
                NlibSurface &surface);

// Curves, over 0..1.

// The polyline through at least two points, at equal steps of the parameter.
Status N_igs106(std::span<const Vec3> points, NlibCurve &curve);
// A curve that stays at a point.
Status N_curpoi(const Vec3 &point, NlibCurve &curve);
// Through the points: the polyline for degree 1, else the cubic spline whose parameter follows the chords. It leaves
// and arrives in the two directions; at an end whose direction is zero it does not bend.
Status N_fitgcd(std::span<const Vec3> points, int degree, const Vec3 &startDirection, const Vec3 &endDirection,
                NlibCurve &curve);
// The same cubic spline, but its parameter grows by each chord's length to this power, and the tangents are its
// derivatives.
Status nlib_CubicThrough(std::span<const Vec3> points, double power, const Vec3 &startTangent, const Vec3 &endTangent,
                         NlibCurve &curve);

// Surfaces. A given curve runs along u, and v over 0..1.

// The patch between four corners, named by their u and v.
Status N_cmsbil(const Vec3 &p00, const Vec3 &p10, const Vec3 &p01, const Vec3 &p11, NlibSurface &surface);
// The curve, moved along the line from its start to `end`.
Status N_igs122(const NlibCurve &directrix, const Vec3 &end, NlibSurface &surface);
// The curve, turned from one angle to the other, right-handed about the axis from its start to its end. Refuses an axis
// without length, and a sweep of 0 or of more than 360 degrees.
Status N_igs120(const NlibCurve &generatrix, const Vec3 &axisStart, const Vec3 &axisEnd, double startDegrees,
                double endDegrees, NlibSurface &surface);

// These two take polylines over 0..1, and refuse other curves.

// The straight lines between points of the same parameter.
Status N_igs118(const NlibCurve &first, const NlibCurve &second, NlibSurface &surface);
// The Coons patch of the sides at v = 0 and v = 1, which run along u, and those at u = 0 and u = 1.
Status N_ascblc(const NlibCurve &v0, const NlibCurve &v1, const NlibCurve &u0, const NlibCurve &u1,
                NlibSurface &surface);
