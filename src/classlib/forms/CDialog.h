// CDialog: a form that is a modal window of its own, with OK, Cancel and, where its topic exists, Help.
//
//   ReduceToolpathDlg dialog;
//   if (dialog.DoModal() == kIdOk) ...read its members...
#pragma once

#include "classlib/forms/CPropertySheet.h"

// `Page` is CPropertyPage or derives from it; its title is the caption. It runs once.
template <class Page = CPropertyPage>
class CDialog : public Page {
 public:
  explicit CDialog(const QString &caption, QWidget *parent = nullptr) : Page(caption), window(caption, parent) {
    window.RemoveApplyButton();
    window.RemoveTabs();
    window.AddPage(*this);
  }

  void SetHelpID(int id) { window.SetHelpID(id); }
  void RemoveCancelButton() { window.RemoveCancelButton(); }
  int DoModal() { return window.DoModal(); }

 protected:
  // Does what a click on OK does.
  void Accept() { window.accept(); }

 private:
  CPropertySheet window;
};
