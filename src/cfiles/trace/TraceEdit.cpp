/*
 * Edits traces as rings of points, and lists by taking nodes out. Cleaning walks from a start node
 * that stays and deletes what lies too close behind it, so a trace can shrink to one point and is
 * then freed. Joining appends one ring to another and cleans afterwards, either all of it or just
 * at the seam. List routines that alter nodes or traces mark the list as changed at the end.
 */
#include "cfiles/trace/TraceEdit.h"

#include "cfiles/trace/TraceMeasure.h"

namespace {

bool HasNoLength(const TraceElement &element) { return trace_ElementLength(element) <= kZeroTolerance; }

// Removes the degenerate elements that start at a node; gives the end of the first one that stays, or null.
TraceNode *RemoveDegenerateAt(TraceNode *start, Trace &trace) {
  for (TraceElement element;;) {
    // Each round reads again from the same start, so short steps add up: with points at 0, 0.6 and
    // 1.2 times the tolerance the middle one goes, and the line from 0 to 1.2 stays.
    TraceNode *cursor = start;
    if (!trace_NextElement(trace, cursor, element)) return nullptr;
    if (!HasNoLength(element)) return cursor;
    // Interior points go with the end, so the node behind them is fetched before the first
    // deletion.
    for (const TraceNode *behind = cursor->next; start->next != behind;) trace_DeleteNode(start->next, trace);
  }
}

void FreeIfOnePoint(Owned<Trace> &trace) {
  if (bslist_GetFirst(trace->used) == bslist_GetLast(trace->used)) trace.reset();
}

// Gives the node at which the tail begins to be read; null when there is no seam.
TraceNode *Concatenate(Owned<Trace> tail, Owned<Trace> &head) {
  if (!head) {
    head = std::move(tail);
    return nullptr;
  }
  // Has to be read before the rings are joined; afterwards the last node is the tail's.
  TraceNode *seam = bslist_GetLast(head->used);
  ring_Concat(std::move(tail), *head);
  return seam;
}

// The nodes for whose trace the test holds.
template <class Test>
TraceList TakeOut(TraceList &list, Test &&test) {
  TraceList taken = bslist_RemoveIf([&](TraceListNode &node) { return test(node.trace); }, list);
  trace_MarkListChanged(list);
  return taken;
}

double Rounded(double value) {
  constexpr int kDecimals = 9;
  // Only the fraction is scaled, so that a large coordinate loses no digits.
  const double whole = std::ceil(value);
  // The fraction lies above -1 and up to 0: 1234.5678901234 gives 1235 and -0.4321098766, which
  // rounds to -0.432109877, so 1234.567890123 comes back.
  return whole + bs_RoundToDecimals(value - whole, kDecimals);
}

}  // namespace

Owned<Trace> trace_Copy(const Trace &trace) { return ring_Copy(trace); }

TraceList trace_CopyTraceList(const TraceList &list) {
  TraceList copy;
  for (const TraceListNode &node : list) {
    static_cast<TraceListData &>(*trace_AppendToList(trace_Copy(*node.trace), copy)) = node;
  }
  return copy;
}

void trace_Join(Owned<Trace> tail, Owned<Trace> &head) {
  Concatenate(std::move(tail), head);
  trace_RemoveDegenerateElements(head);
}

void trace_JoinCleaned(Owned<Trace> tail, Owned<Trace> &head) {
  // Where the ends coincide, the tail's first point goes and the head's last stays with its flags.
  if (TraceNode *seam = Concatenate(std::move(tail), head)) RemoveDegenerateAt(seam, *head);
  if (head) FreeIfOnePoint(head);
}

void trace_RemoveDegenerateElements(Owned<Trace> &trace) {
  if (!trace) return;
  for (TraceNode *node = trace->used.head; node;) node = RemoveDegenerateAt(node, *trace);
  FreeIfOnePoint(trace);
}

void trace_RemoveDegenerateElementsInList(TraceList &list) {
  for (TraceListNode &node : list) trace_RemoveDegenerateElements(node.trace);
  TakeOut(list, [](const Owned<Trace> &trace) { return !trace; });
}

void trace_DeleteNode(TraceNode *node, Trace &trace) { ring_Unlink(node, trace.used); }

bool trace_IsDegenerate(const Trace &trace) {
  // The lengths are summed, so many elements that are each below the tolerance can still make a
  // trace with a length.
  double length = 0;
  for (const TraceElement &element : trace_Elements(trace)) {
    length += trace_ElementLength(element);
    if (length > kZeroTolerance) return false;
  }
  return true;
}

void trace_RemoveDegenerateTraces(TraceList &list) {
  TakeOut(list, [](const Owned<Trace> &trace) { return !trace || trace_IsDegenerate(*trace); });
}

void trace_RemoveShortTraces(double minLength, TraceList &list) {
  TakeOut(list, [&](const Owned<Trace> &trace) { return !trace || !(trace_GetLength(*trace) > minLength); });
}

void trace_SplitOffNullTraces(TraceList &list, TraceList &nullList) {
  bslist_AppendList(TakeOut(list, [](const Owned<Trace> &trace) { return trace_IsDegenerate(*trace); }), nullList);
  trace_MarkListChanged(nullList);
}

void trace_SplitOffClosedTraces(TraceList &list, TraceList &closedList) {
  // A trace shrunk to one place has its ends together too, so closedness alone would take it for a
  // loop.
  const auto isLoop = [](const Owned<Trace> &trace) { return trace_IsClosed(*trace) && !trace_IsDegenerate(*trace); };
  bslist_AppendList(TakeOut(list, isLoop), closedList);
  trace_MarkListChanged(closedList);
}

void trace_RoundCoordinates(Trace &trace) {
  for (TracePoint &point : trace) {
    point.position = {Rounded(point.position.x), Rounded(point.position.y), Rounded(point.position.z)};
  }
}

void trace_RoundCoordinatesInList(TraceList &list) {
  for (TraceListNode &node : list) trace_RoundCoordinates(*node.trace);
  trace_MarkListChanged(list);
}

void trace_OffsetZ(double dz, Trace &trace) {
  for (TracePoint &point : trace) point.position.z += dz;
}

void trace_ReverseTraceList(TraceList &list) {
  for (TraceListNode &node : list) ring_Reverse(*node.trace);
  trace_MarkListChanged(list);
}

void trace_SetPointFlags(std::uint32_t flags, Trace &trace) {
  // The interior mark decides how points group into arcs; overwriting it would turn arcs into
  // lines or lines into arcs.
  for (TracePoint &point : trace) point.flags = (point.flags & kPointArcInterior) | (flags & ~kPointArcInterior);
}

int trace_GetPointClass(const TracePoint &point) {
  return (point.flags & (kPointSplit | kPointClass2)) == kPointClass2 ? 2 : 1;
}
