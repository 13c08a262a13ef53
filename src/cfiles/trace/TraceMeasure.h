// Questions that leave a trace as it is: its box, length, ends, middle, shape, area and centroid.
#pragma once

#include "cfiles/trace/TraceElement.h"

// Arcs and circles widen it as cvArc_BoxThrough3Points does. An empty list has an empty box.
BoundingBox trace_GetBoundingBox(const Trace &trace);
BoundingBox trace_GetListBoundingBox(const TraceList &list);
// No wider than the trace itself.
BoundingBox trace_GetTightBox(const Trace &trace);

double trace_GetLength(const Trace &trace);
// Lines as seen from above, arcs and circles at their true length.
double trace_GetLengthXY(const Trace &trace);
// From the element that starts at `from` (null: the first) to the one that ends at `to` (or the last).
double trace_GetLengthBetween(const Trace &trace, TraceNode *from, const TraceNode *to);

enum class TraceEnd { Start = 0, End = 1, Middle = 2 };

// Elements without length are passed over for the tangent. Middle is at half the length; the ends take constant time.
CurvePoint trace_GetEndPointAndTangent(TraceEnd which, const Trace &trace);

// The trace's FIRST point, with the tangent and normal at a parameter of the element that starts at `startNode` (null:
// the first), or of the next one that has a length.
CurveFrame trace_GetStartFrame(double parameter, TraceNode *startNode, const Trace &trace);

// The middle of an element halfway through the points; cheaper than trace_GetMidpoint, which measures.
Vec3 trace_GetMiddlePoint(const Trace &trace);

struct TraceMidpoint : CurvePoint {
  TraceNode *elementNode = nullptr;  // where the element that holds it starts
};

// At half of trace_GetLengthBetween; `fromPosition` when that is 0.
TraceMidpoint trace_GetMidpoint(const Trace &trace, TraceNode *from, const Vec3 &fromPosition, const TraceNode *to);

// Moves `current` on by a distance, or to the last point, taking interior points as corners; false when it can't move.
// The cursor is null before the first call, which starts at the first point.
bool trace_AdvanceAlongPolyline(const Trace &trace, double distance, TraceNode *&cursor, TracePoint &current);

// The tolerance bounds 1 - cosine between the normals at the points; `normal` is the first of them. Collinear for two
// points, Degenerate for fewer and for more on one line.
Status trace_IsPlanar(double tolerance, const Trace &trace, bool &planar, Vec3 &normal);
// Whether all points are that near to the line through the ends. Degenerate for a trace shorter than the tolerance.
Status trace_IsStraight(double tolerance, const Trace &trace, bool &straight);

// The distance between the ends, in space and seen from above.
inline double trace_GetGap(const Trace &trace) {
  return Distance(trace_FirstPosition(trace), trace_LastPosition(trace));
}
inline double trace_GetGapXY(const Trace &trace) {
  return DistanceXY(trace_FirstPosition(trace), trace_LastPosition(trace));
}
inline bool trace_IsClosed(const Trace &trace) { return !trace.empty() && trace_GetGap(trace) <= kZeroTolerance; }
inline bool trace_IsClosedXY(const Trace &trace) { return !trace.empty() && trace_GetGapXY(trace) <= kZeroTolerance; }

// Seen from above, never negative. BadArgument unless the trace is closed in XY.
Status trace_GetArea(const Trace &trace, double &area);
// Of the area of a trace that is closed in XY, with z 0. Without an area, the point at half the length.
Vec3 trace_GetCentroid(const Trace &trace);

struct TraceCircle {
  Vec3 centre, normal;
  double radius = 0;
};
// The one that a closed trace runs round, within the general tolerance and 3 % of the radius: in arcs, or in more than
// six straight sides.
std::optional<TraceCircle> trace_FindCircle(const Trace &trace);
