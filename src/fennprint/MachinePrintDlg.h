// CMachinePrintDlg: the window of FennPrint. It sends one file, unchanged, to one printer queue.
//
// Given a file it starts sending as soon as it runs, and closes itself once a send has completed. While it sends it
// can't be closed; a send that fails or is cancelled leaves nothing in the queue.
#pragma once

#include <QDialog>
#include <functional>

#include "cfiles/base/files/InputFile.h"
#include "fennprint/RawPrinter.h"

class QLabel;
class QProgressBar;

class CMachinePrintDlg : public QDialog {
 public:
  // The object names of the controls and menu entries are these numbers.
  enum Control {
    kClose = 2,
    kAbout = 16,
    kPrinterSetup = 32,
    kProgress = 1000,
    kFilePath = 1001,
    kPercentage = 1002,
    kOutput = 1004,
    kCancel = 1005
  };

  // Either may be empty; the user is asked when it is needed.
  CMachinePrintDlg(const QString &file, const QString &printer);

  const QString &PrinterName() const { return printerName; }

  void reject() override;

 protected:
  void dragEnterEvent(QDragEnterEvent *event) override;
  void dropEvent(QDropEvent *event) override;
  void resizeEvent(QResizeEvent *event) override;

 private:
  void MakeControls();
  QPushButton *MakeMenuButton();
  QPushButton *MakeButton(Control id, const QString &label, const std::function<void()> &action);
  void UpdateControls();
  void ShowPercentage(int percent);

  bool ChooseFile();
  bool ChoosePrinter();
  void OnOutput();
  Status Send(InputFile &file, CRawPrinter &printer);
  void TellFailure(Status status, const CRawPrinter &printer) const;

  QString filePath, printerName;
  const bool autoClose;
  bool sending = false;
  QLabel *pathLabel = nullptr, *percentLabel = nullptr;
  QProgressBar *progress = nullptr;
  QPushButton *closeButton = nullptr, *cancelButton = nullptr, *outputButton = nullptr;
  QPushButton *menuButton = nullptr;
};
