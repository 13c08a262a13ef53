/*
 * Links a page to its tabs while it is open; a closed page answers queries with 0.
 */
#include "classlib/CPropertyPage.h"

#include "classlib/PageTabs.h"

void CPropertyPage::SetModified(bool isModified) {
  modified = isModified;
  if (IsOpen() && tabs->onModified) tabs->onModified();
}

int CPropertyPage::QuerySiblings(int question, std::intptr_t argument) const {
  return IsOpen() ? tabs->Query(question, argument) : 0;
}
