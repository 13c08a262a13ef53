#include "cfiles/passes/leads/pathentryexit.h"

#include <algorithm>
#include <ranges>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/leads/SideLeads.h"
#include "cfiles/passes/leads/TAHOffset.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

constexpr double kLeastRampSine = 0.001;
constexpr double kOnBorder = 10 * kPointTolerance;
constexpr int kMostStartsToTry = 60;

EndFrame pathentryexit_GetEndFrame(TraceEnd end, const TraceList &passes, const CurveIndex &borders) {
  EndFrame frame;
  frame.MoveTo(end, *(end == TraceEnd::End ? bslist_GetLast(passes) : passes.head)->trace);
  const CurveIndex::Nearest border = borders.NearestTo(frame.point);
  const Vec3 free = border.distance > kOnBorder ? frame.point - border.foot.point : Cross(kAxisZ, border.foot.tangent);
  if (DotXY(frame.Aside(), free) < 0) frame.sense = -1;
  return frame;
}

Owned<Trace> Line(const Vec3 &from, const Vec3 &to) { return trace_MakePolyline(std::array{from, to}); }

// Whether a closed pass starts in a corner. If the compensation were switched on there, the control would take the tool
// square to one wall, and into the other.
bool StartsInCorner(const Trace &closed) {
  constexpr double kLeastAgreement = 0.98;
  const Vec3 start = trace_GetEndPointAndTangent(TraceEnd::Start, closed).tangent;
  return Dot(start, trace_GetEndPointAndTangent(TraceEnd::End, closed).tangent) < kLeastAgreement;
}

bool OpensWithConnection(const TraceList &passes) { return passes.head->motionCode == kPassConnection; }
const Vec3 &StartOf(const TraceList &passes) { return trace_FirstPosition(*passes.head->trace); }
const Vec3 &EndOf(const TraceList &passes) { return trace_LastPosition(*bslist_GetLast(passes)->trace); }
bool Meet(const Vec3 &a, const Vec3 &b) { return Distance(a, b) <= kPointTolerance; }

class NodeLeads {
 public:
  NodeLeads(const LeadRules &leadRules, NestNode &led)
      : rules(leadRules),
        params(leadRules.params),
        node(led),
        borders(tracenest_RegionBoundaries(led, led.children)),
        sides(leadRules, borders) {}

  Status Add(bool entries, bool exits) {
    std::vector<TraceList *> lists;
    for (TraceListHolder &list : node.passLists) {
      if (!list.traces.empty()) lists.push_back(&list.traces);
    }
    bool staysDown = false;
    for (std::size_t i = 0; i < lists.size(); ++i) {
      if (appsup_CheckAbort()) return Status::Aborted;
      TraceList &passes = *lists[i];
      const bool isDown = std::exchange(staysDown, i + 1 < lists.size() && Meet(EndOf(passes), StartOf(*lists[i + 1])));
      // The entry comes first: it may add a connection on which the tool also leaves.
      if (entries && !isDown && rules.comesIn) {
        if (!IsOnPass(StartOf(passes), {lists.begin(), i})) QX_TRY(ComeIn(passes));
      } else if (entries && !isDown && !OpensWithConnection(passes)) {
        QX_TRY(Enter(passes));
      }
      if (exits && !staysDown) Leave(passes);
    }
    return Status::Ok;
  }

  // Gives a closed pass another start if its leads have no room. The longest elements are tried first, away from their
  // corners.
  void MakeRoom(Owned<Trace> &pass) const {
    if (!trace_IsClosedXY(*pass) || HasRoom(*pass)) return;
    std::vector<std::pair<double, Vec3>> starts;
    for (const TraceElement &element : trace_Elements(*pass)) {
      const FittedCurveXY curve = trace_FitElementXY(element);
      for (const double t : {0.5, 0.25, 0.75})
        starts.emplace_back(trace_ElementLength(element), curve.Evaluate(t).point);
    }
    std::ranges::stable_sort(starts, std::greater(), [](const auto &start) { return start.first; });
    for (const auto &start : starts | std::views::take(kMostStartsToTry)) {
      Owned<Trace> turned = trace_Copy(*pass);
      trace_SetStartNearestPoint(start.second, *turned);
      trace_RemoveDegenerateElements(turned);
      if (!turned || !HasRoom(*turned)) continue;
      pass = std::move(turned);
      return;
    }
  }

 private:
  // Whether a point lies on a pass of the lists, so that its ground is cut. Ramps don't count: they begin above it.
  static bool IsOnPass(const Vec3 &point, std::span<TraceList *const> lists) {
    const auto leadsOver = [&](const TraceListNode &pass) {
      return trace_FirstPosition(*pass.trace).z <= point.z + kPointTolerance &&
             trace_FindClosestElement(point, *pass.trace).distance <= kOnBorder;
    };
    return std::ranges::any_of(lists, [&](const TraceList *passes) { return std::ranges::any_of(*passes, leadsOver); });
  }

  Status ComeIn(TraceList &passes) {
    const Vec3 start = StartOf(passes);
    Owned<Trace> way;
    const bool switchesOn = pass_GetCutcom(*passes.head) != Cutcom::Unchanged;
    if (rules.comesIn(start, switchesOn, way)) {
      bslist_Prepend(pass_Make(kPassExtension, std::move(way)), passes);
      return Status::Ok;
    }
    if (OpensWithConnection(passes)) bslist_PopHead(passes);
    if (rules.comesInAlong) way = rules.comesInAlong(*passes.head->trace);
    if (bslist_Prepend(pass_Make(kPassExtension, std::move(way)), passes)) return Status::Ok;
    return Enter(passes);
  }

  Status Enter(TraceList &passes) {
    const EndFrame frame = FrameOf(TraceEnd::Start, passes);
    if (params.ramp.kind != MaterialEntry::None) QX_TRY(AddRamp(passes));
    SideWay way = FitWay(frame, params.entry, params.approach);
    PutBefore(params.entry.kind == LeadKind::Arc ? kPassEntryArc : kPassEntryLine, std::move(way.lead), passes);
    TraceListNode *line = PutBefore(kPassAngledApproach, std::move(way.line), passes);
    if (line && frame.compensated) pass_SetCutcom(WallIsOnTheLeft() ? Cutcom::Right : Cutcom::Left, *line);
    AddVerticalApproach(passes);
    return Status::Ok;
  }

  void Leave(TraceList &passes) {
    const EndFrame frame = FrameOf(TraceEnd::End, passes);
    const SideLead exit = OpensWithConnection(passes) ? SideLead{} : params.exit;
    const bool endsOnCut = exit.IsWanted() || bslist_GetLast(passes)->motionCode != kPassConnection;
    const bool leavesAsItCame = frame.compensated && !params.departure.IsWanted();
    const SideLead &departure = leavesAsItCame ? params.approach : params.departure;
    SideWay way = FitWay(frame, exit, endsOnCut ? departure : SideLead{});
    if (!way.line && HasWayBack(passes)) return;
    bslist_Append(pass_Make(exit.kind == LeadKind::Arc ? kPassExitArc : kPassExitLine, std::move(way.lead)), passes);
    TraceListNode *line = bslist_Append(pass_Make(kPassDeparture, std::move(way.line)), passes);
    if (line && frame.compensated) pass_SetCutcom(Cutcom::Off, *line);
  }

  // The frame of an end of the passes. It is compensated if an approach switches the compensation on, or the connection
  // before the last pass. On that connection the writer also takes the tool back off the wall.
  EndFrame FrameOf(TraceEnd end, const TraceList &passes) const {
    EndFrame frame = pathentryexit_GetEndFrame(end, passes, borders);
    frame.compensated = rules.compensation && (params.approach.IsWanted() || HasWayBack(passes));
    return frame;
  }

  static bool HasWayBack(const TraceList &passes) {
    const TraceListNode *before = bslist_Prev(bslist_GetLast(passes), passes);
    const Cutcom code = before ? pass_GetCutcom(*before) : Cutcom::Unchanged;
    return code == Cutcom::LeftAndBack || code == Cutcom::RightAndBack;
  }

  // Where the cuts are mixed, walls are finished by climb milling.
  bool WallIsOnTheLeft() const { return rules.direction == CutDirection::Conventional; }

  // Level leads.

  SideWay FitWay(const EndFrame &frame, const SideLead &lead, const SideLead &line) const {
    SideWay way;
    if (!sides.Fit(frame, lead, line, way) && rules.hasNoRoom) rules.hasNoRoom(node);
    return way;
  }

  bool HasRoom(const Trace &pass) const {
    if (rules.compensation && params.approach.IsWanted() && StartsInCorner(pass)) return false;
    TraceList alone;
    trace_AppendToList(trace_Copy(pass), alone);
    // For conventional milling the pass is reversed later, so the tool will come in at its end.
    const bool isTurned = rules.cutsTooDeep && rules.direction == CutDirection::Conventional;
    const TraceEnd in = isTurned ? TraceEnd::End : TraceEnd::Start, out = isTurned ? TraceEnd::Start : TraceEnd::End;
    return sides.HasRoomForAll(FrameOf(in, alone), params.entry, params.approach) &&
           sides.HasRoomForAll(FrameOf(out, alone), params.exit, params.departure);
  }

  static TraceListNode *PutBefore(MotionCode code, Owned<Trace> shape, TraceList &passes) {
    if (shape) ring_Reverse(*shape);
    return bslist_Prepend(pass_Make(code, std::move(shape)), passes);
  }

  void AddVerticalApproach(TraceList &passes) const {
    if (!(params.approachHeight > kPointTolerance)) return;
    const Vec3 start = StartOf(passes);
    bslist_Prepend(pass_Make(kPassVerticalApproach, Line(start + kAxisZ * params.approachHeight, start)), passes);
  }

  // Ramps.

  Status AddRamp(TraceList &passes) {
    const Trace &first = *passes.head->trace;
    const std::optional<Vec3> cleared = std::exchange(lastFirstPassEnd, trace_LastPosition(first));
    if (!(std::sin(params.ramp.angle) > kLeastRampSine)) return Status::Ok;
    if (!rules.comesIn && IsOnOpenSide(StartOf(passes))) return Status::Ok;
    if (cleared && Meet(*cleared, StartOf(passes))) return Status::Ok;
    Owned<Trace> aside;
    if (rules.compensation && TraceUncut_CanBeCompensated(first) && !StartsInCorner(first)) {
      QX_TRY(FindWayOffTheWall(StartOf(passes), aside));
    }
    Owned<TraceListNode> ramp = MakeRamp({node, aside ? *aside : first, rules.ceiling});
    if (!ramp) return Status::Ok;
    TraceListNode *connection = Connect(*ramp->trace, passes);
    if (connection && aside) SwitchOnAt(*connection, passes);
    bslist_Prepend(std::move(ramp), passes);
    return Status::Ok;
  }

  // Makes a connection switch the compensation on for the pass after it.
  void SwitchOnAt(TraceListNode &connection, const TraceList &passes) const {
    const bool goesOn = connection.next != bslist_GetLast(passes);
    const Cutcom left = goesOn ? Cutcom::LeftToConnection : Cutcom::LeftAndBack;
    const Cutcom right = goesOn ? Cutcom::RightToConnection : Cutcom::RightAndBack;
    pass_SetCutcom(WallIsOnTheLeft() ? right : left, connection);
  }

  bool IsOnOpenSide(const Vec3 &point) const {
    const CurveIndex::Nearest border = borders.NearestTo(point);
    return border.distance <= kOnBorder && pattern_IsOnOpenSide(point, *border.element);
  }

  // Finds a curve off the wall, along the boundary, for the ramp to end on. From there a straight move leads to the
  // start: the control needs one to switch its compensation on. Null if there is no room.
  Status FindWayOffTheWall(const Vec3 &start, Owned<Trace> &way) const {
    const double helixRadius = params.ramp.kind == MaterialEntry::HelixRamp ? params.ramp.helixRadius : 0;
    for (const double share : {1.0, 0.5, 0.25, 0.125}) {
      const double distance = std::max(2 * rules.touchDistance, helixRadius) * share;
      if (distance > 0) QX_TRY(TraceUncut_StartOnBoundaryOffset(distance, start, *node.boundary, way));
      if (!way) continue;
      const Owned<Trace> line = Line(start, trace_FirstPosition(*way));
      const bool isClear = !sides.IsAtWall(*way) && sides.LeavesWalls(*line);
      if (isClear && !sides.Touches(*way) && !sides.Touches(*line)) return Status::Ok;
      way.reset();
    }
    return Status::Ok;
  }

  // Makes a ramp that begins above the material, in a few tries: more may stand where it begins than over the pass.
  Owned<TraceListNode> MakeRamp(const RampSite &site) const {
    constexpr int kMostTries = 5;
    const Vec3 &start = trace_FirstPosition(site.pass);
    const auto heightAt = [&](const Vec3 &place) { return rules.rampFrom ? rules.rampFrom(place) - start.z : 0; };
    double height = std::max(params.ramp.height, heightAt(start));
    Owned<TraceListNode> ramp = MakeRamp(site, height);
    for (int i = 1; ramp && i < kMostTries; ++i) {
      const double needed = heightAt(trace_FirstPosition(*ramp->trace));
      if (needed <= height + kPointTolerance) break;
      height = needed;
      ramp = MakeRamp(site, height);
    }
    return ramp;
  }

  Owned<TraceListNode> MakeRamp(const RampSite &site, double height) const {
    const auto &[kind, angle, leastHeight, legLength, helixRadius] = params.ramp;
    const Vec3 &start = trace_FirstPosition(site.pass);
    Owned<TraceListNode> ramp;
    if (kind == MaterialEntry::LinearRamp) {
      ramp = pass_Make(kPassZigzagRamp, TAHOffset_MakeZigzagRamp(site, height, legLength, angle));
    } else if (kind == MaterialEntry::HelixRamp) {
      ramp = pass_Make(kPassHelixRamp, TAHOffset_MakeHelixRamp(site, height, angle, helixRadius));
    }
    if (ramp && !sides.ComesToWall(*ramp->trace, start)) return ramp;
    for (const double share : {0.5, 0.25, 0.125}) {
      const double offset = share * rules.touchDistance;
      ramp = pass_Make(kPassPathRamp, TAHOffset_MakePathRamp(site, offset, height / std::sin(angle), angle));
      if (!ramp || !sides.ComesToWall(*ramp->trace, start)) break;
    }
    return ramp;
  }

  // Joins a ramp to the start of the passes, and returns the connection if there is one. A tiny gap is closed by a
  // point on the ramp: even the least gap would be taken for the start of another pass, and the tool would retract.
  static TraceListNode *Connect(Trace &ramp, TraceList &passes) {
    const Vec3 end = trace_LastPosition(ramp), start = StartOf(passes);
    if (DistanceXY(end, start) > bs_GetTolerance(Tolerance::General)) {
      return bslist_Prepend(pass_Make(kPassConnection, Line(end, start)), passes);
    }
    if (!Meet(end, start)) trace_AppendPoint(ramp, start);
    return nullptr;
  }

  const LeadRules &rules;
  const EntryExitParams &params;
  NestNode &node;
  const CurveIndex borders;
  const SideLeads sides;
  std::optional<Vec3> lastFirstPassEnd;  // there the tool can come down without a ramp
};

}  // namespace

void pathentryexit_MakeRoom(const LeadRules &rules, NestNode &node) {
  const NodeLeads leads(rules, node);
  for (TraceListHolder &list : node.passLists) {
    if (bslist_Count(list.traces) == 1) leads.MakeRoom(list.traces.head->trace);
  }
}

Status pathentryexit_AddEntriesToNode(const LeadRules &rules, NestNode &node) {
  return NodeLeads(rules, node).Add(true, false);
}

Status pathentryexit_AddExitsToNode(const LeadRules &rules, NestNode &node) {
  return NodeLeads(rules, node).Add(false, true);
}

Status pathentryexit_AddEntryExitToNode(const LeadRules &rules, NestNode &node) {
  return NodeLeads(rules, node).Add(true, true);
}

Status pathentryexit_AddEntryExitToTree(const LeadRules &rules, NestTree &tree) {
  return pattern_ForEachRegion(tree, [&](NestNode &region) { return pathentryexit_AddEntryExitToNode(rules, region); });
}
