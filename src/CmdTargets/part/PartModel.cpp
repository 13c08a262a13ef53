/*
 * Builds, empties and rescales a part, and passes its hints on. Each hint goes through Send, which
 * brings the modified flag, stock mode, simulation and MCS up to date before the views hear of it.
 * ConvertTo scales the data while the old unit still holds, then leaves the switch to SetUnitMode,
 * which deletes the operations and announces a new part. The tolerances of bs are not kept in the
 * part, so they are set again wherever the unit may have changed.
 */
#include "CmdTargets/part/PartModel.h"

#include "CmdTargets/part/PartOutline.h"
#include "cfiles/base/geometry/bs.h"

namespace {

std::optional<CFeedsSpeedsDatabase> ReadFeedsDatabase(const std::string &path) {
  InputFile file;
  if (file.Open(path) != Status::Ok) return std::nullopt;
  return CFeedsSpeedsDatabase(file);
}

// Converts a clearance that isn't automatic: it may have been lifted over clamps, and must not get lower.
void ConvertClearance(double factor, const MopClearanceParams &from, MopClearanceParams &to) {
  if (from.clearanceMode == ClearanceMode::Automatic) return;
  // Copies the whole block, so that its mode comes along, then scales only the heights.
  to = from;
  for (double *height : {&to.clearanceZ, &to.partOffset, &to.stockOffset, &to.partTop, &to.stockTop}) *height *= factor;
}

}  // namespace

MachineRecord part_NewMachine() { return {.id = NextObjectId(), .primaryAxis = kAxisX, .secondaryAxis = kAxisY}; }

bool part_IsSameFrame(const CoordFrame &a, const CoordFrame &b) {
  const auto same = [](const Vec3 &p, const Vec3 &q) { return bs_PointsEqualTol(p, q, kPointTolerance); };
  return same(a.origin, b.origin) && same(a.axes.x, b.axes.x) && same(a.axes.y, b.axes.y) && same(a.axes.z, b.axes.z);
}

// The settings are the first member, because the colour of csysMan and the unit start from them.
PartModel::PartModel(const Settings &userSettings, const std::string &feedsPath, CutSimKind modelKind)
    : settings(userSettings), feedsDatabase(ReadFeedsDatabase(feedsPath)), simulation(*this, modelKind) {
  bs_SetUnitTolerances(IsMetric());
  ResetConstructionPlane();
}

PartModel::~PartModel() = default;

// Operations go first: they point to tools and curves.
void PartModel::Clear() {
  UpdateAllViews(HintPartClosing, History::Clear);
  DeleteAllOperations();
  database.DeselectAllCurves();
  database.DeselectAllSurfaces();
  UpdateAllViews(HintCurveSelectionCleared);
  UpdateAllViews(HintSurfaceSelectionCleared);
  database.RemoveObjects(kAllObjects, Force::Yes);
  layerMan.PurgeEmptyLayers(database);
  simulation.DeleteSimulation();
  // Points into the list that is freed next.
  currentTool = nullptr;
  Tool_FreeList(tools);
  // Must come before the tolerances below, which IsMetric takes from this unit.
  units = settings.modelUnits;
  setup.Clear();
  regions = {};
  csysMan.Reset(settings.csColor);
  bs_SetUnitTolerances(IsMetric());
}

void PartModel::Send(const Update &update, HintEffect effect) {
  if (effect == HintEffect::Modifies) modified = true;
  if (update.hint == HintPartClosing) stockMode.Leave();
  if (update.hint == HintNewPart || update.hint == HintStockChanged || update.hint == HintPlacementChanged) {
    simulation.ResetSimulation();
  }
  if (update.hint == HintNewPart) FollowWithMcs();
  views.Tell(update);
}

void PartModel::SetModified(bool isModified) {
  modified = isModified;
  // IsModified also compares this stamp, so clearing the flag alone would leave a part with
  // changed geometry modified.
  if (!isModified) savedStamp = database.GetChangeStamp();
}

void PartModel::SetUnitMode(UnitMode mode) {
  if (mode == GetUnitMode()) return;
  UpdateAllViews(HintPartClosing, History::Keep);
  DeleteAllOperations();
  units = mode;
  bs_SetUnitTolerances(IsMetric());
  if (StockRecord *stock = GetStock()) stock->metric = IsMetric();
  ResetConstructionPlane();
  // An empty part stays as it was; operations deleted above have already marked it through
  // NoteOperationEdit.
  if (GetObjectCount() > 0 || GetStock() || !tools.empty()) SetModified();
  UpdateAllViews(HintNewPart);
}

void PartModel::ConvertTo(UnitMode mode) {
  // From inches to millimetres the factor is 25.4 / 1 = 25.4, so a 2 inch edge becomes 50.8. It
  // needs the old unit, which GetUnitMode gives until SetUnitMode runs; the same goes for
  // GetDefaults below.
  const double factor = kMillimetresPer[GetUnitMode()] / kMillimetresPer[mode];
  UpdateAllViews(HintPartClosing, History::Clear);
  database.TransformObjects(kAllObjects, ScaleBy{{factor, factor, factor}});
  // Only the origin is a length; the axes are directions and keep theirs.
  for (const Owned<Csys> &csys : csysMan.GetList()) csys->frame.origin *= factor;
  if (StockRecord *stock = GetStock()) stock_Scale(factor, *stock);
  MachiningDefaults &next = setup.next[mode];
  ConvertClearance(factor, GetDefaults().clearance, next.clearance);
  ConvertClearance(factor, GetDefaults().clearance4, next.clearance4);
  SetUnitMode(mode);
  if (GetStock()) simulation.RebuildStockModel();
  if (setup.convertible) setup.convertible = mode;
}

BoundingBox PartModel::GetPartBox(const CoordFrame *frame) const {
  if (GetSurfaceCount() > 0) return database.ComputeBoundingBox(kAllSurfaces, frame);
  return outline_GetPartBox(database.GetObjects(kAllCurves), frame);
}

Geom &PartModel::GetPartGeometry() {
  Geom &geom = database.GetPartGeometry();
  geom.metric = IsMetric();
  return geom;
}

const MopRegionList &PartModel::GetSelectedRegions() {
  MopRegions selected;
  for (const MGraphic *curve : database.GetCurves().GetSelected()) selected.push_back(curve->GetTrace());
  // Compared with the list of the last call, so that the id stays while the selection does.
  if (selected != regions.traces) regions = {NextObjectId(), std::move(selected)};
  return regions;
}

void PartModel::ResetConstructionPlane() {
  // Spacing and extents are kept per unit, so this has to run after the unit is set.
  const UnitMode mode = GetUnitMode();
  planeMan.ResetPlane(settings.gridSpacing[mode], settings.gridExtentsX[mode], settings.gridExtentsY[mode]);
}

void PartModel::SetConstructionGrid(const CoordFrame &plane) {
  planeMan.grid.frame = plane;
  settings.hideGrid = false;
  SetModified();
  UpdateAllViews(HintRepaint);
}

void PartModel::AlignCPlaneWithCsys(int index) {
  Csys *csys = csysMan.GetCsysAt(index);
  if (!csys) return;
  csys->displayed = true;
  SetConstructionGrid(csys->frame);
}
