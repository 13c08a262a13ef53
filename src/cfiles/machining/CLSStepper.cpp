/*
 * Turns the records of a toolpath into poses, a batch at a time. CLSStepper_Step hands out the
 * poses in `pending`; once they are used up, PlanNextRecord takes the cursor to the next record
 * that matters and plans its moves. The cursor advances through TakeUpTo, which notes the speeds
 * of the records it passes, so the feed state fits the record at the cursor. Searches that only
 * look ahead leave both alone. The first batch is special: it sets the starting pose, and
 * `current` must hold that before anything is planned from it.
 */
#include "cfiles/machining/CLSStepper.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

bool IsMove(const ClsRecord &record) { return record.kind == ClsKind::Goto || record.kind == ClsKind::GotoAxis; }
// Both tests are needed: PlanStart and PlanCycle dereference the opened cycle without asking
// again.
bool IsCycle(const ClsRecord &record) { return cls_OpensCycle(record) && cls_CycleOpenedBy(record); }
bool IsMotion(const ClsRecord &record) { return IsMove(record) || IsCycle(record) || record.kind == ClsKind::Circle; }

ClsRecord *Ahead(const CLSStepper &stepper) {
  return stepper.sourceCursor ? bslist_Next(stepper.sourceCursor, stepper.source->records)
                              : stepper.source->records.head;
}

// RAPID lasts over several moves, until a feed rate or a marker that sets a class. A feed rate
// leaves the class as it is, so moves after a transfer marker still count as transfers.
void NoteSpeed(const ClsRecord &record, CLSStepper &stepper) {
  const FeedClass set = record.kind == ClsKind::MotionType ? cls_FeedClassSetBy(record) : FeedClass::None;
  if (set != FeedClass::None) stepper.feedClass = set;
  if (set != FeedClass::None || record.kind == ClsKind::Feedrate) stepper.underRapid = false;
  if (record.kind == ClsKind::Rapid) stepper.underRapid = true;
}

// Moves the cursor to the next record that is wanted, or to the last, and notes the speeds on the way.
template <class Predicate>
ClsRecord *TakeUpTo(Predicate &&wanted, CLSStepper &stepper) {
  while (ClsRecord *record = Ahead(stepper)) {
    // The cursor moves before the test, so the record returned is already taken, and its own speed
    // noted.
    stepper.sourceCursor = record;
    NoteSpeed(*record, stepper);
    if (wanted(*record)) return record;
  }
  return nullptr;
}

ClsRecord *sim_FirstMove(const ClsToolpath &toolpath) {
  return cls_FindForward(toolpath, toolpath.records.head, IsMove);
}

// The first only looks ahead, the second takes the cursor along.
ClsRecord *sim_NextMove(const CLSStepper &stepper) { return cls_FindForward(*stepper.source, Ahead(stepper), IsMove); }
ClsRecord *sim_NextMotionRecord(CLSStepper &stepper) { return TakeUpTo(IsMotion, stepper); }

// Only a colour directly before the record counts. A cycle as a whole is no transfer; PlanHole
// marks the single moves that are.
bool IsTransfer(const ClsRecord &record, const CLSStepper &stepper) {
  const ClsRecord *before = bslist_Prev(&record, stepper.source->records);
  const bool painted = before && before->IsColor() && before->paint().value == PaintCode::Transfer;
  return !IsCycle(record) && (painted || stepper.underRapid || stepper.feedClass == FeedClass::Transfer);
}

// While planning, this is where the tool will stand after the moves planned so far. New poses
// inherit its axis.
const ToolPose &LastPose(const CLSStepper &stepper) {
  return stepper.pending.empty() ? stepper.current : stepper.pending.back();
}

void Plan(const Vec3 &position, ClsRecord &record, CLSStepper &stepper) {
  array_Append({position, LastPose(stepper).axis, &record, stepper.isTransfer}, stepper.pending);
}

void PlanMove(ClsRecord &move, CLSStepper &stepper) {
  Plan(move.position(), move, stepper);
  if (move.kind == ClsKind::GotoAxis) stepper.pending.back().axis = move.gotoAxis().axis;
}

Status PlanArc(const ClsCircle &circle, CLSStepper &stepper) {
  // The end is only looked up, not taken, so the next batch plans it again as a move of its own.
  // Without an end the circle makes no moves.
  ClsRecord *end = sim_NextMove(stepper);
  if (!end) return Status::Ok;
  const double tolerance = 2 * bs_GetTolerance(Tolerance::General);
  QX_TRY(cls_StrokeCircleArc(tolerance, circle, stepper.current.position, end->position(), stepper.arcPoints));
  for (const Vec3 &point : stepper.arcPoints) Plan(point, *end, stepper);
  return Status::Ok;
}

void PlanHole(const ClsCycle &cycle, ClsRecord &hole, CLSStepper &stepper) {
  const Vec3 &top = hole.position();
  if (hole.kind == ClsKind::GotoAxis) {  // given by where it is approached from
    const Vec3 &axis = hole.gotoAxis().axis;
    for (const Vec3 &point : {top - axis * (cycle.clearance + cycle.depth), top}) {
      array_Append({point, axis, &hole}, stepper.pending);
    }
    return;
  }
  const auto [over, above, bottom] = cls_HoleMoves(cycle, top, LastPose(stepper).position.z);
  // The marks below count from the back, because `pending` may already hold other holes. Of these
  // four, the first two become transfers; the plunge and the way back up don't.
  for (const Vec3 &point : {over, above, bottom, above}) Plan(point, hole, stepper);
  // Across and down to the approach distance at rapid.
  for (int move = 4; move > 2; --move) stepper.pending[stepper.pending.size() - move].byTransfer = true;
}

// Plans the holes of a cycle, and those of any cycle that follows it without a CYCLE/OFF between them.
void PlanCycle(ClsRecord &opener, CLSStepper &stepper) {
  const auto matters = [](const ClsRecord &record) {
    return IsMove(record) || IsCycle(record) || cls_ClosesCycle(record);
  };
  ClsCycle cycle;
  // The opener comes round first and fills `cycle` before a hole needs it. A later opener replaces
  // it for the holes that follow. The closing record is taken too, and the whole run lands in one
  // batch.
  for (ClsRecord *record = &opener; record && !cls_ClosesCycle(*record); record = TakeUpTo(matters, stepper)) {
    if (IsMove(*record)) {
      PlanHole(cycle, *record, stepper);
    } else {
      cycle = *cls_CycleOpenedBy(*record);
    }
  }
}

// A program that begins with a cycle starts above its first hole, which is still to be drilled.
void PlanStart(ClsRecord &first, CLSStepper &stepper) {
  // Not null, since the caller has found a move ahead. Circles before it are passed over, as the
  // tool has no position yet to start an arc from.
  ClsRecord *taken = TakeUpTo([](const ClsRecord &record) { return IsMove(record) || IsCycle(record); }, stepper);
  stepper.isTransfer = IsTransfer(*taken, stepper);
  PlanMove(first, stepper);
  if (IsCycle(*taken) && first.kind == ClsKind::Goto) {
    // With the hole at z = 0 and a clearance of 3, the tool starts at z = 3.
    stepper.pending.back().position.z += cls_CycleOpenedBy(*taken)->clearance;
  }
  // Step copies `current` to `previous`, so setting it here gives the first move no length.
  stepper.current = stepper.pending.back();
  if (IsCycle(*taken)) PlanCycle(*taken, stepper);
}

// False when no record is left to make moves from.
bool PlanNextRecord(CLSStepper &stepper) {
  array_Clear(stepper.pending);
  stepper.nextPending = 0;
  if (stepper.stepCount == 0) {
    ClsRecord *first = sim_FirstMove(*stepper.source);
    if (first) PlanStart(*first, stepper);
    return first != nullptr;
  }
  ClsRecord *record = sim_NextMotionRecord(stepper);
  if (!record) return false;
  stepper.isTransfer = IsTransfer(*record, stepper);
  if (IsMove(*record)) PlanMove(*record, stepper);
  if (IsCycle(*record)) PlanCycle(*record, stepper);
  if (record->kind == ClsKind::Circle) stepper.status = PlanArc(record->circle(), stepper);
  // True even if nothing was planned, as for a circle without an end. Step then goes round again,
  // and stops there if an arc has failed.
  return true;
}

bool HasPending(const CLSStepper &stepper) { return stepper.nextPending < stepper.pending.size(); }

}  // namespace

CLSStepper CLSStepper_Create(const ClsToolpath &toolpath) { return {.source = &toolpath}; }

bool CLSStepper_HasMoves(const ClsToolpath &toolpath) { return sim_FirstMove(toolpath) != nullptr; }

bool CLSStepper_Step(CLSStepper &stepper) {
  while (!HasPending(stepper)) {
    if (!stepper.source || stepper.status != Status::Ok || !PlanNextRecord(stepper)) return false;
  }
  stepper.previous = std::exchange(stepper.current, stepper.pending[stepper.nextPending++]);
  // Until here the flag belonged to the record being planned; now it tells about the move just
  // made.
  stepper.isTransfer = stepper.current.byTransfer;
  ++stepper.stepCount;
  return true;
}

bool CLSStepper_NextPoint(CLSStepper &stepper, Vec3 &point) {
  if (!CLSStepper_Step(stepper)) return false;
  point = stepper.current.position;
  return true;
}

bool CLSStepper_PassZLevel(CLSStepper &stepper) {
  // Planned moves still come before any marker ahead of the cursor, so the answer has to wait for
  // them.
  if (!stepper.source || HasPending(stepper)) return false;
  const auto isLevel = [](const ClsRecord &record) { return record.IsMarker(MotionCode::ZLevel); };
  const ClsRecord *next = cls_FindForward(*stepper.source, Ahead(stepper),
                                          [&](const ClsRecord &record) { return isLevel(record) || IsMotion(record); });
  // Taking the marker keeps it from being reported twice. If a motion comes first, the cursor
  // stays put.
  return next && isLevel(*next) && TakeUpTo(isLevel, stepper);
}
