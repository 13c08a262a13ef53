// The Post menu.
#include <QTimer>

#include "classlib/FileDialog.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/settings/post.h"

namespace {

constexpr int kPollMilliseconds = 200;

CPostMan &Posts() { return Doc().postMan; }
bool HasOperations() { return !Doc().GetOperationRing().empty(); }
bool HasOutput() { return !Doc().setup.lastProgram.empty(); }
bool Has(OutsideProgram program) { return !Posts().FindProgram(program).empty(); }

// Each shot starts the next one as long as jobs remain, and the chain ends by itself when none are
// left. While the program is busy the poll is skipped but the timer goes on. The main frame is the
// context, so Qt drops a waiting shot when the frame is destroyed.
void WatchJobs() {
  if (!Posts().HasJobs()) return;
  QTimer::singleShot(kPollMilliseconds, &CMainFrame::Get(), [] {
    if (!appsup_IsBusy()) Posts().PollJobs();
    WatchJobs();
  });
}

// Whether the end behind the last dot belongs to the name, as in "side 1.5". Some machines want an extension such as
// ".nc1".
bool IsPartOfName(const QString &ending) { return ending.contains(' ') || (!ending.isEmpty() && ending[0].isDigit()); }

// Splits what the user typed into folder, name and extension, and leaves a setting alone if its
// piece is missing. "C:\out\part.nc1" gives "C:/out", "part" and ".nc1".
void TakeOutputPath(const QString &path, Settings &settings) {
  const QFileInfo file(QString(path).replace('\\', '/'));
  // A bare name has no slash and keeps the folder that was set before.
  if (file.filePath().contains('/')) settings.outputFolder = file.path().toStdString();
  const std::string ending = '.' + file.suffix().toStdString();
  // With ".nc" as the extension, "side 1.5" is a name as a whole, and ".nc" stays. With ".5" as
  // the extension, the same ending is recognised as the extension and the name is "side 1".
  const bool isOfName = IsPartOfName(file.suffix()) && !ending.ends_with(settings.postNameExtension);
  const QString name = isOfName ? file.fileName() : file.completeBaseName();
  // Typing only ".nc" leaves no name, so the old one remains and just the extension changes.
  if (!name.isEmpty()) settings.postOutputFile = name.toStdString();
  // A path without a suffix yields a lone dot, which must not replace the extension.
  if (!isOfName && ending != ".") settings.postNameExtension = ending;
}

// Says how many operations will be posted if it isn't all. A new operation is selected, and it alone would be posted.
QString NoteOnSelection() {
  const long selected = std::ranges::distance(Doc().GetSelectedOrAllOperations());
  const long all = std::ranges::distance(Doc().GetOperationRing());
  // Equal counts mean that nothing is left out, so the note is empty.
  return selected == all ? "" : tr("Only what is selected will be posted: %1 of %2 operations.").arg(selected).arg(all);
}

bool WritesClText() { return Posts().GetPost() == kAptPost; }

// For a post that is gone: the usual one if the folder has it, else the folder's first, behind the two built-in ones.
// CL text would land in the file of a machine.
QString SubstituteIn(const QStringList &posts) {
  const QString usual = QString::fromStdString(Posts().GetUsualPost());
  // Index 2 is the first entry behind the built-in ones. If the list is shorter, value() returns
  // the default, kAptPost.
  return posts.contains(usual) ? usual : posts.value(2, QString::fromUtf8(kAptPost));
}

QString LastPathFor(const QString &post) {
  return QString::fromStdString(Posts().LastPathFor(post.toStdString(), Doc().GetSelectedOrAllOperations()));
}

// Runs as a callback of RunPost. The argument is the machine extension from before CL text may
// have replaced it in the settings, so the right one can be set if the user changes to a machine's
// post.
Status AskForPost(const std::string &machineExtension) {
  Settings &settings = Doc().settings;
  QStringList posts;
  for (const std::string &name : Posts().BuildPostList()) posts << QString::fromStdString(name);
  // The extension to change to if the user switches between CL text and a machine's post in the
  // dialog.
  const std::string other = WritesClText() ? machineExtension : kClExtension;
  // The dialog wants the other extension without its dot. starts_with yields 0 or 1, so ".nc" and
  // "nc" both become "nc".
  PostChoice choice{.post = QString::fromStdString(Posts().GetPost()),
                    .outputPath = QString::fromStdString(Posts().GetOutputPath()),
                    .neverAgain = !settings.showPostDialog,
                    .note = NoteOnSelection(),
                    .clPost = QString::fromUtf8(kAptPost),
                    .otherExtension = QString::fromStdString(other.substr(other.starts_with('.'))),
                    .substitute = SubstituteIn(posts),
                    .lastPathFor = LastPathFor};
  // Cancelling returns before any setting is written.
  if (!SelectPost(posts, choice)) return Status::Aborted;
  settings.showPostDialog = !choice.neverAgain;
  // The post is stored before WritesClText is asked again, so that the extension fits the new
  // choice. TakeOutputPath comes last, because an extension typed by the user overrides this
  // default.
  settings.postProcessor = choice.post.toStdString();
  settings.postNameExtension = WritesClText() ? kClExtension : machineExtension;
  if (choice.outputPath.trimmed().isEmpty()) return appsup_ReportError(Status::CannotOpenFile);
  TakeOutputPath(choice.outputPath.trimmed(), settings);
  return Status::Ok;
}

void OnSetPostOptions() {
  Settings &settings = Doc().settings;
  // The dialog speaks of batch mode, the settings of the opposite, so the value is inverted here
  // and again on the way back. The listing option belongs to the post manager and not to the
  // settings.
  PostPreferences options{QString::fromStdString(Posts().GetPostFolder()), QString::fromStdString(settings.postViewer),
                          settings.showPostDialog, !settings.postInteractively, Posts().withListing};
  if (!EditPostOptions(options)) return;
  settings.postFolder = options.folder.toStdString();
  settings.postViewer = options.viewer.toStdString();
  settings.showPostDialog = options.showSelection;
  settings.postInteractively = !options.batchMode;
  Posts().withListing = options.listing;
}

// The extension in the settings is that of machine programs, and is theirs again after CL text, or when nothing was
// written.
void OnPostProcess() {
  std::string &extension = Doc().settings.postNameExtension;
  // A copy, not a reference, since the next lines and the dialog overwrite the setting. The
  // default steps in if the setting is empty.
  const std::string ofMachines = extension.empty() ? kMachineExtension : extension;
  if (WritesClText()) extension = kClExtension;
  // The callback refers to the local extension, so it may be called only while this function runs.
  const PostRequest request{
      .attended = true, .selectPost = [&] { return AskForPost(ofMachines); }, .wait = Doc().settings.postInteractively};
  const Status status = Posts().RunPost(Doc().GetSelectedOrAllOperations(), request);
  Reported(status);
  // Asked anew, as the dialog may have changed the post. If the user typed ".nc1" for a machine's
  // post and it succeeded, ".nc1" stays. After a failure the earlier extension returns.
  if (WritesClText() || status != Status::Ok) extension = ofMachines;
  // Comes after the post, which may have left jobs running. Without jobs it returns at once.
  WatchJobs();
}

void OnSetPostFolder() {
  FileDialog dialog(FileDialog::Folder, {}, Posts().GetPostFolder());
  dialog.setWindowTitle(tr("Choose folder"));
  dialog.setLabelText(QFileDialog::Accept, tr("Select"));
  // A cancelled dialog keeps the old folder.
  if (const std::optional<std::string> folder = dialog.Ask()) Doc().settings.postFolder = *folder;
}

const Command kPostProcess{{.id = 61471,
                            .name = "Post Process",
                            .prompt = "Write the machine's program for the selected operations, or for all",
                            .enabled = HasOperations,
                            .run = OnPostProcess}};
// Hidden altogether if the verification program is not found, while the DNC sender and the machine
// configuration are only disabled in that case.
const Command kPostToMcu{{.id = 33255,
                          .name = "Post to MCU",
                          .prompt = "Open the toolpaths in the verification program",
                          .enabled = HasOperations,
                          .shown = [] { return Has(OutsideProgram::Verification); },
                          .run = [] { Reported(Posts().PostToMcu(Doc().GetSelectedOrAllOperations())); }}};
// Needs both a program written earlier and the sender itself.
const Command kSendToDnc{{.id = 34008,
                          .name = "Send to DNC",
                          .prompt = "Open the last program in the DNC sender",
                          .enabled = [] { return HasOutput() && Has(OutsideProgram::DncSender); },
                          .run = [] { Reported(Posts().SendToDnc()); }}};
const Command kEditProgram{{.id = 34009,
                            .name = "Edit Program",
                            .prompt = "Open the last program in the editor",
                            .enabled = HasOutput,
                            .run = [] { Reported(Posts().ShowOutput(Doc().setup.lastProgram)); }}};
const Command kPostOptions{{.id = 32947,
                            .name = "Set Post Options",
                            .prompt = "Choose the folder of the posts, the viewer, and how a post runs",
                            .run = OnSetPostOptions}};
const Command kPostFolder{{.id = 32901,
                           .name = "Set Post-Processors Folder",
                           .prompt = "Choose the folder of the post definitions",
                           .run = OnSetPostFolder}};
const Command kGenerator{
    {.id = 34007, .name = "Post Processor Generator", .prompt = "Edit the post definitions", .run = [] {
       Reported(Posts().StartPostGenerator());
     }}};
const Command kMachineConfiguration{{.id = 34010,
                                     .name = "Machine Configuration",
                                     .prompt = "Start the machine's configuration program",
                                     .enabled = [] { return Has(OutsideProgram::MachineConfig); },
                                     .run = [] { Reported(Posts().StartMachineConfiguration()); }}};

}  // namespace
