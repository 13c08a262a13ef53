/*
 * Builds the browser pane: four trees in tabs, and one row of buttons that is filled anew for the
 * tab in view. The user and the document's update hints change the tab, and every change of tab or
 * visibility leads to FollowWithStockMode. That method judges by the present state and not by what
 * has happened, so an extra call does no harm. During a computation the tabs take no input and
 * entering the stock mode waits.
 */
#include "ui/browser/CBrowserDockWnd.h"

#include <QTabBar>
#include <QVBoxLayout>

#include "classlib/look/Look.h"
#include "classlib/look/icons.h"
#include "command/base/Interaction.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "ui/browser/CGeomView.h"
#include "ui/browser/CStockView.h"
#include "ui/browser/CToolView.h"
#include "ui/browser/rows.h"

namespace {

constexpr int kMethodsCommand = 32986, kRetryMilliseconds = 100;

Menu GeomButtons() {
  return {"",
          {{57601, "Open Part File"},
           {32854, "Import Curves"},
           kSeparator,
           {33040, "Orient Geometry"},
           {33259, "Locate Geometry"},
           kSeparator,
           {kStockPopupCommand, "Create/Load Stock"},
           {33041, "Locate Part Within Stock"},
           kSeparator,
           {57603, "Save Part File"}}};
}

Menu ToolButtons() {
  return {"",
          {{32810, "Create/Select Tool"},
           {32793, "Load Tool Library"},
           {32946, "Tools Info"},
           {32870, "Save Tool Library"}}};
}

Menu MopsButtons() {
  return {"",
          {{33224, "Setup Machine"},
           {33192, "Set MCS"},
           kSeparator,
           {32810, "Create/Select Tool"},
           {32831, "Set Feeds/Speeds"},
           {32836, "Clearance Control"},
           {32886, "Select Regions"},
           kSeparator,
           {kMethodsCommand, "Machining Methods"},
           kSeparator,
           {32891, "Toolpath Editor"},
           {61471, "Post Process"}}};
}

Menu StockButtons() {
  return {"",
          {{kStockPopupCommand, "Create/Load Stock"},
           kSeparator,
           {62021, "Simulate"},
           {61464, "Pause"},
           kSeparator,
           {61463, "Step"},
           {33013, "Step Z Levels"},
           kSeparator,
           {61465, "Simulate To End"},
           {61466, "Rewind"},
           kSeparator,
           {33075, "Compare Part/Stock"},
           kSeparator,
           {33157, "Simulation Settings"}}};
}

// Indexed by the current tab, so the order must be that of BrowserTab.
constexpr Menu (*kButtonsOfTab[])() = {GeomButtons, ToolButtons, MopsButtons, StockButtons};

// As wide as the longest row of buttons, so that none is hidden at first.
class Body : public QWidget {
 public:
  int wantedWidth = 0;
  QSize sizeHint() const override { return {wantedWidth, Em(30)}; }
};

}  // namespace

CBrowserDockWnd::CBrowserDockWnd(CLumDoc &document, CMainFrame &mainFrame)
    : DockBar(kBrowserId, tr("Browser"), kLeftOrRight),
      PartView(document),
      doc(document),
      frame(mainFrame),
      buttons(StockButtons(), frame.commands) {
  auto *body = new Body;
  // The row still holds the Stock buttons here, the longest of the four with nine buttons and five
  // separators. Its width must be read before ShowButtons swaps in those of the first tab.
  body->wantedWidth = buttons.sizeHint().width() + Em(1);  // for an arrow
  auto *column = new QVBoxLayout(body);
  column->setContentsMargins({});
  column->setSpacing(0);
  // The layout makes Body the parent of both members. They are destroyed before the base class
  // deletes Body and take themselves out of it, so neither is deleted twice.
  column->addWidget(&buttons);
  column->addWidget(&tabs);
  setWidget(body);
  AddTrees();
  // Needs the tabs from AddTrees, as currentIndex() is -1 without them and would miss the table.
  ShowButtons();
  // Connected only now, because adding the first tab already changes the current index.
  connect(&tabs, &QTabWidget::currentChanged, this, [this] {
    ShowButtons();
    FollowWithStockMode();
  });
  // Queued, so that the state is looked at after Qt has finished showing or hiding: a pane that is
  // hidden and shown again in one go is judged by how it ends up.
  connect(
      this, &QDockWidget::visibilityChanged, this, [this] { FollowWithStockMode(); }, Qt::QueuedConnection);
  frame.AddPane(*this, Qt::LeftDockWidgetArea);
}

// The settings that are stored at the end must be the user's own.
CBrowserDockWnd::~CBrowserDockWnd() {
  // The tabs can still report a change while they are destroyed, and the slot would then work on a
  // pane that is half gone.
  tabs.disconnect(this);
  doc.stockMode.Leave();
}

void CBrowserDockWnd::AddTrees() {
  auto *operations = new CMopsView(doc);
  operations->showStockTab = [this] { ActivateTab(BrowserTab::Stock); };
  tabs.setDocumentMode(true);
  tabs.setIconSize(kRowIconSize);
  tabs.setUsesScrollButtons(false);
  tabs.setElideMode(Qt::ElideRight);  // or the browser could not be made narrower than its tabs
  if (qgetenv("QRX_TABSATBOTTOM").startsWith('1')) tabs.setTabPosition(QTabWidget::South);
  // The pages must be added in the order of BrowserTab, since ActivateTab and GetActiveTab cast
  // between it and the index.
  tabs.addTab(new CGeomView(doc), FamilyIcon(kIconGeometry), NumberedText(62173, "Geom"));
  tabs.addTab(new CToolView(doc), FamilyIcon(kIconTools), NumberedText(62111, "Tools"));
  tabs.addTab(operations, FamilyIcon(kIconOperations), NumberedText(62104, "MOps"));
  tabs.addTab(new CStockView(doc), FamilyIcon(kIconStock), NumberedText(62112, "Stock"));
  // The tooltip keeps the full name, from which FitTabs restores a text that it has blanked.
  for (int index = 0; index < tabs.count(); ++index) tabs.setTabToolTip(index, tabs.tabText(index));
  // Must be measured while the tabs still bear their names; after FitTabs has blanked them the
  // width would be too small.
  widthOfTabs = tabs.tabBar()->sizeHint().width();
  tabs.tabBar()->setFocusPolicy(Qt::NoFocus);
  // Both need the filter: the tab bar receives the clicks, and the tab widget the resizing that
  // FitTabs follows.
  tabs.tabBar()->installEventFilter(this);
  tabs.installEventFilter(this);
}

// Icons alone, where there is no room for all names.
void CBrowserDockWnd::FitTabs() {
  // With widthOfTabs at 260, a width of 260 shows the names and 259 the icons alone.
  const bool named = tabs.width() >= widthOfTabs;
  for (int index = 0; index < tabs.count(); ++index) tabs.setTabText(index, named ? tabs.tabToolTip(index) : QString());
}

void CBrowserDockWnd::ShowButtons() {
  buttons.SetButtons(kButtonsOfTab[tabs.currentIndex()]());
  // A drop-down hangs on a button by its id, so it is added anew each time, after SetButtons has
  // brought that button.
  if (GetActiveTab() == BrowserTab::Geom) buttons.AddDropDown(kStockPopupCommand, StockPopup());
  if (GetActiveTab() == BrowserTab::Mops) buttons.AddDropDown(kMethodsCommand, MethodsPopup());
}

// Entering loads a stock, which a computation may be cutting.
void CBrowserDockWnd::FollowWithStockMode() {
  if (GetActiveTab() != BrowserTab::Stock || isHidden()) {
    // Repaints only if Leave returns true, so the calls made while another tab is in view don't
    // redraw everything.
    if (doc.stockMode.Leave()) doc.UpdateAllViews(HintRepaint);
  } else if (appsup_IsBusy()) {
    // Each try starts from the top, so nothing is entered if the user has hidden the pane
    // meanwhile. With this as its context, the timer is dropped when the pane ends first.
    QTimer::singleShot(kRetryMilliseconds, this, [this] { FollowWithStockMode(); });
  } else if (!doc.stockMode.IsOn()) {
    MouseHandler *handler = frame.GetMouseHandler();
    // Cancelled before Enter, so that the handler ends while the stock mode is still off.
    if (doc.settings.doStockViewChange && handler && handler->GetKind() != HandlerKind::Selection) handler->Cancel();
    doc.stockMode.Enter();
  }
}

void CBrowserDockWnd::ShowStock() {
  show();
  ActivateTab(BrowserTab::Stock);
  // Needed when the Stock tab was already current: ActivateTab then sends no signal, and the one
  // for visibility comes only later from the queue.
  FollowWithStockMode();
}

void CBrowserDockWnd::OnUpdate(const Update &update) {
  switch (update.hint) {
    // Leaving the Stock tab also ends the stock mode at once, by way of currentChanged.
    case HintPartClosing: return ActivateTab(BrowserTab::Geom);
    case HintShowStock: return ShowStock();
    case HintNewOperation:
      ActivateTab(BrowserTab::Mops);
      return Interaction::Get().selectionMan.OfferKeyboard(*tabs.currentWidget());
    case HintOperationChanged:
      if (update.Object(HintOperationChanged)) ActivateTab(BrowserTab::Mops);  // posting only stamps them
      return;
    default: return;
  }
}

// The tabs stay as they are during a computation.
bool CBrowserDockWnd::eventFilter(QObject *watched, QEvent *event) {
  if (watched == &tabs && event->type() == QEvent::Resize) FitTabs();
  // True stops the event here. Painting and resizing are no input and go on, so the tabs still
  // draw themselves during a computation.
  return appsup_IsBusy() && event->isInputEvent();
}
