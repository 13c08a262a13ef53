// CCutPropertySheet: the modal sheet of an operation or of a setting of the document.
//
// DoModal gives kIdOk for OK ("Generate"), kIdApply for Apply ("Save"), which ends this sheet too and is always
// enabled, and kIdCancel for Cancel, Escape and the close box.
#pragma once

#include "classlib/forms/CPropertySheet.h"
#include "dialogs/OperationPage.h"

// What the modal and the modeless sheet of an operation have in common.
template <class Sheet>
class WithGenerateMode : public Sheet {
 public:
  using Sheet::Sheet;

  // OK reads "Generate" and Apply "Save". Set before the sheet is shown.
  bool generateMode = false;

 protected:
  QString OkText() const override { return generateMode ? NumberedText(62052, "Generate") : Sheet::OkText(); }
  QString ApplyText() const override { return generateMode ? NumberedText(62165, "Save") : Sheet::ApplyText(); }
  void OnChildActivate() override { this->GetActivePage()->SetModified(); }
  void OnApply() final { OnSave(); }
  virtual void OnSave() = 0;
};

class CCutPropertySheet : public WithGenerateMode<CPropertySheet> {
 public:
  // Without a parent it belongs to the main window.
  explicit CCutPropertySheet(const QString &caption, QWidget *parent = nullptr, int firstPage = 0);

 protected:
  void OnInitDialog() override;
  void OnSave() override;
};
