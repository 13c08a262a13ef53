/*
 * Links a page to the tabs that show it and passes calls on to several pages in turn. A page that
 * is not open keeps its modified flag but tells no one, and its questions get 0.
 */
#include "classlib/forms/CPropertyPage.h"

#include "classlib/forms/PageTabs.h"

CPropertyPage::~CPropertyPage() {
  if (tabs) tabs->Forget(*this);
}

void CPropertyPage::SetModified(bool isModified) {
  modified = isModified;
  if (IsOpen() && tabs->onModified) tabs->onModified();
}

int CPropertyPage::QuerySiblings(int question, std::intptr_t argument) const {
  return IsOpen() ? QueryPages(tabs->OpenPages(), question, argument) : 0;
}

std::optional<Refusal> TakeTextsOf(const std::vector<CPropertyPage *> &pages) {
  std::optional<Refusal> first;
  for (CPropertyPage *page : pages) {
    // Goes on after a refusal, so that the readable texts of later pages still reach their
    // members.
    const std::optional<Refusal> refusal = page->TakeTexts();
    if (!first) first = refusal;
  }
  return first;
}

int QueryPages(const std::vector<CPropertyPage *> &pages, int question, std::intptr_t argument) {
  for (CPropertyPage *page : pages) {
    if (const int answer = page->OnQuerySiblings(question, argument)) return answer;
  }
  return 0;
}
