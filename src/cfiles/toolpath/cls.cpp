/*
 * Builds a toolpath as a list of records below a header, and edits both. Creation clears what is
 * there, then appends unit mode, tool and start of motion in that order. New records take a node
 * from the toolpath's own list of spare nodes before memory is asked for, and cleared or recycled
 * ones go back there. Header and keyword records hold the same tool values, so a change of tool
 * writes both.
 */
#include "cfiles/toolpath/cls.h"

#include <algorithm>

#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

// Both kinds of tool share one layout and differ in the fourth and fifth value. A mill of radius 5
// and corner radius 1 starts 10, 1, 4, 1, 0; a drill with a tip angle of 118 has 0 and (180 - 118)
// / 2 = 31 there.
std::string CutterText(const ToolEntry &entry) {
  const CuttingTool &tool = Tool_Record(entry);
  const bool milling = entry.kind == ToolKind::Milling;
  return text_Format("%f,%f,%f,%f,%f,%f,%f", 2 * tool.radius, tool.cornerRadius, tool.radius - tool.cornerRadius,
                     milling ? tool.cornerRadius : 0, milling ? 0 : (180 - tool.tipAngle) / 2, tool.taperAngle,
                     tool.totalLength);
}

std::string LoadToolText(const CuttingTool &tool) {
  return text_Format("%d,LENGTH,%f", tool.toolNumber, tool.totalLength);
}

std::string ToolDataText(const CuttingTool &tool) {
  return text_Format("%d,%d,%d,%d,%f", tool.toolNumber, tool.flutes, tool.adjustRegister, tool.cutcomRegister,
                     tool.zOffset);
}

void TakeCutterValues(std::string_view name, const CuttingTool &tool, ClsHeader &header) {
  header.toolName = name.substr(0, kClsMaxToolName);
  header.toolRadius = tool.radius;
  header.cornerRadius = tool.cornerRadius;
  header.fluteLength = tool.fluteLength;
  header.taperAngle = tool.taperAngle;
}

void AddTool(std::string_view name, const ToolEntry &entry, ClsToolpath &toolpath) {
  const CuttingTool &tool = Tool_Record(entry);
  TakeCutterValues(name, tool, toolpath);
  toolpath.tipAngle = tool.tipAngle;
  // The 0 also replaces a pitch that a reused toolpath may still hold.
  toolpath.threadPitch = entry.kind == ToolKind::HoleMaking ? tool.threadPitch : 0;

  cls_AddKeyword("CUTTER", CutterText(entry), toolpath);
  cls_AddKeyword("LOADTL", LoadToolText(tool), toolpath);
  if (!tool.comment.empty()) cls_AddKeyword("PPRINT", tool.comment, toolpath);
  cls_AddKeyword("TLDATA", ToolDataText(tool), toolpath);
}

// Changes the record in place, so it keeps its position; without such a record nothing is added.
// Marking the edit is left to the caller.
void RewriteFirst(std::string_view keyword, std::string_view text, ClsToolpath &toolpath) {
  if (ClsRecord *record = cls_FindKeyword(toolpath, nullptr, keyword)) {
    cls_SetKeywordText(record->keyword(), keyword, text);
  }
}

void RenameOperation(std::string_view name, ClsToolpath &toolpath) {
  ClsRecord *record = cls_FindForward(toolpath, toolpath.records.head, [](const ClsRecord &candidate) {
    return candidate.IsKeyword("PPRINT") && candidate.keyword().text.find("OPERATION") != std::string::npos;
  });
  // Replaces the whole text, not just the name in it.
  if (record) cls_SetKeywordText(record->keyword(), "PPRINT", "OPERATION: " + std::string(name));
}

// A spare node comes as it was put away, so the caller must reset or overwrite it.
Owned<ClsRecord> TakeNode(ClsToolpath &toolpath) {
  cls_MarkEdited(toolpath);
  return toolpath.freeNodes.empty() ? MakeOwned<ClsRecord>() : bslist_PopHead(toolpath.freeNodes);
}

}  // namespace

// The caller's pointer is null before the delete runs; a null one is fine.
void cls_FreeToolpath(ClsToolpath *&toolpath) { delete std::exchange(toolpath, nullptr); }

// An existing object is reused with its nodes, but gets a new id like a new one.
void cls_CreateEmptyToolpath(Owned<ClsToolpath> &toolpath) {
  if (!toolpath) toolpath = MakeOwned<ClsToolpath>();
  cls_ClearRecords(*toolpath);
  toolpath->id = NextObjectId();
}

void cls_CreateToolpath(bool metric, std::string_view name, std::string_view toolText, const ToolEntry *tool,
                        const CoordFrame &msys, Owned<ClsToolpath> &toolpath) {
  cls_CreateEmptyToolpath(toolpath);
  toolpath->name = name.substr(0, kClsMaxName);
  toolpath->msys = msys;
  cls_AddKeyword("MODE", metric ? "UNIT,4" : "UNIT,1", *toolpath);
  if (tool) AddTool(toolText, *tool, *toolpath);
  cls_AddKeyword("MOTION", "START", *toolpath);
}

void cls_CopyToolpath(const ClsToolpath &source, Owned<ClsToolpath> &target) {
  // Built aside, so that memory that runs out leaves no half program that looks whole.
  List<ClsRecord> records;
  for (const ClsRecord &record : source.records) bslist_Append(MakeOwned<ClsRecord>(record), records);
  // Copied aside as well, so that the target's contents are then only moved into place. Only a
  // target made here gets a new id; an existing one takes the source's.
  ClsHeader header = source;
  if (!target) {
    target = MakeOwned<ClsToolpath>();
    header.id = NextObjectId();
  }
  static_cast<ClsHeader &>(*target) = std::move(header);
  target->records = std::move(records);
  cls_MarkEdited(*target);
}

void cls_ClearRecords(ClsToolpath &toolpath) {
  // Reset now, since the nodes may wait long for their next use.
  for (ClsRecord &record : toolpath.records) cls_ResetRecord({}, record);
  bslist_AppendList(std::move(toolpath.records), toolpath.freeNodes);
  toolpath.drawing.reset();
  cls_MarkEdited(toolpath);
}

// The record is in no list yet: the caller owns it and has to insert or recycle it.
Owned<ClsRecord> cls_NewRecord(ClsKind kind, ClsToolpath &toolpath) {
  Owned<ClsRecord> record = TakeNode(toolpath);
  cls_ResetRecord(kind, *record);
  return record;
}

Owned<ClsRecord> cls_CopyRecord(const ClsRecord &record, ClsToolpath &toolpath) {
  Owned<ClsRecord> copy = TakeNode(toolpath);
  cls_CopyRecordPayload(record, *copy);
  return copy;
}

// The record must already be out of the toolpath's list, as ownership passes in here.
void cls_RecycleRecord(ClsToolpath &toolpath, Owned<ClsRecord> record) {
  bslist_Append(std::move(record), toolpath.freeNodes);
  cls_MarkEdited(toolpath);
}

ClsRecord &cls_AddRecord(ClsKind kind, ClsToolpath &toolpath) {
  return *bslist_Append(cls_NewRecord(kind, toolpath), toolpath.records);
}

ClsRecord &cls_AddCopy(const ClsRecord &record, ClsToolpath &toolpath) {
  return *bslist_Append(cls_CopyRecord(record, toolpath), toolpath.records);
}

void cls_AddKeyword(std::string_view keyword, std::string_view text, ClsToolpath &toolpath) {
  cls_SetKeywordText(cls_AddRecord(ClsKind::Keyword, toolpath).keyword(), keyword, text);
}

ClsRecord *cls_FindKeyword(const ClsToolpath &toolpath, ClsRecord *start, std::string_view keyword) {
  return cls_FindForward(toolpath, start ? start : toolpath.records.head,
                         [&](const ClsRecord &record) { return record.IsKeyword(keyword); });
}

void cls_UpdateCutterFromTool(std::optional<std::string_view> operationName, const ToolEntry *tool,
                              ClsToolpath &toolpath) {
  if (tool) {
    const CuttingTool &cutter = Tool_Record(*tool);
    TakeCutterValues(cutter.name, cutter, toolpath);
    RewriteFirst("CUTTER", CutterText(*tool), toolpath);
    RewriteFirst("LOADTL", LoadToolText(cutter), toolpath);
    RewriteFirst("TLDATA", ToolDataText(cutter), toolpath);
  }
  if (operationName) RenameOperation(*operationName, toolpath);
  // Rewriting in place takes no node, which would have marked the edit.
  cls_MarkEdited(toolpath);
}

// An arc counts as one move, however long: three positions and a circle give 4.
int cls_CountMoves(const ClsToolpath &toolpath) {
  return static_cast<int>(std::count_if(toolpath.records.begin(), toolpath.records.end(), [](const ClsRecord &record) {
    return record.IsPosition() || record.kind == ClsKind::Circle;
  }));
}

void cls_SetRotablAbsolute(std::int32_t direction, ClsToolpath &toolpath) {
  // Other values leave the toolpath unmarked too.
  if (direction != 0 && direction != 1) return;
  ClsRecord *record = cls_FindForward(toolpath, toolpath.records.head,
                                      [](const ClsRecord &candidate) { return candidate.kind == ClsKind::Rotabl; });
  if (record) record->rotabl().clockwise = direction == 1;
  cls_MarkEdited(toolpath);
}
