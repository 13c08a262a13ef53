// An entry of the tool list: a milling or a hole-making tool, and the holder that is drawn above it. The list owns its
// entries and an entry its tool; operations only point to entries.
#pragma once

#include <optional>
#include <span>

#include "cfiles/toolpath/tools/DTool.h"
#include "cfiles/toolpath/tools/MTOOL.h"

// The numbers are stored in part files.
enum class ToolKind : std::int32_t { Milling = 0, HoleMaking = 1 };

// All zeros: none.
struct HolderSize {
  double diameter = 0, length = 0;
};

struct ToolEntry;
void Tool_Free(ToolEntry *&entry);

struct ToolEntry : ListNode<ToolEntry> {
  static constexpr auto kFree = &Tool_Free;

  ToolKind kind = ToolKind::Milling;
  HolderSize holder;
  Owned<Trace> holderOutline;  // as in ToolOutline.h; null without a holder
  Owned<MillToolRecord> mill;  // the one of the two that `kind` names is there
  Owned<DrillToolRecord> drill;
};

using ToolList = List<ToolEntry>;

// What both kinds of tool have.
inline CuttingTool &Tool_Record(ToolEntry &entry) {
  return entry.mill ? static_cast<CuttingTool &>(*entry.mill) : *entry.drill;
}
inline const CuttingTool &Tool_Record(const ToolEntry &entry) { return Tool_Record(const_cast<ToolEntry &>(entry)); }

// The tool must not be null.
Owned<ToolEntry> Tool_Create(Owned<MillToolRecord> tool, HolderSize holder = {});
Owned<ToolEntry> Tool_Create(Owned<DrillToolRecord> tool, HolderSize holder = {});

// With holder and outlines; the tool has a new id.
Owned<ToolEntry> Tool_Copy(const ToolEntry &entry);

// A grooved cylinder that sits on a tool of this length, with a cone on top; null for a holder without size.
Owned<Trace> Tool_BuildHolderOutline(double toolLength, HolderSize holder);
// After the holder or the tool's length has changed.
void Tool_RebuildHolder(ToolEntry &entry);

// Completes an entry of a part file before version 5, which knew no shanks and holders.
Status Tool_SetDefaultHolder(ToolEntry &entry);

// Of the tools; -1 for an empty list.
ObjectId Tool_GetMaxId(const ToolList &list);
inline void Tool_FreeList(ToolList &list) { bslist_FreeAll(list); }

// The tools of a part file. With a filter, only those are kept whose MillToolShape or DrillToolKind is in it.
using ToolFilter = std::optional<std::span<const std::int32_t>>;

Status Tool_WriteList(OutputFile &file, const ToolList &list);
// From version 2.5 on.
Status Tool_ReadList(double version, InputFile &file, ToolFilter filter, ToolList &list);
// Versions 1 to 2, which have only milling tools.
Status Tool_ReadOldList(InputFile &file, ToolFilter filter, ToolList &list);
