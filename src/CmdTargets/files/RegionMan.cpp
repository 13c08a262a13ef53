#include "CmdTargets/files/RegionMan.h"

#include <filesystem>

#include "CmdTargets/files/FileMan.h"
#include "CmdTargets/part/report.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceChains.h"

namespace {

bool HasExtensionInOneCase(const std::string &path) {
  const std::string extension = std::filesystem::path(path).extension();
  const auto has = [&](char first, char last) {
    return std::ranges::any_of(extension, [&](char c) { return c >= first && c <= last; });
  };
  return !has('a', 'z') || !has('A', 'Z');
}

// Each point carries the number of its piece through the joining.
void NumberPieces(TraceList &curves) {
  std::uint64_t number = 0;
  for (TraceListNode &node : curves) {
    for (TracePoint &point : *node.trace) point.spare = number;
    ++number;
  }
}

// A piece beyond the attributes gets those of an object without a record.
ImportAttributes TakeAttributesOfFirstPieces(TraceList &curves, const ImportAttributes &attributes) {
  ImportAttributes found;
  for (TraceListNode &node : curves) {
    const std::uint64_t number = node.trace->front().spare;
    found.push_back(number < attributes.size() ? attributes[number] : RhinoObjectInfo{.colorByLayer = true});
    for (TracePoint &point : *node.trace) point.spare = 0;
  }
  return found;
}

// Two pieces have met within the tolerance, and each has brought its own end. There is no line between them.
void CloseSeams(TraceList &curves) {
  for (TraceListNode &node : curves) {
    if (trace_GetLength(*node.trace) <= kPointTolerance) continue;
    Vec3 last = trace_FirstPosition(*node.trace);
    for (TracePoint &point : *node.trace) {
      const Vec3 own = point.position;
      if (Distance(last, own) <= kPointTolerance) point.position = last;
      last = own;
    }
    trace_RemoveDegenerateElements(node.trace);
  }
}

int NumberOf(std::string_view word) { return text_TakeInt(word).value_or(0); }

void ReadAssociation(std::string line, RegionAssociations &associations) {
  const std::size_t keyEnd = line.find_first_of(":=");
  if (keyEnd == 0 || MStr_Trimmed(line).empty()) return;
  std::vector<int> &curves = associations[NumberOf(line)] = {};
  if (keyEnd == line.npos) return;
  std::ranges::replace(line, ',', ' ');
  std::string_view values = std::string_view(line).substr(keyEnd + (line.compare(keyEnd, 2, ":=") == 0 ? 2 : 1));
  for (std::string_view word; !(word = MStr_TakeWord(values)).empty();) curves.push_back(NumberOf(word));
}

// In the user's words; empty when all exist.
std::string FindMissing(const RegionAssociations &associations, const PartModel &part) {
  for (const auto &[number, curves] : associations) {
    if (curves.empty()) continue;
    const Owned<MopRecord> *op = number > 0 ? ring_GetAt(part.GetOperationRing(), number - 1) : nullptr;
    if (!op) return appsup_Text({0, "There is no operation %1.", {std::to_string(number)}});
    if (!(*op)->regions) return appsup_Text({0, "Operation %1 takes no regions.", {std::to_string(number)}});
    for (const int curveNumber : curves) {
      const MGraphic *curve = curveNumber > 0 ? part.database.GetCurveAt(curveNumber - 1) : nullptr;
      if (!curve || curve->IsDeleted()) return appsup_Text({0, "There is no curve %1.", {std::to_string(curveNumber)}});
    }
  }
  return {};
}

}  // namespace

ObjectList part_AddJoinedCurves(TraceList curves, const ImportAttributes &attributes, PartModel &part) {
  if (!attributes.empty()) NumberPieces(curves);
  tracegraph_ResolveCrossings(kPointTolerance, curves);
  const ImportAttributes joined = attributes.empty() ? attributes : TakeAttributesOfFirstPieces(curves, attributes);
  CloseSeams(curves);
  return part.database.AddTraces(std::move(curves), joined);
}

Status CRegionMan::Read(const std::string &path, ImportedPart &imported) const {
  if (!formats_Find(path, ImportUse::Curves) || !HasExtensionInOneCase(path)) return Status::BadFileType;
  return formats_Import(part_ImportRequest(part, path, ImportUse::Curves), imported);
}

Status CRegionMan::ImportCurves(const std::string &path) {
  const CWaitCursorGuard wait;
  lastImportFolder = path.substr(0, bs_DirPartLength(path));
  if (const PartFormat *format = formats_Find(path, ImportUse::Curves)) lastImportFormat = format;
  ImportedPart imported;
  QX_TRY(Read(path, imported));
  if (imported.units && imported.units != part.GetUnitMode()) return appsup_ReportError(Status::UnitsMismatch);
  imported.surfaceAttributes.clear();
  part_AddImportLayers(imported, part);
  const ObjectList added = part_AddJoinedCurves(std::move(imported.curves), imported.curveAttributes, part);
  part.UpdateAllViews(HintCurvesImported);
  part.UpdateAllViews(HintDrawObjects, added);
  return Status::Ok;
}

// In any unit, for a profile is scaled to its tool.
Status CRegionMan::ImportCurveList(const std::string &path, TraceList &curves) const {
  ImportedPart imported;
  QX_TRY(Read(path, imported));
  curves = std::move(imported.curves);
  return Status::Ok;
}

Status CRegionMan::ExportRegions(const std::string &path) const {
  const LentCurves curves(part.database.GetObjects(kAllCurves));
  const Status status = trace_WriteRegionFile(path, curves.GetTraces());
  return status == Status::Ok ? status : report_Error(status, path);
}

Status regions_ReadAssociations(InputFile &file, RegionAssociations &associations) {
  std::string_view line;
  do {
    QX_TRY(file.ReadLine(line));
  } while (MStr_Trimmed(line).empty());
  if (MStr_TakeWord(line) != "[RegionAssociations]") return Status::ReadFailed;
  RegionAssociations read;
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
  if (const std::string missing = FindMissing(associations, part); !missing.empty()) {
    appsup_ShowMessage({0, "%1", {missing}}, MessageIcon::Error);
    return Status::NoValidData;
  }
  for (const auto &[number, curves] : associations) {
    if (curves.empty()) continue;
    MopRecord &op = **ring_GetAt(part.GetOperationRing(), number - 1);
    MopRegions regions = op.regions->traces;
    for (const int curveNumber : curves) regions.push_back(part.database.GetCurveAt(curveNumber - 1)->GetTrace());
    mop_SetRegions(op, std::move(regions));
  }
  part.UpdateAllViews(HintRegionsChanged);
  return Status::Ok;
}
