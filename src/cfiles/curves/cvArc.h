// Arcs and circles as a centre, a radius and two angles. For those of traces, which are three points, see
// FittedCurve.h; for their points, cvArcStroke.h.
//
// The points of an Arc always run counter-clockwise from its start angle to its end angle, through angle 0 when the
// end is the smaller. `clockwise` only reverses the travel: a parameter t runs from 0 to 1 along the travel, so on a
// clockwise arc from the end angle back to the start angle. A full circle ends at its start angle plus 2 pi.
//
// An arc in space lies in the XY plane of a CoordFrame that goes with it.
#pragma once

#include "cfiles/curves/cv.h"

struct Arc {
  Vec3 centre;
  double startAngle = 0;  // radians from +X
  double endAngle = 0;
  double radius = 0;
  bool clockwise = false;
};

struct CurvePoint {
  Vec3 point;
  Vec3 tangent;  // unit, along the travel; zero where there is no direction
};

struct ArcPoint : CurvePoint {
  double angle = 0;
};

// The angle of a point about a centre seen from above, 0..2 pi; and the way back, at the centre's height.
double cvArc_AngleOf(const Vec3 &point, const Vec3 &centre);
Vec3 cvArc_PointAtAngle(const Arc &arc, double angle);

// Counter-clockwise from angle 0.
constexpr Arc cvArc_Circle(const Vec3 &centre, double radius) { return {centre, 0, kTwoPi, radius, false}; }

// Above 0; equal angles count as a full turn.
constexpr double cvArc_Sweep(const Arc &arc) {
  return arc.endAngle > arc.startAngle ? arc.endAngle - arc.startAngle : arc.endAngle + kTwoPi - arc.startAngle;
}
double cvArc_Length(const Arc &arc);

// Evaluating. These can't fail; they take equal angles as a full turn.

double cvArc_AngleAt(const Arc &arc, double t);
Vec3 cvArc_TangentAtAngle(const Arc &arc, double angle);
// An angle within Tolerance::Angle of an end gives exactly 0 or 1, the start of a full circle 0. An angle that is not
// on the arc gives a parameter below 0 or above 1, whichever end is nearer.
double cvArc_ParamAtAngle(const Arc &arc, double angle);

// The same for an arc from outside: Degenerate when its angles are within Tolerance::Length of each other.

// The point's z is 0.
Status cvArc_Evaluate(const Arc &arc, double t, ArcPoint &result);
// At the centre's height. Degenerate also for a radius within Tolerance::Length of 0.
Status cvArc_PointAt(const Arc &arc, double t, Vec3 &point);
// Counter-clockwise. Here the angles need only differ by Tolerance::Angle.
Status cvArc_ParamOfAngle(double startAngle, double endAngle, double angle, double &t);
Status cvArc_ParamOfPoint(const Arc &arc, const Vec3 &point, double &t);

// Closest points.

// On the whole circle, towards the point in space; t may lie outside 0..1.
Status cvArc_ClosestPoint(const Vec3 &point, const Arc &arc, Foot &foot);
// On the arc itself, seen from above; the foot is at the centre's height, and a distance up to kTouchTolerance is 0.
Foot cvArc_ClosestPointOnSweep(const Vec3 &point, const Arc &arc);
// The same; Degenerate for an arc with equal angles.
Status cvArc_ClosestPointOnArc(const Vec3 &point, const Arc &arc, Foot &foot);

// Building in the XY plane.

// Degenerate when start and end coincide, BadArgument when one is not at the radius, both within Tolerance::Length.
Status cvArc_FromCentreEnds(const Vec3 &centre, const Vec3 &start, const Vec3 &end, double radius, bool clockwise,
                            Arc &arc);
// From p1 through p2 to p3, or once round, at their mean height. Degenerate when two points coincide, Collinear when
// they lie on a line, BadArgument when they do so seen from above.
Status cvArc_Through3Points2D(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &arc);
Status cvArc_CircleThrough3Points2D(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &circle);

// Building in space. Degenerate when two points coincide, Collinear when they span no plane.

// The frame stands at p2, and the arc runs counter-clockwise in it.
Status cvArc_Through3Points(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &arc, CoordFrame &frame);
Status cvArc_CircleThrough3Points(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &circle, CoordFrame &frame);
// The shorter arc from `start` to the ray towards `end`. The frame stands at the centre, with X towards the start.
Status cvArc_FromCentreStartEnd3D(bool clockwise, const Vec3 &centre, const Vec3 &start, const Vec3 &end, Arc &arc,
                                  CoordFrame &frame);
// In the coordinates of the given frame.
Status cvArc_CircleFromDiameter(const Vec3 &p1, const Vec3 &p2, const CoordFrame &frame, Arc &circle);

// Whether an arc in this frame, seen from above, turns the other way round.
constexpr bool cvArc_IsNormalDown(const CoordFrame &frame) { return frame.axes.z.z < 0; }
