/*
 * Pairs one tool, milling or hole-making, with the holder drawn above it, and reads and writes
 * lists of such pairs. Both readers and the copy go through Tool_Create, which stores the holder's
 * size and then draws its outline from the tool's total length. That outline is derived data: it
 * is not written to files, and has to be rebuilt when the length or the holder changes. The
 * readers fill their result only once the reading itself has succeeded, so a failed read leaves
 * the caller's list as it was.
 */
#include "cfiles/toolpath/tools/Tool.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/ToolOutline.h"

namespace {

// The holder's proportions: to its length, to its radius, and by default to the tool's radius.
constexpr double kConeHeight = 1.5, kGrooveSize = 0.125, kConeTopRadius = 0.5;
constexpr double kDefaultHolderDiameter = 3, kDefaultHolderLength = 4;

constexpr double kMillingOnlyVersion = 2;

// The normals turn with the walls, from the top down: the ceiling of the groove faces down, its
// inner wall out, its lower ledge up, and then the cylinder goes on facing out.
void DrawGroove(double radius, double top, double size, OutlinePen &pen) {
  pen.Corner(radius, top, kFacingOut, kFacingDown);
  pen.Corner(radius - size, top, kFacingDown, kFacingOut);
  pen.Corner(radius - size, top - size, kFacingOut, kFacingUp);
  pen.Corner(radius, top - size, kFacingUp, kFacingOut);
}

// The size must be in the entry before the outline is rebuilt, which reads it from there.
Owned<ToolEntry> WithHolder(HolderSize holder, Owned<ToolEntry> entry) {
  entry->holder = holder;
  Tool_RebuildHolder(*entry);
  return entry;
}

Owned<Trace> CopyOf(const Owned<Trace> &trace) { return trace ? ring_Copy(*trace) : nullptr; }

// One filter serves both kinds of tool, so a number in it is compared with the shape of a mill and
// the kind of a drill alike. No filter keeps all; a filter that is there but empty keeps none. An
// entry that is not wanted is freed on return.
void AppendIfWanted(ToolFilter filter, Owned<ToolEntry> entry, ToolList &list) {
  const auto kind =
      entry->mill ? static_cast<std::int32_t>(entry->mill->shape) : static_cast<std::int32_t>(entry->drill->kind);
  if (!filter || std::count(filter->begin(), filter->end(), kind) > 0) bslist_Append(std::move(entry), list);
}

// In older files an entry of an unknown kind holds no tool, and is passed over.
Status ReadEntry(double version, InputFile &file, ToolFilter filter, ToolList &list) {
  ToolKind kind{};
  HolderSize holder;
  QX_TRY(archive_Read(kind, file));
  if (version >= kToolShankVersion) QX_TRY(archive_ReadAll(file, holder.diameter, holder.length));
  // A NaN would slip through the size check in Tool_BuildHolderOutline, since it is not smaller
  // than anything, and end up in the outline.
  if (!AllFinite({holder.diameter, holder.length})) return Status::ReadFailed;
  if (kind == ToolKind::Milling) {
    Owned<MillToolRecord> tool;
    // Read in full even if the filter then drops it, because the next entry starts behind it.
    QX_TRY(MTOOL_Read(version, file, tool));
    AppendIfWanted(filter, Tool_Create(std::move(tool), holder), list);
  } else if (kind == ToolKind::HoleMaking) {
    Owned<DrillToolRecord> tool;
    QX_TRY(DTool_Read(version, file, tool));
    AppendIfWanted(filter, Tool_Create(std::move(tool), holder), list);
  } else if (version >= kToolShankVersion) {
    return Status::ReadFailed;
  }
  return Status::Ok;
}

}  // namespace

void Tool_Free(ToolEntry *&entry) { delete std::exchange(entry, nullptr); }

Owned<ToolEntry> Tool_Create(Owned<MillToolRecord> tool, HolderSize holder) {
  return WithHolder(holder, MakeOwned<ToolEntry>(ToolEntry{.kind = ToolKind::Milling, .mill = std::move(tool)}));
}

Owned<ToolEntry> Tool_Create(Owned<DrillToolRecord> tool, HolderSize holder) {
  return WithHolder(holder, MakeOwned<ToolEntry>(ToolEntry{.kind = ToolKind::HoleMaking, .drill = std::move(tool)}));
}

// The holder's outline is drawn anew by Tool_Create, while the tool's own is duplicated here, so
// that the two entries share no trace.
Owned<ToolEntry> Tool_Copy(const ToolEntry &entry) {
  Owned<ToolEntry> copy = entry.mill ? Tool_Create(MTOOL_Copy(*entry.mill), entry.holder)
                                     : Tool_Create(DTool_Copy(*entry.drill), entry.holder);
  if (entry.mill) copy->mill->outline = CopyOf(entry.mill->outline);
  if (entry.drill) copy->drill->profile = CopyOf(entry.drill->profile);
  return copy;
}

// For a diameter of 4 and a length of 4 on a tool 10 long, the cylinder of radius 2 reaches from
// 10 to 14, and the cone above it narrows to radius 1 at 20. The grooves are 0.5 deep and high,
// from 13.5 to 13 and from 12.5 to 12.
Owned<Trace> Tool_BuildHolderOutline(double toolLength, HolderSize holder) {
  const double radius = holder.diameter / 2, top = toolLength + holder.length, groove = holder.length * kGrooveSize;
  if (radius < kZeroTolerance || holder.length < kZeroTolerance) return nullptr;
  const double coneHeight = holder.length * kConeHeight, coneTopRadius = radius * kConeTopRadius;
  // The widening is negative, as the cone gets narrower upwards, which makes its normal lean up.
  const OutlineNormal cone = SideNormal(coneTopRadius - radius, coneHeight);
  OutlinePen pen(coneTopRadius, top + coneHeight, cone);
  pen.Corner(radius, top, cone, kFacingOut);
  DrawGroove(radius, top - groove, groove, pen);
  DrawGroove(radius, top - 3 * groove, groove, pen);
  pen.Corner(radius, toolLength, kFacingOut, kFacingDown);
  pen.Point(0, toolLength, kFacingDown);
  return pen.Finish();
}

void Tool_RebuildHolder(ToolEntry &entry) {
  entry.holderOutline = Tool_BuildHolderOutline(Tool_Record(entry).totalLength, entry.holder);
}

// The tool is completed first, so that the holder is sized and placed by the tool as those calls
// leave it. A radius of 0.25 gives a holder 0.75 wide and 1 long. If the shank fails, the old
// holder stays.
Status Tool_SetDefaultHolder(ToolEntry &entry) {
  if (entry.mill) QX_TRY(MTOOL_ResetShank(*entry.mill));
  if (entry.drill) DTool_UpgradeOld(*entry.drill);
  const double radius = Tool_Record(entry).radius;
  entry.holder = {kDefaultHolderDiameter * radius, kDefaultHolderLength * radius};
  Tool_RebuildHolder(entry);
  return Status::Ok;
}

ObjectId Tool_GetMaxId(const ToolList &list) {
  ObjectId largest = -1;
  for (const ToolEntry &entry : list) largest = std::max(largest, Tool_Record(entry).id);
  return largest;
}

// The order of the fields must match ReadEntry. Errors of the plain writes are not checked one by
// one, but show in the file's status at the end.
Status Tool_WriteList(OutputFile &file, const ToolList &list) {
  archive_WriteCount(bslist_Count(list), file);
  for (const ToolEntry &entry : list) {
    archive_WriteAll(file, entry.kind, entry.holder.diameter, entry.holder.length);
    QX_TRY(entry.mill ? MTOOL_Write(file, *entry.mill) : DTool_Write(file, *entry.drill));
  }
  return file.status();
}

Status Tool_ReadList(double version, InputFile &file, ToolFilter filter, ToolList &list) {
  std::int32_t count = 0;
  QX_TRY(archive_Read(count, file));
  ToolList read;
  // The count is of the entries in the file, not of those that the filter keeps; zero or less
  // gives an empty list.
  for (; count > 0; --count) QX_TRY(ReadEntry(version, file, filter, read));
  list = std::move(read);
  return Status::Ok;
}

Status Tool_ReadOldList(InputFile &file, ToolFilter filter, ToolList &list) {
  MillToolList tools;
  QX_TRY(MTOOL_ReadList(kMillingOnlyVersion, file, tools));
  // Only now, as a failed read must not cost the caller the old list. The new entries have no
  // holder yet.
  Tool_FreeList(list);
  for (Owned<MillToolRecord> &tool : tools) AppendIfWanted(filter, Tool_Create(std::move(tool)), list);
  return Status::Ok;
}
