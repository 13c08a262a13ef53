// quarrix [PART FILE | -i CONTROL FILE], the main program.
//
// CLumApp makes the document and the windows and joins them; nothing includes it. With -i and without a display the run
// is headless: it has the document alone, does the batch (cppfiles/document/ControlFile.h) and ends with its exit code.
// Otherwise the code is 0, or 1 when the program can't start, or 2 for a bad command line.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "classlib/Application.h"
#include "classlib/messages.h"

class CBrowserDockWnd;
class CLumDoc;
class CLumView;
class CMainFrame;
class CToolPathEditorDlg;
class CommandSocket;
class Interaction;
struct DocumentSetup;

class CLumApp : public Application {
 public:
  CLumApp(int &argc, char **argv);
  ~CLumApp() override;

  QWidget *MainWindow() const override;
  bool OnIdle(int count) override;
  // The one place where an exception of a handler is caught. The program goes on, so that the part can be saved.
  bool notify(QObject *receiver, QEvent *event) override;

 private:
  bool InitInstance() override;
  int ExitInstance() override;

  // Each is false when the program can't go on.
  bool StartUp();
  bool ReadCommandLine();
  bool FindInstallation();
  bool MakeTemporaryFolders();
  bool StartModellingKernel();
  bool Fail(int code, const QString &message);

  void StartSimulationKit();
  DocumentSetup SetupOfDocument();
  void MakeWindows();
  void OpenFirstPart();
  void ServeRequest();
  void ReportSeriousError();

  std::string partFile, controlFile;  // from the command line
  std::string installFolder, userFolder;
  bool headless = false, simulationKit = false, serving = false;
  int exitCode = 0;

  std::optional<MessageInterceptor> answersWithoutUser;
  std::unique_ptr<CLumDoc> document;
  std::unique_ptr<CMainFrame> mainFrame;
  std::unique_ptr<CLumView> view;
  std::unique_ptr<Interaction> interaction;
  std::unique_ptr<CToolPathEditorDlg> toolpathEditor;
  std::unique_ptr<CBrowserDockWnd> browser;
  std::unique_ptr<CommandSocket> socket;
};
