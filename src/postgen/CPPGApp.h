// QXPostGen [FOLDER | FILE.spm], the editor of post definitions: the list of a folder's, or the editor on one.
// Its exit code is always 0.
#pragma once

#include <QPointer>

#include "classlib/Application.h"

class CPPGApp : public Application {
 public:
  CPPGApp(int &argc, char **argv) : Application(argc, argv, "QXPostGen") {}

  QWidget *MainWindow() const override { return mainWindow; }
  QString GetHelpFilePath() const override;

 private:
  // Does all the work, and gives false.
  bool InitInstance() override;
  void ListFolder(const QString &folder);
  void EditFile(const QString &path);

  QPointer<QWidget> mainWindow;
};
