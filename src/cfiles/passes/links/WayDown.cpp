#include "cfiles/passes/links/WayDown.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/CutGround.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

constexpr int kMovesPerPoll = 1024;

bool SetsSpeed(const ClsRecord &record) {
  return record.kind == ClsKind::Rapid || record.kind == ClsKind::Feedrate ||
         cls_FeedClassSetBy(record) != FeedClass::None;
}

// Whether a marker sets a speed that suits a plunge. Any other approach or engage may be faster.
bool IsSlow(const ClsRecord &marker) {
  return marker.IsMarker(kPassVerticalEntry) || marker.IsMarker(kPassVerticalApproach) ||
         cls_FeedClassSetBy(marker) == FeedClass::ZTranslation;
}

// The marker for the slow part of a way down. An approach stays one, for it may be meant to be slower than an engage.
MotionCode SlowCodeFor(const ClsRecord &marker) {
  return cls_FeedClassSetBy(marker) == FeedClass::Approach ? kPassVerticalApproach : kPassVerticalEntry;
}

// False for the end of an arc: nothing can be put between an arc and its end.
bool IsStraight(const ClsRecord &move, const ClsToolpath &toolpath) {
  const ClsRecord *before = bslist_Prev(&move, toolpath.records);
  return move.kind == ClsKind::Goto && !(before && before->kind == ClsKind::Circle);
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
  if (height < from.z - kPointTolerance) {
    QX_TRY(cls_InsertGotoAfter(Lerp(from, to, (from.z - height) / (from.z - to.z)), toolpath, cursor));
  }
  QX_TRY(cls_InsertMotionTypeAfter(SlowCodeFor(*marker), toolpath, cursor));
  cursor = &move;
  return SpeedGoesOn(move, toolpath) ? cls_InsertMotionTypeAfter(marker->motion(), toolpath, cursor) : Status::Ok;
}

// Adds up how far the tool goes down through metal, until it goes down no more. A fall that takes more than is usual is
// slow all the way.
class FallWatch {
 public:
  FallWatch(const StandingMaterial &standing, ClsToolpath &watched, FallIntoSolid &found)
      : material(standing), usualDepth(found.depth), toolpath(watched), deepest(found) {}

  Status Take(const Vec3 &from, const Vec3 &to, const CLSStepper &stepper) {
    const double down = from.z - to.z;
    if (stepper.isTransfer || down <= 0) QX_TRY(End());
    if (stepper.isTransfer || down <= std::max(DistanceXY(from, to), kPointTolerance)) {
      material.cut(from, to);
      return Status::Ok;
    }
    const SteepCut cut = material.cutSteep(from, to);
    if (cut.taken <= 0) return Status::Ok;
    taken += cut.taken;
    solid += cut.solid;
    if (cut.solid > 0) bottom = to;
    moves.push_back({from, stepper.current.record});
    return Status::Ok;
  }

  Status End() {
    if (taken > usualDepth) {
      for (const auto &[from, move] : moves) {
        if (IsStraight(*move, toolpath)) QX_TRY(SlowFrom(from.z, from, *move, toolpath));
      }
    }
    if (solid > deepest.depth) deepest = {solid, bottom};
    moves.clear();
    taken = solid = 0;
    return Status::Ok;
  }

 private:
  const StandingMaterial &material;
  const double usualDepth;
  ClsToolpath &toolpath;
  FallIntoSolid &deepest;
  std::vector<std::pair<Vec3, ClsRecord *>> moves;  // of this fall, each with its start
  double taken = 0, solid = 0;
  Vec3 bottom;
};

bool IsUpright(const Vec3 &from, const Vec3 &to) { return DistanceXY(from, to) <= kPointTolerance; }
bool IsFall(const Vec3 &from, const Vec3 &to) { return to.z < from.z && IsUpright(from, to); }

Status SlowMove(const StandingMaterial &material, double clearance, const CLSStepper &stepper, ClsToolpath &toolpath) {
  const Vec3 from = stepper.previous.position, to = stepper.current.position;
  const bool isUpright = IsUpright(from, to);
  const bool goesDown = from.z - to.z > kPointTolerance && (isUpright || stepper.feedClass == FeedClass::Plunge);
  if (!goesDown || !IsStraight(*stepper.current.record, toolpath)) return Status::Ok;
  const double top = isUpright ? material.top(to) : from.z;
  if (top <= to.z + kPointTolerance) return Status::Ok;
  return SlowFrom(top + clearance, from, *stepper.current.record, toolpath);
}

// Hands every move that has a length to `follow`, when it has been slowed.
Status SlowEach(const StandingMaterial &material, double clearance, ClsToolpath &toolpath,
                const std::function<Status(const CLSStepper &stepper)> &follow) {
  CLSStepper stepper = CLSStepper_Create(toolpath);
  while (CLSStepper_Step(stepper)) {
    if (stepper.stepCount % kMovesPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
    if (stepper.stepCount == 1) continue;  // it only puts the tool at the start
    QX_TRY(SlowMove(material, clearance, stepper, toolpath));
    QX_TRY(follow(stepper));
  }
  // The ground polls too, and has left the rest uncut.
  return appsup_IsAbortRequested() ? Status::Aborted : stepper.status;
}

std::vector<Vec3> BottomsOfFalls(const ClsToolpath &toolpath) {
  std::vector<Vec3> bottoms;
  for (CLSStepper stepper = CLSStepper_Create(toolpath); CLSStepper_Step(stepper);) {
    const Vec3 &bottom = stepper.current.position;
    if (IsFall(stepper.previous.position, bottom)) bottoms.push_back(bottom);
  }
  return bottoms;
}

}  // namespace

Status passlink_SlowWayDown(const StandingMaterial &material, double clearance, ClsToolpath &toolpath) {
  return SlowEach(material, clearance, toolpath, [&](const CLSStepper &stepper) {
    if (material.cut) material.cut(stepper.previous.position, stepper.current.position);
    return Status::Ok;
  });
}

Status passlink_SlowWayDown(const StandingMaterial &material, double clearance, ClsToolpath &toolpath,
                            FallIntoSolid &fall) {
  FallWatch watch(material, toolpath, fall);
  QX_TRY(SlowEach(material, clearance, toolpath, [&](const CLSStepper &stepper) {
    return watch.Take(stepper.previous.position, stepper.current.position, stepper);
  }));
  return watch.End();
}

Status passlink_SlowWayDown(double top, const std::function<double(const Vec3 &place)> &standing,
                            const MillToolRecord &tool, ClsToolpath &toolpath) {
  double lowest = top;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) lowest = std::min(lowest, record.position().z);
  }
  CutGround ground(top, ToolFoot(tool, top - lowest));
  ground.WatchOnly(BottomsOfFalls(toolpath));
  // The ground may miss a thin rest, so a cell is added: a tool that lands on a cut floor then counts as touching.
  const StandingMaterial material{
      [&](const Vec3 &place) { return std::min(ground.TipAt(place), standing(place)) + ground.CellSize(); },
      [&](const Vec3 &from, const Vec3 &to) {
        ground.Cut(from, to);
        if (IsFall(from, to)) ground.Leave(to);
      }};
  return passlink_SlowWayDown(material, passlink_AirGap(), toolpath);
}

double passlink_AirGap() { return bs_IsMetric() ? 1 : 0.04; }
