#include "cfiles/passes/leads/pathentryexit.h"

#include <algorithm>
#include <ranges>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/leads/TAHOffset.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

constexpr double kLeastRampSine = 0.001;
constexpr double kOnBorder = 10 * kPointTolerance;
constexpr double kLeadSizes[] = {1, 0.7, 0.5, 0.35, 0.25, 0.15, 0.1, 0.05};  // to try, as shares of what was asked for
constexpr int kMostStartsToTry = 60;

// An end of a pass list. Leads are built from here outward; those that the tool comes in on are then reversed.
struct EndFrame {
  Vec3 point;
  Vec3 away;      // level, along the pass and out of it; zero when it is upright
  int sense = 1;  // 1 when the free side lies to the left of `away`

  Vec3 Aside() const { return Cross(kAxisZ, away) * sense; }
};

EndFrame FrameAt(TraceEnd end, const Trace &trace, int sense) {
  const CurvePoint at = trace_GetEndPointAndTangent(end, trace);
  const Vec3 ahead = UnitOrZero(InXY(at.tangent), kPointTolerance);
  return {at.point, end == TraceEnd::End ? ahead : -ahead, sense};
}

EndFrame pathentryexit_GetEndFrame(TraceEnd end, const TraceList &passes, const CurveIndex &borders) {
  EndFrame frame = FrameAt(end, *(end == TraceEnd::End ? bslist_GetLast(passes) : passes.head)->trace, 1);
  const CurveIndex::Nearest border = borders.NearestTo(frame.point);
  const Vec3 free = border.distance > kOnBorder ? frame.point - border.foot.point : Cross(kAxisZ, border.foot.tangent);
  if (DotXY(frame.Aside(), free) < 0) frame.sense = -1;
  return frame;
}

Owned<Trace> Line(const Vec3 &from, const Vec3 &to) { return trace_MakePolyline(std::array{from, to}); }

SideLead Scaled(SideLead lead, double size) {
  lead.length *= size;
  lead.radius *= size;
  return lead;
}

bool IsWanted(const SideLead &lead) {
  const double size = lead.kind == LeadKind::Line ? lead.length : lead.kind == LeadKind::Arc ? lead.radius : 0;
  return size > kPointTolerance;
}

Owned<Trace> ShapeFrom(const EndFrame &frame, const SideLead &lead) {
  const Vec3 &start = frame.point, aside = frame.Aside();
  if (bs_IsZeroVector(frame.away) || !IsWanted(lead)) return nullptr;
  if (lead.kind == LeadKind::Line) {
    return Line(start, start + (frame.away * std::cos(lead.angle) + aside * std::sin(lead.angle)) * lead.length);
  }
  const Vec3 centre = start + aside * lead.radius;
  return trace_MakeArc3Points(start, centre + UnitOrZero(frame.away - aside) * lead.radius,
                              centre + frame.away * lead.radius);
}

bool OpensWithConnection(const TraceList &passes) { return passes.head->motionCode == kPassConnection; }
const Vec3 &StartOf(const TraceList &passes) { return trace_FirstPosition(*passes.head->trace); }
const Vec3 &EndOf(const TraceList &passes) { return trace_LastPosition(*bslist_GetLast(passes)->trace); }
bool Meet(const Vec3 &a, const Vec3 &b) { return Distance(a, b) <= kPointTolerance; }

class NodeLeads {
 public:
  NodeLeads(const LeadRules &leadRules, NestNode &led)
      : rules(leadRules), params(leadRules.params), node(led), borders(tracenest_RegionBoundaries(led, led.children)) {}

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
      if (exits && !staysDown) Leave(passes);
      if (entries && !isDown && !OpensWithConnection(passes)) QX_TRY(Enter(passes));
    }
    return Status::Ok;
  }

  // On the longest elements first, away from corners.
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
  Status Enter(TraceList &passes) {
    const EndFrame frame = pathentryexit_GetEndFrame(TraceEnd::Start, passes, borders);
    if (params.ramp.kind != MaterialEntry::None) QX_TRY(AddRamp(passes));
    SideWay way = FitWay(frame, params.entry, params.approach);
    PutBefore(params.entry.kind == LeadKind::Arc ? kPassEntryArc : kPassEntryLine, std::move(way.lead), passes);
    TraceListNode *line = PutBefore(kPassAngledApproach, std::move(way.line), passes);
    if (line && rules.compensation) pass_SetCutcom(WallIsOnTheLeft() ? Cutcom::Right : Cutcom::Left, *line);
    AddVerticalApproach(passes);
    return Status::Ok;
  }

  void Leave(TraceList &passes) {
    const EndFrame frame = pathentryexit_GetEndFrame(TraceEnd::End, passes, borders);
    const SideLead exit = OpensWithConnection(passes) ? SideLead{} : params.exit;
    const bool endsOnCut = IsWanted(exit) || bslist_GetLast(passes)->motionCode != kPassConnection;
    SideWay way = FitWay(frame, exit, endsOnCut ? params.departure : SideLead{});
    bslist_Append(pass_Make(exit.kind == LeadKind::Arc ? kPassExitArc : kPassExitLine, std::move(way.lead)), passes);
    TraceListNode *line = bslist_Append(pass_Make(kPassDeparture, std::move(way.line)), passes);
    if (line && rules.compensation) pass_SetCutcom(Cutcom::Off, *line);
  }

  // Mixed cuts finish their walls as climb.
  bool WallIsOnTheLeft() const { return rules.direction == CutDirection::Conventional; }

  // Level leads.

  // Both lead away from the pass, the line from where the lead ends.
  struct SideWay {
    Owned<Trace> lead, line;
  };

  // In the largest size in which all that is wanted fits. Else only one of the two: the line if it is to switch the
  // compensation.
  SideWay FitWay(const EndFrame &frame, const SideLead &lead, const SideLead &line) const {
    if (bs_IsZeroVector(frame.away) || (!IsWanted(lead) && !IsWanted(line))) return {};
    SideWay way;
    if (FitBoth(frame, lead, line, way)) return way;
    const bool found = rules.compensation ? FitBoth(frame, {}, line, way) || FitBoth(frame, lead, {}, way)
                                          : FitBoth(frame, lead, {}, way) || FitBoth(frame, {}, line, way);
    const bool switches = !rules.compensation || !IsWanted(line) || way.line;
    if (!(found && switches) && rules.hasNoRoom) rules.hasNoRoom(node);
    return way;
  }

  // False also when nothing is wanted.
  bool FitBoth(const EndFrame &frame, const SideLead &lead, const SideLead &line, SideWay &way) const {
    for (const double size : kLeadSizes) {
      EndFrame end = frame;
      SideWay tried{LeadOn(Scaled(lead, size), frame.point, end)};
      if (IsWanted(lead) && !tried.lead) continue;
      tried.line = LeadOn(Scaled(line, size), frame.point, end);
      if (IsWanted(line) && !tried.line) continue;
      way = std::move(tried);
      return way.lead || way.line;
    }
    return false;
  }

  bool HasRoom(const Trace &pass) const {
    TraceList alone;
    trace_AppendToList(trace_Copy(pass), alone);
    const auto fits = [&](TraceEnd end, const SideLead &lead, const SideLead &line) {
      SideWay way;
      const EndFrame frame = pathentryexit_GetEndFrame(end, alone, borders);
      return (!IsWanted(lead) && !IsWanted(line)) || FitBoth(frame, lead, line, way);
    };
    return fits(TraceEnd::Start, params.entry, params.approach) && fits(TraceEnd::End, params.exit, params.departure);
  }

  // Moves the frame to the lead's far end.
  Owned<Trace> LeadOn(const SideLead &lead, const Vec3 &onPass, EndFrame &frame) const {
    Owned<Trace> shape = ShapeFrom(frame, lead);
    if (!shape || Touches(*shape) || (rules.entersPart && rules.entersPart(*shape, onPass))) return nullptr;
    frame = FrameAt(TraceEnd::End, *shape, frame.sense);
    return shape;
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
    if (!(std::sin(params.ramp.angle) > kLeastRampSine) || IsOnOpenSide(StartOf(passes))) return Status::Ok;
    if (cleared && Meet(*cleared, StartOf(passes))) return Status::Ok;
    Owned<Trace> aside;
    if (rules.compensation && rules.startsAtWall && !cleared) QX_TRY(FindWayOffTheWall(StartOf(passes), aside));
    Owned<TraceListNode> ramp = MakeRamp({node, aside ? *aside : first, rules.ceiling});
    if (!ramp) return Status::Ok;
    TraceListNode *connection = Connect(*ramp->trace, passes);
    if (connection && aside) {
      pass_SetCutcom(WallIsOnTheLeft() ? Cutcom::RightToConnection : Cutcom::LeftToConnection, *connection);
    }
    bslist_Prepend(std::move(ramp), passes);
    return Status::Ok;
  }

  bool IsOnOpenSide(const Vec3 &point) const {
    const CurveIndex::Nearest border = borders.NearestTo(point);
    return border.distance <= kOnBorder && pattern_IsOnOpenSide(point, *border.element);
  }

  // The control needs a straight move towards the wall to switch its compensation on.
  Status FindWayOffTheWall(const Vec3 &start, Owned<Trace> &way) const {
    const double helixRadius = params.ramp.kind == MaterialEntry::HelixRamp ? params.ramp.helixRadius : 0;
    const double distance = std::max(2 * rules.touchDistance, helixRadius);
    if (distance > 0) QX_TRY(TraceUncut_StartOnBoundaryOffset(distance, start, *node.boundary, way));
    if (way && (Touches(*way) || Touches(*Line(trace_FirstPosition(*way), start)))) way.reset();
    return Status::Ok;
  }

  bool Touches(const Trace &trace) const {
    return TraceProfile_TouchesTrace(rules.touchDistance, rules.tolerance, trace, rules.walls) ||
           (rules.isBlocked && rules.isBlocked(trace));
  }

  Owned<TraceListNode> MakeRamp(const RampSite &site) const {
    const auto &[kind, angle, leastHeight, legLength, helixRadius] = params.ramp;
    const Vec3 &start = trace_FirstPosition(site.pass);
    const double height = rules.rampFrom ? std::max(leastHeight, rules.rampFrom(start) - start.z) : leastHeight;
    Owned<TraceListNode> ramp;
    if (kind == MaterialEntry::LinearRamp) {
      ramp = pass_Make(kPassZigzagRamp, TAHOffset_MakeZigzagRamp(site, height, legLength, angle));
    } else if (kind == MaterialEntry::HelixRamp) {
      ramp = pass_Make(kPassHelixRamp, TAHOffset_MakeHelixRamp(site, height, angle, helixRadius));
    }
    if (ramp) return ramp;
    const double length = height / std::sin(angle);
    return pass_Make(kPassPathRamp, TAHOffset_MakePathRamp(site, rules.touchDistance / 2, length, angle));
  }

  // The least gap would be taken for the start of another pass, and the tool would retract.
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
