/*
 * Runs a modal window of pages. DoModal builds the content, opens the first page and enters the
 * event loop. OK and Apply go through TakePages, which must succeed before a page is told; Cancel
 * skips it. OK and Cancel end in EndDialog, which closes the pages before the window. Only open
 * pages take part, so one that never came to the front keeps what its creator put in.
 */
#include "classlib/forms/CPropertySheet.h"

#include <QAbstractItemView>
#include <QLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QShortcut>
#include <QStyle>
#include <QTabBar>
#include <algorithm>

#include "classlib/Application.h"
#include "classlib/forms/PageTabs.h"
#include "classlib/forms/mnemonics.h"
#include "classlib/help.h"
#include "classlib/look/Look.h"

namespace {

// Asks for room for all its content, and scrolls only on a screen that hasn't that much. On a scaled screen a window of
// odd width comes out a pixel smaller than it asked for.
class Scroller : public QScrollArea {
 public:
  explicit Scroller(PageTabs *content) : tabs(content) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidgetResizable(true);
    setWidget(tabs);
  }

  // A hint of 400 by 300 pixels under a tab bar that wants 460 gives 461 by 301.
  QSize sizeHint() const override {
    return tabs->sizeHint().expandedTo({tabs->tabBar()->sizeHint().width(), 0}) + QSize(1, 1);
  }

 private:
  PageTabs *tabs;
};

bool TakesTypedKeys(const QWidget &widget) {
  const bool isField = qobject_cast<const QLineEdit *>(&widget) || qobject_cast<const QAbstractItemView *>(&widget);
  // Qt's item views have no such property; the missing value reads as false, so they count as
  // writable.
  return isField && widget.isEnabled() && !widget.property("readOnly").toBool();
}

QSize FittedToScreen(QSize wanted, const QWidget &window) {
  const QSize room = window.screen()->availableSize() - QSize(0, Em(2));  // the title bar needs some too
  // Too much height brings a vertical scroll bar, which needs width of its own: 600 by 1100 in a
  // room 1000 high becomes 600 plus the bar, by 1000.
  if (wanted.height() > room.height()) wanted.rwidth() += window.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
  return wanted.boundedTo(room);
}

}  // namespace

CPropertySheet::CPropertySheet(const QString &caption, QWidget *parent, int firstPage)
    : QDialog(parent), startPage(firstPage) {
  setWindowTitle(caption);
}

CPropertySheet::~CPropertySheet() {
  // The pages are closed while the sheet's own ones still live; those die next, before the tabs,
  // which are a child widget.
  if (tabs) tabs->Close();
}

int CPropertySheet::DoModal() {
  CreateContent();
  return exec();
}

CPropertyPage *CPropertySheet::GetActivePage() const { return tabs ? tabs->ActivePage() : nullptr; }

void CPropertySheet::CreateContent() {
  tabs = new PageTabs(pages, Framing::Page);
  tabs->setTabBarAutoHide(!hasTabs);
  if (!hasTabs) tabs->setFocusPolicy(Qt::NoFocus);  // else the hidden tabs keep the keyboard
  tabs->onActivated = [this] { OnChildActivate(); };
  tabs->onModified = [this] { UpdateApplyButton(); };
  auto *down = new QVBoxLayout(this);
  down->setContentsMargins(Em(0.75), Em(0.25), Em(0.75), Em(0.75));
  down->setSpacing(Em(0.75));
  down->addWidget(new Scroller(tabs), 1);
  down->addWidget(CreateButtons());
  AssignMnemonics(*this);
  const QSize wanted = sizeHint();  // with every control, before a page hides some
  // Has to follow CreateButtons: a page that is set modified while it opens reaches for the Apply
  // button. OnChildActivate runs in here too, so before the sheet's OnInitDialog.
  tabs->Open(startPage);
  UpdateApplyButton();
  resize(FittedToScreen(wanted, *this));
  OnInitDialog();
  SelectFirstField();
}

// A list counts as one: its rows are found by their first letters.
void CPropertySheet::SelectFirstField() const {
  const QWidget *page = tabs->currentWidget();
  if (!page) return;
  // The focus chain is a ring through the whole window, so the walk ends back at the tabs. The
  // window is not on screen yet, hence isVisibleTo and not isVisible.
  for (QWidget *each = tabs->nextInFocusChain(); each != tabs; each = each->nextInFocusChain()) {
    if (!page->isAncestorOf(each) || !each->isVisibleTo(page) || !TakesTypedKeys(*each)) continue;
    each->setFocus();
    if (auto *edit = qobject_cast<QLineEdit *>(each)) edit->selectAll();
    return;
  }
}

QPushButton *CPropertySheet::AddButton(QWidget &bar, int id, const QString &text, const Action &action) {
  auto *button = new QPushButton(text);
  button->setProperty(kControlIdProperty, id);
  QObject::connect(button, &QPushButton::clicked, action);
  bar.layout()->addWidget(button);
  return buttons[id] = button;
}

QWidget *CPropertySheet::CreateButtons() {
  auto *bar = new QWidget;
  auto *across = new QHBoxLayout(bar);
  across->setContentsMargins({});
  across->setSpacing(Em(0.5));
  if (helpId != kNoHelp) setProperty(kTopicProperty, helpId);
  if (helpId != kNoHelp) new QShortcut(QKeySequence::HelpContents, this, [this] { OnHelp(); });
  // The shortcut above is there even when the help lacks the topic; only the button is left out.
  if (helpId != kNoHelp && !LacksHelp()) {
    AddButton(*bar, kIdHelp, tr("&Help"), [this] { OnHelp(); })->setAutoDefault(false);  // Enter means OK
  }
  across->addStretch();
  AddButton(*bar, kIdOk, OkText(), [this] { OnOK(); })->setDefault(true);
  if (hasApply) AddButton(*bar, kIdApply, ApplyText(), [this] { OnApply(); });
  if (hasCancel) AddButton(*bar, kIdCancel, CancelText(), [this] { OnCancel(); });
  return bar;
}

void CPropertySheet::UpdateApplyButton() {
  if (hasApply) ButtonWithId(kIdApply).setEnabled(std::ranges::any_of(OpenPages(), &CPropertyPage::IsModified));
}

std::vector<CPropertyPage *> CPropertySheet::OpenPages() const {
  return tabs ? tabs->OpenPages() : std::vector<CPropertyPage *>{};
}

bool CPropertySheet::TakePages() {
  if (QWidget *field = focusWidget()) {  // what a page does when a field is left has to be done now
    field->clearFocus();
    field->setFocus();
  }
  const std::optional<Refusal> refusal = TakeTextsOf(OpenPages());
  if (refusal) Report(*refusal);
  // Confirms is asked only when no text was refused, and no longer after the first page that says
  // no.
  return !refusal && std::ranges::all_of(OpenPages(), &CPropertyPage::Confirms);
}

void CPropertySheet::OnOK() {
  if (!TakePages()) return;
  for (CPropertyPage *page : OpenPages()) page->OnOK();
  EndDialog(kIdOk);
}

void CPropertySheet::OnApply() {
  if (!TakePages()) return;
  for (CPropertyPage *page : OpenPages()) {
    page->OnApply();
    // Updates the Apply button as well, which goes grey once no open page is modified.
    page->SetModified(false);
  }
}

void CPropertySheet::OnCancel() {
  for (CPropertyPage *page : OpenPages()) page->OnCancel();
  EndDialog(kIdCancel);
}

bool CPropertySheet::LacksHelp() const {
  return helpId != kNoHelp && !HasHelp(Application::Get().GetHelpFilePath(), helpId);
}

void CPropertySheet::OnHelp() { ShowHelp(Application::Get().GetHelpFilePath(), helpId); }

void CPropertySheet::EndDialog(int outcome) {
  // Closed forms ignore their controls, so a field that loses the keyboard as the window hides
  // writes nothing into its member. Then done, because accept and reject would lead back to OnOK
  // and OnCancel.
  if (tabs) tabs->Close();
  done(outcome);
}
