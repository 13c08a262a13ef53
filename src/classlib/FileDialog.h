// FileDialog: the one way to ask for a file or a folder. It is Qt's own on every desktop, so it can take further
// controls, and `drive` can work in it.
//
//   FileDialog dialog(FileDialog::Save, {{tr("STL Files (*.stl)"), {"stl"}}}, proposedPath);
//   if (const std::optional<std::string> path = dialog.Ask()) ...
//
// The case of an extension doesn't matter. A name to save under gets the extension of the chosen kind unless it has
// that already, so that "Lever v1.2" can be opened again. After that the user is asked before a file is overwritten.
// Files whose names aren't UTF-8 are in a list of their own, because Qt passes them over.
#pragma once

#include <QComboBox>
#include <QFileDialog>
#include <optional>
#include <string>
#include <vector>

struct FileKind {
  QString text;            // as the list of kinds shows it
  QStringList extensions;  // without the dot; none: every file
};

class FileDialog : public QFileDialog {
 public:
  enum Purpose { Open, Save, Folder };

  // `start` is a folder, or a path to propose; it may be empty.
  FileDialog(Purpose purpose, std::vector<FileKind> fileKinds, const std::string &start = {});

  // Chooses the last kind that has this extension, so that one for all formats may stand first.
  void ChooseKindOf(const QString &extension);

  // None when the user cancels.
  std::optional<std::string> Ask();

 private:
  void accept() override;
  void ListOldNames();
  const FileKind *ChosenKind() const;

  std::vector<FileKind> kinds;
  QComboBox oldNames;
};
