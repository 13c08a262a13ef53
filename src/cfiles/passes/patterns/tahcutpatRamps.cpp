#include <algorithm>

#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr double kMostRounds = 1000;
constexpr double kFlattestLead = 0.001;  // radians
// Of the general tolerance. The decimals of a program would bend a shorter step.
constexpr double kLeastStepShare = 0.25;

// A ramp, built from its foot upwards until it is long enough.
class Climb {
 public:
  Climb(const Vec3 &foot, double length, double angle)
      : ramp(ring_Create<TracePoint>()), left(length * std::cos(angle)), slope(std::tan(angle)) {
    trace_AppendPoint(*ramp, foot);
  }

  bool IsDone() const { return left <= kPointTolerance; }

  // Between two parameters of an element.
  void Follow(const TraceElement &element, double from, double to) {
    const FittedCurveXY curve = trace_FitElementXY(element);
    int chords = 1;
    if (!curve.straight) {
      const double sagitta = bs_GetTolerance(Tolerance::General) / 10;
      chords += static_cast<int>(curve.Sweep() * std::abs(to - from) * std::sqrt(curve.arc.radius / (8 * sagitta)));
    }
    for (int i = 1; i <= chords && !IsDone(); ++i) StepTo(curve.PointAt(from + (to - from) * i / chords));
  }

  // From its top down.
  Owned<Trace> Take() {
    if (ramp->used.head == bslist_GetLast(ramp->used)) return nullptr;
    ring_Reverse(*ramp);
    return std::move(ramp);
  }

 private:
  void StepTo(const Vec3 &point) {
    const Vec3 from = trace_LastPosition(*ramp), way = InXY(point - from);
    if (Length(way) <= kLeastStepShare * bs_GetTolerance(Tolerance::General)) return;
    const double run = std::min(Length(way), left);
    trace_AppendPoint(*ramp, from + way * (run / Length(way)) + kAxisZ * (run * slope));
    left -= run;
  }

  Owned<Trace> ramp;
  double left;  // seen from above
  double slope;
};

// How far the pass runs straight on from its start, seen from above.
double StraightLength(const Trace &pass) {
  double length = 0;
  Vec3 direction;
  for (const TraceElement &element : trace_Elements(pass)) {
    const Vec3 way = InXY(element.End() - element.Start());
    if (element.IsCurved()) break;
    if (Length(way) <= kPointTolerance) continue;
    if (length == 0) direction = UnitOrZero(way);
    if (Dot(UnitOrZero(way), direction) < 1 - kZeroTolerance) break;
    length += Length(way);
  }
  return length;
}

// Null for a pass that starts in the air, or off the border.
Owned<TraceListNode> BoundaryLead(const BoundaryRamp &ramp, const Trace &pass, const NestNode &region) {
  const Vec3 &start = trace_FirstPosition(pass);
  const BoundaryFoot foot = tracenest_FindClosestBoundaryPoint(start, region, region.children);
  if (foot.distance > kPointTolerance || pattern_IsOnOpenSide(foot.point, foot.element)) return nullptr;
  if (Owned<Trace> zigzag = ramp.zigzag ? tahcutpat_ZigzagRampOnPass(ramp, pass) : nullptr) {
    return pass_Make(kPassZigzagRamp, std::move(zigzag));
  }
  if (!(ramp.angle > kFlattestLead)) return nullptr;
  const double length = ramp.height / std::sin(ramp.angle);
  return pass_Make(kPassPathRamp,
                   tahcutpat_RampAlongTrace(ramp.ceiling, start, *foot.node->boundary, length, ramp.angle));
}

}  // namespace

Owned<Trace> tahcutpat_CutAtCeiling(double ceiling, Owned<Trace> ramp) {
  if (!ramp || trace_LastPosition(*ramp).z >= ceiling - kPointTolerance) return nullptr;
  while (ramp->used.head->next->data.position.z >= ceiling - kPointTolerance) bslist_PopHead(ramp->used);
  Vec3 &top = ramp->front().position;
  const Vec3 &below = ramp->used.head->next->data.position;
  if (top.z > ceiling) top = Lerp(below, top, (ceiling - below.z) / (top.z - below.z));
  return ramp;
}

Owned<Trace> tahcutpat_RampAlongTrace(double ceiling, const Vec3 &start, const Trace &trace, double length,
                                      double angle) {
  if (!(length > 0 && angle > kZeroTolerance && angle < kPi / 2)) return nullptr;
  const TraceFoot foot = trace_FindClosestElement(start, trace);
  if (foot.element.kind == ElementKind::None) return nullptr;
  const double z = foot.element.Start().z;
  length = std::min(length, (ceiling - z) / std::sin(angle));
  if (!(trace_GetLengthXY(trace) * kMostRounds > length * std::cos(angle))) return nullptr;
  std::vector<TraceElement> elements;
  for (const TraceElement &element : trace_Elements(trace)) elements.push_back(element);
  const int count = static_cast<int>(elements.size());
  const bool closed = trace_IsClosedXY(trace);

  Climb climb({foot.point.x, foot.point.y, z}, length, angle);
  climb.Follow(foot.element, foot.parameter, 0);
  int corner = foot.element.index;
  bool forward = !closed;
  for (double visits = 0; !climb.IsDone() && visits < 2 * kMostRounds * count; ++visits) {
    if (closed && corner == 0) corner = count;
    if (!closed && corner == (forward ? count : 0)) forward = !forward;
    climb.Follow(elements[forward ? corner++ : --corner], !forward, forward);
  }
  return climb.Take();
}

Owned<Trace> tahcutpat_ZigzagRampOnPass(const BoundaryRamp &ramp, const Trace &pass) {
  constexpr double kShortfall = 0.01;  // a pass that is this much too short still has a ramp, with shorter legs
  const double straight = StraightLength(pass), leg = std::min(ramp.legLength, straight);
  const double rise = leg * std::sin(ramp.angle);
  if (!(ramp.angle > kZeroTolerance && ramp.angle < kPi / 2) || straight < ramp.legLength - kShortfall) return nullptr;
  if (!(leg > kPointTolerance && rise > kPointTolerance && rise <= ramp.height)) return nullptr;
  if (ramp.height / rise > 2 * kMostRounds) return nullptr;
  const CurvePoint start = trace_GetEndPointAndTangent(TraceEnd::Start, pass);
  Owned<Trace> zigzag = ring_Create<TracePoint>();
  for (int legs = 0; (legs - 1) * rise < ramp.height - kTouchTolerance; ++legs) {
    ring_Prepend(*zigzag, {.position = start.point + start.tangent * (legs % 2 * leg) + kAxisZ * (legs * rise)});
  }
  return tahcutpat_CutAtCeiling(ramp.ceiling, std::move(zigzag));
}

void tahcutpat_AddBoundaryLeads(const BoundaryRamp &ramp, NestNode &region) {
  const TraceListHolder *before = nullptr;
  for (TraceListHolder &list : region.passLists) {
    const Trace &pass = *list.traces.head->trace;
    const bool isThere = before && Distance(pattern_EndOf(*before), trace_FirstPosition(pass)) <= kPointTolerance;
    if (!isThere) bslist_Prepend(BoundaryLead(ramp, pass, region), list.traces);
    before = &list;
  }
}

void tahcutpat_AddBoundaryLeadsToTree(const BoundaryRamp &ramp, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int) { tahcutpat_AddBoundaryLeads(ramp, node); });
}
