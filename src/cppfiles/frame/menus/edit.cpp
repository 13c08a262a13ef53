/*
 * Lists the commands on a selection twice, with full labels for the Edit menu and short ones for
 * the popup. The ids are the same, as 33081 for both "Translate Selection" and "Move", so a change
 * to one list has to be weighed for the other.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu EditMenu() {
  return {"&Edit",
          {{33163, "Undo previous command"},
           {33183, "Redo previous command"},
           {33258, "Recall previous command"},
           {33137, "Undo previous input"},
           kSeparator,
           {33022, "Cut Selection"},
           {107, "Copy Selection"},
           {33023, "Paste Selection"},
           kSeparator,
           {33081, "Translate Selection"},
           {33078, "Rotate Selection"},
           {33260, "Rotate Selection by 3 Points"},
           {33079, "Scale Selection"},
           {33080, "Mirror Selection"},
           kSeparator,
           {33209, "Properties..."}}};
}

// Here the transformations come before cut, copy and paste, the reverse of EditMenu.
Menu SelectionPopup() {
  return {"",
          {{33081, "Move"},
           {33078, "Rotate"},
           {33260, "Rotate by 3 Pts"},
           {33079, "Scale"},
           {33080, "Mirror"},
           kSeparator,
           {33022, "Cut"},
           {107, "Copy"},
           {33023, "Paste"},
           kSeparator,
           {33209, "Properties..."}}};
}
