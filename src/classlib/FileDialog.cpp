#include "classlib/FileDialog.h"

#include <QApplication>

#include "classlib/Look.h"

namespace {

// Qt's dialog matches the patterns without regard to case, and hides the last brackets, which hold them.
QString FilterOf(const FileKind &kind) {
  return kind.text + (kind.extensions.isEmpty() ? " (*)" : " (*." + kind.extensions.join(" *.") + ')');
}

}  // namespace

FileDialog::FileDialog(Purpose purpose, std::vector<FileKind> fileKinds, const std::string &start)
    : kinds(std::move(fileKinds)) {
  setOptions(DontUseNativeDialog | HideNameFilterDetails | (purpose == Folder ? ShowDirsOnly : Options{}));
  setParent(QApplication::activeWindow(), windowFlags());
  setAcceptMode(purpose == Save ? AcceptSave : AcceptOpen);
  setFileMode(purpose == Open ? ExistingFile : purpose == Save ? AnyFile : Directory);
  QStringList filters;
  for (const FileKind &kind : kinds) filters << FilterOf(kind);
  if (!filters.isEmpty()) setNameFilters(filters);
  connect(this, &QFileDialog::filterSelected, this, [this] { FollowKind(); });
  FollowKind();
  const QFileInfo place(start.empty() ? QDir::currentPath() : QString::fromStdString(start));
  setDirectory(place.isDir() ? place.absoluteFilePath() : place.absolutePath());
  if (!place.isDir()) selectFile(place.fileName());
  resize(Em(46), Em(28));
}

void FileDialog::ChooseKindOf(const QString &extension) {
  for (const FileKind &kind : kinds) {
    if (kind.extensions.contains(extension, Qt::CaseInsensitive)) selectNameFilter(FilterOf(kind));
  }
  FollowKind();
}

void FileDialog::FollowKind() {
  for (const FileKind &kind : kinds) {
    if (acceptMode() == AcceptSave && selectedNameFilter().startsWith(kind.text))
      setDefaultSuffix(kind.extensions.value(0));
  }
}

std::optional<std::string> FileDialog::Ask() {
  if (exec() != Accepted || selectedFiles().isEmpty()) return std::nullopt;
  return selectedFiles().front().toStdString();
}
