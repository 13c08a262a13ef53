/*
 * Cuts traces at their crossings with a region's outer boundary and islands, and keeps the pieces
 * whose middle is in the region or on a boundary. One point is enough because the cutting comes
 * first: between two crossings a piece can't change sides. The crossing index and the region
 * classifier are built together once, so a whole list is clipped against the same pair.
 */
#include "cfiles/trace/regions/TraceClip.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

class Clipper {
 public:
  explicit Clipper(const NestNode &region)
      : boundaries(tracenest_RegionBoundaries(region, region.children)), area(region) {}

  void Clip(const TraceListNode &node, ElemArray<TraceIntersection> &records, TraceList &kept) const {
    array_Clear(records);
    boundaries.FindIntersections(*node.trace, records);
    if (records.empty()) {
      if (IsInRegion(*node.trace))
        static_cast<TraceListData &>(*trace_AppendToList(trace_Copy(*node.trace), kept)) = node;
      return;
    }
    TraceList pieces;
    trace_SplitAtIntersections(records, *node.trace, pieces);
    bslist_RemoveIf([&](const TraceListNode &piece) { return !IsWorthKeeping(*piece.trace); }, pieces);
    bslist_AppendList(std::move(pieces), kept);
  }

 private:
  bool IsInRegion(const Trace &trace) const {
    return area.Classify(trace_GetEndPointAndTangent(TraceEnd::Middle, trace).point) != Containment::Outside;
  }
  // The length is tested first: the middle of a piece this short lies so near its cut that it
  // would count as on the boundary, even outside the region.
  bool IsWorthKeeping(const Trace &piece) const {
    return trace_GetLength(piece) > kTouchTolerance && IsInRegion(piece);
  }

  CrossingIndex boundaries;
  RegionClassifier area;
};

}  // namespace

void trace_FindRegionIntersections(const TraceListNode &node, const NestNode &region, const NestTree &islands,
                                   ElemArray<TraceIntersection> &records) {
  array_Clear(records);
  CrossingIndex(tracenest_RegionBoundaries(region, islands)).FindIntersections(*node.trace, records);
}

void trace_ClipByRegion(const TraceListNode &node, const NestNode &region, ElemArray<TraceIntersection> &records,
                        TraceList &pieces) {
  Clipper(region).Clip(node, records, pieces);
}

void trace_ClipTraceListByRegion(ElemArray<TraceIntersection> &records, const NestNode *region, TraceList &list) {
  if (!region) return;
  const Clipper clipper(*region);
  // The pieces gather in a list of their own, since `list` is still being walked and its nodes are
  // the source of the copies.
  TraceList pieces;
  for (const TraceListNode &node : list) clipper.Clip(node, records, pieces);
  array_Clear(records);
  list = std::move(pieces);
}
