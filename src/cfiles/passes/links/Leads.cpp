/*
 * Plans the way between a pass and the transfer height, and writes it as records.
 * passlink_PlanLead takes one half of the entry/exit block, builds a shape leading away from the
 * pass, and tries it against the room, the bottom and the projector. The two writers turn the
 * planned lead into moves: as shapes begin at the pass, the engage writes them backwards and the
 * retract forwards. Both insert at the caller's cursor and move it on, so the records stand in the
 * order of the calls.
 */
#include "cfiles/passes/links/Leads.h"

#include <algorithm>
#include <ranges>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/LeadRoom.h"
#include "cfiles/toolpath/clsbuild.h"

namespace {

// One half of an entry/exit block.
struct LeadValues {
  LeadKind kind;
  double rampAngle, rampLength, arcRadius, sideLength, sideRadius, uprightHeight;
};

// The upright height is 0 unless the mode is Vertical, and passlink_BuildApproach then gives no
// upright.
LeadValues ValuesOf(const MopEntryExitParams &block, LeadRole role) {
  if (role == LeadRole::Engage) {
    return {block.engageKind,
            block.engageRampAngle,
            block.engageRampLength,
            block.engageArcRadius,
            block.engageSideLineLength,
            block.engageSideArcRadius,
            block.approachMode == Approach::Vertical ? block.approachOffset : 0};
  }
  return {block.retractKind,
          block.retractRampAngle,
          block.retractRampLength,
          block.retractArcRadius,
          block.retractSideLineLength,
          block.retractSideArcRadius,
          block.departureMode == Approach::Vertical ? block.departureOffset : 0};
}

bool ComesFromTheSide(LeadKind kind) { return kind == LeadKind::Line || kind == LeadKind::Arc; }
bool HasUpright(LeadKind kind) {
  return kind == LeadKind::None || kind == LeadKind::Ramp || kind == LeadKind::VerticalArc;
}

LeadShape ShapeOf(const LeadValues &values, const PassEnd &end, LeadSide side, double tolerance) {
  switch (values.kind) {
    case LeadKind::Ramp: return passlink_BuildRamp(end, values.rampAngle, values.rampLength);
    case LeadKind::VerticalArc: return passlink_BuildVerticalArc(end, values.arcRadius, tolerance);
    case LeadKind::Line: return passlink_BuildSideLine(end, side, values.sideLength);
    case LeadKind::Arc: return passlink_BuildSideArc(end, side, values.sideRadius, tolerance);
    default: return {};
  }
}

// A straight lead at right angles to the pass, which ends as far off the pass as `shape` does.
LeadShape StraightOff(const LeadShape &shape, const PassEnd &end) {
  // Takes the part along the pass out of the far end. With the pass at (0, 0, 0), direction (1, 0,
  // 0) and a far end at (7, 7, 0), the product is 7 and the lead ends at (0, 7, 0).
  const Vec3 &far = shape.back();
  return {end.point, far - end.direction * Dot(far - end.point, end.direction)};
}

// Whether a lead from the side stays in the room. If need be, `shape` becomes a straight lead at right angles to the
// pass.
bool StaysInRoom(const LinkRules &rules, const PassEnd &end, LeadShape &shape) {
  if (!rules.room || rules.room->Holds(shape)) return true;
  // The shape stays replaced even if the second try fails too, so the caller has to clear it then.
  shape = StraightOff(shape, end);
  return rules.room->Holds(shape);
}

Vec3 At(double height, const Vec3 &place) { return {place.x, place.y, height}; }

Status WriteMoves(MotionCode code, const std::ranges::range auto &points, ClsToolpath &toolpath, ClsRecord *&cursor) {
  // Without points there is no marker either, so that no motion type is left standing without
  // moves.
  if (points.empty()) return Status::Ok;
  QX_TRY(cls_InsertMotionTypeAfter(code, toolpath, cursor));
  for (const Vec3 &point : points) QX_TRY(cls_InsertGotoAfter(point, toolpath, cursor));
  return Status::Ok;
}

}  // namespace

Status passlink_PlanLead(const LinkRules &rules, const PassEnd &end, LeadSide side, Lead &lead) {
  // `lead` is set only at the end, so a failing step leaves the caller's lead as it was.
  LeadValues values = ValuesOf(rules.block, end.role);
  const bool isFromSide = ComesFromTheSide(values.kind);
  if (rules.projector && isFromSide) QX_TRY(passlink_ChooseLeadSide(end, *rules.projector, side));
  Lead planned{end.point, ShapeOf(values, end, side, rules.chordTolerance), {}, values.kind == LeadKind::Ramp};
  if (isFromSide && !StaysInRoom(rules, end, planned.shape)) {
    // HasUpright below then holds, so a side lead without room still gets the upright, which one
    // that fits doesn't.
    values.kind = LeadKind::None;
    planned.shape.clear();
  }
  // Points are raised to the table, but never above a pass that itself lies lower. With the table
  // at 0, a pass at 5 gives 0 and a pass at -2 gives -2.
  const double lowest = std::min(rules.table, end.point.z);
  for (Vec3 &point : planned.shape) point.z = std::max(point.z, lowest);
  const auto dips = [&](const Vec3 &point) { return point.z < rules.bottom - kPointTolerance; };
  bool collides = std::ranges::any_of(planned.shape, dips);
  // The projector is asked only if the plain height test has found nothing.
  if (rules.projector && !collides) QX_TRY(passlink_LeadCollides(planned.shape, *rules.projector, collides));
  // Must follow the raising of the points, because the upright starts from the shape's far end as
  // it then is.
  if (HasUpright(values.kind)) planned.upright = passlink_BuildApproach(planned.FarEnd(), values.uprightHeight);
  lead = collides ? Lead{.point = end.point, .givesWay = true} : std::move(planned);
  return Status::Ok;
}

Status passlink_WriteEngage(const Lead &lead, double transferHeight, ClsToolpath &toolpath, ClsRecord *&cursor) {
  const Vec3 &top = lead.FarEnd();
  QX_TRY(cls_InsertLinkGotoAfter(FeedClass::Transfer, At(transferHeight, top), toolpath, cursor));
  // If the far end already lies at the transfer height, a second GOTO would have no length.
  if (transferHeight - top.z > kPointTolerance) {
    QX_TRY(cls_InsertLinkGotoAfter(FeedClass::Plunge, top, toolpath, cursor));
  }
  QX_TRY(WriteMoves(MotionCode::Approach, std::views::reverse(lead.upright), toolpath, cursor));
  if (lead.shape.empty()) return Status::Ok;
  QX_TRY(cls_InsertMotionTypeAfter(MotionCode::Engage, toolpath, cursor));
  const MotionCode code = lead.isRamp ? MotionCode::RampEngage : MotionCode::RadialEngage;
  return WriteMoves(code, std::views::reverse(lead.shape), toolpath, cursor);
}

Status passlink_WriteRetract(const Lead &lead, double transferHeight, ClsToolpath &toolpath, ClsRecord *&cursor) {
  QX_TRY(WriteMoves(MotionCode::HRadialRetract, lead.shape, toolpath, cursor));
  QX_TRY(WriteMoves(MotionCode::Depart, lead.upright, toolpath, cursor));
  const FeedClass wayUp = lead.givesWay ? FeedClass::Retract : FeedClass::Transfer;
  return cls_InsertLinkGotoAfter(wayUp, At(transferHeight, lead.FarEnd()), toolpath, cursor);
}
