#include "cfiles/passes/leads/SideLeads.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/leads/pathentryexit.h"
#include "cfiles/trace/TraceMake.h"

namespace {

constexpr double kSizes[] = {1, 0.7, 0.5, 0.35, 0.25, 0.15, 0.1, 0.05};  // to try, as shares of what was asked for

// How much farther from the walls than `touchDistance` a lead should end, as a share of that distance: the tool goes up
// and down there, beside walls that may be finished.
constexpr double kClearShare = 0.1;

// The angle at which the line that switches the compensation leaves the pass, or the lead before it, where it would
// otherwise run along the wall.
constexpr double kAslant = kPi / 4;

bool HasNone(const SideLead &lead, const SideLead &line) { return !lead.IsWanted() && !line.IsWanted(); }

SideLead Scaled(SideLead lead, double size) {
  lead.length *= size;
  lead.radius *= size;
  return lead;
}

Owned<Trace> ShapeFrom(const EndFrame &frame, const SideLead &lead) {
  const Vec3 &start = frame.point, aside = frame.Aside();
  if (bs_IsZeroVector(frame.away) || !lead.IsWanted()) return nullptr;
  if (lead.kind == LeadKind::Line) {
    const Vec3 direction = frame.away * std::cos(lead.angle) + aside * std::sin(lead.angle);
    return trace_MakePolyline(std::array{start, start + direction * lead.length});
  }
  const Vec3 centre = start + aside * lead.radius;
  return trace_MakeArc3Points(start, centre + UnitOrZero(frame.away - aside) * lead.radius,
                              centre + frame.away * lead.radius);
}

}  // namespace

void EndFrame::MoveTo(TraceEnd end, const Trace &trace) {
  const CurvePoint at = trace_GetEndPointAndTangent(end, trace);
  const Vec3 ahead = UnitOrZero(InXY(at.tangent), kPointTolerance);
  point = at.point;
  away = end == TraceEnd::End ? ahead : -ahead;
}

bool SideLeads::Fit(const EndFrame &frame, const SideLead &lead, const SideLead &line, SideWay &way) const {
  if (bs_IsZeroVector(frame.away) || HasNone(lead, line)) return true;
  const auto fits = [&](const SideLead &someLead, const SideLead &someLine) {
    return FitBoth(frame, someLead, someLine, way);
  };
  if (fits(lead, line)) return true;
  if (!frame.compensated) return fits(lead, {}) || fits({}, line);
  const SideLead aslant{line.kind, line.length, kAslant};
  const bool hasOne = fits(lead, aslant) || fits({}, line) || fits({}, aslant) || fits(lead, {});
  return hasOne && (way.line || !line.IsWanted());
}

bool SideLeads::HasRoomForAll(const EndFrame &frame, const SideLead &lead, const SideLead &line) const {
  SideWay way;
  return HasNone(lead, line) || FitBoth(frame, lead, line, way);
}

// Fits both the lead and the line, as far as they are wanted: the largest that end clear of the walls, or else the
// largest that fit. False if they don't fit, or neither is wanted.
bool SideLeads::FitBoth(const EndFrame &frame, const SideLead &lead, const SideLead &line, SideWay &way) const {
  SideWay largest;
  for (const double size : kSizes) {
    EndFrame end = frame;
    SideWay tried{LeadOn(Scaled(lead, size), frame.point, end)};
    if (lead.IsWanted() && !tried.lead) continue;
    tried.line = LeadOn(Scaled(line, size), frame.point, end);
    if (line.IsWanted() && !(tried.line && (!frame.compensated || CanSwitchOn(*tried.line, lead)))) continue;
    const bool isClear = rules.walls.NearestTo(end.point).distance >= (1 + kClearShare) * rules.touchDistance;
    if (isClear || !(largest.lead || largest.line)) largest = std::move(tried);
    if (isClear) break;
  }
  if (!largest.lead && !largest.line) return false;
  way = std::move(largest);
  return true;
}

// Whether the compensation can be switched along a line, which must lead off the walls. After an arc, which has already
// led off its wall, the line must not come near another.
bool SideLeads::CanSwitchOn(const Trace &line, const SideLead &lead) const {
  return LeavesWalls(line) && !(lead.kind == LeadKind::Arc && IsAtWall(line));
}

// Builds a lead, and moves the frame to its far end. Null if the lead isn't wanted or doesn't fit.
Owned<Trace> SideLeads::LeadOn(const SideLead &lead, const Vec3 &onPass, EndFrame &frame) const {
  Owned<Trace> shape = ShapeFrom(frame, lead);
  if (!shape || Touches(*shape) || (!frame.compensated && ComesToWall(*shape, frame.point))) return nullptr;
  if (rules.entersPart && rules.entersPart(*shape, onPass)) return nullptr;
  if (rules.cutsTooDeep && rules.cutsTooDeep(*shape)) return nullptr;
  frame.MoveTo(TraceEnd::End, *shape);
  return shape;
}

bool SideLeads::Touches(const Trace &trace) const {
  return TraceProfile_TouchesTrace(rules.touchDistance, rules.tolerance, trace, rules.walls) ||
         (rules.isBlocked && rules.isBlocked(trace));
}

bool SideLeads::LeavesWalls(const Trace &line) const {
  const Vec3 &start = trace_FirstPosition(line), &end = trace_LastPosition(line);
  return std::ranges::none_of(std::array{0.125, 0.25, 0.5}, [&](double share) {
    const Owned<Trace> rest = trace_MakePolyline(std::array{Lerp(start, end, share), end});
    const double offset = 2 * share * rules.largestOffset;
    return rules.walls.IsNearer(*rest, rules.touchDistance + offset) || borders.IsNearer(*rest, offset);
  });
}

bool SideLeads::IsAtWall(const Trace &trace) const {
  return rules.walls.IsNearer(trace, rules.touchDistance + rules.largestOffset);
}

bool SideLeads::ComesToWall(const Trace &way, const Vec3 &start) const {
  return rules.compensation && IsAtWall(way) &&
         rules.walls.NearestTo(start).distance > rules.touchDistance + rules.largestOffset;
}
