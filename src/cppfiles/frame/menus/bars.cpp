/*
 * Builds the contents of two tool bars as plain Menu values, a title and a list of ids and labels
 * with separators between the groups. The ids recur in the File, Edit and View menus, so a button
 * and its menu item stand for the same command, while each place has its own label.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu MainBarButtons() {
  return {"Main",
          {{57600, "New"},
           {57601, "Open"},
           {57603, "Save"},
           kSeparator,
           {33022, "Cut Selection"},
           {107, "Copy Selection"},
           {33023, "Paste Selection"},
           kSeparator,
           {33163, "Undo"},
           {33183, "Redo"},
           {33258, "Recall"},
           kSeparator,
           {57607, "Print"},
           kSeparator}};
}

// A subset of ViewMenu in the same order, without Center, Repaint, the step rotations, the next Z
// level and the list of bars.
Menu ViewBarButtons() {
  return {"View Bar",
          {{32778, "Fit"},
           {32790, "Zoom Box"},
           {32774, "Zoom In"},
           {32775, "Zoom Out"},
           {32776, "Pan Dynamics"},
           {32844, "Zoom Dynamics"},
           {32842, "Trackball"},
           {32849, "Dynamic Rotate About Z"},
           kSeparator,
           {32786, "Top View"},
           {32787, "Front View"},
           {32846, "Right View"},
           {32788, "Left View"},
           {32789, "Iso View"},
           {33256, "View to CPlane"},
           kSeparator,
           {32814, "Hide Stock"},
           {32815, "Hide Toolpath"},
           {32872, "Hide Active Machining Regions"},
           {33001, "Display Construction Grid"},
           {33042, "Hide Coordinate Axes"},
           {32878, "Shade Part"}}};
}
