#include "fennprint/MachinePrintApp.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QShortcut>
#include <QUrl>

#include "classlib/messages.h"
#include "fennprint/MachinePrintDlg.h"

namespace {

void OnHelp() {
  const QString path = QApplication::applicationDirPath() + '/' + QApplication::applicationName() + ".html";
  if (!QFileInfo::exists(path) || !QDesktopServices::openUrl(QUrl::fromLocalFile(path))) {
    ShowMessage({tr("The help file %1 could not be opened.").arg(path)});
  }
}

}  // namespace

void CMachinePrintApp::Run(const QString &file) {
  Profile &stored = Get().profile();
  CMachinePrintDlg dialog(file, stored.GetString("printer", "name"));
  new QShortcut(QKeySequence::HelpContents, &dialog, OnHelp);
  dialog.exec();
  stored.WriteString("printer", "name", dialog.PrinterName());
}
