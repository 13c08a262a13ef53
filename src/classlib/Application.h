// Application: the one object that every window program makes first.
//
//   int main(int argc, char **argv) {
//     Application application(argc, argv, "FennPrint");
//
// While it lives, numbers have a "." in every locale, windows have the system's look, texts come from the program's
// language file, the engine's host table leads to the window system, and the program's settings can be read and
// written. Without a display it starts on an invisible screen; a program that needs a user asks HasDisplay before.
#pragma once

#include <QApplication>
#include <QString>

#include "classlib/Language.h"
#include "classlib/Profile.h"

class Application : public QApplication {
 public:
  // `name` is the caption of the message boxes and names the settings. The language file lies beside the program and is
  // called `resourceName` (else `name`), then LanguageCode(), then ".dll".
  Application(int &argc, char **argv, const QString &name, const QString &resourceName = {});
  // Stores the settings if they were changed; a failure goes to the log.
  ~Application() override;

  static Application &Get();
  // Whether the environment names a screen, be it an invisible one.
  static bool HasDisplay();
  // With "data" and "Schema": the folder of the program, or the one above. Empty when they are missing.
  static QString InstallFolder();

  // InitInstance, the main loop unless that gave false, and ExitInstance, which gives the exit code.
  int Run();
  // Null while there is none.
  virtual QWidget *MainWindow() const { return nullptr; }
  bool splashAllowed = true;

  Profile &profile() { return settings; }
  Language &language() { return texts; }

  // The file whose topics the Help buttons open (see help.h).
  virtual QString GetHelpFilePath() const;

  // Delivers the events that wait, then does the idle work.
  void PumpMessages();
  // One step of idle work, counted from 0; true while more is wanted. It processes no events.
  virtual bool OnIdle(int /*count*/) { return false; }

 protected:
  virtual bool InitInstance() { return true; }
  virtual int ExitInstance() { return 0; }

 private:
  void DoIdleWork();

  Profile settings;
  Language texts;
};
