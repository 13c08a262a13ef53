// NURBS curves and surfaces from the system's own geometry: traces, boxes, picked points, the splines of drawings.
// NurbsFailed for what the kit refuses; kits/nlib/construct.h says what that is, and which way the parameters run.
#pragma once

#include "cfiles/trace/splines/NlibInterface.h"

// Curves.

// The polyline through all points of the trace, those inside arcs too. BadArgument for fewer than two.
Status NlibInterface_TraceToCurve(const Trace &trace, NlibCurve &curve);
Status NlibInterface_PolylineCurve(bool reversed, const Trace &trace, NlibCurve &curve);
// Strokes the arcs first.
Status NlibInterface_MakeCurveFromTrace(const Trace &trace, double tolerance, NurbsCurveRecord &record);

// The counts may be a file's: there must be degree + 1 more knots than points, and a weight for each point or none.
Status NlibInterface_FormulateCurve(int degree, std::span<const double> knots, std::span<const Vec3> points,
                                    std::span<const double> weights, NlibCurve &curve);
// Through the points. Only the directions of the derivatives count, and a zero one leaves its end free.
Status NlibInterface_FitCurve(int degree, std::span<const Vec3> points, const Vec3 &startDerivative,
                              const Vec3 &endDerivative, NlibCurve &curve);

// Surfaces. Traces are stroked at the general tolerance.

// The corners go round the patch.
Status NlibInterface_CreateBilinearSurface(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &p4,
                                           NurbsSurfaceRecord &record);
// Within four sides, in any order and direction. BadArgument for another number.
Status NlibInterface_CreateCoonsSurface(const TraceList &sides, NurbsSurfaceRecord &record);
Status NlibInterface_CreateRuledSurface(const Trace &first, const Trace &second, NurbsSurfaceRecord &record);
// The curve's start moves to `end`.
Status NlibInterface_CreateExtrudedSurface(const NurbsCurveRecord &directrix, const Vec3 &end,
                                           NurbsSurfaceRecord &record);
Status NlibInterface_CreateRevolvedSurface(const NurbsCurveRecord &generatrix, double startDegrees, double endDegrees,
                                           const Vec3 &axisStart, const Vec3 &axisEnd, NurbsSurfaceRecord &record);

// Over the unit square, u along x and v along y. The box should be flat: only its last corner has the upper z.
Status NlibInterface_CreateBoxPlane(const BoundingBox &box, NlibSurface &plane);
// Makes a curve that lies above such a plane its trim curve.
void NlibInterface_CurveToUnitSquare(const NlibSurface &plane, NlibCurve &curve);
