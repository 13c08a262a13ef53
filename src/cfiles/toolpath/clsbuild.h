// Building a toolpath: appending records, weaving them in behind a cursor, deleting a run of them.
//
// Positions are taken by value, so that of a deleted record may be handed in although its node is used again.
#pragma once

#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"

// Appending. A link move is the marker of its kind and then the move.

void cls_AddMotionType(MotionCode code, ClsToolpath &toolpath);
void cls_AddLinkMotionType(FeedClass linkKind, ClsToolpath &toolpath);
void cls_AddGoto(Vec3 point, ClsToolpath &toolpath);
void cls_AddGotoAxis(Vec3 point, Vec3 axis, ClsToolpath &toolpath);
void cls_AddLinkGoto(FeedClass linkKind, Vec3 point, ClsToolpath &toolpath);
void cls_AddLinkGotoAxis(FeedClass linkKind, Vec3 point, Vec3 axis, ClsToolpath &toolpath);

void cls_AddRapid(ClsToolpath &toolpath);
void cls_AddFeedrate(double value, std::string_view unit, ClsToolpath &toolpath);

// After each of these three the caller appends the GOTO of the arc's end; that of a full circle is its start. A full
// circle is made of two halves. Three points on a line, or two in one place, are refused and nothing is appended.
void cls_AddCircle(const ClsCircle &circle, ClsToolpath &toolpath);
Status cls_AddCircle3Pt(const Vec3 &start, const Vec3 &through, const Vec3 &end, ClsToolpath &toolpath);
Status cls_AddFullCircle3Pt(const Vec3 &start, const Vec3 &through, const Vec3 &end, ClsToolpath &toolpath);

// The caller appends the holes and the keyword CYCLE/OFF.
void cls_AddCycle(const ClsCycle &cycle, ClsToolpath &toolpath);

// Turns the table to an absolute angle.
void cls_AddRotateTable(ClsTableAxis axis, const Vec3 &centre, const ClsRotaryAngle &angle, ClsToolpath &toolpath);

// These records follow the keyword HELIX/START or SPIRAL/START. Helix and Hparms together, or Spiral and Sparms, say
// what the moves up to .../END do.
void cls_AddHelix(double first, double second, ClsToolpath &toolpath);
void cls_AddSpiral(double first, double second, ClsToolpath &toolpath);
void cls_AddHparms(const Vec3 &centre, const Vec3 &axis, double radius, ClsToolpath &toolpath);
void cls_AddSparms(const Vec3 &centre, const Vec3 &axis, double radius, ClsToolpath &toolpath);

// Inserting. Each links its records behind the cursor and moves the cursor to the last of them; NullReference for a
// null cursor. A move to where the tool already is at the cursor is left out, but not its marker.

Status cls_InsertMotionTypeAfter(MotionCode code, ClsToolpath &toolpath, ClsRecord *&cursor);
Status cls_InsertLinkMotionTypeAfter(FeedClass linkKind, ClsToolpath &toolpath, ClsRecord *&cursor);
Status cls_InsertKeywordAfter(std::string_view keyword, std::string_view text, ClsToolpath &toolpath,
                              ClsRecord *&cursor);
Status cls_InsertGotoAfter(Vec3 point, ClsToolpath &toolpath, ClsRecord *&cursor);
Status cls_InsertGotoAxisAfter(Vec3 point, Vec3 axis, ClsToolpath &toolpath, ClsRecord *&cursor);
Status cls_InsertLinkGotoAfter(FeedClass linkKind, Vec3 point, ClsToolpath &toolpath, ClsRecord *&cursor);
Status cls_InsertLinkGotoAxisAfter(FeedClass linkKind, Vec3 point, Vec3 axis, ClsToolpath &toolpath,
                                   ClsRecord *&cursor);

// Deletes the records from `first` to `last` and gives the one before them, as a cursor for what replaces them; null
// when they began the toolpath. When `last` does not follow `first`, all up to the end goes and the result is null.
// Deleted records stay readable until the next record is made.
ClsRecord *cls_DeleteRecords(ClsRecord &first, const ClsRecord &last, ClsToolpath &toolpath);
