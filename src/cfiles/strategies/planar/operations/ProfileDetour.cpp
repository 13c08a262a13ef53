#include "cfiles/strategies/planar/operations/ProfileDetour.h"

#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

// Drops the last element of a pass if it isn't longer than `length`. Where a pass was cut off, this may be the
// beginning of the way round something else. A control with compensation stops at a turn that is shorter than its
// offset.
void DropStubAtEnd(double length, Trace &pass) {
  TraceNode *const last = pass.used.head->prev;
  TraceNode *start = last->prev;
  while (start->data.IsArcInterior()) start = start->prev;
  if (start == pass.used.head || Distance(start->data.position, last->data.position) > length) return;
  while (pass.used.head->prev != start) trace_DeleteNode(pass.used.head->prev, pass);
}

void DropStubs(double length, Trace &pass) {
  for (int end = 0; end < 2; ++end) {
    DropStubAtEnd(length, pass);
    ring_Reverse(pass);
  }
}

class Detour {
 public:
  Detour(const ProfileWall &profileWall, const PatternValues &patternValues, const PassTest &wasCutAbove,
         PlanarRun &planarRun)
      : wall(profileWall),
        values(patternValues),
        isCutAbove(wasCutAbove),
        run(planarRun),
        place{.levelZ = wall.levelZ, .partFrom = wall.partFrom, .allowance = wall.allowance, .curve = wall.near},
        farthest(run.inTheWay->WidestRadius() + wall.allowance + run.inTheWay->Overhang()) {}

  // If something is in the way of a pass, replaces the pass by one or several that go round it or keep farther from the
  // curve. Without such a way the pass stays as it is.
  Status Make(TraceList &pass) {
    if (!run.inTheWay->IsInTheWay(place, pass)) return Status::Ok;
    const bool closed = trace_IsClosedXY(*pass.head->trace);
    QX_TRY(closed ? GoRound(pass) : KeepFarther(pass));
    for (TraceListNode &made : pass) TraceProfile_RoundCorners(values, *made.trace);
    return Status::Ok;
  }

 private:
  // Finds the room that the tool's axis has beside a closed pass, on the pass's left: inside the pass or, if that room
  // is outside, between the pass and a field around all that stands there.
  Status FindRoom(const TraceList &pass, bool isOutside, TraceList &room) {
    room = trace_CopyTraceList(pass);
    if (isOutside) {
      // Past all that stands there, or its edge would join the border round this part.
      BoundingBox field = bbox_Union(trace_GetListBoundingBox(pass), run.inTheWay->Box());
      bbox_Expand(field, {4 * farthest, 4 * farthest, 0});
      bslist_Prepend(trace_MakeBoxRectangleNode(field), room);
    }
    return run.inTheWay->KeepOff(place, room, run.heldOffByShank);
  }

  Status GoRound(TraceList &pass) {
    const Orientation turn = trace_GetOrientation(*pass.head->trace);
    const bool isOutside = turn == Orientation::Clockwise;
    TraceList room;
    QX_TRY(FindRoom(pass, isOutside, room));
    const auto turnsBack = [&](const TraceListNode &border) { return trace_GetOrientation(*border.trace) != turn; };
    const auto isRoundThis = [&](const TraceListNode &border) {
      return trace_ClassifyPoint(trace_FirstPosition(wall.curve), *border.trace) == Containment::Inside;
    };
    TraceList closedRooms = bslist_RemoveIf(turnsBack, room);
    if (isOutside) {
      bslist_RemoveIf(std::not_fn(isRoundThis), room);
      bslist_RemoveIf(isRoundThis, closedRooms);
    }
    for (TraceListNode &border : room) trace_StartNear(trace_FirstPosition(wall.curve), border.trace);
    QX_TRY(StayBeside(farthest, room));
    if (room.empty()) return Status::Ok;
    pass = std::move(room);
    return isOutside ? AppendSidesIn(std::move(closedRooms), pass) : Status::Ok;
  }

  // Appends the passes in rooms that are closed off. Between taller walls and what stands across a gap, the tool has a
  // room of its own, to which no way round this part leads. There it only follows the curve, and spares even what hangs
  // together with the part.
  Status AppendSidesIn(TraceList closedRooms, TraceList &passes) {
    // Passes beside these could miss a level where the tip is round, and then cut two at once.
    if (values.stepover > 0 && !MTOOL_IsFlat(run.job.tool.shape)) return Status::Ok;
    if (!closedRooms.empty()) QX_TRY(StayBeside(wall.distance, closedRooms));
    if (closedRooms.empty()) return Status::Ok;
    trace_SetZTraceList(wall.levelZ, closedRooms);
    HeldOff heldOff;
    const double lowest = std::max(path25_LowestLevel(run), run.job.part->box.min.z);
    QX_TRY(run.inTheWay->KeepLinesOff(lowest, closedRooms, heldOff));
    // A room as wide as the tool may count as too narrow on one level and not on the next, which would cut both at
    // once.
    bslist_RemoveIf([&](const TraceListNode &side) { return !isCutAbove(*side.trace); }, closedRooms);
    bslist_AppendList(std::move(closedRooms), passes);
    return Status::Ok;
  }

  // Keeps only what runs beside the curve, no farther from it than `most`: what the border of the room has round other
  // parts is no profile of this one.
  Status StayBeside(double most, TraceList &passes) const {
    TraceList limits;
    QX_TRY(traceoffset_TubeOfTraces(most + 2 * values.tolerance, values.tolerance, {&wall.curve}, limits));
    const auto isBeside = [&](const Vec3 &middle) {
      return trace_FindClosestElement(middle, wall.curve).distance <= most + 2 * values.tolerance;
    };
    TraceProfile_KeepPieces(limits, isBeside, passes);
    for (TraceListNode &pass : passes) {
      if (wall.compensated && !trace_IsClosedXY(*pass.trace)) DropStubs(8 * values.tolerance, *pass.trace);
    }
    return Status::Ok;
  }

  Status KeepFarther(TraceList &pass) {
    constexpr int kHalvings = 7;
    double near = wall.distance, far = farthest;
    TraceList clear;
    for (int i = 0; i <= kHalvings; ++i) {
      const double distance = i == 0 ? far : (near + far) / 2;
      TraceList tried;
      QX_TRY(traceoffset_OffsetTrace(OffsetSide::Left, distance, values.tolerance, std::nullopt, wall.curve, tried));
      trace_SetZTraceList(wall.levelZ, tried);
      const bool isClear = !tried.empty() && !run.inTheWay->IsInTheWay(place, tried);
      if (i == 0 && !isClear) return Status::Ok;
      (isClear ? far : near) = distance;
      if (isClear) clear = std::move(tried);
    }
    pass = std::move(clear);
    return Status::Ok;
  }

  const ProfileWall &wall;
  const PatternValues &values;
  const PassTest &isCutAbove;
  PlanarRun &run;
  const ToolPlace place;
  const double farthest;  // from the curve, where only the wall beside it is in the way
};

}  // namespace

Status path25_StepAside(const ProfileWall &wall, const PatternValues &values, const PassTest &isCutAbove,
                        PlanarRun &run, List<TraceListHolder> &lists) {
  List<TraceListHolder> made;
  while (Owned<TraceListHolder> list = bslist_PopHead(lists)) {
    QX_TRY(Detour(wall, values, isCutAbove, run).Make(list->traces));
    while (Owned<TraceListNode> pass = bslist_PopHead(list->traces)) pattern_OpenList(std::move(pass), made);
  }
  lists = std::move(made);
  return Status::Ok;
}
