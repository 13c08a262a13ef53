/*
 * Steps through a toolpath from one Z-level marker to the next and finds the lowest cut in
 * between. The ClsZLevel that the caller passes back in is the whole state of the walk: its last
 * record tells where to go on, and its end class what is in force there. It must therefore be
 * handed over unchanged between calls.
 */
#include "cfiles/toolpath/clslevels.h"

#include <algorithm>

namespace {

std::optional<double> HeightOf(const ClsRecord &record, const std::optional<ClsRotaryLine> &fourthAxis) {
  if (record.kind == ClsKind::Goto) return record.position().z;
  if (record.kind == ClsKind::GotoAxis && fourthAxis) return cls_DistanceFromRotaryLine(record.position(), *fourthAxis);
  return std::nullopt;
}

void TrackClass(const ClsRecord &record, FeedClass &feedClass) {
  if (const FeedClass set = cls_FeedClassSetBy(record); set != FeedClass::None) feedClass = set;
}

}  // namespace

bool cls_NextZLevel(const std::optional<ClsRotaryLine> &fourthAxis, const ClsToolpath &toolpath, ClsZLevel &level) {
  const List<ClsRecord> &records = toolpath.records;
  FeedClass feedClass = level.endClass;
  ClsRecord *at = level.last ? bslist_Next(level.last, records) : records.head;
  // Markers before the first level still count towards its start class.
  for (; at && !at->IsMarker(MotionCode::ZLevel); at = bslist_Next(at, records)) TrackClass(*at, feedClass);
  if (!at) return false;

  level = {.marker = at, .last = at, .startClass = feedClass, .endClass = feedClass};
  while ((at = bslist_Next(at, records)) && !at->IsMarker(MotionCode::ZLevel)) {
    level.last = at;
    TrackClass(*at, level.endClass);
    // The record's own class change has been taken in by now, so the height is judged by the class
    // in force at it.
    const std::optional<double> height = level.endClass == FeedClass::Cut ? HeightOf(*at, fourthAxis) : std::nullopt;
    // The first height is compared with itself; cuts at 5, 3 and 4 give 3.
    if (height) level.value = std::min(*height, level.value.value_or(*height));
  }
  return true;
}

ElemArray<double> cls_CollectZLevelValues(const std::optional<ClsRotaryLine> &fourthAxis, const ClsToolpath &toolpath) {
  ElemArray<double> values;
  for (ClsZLevel level; cls_NextZLevel(fourthAxis, toolpath, level);) {
    if (level.value) array_Append(*level.value, values);
  }
  return values;
}
