/*
 * Brings part files, partners' jobs and other geometry into the part, and writes the part, its
 * surfaces or its cut stock to files. Whatever is opened is first read into an object of its own,
 * so a file that can't be read changes nothing in the part. InstallPart() and InstallImport() then
 * agree on the unit, let MakeRoom() remove what is overwritten, and add what is new: geometry
 * before the operations that point to it, and tools before the operations that use them. A
 * knowledge base takes its own way, but shares InstallMachining() with the part file.
 */
#include "CmdTargets/files/FileMan.h"

#include <cstdlib>
#include <filesystem>

#include "CmdTargets/files/JoinedCurves.h"
#include "CmdTargets/files/ToolMan.h"
#include "CmdTargets/operations/LeftoverFeeds.h"
#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/RotarySetup.h"
#include "CmdTargets/part/StockZeros.h"
#include "CmdTargets/part/report.h"
#include "KVBBatchJob/KVBBatchJob.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/mesh/meshstl.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/toolpath/files/clsunit.h"

namespace {

// Runs the writing under a wait cursor and reports a failure with the path. A file that can't be
// opened counts as WriteFailed, so callers needn't tell the two apart.
Status ReportWriting(const std::string &path, const std::function<Status()> &write) {
  const CWaitCursorGuard wait;
  const Status status = status_Guard(write);
  if (status == Status::Ok) return status;
  return report_Error(status == Status::CannotOpenFile ? Status::WriteFailed : status, path);
}

// Merges into a temporary body with the unit and source of the part. The part keeps its separate
// surfaces.
Status WriteAsOneBody(const std::string &path, const Geom &geom) {
  Owned<Mesh> merged;
  QX_TRY(geom_MergeMeshes(geom, merged));
  const Owned<Geom> body = geom_Create(geom.metric, geom.source);
  geom_AddMesh(std::move(merged), *body);
  return geom_WriteStlBinary(path, *body);
}

// Converts the toolpaths that were read from CL text to the part's unit. Earlier versions kept the unit of the text.
void ConvertTexts(bool metric, const OperationRing &operations) {
  for (const Owned<MopRecord> &op : operations) {
    if (op->type == MopType::ReversePostMilling && op->toolpath) cls_ConvertToUnit(metric, *op->toolpath);
  }
}

std::string WhatAJobLacks(Status status) {
  if (status == kJobHasNoPart) return appsup_Text({0, "The job or its part cannot be read."});
  if (status == kJobHasNoTool) return appsup_Text({0, "The job describes no valid tool."});
  if (status == kJobHasNoOperation)
    return appsup_Text({0, "The operation of the job, its levels or its regions cannot be read."});
  return report_Text(status);
}

// Asks for a stock, for without one the next roughing would start from a box round the part.
UserText WhatAStockLacks(Status status) {
  if (status == Status::CannotOpenFile)
    return {0, "Please define the stock.  The job's stock is missing, because its file cannot be opened."};
  return {0,
          "Please define the stock.  The job's stock is missing, because it has an impossible value or no triangles."};
}

std::string UnitsText(const PartModel &part) { return appsup_Text({0, part.IsMetric() ? "millimeters" : "inches"}); }

// Names the unit in which a file was read. If it is wrong, the file must be read again, because solids are scaled while
// they are read.
void RemarkUsualUnits(const PartModel &part) {
  remarks_Add({0,
               "The file was read in %1, the unit of new parts.  If that is wrong, choose the other unit in Part > "
               "Part Units, then File > New, and open the file again.",
               {UnitsText(part)}});
}

// Asks for a stock, for without one the next roughing would start from a box round the part, and other operations would
// cut through the solid block at rapid.
void RemarkLostStock(const PartModel &part) {
  // An operation that sets the zero stays in the ring and keeps the zero where it was. Without one
  // the zero falls back to the origin of the new part, so the user needs another text.
  const auto setsZero = [](const Owned<MopRecord> &op) { return op->type == MopType::SetMcs; };
  remarks_Add(
      {0,
       std::ranges::any_of(part.GetOperationRing(), setsZero)
           ? "Set the stock and the zero again before you generate.  The operations are still there, but the stock was "
             "removed with the last part, and the zero is where it was."
           : "Set the stock again, and check where the zero is, before you generate.  The operations are still there, "
             "but the stock was removed with the last part, and the zero is now the origin of the new part."});
}

void NameLayersOf(const ImportedLayerTable &table, ImportAttributes &attributes) {
  for (RhinoObjectInfo &info : attributes) {
    // A name that the file gave to the object itself goes before that of its level. If the table
    // lacks the level, the name stays empty.
    if (!info.layerName.empty()) continue;
    const auto layer = std::ranges::find(table, info.level, &ImportLayerRecord::index);
    if (layer != table.end()) info.layerName = layer->name;
  }
}

void AddLevelLayers(ImportAttributes &attributes, PartModel &part) {
  for (RhinoObjectInfo &info : attributes) {
    // Level 0 gets no layer, and its objects keep the name they have.
    if (info.level == 0) continue;
    info.layerName = "Level " + std::to_string(info.level);
    // Objects of one level share a layer: the first on level 3 makes "Level 3", and later ones, or
    // a later import, find it.
    if (part.layerMan.FindLayerByName(info.layerName)) continue;
    part.layerMan.AddLayer({.name = info.layerName, .color = part.settings.layerColor, .fromImport = true});
  }
}

// Whether the next roughing can take over the tool and feeds of this operation. With a drill or a thread mill it would
// be refused.
bool CutsWithPlainMill(const MopRecord &op) {
  // GoOnFromLastMill() dereferences the feeds of an operation that passes, so they are tested
  // here.
  return op.feeds && operations_AcceptsTool(*operations_Find(MopType::HorizontalRoughing), op.tool);
}

// Gives the stock a file for its simulation. Without a temporary folder the stock gets none, and can't be simulated.
void GiveOwnFile(StockRecord &stock) {
  std::string path;
  stock_SetFile(stock, MakeStockFileName(path) == Status::Ok ? path : kStockWithoutFile);
}

}  // namespace

// The unit is that of the part. OpenGeometry() replaces it by UsualUnits(), because the part may
// be about to take another one.
ImportRequest part_ImportRequest(const PartModel &part, const std::string &path, ImportUse use) {
  return {path, use, part.GetUnitMode(), part.settings.partTol};
}

void part_AddImportLayers(ImportedPart &imported, PartModel &part) {
  part.layerMan.MergeImportedLayers(imported.layers);
  for (ImportAttributes *attributes : {&imported.surfaceAttributes, &imported.curveAttributes}) {
    // Level layers are made just for a file without a layer table. With a table, an object on an
    // unknown level stays without a name.
    if (imported.layers.empty()) {
      AddLevelLayers(*attributes, part);
    } else {
      NameLayersOf(imported.layers, *attributes);
    }
  }
}

// Opening.

Status CFileMan::OpenPart(const std::string &path, Overwrite overwrite, Completeness &completeness) {
  Warnings warnings;
  if (bs_HasExtension(path, kPartFileExtension)) {
    QX_TRY(OpenPartFile(path, overwrite, warnings));
  } else if (bs_HasExtension(path, kPartnerJobExtension)) {
    // A job takes no choice of what to overwrite: it is installed with the default, which replaces
    // geometry and operations.
    QX_TRY(OpenPartnerJob(path, warnings));
  } else {
    QX_TRY(OpenGeometry(path, overwrite, warnings));
  }
  // A failed open has returned before this point, so its warnings aren't shown, and completeness
  // keeps the caller's value.
  appsup_LogWrite("Loaded part " + path);
  for (const UserText &warning : warnings) appsup_ShowMessage(warning);
  completeness = warnings.empty() ? Completeness::Whole : Completeness::Incomplete;
  return Status::Ok;
}

// What is added to a part must fit its unit, so the unit of new parts counts only if nothing
// stays.
UnitMode CFileMan::UsualUnits(Overwrite overwrite) const {
  return overwrite.All() ? part.settings.modelUnits : part.GetUnitMode();
}

Status CFileMan::OpenPartFile(const std::string &path, Overwrite overwrite, Warnings &warnings) {
  PartFileContents contents;
  QX_TRY(ReadPart(path, kWholePart, UsualUnits(overwrite), contents));
  if (contents.lost) warnings = {{63005, "Could not be read from the file: %1", {partfile_NameLost(contents)}}};
  // A file without a list of posted programs gets one made from its operations, under the file's
  // name without folder and extension. This must precede InstallPart(), which would otherwise
  // discard the output of the operations.
  if (!contents.posted) {
    contents.posted = PostedPrograms(contents.operations, std::filesystem::path(path).stem());
  }
  return InstallPart(std::move(contents), overwrite);
}

Status CFileMan::OpenGeometry(const std::string &path, Overwrite overwrite, Warnings &warnings) {
  ImportRequest request = part_ImportRequest(part, path, ImportUse::Part);
  request.units = UsualUnits(overwrite);
  ImportedPart imported;
  QX_TRY(formats_Import(request, imported));
  warnings = formats_WarningsOf(imported);
  // These values are taken beforehand, because InstallImport() consumes the import and may change
  // the part's unit and its number of objects.
  const std::vector<UserText> notes = imported.notes;
  const bool isNamed = imported.units.has_value();
  const int holes = imported.holes;
  const bool isNew = overwrite.geometry || part.GetObjectCount() == 0;
  const UnitMode before = part.GetUnitMode();
  QX_TRY(InstallImport(std::move(imported), overwrite));
  // Notes that the part may still be converted, which LoadKnowledgeBase() asks later. It holds
  // only if the file's geometry isn't mixed with older geometry.
  if (isNew && formats_IsConverted(path)) part.setup.convertible = part.GetUnitMode();
  formats_Tell(notes);
  if (holes > 0) remarks_Add({0, "%1 faces missing", {std::to_string(holes)}});
  // A remark is due if nobody chose the new unit: the file named none, and the part changed to
  // that of new parts.
  if (!isNamed && part.GetUnitMode() != before) RemarkUsualUnits(part);
  FitToolsToUnits(before, overwrite);
  return Status::Ok;
}

// Replaces the tools if the part got another unit, or says that they stay: a 1/2 inch mill is then one of 0.5 mm.
void CFileMan::FitToolsToUnits(UnitMode before, Overwrite overwrite) {
  if (part.GetUnitMode() == before) return;
  // The tools are replaced only if everything is overwritten, since operations that stay still use
  // them. If the library can't replace them, the remark is made as well.
  if (!overwrite.All() || !CToolMan(part).ReplaceByUsualTools()) RemarkUnitsOfTools();
}

void CFileMan::RemarkUnitsOfTools() const {
  if (part.tools.empty()) return;
  remarks_Add({0, "The sizes of the tools were not converted: the same numbers are now in %1.", {UnitsText(part)}});
}

void CFileMan::RemarkUnitsOfNewParts() const {
  remarks_Add({0, "From now on, new parts are also in %1.", {UnitsText(part)}});
}

// The regions of the job aren't joined like other curves, because its operation points to them.
Status CFileMan::OpenPartnerJob(const std::string &path, Warnings &warnings) {
  KVBBatchJob job;
  const Status status = status_Guard([&] { return KVBBatchJob_Run(path, job); });
  // Nothing in the part has changed yet, so a job that can't be read leaves it alone.
  if (status != Status::Ok) return report_Error(Status::LoadFailed, WhatAJobLacks(status));
  ImportedPart imported{.units = UnitMode::Millimetre, .geom = std::move(job.part)};
  warnings = formats_WarningsOf(imported);
  // A job without its stock is still opened. The user gets a warning, and the part counts as
  // incomplete.
  if (job.stockStatus != Status::Ok) warnings.push_back(WhatAStockLacks(job.stockStatus));
  const UnitMode before = part.GetUnitMode();
  QX_TRY(InstallImport(std::move(imported), {}));
  FitToolsToUnits(before, {});
  // The regions come after InstallImport(), which empties the database, and before the operation
  // that points to them.
  part.database.AddTraces(std::move(job.regions));
  part.UpdateAllViews(HintCurvesImported);
  if (job.stock) GiveOwnFile(*job.stock);
  // Set after the import as well, for MakeRoom() removes the stock. If the job has none, this
  // passes null and the part stays without.
  part.simulation.SetStock(std::move(job.stock));
  // Appended after FitToolsToUnits(), which may replace the whole list and would take the job's
  // tool with it.
  part.currentTool = bslist_Append(std::move(job.tool), part.tools);
  part.UpdateAllViews(HintToolsEdited);
  part.SetCurrentOperation(&part.AddOperation(std::move(job.operation)));
  return Status::Ok;
}

Status CFileMan::ReadPart(const std::string &path, PartChunks chunks, UnitMode usualUnits, PartFileContents &contents) {
  const CWaitCursorGuard wait;
  InputFile file;
  if (file.Open(path) != Status::Ok) return report_Error(Status::CannotOpenFile, path);
  const Status status = status_Guard([&] { return partfile_ReadPart(file, chunks, usualUnits, contents); });
  return status == Status::Ok ? status : appsup_ReportError(status);
}

// Decides whether the file's unit may be taken, but changes nothing: MakeRoom() sets it. A file
// that names no unit has been read in a suitable one and passes.
Status CFileMan::AgreeOnUnits(std::optional<UnitMode> units, Overwrite overwrite) {
  if (!units || units == part.GetUnitMode()) return Status::Ok;
  // If something stays in the part, its numbers would mix with those of another unit, so the file
  // is refused. An empty part has nothing to mix.
  if (!overwrite.All() && !part.IsEmpty()) return appsup_ReportError(Status::UnitsMismatch);
  // The question is asked only if the environment variable is set. Otherwise the part takes the
  // new unit without asking.
  const bool agreed = !std::getenv("QRX_PROMPT_UNITSCHANGE") ||
                      appsup_Ask({63004, "The file is in other units than the part.  Change the part units?"});
  // A refusal by the user isn't reported, for they have just made that choice themselves.
  return agreed ? Status::Ok : Status::UnitsMismatch;
}

namespace {

// Needed for operations parted from their geometry: those that stay when it is replaced, and those
// read from a file that come without the whole of it.
void LeavePart(const OperationRing &operations) {
  for (const Owned<MopRecord> &op : operations) zeros_LeavePart(*op);
}

}  // namespace

bool CFileMan::MakeRoom(std::optional<UnitMode> units, Overwrite overwrite) {
  // Comes first, while the geometry and the stock are still there.
  zeros_NotePlaces(part);
  if (overwrite.geometry || part.GetObjectCount() == 0) part.setup.convertible.reset();
  if (overwrite.geometry) LeavePart(part.GetOperationRing());
  // The views hear of the closing before anything is deleted, so that they can let go of objects
  // that still exist.
  part.UpdateAllViews(HintPartClosing, History::Clear);
  part.SetCurrentOperation(nullptr);
  if (overwrite.All()) part.setup.MakeWay();
  // Set before anything new is added, because ConvertTexts() and others later read the unit from
  // the part.
  part.SetUnitMode(units.value_or(UsualUnits(overwrite)));
  // The operations go before the curves to which they point.
  if (overwrite.operations) part.DeleteAllOperations();
  // The stock goes with the geometry. If that stays, no operation can have lost its stock.
  if (!overwrite.geometry) return false;
  part.database.RemoveObjects(kAllObjects, Force::Yes);
  // Layers are purged after the objects, for only then are those of the old part empty.
  part.layerMan.PurgeEmptyLayers(part.database);
  const bool hadStock = part.simulation.SetStock(nullptr) != nullptr;
  // The operations still here were made for geometry that is gone, so their output no longer
  // holds. If they were overwritten, the ring is empty by now.
  for (const Owned<MopRecord> &op : part.GetOperationRing()) mop_ForgetOutput(*op);
  return hadStock && !part.GetOperationRing().empty();
}

Status CFileMan::InstallImport(ImportedPart imported, Overwrite overwrite) {
  QX_TRY(AgreeOnUnits(imported.units, overwrite));
  // An import brings no operations, so the old ones go only if everything is overwritten. With
  // operations alone chosen, nothing is removed; with geometry alone, the operations stay and may
  // lose their stock.
  if (MakeRoom(imported.units, {.geometry = overwrite.geometry, .operations = overwrite.All()})) RemarkLostStock(part);
  // Must precede the surfaces and curves, because it enters the layer names into the attributes
  // with which they are added.
  part_AddImportLayers(imported, part);
  if (imported.geom) part.database.AddMeshes(std::move(imported.geom->meshes), imported.surfaceAttributes);
  const JoinedCurves joined = part_AddJoinedCurves(imported, part);
  part.UpdateAllViews(HintNewPart);
  part_TellDoublesLeftOut(joined.doublesLeftOut);
  return Status::Ok;
}

// The toolpaths of the file were made without what stays in the part: surfaces, a stock, another frame or rotary axis.
bool CFileMan::HoldsInPart(const PartFileContents &contents, Overwrite overwrite) const {
  // InstallPart() asks this after MakeRoom(), so these are the operations that stay.
  const OperationRing &before = part.GetOperationRing();
  if (part.GetSurfaceCount() > 0 || part.GetStock()) return false;
  if (!before.empty() && part_IsLocalFrame(part.GetOperationMcs(before.back().get()))) return false;
  // If operations are added, the part keeps its machine, and the file's one must have the same
  // rotary axis. A file without a machine passes.
  return overwrite.operations || !contents.machine || rotary_IsSameAxis(*contents.machine, part.machine);
}

Status CFileMan::InstallPart(PartFileContents contents, Overwrite overwrite) {
  QX_TRY(AgreeOnUnits(contents.units, overwrite));
  // The list of posted programs belongs to the file as a whole. Without it InstallMachining()
  // discards the output of the operations read.
  if (!overwrite.All()) contents.posted.reset();
  const bool losesStock = MakeRoom(contents.units, overwrite);
  // No remark if the file brings a stock, because InstallGeometry() puts that in place of the lost
  // one.
  if (losesStock && !contents.stock) RemarkLostStock(part);
  if (part.GetObjectCount() == 0) part.setup.convertible = contents.convertible;
  // Asked before InstallGeometry(), whose surfaces and stock would otherwise count as things that
  // were in the part. A file that doesn't say which point it programs is taken to agree with the
  // settings.
  const bool holds = HoldsInPart(contents, overwrite),
             samePoint =
                 contents.programmedPoint.value_or(part.settings.programmedPoint) == part.settings.programmedPoint;
  for (Owned<MopRecord> &op : contents.operations) {
    // If the toolpaths hold but the programmed point differs, only the operations that depend on
    // that point are outdated.
    if (!holds || (!samePoint && mopedit_DependsOnPoint(*op))) part_Outdate(*op);
  }
  InstallGeometry(contents, overwrite);
  if (overwrite.operations) part.setup.TakeOwnMachine(contents.machine.value_or(part_NewMachine()));
  if (overwrite.All()) part.setup.CutMaterial(contents.stockMaterial);
  if (!overwrite.All()) LeavePart(contents.operations);
  InstallMachining(contents, overwrite.operations ? ListMerge::Replace : ListMerge::Append);
  if (overwrite.operations) GoOnFromLastMill();
  // The file's camera fits the file's geometry. If older geometry stays, an empty camera is passed
  // instead.
  part.UpdateAllViews(HintNewPart, overwrite.geometry ? contents.camera : StoredCamera{});
  if (!overwrite.All()) {
    zeros_FollowStock(part, overwrite.geometry ? Newcomer::Stock : Newcomer::Operations);
  }
  return Status::Ok;
}

void CFileMan::InstallGeometry(PartFileContents &contents, Overwrite overwrite) {
  if (overwrite.geometry && contents.grid) part.planeMan.LoadFromGrid(*contents.grid);
  // The coordinate systems go with the geometry, but the layers are replaced only if the
  // operations are overwritten, too.
  part.csysMan.MergeCsysList(overwrite.geometry ? ListMerge::Replace : ListMerge::Append,
                             std::move(contents.coordinateSystems));
  if (contents.hasOwnLayers) {
    part.layerMan.AddLayers(overwrite.All() ? ListMerge::Replace : ListMerge::Append, std::move(contents.layers));
  }
  part.database.AddObjects(std::move(contents.surfaces));
  part.database.AddObjects(std::move(contents.curves));
  // Comes after the objects, so that it also covers those whose layer the file didn't bring.
  part.database.EnsureLayers();
  // A stock that the part still has goes before that of the file. After overwriting the geometry
  // there is none, and the file's is taken.
  if (!contents.stock || part.GetStock()) return;
  GiveOwnFile(*contents.stock);
  part.simulation.SetStock(std::move(contents.stock));
}

void CFileMan::InstallMachining(PartFileContents &contents, ListMerge merge) {
  if (merge == ListMerge::Replace) {
    // The pointer is cleared before the tools are freed, or it would point to a deleted one. The
    // caller must have deleted the old operations, which point to these tools, too.
    part.currentTool = nullptr;
    Tool_FreeList(part.tools);
  }
  bslist_AppendList(std::move(contents.tools), part.tools);
  // When tools are added, the current one stays. Otherwise the first becomes current, or none if
  // the list is empty.
  if (!part.currentTool) part.currentTool = part.tools.head;
  ConvertTexts(part.IsMetric(), contents.operations);
  for (Owned<MopRecord> &op : contents.operations) leftoverfeeds_RecallLoadedDiameter(part.GetUnitMode(), *op);
  if (contents.posted) {
    part.setup.posted = std::move(*contents.posted);
  } else {
    // Without a list of posted programs nothing tells what the output belongs to, so it is
    // dropped.
    for (Owned<MopRecord> &op : contents.operations) mop_ForgetOutput(*op);
  }
  part.AppendOperations(std::move(contents.operations));
}

// The next operation starts with the tool and the feeds of the last one that mills, for it will cut the same material.
void CFileMan::GoOnFromLastMill() {
  // The last match wins: after a roughing, a finishing with a plain mill and a drilling, the
  // finishing is taken. Without a match, the tool that InstallMachining() chose stays.
  const MopRecord *last = nullptr;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (CutsWithPlainMill(*op)) last = op.get();
  }
  if (!last) return;
  part.currentTool = last->tool;
  part.GetDefaults().feeds = *last->feeds;
}

Status CFileMan::LoadKnowledgeBase(const std::string &path) {
  PartFileContents contents;
  QX_TRY(ReadPart(path, kKnowledgeBase, part.GetUnitMode(), contents));
  // Here a loss is a failure, while OpenPartFile() only warns: the old tools and operations would
  // be replaced by an incomplete set.
  if (contents.lost) return report_Error(Status::ReadFailed, partfile_NameLost(contents));
  if (contents.units != part.GetUnitMode() && part.GetObjectCount() > 0) {
    // An empty convertible equals no unit, so a part that isn't marked as convertible is refused.
    const bool mayFollow = part.setup.convertible == part.GetUnitMode() && part.GetOperationRing().empty();
    if (!mayFollow) return appsup_ReportError(Status::UnitsMismatch);
    // Must precede ConvertTo(), because the factor needs the part's old unit. From inches to
    // millimetres it is 25.4 / 1 = 25.4.
    machine_Scale(kMillimetresPer[part.GetUnitMode()] / kMillimetresPer[*contents.units], part.machine);
    part.ConvertTo(*contents.units);
  }
  part.SetUnitMode(*contents.units);
  // The operations go before InstallMachining() frees the tools to which they point.
  part.DeleteAllOperations();
  // Tools and operations get new ids instead of those in the file, so that loading a file twice
  // doesn't repeat them.
  for (ToolEntry &tool : contents.tools) Tool_Record(tool).id = NextObjectId();
  mop_RenewRingIds(contents.operations);
  part.setup.TakeMachineFrom(contents.machine.value_or(part_NewMachine()));
  LeavePart(contents.operations);
  InstallMachining(contents, ListMerge::Replace);
  part.UpdateAllViews(HintKnowledgeBaseLoaded);
  zeros_FollowStock(part);
  return Status::Ok;
}

Status CFileMan::ReadStock(const std::string &path, Owned<StockRecord> &made) {
  ImportedPart imported;
  QX_TRY(formats_Import(part_ImportRequest(part, path, ImportUse::Stock), imported));
  // A stock isn't converted. If the file names no unit, it was read in that of the part, and
  // passes.
  if (imported.units && imported.units != part.GetUnitMode()) return appsup_ReportError(Status::UnitsMismatch);
  // Taken before the geometry moves into the stock, because the warnings are drawn from the whole
  // import.
  const std::vector<UserText> warnings = formats_WarningsOf(imported);
  Owned<StockRecord> stock;
  const Status status = stock_Create(part.IsMetric(), StockKind::Import, {}, {}, {}, std::move(imported.geom), {}, {},
                                     kStockWithoutFile, stock);
  if (status != Status::Ok) return appsup_ReportError(status);
  // The file is given after the stock was accepted, so a refused one leaves no temporary file
  // behind. Until here, made is untouched.
  GiveOwnFile(*stock);
  made = std::move(stock);
  formats_Tell(imported.notes);
  for (const UserText &warning : warnings) appsup_ShowMessage(warning);
  return Status::Ok;
}

// Writing.

Status CFileMan::WritePart(const std::string &path, PartChunks chunks) {
  return ReportWriting(path, [&] {
    OutputFile file;
    QX_TRY(file.Open(path));
    QX_TRY(partfile_WritePart(file, chunks, part));
    // Commit() comes last: an error before it returns without committing.
    return file.Commit();
  });
}

Status CFileMan::ExportPartStl(const std::string &path, StlForm form) {
  const Geom &geom = part.GetPartGeometry();
  if (form == StlForm::Ascii) return ReportWriting(path, [&] { return geom_WriteStlAscii(path, geom); });
  const int count = geom_CountMeshes(geom);
  // A single surface needs no question. It is asked before ReportWriting(), so that no wait cursor
  // stands over it, and No still writes the surfaces, but separately.
  const bool asOne =
      count > 1 && appsup_Ask({0,
                               "The part has %1 surfaces, and most programs read only the first one of a "
                               "binary STL file.  Write them as one surface?",
                               {std::to_string(count)}});
  return ReportWriting(path, [&] { return asOne ? WriteAsOneBody(path, geom) : geom_WriteStlBinary(path, geom); });
}

Status CFileMan::ExportSimulationStl(const std::string &path) {
  constexpr PerUnit<double> kTolerance{0.01, 0.1};
  // Must succeed before the stock is dereferenced below. If it fails, nothing is written, and the
  // user learns what to do first.
  if (!part.simulation.EnsureModel()) {
    appsup_ShowMessage({0,
                        "First create simulation model by creating a stock model and then turning on stock display in "
                        "the View Bar."});
    return Status::NullReference;
  }
  return ReportWriting(path,
                       [&] { return CutSim_ExportStockStl(kTolerance[part.GetUnitMode()], *part.GetStock(), path); });
}
