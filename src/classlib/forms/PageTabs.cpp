/*
 * Shows pages as tabs and opens each when it first comes to the front. A tab that the user picks
 * goes through OnTabChosen, which first takes the texts of the page being left; code turns pages
 * through Activate, which doesn't. Tabs and pages may die in either order: the destructor clears
 * the pages' pointers, and Forget drops a dying page.
 */
#include "classlib/forms/PageTabs.h"

#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QTabBar>

#include "classlib/look/Look.h"

PageTabs::PageTabs(std::vector<CPropertyPage *> tabPages, Framing pageFraming)
    : pages(std::move(tabPages)), framing(pageFraming) {
  setDocumentMode(true);
  tabBar()->setExpanding(false);
  for (CPropertyPage *page : pages) {
    page->tabs = this;
    addTab(page->CreateWidget(framing), page->Title());
  }
  connect(this, &QTabWidget::currentChanged, [this](int index) { OnTabChosen(index); });
}

PageTabs::~PageTabs() {
  Close();
  disconnect();
  for (CPropertyPage *page : pages) page->tabs = nullptr;
}

void PageTabs::Open(int index) {
  if (!pages.empty()) Activate(index >= 0 && index < count() ? index : 0);
}

void PageTabs::Close() {
  for (CPropertyPage *page : OpenPages()) page->Close();
  // Keeps OnTabChosen from opening a neighbour when the tab of a dying page is removed.
  active = nullptr;
}

void PageTabs::Forget(CPropertyPage &page) {
  std::erase(pages, &page);  // first: its members, the forms inside it among them, are gone already
  Close();
}

std::vector<CPropertyPage *> PageTabs::OpenPages() const {
  std::vector<CPropertyPage *> open = pages;
  std::erase_if(open, [](const CPropertyPage *page) { return !page->IsOpen(); });
  return open;
}

void PageTabs::Reveal(QWidget &widget) {
  for (QWidget *around = &widget; around; around = around->parentWidget()) {
    if (auto *scroller = qobject_cast<QScrollArea *>(around)) scroller->ensureWidgetVisible(&widget);
    auto *tabs = dynamic_cast<PageTabs *>(around);
    for (int index = 0; tabs && index < tabs->count(); ++index) {
      // The climb goes on after a match, so that with nested tabs the outer ones turn too.
      if (tabs->widget(index)->isAncestorOf(&widget)) tabs->Activate(index);
    }
  }
}

void PageTabs::paintEvent(QPaintEvent *event) {
  if (framing == Framing::Inset) {
    QPainter painter(this);
    DrawPanel(painter, rect(), palette().base().color(), kHairlineColor);
  }
  QTabWidget::paintEvent(event);
}

void PageTabs::OnTabChosen(int index) {
  // On a refusal, Report turns back to the old tab through Reveal and Activate; `turning` keeps
  // that turn from being handled here again.
  if (!turning && active && active->UpdateData(true)) Activate(index);
}

void PageTabs::Activate(int index) {
  const QScopedValueRollback guard(turning, true);
  setCurrentIndex(index);
  if (active == pages[index]) return;
  active = pages[index];
  if (!active->IsOpen()) active->Open();
  active->OnSetActive();
  if (onActivated) onActivated();
}
