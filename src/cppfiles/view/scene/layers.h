// The kinds of thing in the scene. Each adds its passes to a frame, and keeps its batches until what they show changes.
#pragma once

#include <QScopedValueRollback>
#include <map>
#include <unordered_map>

#include "cfiles/base/objectid.h"
#include "cppfiles/view/gl/Renderer.h"

class MGraphic;
class PartModel;
struct MopRecord;
struct Settings;

// The colour of a curve that is not selected. The greys that new layers and plain imports have suit surfaces; a line in
// them would be lost.
RgbColor scene_ColorOf(const MGraphic &curve, const Settings &settings);

// Sums up what a batch was made of.
struct Fingerprint {
  template <class... Number>
  void Add(Number... numbers) {
    ((value = std::rotl((value ^ static_cast<std::uint64_t>(numbers)) * 0x9E3779B97F4A7C15, 29) + 1), ...);
  }
  std::uint64_t value = 0;
};

// While it lives, the engine's drawing calls (display.h) go to the functions that it has put into the host table.
struct HostDrawingGuard : QScopedValueRollback<HostDisplay> {
  HostDrawingGuard() : QScopedValueRollback(host_Table().display) {}
  HostDisplay *operator->() const { return &host_Table().display; }
};

class SurfaceLayer {
 public:
  void AddTo(FramePlan &plan, const PartModel &part);

 private:
  struct Kept {
    std::map<DisplayMode, Batch> faces;
    std::map<WireframeMode, Batch> edges;
  };
  void FollowDatabase(const PartModel &part);
  const Batch &FacesOf(const MGraphic &surface, DisplayMode mode);
  const Batch &EdgesOf(const MGraphic &surface, WireframeMode mode);

  std::unordered_map<ObjectId, Kept> kept;  // by shape stamp
  ObjectId databaseStamp = 0;
  double coarseCell = 0;  // 0: the part is small enough
};

class CurveLayer {
 public:
  // A quick frame takes the strokes that there are.
  void AddTo(FramePlan &plan, const PartModel &part, const CViewport &camera, FrameQuality quality);

 private:
  struct Kept {
    std::uint64_t fingerprint = 0;
    std::optional<Batch> lines, markers;
  };
  void Renew(Kept &batches, const std::vector<const MGraphic *> &curves, const PartModel &part) const;

  Kept all, selected;
  double tolerance = 0;
};

class ToolpathLayer {
 public:
  void AddTo(FramePlan &plan, const PartModel &part);

  // The operation of which only one level shows.
  struct {
    const MopRecord *operation = nullptr;
    int index = 0;
  } levelFilter;

 private:
  std::unordered_map<std::uint64_t, std::unique_ptr<Batch>> kept;  // by fingerprint
};

class StockLayer {
 public:
  // Makes the pass that shows the stock's model as it is now.
  DrawPass MakePass(const PartModel &part);

 private:
  void Keep(std::uint64_t key, const std::function<Shape()> &make);
  void TakeKitStock();
  void TakeHeightMap(const PartModel &part);

  std::unordered_map<std::uint64_t, std::unique_ptr<Batch>> tiles, formerTiles;
  DrawPass pass;
};
