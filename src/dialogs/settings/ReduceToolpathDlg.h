// "Reduce Toolpath": asks for the tolerance within which the toolpath editor may drop moves.
#pragma once

#include "classlib/forms/CDialog.h"
#include "dialogs/OperationPage.h"

class ReduceToolpathDlg : public CDialog<OperationPage> {
 public:
  explicit ReduceToolpathDlg(QWidget *parent = nullptr);

  // Both are set before DoModal.
  double reductionTolerance = 0;
  double toleranceStep = 0.1;

 private:
  Dialog Describe() override;
};
