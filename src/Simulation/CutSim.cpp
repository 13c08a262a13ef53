/*
 * Sends each request about a stock's model either to the simulation kit or to the height map
 * routines, by the model's kind. Some of the routines are reached through the host table, which
 * CutSim_FillHostTable fills; the others are called directly. Stamps tie it together: loading or
 * saving a state gives the model the state's id, and the first cut after that gives the model and
 * the stepper a fresh one. RestoreModel compares them to see whether a file has to be read. A
 * stepper must be attached before its mode is set, its operation prepared and its moves cut.
 */
#include "Simulation/CutSim.h"

#include "Interfaces/STLInterface.h"
#include "MWorksInterface/MWInterface.h"
#include "Simulation/GbuffTri_Fly.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/util.h"
#include "cfiles/contact/stock/CutEngine.h"
#include "cfiles/contact/stock/StockArchive.h"

namespace {

bool IsKit(const CutSimModel &model) { return model.kind == CutSimKind::Kit; }

// The state keeps its age, or an old one would pass for new.
void MarkLoaded(StockStateFile &state, StockRecord &stock) {
  stock.simulationModel->stamp = state.id;
  stock.loadedState = &state;
}

Status CreateMapModel(int quality, Geom *part, StockRecord &stock, Owned<CutSimModel> &model) {
  model = MakeOwned<CutSimModel>();
  QX_TRY(stock_BuildHeightMap(stock.metric, quality, part, stock, model->heightMap));
  // A builder that reports Ok but leaves no map counts as a bad argument, so later code can rely
  // on the map.
  return model->heightMap ? Status::Ok : Status::BadArgument;
}

Status GetModelBox(const CutSimModel &model, BoundingBox &box) {
  if (IsKit(model)) return MWInterface_GetStockBox(model, box);
  box = GBUFF_BoundsFromBox(model.heightMap->box);
  return Status::Ok;
}

// The part isn't needed here; the parameter is there for the host table. A stock without a model
// has nothing to move.
void TranslateModel(const Geom *, StockRecord &stock, const Vec3 &vector) {
  CutSimModel *model = stock.simulationModel.get();
  if (!model) return;
  if (IsKit(*model)) return MWInterface_TranslateModel(*model, vector);
  GBUFF_Translate(*model->heightMap, vector);
}

// Reads nothing when the state is already in step, or when it has no file; the model then stays as
// it is. A file that failed is remembered by its id: if state 7 can't be read, later calls return
// the same failure at once, until a save gives the record another id.
Status RestoreModel(StockStateFile &state, StockRecord &stock) {
  CutSimModel *model = stock.simulationModel.get();
  if (!model) return Status::NullReference;
  if ((stock.loadedState == &state && state.id == model->stamp) || !stock_StateFileExists(state)) return Status::Ok;
  if (state.id == model->unreadableState) return model->unreadableBecause;
  const Status status =
      IsKit(*model) ? MWInterface_RestoreState(state.path, *model) : stock_ReadHeightMap(stock, state.path);
  if (status == Status::Ok) {
    MarkLoaded(state, stock);
  } else {
    model->unreadableState = state.id;
    model->unreadableBecause = status;
  }
  return status;
}

double FacetTolerance(double hint, bool metric) {
  return metric ? (hint <= 0.1 ? 0.06 : 0.01) : (hint <= 0.01 ? 0.006 : 0.001);
}

Status ExportStockStl(double hint, const StockRecord &stock, const std::string &path) {
  const CutSimModel *model = stock.simulationModel.get();
  if (!model) return Status::NullReference;
  if (IsKit(*model)) return MWInterface_ExportStl(FacetTolerance(hint, stock.metric), *model, path);
  OutputFile file;
  QX_TRY(file.Open(path));
  QX_TRY(GbuffTri_WriteStl(file, *model->heightMap, GbuffTri_WholeMap(*model->heightMap)));
  // Reached only when opening and writing have both succeeded.
  return file.Commit();
}

Status ReadMapModel(InputFile &file, Owned<CutSimModel> &model) {
  model = MakeOwned<CutSimModel>();
  QX_TRY(StockArchive_ReadHeightMap(file, model->heightMap));
  // A map without capacity is refused even if the reader reported Ok.
  return model->heightMap->capacity > 0 ? Status::Ok : Status::ReadFailed;
}

// The header fields must keep the order and widths that CutSim_WriteModel gives them. Kind and
// mode are checked before any model is made.
Status ReadModel(InputFile &file, Owned<CutSimModel> &model) {
  std::int16_t kind, mode;
  std::int32_t builtMode;
  ObjectId stamp;
  QX_TRY(archive_ReadAll(file, kind, mode, builtMode, stamp));
  const bool isKit = CutSimKind(kind) == CutSimKind::Kit, polygonal = CutSimMode(builtMode) != CutSimMode::Voxel;
  if (!isKit && CutSimKind(kind) != CutSimKind::HeightMap) return Status::ReadFailed;
  if (CutSimMode(mode) < CutSimMode::Voxel || CutSimMode(mode) > CutSimMode::FiveAxis) return Status::ReadFailed;
  // Read into a local first, so that the caller's model is untouched if anything fails.
  Owned<CutSimModel> read;
  QX_TRY(isKit ? MWInterface_ReadEnvironment(polygonal, file, read) : ReadMapModel(file, read));
  read->mode = CutSimMode(mode);
  read->stamp = stamp;
  model = std::move(read);
  return Status::Ok;
}

}  // namespace

void CutSim_FillHostTable() {
  // The entries are matched by position, so their order must follow the table's declaration.
  host_Table().simulation = {GetModelBox, TranslateModel, RestoreModel, ExportStockStl, ReadModel, STLInterface_Read};
}

Status CutSim_CreateModel(CutSimKind kind, bool polygonal, int quality, const std::string &stateFileName, Geom *part,
                          StockRecord &stock) {
  // The old model and the link to its loaded state go first, so a failure below can't leave either
  // behind.
  stock.simulationModel.reset();
  stock.loadedState = nullptr;
  Owned<CutSimModel> model;
  QX_TRY(kind == CutSimKind::Kit ? MWInterface_CreateModel(polygonal, quality, part, stock, model)
                                 : CreateMapModel(quality, part, stock, model));
  model->mode = polygonal ? CutSimMode::Polygonal : CutSimMode::Voxel;
  model->stamp = NextObjectId();
  stock.simulationModel = std::move(model);
  if (stateFileName.empty()) return Status::Ok;
  // Needs the stock's initial state record to exist. If the save fails, the new model is dropped
  // too, since there would be no state to rewind to.
  const Status saved = CutSim_SaveState(stock, stateFileName, *stock.stateFile);
  if (saved != Status::Ok) stock.simulationModel.reset();
  return saved;
}

// The stepper borrows the stock's model, so its pointer is stale as soon as the stock gets another
// one.
Status CutSim_AttachModel(StockRecord &stock, ClStepper &stepper) {
  CutSimModel *model = stepper.model = stock.simulationModel.get();
  if (!model) return Status::NullReference;
  stepper.id = 0;  // no stamp: the first cut gives both a new one
  if (IsKit(*model)) return Status::Ok;
  GBUFF_ClearCellMarks(*model->heightMap);
  // The new stamp no longer matches any saved state, so a restore after attaching reads the height
  // map's file again, even if that state was loaded before.
  stepper.id = model->stamp = model->heightMap->id = NextObjectId();
  return Status::Ok;
}

// Only notes the mode. A kit model is fitted to it in CutSim_PrepareOperation, which therefore has
// to come later. Without an attached model nothing happens.
void CutSim_SetModeFromCheck(CutSimCheck check, ClStepper &stepper) {
  if (!stepper.model) return;
  if (check == CutSimCheck::FourthAxis) stepper.model->mode = CutSimMode::FiveAxis;
  if (check == CutSimCheck::Upright) stepper.model->mode = CutSimMode::Voxel;
  if (check == CutSimCheck::Rotated) stepper.model->mode = CutSimMode::Polygonal;
}

Status CutSim_PrepareOperation(int quality, StockRecord &stock, ClStepper &stepper) {
  if (!stock.simulationModel) return Status::NullReference;
  if (IsKit(*stock.simulationModel)) return MWInterface_PrepareTool(quality, stepper);
  (void)stock_WriteHeightMap(stock, stock.file);  // the undo file, without which the operation can be shown as well
  return Status::Ok;
}

// Say a save has set the model's stamp to 12 while the stepper still holds 9. The first cut gives
// both a new id, say 13, so state 12 is out of step and can be restored. Later cuts find the two
// equal and keep the id.
bool CutSim_CutMove(ClStepper &stepper) {
  CutSimModel *model = stepper.model;
  if (!model) return false;
  // The first cut after a state was loaded or saved takes the model out of step with it.
  if (stepper.id != model->stamp) stepper.id = model->stamp = NextObjectId();
  return IsKit(*model) ? MWInterface_CutMove(stepper) : CutEngine_CutStepperMove(stepper);
}

void CutSim_FinishCuts(const ClStepper &stepper) {
  if (stepper.model && IsKit(*stepper.model)) MWInterface_FinishCuts(*stepper.model);
}

void CutSim_ClearMarks(CutSimModel &model) {
  if (IsKit(model)) return MWInterface_ClearCutColours(model);
  GBUFF_ClearCellMarks(*model.heightMap);
}

// An existing file of the record wins over `fileName`. The record changes only after the write has
// succeeded. Its new id also lifts the block that RestoreModel puts on an id it couldn't read.
Status CutSim_SaveState(StockRecord &stock, const std::string &fileName, StockStateFile &state) {
  const CutSimModel *model = stock.simulationModel.get();
  if (!model) return Status::NullReference;
  const std::string path = util_FileExists(state.path) ? state.path : fileName;
  if (path.empty()) return Status::BadArgument;
  QX_TRY(IsKit(*model) ? MWInterface_SaveState(path, *model) : stock_WriteHeightMap(stock, path));
  state.path = path;
  state.valid = true;
  state.id = NextObjectId();
  MarkLoaded(state, stock);
  return Status::Ok;
}

// Reads no file if the model still matches the initial state, that is, if nothing was cut since.
// The stock must have its initial state record.
Status CutSim_Rewind(StockRecord &stock) { return RestoreModel(*stock.stateFile, stock); }

// The header comes first because ReadModel needs kind and built mode to choose the reader for the
// rest.
Status CutSim_WriteModel(const CutSimModel &model, OutputFile &file) {
  archive_WriteAll(file, std::int16_t(model.kind), std::int16_t(model.mode), model.builtMode, model.stamp);
  return IsKit(model) ? MWInterface_WriteEnvironment(model, file) : StockArchive_WriteHeightMap(file, *model.heightMap);
}
