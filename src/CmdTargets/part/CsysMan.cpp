/*
 * Keeps the coordinate systems of a part in one list whose last two places belong to MCS and WCS.
 * New entries go to the head, so the built-in ones are found by counting from the end, and
 * DeleteCsys refuses them to keep that true. Names pass through UniqueName when an entry is added
 * or renamed. Those from a file are first read into a list of their own and then taken in by
 * MergeCsysList.
 */
#include "CmdTargets/part/CsysMan.h"

#include "CmdTargets/part/PlaneMan.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/base/text/text.h"
#include "objects/UniqueName.h"

namespace {

constexpr int kRecordBytes = 236;

// MergeCsysList knows the built-in entries of a file by these names, so Reset has to take them
// from the same place.
std::string WcsName() { return text_Utf8ToCp1252(appsup_Text({62591, "WCS"})); }
std::string McsName() { return text_Utf8ToCp1252(appsup_Text({62592, "MCS"})); }

void WriteRecord(const CsysRecord &csys, OutputFile &file) {
  archive_WriteText(csys.name, kUniqueNameBytes, file);
  archive_WriteFlag(csys.displayed, file);
  archive_WriteAll(file, csys.color.red, csys.color.green, csys.color.blue);
  archive_WriteFlag(csys.snapshot, file);
  archive_Write(csys.frame, file);
}

// Reads the fields in the order in which WriteRecord puts them. A frame with a number that is not
// finite fails the whole read.
Status ReadRecord(InputFile &file, CsysRecord &csys) {
  QX_TRY(archive_ReadText(csys.name, kUniqueNameBytes, file));
  QX_TRY(archive_ReadFlag(csys.displayed, file));
  QX_TRY(archive_ReadAll(file, csys.color.red, csys.color.green, csys.color.blue));
  QX_TRY(archive_ReadFlag(csys.snapshot, file));
  QX_TRY(archive_Read(csys.frame, file));
  return frame_IsFinite(csys.frame) ? Status::Ok : Status::ReadFailed;
}

}  // namespace

// With Z up and the grid's origin at (3, 4, 5), the foot is (0, 0, 5) and the eye (0, 0, 15).
LookAt csys_GetView(const CoordFrame &frame, const ConstructionGrid &grid) {
  constexpr double kEyeDistance = 10;
  const Vec3 z = UnitOrZero(frame.axes.z);
  const Vec3 foot = z * Dot(grid.frame.origin, z);  // a plane seen from its edge may cross Z far away
  return {foot + z * kEyeDistance, foot, UnitOrZero(frame.axes.y)};
}

// The list is emptied first, or the old names would force new ones on the built-in entries. WCS is
// added before MCS because each goes to the head.
void CCsysMan::Reset(RgbColor wcsColor) {
  worldColor = wcsColor;
  list.clear();
  AddCsys({.name = WcsName(), .color = wcsColor});
  AddCsys({.name = McsName(), .color = {0, 255, 0}});
}

Csys *CCsysMan::GetCsysAt(int index) const { return index >= 0 && index < GetCount() ? list[index].get() : nullptr; }

// Moves the index of every older entry up by one.
Csys &CCsysMan::AddCsys(CsysRecord record) {
  record.name = UniqueName(record.name);
  return **list.insert(list.begin(), MakeOwned<Csys>(std::move(record)));
}

// The entry's own name does not count as taken, so renaming it to the same name changes nothing.
void CCsysMan::RenameCsys(int index, std::string_view name) {
  if (Csys *csys = GetCsysAt(index)) csys->name = UniqueName(name, csys);
}

bool CCsysMan::DeleteCsys(int index) {
  if (!GetCsysAt(index)) return false;
  // With five entries MCS is at 3, so 3 and 4 are refused.
  if (index >= GetMcsIndex()) {
    appsup_ShowMessage({62333, "Cannot delete the World Coordinate System!"});
    return false;
  }
  list.erase(list.begin() + index);
  return true;
}

// When appending, the built-in entries of the file are dropped, and the others end up in front of
// ours in reverse order.
void CCsysMan::MergeCsysList(ListMerge merge, CsysList stored) {
  if (stored.empty()) return;
  if (merge == ListMerge::Replace) {
    Reset(worldColor);
    std::ranges::reverse(stored);  // each goes to the head, and the file's order is to stay
  }
  for (const Owned<Csys> &csys : stored) {
    Csys *builtIn = csys->name == WcsName() ? list.back().get() : csys->name == McsName() ? &GetMcs() : nullptr;
    if (!builtIn) {
      AddCsys(*csys);
    } else if (merge == ListMerge::Replace) {
      // Assigns the record part alone, so the built-in object stays the same one and pointers to
      // it stay good.
      static_cast<CsysRecord &>(*builtIn) = *csys;
    }
  }
}

Status CCsysMan::WriteChunk(OutputFile &file) const {
  archive_WriteCount(GetCount(), file);
  for (const Owned<Csys> &csys : list) WriteRecord(*csys, file);
  return file.status();
}

// `stored` is assigned only after the last record was read, so a failure leaves it as it was.
Status CCsysMan::ReadChunk(InputFile &file, CsysList &stored) {
  int count = 0;
  QX_TRY(archive_ReadCount(count, kRecordBytes, file));
  CsysList read;
  while (count-- > 0) QX_TRY(ReadRecord(file, *read.emplace_back(MakeOwned<Csys>(CsysRecord{}))));
  stored = std::move(read);
  return Status::Ok;
}

// The views point into the names in the list, so it must not change before the new name is made.
std::string CCsysMan::UniqueName(std::string_view wanted, const Csys *renamed) const {
  std::vector<std::string_view> taken;
  for (const Owned<Csys> &csys : list) {
    if (csys.get() != renamed) taken.push_back(csys->name);
  }
  return names_MakeUnique(wanted, taken);
}
