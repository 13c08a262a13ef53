/*
 * Lists the post definitions of a folder and opens the editor on the chosen one. `folder` and
 * `fileName` say where the dialog stands: GoTo sets both and RefreshPostList rebuilds the list
 * around them. OnPostSelected then brings `fileName` back in line with what is really selected, so
 * a name that is not in the list does not survive.
 */
#include "postgen/CPPGMainDlg.h"

#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include "classlib/FileDialog.h"
#include "classlib/forms/mnemonics.h"
#include "classlib/look/Look.h"
#include "classlib/messages.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/emblem.h"

namespace {

constexpr int kHelpContext = 132;
constexpr int kFileNameRole = Qt::UserRole;

QLabel *MakeEmblem() {
  auto *label = new QLabel;
  const double scale = qApp->devicePixelRatio();
  // Drawn in device pixels and then marked with the ratio, so it keeps its size in Em and stays
  // sharp on dense screens.
  QPixmap picture = RenderDrawing(DrawGeneratorEmblem, QSize(Em(24), Em(12)) * scale);
  picture.setDevicePixelRatio(scale);
  label->setPixmap(picture);
  label->setAlignment(Qt::AlignCenter);
  return label;
}

}  // namespace

CPPGMainDlg::CPPGMainDlg(const QString &postFolder)
    : CLayoutDialog(GeneratorCaption().trimmed(), nullptr),
      folder(postFolder),
      displayPath(WithId(1106, new QLineEdit(postFolder))),
      posts(WithId(1110, new QListWidget)) {
  auto *caption = new QLabel(tr("Post File Name"));
  caption->setBuddy(displayPath);
  displayPath->setReadOnly(true);
  QPushButton *edit = MakeButton(1104, tr("Edit"), [this] { OnEdit(); });
  edit->setDefault(true);
  AddRow({MakeEmblem()});
  AddRow({caption, displayPath, MakeButton(1107, tr("Browse ..."), [this] { OnBrowse(); })});
  AddFillingRow({posts});
  AddRow({MakeHelpButton(kHelpContext), nullptr, edit, MakeButton(kIdOk, tr("Close"), [this] { accept(); })});
  connect(posts, &QListWidget::itemSelectionChanged, this, [this] { OnPostSelected(); });
  // Queued, so the list has finished with the double click before OnEdit opens a modal sheet and
  // then rebuilds the items.
  connect(
      posts, &QListWidget::itemDoubleClicked, this, [this] { OnEdit(); }, Qt::QueuedConnection);
  AssignMnemonics(*this);
  resize(Em(32), Em(30));
  posts->setFocus();
  RefreshPostList();
}

void CPPGMainDlg::RefreshPostList() {
  // A copy, because clearing the list can signal a change of selection, and OnPostSelected then
  // empties `fileName`.
  const QString chosen = fileName;
  posts->clear();
  // QDir keeps its listing, so files added or removed since would be missed.
  folder.refresh();
  for (const QFileInfo &file : folder.entryInfoList({"*.spm"}, QDir::Files, QDir::Name | QDir::IgnoreCase)) {
    auto *item = new QListWidgetItem(file.completeBaseName(), posts);
    // The item shows the name without its extension; the full one is needed to build the path and
    // to find the item again.
    item->setData(kFileNameRole, file.fileName());
    if (file.fileName() == chosen) posts->setCurrentItem(item);
  }
  // Called directly too, since no signal comes when the selection was empty and stays so.
  OnPostSelected();
}

void CPPGMainDlg::OnPostSelected() {
  const QList<QListWidgetItem *> chosen = posts->selectedItems();
  fileName = chosen.isEmpty() ? QString() : chosen.front()->data(kFileNameRole).toString();
  // With nothing selected the path last shown stays.
  if (!chosen.isEmpty()) displayPath->setText(folder.filePath(fileName));
}

void CPPGMainDlg::OnEdit() {
  if (fileName.isEmpty()) {
    ShowMessage({NumberedText(116, "Input File Name.")});
    return;
  }
  const std::string path = folder.filePath(fileName).toStdString();
  CPPGPropertySheet sheet(path, fileName, this);
  if (!sheet.OpenDefinition()) return;
  sheet.FillPages();
  sheet.DoModal();
  // Goes by the path the sheet ends with, which also reads the folder afresh.
  GoTo(sheet.filePath);
}

void CPPGMainDlg::OnBrowse() {
  FileDialog dialog(FileDialog::Open, {{NumberedText(118, "Quarrix Post-Processor File (*.spm)"), {"spm"}}},
                    folder.path().toStdString());
  dialog.setWindowTitle(NumberedText(120, "Read File Name"));
  const std::optional<std::string> path = dialog.Ask();
  if (!path) return;
  GoTo(*path);
  // Empty when the chosen file did not turn up in the list, for instance for lack of the
  // extension; then nothing is opened.
  if (!fileName.isEmpty()) OnEdit();
}

void CPPGMainDlg::GoTo(const std::string &path) {
  const QFileInfo file(QString::fromStdString(path));
  folder = file.dir();
  fileName = file.fileName();
  displayPath->setText(file.filePath());
  RefreshPostList();
}
