// CPropertyPage: a form that is one tab of a sheet. Its creator owns it; it serves one sheet, once.
#pragma once

#include <cstdint>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/forms/Form.h"

class PageTabs;

class CPropertyPage : public Form {
 public:
  explicit CPropertyPage(QString tabTitle) : title(std::move(tabTitle)) {}
  ~CPropertyPage() override;

  const QString &Title() const { return title; }

  // The sheet's Apply button is enabled while a page is modified. Whatever the user changes sets it.
  void SetModified(bool isModified = true);
  bool IsModified() const { return modified; }

  // Asks the open pages of the sheet in turn, this one too; the first answer that is not 0.
  int QuerySiblings(int question, std::intptr_t argument) const;

  // What the sheet tells its pages. Before OnOK and OnApply the texts of all pages have been taken, and then each is
  // asked whether its values make sense together. False, after a message, keeps the sheet open.
  virtual void OnSetActive() {}
  virtual bool Confirms() { return true; }
  virtual void OnOK() {}
  virtual void OnApply() { OnOK(); }
  virtual void OnCancel() {}
  virtual int OnQuerySiblings(int /*question*/, std::intptr_t /*argument*/) { return 0; }
  // The sheet is back from a pick in the 3D view; `point` counts only when `picked`.
  virtual void OnPickFinished(bool /*picked*/, Vec3 /*point*/) {}

 protected:
  void OnChanged() override { SetModified(); }

 private:
  friend class PageTabs;

  QString title;
  PageTabs *tabs = nullptr;  // whichever of the two ends first tells the other
  bool modified = false;
};

// Takes the texts of all these pages and gives the first refusal.
std::optional<Refusal> TakeTextsOf(const std::vector<CPropertyPage *> &pages);
// Asks them in turn and gives the first answer that is not 0.
int QueryPages(const std::vector<CPropertyPage *> &pages, int question, std::intptr_t argument);
