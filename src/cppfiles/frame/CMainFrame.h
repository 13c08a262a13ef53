// CMainFrame: the program's window, with its menus (menus/mainmenu.h), bars and panes around the 3D view.
//
// Every command comes through its router, which keeps most of them out during a computation or a pick
// (classlib/CommandRouter.h). The frame names no command's handler: those declare themselves, in the folders above.
#pragma once

#include "CmdTargets/part/PartView.h"
#include "classlib/CommandRouter.h"
#include "classlib/menus.h"
#include "cppfiles/frame/HandlerSlot.h"
#include "dialogs/SheetFrame.h"

class CLumDoc;

class CMainFrame : public SheetFrame, public HandlerSlot, private PartView {
 public:
  explicit CMainFrame(CLumDoc &document);

  // There must be one; a run without a display has none.
  static CMainFrame &Get();

  CommandRouter commands{*this, [this] { return pickLock; }};
  // False when it is refused, disabled or unknown.
  bool RouteCommand(int id) { return commands.Route(id); }
  // Shows a popup at a point of the screen, and returns at once; the choice is routed like any command.
  void TrackPopup(const Menu &menu, QPoint at);

  // Brings the title and the states of all commands up to date.
  void OnIdle();

  // Handed down by the folders that do the work. Without the first, a sheet's pick ends without a point.
  std::function<std::unique_ptr<PointPicker>(CPickPropertySheet &)> makePointPicker;
  std::function<void(MopSheetMessage, const MopSheetRequest &)> onSheetRequest;
  // An Escape that has no computation to stop.
  Action onEscape;

 private:
  void BuildMenus();
  void UpdateTitle();

  void OnUpdate(const Update &update) override;
  std::unique_ptr<PointPicker> MakePointPicker(CPickPropertySheet &sheet) override;
  void OnMopSheetRequest(MopSheetMessage message, const MopSheetRequest &request) override;
  void closeEvent(QCloseEvent *event) override;

  CLumDoc &doc;
};
