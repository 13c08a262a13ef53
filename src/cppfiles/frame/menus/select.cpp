/*
 * Builds the short selection popup and extends it to the Select menu, so the five shared commands
 * are written down once.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu SelectPopup() {
  return {"&Select",
          {{33031, "&Single "}, {33030, "&Rectangle"}, {33029, "&Polygon"}, {33032, "&All"}, {33033, "&None"}}};
}

Menu SelectMenu() {
  return Followed(SelectPopup(),
                  {kSeparator, {33186, "&Select Holes"}, {32886, "Select Regions"}, {33162, "Selection Masks"}});
}
