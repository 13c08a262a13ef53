#include "classlib/FileDialog.h"

#include <QApplication>
#include <QGridLayout>
#include <QHeaderView>
#include <QTreeView>

#include "cfiles/base/files/diskname.h"
#include "cfiles/base/util.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "classlib/messages.h"

namespace {

// Qt's dialog matches the patterns without regard to case, and hides the last brackets, which hold them.
QString FilterOf(const FileKind &kind) {
  return kind.text + (kind.extensions.isEmpty() ? " (*)" : " (*." + kind.extensions.join(" *.") + ')');
}

// Whether there is a file of this name that Qt doesn't find.
bool IsOldName(const QString &path) {
  return !path.isEmpty() && !QFileInfo::exists(path) && util_FileExists(path.toStdString());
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
  static_cast<QGridLayout *>(layout())->addWidget(&oldNames, 4, 0, 1, 3);
  oldNames.setProperty(kControlIdProperty, 1656);
  connect(&oldNames, &QComboBox::textActivated, this, [this](const QString &name) {
    selectFile(name);
    if (acceptMode() == AcceptOpen) accept();  // the button stays grey for such a name
  });
  connect(this, &QFileDialog::directoryEntered, this, &FileDialog::ListOldNames);
  connect(this, &QFileDialog::filterSelected, this, &FileDialog::ListOldNames);
  ListOldNames();
}

void FileDialog::ListOldNames() {
  const FileKind *kind = ChosenKind();
  oldNames.clear();
  if (fileMode() == Directory) return oldNames.hide();
  for (const std::string &name : diskname_ListOld(directory().path().toStdString())) {
    const QString text = QString::fromStdString(name);
    if (!kind || kind->extensions.isEmpty() || kind->extensions.contains(QFileInfo(text).suffix(), Qt::CaseInsensitive))
      oldNames.addItem(text);
  }
  oldNames.setPlaceholderText(tr("Files with names from an older system"));
  oldNames.setCurrentIndex(-1);
  oldNames.setVisible(oldNames.count() > 0);
}

void FileDialog::ChooseKindOf(const QString &extension) {
  for (const FileKind &kind : kinds) {
    if (kind.extensions.contains(extension, Qt::CaseInsensitive)) selectNameFilter(FilterOf(kind));
  }
  ListOldNames();
}

const FileKind *FileDialog::ChosenKind() const {
  const auto kind =
      std::ranges::find_if(kinds, [this](const FileKind &each) { return selectedNameFilter().startsWith(each.text); });
  return kind == kinds.end() ? nullptr : &*kind;
}

// Adds the extension that the name of a file to be saved lacks. The dialog asks before it overwrites, so the name must
// be whole by then.
void FileDialog::accept() {
  const FileKind *kind = ChosenKind();
  const QString name = selectedFiles().value(0);
  if (acceptMode() == AcceptSave && kind && !kind->extensions.isEmpty() && !name.isEmpty() &&
      !QFileInfo(name).isDir() && !kind->extensions.contains(QFileInfo(name).suffix(), Qt::CaseInsensitive)) {
    setFocus();  // a name that is being typed stays as it is
    selectFile(name + '.' + kind->extensions.front());
  }
  const QString chosen = selectedFiles().value(0);
  if (!IsOldName(chosen)) return QFileDialog::accept();
  const Message question{tr("%1 already exists.\nDo you want to replace it?").arg(QFileInfo(chosen).fileName()),
                         MessageIcon::Warning, MessageButtons::YesNo};
  if (acceptMode() == AcceptOpen || ShowMessage(question) == Answer::Yes) QDialog::accept();
}

std::optional<std::string> FileDialog::Ask() {
  if (exec() != Accepted || selectedFiles().isEmpty()) return std::nullopt;
  return selectedFiles().front().toStdString();
}
