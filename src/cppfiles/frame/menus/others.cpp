/*
 * Holds three short menus and the function that gathers the menus of the main window. MainMenus
 * calls one builder for each, and the order of the calls is the order of the list.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu MeasureMenu() {
  return {"Meas&ure",
          {{32907, "&Vertex Coordinates"},
           {32908, "&2 Vertex Distance"},
           {32910, "&3 Vertex Radius"},
           {33244, "&Arc Radius"},
           {33261, "An&gle"},
           kSeparator,
           {32911, "Part &Bounding Box"},
           {32912, "Part &Center"}}};
}

Menu PreferencesMenu() {
  return {"P&references",
          {{32876, "&Tolerances"},
           {33066, "&Machining Preferences"},
           {33157, "Set Simulation Settings"},
           {33250, "Command Preferences"},
           kSeparator,
           {32877, "&Display Preferences"},
           {33007, "C&olor Preferences"},
           {32941, "&Lighting Preferences"},
           {33000, "&Grid Preferences"}}};
}

Menu HelpMenu() { return {"&Help", {{57670, "&Help Topics"}}}; }

// A menu is in the list only if its builder is called here. The 14 titles use different access
// keys, F E S V P D K T M I O U R H, so a new title needs a letter that is still free.
std::vector<Menu> MainMenus() {
  return {FileMenu(), EditMenu(),      SelectMenu(),   ViewMenu(), PartMenu(),    DrawMenu(),        StockMenu(),
          ToolMenu(), MachiningMenu(), SimulateMenu(), PostMenu(), MeasureMenu(), PreferencesMenu(), HelpMenu()};
}
