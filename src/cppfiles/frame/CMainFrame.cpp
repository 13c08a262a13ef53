/*
 * Joins the window to the document and to a computation that may be running. Changes of the
 * document arrive in OnUpdate, while OnIdle asks for whatever may have changed without such a
 * notice. Stopping is only a request, made by Escape, by Stop or by closing the window, and
 * appsup_IsBusy tells whether the computation is still there. The commands here are static objects
 * and exist before the frame, so they look it up only when they run.
 */
#include "cppfiles/frame/CMainFrame.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>
#include <QTimer>

#include "cfiles/base/host/appsup.h"
#include "classlib/Application.h"
#include "classlib/help.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "dialogs/CPickPropertySheet.h"

namespace {

constexpr QSize kFirstSize{1280, 800};

void StopComputation() {
  appsup_RequestAbort();
  appsup_Beep();
}

void OnEscape() {
  // Only the first Escape asks the computation to stop. While that request is pending, a further
  // one goes to onEscape, as it does when nothing is running.
  if (appsup_IsBusy() && !appsup_IsAbortRequested()) return StopComputation();
  if (const Action &handler = CMainFrame::Get().onEscape) handler();
}

// What the status bar says while it has no prompt to give.
QString WhereProgramIs(const PartModel &part) {
  const QFileInfo program(QString::fromStdString(part.setup.lastProgram));
  // For "/work/plate.nc" this says "plate.nc written to /work"; before a program is written the
  // path is empty, and so is the text.
  return program.fileName().isEmpty() ? "" : tr("%1 written to %2").arg(program.fileName(), program.path());
}

const Command kEscape{{.id = 32880, .name = "Escape", .key = "Esc", .whileBusy = true, .run = OnEscape}};

// Needs both conditions: enabled limits it to a computation, and whileBusy lets it through the
// router during one.
const Command kStop{{.id = 34011,
                     .name = "Stop",
                     .prompt = "Stop the computation",
                     .enabled = appsup_IsBusy,
                     .whileBusy = true,
                     .run = StopComputation}};

const Command kExit{{.id = 57665, .name = "Exit", .prompt = "Leave the program; asks to save the part", .run = [] {
                       CMainFrame::Get().close();
                     }}};

// Shows the help on the sheet or list that is open, if any. F1 arrives here because the frame keeps the keyboard beside
// it.
void OnHelp() {
  QString topic = "index";
  for (const QWidget *window : QApplication::topLevelWidgets()) {
    // Only windows that carry a topic have this property. If several are visible, the last in Qt's
    // list decides; if none is, the index stays.
    if (window->isVisible() && window->property(kTopicProperty).isValid())
      topic = window->property(kTopicProperty).toString();
  }
  ShowHelp(Application::Get().GetHelpFilePath(), topic);
}

const Command kHelpTopics{{.id = 57670,
                           .name = "Help Topics",
                           .prompt = "List the topics of the help",
                           .key = "F1",
                           .whileBusy = true,
                           .run = OnHelp}};

}  // namespace

CMainFrame::CMainFrame(CLumDoc &document)
    : PartView(document), commandLine(document), doc(document), layerCombo(document) {
  BuildMenus();
  CreateBars();
  UpdateBars();
  UpdateTitle();
  // On a screen with 1366 x 768 free, the size becomes 1280 x 768, which differs from kFirstSize,
  // so the window starts maximized.
  const QSize room = screen()->availableGeometry().size();
  resize(kFirstSize.boundedTo(room));
  if (size() != kFirstSize) setWindowState(Qt::WindowMaximized);  // its frame needs room too
}

// The cast is not checked: the one SheetFrame of the program has to be a CMainFrame.
CMainFrame &CMainFrame::Get() { return static_cast<CMainFrame &>(*SheetFrame::Get()); }

void CMainFrame::BuildMenus() { FillMenuBar(MainMenus(), commands, *menuBar()); }

// One widget serves all pop-up menus. If a menu were deleted when it closes, it would go in the first dialog of its
// command, while Qt is still in it.
void CMainFrame::TrackPopup(const Menu &menu, QPoint at) {
  // Found again by its name. The menu of createPopupMenu is a child of the frame too, but has no
  // name and is not taken for this one.
  auto *popup = findChild<QMenu *>("popup", Qt::FindDirectChildrenOnly);
  if (!popup) popup = new QMenu(this);
  popup->setObjectName("popup");
  popup->clear();
  // The menu may open before the program is idle again, so the states are renewed here and not
  // left to OnIdle.
  commands.UpdateStates();
  FillMenu(menu, commands, *popup);
  popup->popup(at);
}

void CMainFrame::OnIdle() {
  DeleteRetired();
  commands.UpdateStates();
  UpdateBars();
  if (isWindowModified() != doc.IsModified()) setWindowModified(doc.IsModified());
}

void CMainFrame::UpdateTitle() {
  const QString file = QFileInfo(QString::fromStdString(doc.GetPath())).fileName();
  const QString name = file.isEmpty() ? QString::fromStdString(doc.GetTitle()) : file;
  // Qt puts its mark for unsaved changes where "[*]" stands; without that, setWindowModified in
  // OnIdle would show nothing.
  setWindowTitle(name + "[*] - " + QApplication::applicationName());
}

void CMainFrame::OnUpdate(const Update &update) {
  switch (update.hint) {
    case HintTitleChanged: return UpdateTitle();
    case HintProgramWritten: return status.SetPrompt(WhereProgramIs(doc));
    case HintPartClosing: status.SetGotoNumber(0); return CloseAllSheets();
    case HintOperationClosing: return CloseSheetsOf(*update.Object(HintOperationClosing));
    case HintSimulationRepaint: return status.SetGotoNumber(update.Object(HintSimulationRepaint));
    case HintSimulationState: {
      // There may be no stepper, and the number then goes back to 0.
      const ClStepper *stepper = doc.simulation.GetStepper();
      return status.SetGotoNumber(stepper ? stepper->stepCount : 0);
    }
    default: return;
  }
}

std::unique_ptr<PointPicker> CMainFrame::MakePointPicker(CPickPropertySheet &sheet) {
  if (makePointPicker) return makePointPicker(sheet);
  // The sheet gets its answer from the event loop, after this function has returned the picker to
  // it. With the sheet as context, Qt drops the call if the sheet is deleted first.
  QTimer::singleShot(0, &sheet, [&sheet] { sheet.FinishPick(false, {}); });
  return std::make_unique<PointPicker>();
}

void CMainFrame::OnMopSheetRequest(MopSheetMessage message, const MopSheetRequest &request) {
  if (onSheetRequest) onSheetRequest(message, request);
}

bool CMainFrame::event(QEvent *event) {
  if (event->type() != QEvent::StatusTip) return SheetFrame::event(event);
  const QString prompt = static_cast<QStatusTipEvent *>(event)->tip();
  // Qt sends an empty tip when the mouse leaves a menu item or button. Returning true without
  // asking the base class keeps QMainWindow from writing the tip into the status bar itself.
  status.SetPrompt(prompt.isEmpty() ? WhereProgramIs(doc) : prompt);
  return true;
}

// Closing during a computation only stops the computation, as "Stop" does; the user then closes again.
void CMainFrame::closeEvent(QCloseEvent *event) {
  // The base class goes first and may refuse; then neither the computation nor the user is
  // disturbed.
  SheetFrame::closeEvent(event);
  if (!event->isAccepted()) return;
  if (appsup_IsBusy()) StopComputation();
  // The order matters: during a computation the user is not asked to save, since the window stays
  // open anyway.
  event->setAccepted(!appsup_IsBusy() && doc.AskToSave());
  // Saved while the window is still shown, and only when it really closes.
  if (event->isAccepted()) SaveLayout();
}
