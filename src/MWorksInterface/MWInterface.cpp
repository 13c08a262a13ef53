/*
 * Builds the kit's model of a stock and carries the program's requests to it. Making a model sets
 * the resolution controls, creates a solid to suit the kind of stock, and opens a machining
 * session on it. Models enter a list when their session opens and leave it when they are
 * destroyed, and the newest decides the window's view code. The kit's controls belong to no single
 * model, so they are set anew before the calls that they are meant for.
 */
#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/KitModel.h"
#include "MWorksInterface/KitWindow.h"

namespace {

constexpr int kBestQuality = 10;
constexpr int kExtractMethod = 3;

// The oldest first. The kit draws the newest, and when that goes the one before it again.
std::vector<const KitModel *> &LiveModels() {
  // Never freed, so a model that is destroyed while the process ends can still take itself out.
  static auto &models = *new std::vector<const KitModel *>;
  return models;
}

// The session's type is asked first, so a voxel session keeps its own view code during a
// comparison too.
LiViewCode ViewCodeOf(const KitModel &model) {
  if (LiMachiningSessionGetType(*model.session) == LiSessionType::Voxel) return LiViewCode::Voxel;
  return model.comparing ? LiViewCode::Comparison : LiViewCode::Polygonal;
}

void UpdateViewCode() {
  KitWindow_SetViewCode(LiveModels().empty() ? LiViewCode::None : ViewCodeOf(*LiveModels().back()));
}

// Serves new models and those that change their session. Erasing before the push keeps a model
// from being listed twice and makes it the newest, so it is the one drawn. The new session is
// created on the same stock before the assignment releases the old one.
void OpenSession(LiSessionType type, KitModel &model) {
  model.session = LiMachiningSessionCreate(type, model.stock);
  std::erase(LiveModels(), &model);
  LiveModels().push_back(&model);
  UpdateViewCode();
}

void SetResolution(bool polygonal, int quality, const StockRecord &stock) {
  constexpr int kFinestPolygons = 15;
  constexpr double kRoundingSlack = 1e-6;
  const Vec3 size = bbox_Size(stock.box);
  const double cells =
      std::max(std::abs(size.x), std::abs(size.y)) / stock_ChooseGridStep(stock.metric, quality, stock.box);
  // A stock of 200 by 100 with a grid step of 0.5 gives 400 cells. The slack keeps a quotient just
  // below 400 from being cut to 399. A quotient that is not finite gives 1, as its conversion to
  // int would be undefined.
  LiControlSet(LiControl::CellsAlong, std::isfinite(cells) ? int(cells + kRoundingSlack) : 1);
  if (!polygonal || stock.kind == StockKind::PartOffset) return;
  // Two steps of quality share a value, as the division is one of integers: 10 and 9 give 15, 8
  // and 7 give 14, and 1 gives 15 - 9 / 2 = 11.
  LiControlSet(LiControl::PolygonResolution,
               kFinestPolygons - (kBestQuality - std::clamp(quality, 1, kBestQuality)) / 2);
  LiControlSet(LiControl::PolygonOption, 0);
}

Status MWInterface_CreateTriangleSolid(const Geom &geom, LiHandle &solid) {
  // Filled aside and handed over once the kit has accepted the end of the solid, so a failure
  // leaves the caller's handle as it was.
  LiHandle made = LiPrimitiveCreateTriangleSolid();
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const auto [a, b, c] = mesh_GetTriangleCorners(triangle);
      LiTriangleSolidAddFace(*made, a, b, c);
    }
  }
  QX_TRY(KitStatus(LiTriangleSolidEnd(*made)));
  solid = std::move(made);
  return Status::Ok;
}

Status CreateMeshStock(const Geom *mesh, LiHandle &solid) {
  if (!mesh) return Status::NullReference;
  QX_TRY(MWInterface_CreateTriangleSolid(*mesh, solid));
  if (!LiPrimitiveGetSolidClosure(*solid)) {
    LiControlSet(LiControl::RepairOption, false);
    LiSOSolidMakeConsistent(*solid);
  }
  return KitStatus(LiSOSolidStore(*solid));
}

Status CreateSampledStock(int quality, Geom *part, StockRecord &stock, LiHandle &solid) {
  Owned<HeightMap> map;
  QX_TRY(stock_BuildHeightMap(stock.metric, quality, part, stock, map));
  std::vector<float> rows;
  rows.reserve(map->capacity);
  // i runs fastest, so the sample (i, j) lies at j * nx + i. The kit gets nx along with the list
  // to find the rows.
  for (int j = 0; j < map->ny; ++j) {
    for (int i = 0; i < map->nx; ++i) rows.push_back(map->Height({i, j}));
  }
  // Replaces the value from SetResolution, so that the kit's cells follow the map: 300 by 200
  // samples give 300.
  LiControlSet(LiControl::CellsAlong, std::max(map->nx, map->ny));
  // The box reaches from the first sample to the last, hence nx - 1 and ny - 1, and from the floor
  // to the highest sample.
  const BoundingBox box{{map->X(0), map->Y(0), map->FloorHeight()},
                        {map->X(map->nx - 1), map->Y(map->ny - 1), std::ranges::max(rows)}};
  solid = LiPrimitiveCreateSampledSolid(box, map->nx, rows);
  return Status::Ok;
}

// Leaves the solid null when the kit refuses it.
Status MWInterface_CreateStockSolid(int quality, Geom *part, StockRecord &stock, LiHandle &solid) {
  switch (stock.kind) {
    case StockKind::Box:
    case StockKind::PartBox:
    case StockKind::ToolpathBox:
      if (!stock.mesh) return Status::NullReference;
      solid = LiPrimitiveCreateBoxSolid(stock.mesh->box);
      return Status::Ok;
    case StockKind::PartOffset: return CreateSampledStock(quality, part, stock, solid);
    default: return CreateMeshStock(stock.mesh.get(), solid);
  }
}

}  // namespace

KitModel::KitModel(bool polygonal, LiHandle stockSolid) : stock(std::move(stockSolid)) {
  kind = CutSimKind::Kit;
  mode = builtMode = polygonal ? CutSimMode::Polygonal : CutSimMode::Voxel;
  // Only the stock is there by now, so it alone gets its colour.
  MWInterface_ApplyColours(*this);
  OpenSession(polygonal ? LiSessionType::Polygonal : LiSessionType::Voxel, *this);
}

KitModel::~KitModel() {
  // The model has to leave the list before the view code is chosen, or the window would go on with
  // the code of a model that is going.
  std::erase(LiveModels(), this);
  UpdateViewCode();
}

Status MWInterface_StartKit() {
  QX_TRY(KitStatus(KitConfig_Start()));
  LiControlSet(LiControl::VoxelSwitch, true);
  LiControlSet(LiControl::VoxelOption, 2);
  // Makes this message the kept text until the driver sends one of its own.
  KitConfig_TextHook(status_Message(Status::SimulationFailed).text);
  return Status::Ok;
}

Status MWInterface_CreateModel(bool polygonal, int quality, Geom *part, StockRecord &stock, Owned<CutSimModel> &model) {
  SetResolution(polygonal, quality, stock);
  LiHandle solid;
  QX_TRY(MWInterface_CreateStockSolid(quality, part, stock, solid));
  // A box or sampled solid that the kit refuses comes back as null with Ok, so it is caught here
  // before a model is built on it.
  if (!solid) return Status::SimulationFailed;
  // The new model is in the list before reset destroys the old one, so the window passes straight
  // from one to the other.
  model.reset(new KitModel(polygonal, std::move(solid)));
  return Status::Ok;
}

// Only builtMode follows the new session, and MWInterface_Compare goes by it; mode is left alone.
void MWInterface_MakePolygonal(KitModel &model) {
  OpenSession(LiSessionType::Polygonal, model);
  model.builtMode = CutSimMode::Polygonal;
}

Status MWInterface_GetStockBox(const CutSimModel &model, BoundingBox &box) {
  const KitModel *kit = AsKitModel(&model);
  if (!kit) return Status::NullReference;
  box = LiPrimitiveGetSolidBounds(*kit->stock);
  return Status::Ok;
}

void MWInterface_TranslateModel(CutSimModel &model, const Vec3 &vector) {
  if (KitModel *kit = AsKitModel(&model)) LiViSolidTranslate(*kit->stock, vector);
}

Status MWInterface_SaveState(const std::string &path, const CutSimModel &model) {
  OutputFile file;
  if (file.Open(path) != Status::Ok) return Status::WriteFailed;
  QX_TRY(MWInterface_WriteEnvironment(model, file));
  // Commit comes last and is not reached after a failed write, which is how the old file survives.
  return file.Commit(Outlives::Process);
}

Status MWInterface_RestoreState(const std::string &path, CutSimModel &model) {
  KitModel *kit = AsKitModel(&model);
  if (!kit) return Status::NullReference;
  InputFile file;
  QX_TRY(file.Open(path));
  return KitStatus(LiMWEnvironmentRestoreFromFile(*kit->session, file));
}

Status MWInterface_WriteEnvironment(const CutSimModel &model, OutputFile &file) {
  const KitModel *kit = AsKitModel(&model);
  if (!kit) return Status::NullReference;
  return LiMWEnvironmentSaveToFile(*kit->session, file) == LiResult::Ok ? Status::Ok : Status::WriteFailed;
}

Status MWInterface_ReadEnvironment(bool polygonal, InputFile &file, Owned<CutSimModel> &model) {
  // Restored into a fresh model on an empty solid, so a failure leaves the caller's model alone.
  // The fresh one is then destroyed, and its destructor gives the window back to the newest model
  // that is left.
  auto read = std::make_unique<KitModel>(polygonal, LiPrimitiveCreateTriangleSolid());
  QX_TRY(KitStatus(LiMWEnvironmentRestoreFromFile(*read->session, file)));
  model.reset(read.release());
  return Status::Ok;
}

Status MWInterface_ExportStl(double tolerance, const CutSimModel &model, const std::string &path) {
  const KitModel *kit = AsKitModel(&model);
  if (!kit) return Status::NullReference;
  LiControlSet(LiControl::ExtractTolerance, tolerance);
  LiControlSet(LiControl::ExtractMethod, kExtractMethod);
  OutputFile file;
  QX_TRY(file.Open(path));
  const LiResult result = LiMWUSolidSaveToSTLFile(*LiPrimitiveSolidExtract(*kit->stock), "QX Simulation Model", file);
  return result == LiResult::Ok ? file.Commit() : Status::WriteFailed;
}

// Can be called at each stage of a model's life, as holder and tool are checked before they are
// used. The holder gets a clash colour only.
void MWInterface_ApplyColours(KitModel &model) {
  LiPrimitiveSetMaterial(*model.stock, model.colours.stock);
  if (model.holder) LiPrimitiveSetClashMaterial(*model.holder, model.colours.clash);
  if (!model.tool) return;
  LiPrimitiveSetMaterial(*model.tool, model.colours.tool);
  LiPrimitiveSetCutMaterial(*model.tool, model.colours.cut);
  LiPrimitiveSetClashMaterial(*model.tool, model.colours.clash);
}

Status MWInterface_SetOperationColours(int translucencyStep, const OperationColours &colours, CutSimModel &model) {
  KitModel *kit = AsKitModel(&model);
  if (!kit) return Status::NullReference;
  kit->colours = colours;
  MWInterface_ApplyColours(*kit);
  // Step 16 gives opacity 1 and translucency 0, step 4 gives 0.25 and 75, and step 0 gives 0 and
  // 100. The factor 1.0 keeps the division from being one of integers.
  const double opacity = 1.0 * std::clamp(translucencyStep, 0, kMostTranslucencySteps) / kMostTranslucencySteps;
  LiPrimitiveSetVisualProperty(*kit->stock, LiVisualProperty::Translucency, int(100 * (1 - opacity)));
  return Status::Ok;
}

void MWInterface_ClearCutColours(CutSimModel &model) {
  if (KitModel *kit = AsKitModel(&model)) LiPrimitiveClearCutMaterials(*kit->stock);
}

Status MWInterface_SetColour(int band, RgbColor colour, CutSimModel &model) {
  KitModel *kit = AsKitModel(&model);
  if (!kit) return Status::NullReference;
  if (band < 0 || band >= kComparisonBands) return Status::BadArgument;
  kit->bandColours[band] = colour;
  return Status::Ok;
}

Status MWInterface_Compare(double x, const Geom &part, StockRecord &stock) {
  KitModel *kit = AsKitModel(stock.simulationModel.get());
  if (!kit) return Status::NullReference;
  LiHandle solid;
  QX_TRY(MWInterface_CreateTriangleSolid(part, solid));
  // Four limits part five bands. With x = 0.3 they are -0.3, -0.1, 0.1 and 0.3, and the middle
  // band holds what is within 0.1 of the part.
  const double limits[] = {-x, -x / 3, x / 3, x};
  // A voxel model is compared through its session, a polygonal one through its stock, so the
  // session's type and builtMode have to agree.
  if (kit->builtMode == CutSimMode::Voxel) {
    LiControlSet(LiControl::CompareTolerance, x / 3);
    QX_TRY(KitStatus(LiRvDefineComparison(*kit->session, *solid, limits, kit->bandColours)));
  } else {
    QX_TRY(KitStatus(LiViDefineComparison(*kit->stock, *solid, limits, kit->bandColours)));
  }
  LiControlSet(LiControl::ShowComparison, true);
  // Set only after the kit has accepted the comparison, and before UpdateViewCode, which reads it.
  // A failure above therefore leaves the view as it was.
  kit->comparing = true;
  UpdateViewCode();
  return Status::Ok;
}

void MWInterface_EndCompare(CutSimModel &model) {
  KitModel *kit = AsKitModel(&model);
  if (!kit) return;
  LiViEndComparison(*kit->stock);
  LiControlSet(LiControl::ShowComparison, false);
  // Cleared before UpdateViewCode, or a polygonal model would keep the comparison's view code.
  kit->comparing = false;
  UpdateViewCode();
}
