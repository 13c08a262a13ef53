/*
 * Builds the tool menu and the machining menus, whose methods are split into four families with
 * one function each. The four functions serve twice: MethodsPopup collects them alone, and
 * MachiningMenu sets them between its setup commands and those that generate and edit. A method
 * added to a family reaches both. Each call builds a new Menu, so the results share nothing.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu ToolMenu() {
  return {"&Tool",
          {{32810, "Create/Select Tool"},
           {32793, "Load Tool Library"},
           {32870, "Save Tool Library"},
           kSeparator,
           {32946, "&Tools List"}}};
}

// A family cannot be read from an id: 62042 and 62048 stand here among ids from 32773 to 33114.
Menu ThreeAxisPopup() {
  return {"&3 Axis Machining",
          {{32805, "Horizontal &Roughing"},
           {33077, "&Plunge Roughing"},
           kSeparator,
           {62042, "Horizontal &Re-roughing"},
           {33114, "&Plunge Re-roughing"},
           kSeparator,
           {32804, "Parallel &Finishing"},
           {32999, "3 Axis Poc&keting"},
           {32773, "&Horizontal Finishing"},
           kSeparator,
           {32806, "&Pencil Tracing"},
           {32807, "&Valley Re-Machining"},
           kSeparator,
           {32809, "Pla&teau Machining"},
           {32808, "Parallel &Hill Machining"},
           {62048, "Horizontal &Hill Machining"},
           kSeparator,
           {32919, "&Radial Machining"},
           {32922, "&Spiral Machining"},
           kSeparator,
           {32923, "&Curve Machining"},
           {33089, "Between &2 Curves Machining"},
           kSeparator,
           {33019, "&Reverse Post Milling"}}};
}

// The access key moves into the word when the first letter is taken: "Advanced Pocketing" has A,
// so "Advanced Profiling" uses D.
Menu PlanarPopup() {
  return {"&2-1/2 Axis Machining",
          {{32983, "&Facing"},
           {32942, "&Pocketing"},
           {32952, "&Profiling"},
           kSeparator,
           {33185, "&Advanced Pocketing"},
           {33191, "A&dvanced Profiling"},
           kSeparator,
           {33149, "Re-&Machining"},
           kSeparator,
           {62311, "&Hole Pocketing"},
           {33147, "&Thread Milling"},
           kSeparator,
           {32981, "&Engraving"}}};
}

// 33186 is the command that SelectMenu also lists; a separator sets it apart from the drilling
// methods.
Menu DrillPopup() {
  return {"&Drill",
          {{33186, "&Select Holes"},
           kSeparator,
           {32954, "&Drilling"},
           {32955, "&Tapping"},
           {32957, "&Boring"},
           {32959, "&Reverse Boring"}}};
}

Menu FourthAxisPopup() {
  return {
      "&4th Axis Machining",
      {{33050, "&Rotate Table"}, kSeparator, {33069, "&4th Axis Parallel Finishing"}, {33070, "4th Axis &Engraving"}}};
}

// A Menu converts to an item, so the list can consist of submenus alone.
Menu MethodsPopup() { return {"", {ThreeAxisPopup(), PlanarPopup(), DrillPopup(), FourthAxisPopup()}}; }

// The families stand in the same order as in MethodsPopup. Nothing ties the two lists together, so
// a fifth family has to be added to both.
Menu MachiningMenu() {
  return {"&Machining",
          {{33224, "Setup Machine Tool"},
           {34006, "Table Rotation &Params"},
           {32836, "Clearance Control"},
           {32831, "&Set Feeds/Speeds"},
           {32921, "Load Feeds/Speeds"},
           kSeparator,
           ThreeAxisPopup(),
           PlanarPopup(),
           DrillPopup(),
           FourthAxisPopup(),
           kSeparator,
           {121, "Generate"},
           {32917, "Generate All"},
           {32891, "Toolpath Editor"},
           {32945, "&Machining Operations List"}}};
}
