/*
 * Fills a toolpath by appending records at its end or by linking them in behind a cursor, and
 * takes runs of records out again. Appending goes through cls_AddRecord and inserting through
 * InsertAfter; the caller of either then fills the payload that belongs to the kind. To replace a
 * run, delete it first and insert with the cursor that cls_DeleteRecords returns, which is null
 * when the run began the toolpath. Deleted records go back to the toolpath, so the next one made
 * may use their memory again.
 */
#include "cfiles/toolpath/clsbuild.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

// The cursor is dereferenced, so the public functions test it for null first. It ends on the new
// record, which keeps a series of calls with one cursor in order.
ClsRecord &InsertAfter(ClsKind kind, ClsToolpath &toolpath, ClsRecord *&cursor) {
  cursor = bslist_InsertAfter(cls_NewRecord(kind, toolpath), *cursor);
  return *cursor;
}

// Without a position at or before the cursor this is false, so the first move of a toolpath is not
// dropped. The search passes over markers and other records that hold no position.
bool StandsAt(const Vec3 &point, const ClsToolpath &toolpath, ClsRecord *cursor) {
  const ClsRecord *last = cls_PositionRecordAtOrBefore(toolpath, cursor);
  return last && Distance(last->position(), point) <= kZeroTolerance;
}

}  // namespace

void cls_AddMotionType(MotionCode code, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::MotionType, toolpath).motion() = code;
}

void cls_AddLinkMotionType(FeedClass linkKind, ClsToolpath &toolpath) {
  cls_AddMotionType(cls_MotionCodeOfFeedClass(linkKind), toolpath);
}

void cls_AddGoto(Vec3 point, ClsToolpath &toolpath) { cls_AddRecord(ClsKind::Goto, toolpath).position() = point; }

void cls_AddGotoAxis(Vec3 point, Vec3 axis, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::GotoAxis, toolpath).gotoAxis() = {point, axis};
}

void cls_AddLinkGoto(FeedClass linkKind, Vec3 point, ClsToolpath &toolpath) {
  cls_AddLinkMotionType(linkKind, toolpath);
  cls_AddGoto(point, toolpath);
}

void cls_AddLinkGotoAxis(FeedClass linkKind, Vec3 point, Vec3 axis, ClsToolpath &toolpath) {
  cls_AddLinkMotionType(linkKind, toolpath);
  cls_AddGotoAxis(point, axis, toolpath);
}

void cls_AddRapid(ClsToolpath &toolpath) { cls_AddRecord(ClsKind::Rapid, toolpath); }

void cls_AddFeedrate(double value, std::string_view unit, ClsToolpath &toolpath) {
  // A unit longer than kClsMaxUnit loses its tail; a shorter one stays whole.
  cls_AddRecord(ClsKind::Feedrate, toolpath).feedrate() = {value, std::string(unit.substr(0, kClsMaxUnit))};
}

void cls_AddCircle(const ClsCircle &circle, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::Circle, toolpath).circle() = circle;
}

Status cls_AddCircle3Pt(const Vec3 &start, const Vec3 &through, const Vec3 &end, ClsToolpath &toolpath) {
  ClsCircle circle;
  QX_TRY(cls_CircleThrough3Points(start, through, end, circle));
  cls_AddCircle(circle, toolpath);
  return Status::Ok;
}

Status cls_AddFullCircle3Pt(const Vec3 &start, const Vec3 &through, const Vec3 &end, ClsToolpath &toolpath) {
  ClsCircle circle;
  QX_TRY(cls_CircleThrough3Points(start, through, end, circle));
  // With start (1,0,0), centre (0,0,0) and radius 1 this is (-1,0,0): each half turns by pi about
  // the same axis, the second one back to the caller's GOTO. It is worked out before the first
  // append because `start` may refer into a deleted record, whose node that append can take.
  const Vec3 opposite = circle.centre + UnitOrZero(circle.centre - start, kZeroTolerance) * circle.radius;
  cls_AddCircle(circle, toolpath);
  cls_AddGoto(opposite, toolpath);
  cls_AddCircle(circle, toolpath);
  return Status::Ok;
}

void cls_AddCycle(const ClsCycle &cycle, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::Cycle, toolpath).cycle() = cycle;
}

void cls_AddRotateTable(ClsTableAxis axis, const Vec3 &centre, const ClsRotaryAngle &angle, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::Rotabl, toolpath).rotabl() = {
      .axis = axis, .centre = centre, .absolute = true, .clockwise = angle.clockwise, .degrees = angle.degrees};
}

void cls_AddHelix(double first, double second, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::Helix, toolpath).helix() = {first, second};
}

void cls_AddSpiral(double first, double second, ClsToolpath &toolpath) {
  // A spiral uses the helix payload, and Hparms and Sparms use that of a circle, so the kind alone
  // tells how to read the numbers.
  cls_AddRecord(ClsKind::Spiral, toolpath).helix() = {first, second};
}

void cls_AddHparms(const Vec3 &centre, const Vec3 &axis, double radius, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::Hparms, toolpath).circle() = {centre, axis, radius};
}

void cls_AddSparms(const Vec3 &centre, const Vec3 &axis, double radius, ClsToolpath &toolpath) {
  cls_AddRecord(ClsKind::Sparms, toolpath).circle() = {centre, axis, radius};
}

Status cls_InsertMotionTypeAfter(MotionCode code, ClsToolpath &toolpath, ClsRecord *&cursor) {
  if (!cursor) return Status::NullReference;
  InsertAfter(ClsKind::MotionType, toolpath, cursor).motion() = code;
  return Status::Ok;
}

Status cls_InsertLinkMotionTypeAfter(FeedClass linkKind, ClsToolpath &toolpath, ClsRecord *&cursor) {
  return cls_InsertMotionTypeAfter(cls_MotionCodeOfFeedClass(linkKind), toolpath, cursor);
}

Status cls_InsertKeywordAfter(std::string_view keyword, std::string_view text, ClsToolpath &toolpath,
                              ClsRecord *&cursor) {
  if (!cursor) return Status::NullReference;
  cls_SetKeywordText(InsertAfter(ClsKind::Keyword, toolpath, cursor).keyword(), keyword, text);
  return Status::Ok;
}

Status cls_InsertGotoAfter(Vec3 point, ClsToolpath &toolpath, ClsRecord *&cursor) {
  if (!cursor) return Status::NullReference;
  if (!StandsAt(point, toolpath, cursor)) InsertAfter(ClsKind::Goto, toolpath, cursor).position() = point;
  return Status::Ok;
}

Status cls_InsertGotoAxisAfter(Vec3 point, Vec3 axis, ClsToolpath &toolpath, ClsRecord *&cursor) {
  if (!cursor) return Status::NullReference;
  if (!StandsAt(point, toolpath, cursor)) InsertAfter(ClsKind::GotoAxis, toolpath, cursor).gotoAxis() = {point, axis};
  return Status::Ok;
}

Status cls_InsertLinkGotoAfter(FeedClass linkKind, Vec3 point, ClsToolpath &toolpath, ClsRecord *&cursor) {
  // A null cursor returns here, before anything is linked. Otherwise the cursor now stands on the
  // marker and the move goes behind it. If the tool is already at (0,0,10) and that point is asked
  // for, the marker alone is added and the cursor stays on it.
  QX_TRY(cls_InsertLinkMotionTypeAfter(linkKind, toolpath, cursor));
  return cls_InsertGotoAfter(point, toolpath, cursor);
}

Status cls_InsertLinkGotoAxisAfter(FeedClass linkKind, Vec3 point, Vec3 axis, ClsToolpath &toolpath,
                                   ClsRecord *&cursor) {
  QX_TRY(cls_InsertLinkMotionTypeAfter(linkKind, toolpath, cursor));
  return cls_InsertGotoAxisAfter(point, axis, toolpath, cursor);
}

ClsRecord *cls_DeleteRecords(ClsRecord &first, const ClsRecord &last, ClsToolpath &toolpath) {
  // Has to be looked up while `first` is still linked. Of A B C D, deleting B to C gives A.
  ClsRecord *before = bslist_Prev(&first, toolpath.records);
  for (ClsRecord *next = &first; next;) {
    // The following record is fetched before this one leaves the list, as its links do not lead on
    // afterwards. `last` is compared by address only, so it does not matter that its node has been
    // recycled by then; `first` and `last` may be the same record.
    ClsRecord *doomed = std::exchange(next, bslist_Next(next, toolpath.records));
    cls_RecycleRecord(toolpath, bslist_Remove(doomed, toolpath.records));
    if (doomed == &last) return before;
  }
  return nullptr;
}
