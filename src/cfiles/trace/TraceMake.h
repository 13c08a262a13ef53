// New traces from a few values. Those named ...Node come in a list node of their own.
#pragma once

#include <optional>
#include <span>

#include "cfiles/base/containers/array.h"
#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/trace.h"

// The three points of an arc whose ends nearly meet no longer define it, so a longer one is made as two.
inline constexpr double kMaxArcSweep = 350 * kRadiansPerDegree;

// Piece by piece, on a trace from ring_Create<TracePoint>(). Each returns the new last node.

TraceNode *trace_AppendPoint(Trace &trace, const Vec3 &position, std::uint32_t flags = 0);
// The arc from the last point through `through` to `end`; as two halves beyond kMaxArcSweep.
TraceNode *trace_AppendArc(Trace &trace, const Vec3 &through, const Vec3 &end);
// The part of a curve between two parameters, from the last point to exactly `end`: a line, an arc or two halves.
TraceNode *trace_AppendCurvePart(Trace &trace, const FittedCurve &curve, double from, double to, const Vec3 &end);

// Lines.

// Null without a point.
Owned<Trace> trace_MakePolyline(std::span<const Vec3> positions);
Owned<TraceListNode> trace_MakePointNode(const Vec3 &point);
Owned<TraceListNode> trace_MakeLineNode(const Vec3 &p0, const Vec3 &p1);
// Closed.
Owned<TraceListNode> trace_MakeQuadNode(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
// Counter-clockwise from the least x and y, at half the box's height.
Owned<TraceListNode> trace_MakeBoxRectangleNode(const BoundingBox &box);
// `close` repeats the first point unless the trace is closed in XY; a height replaces every z. BadArgument without a
// point.
Status trace_MakeNodeFromPointArray(bool close, std::optional<double> height, const ElemArray<Vec3> &points,
                                    Owned<TraceListNode> &node);
// The corners go round a rectangle. The radius is at most half its shorter side, and none below kPointTolerance.
Owned<TraceListNode> trace_MakeRoundedRectangle(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3,
                                                double radius);

// Arcs and circles.

Owned<Trace> trace_MakeArc3Points(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2);
Owned<Trace> trace_MakeCircle3Points(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2);
// Counter-clockwise about the normal, starting in the X direction. Degenerate unless the two are perpendicular.
Status trace_MakeCircle(const Vec3 &centre, double radius, const Vec3 &xDirection, const Vec3 &normal,
                        Owned<Trace> &trace);
// Level, and counter-clockwise for a positive sweep. BadArgument for 360 degrees or more and for a start at the
// centre; Degenerate for one that is not level with it.
Status trace_MakeArcBySweep(const Vec3 &centre, const Vec3 &start, double sweepDegrees, Owned<Trace> &trace);
// The shorter way from `start` to the ray towards `end`. Fails as cvArc_FromCentreStartEnd3D does.
Status trace_MakeArcFromCentre(const Vec3 &centre, const Vec3 &start, const Vec3 &end, Owned<Trace> &trace);

// Of the circle through three points. Points on a line give Ok and leave `centre` as it is.
Status trace_GetArcCentre(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2, Vec3 &centre);
