/*
 * Builds the stock popup and extends it to the Stock menu.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu StockPopup() {
  return {"Stoc&k",
          {{32800, "Bo&x Stock"},
           {33085, "&Cylinder Stock"},
           {32802, "&Part Box Stock"},
           {33086, "Part C&ylinder Stock"},
           {32801, "Part &Offset Stock"},
           {32927, "&Regions Stock"},
           {32803, "&Toolpath Box Stock"},
           kSeparator,
           {34001, "&Import Stock..."}}};
}

// The menu takes over the popup's title and items, so a new kind of stock belongs in StockPopup.
Menu StockMenu() { return Followed(StockPopup(), {kSeparator, {33041, "Locate Part Within Stock"}}); }
