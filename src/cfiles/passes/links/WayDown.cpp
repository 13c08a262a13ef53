#include "cfiles/passes/links/WayDown.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/CutGround.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

constexpr int kMovesPerPoll = 1024;

bool SetsSpeed(const ClsRecord &record) {
  return record.kind == ClsKind::Rapid || record.kind == ClsKind::Feedrate ||
         cls_FeedClassSetBy(record) != FeedClass::None;
}

// The writers see to it that none of these is faster than an engage. Any other engage may be faster than a plunge.
bool IsSlow(const ClsRecord &marker) {
  using enum FeedClass;
  const FeedClass feedClass = cls_FeedClassSetBy(marker);
  return marker.IsMarker(MotionCode::VerticalEngage) || feedClass == Approach || feedClass == ZTranslation;
}

// Whether the moves after the record would go on at its speed.
bool SpeedGoesOn(const ClsRecord &record, const ClsToolpath &toolpath) {
  const auto decides = [](const ClsRecord &next) {
    return SetsSpeed(next) || next.IsPosition() || next.kind == ClsKind::Circle;
  };
  const ClsRecord *next = cls_FindForward(toolpath, bslist_Next(&record, toolpath.records), decides);
  return next && !SetsSpeed(*next);
}

Status SlowFrom(double height, const Vec3 &from, ClsRecord &move, ClsToolpath &toolpath) {
  const ClsRecord *marker = cls_FindBackward(toolpath, &move, SetsSpeed);
  // A speed in numbers was given by hand, or by another system.
  if (!marker || marker->kind != ClsKind::MotionType || IsSlow(*marker)) return Status::Ok;
  const Vec3 &to = move.position();
  ClsRecord *cursor = bslist_Prev(&move, toolpath.records);
  if (height < from.z - kPointTolerance) QX_TRY(cls_InsertGotoAfter({to.x, to.y, height}, toolpath, cursor));
  QX_TRY(cls_InsertMotionTypeAfter(MotionCode::VerticalEngage, toolpath, cursor));
  cursor = &move;
  return SpeedGoesOn(move, toolpath) ? cls_InsertMotionTypeAfter(marker->motion(), toolpath, cursor) : Status::Ok;
}

}  // namespace

Status passlink_SlowWayDown(const StandingMaterial &material, double clearance, ClsToolpath &toolpath) {
  CLSStepper stepper = CLSStepper_Create(toolpath);
  while (CLSStepper_Step(stepper)) {
    if (stepper.stepCount % kMovesPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
    const Vec3 from = stepper.previous.position, to = stepper.current.position;
    if (stepper.stepCount == 1) continue;  // it only puts the tool at the start
    const bool isUpright = DistanceXY(from, to) <= kPointTolerance;
    if (from.z - to.z > kPointTolerance && (isUpright || stepper.feedClass == FeedClass::Plunge) &&
        stepper.current.record->kind == ClsKind::Goto) {
      const double top = isUpright ? material.top(to) : from.z;
      if (top > to.z + kPointTolerance) {
        QX_TRY(SlowFrom(top + clearance, from, *stepper.current.record, toolpath));
      }
    }
    if (material.cut) material.cut(from, to);
  }
  // The ground polls too, and has left the rest uncut.
  return appsup_IsAbortRequested() ? Status::Aborted : stepper.status;
}

// The ground may miss a thin rest, so a tool that lands on a cut floor counts as touching.
Status passlink_SlowWayDown(double top, const std::function<double(const Vec3 &place)> &standing,
                            const MillToolRecord &tool, ClsToolpath &toolpath) {
  double lowest = top;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) lowest = std::min(lowest, record.position().z);
  }
  CutGround ground(top, ToolFoot(tool, top - lowest));
  const StandingMaterial material{
      [&](const Vec3 &place) { return std::min(ground.TipAt(place), standing(place)) + ground.CellSize(); },
      [&](const Vec3 &from, const Vec3 &to) { ground.Cut(from, to); }};
  return passlink_SlowWayDown(material, passlink_AirGap(), toolpath);
}

double passlink_AirGap() { return bs_IsMetric() ? 1 : 0.04; }
