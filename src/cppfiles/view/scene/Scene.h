// Scene: the picture of a part as a camera sees it. Each time it reads the part afresh; layers.h keeps what is costly.
// Grid, surfaces, curves, stock, toolpaths and tool go through OpenGL, and the symbols (Symbols.h) on top of them.
#pragma once

#include <deque>

#include "cppfiles/view/front/drawables.h"
#include "cppfiles/view/scene/layers.h"

struct ToolEntry;

// Whether the model of the stock is in the picture: on the browser's Stock tab, unless it is hidden.
bool scene_ShowsStock(const PartModel &part);
// Empty without a stock.
BoundingBox scene_StockBox(const PartModel &part);
// The direction towards the light, of unit length, in the view's axes.
Vec3 scene_TowardsLight(const Settings &settings);

class Scene {
 public:
  explicit Scene(const PartModel &shown) : part(shown) {}
  ~Scene();

  // At the picture's size and scale. Without OpenGL the picture says so.
  void Render(const CViewport &camera, const ToolMarker &marker, FrameQuality quality, QImage &picture);
  // What the last fine picture took, without making its batches.
  double FineMilliseconds() const { return fineMilliseconds; }

  // Null for all levels.
  void ShowOnlyLevel(const MopRecord *operation, int index) { toolpaths.levelFilter = {operation, index}; }

 private:
  FramePlan Plan(const CViewport &camera, const ToolMarker &marker, FrameQuality quality);
  DrawPass::Item Passing(const Shape &shape, std::optional<RgbColor> color = {});
  void AddGrid(FramePlan &plan, const CViewport &camera);
  void AddTools(FramePlan &plan, const ToolMarker &marker);
  void AddTool(FramePlan &plan, const ToolEntry *tool, const CoordFrame &placement);

  const PartModel &part;
  Renderer renderer;
  SurfaceLayer surfaces;
  CurveLayer curves;
  ToolpathLayer toolpaths;
  StockLayer stock;
  std::deque<Batch> passing;  // those of one frame only
  double fineMilliseconds = 0;
};
