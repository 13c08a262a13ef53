#include "classlib/commands/menus.h"

#include <QMenu>
#include <QMenuBar>
#include <QToolBar>
#include <algorithm>

#include "classlib/commands/CommandRouter.h"
#include "classlib/forms/Form.h"

// Qt itself hides the separators that stand at an end or beside another.
void FillMenu(const Menu &menu, CommandRouter &router, QMenu &widget) {
  for (const MenuEntry &entry : menu.entries) {
    if (entry.id != 0) {
      widget.addAction(&router.ActionFor(entry.id, tr(entry.menu.text)));
    } else if (entry.menu.entries.empty()) {
      widget.addSeparator();
    } else {
      FillMenu(entry.menu, router, *widget.addMenu(tr(entry.menu.text)));
    }
  }
}

void FillMenuBar(const std::vector<Menu> &menus, CommandRouter &router, QMenuBar &bar) {
  for (const Menu &menu : menus) FillMenu(menu, router, *bar.addMenu(tr(menu.text)));
}

void FillToolBar(const Menu &menu, CommandRouter &router, QToolBar &bar) {
  for (const MenuEntry &entry : menu.entries) {
    if (entry.id == 0) {
      bar.addSeparator();
      continue;
    }
    QAction &action = router.ActionFor(entry.id, tr(entry.menu.text));
    bar.addAction(&action);
    bar.widgetForAction(&action)->setProperty(kControlIdProperty, entry.id);
  }
}

Menu Followed(Menu menu, const std::vector<MenuEntry> &entries) {
  menu.entries.insert(menu.entries.end(), entries.begin(), entries.end());
  return menu;
}

std::vector<int> CommandIdsOf(const Menu &menu) {
  std::vector<int> ids;
  for (const MenuEntry &entry : menu.entries) {
    if (entry.id != 0) ids.push_back(entry.id);
    std::ranges::copy(CommandIdsOf(entry.menu), std::back_inserter(ids));
  }
  return ids;
}
