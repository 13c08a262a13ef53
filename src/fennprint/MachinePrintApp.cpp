/*
 * Runs one modal dialog between reading the printer's name from the profile and writing it back.
 */
#include "fennprint/MachinePrintApp.h"

#include <QShortcut>

#include "classlib/help.h"
#include "classlib/messages.h"
#include "fennprint/MachinePrintDlg.h"

void CMachinePrintApp::Run(const QString &file) {
  constexpr int kHelpTopic = 102;
  Profile &stored = Get().profile();
  CMachinePrintDlg dialog(file, stored.GetString("printer", "name"));
  new QShortcut(QKeySequence::HelpContents, &dialog, [] { ShowHelp(Get().GetHelpFilePath(), kHelpTopic); });
  dialog.exec();
  // Written however the dialog ended, so a printer chosen in the menu is kept even if nothing was
  // sent.
  stored.WriteString("printer", "name", dialog.PrinterName());
  if (stored.Save() != Status::Ok) ShowMessage({tr("The choice of printer could not be stored.")});
}
