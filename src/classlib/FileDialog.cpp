#include "classlib/FileDialog.h"

#include <QApplication>
#include <QHeaderView>
#include <QTreeView>

#include "classlib/look/Look.h"

namespace {

// Qt's dialog matches the patterns without regard to case, and hides the last brackets, which hold them.
QString FilterOf(const FileKind &kind) {
  return kind.text + (kind.extensions.isEmpty() ? " (*)" : " (*." + kind.extensions.join(" *.") + ')');
}

// The dates are whole; what room is left belongs to the names.
void FitColumns(QHeaderView &titles) {
  titles.setStretchLastSection(false);
  titles.setSectionResizeMode(QHeaderView::ResizeToContents);
  titles.setSectionResizeMode(0, QHeaderView::Stretch);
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
  const QFileInfo place(start.empty() ? QDir::currentPath() : QString::fromStdString(start));
  setDirectory(place.isDir() ? place.absoluteFilePath() : place.absolutePath());
  if (!place.isDir()) selectFile(place.fileName());
  if (const auto *details = findChild<QTreeView *>()) FitColumns(*details->header());
  resize(Em(46), Em(28));
}

void FileDialog::ChooseKindOf(const QString &extension) {
  for (const FileKind &kind : kinds) {
    if (kind.extensions.contains(extension, Qt::CaseInsensitive)) selectNameFilter(FilterOf(kind));
  }
}

const FileKind *FileDialog::ChosenKind() const {
  const auto kind =
      std::ranges::find_if(kinds, [this](const FileKind &each) { return selectedNameFilter().startsWith(each.text); });
  return kind == kinds.end() ? nullptr : &*kind;
}

// Asks before it overwrites, so the name must be whole by then.
void FileDialog::accept() {
  const FileKind *kind = ChosenKind();
  const QString name = selectedFiles().value(0);
  if (acceptMode() == AcceptSave && kind && !kind->extensions.isEmpty() && !name.isEmpty() &&
      !QFileInfo(name).isDir() && !kind->extensions.contains(QFileInfo(name).suffix(), Qt::CaseInsensitive)) {
    setFocus();  // a name that is being typed stays as it is
    selectFile(name + '.' + kind->extensions.front());
  }
  QFileDialog::accept();
}

std::optional<std::string> FileDialog::Ask() {
  if (exec() != Accepted || selectedFiles().isEmpty()) return std::nullopt;
  return selectedFiles().front().toStdString();
}
