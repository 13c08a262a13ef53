// Cutting traces: at their crossings, at one place and between two; and moving the start of a closed one.
//
// A piece of an arc or circle is an arc on the same curve (two, beyond kMaxArcSweep). A point that is made here takes
// its other fields from the start of its element. A location needs its node, point and parameter, and for
// trace_SplitAtIntersections its trace and index too.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/near/TraceDistance.h"

// The place that a search for the closest point has found on the trace.
TraceLocation trace_LocationOfFoot(const TraceFoot &foot, const Trace &trace);

// At crossings. The pieces come in the order of the trace, in new nodes, with the trace's motion code; kPointSplit is
// set where they were cut and nowhere else. Places within kTouchTolerance of a corner or of each other count as one, so
// every piece has a length. A closed trace does not fall apart at its start: the piece that runs through there is last.

// Appends the pieces between the places that the records name on this trace; a copy when there is none.
void trace_SplitAtIntersections(const ElemArray<TraceIntersection> &records, const Trace &trace, TraceList &pieces);
// The same for many traces at once, a list for each; it reads the records only once.
std::vector<TraceList> trace_SplitEachAtIntersections(const ElemArray<TraceIntersection> &records,
                                                      const std::vector<const Trace *> &traces);
// Empty when the trace does not cross itself.
TraceList trace_SplitAtSelfIntersections(const Trace &trace);

// These replace the traces by their pieces. BadArgument for an empty list.

// Where a trace meets another of the list. A list of one trace stays as it is.
Status trace_SplitListAtMutualCrossings(TraceList &list);
// Where a trace meets one of the other list.
Status trace_SplitListsAtIntersections(TraceList &a, TraceList &b);

// At given places.

// Appends the piece before the location and the piece after it. Both have kPointSplit there.
void trace_SplitAtLocation(const Trace &trace, const TraceLocation &location, TraceList &pieces);

enum class WalkDirection { Backward = 0, Forward = 1 };

// A copy of the way from one location to the other. Where that passes the ends of the trace, it holds both.
Owned<Trace> trace_ExtractBetween(WalkDirection direction, const Trace &trace, const TraceLocation &from,
                                  const TraceLocation &to);

// Moving the start. A trace that is not closed in XY stays as it is. The old ends stay, as a line without length;
// only a trace that is one circle stays one circle. Locations on the trace are spoilt.

void trace_SetStartAtLocation(const TraceLocation &location, Trace &trace);
// To the place that is nearest in space.
void trace_SetStartNearestPoint(const Vec3 &point, Trace &trace);
// Nearest to the start of `reference`; here the trace must be closed in space.
void trace_SetStartNearest(const Trace &reference, Trace &trace);
