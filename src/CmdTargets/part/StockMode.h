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

  // Turns the mode on, loads the stock as the current operation has left it, and tells the views.
  void Enter();
  // Turns the mode off, and returns whether it was on. The caller repaints.
  bool Leave();

  // These hide what the mode hides, and show it again, without changing the mode. A second call does nothing.
  void HideLayersAndCsys();
  void RestoreLayersAndCsys();

  // While a Pause lives, everything has the user's own visibility, so that it can be saved.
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
