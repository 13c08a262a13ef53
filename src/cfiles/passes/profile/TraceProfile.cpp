/*
 * Lays cutting passes beside a curve and strings them into lists. The pass at the wall is offset
 * from the node's boundary, and the passes farther out are offset from that one. Passes are turned
 * before they are chained, because a connection runs from the end of one to the start of the next.
 * The motion code then tells cuts from connections, and the steps that check or take out
 * connections go by it.
 */
#include "cfiles/passes/profile/TraceProfile.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/passes/patterns/traceorder.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr std::int32_t kCounterClockwiseBit = 2, kClockwiseBit = 4;
constexpr double kSmallestRadiusShare = 0.2;

// Left and Right decide at once, for open curves too. Other values are read as bits, and the bit
// tested is the one that asks for the opposite of the curve's present sense. With 2, a clockwise
// curve gives 2 & 2 and is turned; a counter-clockwise one gives 2 & 4, which is 0, and stays.
bool MustTurn(CutSide side, const Trace &curve) {
  if (side == CutSide::Left || side == CutSide::Right) return side == CutSide::Right;
  if (!trace_IsClosedXY(curve)) return false;
  const bool clockwise = trace_GetOrientation(curve) == Orientation::Clockwise;
  return static_cast<std::int32_t>(side) & (clockwise ? kCounterClockwiseBit : kClockwiseBit);
}

double LengthOf(const TraceList &traces) {
  double length = 0;
  for (const TraceListNode &node : traces) length += trace_GetLength(*node.trace);
  return length;
}

Status Offset(double distance, double tolerance, const Trace &curve, TraceList &offsets) {
  const OffsetSide side = distance < 0 ? OffsetSide::Right : OffsetSide::Left;
  return traceoffset_OffsetTrace(side, std::abs(distance), tolerance, std::nullopt, curve, offsets);
}

// Offsets a curve by the exact distance, or by a hair less if that takes the tool through a slot that is just as wide
// as it is.
Status OffsetIntoSlots(double distance, double tolerance, const Trace &curve, TraceList &offsets) {
  TraceList exact, nearer;
  QX_TRY(Offset(distance, tolerance, curve, exact));
  // At a distance within the tolerance, or a negative one, `nearer` stays empty. Its length of 0
  // then loses the comparison below, so the exact offset is used.
  if (distance > tolerance) QX_TRY(Offset(traceoffset_SlotDistance(distance, tolerance), tolerance, curve, nearer));
  // The nearer offset must win by a clear margin, since a hair's difference in distance alone also
  // changes the length a little. With a distance of 5 and 100 of exact offset, it has to be longer
  // than 102.5.
  offsets = std::move(LengthOf(nearer) > LengthOf(exact) + std::abs(distance) / 2 ? nearer : exact);
  return Status::Ok;
}

// The material is on the right of the part's curve: inside a clockwise one, outside a
// counter-clockwise one. So a place is in the material when both sides of the comparison agree; a
// point outside a counter-clockwise hole gives false == false, and is in the way.
bool IsInTheWay(const Trace &part, double distance, const Vec3 &place) {
  const bool inside = trace_ClassifyPoint(place, part) == Containment::Inside;
  return inside == (trace_GetOrientation(part) == Orientation::Clockwise) ||
         trace_FindClosestElement(place, part).distance < distance;
}

// The way may come as near to the curves as the nearer of its two ends does, with half the
// tolerance to spare, so that a connection along the wall is not refused for rounding.
bool MayJoin(const PatternValues &values, const CurveIndex &curves, const Trace &way) {
  const Vec3 &from = trace_FirstPosition(way), &to = trace_LastPosition(way);
  const double distance = std::min(curves.NearestTo(from).distance, curves.NearestTo(to).distance);
  return DistanceXY(from, to) <= 2 * values.stepover && !curves.IsNearer(way, distance - values.tolerance / 2);
}

void Turn(CutDirection direction, TraceList &passes) {
  int toGo = bslist_Count(passes);
  for (TraceListNode &pass : passes) {
    --toGo;
    // `toGo` counts the passes still to come, so the last one has 0 and keeps its direction. Of
    // three mixed passes only the middle one, with 1, is reversed.
    if (direction == CutDirection::Mixed ? toGo % 2 : direction == CutDirection::Conventional)
      ring_Reverse(*pass.trace);
  }
}

// Uses up the passes in their order. `open` is the list that was opened last; it is null at first,
// so the first pass always opens one.
void Chain(const PatternValues &values, const CurveIndex &curves, TraceList passes, List<TraceListHolder> &lists) {
  TraceList *open = nullptr;
  while (Owned<TraceListNode> pass = bslist_PopHead(passes)) {
    Owned<Trace> way;
    if (open) {
      way = trace_MakePolyline(
          std::array{trace_LastPosition(*bslist_GetLast(*open)->trace), trace_FirstPosition(*pass->trace)});
    }
    if (way && MayJoin(values, curves, *way)) {
      bslist_Append(pass_Make(kPassConnection, std::move(way)), *open);
      bslist_Append(std::move(pass), *open);
    } else {
      open = &pattern_OpenList(std::move(pass), lists);
    }
  }
}

}  // namespace

void TraceProfile_OrientBySide(CutSide side, TraceList &curves) {
  for (TraceListNode &curve : curves) {
    if (MustTurn(side, *curve.trace)) ring_Reverse(*curve.trace);
  }
}

Status TraceProfile_MakeLevelProfiles(const PatternValues &values, double distance, double levelZ, NestNode &node) {
  TraceList offsets;
  // The offsets are made before the old lists are freed, so a failure leaves the node as it was.
  QX_TRY(OffsetIntoSlots(distance, values.tolerance, *node.boundary, offsets));
  trace_SetZTraceList(levelZ, offsets);
  bslist_FreeAll(node.passLists);
  while (Owned<TraceListNode> offset = bslist_PopHead(offsets)) {
    TraceProfile_RoundCorners(values, *offset->trace);
    pattern_OpenList(pass_Make(kPassCut, std::move(offset->trace)), node.passLists);
  }
  return Status::Ok;
}

void TraceProfile_RoundCorners(const PatternValues &values, Trace &pass) {
  if (!values.cornerRadius) return;
  traceorder_RoundTrace(values.tolerance, {*values.cornerRadius, kSmallestRadiusShare * *values.cornerRadius}, pass);
}

// Both loops count down, so the farthest comes first. Two roughing passes of step 3 and two
// finishing passes of step 0.5 give 4, 1, 0.5 and 0: the last roughing pass leaves just the
// finishing width.
std::vector<double> SidePasses::Distances() const {
  std::vector<double> distances;
  for (int i = roughCount - 1; i >= 0; --i) distances.push_back(FinishWidth() + i * roughStep);
  for (int i = finishCount - 1; i >= 0; --i) distances.push_back(i * finishStep);
  if (distances.empty()) distances.push_back(0);
  return distances;
}

// The list must not be empty. Every distance is measured from its first trace, so the new passes
// gather in `made` and replace the list only at the end; after an abort or a failure it is
// unchanged.
Status TraceProfile_MakeMultiplePasses(const PatternValues &values, const SidePasses &passes, TraceList &list) {
  TraceList made;
  for (const double distance : passes.Distances()) {
    if (appsup_CheckAbort()) return Status::Aborted;
    TraceList offsets;
    QX_TRY(Offset(distance, values.tolerance, *list.head->trace, offsets));
    for (TraceListNode &pass : offsets) {
      if (distance > 0) TraceProfile_RoundCorners(values, *pass.trace);
      pass.motionCode = kPassCut;
    }
    bslist_AppendList(std::move(offsets), made);
  }
  list = std::move(made);
  return Status::Ok;
}

Status TraceUncut_CheckProfileRest(const PatternValues &values, TraceList &list) {
  if (!values.cleanup || values.stepover <= values.radius || bslist_Count(list) < 2) return Status::Ok;
  // The spur search works on tree nodes, so the traces are lent to temporary ones, with levels
  // from 1 in cutting order.
  List<PassTreeNode> lent;
  std::vector<PassTreeNode *> passes;
  for (TraceListNode &pass : list) {
    PassTreeNode &node = *passes.emplace_back(bslist_Append(MakeOwned<PassTreeNode>(), lent));
    node.trace = std::move(pass.trace);
    node.level = static_cast<int>(passes.size());
  }
  const Status status = TraceUncut_AddSpurs(SpurKinds::Corners, values, nullptr, passes);
  // The traces go back in the same order, whatever the status; returning early on a failure would
  // leave the list with empty nodes.
  for (TraceListNode &pass : list) pass.trace = std::move(bslist_PopHead(lent)->trace);
  return status;
}

void TraceProfile_KeepPieces(const TraceList &limits, const std::function<bool(const Vec3 &middle)> &isWanted,
                             TraceList &passes) {
  const CrossingIndex index(limits);
  TraceList pieces;
  for (const TraceListNode &pass : passes) {
    ElemArray<TraceIntersection> crossings;
    index.FindIntersections(*pass.trace, crossings);
    trace_SplitAtIntersections(crossings, *pass.trace, pieces);
  }
  const auto isUnwanted = [&](const TraceListNode &piece) {
    // A piece ends at the limits and does not cross them in between, so its middle speaks for all
    // of it. Its ends lie on a limit and would decide nothing.
    return !isWanted(trace_GetEndPointAndTangent(TraceEnd::Middle, *piece.trace).point);
  };
  bslist_RemoveIf(isUnwanted, pieces);
  for (TraceListNode &piece : pieces) piece.motionCode = kPassCut;
  passes = std::move(pieces);
}

Status TraceProfile_KeepClearOf(const std::vector<const Trace *> &parts, double distance, double tolerance,
                                TraceList &list) {
  TraceList limits;
  for (const Trace *part : parts) QX_TRY(Offset(distance, tolerance, *part, limits));
  const auto isClear = [&](const Vec3 &middle) {
    // Half the tolerance less than the limits' distance, so that a pass running right along a
    // limit still counts as clear. With 5 and 0.01, only what is nearer than 4.995 is hit.
    const auto isHit = [&](const Trace *part) { return IsInTheWay(*part, distance - tolerance / 2, middle); };
    return std::ranges::none_of(parts, isHit);
  };
  TraceProfile_KeepPieces(limits, isClear, list);
  return Status::Ok;
}

void TraceProfile_SetPassDirection(const PatternValues &values, const CurveIndex &curves, NestNode &node) {
  List<TraceListHolder> lists = std::move(node.passLists);
  for (TraceListHolder &list : lists) {
    Turn(values.direction, list.traces);
    // Each old list is chained separately, so passes from different lists are never joined.
    Chain(values, curves, std::move(list.traces), node.passLists);
  }
}

// All or nothing: if a single bent connection comes too near, every list goes back to the copy
// made before bending.
void TraceProfile_SmoothConnections(double distance, const CurveIndex &curves, NestNode &node) {
  List<TraceListHolder> straight;
  for (const TraceListHolder &list : node.passLists) {
    bslist_Append(MakeOwned<TraceListHolder>(), straight)->traces = trace_CopyTraceList(list.traces);
  }
  traceorder_CollectPasses(PassKind::Profile, node);
  const auto cutsIn = [&](const TraceListNode &pass) {
    return pass.motionCode == kPassConnection && curves.IsNearer(*pass.trace, distance);
  };
  const auto hasOne = [&](const TraceListHolder &list) { return std::ranges::any_of(list.traces, cutsIn); };
  if (std::ranges::any_of(node.passLists, hasOne)) node.passLists = std::move(straight);
}

void TraceProfile_RemoveConnections(const std::function<bool(const Trace &way)> &isBlocked, NestNode &node) {
  List<TraceListHolder> lists;
  for (TraceListHolder &list : node.passLists) {
    TraceList *open = nullptr;
    while (Owned<TraceListNode> pass = bslist_PopHead(list.traces)) {
      if (pass->motionCode == kPassConnection && isBlocked(*pass->trace)) {
        // The blocked connection is dropped here, and the null makes the next pass open a new
        // list.
        open = nullptr;
      } else if (open) {
        bslist_Append(std::move(pass), *open);
      } else {
        open = &pattern_OpenList(std::move(pass), lists);
      }
    }
  }
  node.passLists = std::move(lists);
}
