// CPreviewFileDialog: the Open dialog, with the picture of the selected part file and the choice of what to overwrite.
#pragma once

#include <QCheckBox>
#include <QLabel>

#include "CmdTargets/files/FileMan.h"
#include "classlib/FileDialog.h"

class CPreviewFileDialog : public FileDialog {
 public:
  CPreviewFileDialog(std::vector<FileKind> fileKinds, const std::string &start);
  ~CPreviewFileDialog() override { disconnect(this); }

  Overwrite GetOverwrite() const { return {geometry.isChecked(), operations.isChecked()}; }

 private:
  void ShowPreview(const QString &path);

  QLabel preview;
  QCheckBox geometry, operations;
};
