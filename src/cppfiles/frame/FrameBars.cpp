// The main frame's bars and panes.
#include <QMenu>
#include <list>

#include "cfiles/base/host/appsup.h"
#include "classlib/Application.h"
#include "classlib/controls/numbertext.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "ui/bars/CCadToolsBar.h"

namespace {

constexpr char kLayoutSection[] = "QuarrixBars";
// Raise this when a bar is added or removed: a layout of another version is not restored.
constexpr int kLayoutVersion = 1;

// The number of the bar is also that of its command. The bar is looked up at every call, because
// the command is older than the frame and the bar may be deleted before it. isHidden tells whether
// the bar itself was hidden; isVisible would also be false while the window is not shown.
CommandDeclaration ShowBar(BarId id, const char *name) {
  const auto bar = [id] { return CMainFrame::Get().FindBar(id); };
  return {.id = id,
          .name = name,
          .prompt = "Show or hide this bar",
          .checked = [bar] { return bar() && !bar()->isHidden(); },
          .run =
              [bar] {
                if (bar()) bar()->setVisible(bar()->isHidden());
              }};
}

// The toolpath editor's bar has no command in this list.
const Command kShowBars[] = {
    Command{ShowBar(kMainBarId, "Main")},          Command{ShowBar(kViewBarId, "View Bar")},
    Command{ShowBar(kTextBarId, "Text Bar")},      Command{ShowBar(kCommandInputBarId, "Command Input")},
    Command{ShowBar(kCadToolsBarId, "CAD Tools")}, Command{ShowBar(kBrowserId, "Browser")},
    Command{ShowBar(kStatusBarId, "Status Bar")}};

QString SizesOf(const ToolEntry &tool, int decimals) {
  // With two decimals, a radius of 5 and a corner radius of 1 give " D10.00 R1.00"; a drill of
  // that radius with a tip of 118 gives " D10.00 A118". A tool that is no drill must have its mill
  // record. The leading blank parts the sizes from the name.
  const double diameter = 2 * Tool_Record(tool).radius;
  if (tool.drill) return QString::asprintf(" D%.*f A%.0f", decimals, diameter, tool.drill->tipAngle);
  return QString::asprintf(" D%.*f R%.*f", decimals, diameter, decimals, tool.mill->cornerRadius);
}

}  // namespace

void CMainFrame::CreateBars() {
  // No options at all: panes are neither animated, nor stacked as tabs, nor nested.
  setDockOptions({});
  // The side panes get all four corners and so the full height; panes at the top or bottom lie
  // between them.
  setCorner(Qt::TopLeftCorner, Qt::LeftDockWidgetArea);
  setCorner(Qt::BottomLeftCorner, Qt::LeftDockWidgetArea);
  setCorner(Qt::TopRightCorner, Qt::RightDockWidgetArea);
  setCorner(Qt::BottomRightCorner, Qt::RightDockWidgetArea);
  setStatusBar(&status);
  bars[kStatusBarId] = &status;

  // Bars made with new belong to the frame once they are added. Those that are members of the
  // frame are destroyed before QObject deletes its children, so they are not deleted twice.
  auto *mainBar = new ButtonBar(MainBarButtons(), commands);
  mainBar->addWidget(&layerCombo);
  mainBar->setAllowedAreas(kWideToolBarAreas);
  AddBar(kMainBarId, *mainBar);
  AddBar(kViewBarId, *new ButtonBar(ViewBarButtons(), commands));
  addToolBarBreak();
  AddBar(kTextBarId, textBar);
  textBar.hide();

  // A typed line goes on to the handler in the slot, and NotifyTypedInput drops it unless that is
  // a command.
  commandLine.onLine = [this](bool empty) { NotifyTypedInput(empty ? TypedInput::EmptyLine : TypedInput::Line); };
  commandLine.commandWaits = [this] {
    return GetMouseHandler() && GetMouseHandler()->GetKind() == HandlerKind::Command;
  };
  commandInputBar.setWidget(&commandLine);
  AddPane(commandInputBar, Qt::TopDockWidgetArea);
  AddPane(editorBar, Qt::RightDockWidgetArea);
  editorBar.hide();
  AddPane(*new CCadToolsBar(DrawingFamilies(), commands), Qt::RightDockWidgetArea);
}

void CMainFrame::AddBar(BarId id, QToolBar &bar) {
  // Qt saves and restores the place of a bar by its object name, so the name must be unique and
  // stay the same from run to run.
  bar.setObjectName(QString::number(id));
  bars[id] = &bar;
  addToolBar(&bar);
}

void CMainFrame::AddPane(DockBar &pane, Qt::DockWidgetArea side) {
  // The pane must come with its number as its object name; a name that is no number would be filed
  // under 0.
  bars[pane.objectName().toInt()] = &pane;
  addDockWidget(side, &pane, Qt::Horizontal);
}

QWidget *CMainFrame::FindBar(BarId id) const {
  const auto found = bars.find(id);
  // Null in two cases: the number was never added, or the widget has been deleted and its QPointer
  // has become null.
  return found == bars.end() ? nullptr : found->second.data();
}

QMenu *CMainFrame::createPopupMenu() {
  // Qt asks for this menu on a right click on the bars and owns what it gets, so each call makes a
  // new one.
  auto *popup = new QMenu(this);
  FillMenu(BarsPopup(), commands, *popup);
  return popup;
}

void CMainFrame::RestoreLayout() {
  const Profile &profile = Application::Get().profile();
  const auto stored = [&](const char *key) {
    // The layout is binary and the profile holds text, hence base64. Qt refuses an empty or
    // foreign layout and leaves the bars as CreateBars put them.
    return QByteArray::fromBase64(profile.GetString(kLayoutSection, key).toLatin1());
  };
  restoreGeometry(stored("Window"));
  restoreState(stored("Bars"), kLayoutVersion);
  // Qt's saved state covers tool bars and panes but not the status bar, which therefore has an
  // entry of its own.
  status.setVisible(profile.GetInt(kLayoutSection, "StatusBar", 1) != 0);
  // Has to follow restoreState, which shows the pane again if it was open when the layout was
  // saved.
  editorBar.hide();
}

void CMainFrame::SaveLayout() const {
  Profile &profile = Application::Get().profile();
  profile.WriteString(kLayoutSection, "Window", saveGeometry().toBase64());
  profile.WriteString(kLayoutSection, "Bars", saveState(kLayoutVersion).toBase64());
  profile.WriteInt(kLayoutSection, "StatusBar", !status.isHidden());
}

void CMainFrame::UpdateBars() {
  layerCombo.Refill();
  // The current layer must not change under a computation or a pick.
  layerCombo.setEnabled(!appsup_IsBusy() && !pickLock);
  textBar.FollowUnits(doc.IsMetric());
  status.SetUnitsText(doc.IsMetric());
  ShowToolInfo(doc.currentTool);
}

void CMainFrame::ShowToolInfo(const ToolEntry *tool) {
  if (!tool) return status.SetToolText(tr("No active tool"));
  const QString sizes = SizesOf(*tool, LengthDecimals(doc.IsMetric()));
  // The name is cut so that the sizes stay readable: if 20 characters fit and " D10.00 R1.00"
  // takes 13, the name keeps 7. The lower limit of 0 matters, as left() with a negative number
  // returns the whole text.
  const qsizetype room = std::max<qsizetype>(CMainStatusBar::kToolTextLength - sizes.size(), 0);
  status.SetToolText(FromRecordText(Tool_Record(*tool).name).left(room) + sizes);
}

void CMainFrame::ShowTextBar() {
  const RgbColor color = doc.layerMan.GetCurrentLayer().record->color;
  textBar.SetSwatch({color.red, color.green, color.blue});
  textBar.show();
}

// SetMouseHandler calls this for a handler that takes points; the user may have hidden the command
// line before.
void CMainFrame::OnPointInputBegins() { commandInputBar.show(); }
