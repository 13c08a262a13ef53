// PageSet: the pages of one operation's sheet. It makes and owns them, and moves them to and from the blocks.
//
//   pages.Add<CFinishZLevels>();
//   pages.AddNested<CVFinishEntryExitAdv, CVFinishEntry, CVFinishExit>();
#pragma once

#include <memory>
#include <vector>

#include "classlib/forms/CPropertySheet.h"
#include "dialogs/OperationPage.h"

class PageSet {
 public:
  PageSet(CPropertySheet &pagesSheet, SheetScene pagesScene) : sheet(pagesSheet), scene(std::move(pagesScene)) {}

  // As the next tab.
  template <class Page, class... Arguments>
  Page &Add(Arguments &&...arguments) {
    Page &page = Make<Page>(std::forward<Arguments>(arguments)...);
    sheet.AddPage(page);
    return page;
  }

  // A page with the two that stand at its kPlaceholder; the arguments are theirs.
  template <class Host, class Entry, class Exit, class... Arguments>
  void AddNested(const Arguments &...arguments) {
    Host &host = Add<Host>();
    host.AddChildPage(Host::kPlaceholder, Make<Entry>(arguments...));
    host.AddChildPage(Host::kPlaceholder, Make<Exit>(arguments...));
  }

  void LoadFrom(const MopBlocks &blocks) const;
  // In the order of the tabs, into the blocks that were loaded. Of two pages that carry one field the one counts that
  // has changed it, and the later one if both have.
  void SaveTo(MopBlocks &blocks) const;

 private:
  template <class Page, class... Arguments>
  Page &Make(Arguments &&...arguments) {
    pages.push_back(std::make_unique<Page>(std::forward<Arguments>(arguments)...));
    pages.back()->scene = scene;
    return static_cast<Page &>(*pages.back());
  }

  CPropertySheet &sheet;
  SheetScene scene;
  std::vector<std::unique_ptr<OperationPage>> pages;
};
