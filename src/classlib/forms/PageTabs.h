// PageTabs: pages behind a row of tabs, as the body of a sheet or inside a page. It only points to its pages.
//
// All pages count in its size from the start. A page is opened when its tab is first shown, and left only when all its
// texts can be taken.
#pragma once

#include <QTabWidget>
#include <vector>

#include "classlib/forms/CPropertyPage.h"

class PageTabs : public QTabWidget {
 public:
  PageTabs(std::vector<CPropertyPage *> tabPages, Framing pageFraming);
  ~PageTabs() override;

  // Shows the first page to be seen.
  void Open(int index);
  void Close();
  // For a page that ends before its sheet; the tabs then do nothing more.
  void Forget(CPropertyPage &page);

  // Null before Open.
  CPropertyPage *ActivePage() const { return active; }
  std::vector<CPropertyPage *> OpenPages() const;

  // Turns all tabs around a widget to it, whatever the pages hold that are left, and scrolls it into view.
  static void Reveal(QWidget &widget);

  Action onActivated, onModified;

 private:
  void paintEvent(QPaintEvent *event) override;
  void OnTabChosen(int index);
  void Activate(int index);

  std::vector<CPropertyPage *> pages;
  Framing framing;
  CPropertyPage *active = nullptr;
  bool turning = false;  // the tab is changed from here, not by the user
};
