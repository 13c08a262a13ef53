// StockMode: while the browser shows its Stock tab, and the setting "DoStockViewChange" asks for it, layers, coordinate
// systems, grid and toolpath are hidden so that the stock stands alone. Leaving gives each its own visibility back.
#pragma once

#include <optional>
#include <vector>

#include "CmdTargets/part/CsysMan.h"

class PartModel;

class StockMode {
 public:
  explicit StockMode(PartModel &model) : part(model) {}

  bool IsOn() const { return on; }
  bool IsPartVisible() const { return !hidden; }

  // Also loads the stock as the current operation has left it, and tells the views.
  void Enter();
  // Whether it was on. The caller repaints.
  bool Leave();

  // For when the setting is changed while the mode is on. Each does nothing a second time.
  void HideLayersAndCsys();
  void RestoreLayersAndCsys();

  // While one lives everything has the user's own visibility: for saving.
  class [[nodiscard]] Pause {
   public:
    explicit Pause(StockMode &paused) : mode(paused), wasHidden(paused.hidden) { mode.RestoreLayersAndCsys(); }
    ~Pause() {
      if (wasHidden) mode.HideLayersAndCsys();
    }
    Pause(const Pause &) = delete;
    Pause &operator=(const Pause &) = delete;

   private:
    StockMode &mode;
    bool wasHidden;
  };

 private:
  // What was visible. The pointers are only compared, for their records may be gone.
  struct Hidden {
    std::vector<const LayerRecord *> layers;
    std::vector<const Csys *> systems;
    bool hideGrid = false, hideToolpath = false;
  };

  PartModel &part;
  bool on = false;
  std::optional<Hidden> hidden;
};
