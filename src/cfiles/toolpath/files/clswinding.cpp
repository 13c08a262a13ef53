/*
 * Puts a chain of short straight moves beside a helix or spiral record, so that the tool follows
 * the curve. One walk over the records gathers a start position, the lead record and the first
 * circle behind it. The next position closes the winding and is the start of the following one. A
 * winding that can't be worked out keeps its records unchanged and is counted.
 */
#include "cfiles/toolpath/files/clswinding.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/geometry/winding.h"
#include "cfiles/base/util.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

constexpr double kMostPoints = 100'000;

// From one position to the next.
struct Winding {
  ClsRecord *from = nullptr, *lead = nullptr, *circle = nullptr;

  bool IsHelix() const { return lead->kind == ClsKind::Helix; }
};

// The tolerance in the unit of the toolpath's text, which may be another than the part's.
double ToleranceIn(const ClsToolpath &toolpath) {
  const ClsRecord *mode = cls_FindKeyword(toolpath, nullptr, "MODE");
  // For inch text in a metric part, a tolerance of 0.0254 becomes 0.001.
  const bool finer = bs_IsMetric() && mode && mode->keyword().text == "UNIT,1";
  return bs_GetTolerance(Tolerance::General) / (finer ? kMillimetresPerInch : 1);
}

std::optional<WindingPath> PathOf(const Winding &winding, const Vec3 &end) {
  const ClsCircle &circle = winding.circle->circle();
  WindingPath path;
  const Vec3 start = winding.from->position(), axis = UnitOrZero(circle.axis);
  if (winding_Between(start, end, circle.centre, axis, path) != Status::Ok) return std::nullopt;
  // The lead's first value is set against the rise of a helix, but against the change of radius of
  // a spiral.
  winding_AddTurns(winding.IsHelix() ? path.rise : path.endRadius - path.startRadius, winding.lead->helix().first,
                   path);
  return path;
}

// Deletes the arcs that were fitted to a helix or spiral. They were meant for posts that don't know such a curve.
void DropArcs(ClsRecord &circle, const ClsRecord &end, ClsToolpath &toolpath) {
  for (ClsRecord *record = circle.next; record != &end;) {
    // Steps on before the record is deleted, since its next pointer can't be read afterwards.
    ClsRecord &current = *std::exchange(record, record->next);
    if (current.kind == ClsKind::Circle) cls_DeleteRecords(current, current, toolpath);
  }
}

bool AddMoves(const Winding &winding, const ClsRecord &end, ClsToolpath &toolpath) {
  if (!winding.from || !winding.circle || end.kind != ClsKind::Goto) return false;
  const std::optional<WindingPath> path = PathOf(winding, end.position());
  if (!path) return false;
  double step = kPi / 2;
  // The larger radius needs the smaller step, so the tolerance holds along the whole curve.
  const double radius = std::max(path->startRadius, path->endRadius);
  if (bs_ArcAngleForSagitta(radius, ToleranceIn(toolpath), step) == Status::Ok) step = std::min(step, kPi / 2);
  const double count = std::ceil(path->sweep / step);
  // Written as a negation so that a NaN is refused too. The toolpath is changed only below this
  // line.
  if (!(count < kMostPoints)) return false;

  const char *word = winding.IsHelix() ? "HELIX" : "SPIRAL";
  winding.circle->kind = winding.IsHelix() ? ClsKind::Hparms : ClsKind::Sparms;
  DropArcs(*winding.circle, end, toolpath);
  // Taken after DropArcs, which may have deleted the record that stood in front of the end.
  ClsRecord *before = winding.lead->prev, *cursor = end.prev;
  (void)cls_InsertKeywordAfter(word, "START", toolpath, before);
  // The end is there already, so a sweep of two turns in quarter steps has a count of 8 and gets 7
  // new points.
  for (int i = 1; i < count; ++i) (void)cls_InsertGotoAfter(path->PointAt(path->sweep * i / count), toolpath, cursor);
  (void)cls_InsertKeywordAfter(word, "END", toolpath, cursor);
  return true;
}

}  // namespace

int cls_AddWindingMoves(ClsToolpath &toolpath) {
  Winding winding;
  int straight = 0;
  for (ClsRecord *record = toolpath.records.head; record; record = bslist_Next(record, toolpath.records)) {
    if (record->kind == ClsKind::Helix || record->kind == ClsKind::Spiral) {
      winding.lead = record;
      winding.circle = nullptr;
    } else if (record->HasCircle() && winding.lead && !winding.circle) {
      winding.circle = record;
    } else if (record->IsPosition()) {
      if (winding.lead && !AddMoves(winding, *record, toolpath)) ++straight;
      // Keeps this position as the next start and clears lead and circle, so an old circle can't
      // serve a later winding.
      winding = {record};
    }
  }
  return straight;
}
