// The commands that switch parts of the picture on and off.
#include "Simulation/CutSim.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/scene/Scene.h"

namespace {

// Makes the action of a plain on/off setting. It keeps only the member pointer and looks the
// document up at each run, so the static commands below can be built before there is a document.
Action Flip(bool Settings::*setting) {
  return [setting] {
    Doc().settings.*setting = !(Doc().settings.*setting);
    Doc().UpdateAllViews(HintRepaint);
  };
}

// The counterpart of Flip for the check mark; it also reads the document only when asked.
std::function<bool()> IsOn(bool Settings::*setting) {
  return [setting] { return Doc().settings.*setting; };
}

// A stock that has no model, which the simulation has reported, stays hidden.
void OnHideStock() {
  bool &hidden = Doc().settings.hideStock;
  // If the stock is shown, the first test is true, so it becomes hidden and EnsureModel is not
  // called. If it is hidden, the result is the opposite of EnsureModel: success shows the stock,
  // failure leaves it hidden.
  hidden = !hidden || !Doc().simulation.EnsureModel();
  // Needed only when the stock has just become visible.
  if (!hidden) Doc().simulation.RestoreOperationStock();
  Doc().UpdateAllViews(HintStockVisibility);
}

void OnResetCutColor() {
  // Stock and model are dereferenced without a test, so this relies on the enabled condition of
  // kResetCutColor.
  CutSim_ClearMarks(*Doc().GetStock()->simulationModel);
  Doc().UpdateAllViews(HintStockVisibility);
}

const Command kHideStock{{.id = 32814,
                          .name = "Hide Stock",
                          .prompt = "Toggle Display Stock",
                          .enabled = [] { return Doc().stockMode.IsOn() && Doc().GetStock(); },
                          .checked = IsOn(&Settings::hideStock),
                          .run = OnHideStock}};

// The operation is tested before its toolpath, because there may be no current one.
const Command kHideToolpath{
    {.id = 32815,
     .name = "Hide Toolpath",
     .prompt = "Toggle Display Toolpath",
     .enabled = [] { return Doc().GetCurrentOperation() && Doc().GetCurrentOperation()->toolpath; },
     .checked = IsOn(&Settings::hideToolpath),
     .run = Flip(&Settings::hideToolpath)}};

const Command kHideRegions{{.id = 32872,
                            .name = "Hide Regions",
                            .prompt = "Hide Active Machining Regions",
                            .enabled = [] { return Doc().GetCurveCount() > 0; },
                            .checked = IsOn(&Settings::hideRegions),
                            .run = Flip(&Settings::hideRegions)}};

const Command kResetCutColor{{.id = 32874,
                              .name = "Reset Cut Stock Color",
                              .prompt = "Show cut surfaces in the color of the stock again",
                              .enabled = [] { return scene_ShowsStock(Doc()); },
                              .run = OnResetCutColor}};

// The setting is positive here: checked means shaded, while for the hide commands it means out of
// sight.
const Command kShadePart{{.id = 32878,
                          .name = "Shade Part",
                          .prompt = "Show the part shaded or as a wireframe",
                          .enabled = [] { return Doc().GetSurfaceCount() > 0; },
                          .checked = IsOn(&Settings::shadingMode),
                          .run = Flip(&Settings::shadingMode)}};

// The label speaks of display but the setting of hiding, so the check mark is inverted: hideGrid
// false gives a checked item. Flip needs no such change, since it only toggles.
const Command kHideGrid{{.id = 33001,
                         .name = "Display Construction Grid",
                         .prompt = "Display Construction Grid",
                         .checked = [] { return !Doc().settings.hideGrid; },
                         .run = Flip(&Settings::hideGrid)}};

const Command kHideAxes{{.id = 33042,
                         .name = "Hide Coordinate Axes",
                         .prompt = "Hide Coordinate Axes",
                         .checked = IsOn(&Settings::hideAxes),
                         .run = Flip(&Settings::hideAxes)}};

}  // namespace
