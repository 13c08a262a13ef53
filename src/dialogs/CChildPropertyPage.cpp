/*
 * Lets a page hold tabs with further pages and passes on to them what the sheet tells it.
 * AddChildPage gathers the pages by placeholder, FillPlaceholder makes the tabs when the layout
 * asks for them, and OnInitDialog opens the first tab of each. From then on the calls go to the
 * pages that the tabs report as open.
 */
#include "dialogs/CChildPropertyPage.h"

#include <algorithm>

void CChildPropertyPage::AddChildPage(int placeholderId, CPropertyPage &page) {
  // A known id gets one more tab, a new one starts an entry: 1529 added twice makes one entry with
  // two pages.
  const auto found = std::ranges::find(childSheets, placeholderId, &CChildSheet::placeholderId);
  (found != childSheets.end() ? *found : childSheets.emplace_back(CChildSheet{placeholderId})).pages.push_back(&page);
}

QWidget *CChildPropertyPage::FillPlaceholder(int id) {
  const auto sheet = std::ranges::find(childSheets, id, &CChildSheet::placeholderId);
  // An id that no child page was added for is left to the base class.
  if (sheet == childSheets.end()) return OperationPage::FillPlaceholder(id);
  sheet->tabs = new PageTabs(sheet->pages, Framing::Inset);
  sheet->tabs->onModified = [this] { SetModified(); };
  return sheet->tabs;
}

void CChildPropertyPage::OnInitDialog() {
  for (const CChildSheet &sheet : childSheets) {
    // Pages were added for an id that the layout never asked for, so they could not be shown.
    // qFatal ends the program.
    if (!sheet.tabs) qFatal("The description has no placeholder %d", sheet.placeholderId);
    sheet.tabs->Open(0);
  }
}

std::vector<CPropertyPage *> CChildPropertyPage::OpenChildPages() const {
  std::vector<CPropertyPage *> pages;
  for (const CChildSheet &sheet : childSheets) {
    // The QPointer turns null when its widget is destroyed, so a late call finds no pages instead
    // of a dangling pointer.
    if (sheet.tabs) std::ranges::copy(sheet.tabs->OpenPages(), std::back_inserter(pages));
  }
  return pages;
}

std::optional<Refusal> CChildPropertyPage::TakeTexts() {
  // Both are run before either result is looked at, so a refusal inside doesn't keep this page's
  // own texts from being taken. If both refuse, the inner one is reported.
  const std::optional<Refusal> inner = TakeTextsOf(OpenChildPages()), own = OperationPage::TakeTexts();
  return inner ? inner : own;
}

void CChildPropertyPage::Close() {
  for (const CChildSheet &sheet : childSheets) {
    if (sheet.tabs) sheet.tabs->Close();
  }
  OperationPage::Close();
}

void CChildPropertyPage::OnOK() {
  for (CPropertyPage *page : OpenChildPages()) page->OnOK();
}

void CChildPropertyPage::OnCancel() {
  for (CPropertyPage *page : OpenChildPages()) page->OnCancel();
}

int CChildPropertyPage::OnQuerySiblings(int question, std::intptr_t argument) {
  return QueryPages(OpenChildPages(), question, argument);
}

void CChildPropertyPage::OnPickFinished(bool picked, Vec3 point) {
  // Children and host are told alike, as the sheet doesn't know who asked; an operation page
  // without a pick under way ignores the call.
  for (CPropertyPage *page : OpenChildPages()) page->OnPickFinished(picked, point);
  OperationPage::OnPickFinished(picked, point);
}
