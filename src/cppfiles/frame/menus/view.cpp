/*
 * Builds the View menu and the list of bars, which is a function of its own and hangs as a submenu
 * at the end of the menu.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu BarsPopup() {
  return {"&Bars",
          {{59604, "Main"},
           {59605, "View Bar"},
           {59606, "Text Bar"},
           {59601, "Command Input"},
           {59603, "CAD Tools"},
           {59600, "Browser"},
           {59393, "Status Bar"}}};
}

Menu ViewMenu() {
  // Two groups work together here: the first three only choose the axis, and the last two start a
  // mode in which each click turns the model by 10 degrees.
  const Menu steps{"&Rotate by Steps",
                   {{32781, "Rotate about X axis"},
                    {32782, "Rotate about Y axis"},
                    {32783, "Rotate about Z axis"},
                    {32784, "Rotate Clockwise"},
                    {32785, "Rotate Counter Clockwise"}}};
  // For the view modes, such as Pan Dynamics, the id is also the number of a ViewMode value, so it
  // cannot be changed here alone.
  return {"&View",
          {{32778, "Fit"},
           {32790, "Zoom Box"},
           {32774, "Zoom In"},
           {32775, "Zoom Out"},
           {32777, "Center"},
           {32779, "Repaint"},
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
           {33256, "View to &CPlane"},
           steps,
           kSeparator,
           {32814, "Hide &Stock"},
           {32815, "Hide Toolpath"},
           {32872, "Hide Active Machining Regions"},
           {33001, "Display Construction &Grid"},
           {33042, "Hide Coordinate Axes"},
           {32878, "&Shade Part"},
           {32926, "&Display Next Z Level"},
           kSeparator,
           BarsPopup()}};
}
