#include "CmdTargets/files/ToolMan.h"

#include <filesystem>
#include <unordered_set>

#include "CmdTargets/files/RegionMan.h"
#include "CmdTargets/files/ToolLibrary.h"
#include "CmdTargets/part/report.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/util.h"

namespace {

// One that is not where its path says may lie beside the library.
Owned<Trace> ReadProfile(const std::string &library, std::string path, PartModel &part) {
  if (!util_FileExists(path)) path = std::filesystem::path(library).parent_path() / path;
  TraceList curves;
  if (!util_FileExists(path) || CRegionMan(part).ImportCurveList(path, curves) != Status::Ok) return nullptr;
  return std::move(curves.head->trace);
}

void AppendNewTools(ToolList read, ToolList &tools, ToolLibraryCounts &counts) {
  std::unordered_set<std::string> names;
  for (const ToolEntry &tool : tools) names.insert(Tool_Record(tool).name);
  while (Owned<ToolEntry> tool = bslist_PopHead(read)) {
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
  return {0, "%1 lines of the library gave no tool.", {std::to_string(count)}};
}

Status CToolMan::ReadToolLibrary(const std::string &path, ToolLibraryCounts &counts) {
  InputFile file;
  QX_TRY(file.Open(path));
  const auto readProfile = [&](const std::string &profile) { return ReadProfile(path, profile, part); };
  ToolList read;
  ToolLibraryCounts counted;
  QX_TRY(status_Guard([&] { return toollibrary_Read(file, readProfile, read, counted.faultyLines); }));
  AppendNewTools(std::move(read), part.tools, counted);
  counts = counted;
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

bool CToolMan::ReplaceByUsualTools() {
  if (part.tools.empty()) return false;
  ToolList before = std::move(part.tools);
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
  if (foundTools || reasons.remarks.empty())
    appsup_ShowMessage(counts.duplicates == 0 ? loaded : loadedSome, MessageIcon::Information);
  if (reasons.remarks.size() > kMostReasons) reasons.remarks.resize(kMostReasons);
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
  const bool written =
      file.Open(path) == Status::Ok && toollibrary_Write(file, part.tools) == Status::Ok && file.Commit() == Status::Ok;
  if (!written) return report_Error(Status::WriteFailed, path);
  appsup_ShowMessage({62016, "%1 tools successfully written to library.", {std::to_string(bslist_Count(part.tools))}},
                     MessageIcon::Information);
  return Status::Ok;
}
