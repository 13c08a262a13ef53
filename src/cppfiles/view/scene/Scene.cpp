/*
 * Builds each frame of the 3D view in two steps: Plan gathers the draw passes from the part and
 * its settings, and the renderer draws them into a picture, on which Symbols then paints. Shapes
 * made for one frame live in passing, and the plan just points to them, so they must stay until
 * the renderer is done. Without OpenGL the picture carries a message instead.
 */
#include "cppfiles/view/scene/Scene.h"

#include <QElapsedTimer>
#include <QPainter>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "classlib/Language.h"
#include "cppfiles/view/scene/Symbols.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

// The 16.0 keeps the division out of whole numbers, where 9 / 16 would be 0.
constexpr double kGridOpacity = 0.4, kToolOpacity = 9 / 16.0;
constexpr Vec3 kTowardsUsualLight{-0.35, 0.55, 0.76};

void SayNoOpenGL(QImage &picture) {
  picture.fill(Qt::lightGray);
  QPainter(&picture).drawText(QRectF({}, picture.deviceIndependentSize()), Qt::AlignCenter,
                              tr("The 3D view needs OpenGL, which is not available."));
}

// A pass without depth, such as the grid, does not count, so it keeps its place at the back
// despite its opacity of 0.4.
bool IsTranslucent(const DrawPass &pass) { return pass.hasDepth && pass.opacity < 1; }

}  // namespace

bool scene_ShowsStock(const PartModel &part) {
  // Operations are selected but none is the current one, and no simulation is being stepped
  // through.
  const bool several =
      !part.GetSelectedOperations().empty() && !part.GetCurrentOperation() && !part.simulation.GetStepper();
  return part.stockMode.IsOn() && !part.settings.hideStock && !several && part.GetStock() &&
         part.GetStock()->simulationModel;
}

BoundingBox scene_StockBox(const PartModel &part) {
  BoundingBox box;
  const StockRecord *stock = part.GetStock();
  // With no stock this is the default box, so a caller has to test it, as Plan does with
  // bbox_IsValid.
  if (!stock || stock_GetCurrentBox(*stock, box) == Status::Ok) return box;
  return stock_GetBox(nullptr, nullptr, *stock, box) == Status::Ok ? box : BoundingBox{};
}

Vec3 scene_TowardsLight(const Settings &settings) {
  const Vec3 own = UnitOrZero(settings.lightingVector);
  // A light vector of zero length has no direction, so the usual light takes its place.
  return settings.useLightVector && Length(own) > 0 ? own : UnitOrZero(kTowardsUsualLight);
}

// Members are destroyed after this body, so the context is made current for them here. A failure
// is ignored, as a destructor has no way to report it.
Scene::~Scene() { static_cast<void>(renderer.MakeCurrentGL()); }

void Scene::Render(const CViewport &camera, const ToolMarker &marker, FrameQuality quality, QImage &picture) {
  if (!renderer.MakeCurrentGL()) return SayNoOpenGL(picture);
  // Shapes of the last frame go just before the new plan is made; no older plan may be used after
  // this.
  passing.clear();
  const FramePlan plan = Plan(camera, marker, quality);
  QElapsedTimer clock;
  clock.start();
  if (!renderer.Render(plan, camera, quality, picture)) return SayNoOpenGL(picture);
  // Times the renderer alone, since the clock starts after planning.
  if (quality == FrameQuality::Fine) fineMilliseconds = clock.elapsed();
  Symbols symbols(camera, picture);
  const bool hasArrows = part.settings.dispCurveArrow && !part.settings.hideRegions;
  // Curve arrows are left out of quick frames.
  if (hasArrows && quality == FrameQuality::Fine) symbols.DrawCurveArrows(part);
  if (part.viewExtras.liveEdit) symbols.DrawMachineAxes(part);
  if (!part.settings.hideAxes) symbols.DrawCoordinateSystems(part);
}

FramePlan Scene::Plan(const CViewport &camera, const ToolMarker &marker, FrameQuality quality) {
  const Settings &settings = part.settings;
  FramePlan plan{
      {settings.gradientBackground, settings.backgroundColor}, settings.lighting, scene_TowardsLight(settings)};
  // The grid comes first because it has no depth: drawn later, it would not be hidden by the part.
  AddGrid(plan, camera);
  surfaces.AddTo(plan, part);
  curves.AddTo(plan, part, camera, quality);
  if (scene_ShowsStock(part) && settings.stockTransparency > 0) plan.passes.push_back(stock.MakePass(part));
  toolpaths.AddTo(plan, part);
  AddTools(plan, marker);
  if (part.viewExtras.locatePartOpen && bbox_IsValid(scene_StockBox(part))) {
    plan.passes.push_back({.items = {Passing(shape_OfBoxOutline(scene_StockBox(part)), settings.stockColor)}});
  }
  // Translucent passes must blend over what is already drawn, so they go last. The order within
  // both groups stays: part, translucent stock, toolpath becomes part, toolpath, stock.
  std::ranges::stable_partition(plan.passes, std::not_fn(IsTranslucent));
  return plan;
}

DrawPass::Item Scene::Passing(const Shape &shape, std::optional<RgbColor> color) {
  // The item keeps the address, so passing must be a container that leaves its elements in place
  // as it grows.
  return {&passing.emplace_back(shape), color};
}

void Scene::AddGrid(FramePlan &plan, const CViewport &camera) {
  const Settings &settings = part.settings;
  const ConstructionGrid &grid = part.planeMan.grid;
  // A spacing of about zero would leave no distance between the lines.
  if (settings.hideGrid || grid.spacing <= kZeroTolerance) return;
  const DrawPass::Item lines = Passing(shape_OfGrid(grid, camera), settings.gridColor);
  const DrawPass::Item axes = Passing(shape_OfGridAxes(grid, settings.gridXColor, settings.gridYColor));
  plan.passes.push_back({.hasDepth = false, .opacity = kGridOpacity, .items = {lines}});
  plan.passes.push_back({.width = kThinAxisWidth, .hasDepth = false, .items = {axes}});
}

void Scene::AddTools(FramePlan &plan, const ToolMarker &marker) {
  if (const ClStepper *stepper = part.simulation.GetStepper(); stepper && stepper->source && stepper->node) {
    const CoordFrame &msys = stepper->source->msys;
    // The stepper's position counts in the operation's own system and is taken to the world below;
    // the marker's position is used as it is.
    const ToolPose &pose = stepper->current;
    AddTool(plan, stepper->node->data->tool, tool_Placement(ToWorld(msys, pose.position), pose.axis, msys.axes));
  }
  if (const MopRecord *op = part.GetCurrentOperation(); marker && op && op->toolpath) {
    AddTool(plan, op->tool, tool_Placement(marker->position, marker->axis, op->toolpath->msys.axes));
  }
}

void Scene::AddTool(FramePlan &plan, const ToolEntry *tool, const CoordFrame &placement) {
  const Settings &settings = part.settings;
  const ToolDisplayMode mode = settings.toolDisplayMode;
  if (!tool || mode == ToolDisplayMode::None) return;
  const Primitive form = mode == ToolDisplayMode::Wire ? Primitive::Lines : Primitive::Triangles;
  // Any mode but Translucent gives opacity 1, which keeps the pass among the solid ones.
  plan.passes.push_back({.opacity = mode == ToolDisplayMode::Translucent ? kToolOpacity : 1,
                         .items = {Passing(shape_OfTool(*tool, placement, form, settings))}});
  // An unset variable is empty and does not start with 0, so the tip is drawn by default.
  if (qgetenv("QRX_DISPLAYTOOLTIP").startsWith('0')) return;
  // With the tip itself as origin, the vertex is stored as a zero offset and loses no precision
  // far out.
  Shape tip{Primitive::Points, placement.origin};
  tip.AddVertex(placement.origin, InverseOf(settings.backgroundColor));
  plan.passes.push_back({.width = kMarkerSize, .items = {Passing(tip)}});
}
