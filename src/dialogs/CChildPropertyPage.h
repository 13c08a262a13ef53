// CChildPropertyPage: a page with tabs of its own, such as "Entry" and "Exit". The pages inside are ordinary ones and
// hear everything that the outer sheet tells this page.
//
//   host.AddChildPage(1529, entry);     with Placeholder(1529) in the host's description
//   host.AddChildPage(1529, exit);
#pragma once

#include <vector>

#include "classlib/forms/PageTabs.h"
#include "dialogs/OperationPage.h"

class CChildPropertyPage : public OperationPage {
 public:
  using OperationPage::OperationPage;

  // Before the sheet is shown. The pages of one placeholder are its tabs, in this order; they stay their creator's.
  void AddChildPage(int placeholderId, CPropertyPage &page);

  std::optional<Refusal> TakeTexts() override;
  void Close() override;
  void OnOK() override;
  void OnCancel() override;
  int OnQuerySiblings(int question, std::intptr_t argument) override;
  void OnPickFinished(bool picked, Vec3 point) override;

 protected:
  QWidget *FillPlaceholder(int id) override;
  void OnInitDialog() override;

 private:
  struct CChildSheet {
    int placeholderId;
    std::vector<CPropertyPage *> pages;
    QPointer<PageTabs> tabs;
  };

  std::vector<CPropertyPage *> OpenChildPages() const;

  std::vector<CChildSheet> childSheets;
};
