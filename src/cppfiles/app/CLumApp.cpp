/*
 * Starts the program, keeps it serving and takes it down again. StartUp goes through its steps
 * until one fails, then either runs a control file without windows or builds the windows around
 * the one document. Later OnIdle watches the socket and has ServeRequest run the control files
 * that arrive there. The outcome gathers in exitCode, which ExitInstance returns after destroying
 * everything in order.
 */
#include "cppfiles/app/CLumApp.h"

#include <malloc.h>

#include <QTimer>
#include <cstdio>

#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/MWInterface.h"
#include "Simulation/CutSim.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "classlib/look/CSplashWnd.h"
#include "classlib/look/icons.h"
#include "command/base/Interaction.h"
#include "command/document/files.h"
#include "command/document/operations.h"
#include "cppfiles/app/CommandSocket.h"
#include "cppfiles/document/ControlFile.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/view/CLumView.h"
#include "psbridge/psbridge.h"
#include "ui/browser/CBrowserDockWnd.h"
#include "ui/editor/CToolPathEditorDlg.h"
#include "ui/icons/emblem.h"

namespace {

constexpr int kCannotStart = 1, kBadCommandLine = 2;
constexpr char kSettingsSection[] = "Settings";
// "Simulation model for previous operation is necessary before proceeding. ..."
constexpr int kSimulateFirstQuestion = 62282;

// Whether there was a display before Application gave itself an invisible one.
bool hadDisplay = false;
// Called within the argument list of the base class's constructor, the last moment before
// Application can change the answer. It hands on the same reference, so argc remains the caller's
// variable.
int &NoteDisplay(int &argc) {
  hadDisplay = Application::HasDisplay();
  return argc;
}

void PrintError(const QString &text) { std::fprintf(stderr, "%s\n", qUtf8Printable(text)); }

// Logs a message, and answers it in place of a user. What a user would have to agree to is not done; only re-roughing
// can't go on without a Yes.
Answer AnswerWithoutUser(const Message &message) {
  // Line breaks become spaces, so that each message takes one line of the log.
  const QString line = message.text.simplified();
  PrintError(line);
  appsup_LogWrite(line.toStdString());
  if (message.buttons == MessageButtons::Ok) return Answer::Ok;
  return message.id == kSimulateFirstQuestion ? Answer::Yes : Answer::No;
}

// Both functions hold the profile by reference, so it must outlive the store.
SettingsStore StoreIn(Profile &profile) {
  const auto read = [&profile](const std::string &key) -> std::optional<std::string> {
    // A lone line break serves as the default, so that a setting saved as empty text is still told
    // from a missing one.
    const QString missing("\n"), text = profile.GetString(kSettingsSection, key.c_str(), missing);
    return text == missing ? std::nullopt : std::optional(text.toStdString());
  };
  const auto write = [&profile](const std::string &key, const std::string &value) {
    profile.WriteString(kSettingsSection, key.c_str(), QString::fromStdString(value));
  };
  return {read, write};
}

// Tests the words of the command line and those from the socket alike.
bool IsBatch(const QStringList &words) { return words.size() == 2 && words[0] == "-i"; }

}  // namespace

CLumApp::CLumApp(int &argc, char **argv) : Application(NoteDisplay(argc), argv, "quarrix", "LumResource") {
  // Or each of the threads that draw sets 64 MB of the address space aside, which a limit on it counts.
  mallopt(M_ARENA_MAX, 1);
}

CLumApp::~CLumApp() = default;

QWidget *CLumApp::MainWindow() const { return mainFrame.get(); }

bool CLumApp::InitInstance() try { return StartUp(); } catch (const std::exception &) {
  ReportSeriousError();
  exitCode = kCannotStart;
  return false;
}

bool CLumApp::StartUp() {
  // The order matters: the kernel's start needs installFolder for its schema and the log path for
  // its failure message.
  if (!ReadCommandLine() || !FindInstallation() || !MakeTemporaryFolders() || !StartModellingKernel()) return false;
  StartSimulationKit();
  // Must follow StartSimulationKit, as the setup chooses the kind of simulation by its result.
  document = std::make_unique<CLumDoc>(SetupOfDocument());
  if (headless) {
    batch_WatchSignals();
    exitCode = static_cast<int>(RunControlFile(controlFile, *document));
    // False doesn't mean failure here: the work is done, and exitCode holds its result.
    return false;
  }
  MakeWindows();
  OpenFirstPart();
  mainFrame->RestoreLayout();
  mainFrame->show();
  mainFrame->FocusCommandLine();
  CSplashWnd::ShowSplashScreen(*mainFrame, DrawProgramEmblem);
  // Comes last, so that a request finds the document and the windows complete.
  socket = std::make_unique<CommandSocket>(userFolder + "quarrix.sock");
  return true;
}

bool CLumApp::ReadCommandLine() {
  const QStringList words = arguments().mid(1);
  if (IsBatch(words)) {
    controlFile = words[1].toStdString();
  } else if (words.size() == 1 && !words[0].startsWith('-')) {
    partFile = words[0].toStdString();
  } else if (!words.isEmpty()) {
    PrintError("usage: quarrix [part file | -i control file]");
    exitCode = kBadCommandLine;
  }
  // A control file can do without a display; a user can't.
  if (exitCode == 0 && controlFile.empty() && !hadDisplay) {
    PrintError("quarrix: no display");
    exitCode = kBadCommandLine;
  }
  // A control file on a real display isn't headless: the windows are made, and OpenFirstPart runs
  // it.
  headless = !controlFile.empty() && (platformName() == "offscreen" || platformName() == "minimal");
  splashAllowed &= controlFile.empty();
  if (headless) answersWithoutUser.emplace(AnswerWithoutUser);
  return exitCode == 0;
}

// Gives false every time, so that a step can return it directly.
bool CLumApp::Fail(int code, const QString &message) {
  ShowMessage({message, MessageIcon::Error});
  exitCode = code;
  return false;
}

bool CLumApp::FindInstallation() {
  const QString folder = InstallFolder();
  installFolder = folder.toStdString() + '/';
  return !folder.isEmpty() || Fail(kCannotStart, tr("Corrupt installation - cannot find installation directory!"));
}

bool CLumApp::MakeTemporaryFolders() {
  std::string own, log;
  if (tempdir_UserFolder(userFolder) != Status::Ok || tempdir_ProcessFolder(own) != Status::Ok ||
      tempdir_LogPath(log) != Status::Ok) {
    return Fail(kCannotStart, NumberedText(63001, "Cannot create the temporary folder!"));
  }
  tempdir_RemoveDeadFolders();
  appsup_SetLogPath(log);
  qputenv("LI_JOURNAL", (own + "QXMWJournal.txt").c_str());
  return true;
}

// Starts the kernel, which reads solid parts. A failure shows no message box, since a broken installation would show
// one at every start.
bool CLumApp::StartModellingKernel() {
  std::string journal;
  static_cast<void>(tempdir_ProcessFolder(journal));  // it is there already
  if (PSIFInitFrustrum(("P_SCHEMA=" + installFolder + "Schema").c_str(), (journal + "QXJournal").c_str()) == 0)
    return true;
  appsup_LogWrite("Kernel start failed");
  PrintError("Kernel start failed");
  exitCode = kCannotStart;
  return false;
}

// Without the kit the stock is a height map.
void CLumApp::StartSimulationKit() {
  CutSim_FillHostTable();
  const Status status = MWInterface_StartKit();
  simulationKit = status == Status::Ok;
  // Not fatal: StartUp goes on, and SetupOfDocument falls back to the height map.
  if (!simulationKit) static_cast<void>(appsup_ReportError(status));
}

DocumentSetup CLumApp::SetupOfDocument() {
  DocumentSetup setup{installFolder, StoreIn(profile()), simulationKit ? CutSimKind::Kit : CutSimKind::HeightMap};
  // Without a user nobody can be asked for a path, and the parts of a batch stay out of the recent
  // files.
  if (headless) return setup;
  setup.askSavePath = AskPartSavePath;
  setup.notePartFile = AddRecentFile;
  return setup;
}

void CLumApp::MakeWindows() {
  setWindowIcon(IconOf(DrawProgramMark));
  // The frame comes first because the other windows are given a reference to it.
  mainFrame = std::make_unique<CMainFrame>(*document);
  view = std::make_unique<CLumView>(*document, *mainFrame);
  interaction = std::make_unique<Interaction>(*document, *mainFrame);
  toolpathEditor = std::make_unique<CToolPathEditorDlg>(*document, *mainFrame);
  browser = std::make_unique<CBrowserDockWnd>(*document, *mainFrame);
  TakeSheetRequests(*mainFrame);
}

// After a failure, which the document has reported, the part is empty.
void CLumApp::OpenFirstPart() {
  // ReadCommandLine fills at most one of controlFile and partFile. The batch result is dropped
  // here, since the program stays open.
  if (!controlFile.empty()) return static_cast<void>(RunControlFile(controlFile, *document));
  if (!partFile.empty()) static_cast<void>(document->OpenPath(partFile));
  document->toolMan.ReadUsualTools();
  // Reading the usual tools must not make a fresh part look changed.
  document->SetModified(false);
}

bool CLumApp::OnIdle(int) {
  if (mainFrame) mainFrame->OnIdle();
  if (socket && socket->HasRequest() && !serving) {
    // While a computation, dialog, popup or pick sheet is active the request just waits, and is
    // looked at again on a later idle call.
    const bool free = !appsup_IsBusy() && !activeModalWidget() && !activePopupWidget() && !mainFrame->HasPickSheet();
    // Runs from the event loop, not inside this idle call. With the frame as its context, the
    // timer is dropped if the frame is destroyed first.
    if (free) QTimer::singleShot(0, mainFrame.get(), [this] { ServeRequest(); });
    // Stays set until ServeRequest has ended, so that further idle calls don't schedule the same
    // request twice.
    serving = free;
  }
  return false;
}

void CLumApp::ServeRequest() {
  socket->Serve([this](const QStringList &words) {
    if (!IsBatch(words)) return kBadCommandLine;
    // The batch works on the user's open document, so unsaved changes are asked about first. If
    // that is cancelled, the sender gets StepFailed.
    if (!document->AskToSave()) return static_cast<int>(BatchResult::StepFailed);
    return static_cast<int>(RunControlFile(words[1].toStdString(), *document));
  });
  serving = false;
}

// Exceptions are stopped here because they must not travel through Qt's event loop. True marks the
// event as handled.
bool CLumApp::notify(QObject *receiver, QEvent *event) try {
  return Application::notify(receiver, event);
} catch (const std::exception &) {
  ReportSeriousError();
  return true;
}

// Tells the user of an exception that nothing has caught. On its way it has ended the computations and their wait
// cursors.
void CLumApp::ReportSeriousError() {
  // An exception in ServeRequest skips its last line; without this reset no later request would be
  // served.
  serving = false;
  ShowMessage({.text = tr("A serious unhandled error occurred in your program! Please save file and exit."),
               .icon = MessageIcon::Error,
               .title = tr("Serious Internal Error!")});
}

// The socket goes first, so that no request arrives during the rest. Whatever refers to the frame
// goes before it, and the document outlives all of them.
int CLumApp::ExitInstance() {
  socket.reset();
  toolpathEditor.reset();
  interaction.reset();
  browser.reset();
  view.reset();
  mainFrame.reset();
  // Needs the document alive. A headless run leaves the user's settings as they were.
  if (document && !headless) document->WriteSettings();
  document.reset();
  // Stopped only after the document, which was set up to simulate with the kit, is gone.
  if (simulationKit) static_cast<void>(KitConfig_Stop());
  return exitCode;
}
