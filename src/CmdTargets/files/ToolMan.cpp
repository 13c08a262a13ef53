/*
 * Merges the tools of a library file into the part and writes the part's tools back out as a
 * library. A library is first read into a list of its own, then compared with the part's tools,
 * and only then are tools with new names moved over, so a failed read leaves the part as it was.
 * Where a name exists on both sides the part's tool stays, and a remark tells how the two differ.
 * The path of a library that gave tools is kept per unit mode, and the methods for the usual tools
 * read from there.
 */
#include "CmdTargets/files/ToolMan.h"

#include <filesystem>
#include <unordered_map>
#include <unordered_set>

#include "CmdTargets/files/ToolLibrary.h"
#include "CmdTargets/files/ToolProfile.h"
#include "CmdTargets/part/report.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"

namespace {

// Finds the drawing of a user-defined mill. If the library was moved together with its drawings, only the end of the
// path is still true: the longest one that leads to a file from the library's folder, or from the folder above. With a
// shorter one the mill could get the shape of another.
std::string FindProfile(const std::string &library, std::string path) {
  const std::filesystem::path folder = std::filesystem::path(library).parent_path();
  if (util_FileExists(path)) return path;
  if (util_FileExists(folder / path)) return folder / path;
  // The path is first tried as written, since a backslash can belong to a file name; only then is
  // it taken as a separator, as in Windows paths.
  std::ranges::replace(path, '\\', '/');
  if (util_FileExists(path)) return path;
  path = std::filesystem::path(path).lexically_normal();
  // For "x/shapes/a.dxf" this tries the whole path, then "shapes/a.dxf", then "a.dxf", each in the
  // library's folder before the one above. `end` looks into `path`, which must not change during
  // the loop.
  for (std::string_view end = path; !end.empty(); MStr_TakeField('/', end)) {
    for (const std::filesystem::path &start : {folder, folder / ".."}) {
      if (util_FileExists(start / end)) return start / end;
    }
  }
  return path;
}

// The part is only read here. If reading a line fails, `tools` and `faultyLines` keep their old
// values, because toollibrary_Read sets them at its very end.
Status ReadLibrary(const std::string &path, const PartModel &part, ToolList &tools, int &faultyLines) {
  InputFile file;
  QX_TRY(file.Open(path));
  const auto readProfile = [&](const std::string &drawing) {
    return toolprofile_Read(FindProfile(path, drawing), part);
  };
  return status_Guard([&] { return toollibrary_Read(file, readProfile, tools, faultyLines); });
}

// Compares only the sizes of the part that cuts: lengths change with every clamping.
bool IsOfOtherSize(const CuttingTool &a, const CuttingTool &b) {
  constexpr double CuttingTool::*kSizes[] = {&CuttingTool::radius, &CuttingTool::cornerRadius, &CuttingTool::taperAngle,
                                             &CuttingTool::tipAngle, &CuttingTool::threadPitch};
  return std::ranges::any_of(kSizes, [&](auto size) { return !bs_IsEqualTol(a.*size, b.*size, kPointTolerance); });
}

// How the two tools differ, in words for the user; empty if they don't. Number 0 means that the library has no numbers.
std::string DifferenceOf(const CuttingTool &kept, const CuttingTool &there) {
  std::string difference;
  // Kept number 3 against 5 in the library gives "T3, there T5"; a differing size is added after a
  // comma.
  if (there.toolNumber != 0 && there.toolNumber != kept.toolNumber) {
    difference =
        appsup_Text({0, "T%1, there T%2", {std::to_string(kept.toolNumber), std::to_string(there.toolNumber)}});
  }
  if (!IsOfOtherSize(kept, there)) return difference;
  return difference + (difference.empty() ? "" : ", ") + appsup_Text({0, "a different size there"});
}

// Names the part's tools that are different in the library. If the library has a name twice, its first tool counts.
void RemarkKeptTools(const ToolList &tools, const ToolList &library) {
  constexpr int kMostNames = 20;
  std::unordered_map<std::string, const CuttingTool *> unseen;
  for (const ToolEntry &tool : tools) unseen.emplace(Tool_Record(tool).name, &Tool_Record(tool));
  std::string names;
  int count = 0;
  for (const ToolEntry &tool : library) {
    const CuttingTool &there = Tool_Record(tool);
    // Taking the name out of the map makes a second library tool of that name find nothing, so it
    // is not compared.
    const auto kept = unseen.extract(there.name);
    const std::string difference = kept ? DifferenceOf(*kept.mapped(), there) : "";
    // The count goes on past the limit: with 23 differing tools, 20 are named and "and 3 more"
    // follows.
    if (difference.empty() || ++count > kMostNames) continue;
    names += (names.empty() ? "" : ", ") + text_Cp1252ToUtf8(there.name) + " (" + difference + ")";
  }
  if (count > kMostNames) names += appsup_Text({0, ", and %1 more", {std::to_string(count - kMostNames)}});
  if (count > 0) remarks_Add({0, "The part keeps these tools, which are different in the tool library: %1.", {names}});
}

void AppendNewTools(ToolList read, ToolList &tools, ToolLibraryCounts &counts) {
  std::unordered_set<std::string> names;
  for (const ToolEntry &tool : tools) names.insert(Tool_Record(tool).name);
  while (Owned<ToolEntry> tool = bslist_PopHead(read)) {
    // The set also takes in each name just added. If the part has A and the library A, B, B, one
    // tool is added and two count as duplicates.
    if (names.insert(Tool_Record(*tool).name).second) {
      bslist_Append(std::move(tool), tools);
      ++counts.added;
    } else {
      ++counts.duplicates;
    }
  }
}

}  // namespace

UserText toolman_FaultyLinesText(int count) {
  return {0, "Lines of the library without a valid tool: %1.", {std::to_string(count)}};
}

Status CToolMan::ReadToolLibrary(const std::string &path, ToolLibraryCounts &counts) {
  ToolList read;
  ToolLibraryCounts counted;
  QX_TRY(ReadLibrary(path, part, read, counted.faultyLines));
  // Must come before the next step, which empties `read` and puts its tools among those of the
  // part.
  RemarkKeptTools(part.tools, read);
  AppendNewTools(std::move(read), part.tools, counted);
  counts = counted;
  // A library with nothing but duplicates is remembered too; one without a valid tool doesn't
  // replace the remembered path.
  if (counts.added + counts.duplicates > 0) part.settings.toolLibrary[part.GetUnitMode()] = path;
  part.UpdateAllViews(HintToolListChanged);
  return Status::Ok;
}

void CToolMan::ReadUsualTools() {
  const RemarkCollector unheard;
  const std::string library = part.settings.toolLibrary[part.GetUnitMode()];
  if (ToolLibraryCounts counts; !library.empty() && ReadToolLibrary(library, counts) != Status::Ok) {
    appsup_LogWrite("Cannot read the tool library " + library);
  }
}

void CToolMan::CompareWithUsualTools() {
  const std::string library = part.settings.toolLibrary[part.GetUnitMode()];
  ToolList read;
  int faultyLines = 0;
  // The collector lives only while the file is read, so the remark about differing tools, made
  // after it, is not swallowed.
  const auto readUnheard = [&] {
    const RemarkCollector unheard;
    return ReadLibrary(library, part, read, faultyLines);
  };
  if (!library.empty() && readUnheard() == Status::Ok) RemarkKeptTools(part.tools, read);
}

bool CToolMan::ReplaceByUsualTools() {
  if (part.tools.empty()) return false;
  // With the part's list emptied first, no old name can hold back a tool of the library. The old
  // entries stay alive in `before` until the outcome is known.
  ToolList before = std::move(part.tools);
  // On success the old tools are destroyed on return, so a pointer to one of them must not remain.
  // On failure the same entries come back, and the pointer is valid again.
  ToolEntry *chosen = std::exchange(part.currentTool, nullptr);
  ReadUsualTools();
  if (!part.tools.empty()) return true;
  part.tools = std::move(before);
  part.currentTool = chosen;
  part.UpdateAllViews(HintToolListChanged);
  return false;
}

Status CToolMan::LoadToolLibrary(const std::string &path) {
  constexpr std::size_t kMostReasons = 10;  // more would not fit on a screen
  ToolLibraryCounts counts;
  RemarkCollector reasons;
  if (const Status status = ReadToolLibrary(path, counts); status != Status::Ok) return report_Error(status, path);
  const std::vector numbers{std::to_string(counts.added), std::to_string(counts.duplicates)};
  const UserText loaded{62014, "%1 tools successfully loaded from library.", numbers};
  const UserText loadedSome{62015, "%1 tools successfully loaded from library. %2 duplicates not loaded.", numbers};
  const bool foundTools = counts.added + counts.duplicates > 0;
  // If no tool was found but remarks tell why, the message of 0 loaded tools is left out.
  if (foundTools || reasons.remarks.empty())
    appsup_ShowMessage(counts.duplicates == 0 ? loaded : loadedSome, MessageIcon::Information);
  // The last remark always stays, for it may name tools of the part.
  if (reasons.remarks.size() > kMostReasons)
    reasons.remarks.erase(reasons.remarks.begin() + kMostReasons - 1, reasons.remarks.end() - 1);
  // Inserted after the trimming, so it isn't cut off: 14 remarks become the first 9 and the last,
  // and this line makes 11.
  if (counts.faultyLines > 0)
    reasons.remarks.insert(reasons.remarks.begin(), {toolman_FaultyLinesText(counts.faultyLines)});
  remarks_Show(reasons.remarks);
  return Status::Ok;
}

bool CToolMan::CheckHasTools() const {
  if (part.tools.empty())
    appsup_ShowMessage({62013, "No tools found!  Please create tools before attempting to save."});
  return !part.tools.empty();
}

Status CToolMan::SaveToolLibrary(const std::string &path) const {
  if (!CheckHasTools()) return Status::BadArgument;
  OutputFile file;
  // Commit is reached only after the whole list was written; a failure at any of the three steps
  // is reported as a failed write.
  const bool written =
      file.Open(path) == Status::Ok && toollibrary_Write(file, part.tools) == Status::Ok && file.Commit() == Status::Ok;
  if (!written) return report_Error(Status::WriteFailed, path);
  appsup_ShowMessage({62016, "%1 tools successfully written to library.", {std::to_string(bslist_Count(part.tools))}},
                     MessageIcon::Information);
  return Status::Ok;
}
