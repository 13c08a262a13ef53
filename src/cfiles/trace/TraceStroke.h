// Traces as polylines: arcs replaced by chords, points at equal steps; and the normals of tool outlines.
//
// A tolerance is how far a chord may lie from its arc. The ends of every element stay exactly where they are.
#pragma once

#include <functional>
#include <optional>

#include "cfiles/trace/TraceElement.h"

// Every point takes its other fields from the start of its element. A trace of one point gives that point twice.
Owned<Trace> trace_StrokeArcs(double tolerance, const Trace &trace);

// Replaces the traces that have arcs; the nodes stay.
void trace_StrokeArcsInList(double tolerance, TraceList &list);
// New nodes with all the fields of the old ones.
TraceList trace_StrokeArcsCopyList(double tolerance, const TraceList &list);

// What `stroke` makes of a curve, within 0.002 of its size if that is less than the tolerance: small curves keep their
// shape. It fails as `stroke` does.
using CurveStroker = std::function<Status(double tolerance, Owned<Trace> &trace)>;
Status trace_StrokeInProportion(double tolerance, const CurveStroker &stroke, Owned<Trace> &trace);

// In place, for one arc or circle: the new points are copies of its start. The element's ends keep their nodes.
void trace_StrokeElement(double tolerance, const TraceElement &element, Trace &trace);
// In place; the vector of each new point is the unit direction from its arc's centre to it. Collinear for an arc whose
// points define none; the arcs before it are stroked then.
Status trace_StrokeArcsWithNormals(double tolerance, Trace &trace);

// Points at equal distances along the trace: the fewest steps that are shorter than `maxLength`, or else `count` steps.
// The ends keep their records; the points between take their other fields from the second point. BadArgument when
// neither is given, for a negative count, and for a length of 0 or one that asks for more steps than an int holds.
Status trace_Resample(const Trace &trace, std::optional<double> maxLength, std::optional<int> count,
                      Owned<Trace> &result);

// Unit vectors in XY; the normals point to the left of the direction of travel. Zero where there is no direction.
struct EndNormals {
  Vec3 startNormal, endNormal;
  Vec3 startTangent, endTangent;
};
EndNormals trace_ElementEndNormals(const TraceElement &element);

// Writes the normals into the vectors of the element's own end points, then appends copies of all its points to
// `trace`, which is made if it is null.
void trace_AppendElementWithNormals(const TraceElement &element, const Vec3 &startNormal, const Vec3 &endNormal,
                                    Owned<Trace> &trace);
