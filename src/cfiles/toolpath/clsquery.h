// Finding things in a toolpath. A record that is not there is null. Nothing here changes the toolpath.
#pragma once

#include <optional>

#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"

// The first record from `start` (which may be null) on, or back from it, for which `wanted(record)` holds.
template <class Predicate>
ClsRecord *cls_FindForward(const ClsToolpath &toolpath, ClsRecord *start, Predicate &&wanted) {
  while (start && !wanted(*start)) start = bslist_Next(start, toolpath.records);
  return start;
}

template <class Predicate>
ClsRecord *cls_FindBackward(const ClsToolpath &toolpath, ClsRecord *start, Predicate &&wanted) {
  while (start && !wanted(*start)) start = bslist_Prev(start, toolpath.records);
  return start;
}

// The keyword MOTION/START, which parts the header records from the motion, and the record before it. Programs that
// were read from CL text have neither.
ClsRecord *cls_FindMotionStart(const ClsToolpath &toolpath);

// Whether a LOADTL names another tool than the toolpath's own, which its first one loads.
bool cls_IsOtherTool(const ClsToolpath &toolpath, const ClsRecord &record);
ClsRecord *cls_FindHeaderEnd(const ClsToolpath &toolpath);

ClsRecord *cls_FirstPositionRecord(const ClsToolpath &toolpath);
ClsRecord *cls_LastPositionRecord(const ClsToolpath &toolpath);
ClsRecord *cls_PositionRecordAtOrBefore(const ClsToolpath &toolpath, ClsRecord *record);
ClsRecord *cls_PositionRecordAfter(const ClsToolpath &toolpath, const ClsRecord &record);

ClsRecord *cls_LastFeedOrRapidRecord(const ClsToolpath &toolpath);

// The class of the last marker that has one, at or before the record; None when there is no such marker.
FeedClass cls_FeedClassAt(const ClsToolpath &toolpath, ClsRecord *record);
FeedClass cls_FeedClassAtEnd(const ClsToolpath &toolpath);

// One end of a straight move, and the move's unit direction of travel.
struct ClsMoveEnd {
  ClsRecord *record = nullptr;
  Vec3 point, direction;
};

// The start of the first, and the end of the last, move that has a length. BadArgument for a toolpath without records,
// NoValidData for one without such a move.
Status cls_GetFirstMove(const ClsToolpath &toolpath, ClsMoveEnd &start);
Status cls_GetLastMove(const ClsToolpath &toolpath, ClsMoveEnd &end);

// A retract, any transfers and an engage between two passes. To replace it, delete from `retractMarker` to
// `engageEnd.record`. An end without a position has a null record, one without a move a zero direction.
struct ClsLink {
  ClsRecord *retractMarker = nullptr;
  ClsMoveEnd retractStart;  // the last position before the retract, and the way in which the tool came to it
  ClsMoveEnd engageEnd;     // the first position after the engage marker, and the way in which the tool goes on
};

// The next link from the cursor (null: the first record) on. The cursor moves to the marker that ends the link.
std::optional<ClsLink> cls_FindLinkMoves(const ClsToolpath &toolpath, ClsRecord *&cursor);
