/*
 * Asks for one number, the reduction tolerance, which must be above zero. The spin step is read
 * when the dialog is described.
 */
#include "dialogs/settings/ReduceToolpathDlg.h"

ReduceToolpathDlg::ReduceToolpathDlg(QWidget *parent) : CDialog(tr("Reduce Toolpath"), parent) { SetHelpID(1364); }

Dialog ReduceToolpathDlg::Describe() {
  const Group reduction{tr("Reduction"),
                        {{Label(tr("Reduction Tolerance (t):")),
                          Number(1557, reductionTolerance).PositiveSpin(1558, toleranceStep).AboveZero()}},
                        {Picture(kNoId, 297)}};
  return {{{reduction}}};
}
