/*
 * Single curves and whole regions are offset by the same means: a diagram around the traces yields
 * the loops at a distance, and these are turned back into traces. For a single curve the results
 * are then reversed, restarted, given heights and sorted to match it. Regions go through Outline,
 * where a test on the place of each loop decides which ones stay, and so whether a region shrinks,
 * grows or loses another; faces and grown islands are composed from these steps. Results gather in
 * a local list that is appended last, so an early return leaves the caller's list as it was.
 */
#include "cfiles/passes/offsets/traceoffset.h"

#include <algorithm>

#include "VRONI/vor.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

// Curves.

bool IsLevel(const Trace &trace) { return bbox_Size(trace_GetTightBox(trace)).z <= kPointTolerance; }

// Ends of elements take the height of the nearest place on the curve. Points inside arcs must wait
// for the second loop, which sets them to the mean of their element's ends: between ends at 2 and
// 4 they get 3.
void FollowHeights(const Trace &curve, Trace &offset) {
  for (TracePoint &point : offset) {
    if (point.IsArcInterior()) continue;
    const TraceFoot foot = trace_FindClosestElement(point.position, curve);
    point.position.z = trace_FitElement(foot.element).PointAt(foot.parameter).z;
  }
  for (const TraceElement &element : trace_Elements(offset)) {
    for (int i = 1; element.points[i] != &element.endNode->data; ++i) {
      element.points[i]->position.z = Midpoint(element.Start(), element.End()).z;
    }
  }
}

// Open pieces by the place of their start along the curve; closed ones longest first.
void SortOffsets(const Trace &curve, TraceList &offsets) {
  std::vector<std::pair<double, TraceListNode *>> ranks;
  for (TraceListNode &node : offsets) {
    // Closed traces of length 40 and 10 rank -40 and -10, so the longer leads. An open piece that
    // starts at index 3, parameter 0.5 ranks -kFarAway + 3.5, which puts open pieces in front of
    // closed ones.
    double rank = -trace_GetLength(*node.trace);
    if (!trace_IsClosedXY(*node.trace)) {
      const TraceFoot foot = trace_FindClosestElement(trace_FirstPosition(*node.trace), curve);
      rank = -kFarAway + foot.element.index + foot.parameter;
    }
    ranks.emplace_back(rank, &node);
  }
  std::ranges::stable_sort(ranks, {}, [](const auto &rank) { return rank.first; });
  for (const auto &[rank, node] : ranks) bslist_Append(bslist_Remove(node, offsets), offsets);
}

// Lets a closed offset start beside the start of its curve. All of the arc about a corner is equally near to the
// corner: there the offset starts where that of the curve's first element does.
void StartBeside(const Trace &curve, double toLeft, Owned<Trace> &offset) {
  const CurvePoint start = trace_GetEndPointAndTangent(TraceEnd::Start, curve);
  const Vec3 beside = start.point + UnitOrZero(LeftOf(start.tangent)) * toLeft;
  const bool passesThere = trace_FindClosestElement(beside, *offset).distance <= kSnapDistance;
  trace_StartNear(passesThere ? beside : start.point, offset);
}

Status FindOffsets(VorSide side, double distance, double tolerance, const Trace &trace, TraceList &offsets) {
  const double z = trace_FirstPosition(trace).z;
  // Seen from above a tilted one is no circle.
  if (IsLevel(trace) && vor_OffsetCircle(trace, distance, tolerance, side, z, offsets)) return Status::Ok;
  const VorDiagram *diagram = nullptr;
  QX_TRY(vor_GetDiagram(tolerance, distance, Traces{&trace}, {}, diagram));
  VorLoops loops;
  QX_TRY(vor_FindLoops(*diagram, distance, loops));
  for (const VorLoop &loop : loops) vor_LoopToTraces(*diagram, loop, distance, side, z, offsets);
  return Status::Ok;
}

// The list must hold nothing but the results of this curve, because reversing, restarting and
// sorting run over all of it.
Status OffsetBeside(OffsetSide side, double distance, double tolerance, const Trace &trace, TraceList &offsets) {
  const VorSide wanted = side == OffsetSide::Left ? VorSide::Left : VorSide::Right;
  QX_TRY(FindOffsets(wanted, distance, tolerance, trace, offsets));
  if (side == OffsetSide::Right) trace_ReverseTraceList(offsets);
  const bool level = IsLevel(trace);
  for (TraceListNode &node : offsets) {
    // The start is moved first, so that heights and order are worked out from the final start
    // point.
    StartBeside(trace, side == OffsetSide::Left ? distance : -distance, node.trace);
    if (!level) FollowHeights(trace, *node.trace);
  }
  SortOffsets(trace, offsets);
  return Status::Ok;
}

// Regions.

enum class Grows { No, Yes };

// Appends those loops at a distance from the curves for whose place `isWanted` holds. No loop crosses a curve, so each
// lies in one face of the drawing. For a distance of 0 they are found half the tolerance away, and laid on the curves.
template <class IsWanted>
Status Outline(double distance, double tolerance, const Traces &first, const Traces &second, Grows grows,
               IsWanted &&isWanted, TraceList &list) {
  // Written as a negation so that NaN is refused too.
  if (!(distance >= 0 && tolerance > 0)) return Status::BadArgument;
  // This also protects the use of first[0] below, whose height all loops get.
  if (first.empty()) return Status::Ok;
  const bool onCurves = distance <= kPointTolerance;
  const double away = onCurves ? tolerance / 2 : distance;
  const VorDiagram *diagram = nullptr;
  QX_TRY(vor_GetDiagram(tolerance, away, first, second, diagram));
  VorLoops loops;
  QX_TRY(vor_FindLoops(*diagram, away, loops));
  TraceList outline;
  for (const VorLoop &loop : loops) {
    if (!isWanted(vor_ClassifyLoop(*diagram, loop))) continue;
    vor_LoopToTraces(*diagram, loop, onCurves ? 0 : distance, VorSide::Both, trace_FirstPosition(*first[0]).z, outline);
  }
  // The loops come with the ground away from the curves on their left. When the region is the
  // ground near the curves, they must be turned round. Only the new loops are in this list, so
  // none of the caller's are reversed.
  if (grows == Grows::Yes) trace_ReverseTraceList(outline);
  bslist_AppendList(std::move(outline), list);
  return Status::Ok;
}

bool IsInFirstOnly(const VorPlace &place) { return place.inFirst && !place.inSecond; }

// Overlapping islands of opposite senses would cancel each other.
TraceList CounterClockwiseCopies(const Traces &traces) {
  TraceList copies;
  for (const Trace *trace : traces) {
    Trace &copy = *trace_AppendToList(trace_Copy(*trace), copies)->trace;
    if (trace_GetOrientation(copy) == Orientation::Clockwise) ring_Reverse(copy);
  }
  return copies;
}

// Takes the direct children only, and borrows their boundaries: the node must outlive the result.
Traces IslandsOf(const NestNode &region) {
  Traces islands;
  for (const NestNode &island : region.children) islands.push_back(island.boundary);
  return islands;
}

}  // namespace

Status traceoffset_OffsetTrace(OffsetSide side, double distance, double tolerance,
                               std::optional<double> simplifyTolerance, const Trace &trace, TraceList &list) {
  if (!(distance >= 0 && tolerance > 0) || trace.empty()) return Status::BadArgument;
  TraceList offsets;
  // So short a distance needs no diagram. The copy keeps its points, start and heights, and is not
  // simplified.
  if (distance <= kPointTolerance) {
    trace_AppendToList(trace_Copy(trace), offsets);
  } else {
    QX_TRY(OffsetBeside(side, distance, tolerance, trace, offsets));
    if (simplifyTolerance) trace_SimplifyTraceList(*simplifyTolerance, offsets);
  }
  bslist_AppendList(std::move(offsets), list);
  return Status::Ok;
}

Status traceoffset_OffsetTraceList(OffsetSide side, double distance, double tolerance, const TraceList &traces,
                                   TraceList &list) {
  // Checked here as well, because the loop passes over a BadArgument from a single trace and the
  // call would end in Ok.
  if (!(distance >= 0 && tolerance > 0)) return Status::BadArgument;
  TraceList offsets;
  for (const TraceListNode &node : traces) {
    const Status status = traceoffset_OffsetTrace(side, distance, tolerance, std::nullopt, *node.trace, offsets);
    if (status == Status::Aborted) return status;
  }
  bslist_AppendList(std::move(offsets), list);
  return Status::Ok;
}

Status traceoffset_OffsetRegion(double distance, double tolerance, const Traces &boundaries, const Traces &islands,
                                TraceList &list) {
  const Grows grows = distance < -kPointTolerance ? Grows::Yes : Grows::No;
  // Shrinking keeps the loops inside the boundaries and outside the islands. Growing keeps the
  // others: with -2, a square of 10 gets a loop 2 outside it, and an island of 6 shrinks to a hole
  // of 2.
  const auto isWanted = [&](const VorPlace &place) { return IsInFirstOnly(place) == (grows == Grows::No); };
  // The copies live until the end of this statement, which is as long as Outline needs the
  // pointers to them.
  return Outline(std::abs(distance), tolerance, boundaries, trace_TracesOf(CounterClockwiseCopies(islands)), grows,
                 isWanted, list);
}

Status traceoffset_OffsetRegion(double distance, double tolerance, const NestNode &region, TraceList &list) {
  return traceoffset_OffsetRegion(distance, tolerance, {region.boundary}, IslandsOf(region), list);
}

Status traceoffset_TubeOfTraces(double distance, double tolerance, const Traces &traces, TraceList &list) {
  // Loops on both sides count: a circle of radius 10 with distance 2 gives a ring between radii 8
  // and 12.
  return Outline(
      distance, tolerance, traces, {}, Grows::Yes, [](const VorPlace &) { return true; }, list);
}

Status traceoffset_SubtractRegions(double tolerance, const TraceList &a, const TraceList &b, TraceList &list) {
  return Outline(0, tolerance, trace_TracesOf(a), trace_TracesOf(b), Grows::No, IsInFirstOnly, list);
}

Status TraceUncut_StartOnBoundaryOffset(double distance, const Vec3 &point, const Trace &boundary,
                                        Owned<Trace> &trace) {
  TraceList offsets;
  QX_TRY(traceoffset_OffsetRegion(distance, bs_GetTolerance(Tolerance::General), {&boundary}, {}, offsets));
  const auto gap = [&](const TraceListNode &node) { return trace_FindClosestElement(point, *node.trace).distance; };
  // A neck can split the offset into several loops; the one nearest to the point is moved out of
  // the list.
  trace = offsets.empty() ? nullptr : std::move(std::ranges::min_element(offsets, {}, gap)->trace);
  if (trace) trace_StartNear(point, trace);
  return Status::Ok;
}

void traceoffset_SetClass(std::uint32_t pointClass, TraceList &list) {
  for (TraceListNode &node : list) trace_SetPointFlags(pointClass, *node.trace);
}

Status traceoffset_GrowIslands(double distance, double tolerance, const Traces &islands, TraceList &list) {
  TraceList grown;
  // The islands stand in as boundaries here, so a loop that lies inside one of them is dropped and
  // overlapping islands merge.
  QX_TRY(traceoffset_OffsetRegion(-distance, tolerance, trace_TracesOf(CounterClockwiseCopies(islands)), {}, grown));
  traceoffset_SetClass(kPointClass1, grown);
  bslist_AppendList(std::move(grown), list);
  return Status::Ok;
}

Status traceoffset_OffsetFace(double margin, double distance, double tolerance, const NestNode &region,
                              TraceList &list) {
  TraceList face, islands;
  QX_TRY(traceoffset_OffsetRegion(-margin, tolerance, {region.boundary}, {}, face));
  // Classes must be set before the subtraction, since its result inherits them: that is how the
  // border still tells open sides from walls where the two meet.
  traceoffset_SetClass(kPointClass2, face);
  if (region.children.empty()) {
    bslist_AppendList(std::move(face), list);
    return Status::Ok;
  }
  QX_TRY(traceoffset_GrowIslands(distance, tolerance, IslandsOf(region), islands));
  return traceoffset_SubtractKeepingSlots(tolerance, face, islands, list);
}

Status traceoffset_CutRadius(const MillToolRecord &tool, double levelZ, const Trace &curve, double &radius) {
  // The height is measured up from the tip: a curve at 0 with the level at -5 gives 5. A curve
  // below the level counts as height 0.
  return MTOOL_CutRadiusAtHeight(tool, std::max(0.0, trace_FirstPosition(curve).z - levelZ), radius);
}

double traceoffset_SlotDistance(double distance, double tolerance) {
  // For distance 5 and tolerance 0.01 this takes off 0.00102. The limit of a quarter matters for
  // tiny distances: 0.002 becomes 0.0015, so a positive distance stays positive.
  return distance - std::min(tolerance / 10 + 2e-5, std::abs(distance) / 4);
}

Status traceoffset_SubtractKeepingSlots(double tolerance, const TraceList &a, const TraceList &b, TraceList &list) {
  // In a slot just as wide as the tool, the room is twice what traceoffset_SlotDistance takes off:
  // 0.00204 for a tolerance of 0.01. An eighth of the tolerance, 0.00125, is less than that, so
  // the room survives; the full tolerance would lose it.
  return traceoffset_SubtractRegions(tolerance / 8, a, b, list);
}

Status traceoffset_OffsetRegionNode(const RegionOffset &offset, const MillToolRecord &tool, NestNode &region,
                                    double &offsetDistance) {
  double radius = 0;
  QX_TRY(traceoffset_CutRadius(tool, offset.levelZ, *region.boundary, radius));
  const double distance = traceoffset_SlotDistance(radius + offset.stock, offset.tolerance);
  const bool face = offset.mode == OffsetMode::Face;
  TraceList border;
  if (face) {
    // Stock counts towards the islands only, and the margin over the open side is not shortened
    // for slots. The classes are already set, so the call for pockets below must not be repeated
    // here.
    QX_TRY(traceoffset_OffsetFace(radius + offset.extension, distance, offset.tolerance, region, border));
  } else {
    QX_TRY(traceoffset_OffsetRegion(distance, offset.tolerance, region, border));
    traceoffset_SetClass(kPointClass1, border);
  }
  trace_SetZTraceList(offset.levelZ, border);
  bslist_AppendList(std::move(border), region.passes);
  // Reports the distance without the slot reduction: radius 5 and stock 0.5 give 5.5 for a pocket,
  // though its border lies slightly nearer to the wall. Nothing can fail from here on, so node and
  // distance change together or not at all.
  offsetDistance = radius + offset.stock + (face ? offset.extension : 0);
  return Status::Ok;
}

void traceoffset_TakeOffsets(NestTree &tree, TraceList &list) {
  // Call this once the nodes have their borders; passes that a node gets later are not in the
  // list.
  tracenest_ForEachNode(tree, [&](NestNode &node, int) { bslist_AppendList(std::move(node.passes), list); });
}
