/*
 * Hides what would cover the stock and brings it back, touching the visibility flags directly.
 * Whether something is hidden is told by `hidden` having a value, not by `on`, so a Pause can show
 * everything while the mode stays on.
 */
#include "CmdTargets/part/StockMode.h"

#include "CmdTargets/part/PartModel.h"

void StockMode::Enter() {
  on = true;
  if (part.settings.doStockViewChange) HideLayersAndCsys();
  part.simulation.RestoreOperationStock();
  part.UpdateAllViews(HintStockRestored);
  part.UpdateAllViews(HintRepaint);
}

bool StockMode::Leave() {
  RestoreLayersAndCsys();
  return std::exchange(on, false);
}

void StockMode::HideLayersAndCsys() {
  // A second pass would find everything invisible already and overwrite the user's choices with
  // that.
  if (hidden) return;
  hidden = Hidden{.hideGrid = std::exchange(part.settings.hideGrid, true),
                  .hideToolpath = std::exchange(part.settings.hideToolpath, true)};
  for (const Owned<CLayer> &layer : part.layerMan.GetLayers()) {
    if (std::exchange(layer->record->visible, false)) hidden->layers.push_back(layer->record.get());
  }
  for (const Owned<Csys> &csys : part.csysMan.GetList()) {
    if (std::exchange(csys->displayed, false)) hidden->systems.push_back(csys.get());
  }
}

void StockMode::RestoreLayersAndCsys() {
  if (!hidden) return;
  // Going through the present layers means that a record deleted meanwhile is never dereferenced.
  for (const Owned<CLayer> &layer : part.layerMan.GetLayers()) {
    if (std::ranges::count(hidden->layers, layer->record.get()) > 0) layer->record->visible = true;
  }
  for (const Owned<Csys> &csys : part.csysMan.GetList()) {
    if (std::ranges::count(hidden->systems, csys.get()) > 0) csys->displayed = true;
  }
  part.settings.hideGrid = hidden->hideGrid;
  part.settings.hideToolpath = hidden->hideToolpath;
  hidden.reset();
}
