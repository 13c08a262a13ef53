/*
 * Closes traces whose ends nearly meet, and adds or removes closing points. The XY variant moves
 * only the position of the last point, while the one in space first asks IsClosable and then
 * copies the whole first point. Both split a lone, nearly full arc before they touch its end. The
 * list routines apply these to each node and mark the lists changed.
 */
#include "cfiles/trace/chains/TraceClosure.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// With a tolerance of 0.1 the trace must be longer than 0.2, which keeps tiny traces from
// collapsing. If the test for straightness fails, the trace counts as not closable.
bool IsClosable(double tolerance, const Trace &trace) {
  bool straight = false;
  return trace_GetGap(trace) <= tolerance && trace_IsStraight(kZeroTolerance, trace, straight) == Status::Ok &&
         !straight && trace_GetLength(trace) > 2 * tolerance;
}

// An arc whose ends meet has no length, so a trace that is one nearly full arc becomes two before it is closed.
void HalveLoneArc(Trace &trace) {
  const TraceElement arc = trace_ElementAtNode(trace.used.head);
  if (arc.kind != ElementKind::Arc || arc.endNode != bslist_GetLast(trace.used)) return;
  const FittedCurve curve = trace_FitElement(arc);
  if (curve.Sweep() <= kMaxArcSweep) return;
  // Copied before the middle point moves, so the new points inherit the other fields of the old
  // middle and start. The order becomes start, 0.25, 0.5, 0.75, end, with 0.5 as the corner
  // between the arcs.
  TracePoint interior = *arc.points[1], corner = *arc.points[0];
  arc.points[1]->position = curve.PointAt(0.75);
  corner.position = curve.PointAt(0.5);
  interior.position = curve.PointAt(0.25);
  ring_InsertAfter(ring_InsertAfter(arc.startNode, trace, interior), trace, corner);
}

}  // namespace

Status trace_AreAllClosedXY(const TraceList &list) {
  if (list.empty()) return Status::NullReference;
  for (const TraceListNode &node : list) {
    if (!trace_IsClosedXY(*node.trace)) return Status::AlgorithmFailed;
  }
  return Status::Ok;
}

void trace_SnapClose(double tolerance, Trace &trace) {
  // Written as a negated comparison, so a gap that is NaN also leaves the trace alone.
  if (trace.empty() || trace_IsClosedXY(trace) || !(trace_GetGapXY(trace) <= tolerance)) return;
  // Has to come before the end moves, since the arc is fitted through its separate ends.
  HalveLoneArc(trace);
  trace.back().position = trace.front().position;
}

void trace_SnapCloseTraceList(double tolerance, TraceList &list) {
  for (TraceListNode &node : list) trace_SnapClose(tolerance, *node.trace);
  trace_MarkListChanged(list);
}

void trace_SnapClose3D(double tolerance, Trace &trace) {
  if (trace.empty() || trace_IsClosed(trace) || !IsClosable(tolerance, trace)) return;
  HalveLoneArc(trace);
  trace.back() = trace.front();
}

void trace_SnapClose3DTraceList(double tolerance, TraceList &list) {
  for (TraceListNode &node : list) trace_SnapClose3D(tolerance, *node.trace);
  trace_MarkListChanged(list);
}

void trace_ExtractClosableTraces(double tolerance, TraceList &list, TraceList &closed) {
  TraceList closable = bslist_RemoveIf([&](TraceListNode &node) { return IsClosable(tolerance, *node.trace); }, list);
  for (TraceListNode &node : closable) trace_SnapClose3D(tolerance, *node.trace);
  bslist_AppendList(std::move(closable), closed);
  trace_MarkListChanged(list);
  trace_MarkListChanged(closed);
}

void trace_CloseXY(Trace &trace) {
  if (!trace_IsClosedXY(trace)) ring_Append(trace, trace.front());
}

void trace_RemoveClosingPoint(Trace &trace) {
  TraceNode *last = bslist_GetLast(trace.used);
  if (last != trace.used.head && trace_IsClosedXY(trace)) ring_RemoveNode(last, trace);
}
