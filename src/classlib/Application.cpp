/*
 * Sets up the process around Qt's application object and takes it down again. Platform and
 * arguments are prepared while the base class is being constructed; number format, look, language
 * and host table follow in the constructor's body. The engine then reaches the window system
 * through the host table until the destructor empties it. Idle work runs whenever the event loop
 * is about to sleep and after each explicit pumping of messages.
 */
#include "classlib/Application.h"

#include <QAbstractEventDispatcher>
#include <QFileInfo>
#include <QLocale>
#include <clocale>
#include <cstdio>

#include "cfiles/base/files/diskname.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "classlib/help.h"
#include "classlib/look/Look.h"
#include "classlib/messages.h"

namespace {

// Without a desktop Qt warns of things that only a desktop has.
void PrintUnlessAboutDesktop(QtMsgType, const QMessageLogContext &, const QString &text) {
  if (text.startsWith("This plugin does not support") || text.contains("XDG_RUNTIME_DIR")) return;
  std::fprintf(stderr, "%s\n", qUtf8Printable(text));
}

// Qt ends the process when it finds no screen, so this has to happen before its constructor runs.
int &WithSomeScreen(int &argc) {
  // HasDisplay also accepts a platform that is already set, so a user's own choice is not
  // overwritten.
  if (!Application::HasDisplay()) qputenv("QT_QPA_PLATFORM", "offscreen");
  if (qgetenv("QT_QPA_PLATFORM").startsWith("offscreen")) qInstallMessageHandler(PrintUnlessAboutDesktop);
  return argc;
}

// Qt would lose the bytes of a file name that isn't UTF-8.
char **WithPathsInUtf8(int argc, char **argv) {
  // Static, because Qt keeps using the argument array as long as the application lives. The words
  // point into the texts, so both must stay unchanged together.
  static std::vector<std::string> texts;
  static std::vector<char *> words;
  texts.assign(argc, {});
  // One more than argc, for the null pointer that ends an argument array.
  words.assign(argc + 1, nullptr);
  for (int i = 0; i < argc; ++i) {
    texts[i] = diskname_ToPath(argv[i]);
    words[i] = texts[i].data();
  }
  return words.data();
}

void UsePlainNumbers() {
  std::setlocale(LC_NUMERIC, "C");
  QLocale::setDefault(QLocale::c());
}

// The table outlives the application but holds a reference to it, so the destructor has to empty
// it.
void FillHostTable(Application &application) {
  Host &host = host_Table();
  host.showError = [](int id, std::string_view text) {
    ShowMessage({.text = NumberedText(id, text), .icon = MessageIcon::Error, .id = id});
  };
  host.showMessage = [](const UserMessage &message) {
    return ShowMessage({.text = QString::fromStdString(message.text),
                        .icon = message.icon,
                        .buttons = message.buttons,
                        .id = message.id,
                        .preselected = message.preselected});
  };
  host.numberedText = [](int id, std::string_view english) { return NumberedText(id, english).toStdString(); };
  // Qt stacks these cursors: each begin needs its own end.
  host.beginWaitCursor = [] { QApplication::setOverrideCursor(Qt::WaitCursor); };
  host.endWaitCursor = &QApplication::restoreOverrideCursor;
  host.beep = &QApplication::beep;
  host.pumpMessages = [&application] { application.PumpMessages(); };
}

}  // namespace

Application::Application(int &argc, char **argv, const QString &name, const QString &resourceName)
    : QApplication(WithSomeScreen(argc), WithPathsInUtf8(argc, argv)), settings(Profile::PathOf(name)) {
  // Has to follow Qt's constructor, which on Unix adopts the user's locale. With a decimal comma
  // in force, C functions would read "1.5" as 1.
  UsePlainNumbers();
  setApplicationName(name);
  ApplyLook();
  const QString languageFile = (resourceName.isEmpty() ? name : resourceName) + LanguageCode() + ".dll";
  // A missing language file is passed over silently; only one that opens but can't be read is
  // logged.
  if (InputFile file; file.Open((applicationDirPath() + '/' + languageFile).toStdString()) == Status::Ok) {
    if (texts.Read(file) != Status::Ok) appsup_LogWrite("Cannot read " + languageFile.toStdString());
  }
  installTranslator(&texts);
  FillHostTable(*this);
  connect(eventDispatcher(), &QAbstractEventDispatcher::aboutToBlock, this, [this] { DoIdleWork(); });
}

Application::~Application() {
  host_Table() = {};
  if (settings.IsChanged() && settings.Save() != Status::Ok) appsup_LogWrite("Cannot store the settings");
}

// Valid only while the one Application exists; there is no check for null.
Application &Application::Get() { return *static_cast<Application *>(instance()); }

bool Application::HasDisplay() {
  return !qEnvironmentVariableIsEmpty("DISPLAY") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") ||
         !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
}

QString Application::InstallFolder() {
  for (const QString &folder : {applicationDirPath(), QFileInfo(applicationDirPath()).path()}) {
    if (QFileInfo(folder + "/data/FEEDSSPEEDS").isFile() && QFileInfo(folder + "/Schema").isDir()) return folder;
  }
  return {};
}

int Application::Run() {
  if (InitInstance()) exec();
  // Runs even when InitInstance gave false, so an override must cope with a start that was broken
  // off.
  return ExitInstance();
}

QString Application::GetHelpFilePath() const { return HelpFilePath(applicationName()); }

void Application::PumpMessages() {
  processEvents();
  DoIdleWork();
}

void Application::DoIdleWork() {
  // If OnIdle gives true for 0 and 1 and false for 2, it is called three times. One that never
  // gives false would block the program here.
  for (int count = 0; OnIdle(count);) ++count;
}
