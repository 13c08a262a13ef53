/*
 * Filters, searches, reorders and groups lists of traces. The filters pass a predicate to KeepIf,
 * which removes nodes and marks the list as changed. Chaining indexes the start points in Starts,
 * then moves the nodes one by one into a second list that replaces the first. The searches write
 * their outputs only on success.
 */
#include "cfiles/trace/TraceListOps.h"

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/near/TraceCross.h"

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

// The starts of the traces that are still to be chained.
class Starts {
 public:
  // Each start goes in as a box of no size; box and node share their index.
  explicit Starts(std::vector<TraceListNode *> all) : nodes(std::move(all)), left(nodes.size()) {
    std::vector<BoundingBox> boxes;
    for (std::size_t i = 0; i < nodes.size(); ++i) boxes.push_back({StartOf(i), StartOf(i)});
    index = BoxIndex(boxes);
  }

  // Null after the last. It looks in ever larger squares, beginning with a part of the last one.
  TraceListNode *TakeNearest(const Vec3 &point) {
    if (left == 0) return nullptr;
    std::optional<int> nearest;
    // The step also runs after a hit: a start found at reach 8 leaves 32, so the next search
    // begins at 2. kPointTolerance keeps the reach above zero, which no multiplying would enlarge.
    for (reach = std::max(reach / 16, kPointTolerance); !nearest; reach *= 4) nearest = NearestInReach(point);
    // A taken node is null in `nodes` and StartOf would dereference it, so its box has to leave
    // the search too.
    index.Replace(*nearest, {});
    --left;
    return std::exchange(nodes[*nearest], nullptr);
  }

 private:
  const Vec3 &StartOf(std::size_t i) const { return trace_FirstPosition(*nodes[i]->trace); }

  std::optional<int> NearestInReach(const Vec3 &point) {
    // Positions that are no numbers are in no square.
    if (!std::isfinite(reach)) {
      // The first node not yet taken serves instead; `left` above zero means there is one.
      // Infinity divided by 16 would stay infinite, hence the fresh reach.
      reach = 1;
      return std::ranges::find_if(nodes, std::identity()) - nodes.begin();
    }
    BoundingBox square{point, point};
    bbox_ExpandBy(square, 2 * reach);
    index.FindOverlaps(square, found);
    std::optional<int> best;
    double bestDistance = DBL_MAX;
    for (const int i : found) {
      if (const double distance = Distance(point, StartOf(i)); distance < bestDistance - kZeroTolerance) {
        bestDistance = distance;
        best = i;
      }
    }
    // A start beyond `reach` may sit in a corner of the square while a nearer one lies just
    // outside a side, so it is refused and the caller widens the search.
    return bestDistance <= reach ? best : std::nullopt;
  }

  std::vector<TraceListNode *> nodes;
  std::size_t left;
  BoxIndex index;
  std::vector<int> found;
  double reach = 0;
};

}  // namespace

void trace_FilterTraceListByArea(double minArea, std::optional<double> maxArea, TraceList &list) {
  const auto fits = [&](const Trace &trace) {
    const std::optional<double> area = AreaOf(trace);
    return area && *area > minArea && *area <= maxArea.value_or(DBL_MAX);
  };
  KeepIf(fits, list);
}

void trace_RemoveSmallTraces(double minLength, double minArea, TraceList &list) {
  // A closed trace is judged by area alone: a loop of 100 by 0.01 has area 1 and goes at a
  // `minArea` of 2, however long it is.
  const auto isLarge = [&](const Trace &trace) {
    const std::optional<double> area = AreaOf(trace);
    return area ? *area > minArea : trace_GetLength(trace) > minLength;
  };
  KeepIf(isLarge, list);
}

bool trace_HasSamePositions(const Trace &a, const Trace &b) {
  // With both ends given, traces of different length are unequal, so a mere beginning of the other
  // trace does not match.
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
    // The head is taken without a comparison, so `node` is set whenever the result is Ok.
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
  std::vector<TraceListNode *> others;
  for (TraceListNode &node : list) {
    if (&node != next) others.push_back(&node);
  }
  Starts starts(std::move(others));
  TraceList chain;
  while (next) {
    // Ownership moves from list to chain while the node stays where it is, so `next` and the
    // pointers in Starts remain valid. Along x, a trace from 0 to 10 is followed by one that
    // starts at 12 before one that starts at 50.
    bslist_Append(bslist_Remove(next, list), chain);
    next = starts.TakeNearest(trace_LastPosition(*next->trace));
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
  // The union only grows, so an old value of `box` must not remain.
  box = {};
  for (const TraceListHolder &group : groups) box = bbox_Union(box, trace_GetListBoundingBox(group.traces));
  return Status::Ok;
}

void trace_TranslateGroupsAndCopy(const Vec3 &vector, List<TraceListHolder> &groups, TraceList &copies) {
  for (TraceListHolder &group : groups) {
    // Moving comes first, so that the copies lie at the new place.
    trace_TranslateTraceList(group.traces, vector);
    bslist_AppendList(trace_CopyTraceList(group.traces), copies);
  }
}
