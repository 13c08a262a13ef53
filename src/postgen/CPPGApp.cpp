/*
 * Starts the editor of post definitions by its first argument: a file that can be opened goes
 * straight to the property sheet, anything else is taken as a folder to list.
 */
#include "postgen/CPPGApp.h"

#include "classlib/help.h"
#include "classlib/look/CSplashWnd.h"
#include "classlib/look/icons.h"
#include "postgen/CPPGMainDlg.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/emblem.h"
#include "ppg/ppgfile.h"

QString CPPGApp::GetHelpFilePath() const { return HelpFilePath("RIVEvod"); }

bool CPPGApp::InitInstance() {
  setWindowIcon(IconOf(DrawGeneratorMark));
  const QString path = arguments().value(1);
  if (ppg_CanOpenFile(path.toStdString())) {
    EditFile(path);
  } else {
    ListFolder(path.isEmpty() ? InstallFolder() + "/data/Posts" : path);
  }
  return false;
}

void CPPGApp::ListFolder(const QString &folder) {
  CPPGMainDlg dialog(folder);
  // Set before anything else is shown, so MainWindow() already finds the dialog. The QPointer
  // clears itself when this local is destroyed.
  mainWindow = &dialog;
  CSplashWnd::ShowSplashScreen(dialog, DrawGeneratorEmblem, NumberedText(128, "1000").toInt());
  dialog.exec();
}

void CPPGApp::EditFile(const QString &path) {
  CPPGPropertySheet sheet(path.toStdString(), path);
  mainWindow = &sheet;
  if (!sheet.OpenDefinition()) return;
  sheet.FillPages();
  sheet.DoModal();
}
