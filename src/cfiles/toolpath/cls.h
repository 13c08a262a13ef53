// ClsToolpath: the cutter-location (CL) program of one operation, a header and a list of records.
//
//   Owned<ClsToolpath> toolpath;
//   cls_CreateToolpath(metric, "Facing", "Flat 6", tool, msys, toolpath);
//   cls_AddLinkGoto(FeedClass::Transfer, {0, 0, 10}, *toolpath);
//   for (const ClsRecord &record : toolpath->records) ...
//
// clsbuild.h adds and deletes records and clsquery.h finds them; clscircle.h has arcs, clscycle.h holes; clsmeasure.h
// and clsdisplay.h look at a toolpath. `files/` has its forms in files, `edit/` what changes a whole toolpath, and
// `tools/` the tools with their outlines.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "cfiles/base/objectid.h"
#include "cfiles/toolpath/clsrecord.h"

struct ClsToolpath;
struct ClsDrawing;
struct ToolEntry;

void cls_FreeToolpath(ClsToolpath *&toolpath);

// The longest names; longer ones are cut.
inline constexpr std::size_t kClsMaxName = 255, kClsMaxToolName = 31;

struct ClsHeader {
  ObjectId id = 0;
  std::int32_t editedByHand = 0;  // kClsEdited, or whatever old files hold
  std::string name, toolName;
  double toolRadius = 0, cornerRadius = 0, fluteLength = 0;
  double taperAngle = 0, tipAngle = 0;  // degrees
  double threadPitch = 0;               // of a hole-making tool; not stored
  CoordFrame msys;                      // the machining frame, in which the records' positions are given
};

struct ClsToolpath : ClsHeader {
  static constexpr auto kFree = &cls_FreeToolpath;

  List<ClsRecord> records;    // in program order
  List<ClsRecord> freeNodes;  // deleted records, readable until cls_NewRecord takes them again

  // Edits keep the id, so caches go by this count. The cls routines raise it; who changes records by hand calls
  // cls_MarkEdited.
  std::uint64_t editCount = 0;
  mutable std::shared_ptr<const ClsDrawing> drawing;  // the cache of clsdisplay.h
};

inline constexpr std::int32_t kClsEdited = 0x45444954;

inline void cls_MarkEdited(ClsToolpath &toolpath) { ++toolpath.editCount; }

// Both make a toolpath when the owner has none and else empty the one it has, and give it a new id. The first begins it
// with its header records: MODE; for a tool CUTTER, LOADTL, PPRINT (with a comment) and TLDATA; then MOTION/START.
void cls_CreateToolpath(bool metric, std::string_view name, std::string_view toolText, const ToolEntry *tool,
                        const CoordFrame &msys, Owned<ClsToolpath> &toolpath);
void cls_CreateEmptyToolpath(Owned<ClsToolpath> &toolpath);

// A deep copy. A new target gets a new id; one that exists is overwritten and takes the source's.
void cls_CopyToolpath(const ClsToolpath &source, Owned<ClsToolpath> &target);

// The header's fields stay.
void cls_ClearRecords(ClsToolpath &toolpath);

// A record with a zeroed payload, or a copy, for the caller to link into the toolpath's records.
Owned<ClsRecord> cls_NewRecord(ClsKind kind, ClsToolpath &toolpath);
Owned<ClsRecord> cls_CopyRecord(const ClsRecord &record, ClsToolpath &toolpath);
// Takes back a record that is in no list.
void cls_RecycleRecord(ClsToolpath &toolpath, Owned<ClsRecord> record);

// Appends a record with a zeroed payload: `cls_AddRecord(ClsKind::Dwell, toolpath).dwell().seconds = 2;`.
ClsRecord &cls_AddRecord(ClsKind kind, ClsToolpath &toolpath);
ClsRecord &cls_AddCopy(const ClsRecord &record, ClsToolpath &toolpath);
void cls_AddKeyword(std::string_view keyword, std::string_view text, ClsToolpath &toolpath);

// The first record with this keyword at or after `start` (null: the first record); null when there is none.
ClsRecord *cls_FindKeyword(const ClsToolpath &toolpath, ClsRecord *start, std::string_view keyword);

// After a tool was edited or an operation renamed: rewrites the header's tool values with the first CUTTER, LOADTL and
// TLDATA records, and the first PPRINT record that has "OPERATION" in it.
void cls_UpdateCutterFromTool(std::optional<std::string_view> operationName, const ToolEntry *tool,
                              ClsToolpath &toolpath);

// Positions and circles.
int cls_CountMoves(const ClsToolpath &toolpath);

// Gives the first table rotation back the direction that the binary form does not store: 1 clockwise, 0 counter-
// clockwise, any other number changes nothing. In spite of the name, the absolute flag stays.
void cls_SetRotablAbsolute(std::int32_t direction, ClsToolpath &toolpath);
