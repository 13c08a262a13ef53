/*
 * Fills menus, menu bars and toolbars from declared entries and command ids. The router decides
 * what appears: an id that it does not find adds nothing, and a submenu without a found command is
 * left out with its title. What is shown are the router's own actions, to which the widgets only
 * refer.
 */
#include "classlib/menus.h"

#include <QMenu>
#include <QMenuBar>
#include <QToolBar>
#include <algorithm>

#include "classlib/CommandRouter.h"
#include "classlib/Form.h"

namespace {

// Looks through all depths, since CommandIdsOf does; separators have id 0 and do not count.
bool IsOffered(const Menu &menu, const CommandRouter &router) {
  return std::ranges::any_of(CommandIdsOf(menu), [&](int id) { return router.Find(id); });
}

bool EndsWithButton(const QToolBar &bar) { return !bar.actions().isEmpty() && !bar.actions().back()->isSeparator(); }

}  // namespace

// Qt itself hides the separators that stand at an end or beside another.
void FillMenu(const Menu &menu, CommandRouter &router, QMenu &widget) {
  for (const MenuEntry &entry : menu.entries) {
    // The order of the tests matters: an id that is not found and has no submenu fails all three,
    // and so leaves no separator in its place.
    if (const CommandDeclaration *command = router.Find(entry.id)) {
      widget.addAction(&router.ActionFor(*command, tr(entry.menu.text)));
    } else if (IsOffered(entry.menu, router)) {
      FillMenu(entry.menu, router, *widget.addMenu(tr(entry.menu.text)));
    } else if (entry.id == 0 && entry.menu.entries.empty()) {
      widget.addSeparator();
    }
  }
}

void FillMenuBar(const std::vector<Menu> &menus, CommandRouter &router, QMenuBar &bar) {
  for (const Menu &menu : menus) {
    if (IsOffered(menu, router)) FillMenu(menu, router, *bar.addMenu(tr(menu.text)));
  }
}

void FillToolBar(const std::vector<int> &ids, CommandRouter &router, QToolBar &bar) {
  // A separator is held back until a found command follows: A, separator, unknown id, separator, B
  // gives A, one separator, B. One at the end is never added.
  bool gap = false;
  for (const int id : ids) {
    gap |= id == kBarSeparator;
    const CommandDeclaration *command = router.Find(id);
    if (!command) continue;
    // The gap is used up even on an empty bar, so none stands at the front.
    if (std::exchange(gap, false) && EndsWithButton(bar)) bar.addSeparator();
    QAction &action = router.ActionFor(*command, command->Name());
    bar.addAction(&action);
    // The button exists only once the action has been added.
    bar.widgetForAction(&action)->setProperty(kControlIdProperty, id);
  }
}

Menu Followed(Menu menu, const std::vector<MenuEntry> &entries) {
  menu.entries.insert(menu.entries.end(), entries.begin(), entries.end());
  return menu;
}

// Depth first: an entry's own id comes before those of its submenu.
std::vector<int> CommandIdsOf(const Menu &menu) {
  std::vector<int> ids;
  for (const MenuEntry &entry : menu.entries) {
    if (entry.id != 0) ids.push_back(entry.id);
    std::ranges::copy(CommandIdsOf(entry.menu), std::back_inserter(ids));
  }
  return ids;
}
