// CMainFrame: the program's window, with its menus (menus/mainmenu.h), bars and panes around the 3D view.
//
// Every command comes through its router, which keeps most of them out during a computation or a pick
// (classlib/commands/CommandRouter.h). The frame names no command's handler: those declare themselves, in the folders
// above.
#pragma once

#include "CmdTargets/part/PartView.h"
#include "classlib/commands/CommandRouter.h"
#include "classlib/commands/menus.h"
#include "cppfiles/frame/HandlerSlot.h"
#include "dialogs/SheetFrame.h"
#include "ui/bars/CCommandLineDlg.h"
#include "ui/bars/CLayerCombo.h"
#include "ui/bars/CMainStatusBar.h"
#include "ui/bars/CTextBar.h"
#include "ui/bars/DockBar.h"
#include "ui/icons/IconFamily.h"

class CLumDoc;
struct ToolEntry;

class CMainFrame : public SheetFrame, public HandlerSlot, private PartView {
 public:
  explicit CMainFrame(CLumDoc &document);

  // There must be one; a run without a display has none.
  static CMainFrame &Get();

  CommandRouter commands{*this, [this] { return pickLock; }, [](int id) { return FamilyIcon(id); }};
  // False when it is refused, disabled or unknown.
  bool RouteCommand(int id) { return commands.Route(id); }
  // Shows a popup at a point of the screen, and returns at once; the choice is routed like any command.
  void TrackPopup(const Menu &menu, QPoint at);

  // Brings the title, the bars and the states of all commands up to date.
  void OnIdle();

  // Bars and panes. Units, tool and layers follow the document by themselves.

  CMainStatusBar status{commands};
  CTextBar textBar;
  DockBar commandInputBar{kCommandInputBarId, tr("Command Input Bar"), kTopOrBottom, DockBar::Grip::Left};
  CCommandLineDlg commandLine;
  // Empty until the toolpath editor becomes its widget, and hidden at every start.
  DockBar editorBar{kToolpathEditorBarId, tr("Toolpath Editor"), kLeftOrRight};

  // Adds a pane that a folder above makes. The pane leaves the frame when it ends.
  void AddPane(DockBar &pane, Qt::DockWidgetArea side);
  // Null for one that is not there.
  QWidget *FindBar(BarId id) const;
  // Once all panes are there: puts the window and its bars where they were when it was last closed.
  void RestoreLayout();

  void SetStatusMessage(const QString &text) { status.SetMessageText(text); }
  void ShowCursorPosition(const Vec3 &point) { status.SetCursorPosition(point); }
  // False while the command line is hidden.
  bool FocusCommandLine() { return commandLine.TakeFocus(); }
  // With the colour of the current layer.
  void ShowTextBar();
  bool IsEditorBarVisible() const { return !editorBar.isHidden(); }

  // Handed down by the folders that do the work. Without the first, a sheet's pick ends without a point.
  std::function<std::unique_ptr<PointPicker>(CPickPropertySheet &)> makePointPicker;
  std::function<void(MopSheetMessage, const MopSheetRequest &)> onSheetRequest;
  // An Escape that has no computation to stop.
  Action onEscape;

 private:
  void BuildMenus();
  void CreateBars();
  void AddBar(BarId id, QToolBar &bar);
  void SaveLayout() const;
  void UpdateTitle();
  void UpdateBars();
  void ShowToolInfo(const ToolEntry *tool);

  void OnUpdate(const Update &update) override;
  std::unique_ptr<PointPicker> MakePointPicker(CPickPropertySheet &sheet) override;
  void OnMopSheetRequest(MopSheetMessage message, const MopSheetRequest &request) override;
  void OnPointInputBegins() override;
  QMenu *createPopupMenu() override;
  bool event(QEvent *event) override;
  void closeEvent(QCloseEvent *event) override;

  CLumDoc &doc;
  CLayerCombo layerCombo;
  std::map<int, QPointer<QWidget>> bars;
};
