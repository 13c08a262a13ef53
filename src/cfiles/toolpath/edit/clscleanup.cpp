/*
 * Edits the records of a toolpath in place: strokes arcs into points, drops invalid or repeated
 * records, and turns paint into motion markers or feedrates. The work on arcs feeds the records in
 * order to a move finder and changes only what lies before the position that ends the move, so the
 * walk can go on. The stroking functions share one loop and differ in the circles they pick.
 */
#include "cfiles/toolpath/edit/clscleanup.h"

#include <limits>

#include "cfiles/base/geometry/bs.h"

namespace {

bool HasNan(const Vec3 &v) { return std::isnan(v.x) || std::isnan(v.y) || std::isnan(v.z); }

// Only NaN counts here; infinite values pass.
bool IsInvalid(const ClsRecord &record) {
  if (record.kind == ClsKind::Circle) {
    const ClsCircle &circle = record.circle();
    return HasNan(circle.centre) || HasNan(circle.axis) || std::isnan(circle.radius);
  }
  if (record.kind == ClsKind::GotoAxis && HasNan(record.gotoAxis().axis)) return true;
  return record.IsPosition() && HasNan(record.position());
}

// Between the positions that are left, such an arc could swing anywhere.
void RemoveArcsWithInvalidEnds(ClsToolpath &toolpath) {
  ClsMoveFinder finder;
  for (const ClsRecord &record : toolpath.records) {
    const std::optional<ClsMove> move = finder.Take(record);
    if (move && move->arc && (IsInvalid(*move->from) || IsInvalid(*move->to))) {
      bslist_Remove(move->arc, toolpath.records);
    }
  }
}

}  // namespace

Status cls_ReplaceArcByPoints(double tolerance, const ClsMove &move, ClsToolpath &toolpath) {
  ElemArray<Vec3> points;
  // Stroking comes before any change, so a failure leaves this arc as it was.
  QX_TRY(cls_StrokeMove(tolerance, move, points));
  for (const Vec3 &point : points) {
    // The move's two ends already have records. Of points at 0, 30, 60 and 90 degrees only the
    // middle two are added, each after the one before.
    if (Distance(point, points[0]) <= kPointTolerance || Distance(point, points.back()) <= kPointTolerance) continue;
    // Right before the end, so that they run at the feed that the arc had.
    bslist_InsertAfter(cls_NewRecord(ClsKind::Goto, toolpath), *move.to->prev)->position() = point;
  }
  bslist_Remove(move.arc, toolpath.records);
  cls_MarkEdited(toolpath);
  return Status::Ok;
}

Status cls_StrokeCircles(double tolerance, ClsToolpath &toolpath) {
  return cls_StrokeCirclesIf([](const ClsCircle &) { return true; }, tolerance, toolpath);
}

Status cls_StrokeSmallCircles(double tolerance, double maxRadius, ClsToolpath &toolpath) {
  return cls_StrokeCirclesIf([&](const ClsCircle &circle) { return circle.radius <= maxRadius; }, tolerance, toolpath);
}

Status cls_StrokeCirclesIf(const std::function<bool(const ClsCircle &)> &wanted, double tolerance,
                           ClsToolpath &toolpath) {
  ClsMoveFinder finder;
  for (const ClsRecord &record : toolpath.records) {
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move || !move->arc || !wanted(move->arc->circle())) continue;
    // A failure stops the walk, but the arcs already replaced stay replaced.
    QX_TRY(cls_ReplaceArcByPoints(tolerance, *move, toolpath));
  }
  return Status::Ok;
}

void cls_RemoveInvalidRecords(ClsToolpath &toolpath) {
  // This has to come first. In A, CIRCLE, NaN, B the circle would otherwise become an arc from A
  // to B once the NaN position is gone.
  RemoveArcsWithInvalidEnds(toolpath);
  bslist_RemoveIf(IsInvalid, toolpath.records);
  cls_MarkEdited(toolpath);
}

void cls_RemoveRepeatedMarkers(ClsToolpath &toolpath) {
  std::optional<PaintCode> lastPaint;
  std::optional<MotionCode> lastCode;
  const auto repeats = [&](const ClsRecord &record) {
    if (record.kind == ClsKind::Paint) return std::exchange(lastPaint, record.paint().value) == record.paint().value;
    if (record.kind == ClsKind::MotionType) return std::exchange(lastCode, record.motion()) == record.motion();
    // A feed or rapid makes the next marker count again, even with the same value: of marker,
    // GOTO, marker the second marker goes, but of marker, FEDRAT, marker both stay.
    if (record.kind == ClsKind::Rapid || record.kind == ClsKind::Feedrate) {
      lastPaint.reset();
      lastCode.reset();
    }
    return false;
  };
  bslist_AppendList(bslist_RemoveIf(repeats, toolpath.records), toolpath.freeNodes);
  cls_MarkEdited(toolpath);
}

void cls_PaintToMotionTypes(ClsToolpath &toolpath) {
  for (ClsRecord &record : toolpath.records) {
    if (!record.IsColor()) continue;
    // The code has to be read before the reset, which wipes the paint payload.
    const MotionCode code = cls_MotionCodeOfFeedClass(cls_FeedClassSetBy(record));
    cls_ResetRecord(ClsKind::MotionType, record);
    record.motion() = code;
  }
  cls_MarkEdited(toolpath);
}

void cls_PaintToFeedrates(ClsToolpath &toolpath) {
  const ClsRecord *feed = nullptr;  // the last one
  // Whether the last feed is still in force, so that another would be idle.
  bool holds = false;
  const auto isIdle = [&](ClsRecord &record) {
    const bool isPaint = record.kind == ClsKind::Paint && feed;
    if (isPaint && holds) return true;
    // The copy takes on the feed's kind, so the next test sees it as a feed. FEDRAT, PAINT, RAPID,
    // PAINT, PAINT thus becomes FEDRAT, RAPID, FEDRAT. Paint before the first feed stays, as there
    // is nothing to copy.
    if (isPaint) record = *feed;
    if (record.kind == ClsKind::Feedrate || record.IsKeyword("FEDRAT")) {
      feed = &record;
      holds = true;
    } else if (record.kind == ClsKind::Rapid || record.IsKeyword("RAPID") ||
               cls_FeedClassSetBy(record) != FeedClass::None) {
      holds = false;
    }
    return false;
  };
  bslist_AppendList(bslist_RemoveIf(isIdle, toolpath.records), toolpath.freeNodes);
  cls_MarkEdited(toolpath);
}
