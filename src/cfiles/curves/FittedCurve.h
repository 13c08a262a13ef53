// A segment, or an arc or circle through three points, fitted once and then asked as often as needed.
//
//   const FittedCurve curve(ArcSpan::Arc, p1, p2, p3);  // or trace_FitElement(element)
//   for (int i = 0; i <= n; ++i) Use(curve.PointAt(double(i) / n));
//
// Fitting can't fail: three points that define no circle, or an arc too flat to tell its ends apart by their angles
// (Tolerance::Length), count as the segment from p1 to p3. The parameter runs from 0 at p1 to 1 at the end.
#pragma once

#include "cfiles/curves/cvArc.h"

enum class ArcSpan {
  Circle = 0,  // once round, from p1 through p2 and p3 to p1
  Arc = 1,     // from p1 through p2 to p3
};

// In space.
struct FittedCurve {
  Vec3 start, end;
  bool straight = true;
  Arc arc;  // unless straight: counter-clockwise in `frame`
  CoordFrame frame;

  FittedCurve() = default;
  FittedCurve(const Vec3 &from, const Vec3 &to) : start(from), end(to) {}
  FittedCurve(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);

  double Length() const;
  // Radians; 0 when straight.
  double Sweep() const { return straight ? 0 : cvArc_Sweep(arc); }
  // In the world; not for a straight one.
  Vec3 Centre() const { return ToWorld(frame, arc.centre); }
  // Parameters 0 and 1 give the ends exactly.
  Vec3 PointAt(double t) const;
  CurvePoint Evaluate(double t) const;
  Foot ClosestPoint(const Vec3 &point) const;
  // Tight.
  BoundingBox Box() const;
};

// Seen from above. An arc lies at the mean height of its points; an upright one is straight here.
struct FittedCurveXY {
  Vec3 start, end;
  bool straight = true;
  Arc arc;  // unless straight

  FittedCurveXY() = default;
  FittedCurveXY(const Vec3 &from, const Vec3 &to) : start(from), end(to) {}
  FittedCurveXY(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);

  double Length() const;
  double Sweep() const { return straight ? 0 : cvArc_Sweep(arc); }
  // Parameters 0 and 1 give the ends exactly. The tangent is level.
  Vec3 PointAt(double t) const;
  CurvePoint Evaluate(double t) const;
  // Of a point of the whole line or circle: outside 0..1 beyond the ends.
  double ParamOf(const Vec3 &point) const;
  Foot ClosestPoint(const Vec3 &point) const;
  // Tight in x and y.
  BoundingBox Box() const;
};

struct CurveFrame : CurvePoint {
  Vec3 normal;  // to the right of the tangent, seen from above
};

// For a single question; each fits anew.

CurvePoint cvArc_Evaluate3Points(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, double t);
CurveFrame cvArc_Evaluate3PointsWithNormal(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, double t);
Foot cvArc_ClosestPoint3Pts(ArcSpan span, const Vec3 &point, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
Foot cvArc_ClosestPoint3Pts2D(ArcSpan span, const Vec3 &point, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
double cvArc_Length3Points(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
// Wider than the curve by Tolerance::General on every axis along which it is not flat.
BoundingBox cvArc_BoxThrough3Points(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
