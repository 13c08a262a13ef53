/*
 * Cuts traces at given locations, copies parts of them, and moves the start of closed ones. A
 * location is an element's start node plus a parameter from 0 to 1 along that element. The
 * splitting functions gather locations from intersection records, either directly or through a
 * table grouped by trace; these are then snapped to corners, sorted and thinned, and the stretch
 * between each pair of neighbours is copied as a piece. The source trace is only read, and the
 * functions that replace a list drop it once its pieces exist. Moving the start edits the trace in
 * place.
 */
#include "cfiles/trace/TraceSplit.h"

#include <algorithm>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

// Copying parts of a trace.

TracePoint MovedTo(const Vec3 &position, TracePoint point) {
  point.position = position;
  return point;
}

TracePoint PointAt(const TraceLocation &location) { return MovedTo(location.point, location.node->data); }

// What stands between the two ends of a part of an element: nothing, an interior point, or two with a corner between.
void AppendInterior(const TraceElement &element, double from, double to, Trace &piece) {
  // A line needs no points between its ends, and a part without extent would only yield points on
  // top of each other.
  if (!element.IsCurved() || bs_IsEqual(from, to)) return;
  const FittedCurve curve = trace_FitElement(element);
  // The absolute difference lets `to` lie before `from`, as it can when trace_ExtractBetween goes
  // back within an element of an open trace.
  const int arcs = curve.Sweep() * std::abs(to - from) > kMaxArcSweep ? 2 : 1;
  // One arc gets its middle only. Two arcs get points at the quarters: from 0 to 1 these are 0.25,
  // 0.5 and 0.75, where the odd ones are arc interiors and 0.5 is the corner between the arcs.
  for (int i = 1; i < 2 * arcs; ++i) {
    TracePoint point = MovedTo(curve.PointAt(from + (to - from) * i / (2 * arcs)), element.startNode->data);
    // The start node may be a cut end itself, and its kPointSplit must not spread to points inside
    // the piece.
    point.flags = (point.flags & ~kPointSplit) | (i % 2 ? kPointArcInterior : 0);
    ring_Append(piece, point);
  }
}

// The points behind `from` up to and including `to`; from the last node it goes on with the first.
void AppendNodes(const TraceNode *from, const TraceNode *to, Trace &piece) {
  // Equal nodes append nothing, not the whole ring. A way all round therefore has to enter with
  // `from` already moved on to the end of its element.
  while (from != to) {
    from = from->next;
    ring_Append(piece, from->data);
  }
}

// From a location to the end of its element, which it returns. From the very start the element is left to be copied.
const TraceNode *AppendRestOfElement(const TraceLocation &from, Trace &piece) {
  // Returning the start node makes AppendNodes copy the element's own points, interior ones
  // included, instead of computing new ones.
  if (from.parameter == 0) return from.node;
  const TraceElement element = trace_ElementAtNode(from.node);
  AppendInterior(element, from.parameter, 1, piece);
  ring_Append(piece, element.endNode->data);
  return element.endNode;
}

// Two locations on one element leave the way open: directly from one to the other, or out over the
// end of the element and round the ring back into it.
enum class Route { WithinElement, OverCorners };

// Forwards. When `to` is the very start of its element, that corner is moved onto it.
Owned<Trace> CopyPart(const TraceLocation &from, const TraceLocation &to, Route route) {
  Owned<Trace> piece = ring_Create<TracePoint>();
  ring_Append(*piece, PointAt(from));
  if (route == Route::OverCorners) {
    AppendNodes(AppendRestOfElement(from, *piece), to.node, *piece);
    // AppendNodes has already ended on this corner, so appending `to` as well would add a line
    // without length. The position is still replaced, because a snapped crossing keeps its own x
    // and y.
    if (to.parameter == 0) {
      piece->back().position = to.point;
      return piece;
    }
  }
  // Over corners, the start node of the last element has just been copied, so only the part from 0
  // to `to.parameter` is left to add.
  AppendInterior(trace_ElementAtNode(to.node), route == Route::OverCorners ? 0 : from.parameter, to.parameter, *piece);
  ring_Append(*piece, PointAt(to));
  return piece;
}

// `from` does not lie behind `to`.
Owned<Trace> CopyPart(const TraceLocation &from, const TraceLocation &to) {
  return CopyPart(from, to, from.node == to.node ? Route::WithinElement : Route::OverCorners);
}

// StartOf and EndOf leave the index at 0, even for the last node. That is enough for CopyPart and
// AreOnePlace, which read node, point and parameter, but such a location must not be sorted among
// others.
TraceLocation LocationOfNode(TraceNode *node, const Trace &trace, int index = 0) {
  return {&trace, node, node->data.position, 0, index};
}
TraceLocation StartOf(const Trace &trace) { return LocationOfNode(trace.used.head, trace); }
TraceLocation EndOf(const Trace &trace) { return LocationOfNode(trace.used.head->prev, trace); }

// Cutting at crossings.

// A crossing at or just beyond an end of its element is at that corner, at the corner's height.
TraceLocation SnappedToCorner(const TraceLocation &location) {
  // The last node ends the last element and starts none, so a location there is at a corner
  // already.
  if (location.node == location.trace->used.head->prev) return location;
  const TraceElement element = trace_ElementAtNode(location.node);
  const bool late = location.parameter > 0.5;  // tells the two ends of a circle apart
  TraceNode *corner = late ? element.endNode : element.startNode;
  // At or past the parameter limit the corner is taken however far away the point is; inside the
  // limits the distance in XY decides.
  const bool beyond = late ? location.parameter >= 1 : location.parameter <= kZeroTolerance;
  if (!beyond && DistanceXY(location.point, corner->data.position) > kTouchTolerance) return location;
  const Vec3 point{location.point.x, location.point.y, corner->data.position.z};
  // The end of one element becomes the start of the next, which keeps the sort order right: index
  // 4 with parameter 0.999 close to its end turns into index 5 with parameter 0.
  return {location.trace, corner, point, 0, location.index + late};
}

// Whether the way between two locations in order stays at one place. A loop that only comes back there does not.
bool AreOnePlace(const TraceLocation &from, const TraceLocation &to) {
  const auto isThere = [&](const Vec3 &point) { return DistanceXY(point, from.point) <= kTouchTolerance; };
  const auto isShort = [](TraceNode *node, double part) {
    // A part is a share of the element's length in XY, so half of an element 10 long counts as 5.
    // A part of exactly 0 needs no curve fitted.
    return part == 0 || part * trace_FitElementXY(trace_ElementAtNode(node)).Length() <= kPointTolerance;
  };
  if (!isThere(to.point)) return false;
  if (from.node == to.node) return isShort(from.node, to.parameter - from.parameter);
  // On different elements, the rest of the first and the beginning of the second must both be
  // short, and then each point between them must lie near `from`. This is what keeps a closed loop
  // from passing as one place.
  if (!isShort(from.node, 1 - from.parameter) || !isShort(to.node, to.parameter)) return false;
  for (const TraceNode *node = trace_ElementAtNode(from.node).endNode; node != to.node; node = node->next) {
    if (DistanceXY(node->data.position, from.point) > kPointTolerance) return false;
  }
  return true;
}

// Where a trace is to be cut: between its ends, each place once and in order, and at its ends.
struct Cuts {
  std::vector<TraceLocation> inner;
  bool atStart = false, atEnd = false;
};

Cuts SortCuts(std::vector<TraceLocation> locations, const Trace &trace) {
  // Snapping changes node, parameter and index, so it has to come before the sort.
  for (TraceLocation &location : locations) location = SnappedToCorner(location);
  std::stable_sort(locations.begin(), locations.end(),
                   [](const TraceLocation &a, const TraceLocation &b) { return trace_CompareLocations(a, b) < 0; });
  Cuts cuts;
  for (const TraceLocation &location : locations) {
    // The ends are tested first, because a cut there would otherwise become an inner one and give
    // a piece without length.
    if (AreOnePlace(StartOf(trace), location)) {
      cuts.atStart = true;
    } else if (AreOnePlace(location, EndOf(trace))) {
      cuts.atEnd = true;
    } else if (cuts.inner.empty() || !AreOnePlace(cuts.inner.back(), location)) {
      cuts.inner.push_back(location);
    }
  }
  // On a closed trace both ends are the same place, so a cut found at one of them is a cut at the
  // other.
  if (trace_IsClosed(trace)) cuts.atStart = cuts.atEnd = cuts.atStart || cuts.atEnd;
  return cuts;
}

void MarkCutEnds(bool atStart, bool atEnd, Trace &piece) {
  // The points copied from the trace can bring marks from an earlier cut, which must not remain.
  for (TracePoint &point : piece) point.flags &= ~kPointSplit;
  if (atStart) piece.front().flags |= kPointSplit;
  if (atEnd) piece.back().flags |= kPointSplit;
}

// With a single inner cut there are two pieces, and this leaves one that starts and ends at the
// cut.
void JoinFirstOntoLast(TraceList &pieces) {
  const Owned<TraceListNode> first = bslist_PopHead(pieces);
  trace_Join(std::move(first->trace), bslist_GetLast(pieces)->trace);
  bslist_RemoveIf([](const TraceListNode &piece) { return !piece.trace; }, pieces);
}

TraceList CutAt(const Cuts &cuts, const Trace &trace) {
  TraceList pieces;
  const std::size_t last = cuts.inner.size();
  // Each inner cut adds a piece: two cuts give start to first, first to second, and second to end.
  for (std::size_t i = 0; i <= last; ++i) {
    const TraceLocation from = i > 0 ? cuts.inner[i - 1] : StartOf(trace), to = i < last ? cuts.inner[i] : EndOf(trace);
    Owned<Trace> piece = last == 0 ? trace_Copy(trace) : CopyPart(from, to);
    MarkCutEnds(i > 0 || cuts.atStart, i < last || cuts.atEnd, *piece);
    trace_AppendToList(std::move(piece), pieces);
  }
  // Without a cut at the start of a closed trace, the first and last pieces are two halves of one.
  // MarkCutEnds has left their meeting point unmarked, so no false cut remains inside the joined
  // piece.
  if (last > 0 && !cuts.atStart && trace_IsClosed(trace)) JoinFirstOntoLast(pieces);
  trace_SetMotionCodeTraceList(trace_GetMotionCode(trace), pieces);
  return pieces;
}

TraceList SplitAt(std::vector<TraceLocation> locations, const Trace &trace) {
  // StartOf and EndOf read the head node, so an empty trace has to be turned away here.
  return trace.empty() ? TraceList{} : CutAt(SortCuts(std::move(locations), trace), trace);
}

// Both sides of all records, grouped by trace.
class CutTable {
 public:
  // The table keeps pointers into the records, which must therefore outlive it and stay unchanged.
  explicit CutTable(const ElemArray<TraceIntersection> &records) {
    sides.reserve(2 * records.elements.size());
    for (const TraceIntersection &record : records) {
      for (const TraceLocation *side : {&record.a, &record.b}) sides.push_back({side->trace, side});
    }
    // Sorting by address lets Split find the sides of a trace by binary search; being stable, it
    // keeps them in the order of the records.
    std::ranges::stable_sort(sides, {}, &Side::trace);
  }

  TraceList Split(const Trace &trace) const {
    // A trace that no record names gets an empty range, and so comes back as one whole copy.
    const auto own = std::ranges::equal_range(sides, &trace, {}, &Side::trace);
    std::vector<TraceLocation> locations(own.size());
    std::ranges::transform(own, locations.begin(), [](const Side &side) { return *side.location; });
    return SplitAt(std::move(locations), trace);
  }

  // One by one, so that the pieces of a trace take the memory of the one before.
  void ReplaceByPieces(TraceList &list) const {
    // The count is taken before pieces are added at the tail, so only original traces are split:
    // A, B becomes B, A1, A2 and then A1, A2, B1, B2. The locations point to nodes of the trace,
    // so it is popped only after its split.
    for (int left = bslist_Count(list); left > 0; --left) {
      bslist_AppendList(Split(*list.head->trace), list);
      bslist_PopHead(list);
    }
  }

 private:
  struct Side {
    const Trace *trace;
    const TraceLocation *location;
  };
  std::vector<Side> sides;
};

// Moving the start.

void RestartCircle(const TraceElement &circle, const TraceLocation &location, Trace &trace) {
  const FittedCurve curve = trace_FitElement(circle);
  const auto interior = [&](double turn) {
    // The parameter wraps at the old start: from 0.8, a third of a turn leads to about 0.133.
    return TracePoint{kPointArcInterior, curve.PointAt(std::fmod(location.parameter + turn, 1))};
  };
  *circle.points[1] = interior(1.0 / 3);
  *circle.points[2] = interior(2.0 / 3);
  trace.front() = trace.back() = PointAt(location);
}

// Makes two elements of one, with a doubled corner between them; gives the second point of that corner.
TraceNode *DivideElement(const TraceElement &element, const TraceLocation &location, Trace &trace) {
  // The new points are built aside, because AppendInterior still reads the element's old interior
  // points.
  Trace inner;
  AppendInterior(element, 0, location.parameter, inner);
  ring_Append(inner, PointAt(location));
  TraceNode *second = ring_Append(inner, PointAt(location));
  AppendInterior(element, location.parameter, 1, inner);
  for (TracePoint &point : inner) {
    if (point.IsArcInterior()) point = {kPointArcInterior, point.position};
  }
  while (element.startNode->next != element.endNode) trace_DeleteNode(element.startNode->next, trace);
  // This must follow the deletion, which clears everything between the two ends of the element.
  bslist_InsertListAfter(std::move(inner.used), *element.startNode);
  return second;
}

}  // namespace

TraceLocation trace_LocationOfFoot(const TraceFoot &foot, const Trace &trace) {
  return {&trace, foot.element.startNode, foot.point, foot.parameter, foot.element.index};
}

void trace_SplitAtIntersections(const ElemArray<TraceIntersection> &records, const Trace &trace, TraceList &pieces) {
  std::vector<TraceLocation> locations;
  for (const TraceIntersection &record : records) {
    // A self-intersection has both sides on this trace and adds two locations.
    if (record.a.trace == &trace) locations.push_back(record.a);
    if (record.b.trace == &trace) locations.push_back(record.b);
  }
  bslist_AppendList(SplitAt(std::move(locations), trace), pieces);
}

std::vector<TraceList> trace_SplitEachAtIntersections(const ElemArray<TraceIntersection> &records,
                                                      const std::vector<const Trace *> &traces) {
  const CutTable table(records);
  std::vector<TraceList> pieces;
  for (const Trace *trace : traces) pieces.push_back(table.Split(*trace));
  return pieces;
}

TraceList trace_SplitAtSelfIntersections(const Trace &trace) {
  ElemArray<TraceIntersection> records;
  trace_FindSelfIntersections(trace, records);
  TraceList pieces;
  // Without this test, a trace that does not cross itself would come back as a copy instead of an
  // empty list.
  if (!records.empty()) trace_SplitAtIntersections(records, trace, pieces);
  return pieces;
}

Status trace_SplitListAtMutualCrossings(TraceList &list) {
  if (list.empty()) return Status::BadArgument;
  if (list.head == bslist_GetLast(list)) return Status::Ok;
  ElemArray<TraceIntersection> records;
  CrossingIndex(list).FindMutualIntersections(records);
  CutTable(records).ReplaceByPieces(list);
  return Status::Ok;
}

Status trace_SplitListsAtIntersections(TraceList &a, TraceList &b) {
  if (a.empty() || b.empty()) return Status::BadArgument;
  ElemArray<TraceIntersection> records;
  const CrossingIndex index(b);
  for (const TraceListNode &node : a) index.FindIntersections(*node.trace, records);
  // The records name traces of both lists, so one table serves both, and it is complete before
  // either list changes.
  const CutTable table(records);
  table.ReplaceByPieces(a);
  table.ReplaceByPieces(b);
  return Status::Ok;
}

void trace_SplitAtLocation(const Trace &trace, const TraceLocation &location, TraceList &pieces) {
  // Nothing is snapped or thinned here, so a location at the very start gives a first piece of two
  // points at one place.
  Owned<Trace> before = CopyPart(StartOf(trace), location), after = CopyPart(location, EndOf(trace));
  before->back().flags |= kPointSplit;
  after->front().flags |= kPointSplit;
  trace_AppendToList(std::move(before), pieces);
  trace_AppendToList(std::move(after), pieces);
}

Owned<Trace> trace_ExtractBetween(WalkDirection direction, const Trace &trace, const TraceLocation &from,
                                  const TraceLocation &to) {
  if (direction == WalkDirection::Backward) {
    // The forward way from `to` to `from`, once reversed, begins at `from` again.
    Owned<Trace> piece = trace_ExtractBetween(WalkDirection::Forward, trace, to, from);
    ring_Reverse(*piece);
    return piece;
  }
  // From 0.7 to 0.3 on one element of a closed trace, the way leads over all corners. With
  // different nodes, AppendNodes wraps round by itself.
  const bool allRound = from.node == to.node && to.parameter < from.parameter && trace_IsClosedXY(trace);
  return allRound ? CopyPart(from, to, Route::OverCorners) : CopyPart(from, to);
}

void trace_SetStartAtLocation(const TraceLocation &location, Trace &trace) {
  if (!trace_IsClosedXY(trace)) return;
  if (location.parameter <= kZeroTolerance) {
    // The copy becomes the head, and the original node, now just before it in the ring, becomes
    // the last point. Corners A B C D A restarted at C run C D A A B C.
    if (location.node != trace.used.head) trace.used.head = ring_InsertAfter(location.node, trace, location.node->data);
    return;
  }
  const TraceElement element = trace_ElementAtNode(location.node);
  // RestartCircle overwrites the first and last point of the trace, so the circle must span all of
  // it.
  const bool alone = element.startNode == trace.used.head && element.endNode == trace.used.head->prev;
  if (element.kind == ElementKind::Circle && alone) {
    RestartCircle(element, location, trace);
  } else {
    // The second of the doubled points becomes the head and the first the last point, which keeps
    // the trace closed.
    trace.used.head = DivideElement(element, location, trace);
  }
}

void trace_SetStartNearestPoint(const Vec3 &point, Trace &trace) {
  const TraceFoot foot = trace_FindClosestPoint(point, trace);
  if (foot.element.kind != ElementKind::None) trace_SetStartAtLocation(trace_LocationOfFoot(foot, trace), trace);
}

void trace_SetStartNearest(const Trace &reference, Trace &trace) {
  // trace_SetStartAtLocation checks closure in XY only, so closure in space is tested here.
  if (trace_IsClosed(trace)) trace_SetStartNearestPoint(trace_FirstPosition(reference), trace);
}
