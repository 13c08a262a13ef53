/*
 * Keeps several pages behind tabs and tracks the active one. A click on a tab arrives in
 * OnTabChosen, which takes the texts of the page being left before Activate makes the new one
 * active; Open and Reveal call Activate directly. Texts and queries go to open pages only.
 */
#include "classlib/PageTabs.h"

#include <QScopedValueRollback>
#include <QTabBar>

PageTabs::PageTabs(std::vector<CPropertyPage *> tabPages, const QString &takenKeys) : pages(std::move(tabPages)) {
  setDocumentMode(true);
  tabBar()->setExpanding(false);
  for (CPropertyPage *page : pages) {
    page->tabs = this;
    addTab(page->CreateWidget(takenKeys), page->Title());
  }
  // Connected after the loop, because adding the first tab already emits currentChanged.
  connect(this, &QTabWidget::currentChanged, [this](int index) { OnTabChosen(index); });
}

void PageTabs::Open(int index) {
  if (!pages.empty()) Activate(index >= 0 && index < count() ? index : 0);
}

void PageTabs::Close() {
  for (CPropertyPage *page : OpenPages()) page->Close();
  active = nullptr;
}

std::vector<CPropertyPage *> PageTabs::OpenPages() const {
  std::vector<CPropertyPage *> open = pages;
  std::erase_if(open, [](const CPropertyPage *page) { return !page->IsOpen(); });
  return open;
}

std::optional<Refusal> PageTabs::TakeTexts() const {
  std::optional<Refusal> first;
  for (CPropertyPage *page : OpenPages()) {
    // Later pages are still read after a refusal, so their good texts reach the members.
    const std::optional<Refusal> refusal = page->TakeTexts();
    if (!first) first = refusal;
  }
  return first;
}

int PageTabs::Query(int question, std::intptr_t argument) const {
  for (CPropertyPage *page : OpenPages()) {
    if (const int answer = page->OnQuerySiblings(question, argument)) return answer;
  }
  return 0;
}

void PageTabs::Reveal(QWidget &widget) {
  for (QWidget *around = &widget; around; around = around->parentWidget()) {
    auto *tabs = dynamic_cast<PageTabs *>(around);
    for (int index = 0; tabs && index < tabs->count(); ++index) {
      if (tabs->widget(index)->isAncestorOf(&widget)) tabs->Activate(index);
    }
  }
}

void PageTabs::OnTabChosen(int index) {
  // A page that is destroyed takes its tab with it, and may be the active one.
  if (count() != std::ssize(pages)) active = nullptr;
  // While turning is set, the change comes from Activate, which must not be entered again through
  // the signal.
  if (turning || !active) return;
  if (active->UpdateData(true)) Activate(index);
}

void PageTabs::Activate(int index) {
  const QScopedValueRollback guard(turning, true);
  setCurrentIndex(index);
  // Turning back to the active page ends here, so OnSetActive does not run twice.
  if (active == pages[index]) return;
  active = pages[index];
  if (!active->IsOpen()) active->Open();
  active->OnSetActive();
  if (onActivated) onActivated();
}
