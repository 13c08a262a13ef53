// The menus and popups of the main window. They name every command that the program offers; one that is not declared
// is grey (classlib/commands/menus.h). CMainFrame::TrackPopup shows a popup.
#pragma once

#include "classlib/commands/menus.h"

// From left to right, and each of them.
std::vector<Menu> MainMenus();
Menu FileMenu(), EditMenu(), SelectMenu(), ViewMenu(), PartMenu(), DrawMenu(), StockMenu(), ToolMenu(), MachiningMenu(),
    SimulateMenu(), PostMenu(), MeasureMenu(), PreferencesMenu(), HelpMenu();

// The submenus of "Draw", which are also the tabs of the CAD tools bar.
std::vector<Menu> DrawingFamilies();

// The tool bars, and the commands that show each bar.
Menu MainBarButtons(), ViewBarButtons(), BarsPopup();

Menu StockPopup();
// The machining methods by family, and all four as submenus.
Menu ThreeAxisPopup(), PlanarPopup(), DrillPopup(), FourthAxisPopup(), MethodsPopup();
// For a right click in the view: without a selection, and on one.
Menu SelectPopup(), SelectionPopup();
