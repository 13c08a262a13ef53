// CPrinterSetupDlg: the choice of a printer queue. It opens on the one in use, else on the system's default.
#pragma once

#include <QDialog>
#include <vector>

#include "fennprint/RawPrinter.h"

class QTreeWidget;

class CPrinterSetupDlg : public QDialog {
 public:
  CPrinterSetupDlg(const std::vector<PrinterQueue> &queues, const QString &inUse, QWidget *parent);

  // After OK.
  QString Chosen() const;

 private:
  void Fill(const std::vector<PrinterQueue> &queues, const QString &inUse);

  QTreeWidget *list;
};
