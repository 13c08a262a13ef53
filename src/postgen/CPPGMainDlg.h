// CPPGMainDlg: the generator's first window. It lists the post definitions of a folder and opens the editor on one.
#pragma once

#include <QDir>

#include "postgen/editor/CLayoutDialog.h"

class QLineEdit;
class QListWidget;

class CPPGMainDlg : public CLayoutDialog {
 public:
  explicit CPPGMainDlg(const QString &postFolder);

 private:
  void RefreshPostList();
  void OnPostSelected();
  void OnEdit();
  void OnBrowse();
  // Shows the file's folder, with the file chosen if it is a definition.
  void GoTo(const std::string &path);

  QDir folder;
  QString fileName;  // of the chosen one; empty without
  QLineEdit *displayPath;
  QListWidget *posts;
};
