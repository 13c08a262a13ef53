// The menus of the main window, and popups.
#include <QApplication>
#include <QMenu>
#include <QMenuBar>

#include "drive/input.h"

namespace {

// From the menu bar or the popup down to an entry.
using Path = QList<QAction *>;

// Lists an entry before those of its submenu, so File > Export > PDF adds three paths, one for
// each level. A hidden entry takes its whole submenu with it.
void CollectPaths(const QWidget &menu, const Path &above, QList<Path> &paths) {
  for (QAction *entry : menu.actions()) {
    if (entry->isSeparator() || !entry->isVisible()) continue;
    paths << above + Path{entry};
    if (entry->menu()) CollectPaths(*entry->menu(), above + Path{entry}, paths);
  }
}

bool EndsWith(const Path &path, const QStringList &names) {
  const auto same = [](const QString &name, const QAction *entry) { return Reads(entry->text(), name); };
  // Compared from the end, so "Export>PDF" finds File > Export > PDF. The sizes are checked first
  // because std::equal would otherwise read beyond a shorter path.
  return names.size() <= path.size() && std::equal(names.rbegin(), names.rend(), path.rbegin(), same);
}

QWidget &RootMenu() {
  // An open context menu goes before the menu bar. A popup that is no QMenu, such as the list of a
  // combo box, is passed over.
  if (auto *popup = qobject_cast<QMenu *>(QApplication::activePopupWidget())) return *popup;
  auto *bar = FreeMainWindow().findChild<QMenuBar *>();
  Require(bar, "there is no menu bar");
  return *bar;
}

// A whole path comes before the end of a longer one, and a command that stands in two menus is one.
Path FindPath(const QWidget &root, const QString &text, bool submenu) {
  const QStringList names = text.split('>');
  QList<Path> all, found;
  CollectPaths(root, {}, all);
  // Keeps only submenus or only commands, so a command and a submenu of the same name don't get in
  // each other's way.
  all.removeIf([&](const Path &path) { return !EndsWith(path, names) || (path.back()->menu() != nullptr) != submenu; });
  for (const Path &path : all) {
    if (path.size() == names.size()) return path;
    if (found.isEmpty() || found.back().back() != path.back()) found << path;
  }
  return Only(found, submenu ? "menu" : "entry");
}

// Goes down one level in each call and lets the next level wait for its own turn, when the submenu
// is open. From the bar, File > Export > PDF clicks File, makes Export the active entry and then
// clicks PDF.
void Choose(QWidget &menu, Path path) {
  QAction *entry = path.takeFirst();
  // Asked only when this level's turn comes, so a menu that updates its entries while it opens is
  // judged by what it then shows.
  Require(entry->isEnabled(), "the entry is disabled");
  auto *bar = qobject_cast<QMenuBar *>(&menu);
  auto *popup = qobject_cast<QMenu *>(&menu);
  if (popup && path.isEmpty()) return Click({popup, popup->actionGeometry(entry).center()});
  if (bar) {
    Click({bar, bar->actionGeometry(entry).center()});
  } else {
    Later([=] { popup->setActiveAction(entry); });  // the mouse would have to rest there
  }
  Later([=] {
    Require(entry->menu()->isVisible(), "the menu has not opened");
    Choose(*entry->menu(), path);
  });
}

void MenuStep(StepWords &words) {
  QWidget &root = RootMenu();
  Choose(root, FindPath(root, words.TakeRest(), false));
}

void PrintMenu(StepWords &words) {
  QWidget &root = RootMenu();
  // A submenu is read without being opened, so its entries appear in their present state.
  const QWidget &menu = words.AtEnd() ? root : *FindPath(root, words.TakeRest(), true).back()->menu();
  for (const QAction *entry : menu.actions()) {
    if (entry->isSeparator() || !entry->isVisible()) continue;
    Print("entry " + Shown(entry->text()) + Marks(entry->isChecked(), !entry->isEnabled()));
  }
}

const Step kMenu{"menu", MenuStep};
// Steps and read-outs have separate tables, so both can be called "menu".
const ReadOut kMenuEntries{"menu", PrintMenu};

}  // namespace
