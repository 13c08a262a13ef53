// CheckCoplanarity: the one plane in which several curves lie, for the constructions that work in a plane.
//
// Beside it: the edits of curves (CADTrace.h), circles that touch (CADGeomCnstr.h), normal and tangent lines
// (CADLine.h), outlines of triangles (CADOutline.h).
#pragma once

#include <span>

#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/trace.h"

enum class PlanarKind { NotPlanar = 0, Planar = 1, Straight = 2, Point = 3 };

// What a curve spans.
struct CurveSpan {
  PlanarKind kind = PlanarKind::NotPlanar;
  Vec3 origin;     // its start
  Vec3 direction;  // unit: the normal of a planar one, the way of a straight one
};

CurveSpan CheckCoplanarity_PlanarKind(const Trace &curve);
// A straight one without length is a point.
CurveSpan CheckCoplanarity_PlanarKind(const FittedCurve &curve);

// What rounding may leave between things that meet near these points.
double CheckCoplanarity_Slack(const Vec3 &a, const Vec3 &b);
bool CheckCoplanarity_PointInPlane(const CoordFrame &plane, const Vec3 &point);

// The plane of the first planar one; without one, the normal of two lines is the cross product of their ways.
// Collinear when all lie on one line, NotPlanar when there is no such plane.
Status CheckCoplanarity_CommonPlane(std::span<const CurveSpan> spans, CoordFrame &plane);
// The same for two curves; but parallel lines, which no construction can join, count as Collinear.
Status CheckCoplanarity(const Trace &a, const Trace &b, CoordFrame &plane);
