#include "cfiles/trace/TraceListOps.h"

#include "cfiles/trace/TraceCross.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

template <class Predicate>
void KeepIf(Predicate &&keep, TraceList &list) {
  bslist_RemoveIf([&](const TraceListNode &node) { return !keep(*node.trace); }, list);
  trace_MarkListChanged(list);
}

// None for a trace that is open.
std::optional<double> AreaOf(const Trace &trace) {
  double area = 0;
  return trace_GetArea(trace, area) == Status::Ok ? std::optional(area) : std::nullopt;
}

// The starts lie side by side, because each is looked at again for every trace of the list.
struct Start {
  Vec3 point;
  TraceListNode *node;
};

TraceListNode *TakeNearest(const Vec3 &point, std::vector<Start> &starts) {
  auto best = starts.begin();
  double bestDistance = DBL_MAX;
  for (auto start = starts.begin(); start != starts.end(); ++start) {
    if (const double distance = Distance(point, start->point); distance < bestDistance - kZeroTolerance) {
      bestDistance = distance;
      best = start;
    }
  }
  TraceListNode *node = best->node;
  starts.erase(best);
  return node;
}

}  // namespace

void trace_FilterTraceListByArea(double minArea, std::optional<double> maxArea, TraceList &list) {
  const auto fits = [&](const Trace &trace) {
    const std::optional<double> area = AreaOf(trace);
    return area && *area > minArea && *area <= maxArea.value_or(DBL_MAX);
  };
  KeepIf(fits, list);
}

void trace_RemoveSmallTraces(double minLength, double minArea, TraceList &list) {
  const auto isLarge = [&](const Trace &trace) {
    const std::optional<double> area = AreaOf(trace);
    return area ? *area > minArea : trace_GetLength(trace) > minLength;
  };
  KeepIf(isLarge, list);
}

bool trace_HasSamePositions(const Trace &a, const Trace &b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const TracePoint &p, const TracePoint &q) { return p.position == q.position; });
}

bool trace_ListContainsEqual(const Trace &trace, const TraceList &list) {
  return std::any_of(list.begin(), list.end(),
                     [&](const TraceListNode &node) { return trace_HasSamePositions(trace, *node.trace); });
}

bool trace_IntersectsTraceList(const Trace &trace, const TraceList &list) {
  return CrossingIndex(list).Intersects(trace);
}

Status trace_FindNearestEndTrace(const Vec3 &point, const TraceList &list, TraceListNode *&node, bool &startIsNearer) {
  if (list.empty()) return Status::NullReference;
  double nearest = DBL_MAX;
  for (TraceListNode *candidate = list.head; candidate; candidate = bslist_Next(candidate, list)) {
    const double toStart = Distance(point, trace_FirstPosition(*candidate->trace));
    const double toEnd = Distance(point, trace_LastPosition(*candidate->trace));
    if (candidate != list.head && !(std::min(toStart, toEnd) < nearest)) continue;
    nearest = std::min(toStart, toEnd);
    node = candidate;
    startIsNearer = toStart < toEnd;
  }
  return Status::Ok;
}

Status trace_FindLeftmostTrace(const TraceList &list, TraceListNode *&node, Vec3 &endPoint) {
  TraceListNode *leftmost = nullptr;
  double least = DBL_MAX;
  for (TraceListNode *candidate = list.head; candidate; candidate = bslist_Next(candidate, list)) {
    if (const double x = trace_GetBoundingBox(*candidate->trace).min.x; x < least) {
      least = x;
      leftmost = candidate;
    }
  }
  if (!leftmost) return Status::AlgorithmFailed;
  node = leftmost;
  endPoint = trace_LastPosition(*leftmost->trace);
  return Status::Ok;
}

void trace_ChainByNearestStart(bool startAtLeftmost, TraceList &list) {
  TraceListNode *next = list.head;
  Vec3 unused;
  if (!next || (startAtLeftmost && trace_FindLeftmostTrace(list, next, unused) != Status::Ok)) return;
  std::vector<Start> starts;
  for (TraceListNode &node : list) {
    if (&node != next) starts.push_back({trace_FirstPosition(*node.trace), &node});
  }
  TraceList chain;
  while (next) {
    bslist_Append(bslist_Remove(next, list), chain);
    next = starts.empty() ? nullptr : TakeNearest(trace_LastPosition(*next->trace), starts);
  }
  list = std::move(chain);
  trace_MarkListChanged(list);
}

void trace_AppendToLastGroup(Owned<TraceListNode> node, List<TraceListHolder> &groups) {
  if (groups.empty()) bslist_Append(MakeOwned<TraceListHolder>(), groups);
  bslist_Append(std::move(node), bslist_GetLast(groups)->traces);
}

Status trace_GetGroupListBoundingBox(const List<TraceListHolder> &groups, BoundingBox &box) {
  if (groups.empty()) return Status::NullReference;
  box = {};
  for (const TraceListHolder &group : groups) box = bbox_Union(box, trace_GetListBoundingBox(group.traces));
  return Status::Ok;
}

void trace_TranslateGroupsAndCopy(const Vec3 &vector, List<TraceListHolder> &groups, TraceList &copies) {
  for (TraceListHolder &group : groups) {
    trace_TranslateTraceList(group.traces, vector);
    bslist_AppendList(trace_CopyTraceList(group.traces), copies);
  }
}
