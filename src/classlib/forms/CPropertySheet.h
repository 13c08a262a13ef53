// CPropertySheet: a window of pages with the buttons OK, Cancel, Apply and Help.
//
//   CPropertySheet sheet(tr("Options"));
//   sheet.AddPage(general);
//   if (sheet.DoModal() == kIdOk) ...read the members of `general`...
//
// OK and Apply first take the texts of every page that was shown. One that is refused brings its page to the front and
// keeps the sheet open; Cancel, Escape and the close box never refuse. A sheet is shown once, with its first field
// ready to be typed over.
#pragma once

#include <QDialog>
#include <memory>
#include <vector>

#include "classlib/forms/CPropertyPage.h"

class PageTabs;

// The ids of the buttons, and what DoModal gives.
inline constexpr int kIdOk = 1, kIdCancel = 2, kIdHelp = 9, kIdApply = 12321;

class CPropertySheet : public QDialog {
 public:
  explicit CPropertySheet(const QString &caption, QWidget *parent = nullptr, int firstPage = 0);
  ~CPropertySheet() override;

  // All before the sheet is shown. A page that is added stays its creator's; one that is made here is the sheet's.
  void AddPage(CPropertyPage &page) { pages.push_back(&page); }
  template <class Page, class... Arguments>
  Page &MakePage(Arguments &&...arguments);
  void RemoveApplyButton() { hasApply = false; }
  // For one that only shows something.
  void RemoveCancelButton() { hasCancel = false; }
  // For a single page, which then looks like a plain dialog.
  void RemoveTabs() { hasTabs = false; }
  // The topic of the Help button, which is there when the application's help has that topic.
  void SetHelpID(int id) { helpId = id; }
  // Whether it has a topic, and the help does not.
  bool LacksHelp() const;

  int DoModal();

  // Null while the sheet is not open.
  CPropertyPage *GetActivePage() const;

  void accept() override { OnOK(); }
  void reject() override { OnCancel(); }

 protected:
  // Makes the window's content and opens the first page.
  void CreateContent();
  // Runs when the content is there, before the window is seen.
  virtual void OnInitDialog() {}
  // A page has come to the front.
  virtual void OnChildActivate() {}
  virtual void OnOK();
  virtual void OnApply();
  virtual void OnCancel();
  virtual void OnHelp();
  virtual QString OkText() const { return tr("OK"); }
  virtual QString CancelText() const { return tr("Cancel"); }
  virtual QString ApplyText() const { return tr("&Apply"); }

  // From OnInitDialog on; the sheet must have it.
  QPushButton &ButtonWithId(int id) const { return *buttons.at(id); }
  // False, after the message, when a text was refused, or a page's values.
  bool TakePages();
  std::vector<CPropertyPage *> OpenPages() const;
  // Closes the pages and the window.
  void EndDialog(int outcome);

 private:
  static constexpr int kNoHelp = -1;

  QWidget *CreateButtons();
  QPushButton *AddButton(QWidget &bar, int id, const QString &text, const Action &action);
  void UpdateApplyButton();
  void SelectFirstField() const;

  std::vector<CPropertyPage *> pages;
  std::vector<std::unique_ptr<CPropertyPage>> ownPages;
  int startPage;
  int helpId = kNoHelp;
  bool hasApply = true, hasCancel = true, hasTabs = true;
  PageTabs *tabs = nullptr;
  std::map<int, QPushButton *> buttons;
};

template <class Page, class... Arguments>
Page &CPropertySheet::MakePage(Arguments &&...arguments) {
  AddPage(*ownPages.emplace_back(std::make_unique<Page>(std::forward<Arguments>(arguments)...)));
  return static_cast<Page &>(*ownPages.back());
}
