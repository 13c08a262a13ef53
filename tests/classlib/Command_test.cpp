/*
 * Sends command ids through a router and records which actions ran. Window commands, a focused
 * pane, a lock and a running computation compete for each id, and menus show the outcome as
 * enabled or grey.
 */
#include "classlib/commands/Command.h"

#include <QLineEdit>
#include <QMenu>
#include <QVBoxLayout>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "classlib/TestApplication.h"
#include "classlib/commands/CommandRouter.h"
#include "classlib/commands/menus.h"
#include "support/check.h"

namespace {

enum { kCopy = 1, kZoom, kGrey, kUndeclared };

struct Tree : QLineEdit, CommandPane {
  // Null for other ids lets the router go on to the window's commands, as zoom shows below.
  const CommandDeclaration *FindCommand(int id) const override { return id == kCopy ? &copy : nullptr; }
  CommandDeclaration copy;
};

struct Commands : testing::Test {
  Action Does(const char *deed) {
    return [this, deed] { deeds.push_back(deed); };
  }
  // Hands over the recorded deeds and empties the list, so each call sees only its own.
  Texts Try(std::initializer_list<int> ids) {
    for (const int id : ids) router.Route(id);
    return std::exchange(deeds, {});
  }

  // Stands first because Qt needs its application before a widget such as window is made.
  TestApplication application;
  Texts deeds;
  const Command copy{{.id = kCopy, .run = Does("copy")}}, zoom{{.id = kZoom, .whileBusy = true, .run = Does("zoom")}},
      grey{{.id = kGrey, .enabled = [] { return false; }, .run = Does("grey")}};
  bool locked = false;
  QWidget window;
  CommandRouter router{window, [this] { return locked; }};
};

TEST_F(Commands, AComputationRefusesSilentlyAndALockWithABeep) {
  host_Table().beep = Does("beep");
  EXPECT_EQ(Try({kCopy, kZoom, kGrey, kUndeclared}), (Texts{"copy", "zoom"}));
  locked = true;
  EXPECT_EQ(Try({kCopy, kZoom}), (Texts{"beep", "zoom"}));
  const QAction &action = router.ActionFor(kCopy, "Copy");
  EXPECT_TRUE(action.isEnabled());
  // The lock is still on, yet no beep follows: the computation is asked about first. Unlike the
  // lock, it also greys the action at the next UpdateStates.
  const Abortable busy;
  EXPECT_EQ(Try({kCopy, kZoom}), Texts{"zoom"});
  router.UpdateStates();
  EXPECT_FALSE(action.isEnabled());
}

TEST_F(Commands, APaneTakesItsIdsWhileItHasTheFocus) {
  QVBoxLayout layout(&window);
  Tree tree;
  QLineEdit other;
  tree.copy.run = Does("copy in the tree");
  layout.addWidget(&tree);
  layout.addWidget(&other);
  window.show();
  // Without an active window setFocus would not give the tree the focus.
  QApplication::setActiveWindow(&window);
  tree.setFocus();
  EXPECT_EQ(Try({kCopy, kZoom}), (Texts{"copy in the tree", "zoom"}));
  other.setFocus();
  EXPECT_EQ(Try({kCopy}), Texts{"copy"});
}

TEST_F(Commands, WhatNobodyHandlesIsGreyInAMenu) {
  QMenu menu;
  FillMenu({"", {{kUndeclared, "A"}, Menu{"B", {{kUndeclared, "C"}, kSeparator}}, Menu{"D", {{kZoom, "E"}}}}}, router,
           menu);
  ASSERT_EQ(menu.actions().size(), 3);
  EXPECT_FALSE(menu.actions()[0]->isEnabled());
  EXPECT_FALSE(menu.actions()[1]->menu()->actions()[0]->isEnabled());
  menu.actions()[2]->menu()->actions()[0]->trigger();
  EXPECT_EQ(deeds, Texts{"zoom"});
}

}  // namespace
