/*
 * Brings curves into the part, writes the displayed ones to a region file, and gives curves to
 * operations as a text file says. An import is read completely into an ImportedPart and its unit
 * checked before the part is touched. Associations are parsed into words, then all checked against
 * the part, and only then applied, so that an error in the file changes nothing.
 */
#include "CmdTargets/files/RegionMan.h"

#include <filesystem>

#include "CmdTargets/files/FileMan.h"
#include "CmdTargets/files/JoinedCurves.h"
#include "CmdTargets/part/refusals.h"
#include "CmdTargets/part/report.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/anytext.h"
#include "cfiles/base/text/text.h"
#include "cfiles/trace/RegionFile.h"

namespace {

// ".mrg" and ".MRG" pass, ".Mrg" doesn't. A path without an extension would pass too, but
// formats_Find has refused it before.
bool HasExtensionInOneCase(const std::string &path) {
  const std::string extension = std::filesystem::path(path).extension();
  const auto has = [&](char first, char last) {
    return std::ranges::any_of(extension, [&](char c) { return c >= first && c <= last; });
  };
  return !has('a', 'z') || !has('A', 'Z');
}

// The number in a word, without the text behind it, as in "1 outline" or "2;". But "4-7", "2.5" and "1 2" stay whole:
// to take their first number would be to misread them.
std::string NumberOf(std::string_view word) {
  // In "1 outline" the rest is "outline", so "1" is returned; in "2.5" it is ".5", so the word
  // stays whole. Writing the number anew also makes "01" and "1" the same key.
  std::string_view rest = word = MStr_Trimmed(word);
  const std::optional<int> number = text_TakeInt(rest);
  rest = MStr_Trimmed(rest);
  const bool isMore = rest.starts_with('-') || rest.starts_with('.') || rest.find_first_of("0123456789") != rest.npos;
  return number && !isMore ? std::to_string(*number) : std::string(word);
}

void ReadAssociation(std::string line, RegionAssociations &associations) {
  // A line without a separator, or with nothing before it, is skipped.
  const std::size_t keyEnd = line.find_first_of(":=");
  if (keyEnd == 0 || keyEnd == line.npos) return;
  // Assigning an empty list drops what an earlier line gave this operation. "1:=3" followed by
  // "1:=" leaves it with no curves.
  std::vector<std::string> &curves = associations[NumberOf(line.substr(0, keyEnd))] = {};
  std::ranges::replace(line, ',', ' ');
  // Of "1:=3, 4" the key ends at 1 and the values begin at 3, behind both characters of ":="; a
  // single ":" or "=" is skipped as one. The comma has become a space, so the words are "3" and
  // "4".
  std::string_view values = std::string_view(line).substr(keyEnd + (line.compare(keyEnd, 2, ":=") == 0 ? 2 : 1));
  for (std::string_view word; !(word = MStr_TakeWord(values)).empty();) curves.push_back(NumberOf(word));
}

// These return null if the word is no number, or nothing has that number.

MopRecord *OperationOf(const std::string &word, const PartModel &part) {
  // A word that is no number becomes 0 and so finds nothing. "1" is the operation at position 0.
  const int number = text_ParseInt(word).value_or(0);
  const Owned<MopRecord> *op = number > 0 ? ring_GetAt(part.GetOperationRing(), number - 1) : nullptr;
  return op ? op->get() : nullptr;
}

const MGraphic *CurveOf(const std::string &word, const PartModel &part) {
  const int number = text_ParseInt(word).value_or(0);
  const MGraphic *curve = number > 0 ? part.database.GetCurveAt(number - 1) : nullptr;
  return curve && !curve->IsDeleted() ? curve : nullptr;
}

// Which operation doesn't exist or uses no regions, or which curve doesn't exist, in words for the user; empty if all
// is well.
std::string FindMissing(const RegionAssociations &associations, const PartModel &part) {
  for (const auto &[number, curves] : associations) {
    // An operation without curves isn't checked, just as ApplyRegionAssociations skips it. The two
    // loops must skip the same ones.
    if (curves.empty()) continue;
    const MopRecord *op = OperationOf(number, part);
    if (!op) return appsup_Text({0, "There is no operation %1.", {anytext_ToUtf8(number)}});
    if (!op->regions) return appsup_Text({0, "Operation %1 uses no regions.", {number}});
    for (const std::string &curve : curves) {
      if (!CurveOf(curve, part)) return appsup_Text({0, "There is no curve %1.", {anytext_ToUtf8(curve)}});
    }
  }
  return {};
}

}  // namespace

Status regions_Read(const std::string &path, const PartModel &part, ImportedPart &imported) {
  // Refused before formats_Import, which would show a message.
  if (!formats_Find(path, ImportUse::Curves) || !HasExtensionInOneCase(path)) return Status::BadFileType;
  return formats_Import(part_ImportRequest(part, path, ImportUse::Curves), imported);
}

Status CRegionMan::ImportCurves(const std::string &path, ObjectList &added) {
  const CWaitCursorGuard wait;
  ImportedPart imported;
  QX_TRY(regions_Read(path, part, imported));
  // A file that names no unit is accepted as being in the part's.
  if (imported.units && imported.units != part.GetUnitMode()) return appsup_ReportError(Status::UnitsMismatch);
  // Only curves are added, so the surfaces' attributes must be gone before the layers are made.
  imported.surfaceAttributes.clear();
  part_AddImportLayers(imported, part);
  JoinedCurves joined = part_AddJoinedCurves(imported, part);
  added = std::move(joined.added);
  part.UpdateAllViews(HintCurvesImported);
  part.UpdateAllViews(HintDrawObjects, added);
  part_TellDoublesLeftOut(joined.doublesLeftOut);
  formats_Tell(imported.notes);
  return Status::Ok;
}

Status CRegionMan::ExportRegions(const std::string &path) const {
  // Must live until the file is written, not just until the curves are gathered.
  const StockMode::Pause usersVisibility(part.stockMode);
  const ObjectList displayed = part.database.GetDisplayedCurves();
  if (displayed.empty()) return Refuse({0, "All curves are on hidden layers, so there is nothing to export."});
  const LentCurves curves(displayed);
  const Status status = trace_WriteRegionFile(path, curves.GetTraces());
  return status == Status::Ok ? status : report_Error(status, path);
}

Status regions_ReadAssociations(InputFile &file, RegionAssociations &associations) {
  std::string_view line;
  // Empty lines before the heading are skipped; a file that ends before it returns the status of
  // the failed read.
  do {
    QX_TRY(file.ReadLine(line));
  } while (MStr_Trimmed(line).empty());
  if (MStr_TakeWord(line) != "[RegionAssociations]") return Status::ReadFailed;
  RegionAssociations read;
  // The heading has been taken off the line, so an association may follow it there.
  ReadAssociation(std::string(line), read);
  while (!file.AtEnd()) {
    QX_TRY(file.ReadLine(line));
    ReadAssociation(std::string(line), read);
  }
  associations = std::move(read);
  return Status::Ok;
}

Status CRegionMan::ApplyRegionAssociations(const std::string &path) {
  InputFile file;
  RegionAssociations associations;
  Status status = file.Open(path);
  if (status == Status::Ok) status = regions_ReadAssociations(file, associations);
  if (status != Status::Ok) return report_Error(status, path);
  // Every operation and curve is looked up before the first change, which is why the loop below
  // may use the results without testing for null.
  if (const std::string missing = FindMissing(associations, part); !missing.empty()) {
    appsup_ShowMessage({0, "%1", {missing}}, MessageIcon::Error);
    return Status::NoValidData;
  }
  for (const auto &[number, curves] : associations) {
    if (curves.empty()) continue;
    MopRecord &op = *OperationOf(number, part);
    // A copy of the regions that the operation has, to which the curves are added; the earlier
    // ones stay.
    MopRegions regions = op.regions->traces;
    for (const std::string &curve : curves) regions.push_back(CurveOf(curve, part)->GetTrace());
    mop_SetRegions(op, std::move(regions));
  }
  part.UpdateAllViews(HintRegionsChanged);
  return Status::Ok;
}
