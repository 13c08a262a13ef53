// CBrowserDockWnd: the pane with the four trees, and above them the buttons that go with the one in view. The
// document's stock mode is on exactly while the Stock tab can be seen.
//
// CTreeViewDragDrop.h is the base of the trees: CGeomView.h, CToolView.h, CMopsView.h and CStockView.h.
#pragma once

#include <QTabWidget>

#include "CmdTargets/part/PartView.h"
#include "ui/bars/ButtonBar.h"
#include "ui/bars/DockBar.h"

class CLumDoc;
class CMainFrame;

enum class BrowserTab { Geom, Tools, Mops, Stock };

class CBrowserDockWnd : public DockBar, private PartView {
 public:
  // Docks at the left of the frame, and must end before it.
  CBrowserDockWnd(CLumDoc &document, CMainFrame &mainFrame);
  ~CBrowserDockWnd() override;

  void ActivateTab(BrowserTab tab) { tabs.setCurrentIndex(static_cast<int>(tab)); }
  BrowserTab GetActiveTab() const { return static_cast<BrowserTab>(tabs.currentIndex()); }

 private:
  void AddTrees();
  void FitTabs();
  void ShowButtons();
  void ShowStock();
  void FollowWithStockMode();

  void OnUpdate(const Update &update) override;
  bool eventFilter(QObject *watched, QEvent *event) override;

  CLumDoc &doc;
  CMainFrame &frame;
  ButtonBar buttons;
  QTabWidget tabs;
  int widthOfTabs = 0;  // with their names
};
