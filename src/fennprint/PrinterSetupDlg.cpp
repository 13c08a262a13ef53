/*
 * Lists the printer queues and preselects one, which Chosen reads back from the list's current
 * row. The list itself holds the choice; no second copy is kept.
 */
#include "fennprint/PrinterSetupDlg.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QTreeWidget>

CPrinterSetupDlg::CPrinterSetupDlg(const std::vector<PrinterQueue> &queues, const QString &inUse, QWidget *parent)
    : QDialog(parent), list(new QTreeWidget) {
  setWindowTitle(tr("Print Setup"));
  Fill(queues, inUse);
  auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  // With no queue there is nothing to accept, so after OK a row is current and Chosen isn't empty
  // for want of one.
  buttons->button(QDialogButtonBox::Ok)->setEnabled(!queues.empty());
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(list, &QTreeWidget::itemDoubleClicked, this, &QDialog::accept);

  auto *rows = new QVBoxLayout(this);
  rows->addWidget(new QLabel(queues.empty() ? tr("No printer queue was found. Is the print server running?")
                                            : tr("Choose the printer queue that leads to the machine:")));
  rows->addWidget(list);
  rows->addWidget(buttons);
}

void CPrinterSetupDlg::Fill(const std::vector<PrinterQueue> &queues, const QString &inUse) {
  list->setHeaderLabels({tr("Name"), tr("Description")});
  list->setRootIsDecorated(false);
  for (const PrinterQueue &queue : queues) {
    auto *row =
        new QTreeWidgetItem(list, {QString::fromStdString(queue.name), QString::fromStdString(queue.description)});
    // The queue in use wins wherever it stands, the default comes next, and the first row is the
    // fallback. With A, B as the default and C in use, the choice moves from A to B to C; with C
    // listed before B, it stays on C.
    const bool better = row->text(0) == inUse || (queue.isDefault && Chosen() != inUse);
    if (better || !list->currentItem()) list->setCurrentItem(row);
  }
}

// A list without a current row gives an empty name.
QString CPrinterSetupDlg::Chosen() const { return list->currentItem() ? list->currentItem()->text(0) : QString(); }
