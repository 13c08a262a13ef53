// PageTabs: pages behind a row of tabs, as the body of a sheet or inside a page. It only points to its pages.
//
// All pages count in its size from the start. A page is opened when its tab is first shown, and left only when all its
// texts can be taken.
#pragma once

#include <QTabWidget>
#include <vector>

#include "classlib/CPropertyPage.h"

class PageTabs : public QTabWidget {
 public:
  // `takenKeys` are the mnemonics around it.
  PageTabs(std::vector<CPropertyPage *> tabPages, const QString &takenKeys);

  // Shows the first page to be seen.
  void Open(int index);
  void Close();

  // Null before Open.
  CPropertyPage *ActivePage() const { return active; }
  std::vector<CPropertyPage *> OpenPages() const;

  // Of all open pages; the first refusal.
  std::optional<Refusal> TakeTexts() const;
  int Query(int question, std::intptr_t argument) const;

  // Turns all tabs around a widget to it, whatever the pages hold that are left.
  static void Reveal(QWidget &widget);

  Action onActivated, onModified;

 private:
  void OnTabChosen(int index);
  void Activate(int index);

  std::vector<CPropertyPage *> pages;
  CPropertyPage *active = nullptr;
  bool turning = false;  // the tab is changed from here, not by the user
};
