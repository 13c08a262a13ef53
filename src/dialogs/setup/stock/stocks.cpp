// The commands that define the stock. A new one replaces the old only once it stands.
#include "CmdTargets/part/refusals.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "command/base/steps/ObjectEdits.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/stock/StockDialogs.h"

namespace {

// As last accepted. Where there are none yet, the part gives the proposal.
struct StockDialogValues {
  // Empty until the dialog was accepted for this part, which is how the commands know to propose
  // measures from the part instead.
  std::optional<BoxStockValues> box;
  std::optional<CylinderStockValues> cylinder;
  std::optional<StockExtrusion> regions;
  Vec3 partMargins, toolpathMargins;
  double partOffset = 0.5, radialOffset = 0.1;
  StockAxis axis = StockAxis::X;  // of both cylinders
  // Until the part cylinder was accepted once, the axis of a four-axis machine goes before the
  // remembered one.
  bool hasPartCylinder = false;
};

// What suited one part does not suit the next.
class StockMemory : private PartView {
 public:
  StockMemory() : PartView(Doc()) {}
  StockDialogValues values;

 private:
  // There is a typed start for each axis, and each shifts by its own component. For a move of (5,
  // 2, 0) a typed X start of 10 becomes 15, and a Y start that was not typed stays empty.
  static void MoveTyped(const Vec3 &way, CylinderStockValues &cylinder) {
    for (const int axis : {0, 1}) {
      if (std::optional<double> &start = cylinder.typed.start[axis]) *start += way[axis];
    }
  }

  void OnUpdate(const Update &update) override {
    // Assigned in place, so references into the values stay good and simply show the defaults
    // again.
    if (update.hint == HintNewPart) values = {};
    if (update.hint == HintStockMoved && values.cylinder) MoveTyped(update.Object(HintStockMoved), *values.cylinder);
  }
};

// Built at the first call rather than at program start, because its constructor needs the
// document.
StockDialogValues &Remembered() {
  static StockMemory memory;
  return memory.values;
}

// Stands in for a size that a flat part lacks. In height that lies below the part, as all that is cut from a drawing.
double LeastThickness() { return 2 * kDefaultStockThickness[Doc().GetUnitMode()]; }
// A negative size counts as flat too. DefineRegionsStock relies on that when the low height lies
// above the high one.
bool IsFlat(double size) { return size < 0.001; }  // a drawing may lie a hair askew
double OrLeast(double size) { return IsFlat(size) ? LeastThickness() : size; }
bool IsFlat(const BoundingBox &part) { return IsFlat(bbox_Size(part).z); }

Status CheckHasPart() { return Doc().GetObjectCount() > 0 ? Status::Ok : Refuse(kNoPart); }

// Each kind takes what it needs, as for stock_Create.
struct StockRecipe {
  // Has no default, so a recipe must name its kind. Members that a kind doesn't need keep their
  // empty values.
  StockKind kind;
  BoundingBox box;
  Vec3 margin;
  std::optional<double> offset;
  Owned<Geom> mesh;
  // Borrowed: the traces must live until ReplaceStock returns.
  const TraceList *regions = nullptr;
  StockExtrusion extrusion;
};

// Builds the new stock completely, file name included, before the document is touched. When a step
// fails the error is reported and the old stock remains.
Status ReplaceStock(StockRecipe recipe) {
  Owned<StockRecord> stock;
  const Status status = status_Guard([&] {
    // Lives only inside the lambda, so the normal cursor is back before an error is reported.
    const CWaitCursorGuard wait;
    QX_TRY(stock_Create(Doc().IsMetric(), recipe.kind, recipe.box, recipe.margin, recipe.offset, std::move(recipe.mesh),
                        recipe.regions, recipe.extrusion, kStockWithoutFile, stock));
    std::string path;
    QX_TRY(MakeStockFileName(path));
    stock_SetFile(*stock, path);
    return Status::Ok;
  });
  if (status != Status::Ok) return appsup_ReportError(status);
  // The command takes over the finished stock, and the replacement happens through it.
  Start<ReplaceStockCmd>(std::move(stock));
  return Status::Ok;
}

// Boxes.

Status DefineBoxStock() {
  QX_TRY(CheckHasPart());
  const BoundingBox part = Doc().GetPartBox();
  const Vec3 size = bbox_Size(part), least{OrLeast(size.x), OrLeast(size.y), OrLeast(size.z)};
  // Measured down from the top. For a part from z 0 to 4 that gives its bottom, 0; for a drawing
  // at z 0 with a least thickness of 2 it gives -2, so the drawing lies on top of the stock.
  const Vec3 corner{part.min.x, part.min.y, part.max.z - least.z};
  BoxStockValues box = Remembered().box.value_or(BoxStockValues{corner, least});
  if (!EditBoxStock(box)) return Status::Aborted;
  // Remembered even if the stock then can't be made, so the next try starts from the same values.
  Remembered().box = box;
  return ReplaceStock({StockKind::Box, {box.corner, box.corner + box.size}});
}

Status DefinePartBoxStock() {
  QX_TRY(CheckHasPart());
  BoundingBox part = Doc().GetPartBox();
  Vec3 margins = Remembered().partMargins;
  // A flat part without a Z margin would give a stock of no height, so the dialog opens with a
  // usable one.
  if (IsFlat(part)) margins.z = OrLeast(margins.z);
  if (!EditMargins(MarginUse::PartStock, margins)) return Status::Aborted;
  Remembered().partMargins = margins;
  // For a flat part the Z margin is wholly spent below it: with z 0 and a margin of 10 the box
  // reaches from -10 to 0. Setting the margin to 0 keeps it from being added a second time. The
  // remembered margins were stored before this and keep the 10.
  if (IsFlat(part)) part.min.z -= std::exchange(margins.z, 0);
  return ReplaceStock({StockKind::PartBox, part, margins});
}

Status DefineToolpathBoxStock() {
  const MopRecord *op = Doc().GetCurrentOperation();
  BoundingBox box;
  // The order matters: `op` is tested before it is used, and `box` is filled before its validity
  // is asked.
  if (!op || !op->toolpath || cls_GetBoundingBox(*op->toolpath, box) != Status::Ok || !bbox_IsValid(box)) {
    return Refuse({61494, "Toolpath does not exist!  Please create toolpath first."});
  }
  // Edits the remembered margins directly, as they change only on OK.
  if (!EditMargins(MarginUse::ToolpathStock, Remembered().toolpathMargins)) return Status::Aborted;
  return ReplaceStock({StockKind::ToolpathBox, box, Remembered().toolpathMargins});
}

// Cylinders.

StockAxis AxisOfMachine() {
  // Other machines give no axis, so the last accepted one serves, which is X at the start.
  if (Doc().machine.kind != MachineKind::FourAxis) return Remembered().axis;
  return Doc().machine.primaryAxis.x == 1 ? StockAxis::X : StockAxis::Y;
}

// How far the part reaches from the axis. Its curves count only when it has no surfaces, as in its box, and what that
// leaves out doesn't.
double ReachFrom(const RotaryAxis &axis) {
  // Gives the largest distance of a point from the axis, or 0 when nothing counted. HasVolume
  // turns down a cylinder with that radius.
  const BoundingBox part = Doc().GetPartBox();
  double reach = 0;
  const auto add = [&](const Vec3 &point) { reach = std::max(reach, axis.RadiusOf(point)); };
  for (const MGraphic *object : Doc().database.GetObjects(Doc().GetSurfaceCount() > 0 ? kAllSurfaces : kAllCurves)) {
    if (!bbox_Contains2D(object->GetBoundingBox(), part)) continue;
    if (const Mesh *mesh = object->GetMesh()) {
      // The vertices are enough: on a flat facet the point farthest from a line is one of its
      // corners.
      for (const MeshVertex &vertex : mesh->vertices) {
        if (mesh_IsVertexUsed(vertex)) add(vertex.position);
      }
    } else {
      for (const StrokedPiece &piece : object->StrokePieces(Doc().GetPartTolerance()))
        std::ranges::for_each(piece, add);
    }
  }
  return reach;
}

// That holds the part, about an axis through this point.
CylinderStockValues CylinderAbout(const Vec3 &point, StockAxis axis) {
  // The part's box gives the start and the length along the axis, and `point` the other two
  // coordinates. For a box from (1, 2, 0) to (11, 6, 4) and X through the origin, the start is (1,
  // 0, 0) and the length 10. Nothing counts as typed yet.
  const BoundingBox box = Doc().GetPartBox();
  const Vec3 size = bbox_Size(box);
  if (axis == StockAxis::X) return {axis, {box.min.x, point.y, point.z}, size.x, ReachFrom({point, kAxisX})};
  return {axis, {point.x, box.min.y, point.z}, size.y, ReachFrom({point, kAxisY})};
}

CylinderStockValues CylinderAroundPart(StockAxis axis) { return CylinderAbout(bbox_Centre(Doc().GetPartBox()), axis); }

bool HasVolume(const CylinderStockValues &cylinder) { return cylinder.length > 0 && cylinder.radius > 0; }

// The simulation's accuracy makes the facets finer or coarser than the part's.
double FacetScale() {
  // A setting of 5 keeps the part's tolerance, 7 halves it and 3 doubles it; 4 and 6 leave it as
  // it is. The 5 has its own case because the last line would turn it into a tolerance of 0.
  constexpr int kAsThePart = 5;
  const double finer = Doc().settings.stockTol[Doc().GetUnitMode()] - kAsThePart;
  if (finer == 0) return 1;
  return finer > 0 ? 1 / finer : -finer;
}

Status ReplaceByCylinder(StockKind kind, const CylinderStockValues &cylinder, double facetScale) {
  const bool alongX = cylinder.axis == StockAxis::X;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  Owned<Geom> mesh;
  // This tolerance is shared by other code, so it is changed only for making the mesh. It has to
  // be put back after a failure too, which is why the status is looked at only afterwards.
  bs_SetTolerance(Tolerance::General, tolerance * facetScale);
  const Status status = status_Guard([&] {
    return geom_CreateCylinderStock(cylinder.start, alongX ? kAxisY : kAxisX, alongX ? kAxisX : kAxisY, cylinder.length,
                                    cylinder.radius, mesh);
  });
  bs_SetTolerance(Tolerance::General, tolerance);
  return status == Status::Ok ? ReplaceStock({.kind = kind, .mesh = std::move(mesh)}) : appsup_ReportError(status);
}

Status DefineCylinderStock() {
  QX_TRY(CheckHasPart());
  StockDialogValues &last = Remembered();
  CylinderStockValues cylinder = last.cylinder.value_or(CylinderAroundPart(AxisOfMachine()));
  if (last.cylinder) cylinder.axis = last.axis;
  // On a choice of axis the proposal runs through the origin, whereas the very first one runs
  // through the centre of the part's box.
  const auto onAxis = [](StockAxis axis) { return CylinderAbout({}, axis); };
  if (!EditCylinderStock(onAxis, cylinder)) return Status::Aborted;
  // Tested before anything is remembered, so a cylinder without volume doesn't come back as the
  // next proposal.
  if (!HasVolume(cylinder)) return Refuse(kInvalidParameters);
  last.cylinder = cylinder;
  last.axis = cylinder.axis;
  return ReplaceByCylinder(StockKind::Cylinder, cylinder, FacetScale());
}

Status DefinePartCylinderStock() {
  QX_TRY(CheckHasPart());
  StockDialogValues &last = Remembered();
  PartCylinderValues values{last.hasPartCylinder ? last.axis : AxisOfMachine(), last.radialOffset};
  if (!EditPartCylinderStock(values)) return Status::Aborted;
  last.hasPartCylinder = true;
  last.axis = values.axis;
  last.radialOffset = values.offset;
  if (Doc().GetSurfaceCount() == 0) return Refuse(kInvalidParameters);
  const CylinderStockValues tight = CylinderAroundPart(values.axis);
  CylinderStockValues cylinder = tight;
  cylinder.radius += values.offset;
  // Both are tested because an offset could hide a missing part: radius 0 with an offset of 2
  // would pass as a cylinder. A negative offset is accepted while some radius is left, so 10 with
  // -3 gives 7 and 10 with -10 is refused.
  if (!HasVolume(tight) || !HasVolume(cylinder)) return Refuse(kInvalidParameters);
  return ReplaceByCylinder(StockKind::PartCylinder, cylinder, 1);
}

// Other shapes.

Status DefinePartOffsetStock() {
  if (Doc().GetSurfaceCount() == 0) return Refuse(kNoPart);
  double offset = Remembered().partOffset;
  if (!EditPartOffset(offset)) return Status::Aborted;
  if (offset <= kPointTolerance) return Refuse(kInvalidParameters);
  Remembered().partOffset = offset;
  return ReplaceStock({.kind = StockKind::PartOffset, .box = Doc().GetGeometryBoundingBox(), .offset = offset});
}

Status DefineRegionsStock() {
  if (Doc().GetCurveCount() == 0) return Refuse(kNoPart);
  if (Doc().GetSelectedRegions().traces.empty()) {
    return Refuse({62079, "No active regions found!  Please activate regions before proceeding"});
  }
  const BoundingBox &box = Doc().GetGeometryBoundingBox();
  StockExtrusion heights = Remembered().regions.value_or(StockExtrusion{box.max.z, box.min.z});
  // "Set Part Z's" gives a flat drawing a height as well: at z 0 with a least thickness of 2 it
  // sets 0 and -2.
  if (!EditRegionsStock({box.max.z, box.max.z - OrLeast(bbox_Size(box).z)}, heights)) return Status::Aborted;
  // Also catches heights typed the wrong way round. With high 1 and low 3 the difference is -2, so
  // the high one is kept and the low one goes below it.
  if (IsFlat(heights.height - heights.baseHeight)) heights.baseHeight = heights.height - LeastThickness();
  Remembered().regions = heights;
  // Named so that it outlives the call below, which only borrows its traces.
  const LentCurves regions(Doc().database.GetObjects(kSelectedCurves));
  return ReplaceStock({.kind = StockKind::Regions, .regions = &regions.GetTraces(), .extrusion = heights});
}

// The lambda runs long after this function has returned, so it holds the pointer by value.
CommandDeclaration Defining(int id, const char *name, const char *prompt, Status (*define)()) {
  return {.id = id, .name = name, .prompt = prompt, .run = [define] { Reported(define()); }};
}

const Command kBox{Defining(32800, "Box Stock", "Create box stock model", DefineBoxStock)};
const Command kCylinder{Defining(33085, "Cylinder Stock", "Create cylindrical stock model", DefineCylinderStock)};
const Command kPartBox{Defining(32802, "Part Box Stock", "Part bounding box stock", DefinePartBoxStock)};
const Command kPartCylinder{
    Defining(33086, "Part Cylinder Stock", "Part bounding cylinder stock", DefinePartCylinderStock)};
const Command kPartOffset{Defining(32801, "Part Offset Stock",
                                   "Stock that follows the shape of the part, like a casting", DefinePartOffsetStock)};
const Command kRegions{
    Defining(32927, "Active Regions Stock", "Create stock using active regions", DefineRegionsStock)};
const Command kToolpathBox{
    Defining(32803, "Toolpath Box Stock", "Toolpath bounding box stock", DefineToolpathBoxStock)};

}  // namespace

// Hands out the stored margins themselves: what a caller writes is what the next dialog proposes.
Vec3 &RememberedPartMargins() { return Remembered().partMargins; }
