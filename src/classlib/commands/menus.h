// Menus, popups and tool bars are lists of ids and English texts, complete from the start:
//
//   const Menu kFile{"&File", {{57600, "&New"}, kSeparator, Menu{"&Knowledge Base", {{34003, "&Load..."}}}}};
//
// An id that nobody handles is grey. In a tool bar the texts are the tool tips.
#pragma once

#include <vector>

class CommandRouter;
class QMenu;
class QMenuBar;
class QToolBar;
struct MenuEntry;

struct Menu {
  const char *text = "";
  std::vector<MenuEntry> entries;
};

struct MenuEntry {
  MenuEntry(int commandId, const char *text) : id(commandId), menu{text} {}
  MenuEntry(Menu submenu) : menu(std::move(submenu)) {}

  int id = 0;  // 0: a submenu, or with no entries a separator
  Menu menu;
};

inline const MenuEntry kSeparator{Menu{}};

void FillMenu(const Menu &menu, CommandRouter &router, QMenu &widget);
void FillMenuBar(const std::vector<Menu> &menus, CommandRouter &router, QMenuBar &bar);
void FillToolBar(const Menu &menu, CommandRouter &router, QToolBar &bar);

// The menu with further entries at its end.
Menu Followed(Menu menu, const std::vector<MenuEntry> &entries);
// The commands of the menu and its submenus.
std::vector<int> CommandIdsOf(const Menu &menu);
