/*
 * Finds places in a toolpath by searching its records backward or forward from a given one: the
 * header's end, first and last positions, the feed class in force, and the moves around a retract
 * and engage. Most searches come down to the position helpers, which the functions for moves use
 * to step from one position to its neighbour. Positions that coincide within the tolerance give no
 * direction, so those functions look past them. The records found belong to the toolpath, and null
 * means that there was none.
 */
#include "cfiles/toolpath/clsquery.h"

#include "cfiles/base/geometry/bs.h"

namespace {

bool IsPosition(const ClsRecord &record) { return record.IsPosition(); }

FeedClass MarkerClass(const ClsRecord &record) {
  return record.kind == ClsKind::MotionType ? cls_FeedClassOfMotion(record.motion()) : FeedClass::None;
}

ClsRecord *PositionBefore(const ClsToolpath &toolpath, const ClsRecord &record) {
  return cls_PositionRecordAtOrBefore(toolpath, bslist_Prev(&record, toolpath.records));
}

bool Apart(const ClsRecord &a, const ClsRecord &b) { return Distance(a.position(), b.position()) > kZeroTolerance; }

// The direction points from `from` to `to` and is zero when they are the same record; `end` only
// says where the move is reported.
ClsMoveEnd EndOfMove(ClsRecord &end, const ClsRecord &from, const ClsRecord &to) {
  return {&end, end.position(), UnitOrZero(to.position() - from.position())};
}

// The last position before the marker, with the direction in which it was reached. Repeated
// positions are skipped for the direction only: from (0,0,9) to (0,0,5) twice gives the second
// (0,0,5) and the direction (0,0,-1).
ClsMoveEnd ArrivalBefore(const ClsToolpath &toolpath, const ClsRecord &marker) {
  ClsRecord *end = PositionBefore(toolpath, marker);
  if (!end) return {};
  const ClsRecord *from =
      cls_FindBackward(toolpath, end, [&](const ClsRecord &other) { return other.IsPosition() && Apart(other, *end); });
  return EndOfMove(*end, from ? *from : *end, *end);
}

// The mirror of ArrivalBefore: the first position after the marker and the direction in which the
// tool leaves it.
ClsMoveEnd DepartureAfter(const ClsToolpath &toolpath, const ClsRecord &marker) {
  ClsRecord *start = cls_PositionRecordAfter(toolpath, marker);
  if (!start) return {};
  const ClsRecord *to = cls_FindForward(
      toolpath, start, [&](const ClsRecord &other) { return other.IsPosition() && Apart(other, *start); });
  return EndOfMove(*start, *start, to ? *to : *start);
}

}  // namespace

// The record must belong to the toolpath, as the LOADTL found there is dereferenced without a
// check.
bool cls_IsOtherTool(const ClsToolpath &toolpath, const ClsRecord &record) {
  return record.IsKeyword("LOADTL") &&
         record.keyword().text != cls_FindKeyword(toolpath, nullptr, "LOADTL")->keyword().text;
}

ClsRecord *cls_FindMotionStart(const ClsToolpath &toolpath) {
  return cls_FindForward(toolpath, toolpath.records.head,
                         [](const ClsRecord &record) { return record.IsKeyword("MOTION", "START"); });
}

// Gives the record just before MOTION/START, so a toolpath without that keyword has no header end.
ClsRecord *cls_FindHeaderEnd(const ClsToolpath &toolpath) {
  const ClsRecord *start = cls_FindMotionStart(toolpath);
  return start ? bslist_Prev(start, toolpath.records) : nullptr;
}

ClsRecord *cls_FirstPositionRecord(const ClsToolpath &toolpath) {
  return cls_FindForward(toolpath, toolpath.records.head, IsPosition);
}

ClsRecord *cls_LastPositionRecord(const ClsToolpath &toolpath) {
  return cls_PositionRecordAtOrBefore(toolpath, bslist_GetLast(toolpath.records));
}

ClsRecord *cls_PositionRecordAtOrBefore(const ClsToolpath &toolpath, ClsRecord *record) {
  return cls_FindBackward(toolpath, record, IsPosition);
}

ClsRecord *cls_PositionRecordAfter(const ClsToolpath &toolpath, const ClsRecord &record) {
  return cls_FindForward(toolpath, bslist_Next(&record, toolpath.records), IsPosition);
}

ClsRecord *cls_LastFeedOrRapidRecord(const ClsToolpath &toolpath) {
  return cls_FindBackward(toolpath, bslist_GetLast(toolpath.records), [](const ClsRecord &record) {
    return record.kind == ClsKind::Feedrate || record.kind == ClsKind::Rapid;
  });
}

// The given record counts too, if it is a marker. None means that no marker with a class stands at
// or before it.
FeedClass cls_FeedClassAt(const ClsToolpath &toolpath, ClsRecord *record) {
  const ClsRecord *marker =
      cls_FindBackward(toolpath, record, [](const ClsRecord &other) { return MarkerClass(other) != FeedClass::None; });
  return marker ? MarkerClass(*marker) : FeedClass::None;
}

FeedClass cls_FeedClassAtEnd(const ClsToolpath &toolpath) {
  return cls_FeedClassAt(toolpath, bslist_GetLast(toolpath.records));
}

Status cls_GetFirstMove(const ClsToolpath &toolpath, ClsMoveEnd &start) {
  if (toolpath.records.empty()) return Status::BadArgument;
  // Goes through neighbouring pairs until one has a length. For A, A, B the move starts at the
  // second A. When all positions coincide, the loop runs out and `start` is left as it was.
  for (ClsRecord *from = cls_FirstPositionRecord(toolpath), *to; from; from = to) {
    to = cls_PositionRecordAfter(toolpath, *from);
    if (!to || !Apart(*from, *to)) continue;
    start = EndOfMove(*from, *from, *to);
    return Status::Ok;
  }
  return Status::NoValidData;
}

Status cls_GetLastMove(const ClsToolpath &toolpath, ClsMoveEnd &end) {
  if (toolpath.records.empty()) return Status::BadArgument;
  // Works backward in the same way, so for A, B, B the move ends at the first B.
  for (ClsRecord *to = cls_LastPositionRecord(toolpath), *from; to; to = from) {
    from = PositionBefore(toolpath, *to);
    if (!from || !Apart(*from, *to)) continue;
    end = EndOfMove(*to, *from, *to);
    return Status::Ok;
  }
  return Status::NoValidData;
}

// Looks for a retract marker, then an engage marker with nothing but transfer markers between,
// then a marker of another class that completes the link. The cursor is left at that marker for
// the next call, and a null one starts at the head. When no link is found, the cursor doesn't
// move.
std::optional<ClsLink> cls_FindLinkMoves(const ClsToolpath &toolpath, ClsRecord *&cursor) {
  ClsRecord *retract = nullptr, *engage = nullptr;
  for (ClsRecord *at = cursor ? cursor : toolpath.records.head; at; at = bslist_Next(at, toolpath.records)) {
    if (at->kind != ClsKind::MotionType) continue;
    const FeedClass feedClass = MarkerClass(*at);
    if (!retract) {
      if (feedClass == FeedClass::Retract) retract = at;
    } else if (!engage) {
      if (feedClass == FeedClass::Engage) engage = at;
      // A second retract starts the search afresh from itself, and any other class but transfer
      // drops the one found. Retract, cut, engage is no link.
      if (!engage && feedClass != FeedClass::Transfer) retract = feedClass == FeedClass::Retract ? at : nullptr;
    } else if (feedClass != FeedClass::Engage && feedClass != FeedClass::Retract) {
      cursor = at;
      return ClsLink{retract, ArrivalBefore(toolpath, *retract), DepartureAfter(toolpath, *engage)};
    }
  }
  return std::nullopt;
}
