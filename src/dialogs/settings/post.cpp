/*
 * Runs two modal dialogs, one for the post-processor preferences and one for picking a post and
 * its output file. Each page edits its own copy of the caller's struct, and the two functions at
 * the end copy it back after OK. In the second dialog a click in the list goes through Choose,
 * which reads the fields, lets Take work out the new path and shows the result. Take tells a typed
 * path from a proposed one by comparing it with the last proposal.
 */
#include "dialogs/settings/post.h"

#include <QFileInfo>
#include <QListWidget>

#include "classlib/FileDialog.h"
#include "classlib/controls/Text.h"
#include "classlib/forms/CDialog.h"
#include "classlib/look/Look.h"
#include "classlib/look/NameDelegate.h"

namespace {

constexpr int kOptionsTopic = 1222, kSelectionTopic = 1192;

// The handler keeps `form` and `path` by reference, so both must outlive the button. It first
// reads the fields, so that the file dialog starts from what was just typed and the final refresh
// doesn't undo other edits. A cancelled file dialog leaves the path alone.
Button BrowseButton(int id, Form &form, QString &path, FileDialog::Purpose purpose, std::vector<FileKind> kinds = {}) {
  return {id, tr("Browse..."), [=, &form, &path] {
            form.UpdateData(true);
            FileDialog dialog(purpose, kinds, path.toStdString());
            if (const auto chosen = dialog.Ask()) path = QString::fromStdString(*chosen);
            form.UpdateData(false);
          }};
}

FileKind AllFiles() { return {tr("All Files (*.*)"), {}}; }

class CPostOptionsPage : public CDialog<> {
 public:
  explicit CPostOptionsPage(PostPreferences first)
      : CDialog(NumberedText(62130, "Set Post-Processor Options")), options(std::move(first)) {
    SetHelpID(kOptionsTopic);
  }

  PostPreferences options;

 private:
  Dialog Describe() override {
    const Group places{
        tr("Locations"),
        {{Label(tr("Post-Processors Folder:")), Text(1177, options.folder).Wide(),
          BrowseButton(1178, *this, options.folder, FileDialog::Folder)},
         {Label(tr("Program to View the Output:")), Text(1179, options.viewer).Wide(),
          BrowseButton(1180, *this, options.viewer, FileDialog::Open, {AllFiles()})},
         {Note(tr("Without a folder the shipped posts are offered; without a program the desktop chooses one."))}}};
    const Group run{tr("Options"),
                    {{Check(1272, tr("Show Selection Dialog when Post-Processing"), options.showSelection)},
                     {Check(1270, tr("Post Process in Batch Mode"), options.batchMode)},
                     {Check(1271, tr("Output Listing Files"), options.listing)}}};
    return {{{places, run}}};
  }
};

class CPostNames : public CDialog<> {
 public:
  CPostNames(QStringList names, PostChoice given)
      : CDialog(NumberedText(62131, "Select Post-Processor")), choice(given), first(given), posts(std::move(names)) {
    SetHelpID(kSelectionTopic);
    // The list may lack the given post. The substitute goes through Take like a click, so it also
    // gets its extension and last path.
    if (!posts.contains(choice.post)) Take(choice.substitute);
  }

  PostChoice choice;

 private:
  Dialog Describe() override {
    const Group machine{tr("Post Processors"),
                        {{Placeholder(1174)}, {Label(tr("Post Processor")), Text(1173, choice.post).ReadOnly()}}};
    Group output{tr("Output"),
                 {{Label(tr("Output File ")), Text(1175, choice.outputPath).Wide(),
                   BrowseButton(1176, *this, choice.outputPath, FileDialog::Save, {AllFiles()})}}};
    if (!choice.note.isEmpty()) output.rows.push_back({Note(choice.note)});
    return {{{machine, output, {{}, {{Check(1312, tr("Do not display this dialog again "), choice.neverAgain)}}}}}};
  }

  QWidget *FillPlaceholder(int) override {
    auto *list = new QListWidget;
    list->setItemDelegate(new NameDelegate(list));
    list->setMinimumSize(Em(28), Em(13));
    list->addItems(posts);
    // Set before the signal is connected, so that showing the initial row doesn't run Choose. A
    // post missing from the list gives -1, and no row is selected.
    list->setCurrentRow(static_cast<int>(posts.indexOf(choice.post)));
    QObject::connect(list, &QListWidget::currentTextChanged, list, [this](const QString &name) { Choose(name); });
    QObject::connect(list, &QListWidget::doubleClicked, list,
                     [list] { static_cast<QDialog *>(list->window())->accept(); });
    return list;
  }

  void Choose(const QString &name) {
    // Take compares the path with the proposal, so it needs the typed text first.
    UpdateData(true);
    Take(name);
    UpdateData(false);
  }

  // A name that was typed stays, and so does a folder. What was proposed belongs to its post, whichever ones were
  // looked at in between.
  void Take(const QString &name) {
    // Read before GoBackToFirst, which overwrites the path.
    const QString folder = FolderOf(choice.outputPath);
    const bool isNameProposed = NameOf(choice.outputPath) == NameOf(proposed);
    const bool isFolderProposed = folder == FolderOf(proposed);
    // Starting from the opening state makes the result independent of the posts clicked before.
    if (isNameProposed) GoBackToFirst();
    // True when exactly one of the old and new posts is `clPost`. With a typed name the extension
    // still changes here, though the rest of the name stays.
    if ((choice.post == choice.clPost) != (name == choice.clPost)) SwapExtension();
    choice.post = name;
    if (!isNameProposed) return;
    const QString last = choice.lastPathFor(name);
    if (!last.isEmpty()) choice.outputPath = last;
    proposed = choice.outputPath;
    // With a proposal C:/a/part.nc and D:/b/part.nc in the field, a last path C:/c/old.nc gives
    // D:/b/old.nc. `proposed` keeps the full C:/c/old.nc, so the next call still sees the folder
    // as typed.
    if (!isFolderProposed) choice.outputPath = folder + NameOf(proposed);
  }

  void GoBackToFirst() {
    choice.outputPath = first.outputPath;
    choice.otherExtension = first.otherExtension;
    choice.post = first.post;
  }

  static QString NameOf(const QString &path) { return QFileInfo(path).fileName(); }
  // Keeps the closing separator, so folder plus name gives the path again.
  static QString FolderOf(const QString &path) { return path.chopped(NameOf(path).size()); }

  // The dot stays and the two extensions trade places: part.nc with "cls" waiting becomes part.cls
  // with "nc" waiting, and a second call undoes it. A path without an extension is left as it is.
  void SwapExtension() {
    const QString extension = QFileInfo(choice.outputPath).suffix();
    if (extension.isEmpty()) return;
    choice.outputPath.chop(extension.size());
    choice.outputPath += std::exchange(choice.otherExtension, extension);
  }

  const PostChoice first;
  // Initialized from `choice`, which therefore has to be declared above it.
  QString proposed = choice.outputPath;
  QStringList posts;
};

}  // namespace

bool EditPostOptions(PostPreferences &options) {
  CPostOptionsPage page(options);
  if (page.DoModal() != kIdOk) return false;
  options = page.options;
  return true;
}

// After a cancel even the substitute taken in the constructor is dropped with the page.
bool SelectPost(const QStringList &posts, PostChoice &choice) {
  CPostNames page(posts, choice);
  if (page.DoModal() != kIdOk) return false;
  choice = page.choice;
  return true;
}
