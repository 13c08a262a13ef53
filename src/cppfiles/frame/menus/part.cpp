/*
 * Builds the Part menu, with submenus for the units and the construction plane that are made first
 * and then placed in the list by name.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu PartMenu() {
  const Menu units{"Part &Units", {{31235, "&Inch"}, {31236, "&Millimeter"}}};
  // 33171 sets the plane to the view. The opposite, turning the camera to the plane, is 33256 in
  // ViewMenu.
  const Menu plane{"&CPlane",
                   {{33168, "Set CPlane Origin"},
                    {33169, "Set CPlane Elevation"},
                    {33170, "Rotate CPlane"},
                    {33171, "Set CPlane to View"},
                    {33172, "Set CPlane to 3 Points"},
                    {33174, "Align CPlane to planar object"},
                    {33187, "Specify CPlane X-Axis"},
                    {33173, "Create CSYS from CPlane"}}};
  return {"&Part",
          {{32868, "Part Information .."},
           units,
           kSeparator,
           {33040, "Orient all Geometry in part"},
           {33259, "Locate all Geometry in part"},
           kSeparator,
           {33161, "Layer Manager"},
           {33175, "Coordinate System Manager"},
           kSeparator,
           plane}};
}
