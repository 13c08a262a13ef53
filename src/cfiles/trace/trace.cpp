/*
 * Builds and queries lists of traces, and walks a trace point by point. Changes to a whole list
 * are announced through the object id of its head, so an empty list has nothing to announce.
 */
#include "cfiles/trace/trace.h"

Owned<TraceListNode> trace_MakeListNode(Owned<Trace> trace) {
  if (!trace) return nullptr;
  Owned<TraceListNode> node = MakeOwned<TraceListNode>();
  node->trace = std::move(trace);
  return node;
}

TraceListNode *trace_AppendToList(Owned<Trace> trace, TraceList &list) {
  return bslist_Append(trace_MakeListNode(std::move(trace)), list);
}

void trace_MarkListChanged(TraceList &list) {
  if (list.head) list.head->objectId = NextObjectId();
}

ObjectId trace_GetMaxId(const TraceList &list) {
  // Stays the answer for an empty list.
  ObjectId largest = -1;
  for (const TraceListNode &node : list) largest = std::max(largest, node.objectId);
  return largest;
}

void trace_SetMotionCodeTraceList(MotionCode code, TraceList &list) {
  for (TraceListNode &node : list) trace_SetMotionCode(code, *node.trace);
  trace_MarkListChanged(list);
}

bool trace_NextPoint(TracePointSource &source, Vec3 &point) {
  if (!source.current) return false;
  point = source.current->data.position;
  source.current = bslist_Next(source.current, source.trace->used);
  return true;
}

bool trace_NextPointWithMark(TracePointSource &source, Vec3 &point, bool &marked) {
  // Read before the step, which moves `current` on to the next point. For P, Q the results are
  // true, then false with Q delivered; a further call gives false and leaves `point` and `marked`
  // alone.
  if (source.current) marked = source.current->data.flags & kPointMark;
  return trace_NextPoint(source, point) && source.current;
}

std::vector<const Trace *> trace_TracesOf(const TraceList &list) {
  std::vector<const Trace *> traces;
  for (const TraceListNode &node : list) traces.push_back(node.trace.get());
  return traces;
}
