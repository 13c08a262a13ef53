/*
 * Strings the engine's steps on traces into whole jobs on a list. Jobs that make new traces gather
 * them in a list of their own and move that over the input at the end. Clipping and zigzags first
 * turn the boundaries into a tree of regions and then work region by region; when one of their
 * steps fails, its status is returned and the list stays as it was.
 */
#include "cfiles/trace/regionjobs.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/PassLink.h"
#include "cfiles/trace/regions/RawOffset.h"
#include "cfiles/trace/regions/TraceClip.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

constexpr double kMostPasses = 1e6;

// The nodes refer to the traces in `boundaries`, so both are kept together for as long as the
// regions are used.
struct Regions {
  TraceList boundaries;
  NestTree nodes;

  Status Make(const TraceList &curves) {
    QX_TRY(trace_PrepareRegions({}, 0, curves, boundaries));
    tracenest_MakeNodes(boundaries, nodes);
    tracenest_BuildTree(nodes);
    tracenest_OrientTree(nodes);
    tracenest_SplitIntoRegions(nodes);
    return Status::Ok;
  }
};

// Works on a copy turned into the axes, where the passes are level lines. A box 10 high with a
// step of 4 has room for 2.5 steps, so i takes 0.5 and 1.5 and the passes lie 2 and 6 above the
// low side.
Status MakePasses(double step, const Matrix3 &axes, const Trace &boundary, TraceList &passes) {
  const Owned<Trace> turned = trace_Copy(boundary);
  trace_TransformByFrame(FrameMapping::ToLocal, {{}, axes}, *turned);
  const auto [low, high] = trace_GetTightBox(*turned);
  const double room = (high.y - low.y) / step;
  // A step of 0 makes the room of a box with any height infinite, so it is refused here too.
  if (room > kMostPasses) return Status::BadStepover;
  for (double i = 0.5; i < room; ++i) {
    const auto at = [&](double x) { return ToWorld(axes, {x, low.y + i * step, high.z}); };
    // One unit beyond the box at both ends, so that a pass crosses the boundary instead of ending
    // on it.
    bslist_Append(trace_MakeLineNode(at(low.x - 1), at(high.x + 1)), passes);
  }
  return Status::Ok;
}

Status AppendZigzag(double step, const Matrix3 &axes, const NestNode &region, TraceList &result) {
  TraceList passes;
  QX_TRY(MakePasses(step, axes, *region.boundary, passes));
  // The clip answers an empty list of passes with BadArgument, but a region without passes is no
  // failure here.
  if (passes.empty()) return Status::Ok;
  ElemArray<TraceIntersection> crossings;
  PassPieces boundaryPieces, passPieces;
  QX_TRY(tracegraph_ClipPassesByRegion(region, crossings, passes, boundaryPieces, passPieces));
  List<PassChain> chains;
  tracegraph_LinkPassesZigzag(passPieces, boundaryPieces, chains);
  for (PassChain &chain : chains) {
    Trace &whole = *trace_AppendToList(ring_Create<TracePoint>(), result)->trace;
    for (TraceListNode &move : chain.traces) {
      // A move starts where the one before it ended, so its first point is dropped to keep doubles
      // out of the joined trace.
      if (!whole.empty() && DistanceXY(trace_LastPosition(whole), trace_FirstPosition(*move.trace)) < kPointTolerance) {
        trace_DeleteNode(move.trace->used.head, *move.trace);
      }
      ring_MoveInto(*move.trace, whole);
    }
  }
  return Status::Ok;
}

}  // namespace

Status PrepareAll(TraceList &list) { return trace_PrepareRegions({}, bs_GetTolerance(Tolerance::General), list, list); }

Status SplitAll(TraceList &list) {
  TraceList pieces;
  while (Owned<TraceListNode> node = bslist_PopHead(list)) {
    TraceList own = trace_SplitAtSelfIntersections(*node->trace);
    // No pieces means that the curve was not split, so its own node goes on unchanged.
    if (own.empty()) bslist_Append(std::move(node), own);
    bslist_AppendList(std::move(own), pieces);
  }
  list = std::move(pieces);
  return trace_SplitListAtMutualCrossings(list);
}

std::map<const Trace *, int> NestAll(TraceList &list) {
  NestTree tree;
  tracenest_MakeNodes(list, tree);
  tracenest_BuildMixedTree(tree);
  tracenest_OrientTree(tree);
  TraceList nested;
  std::map<const Trace *, int> levels;
  tracenest_ForEachNode(tree, [&](NestNode &node, int level) {
    levels[node.boundary] = level;
    // Only the ownership passes to the new list. The traces stay at their addresses, so the keys
    // of `levels` remain valid.
    trace_AppendToList(std::move(node.source->trace), nested);
  });
  list = std::move(nested);
  return levels;
}

void OffsetAll(double distance, TraceList &list) {
  // The raw offset lies to the left, so for the right side the curves are reversed, offset by the
  // absolute distance, and the results turned back.
  if (distance < 0) trace_ReverseTraceList(list);
  TraceList offsets;
  for (const TraceListNode &node : list) {
    bslist_AppendList(trace_OffsetRawSingle(std::abs(distance), bs_GetTolerance(Tolerance::General), *node.trace),
                      offsets);
  }
  if (distance < 0) trace_ReverseTraceList(offsets);
  list = std::move(offsets);
}

Status ClipAll(const TraceList &boundaries, TraceList &list) {
  Regions regions;
  QX_TRY(regions.Make(boundaries));
  TraceList kept;
  ElemArray<TraceIntersection> crossings;
  for (const NestNode &region : regions.nodes) {
    // Clipping changes the list it is given, so each region gets a fresh copy of all curves.
    TraceList pieces = trace_CopyTraceList(list);
    trace_ClipTraceListByRegion(crossings, &region, pieces);
    bslist_AppendList(std::move(pieces), kept);
  }
  list = std::move(kept);
  return Status::Ok;
}

Status ZigzagAll(double step, const Matrix3 &axes, TraceList &list) {
  Regions regions;
  QX_TRY(regions.Make(list));
  // With x = (1, 0) and y = (0, -1) the cross product is -1: the passes advance to the right of
  // their direction, and the boundaries are turned to suit.
  if (CrossXY(axes.x, axes.y) < 0) tracenest_ReverseTree(regions.nodes);  // links prefer to run with the boundaries
  TraceList chains;
  for (const NestNode &region : regions.nodes) QX_TRY(AppendZigzag(step, axes, region, chains));
  list = std::move(chains);
  return Status::Ok;
}

Matrix3 AxesAtDegrees(double degrees) {
  const Vec3 x = bs_RotateVector(kAxisX, kAxisZ, degrees * kRadiansPerDegree);
  // With y to the left of x the cross product is positive, so ZigzagAll does not reverse the
  // boundaries for these axes.
  return {x, LeftOf(x), kAxisZ};
}
