// Every entry of a menu, every button and every popup of a tree does something.
#include <QContextMenuEvent>
#include <QMenu>

#include "CmdTargets/part/SamplePart.h"
#include "classlib/forms/Form.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "cppfiles/view/ViewRig.h"
#include "support/check.h"
#include "ui/browser/CBrowserDockWnd.h"
#include "ui/browser/CTreeViewDragDrop.h"
#include "ui/editor/CToolPathEditorDlg.h"

namespace {

constexpr BrowserTab kTabs[] = {BrowserTab::Geom, BrowserTab::Tools, BrowserTab::Mops, BrowserTab::Stock};

// As a right click on each row opens them.
void OpenPopups(CTreeViewDragDrop &tree) {
  // indexBelow walks the rows that are on view, so the tree must be expanded first or the children
  // would be skipped.
  tree.Refresh();
  tree.expandAll();
  for (QModelIndex row = tree.model()->index(0, 0); row.isValid(); row = tree.indexBelow(row)) {
    // The click carries the same empty position for each row, so the current index is what tells
    // the tree which row is meant.
    tree.setCurrentIndex(row);
    QContextMenuEvent click(QContextMenuEvent::Mouse, {}, {});
    QApplication::sendEvent(tree.viewport(), &click);
  }
}

TEST(Menus, NameOnlyCommandsThatAreThere) {
  ViewRig rig;
  FillSamplePart(rig.doc);
  const CToolPathEditorDlg editor(rig.doc, rig.frame);
  CBrowserDockWnd browser(rig.doc, rig.frame);
  rig.frame.show();
  for (const BrowserTab tab : kTabs) browser.ActivateTab(tab);
  const auto trees = browser.findChildren<CTreeViewDragDrop *>();
  for (CTreeViewDragDrop *tree : trees) OpenPopups(*tree);
  // The popups are opened before the actions are gathered, because the check sees those that are
  // children of rig.frame.commands by then.
  for (const Menu &popup : {BarsPopup(), StockPopup(), MethodsPopup(), SelectPopup(), SelectionPopup()}) {
    rig.frame.TrackPopup(popup, {});
  }

  const auto actions = rig.frame.commands.findChildren<QAction *>(Qt::FindDirectChildrenOnly);
  // Keeps the loop below from passing on an almost empty list.
  EXPECT_GT(actions.size(), 250);
  for (const QAction *action : actions) {
    const int id = action->property(kControlIdProperty).toInt();
    // A command may be known to the program as a whole or to a single tree; one of the two is
    // enough.
    const auto takesIt = [id](const CTreeViewDragDrop *tree) { return tree->FindCommand(id) != nullptr; };
    EXPECT_TRUE(Command::Find(id) || std::ranges::any_of(trees, takesIt)) << id << ' ' << action->text().toStdString();
  }
}

}  // namespace
