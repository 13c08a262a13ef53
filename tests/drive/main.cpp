// drive, the developers' probe into the whole program: it starts it in this process and works in it by a script.
#include <QTemporaryDir>
#include <cstdio>
#include <map>

#include "cppfiles/app/CLumApp.h"
#include "drive/Driver.h"
#include "drive/drive.h"
#include "postgen/CPPGApp.h"

namespace {

constexpr char kUsage[] =
    "drive [--program quarrix|QXPostGen] [--settings DIR] [--strict] [--keep-going] [--times] SCRIPT [ARGUMENT...]\n"
    "tests/drive/README.md has the steps of a script.";

using Maker = std::unique_ptr<Application> (*)(int &argc, char **argv);

template <class Program>
std::unique_ptr<Application> Make(int &argc, char **argv) {
  return std::make_unique<Program>(argc, argv);
}

// The names that --program accepts. Another program needs only an entry here and its name in the
// usage.
const std::map<QString, Maker> kPrograms{{"quarrix", Make<CLumApp>}, {"QXPostGen", Make<CPPGApp>}};

struct Job {
  QString program = "quarrix", settings, script;
  DriveOptions options;
  std::vector<char *> commandLine;
};

// The first argument without "--" is the script, and all behind it belongs to the program:
// "--strict a.txt -i job" gives the script a.txt and the command line "drive -i job".
Job ReadJob(int argc, char **argv) {
  Job job;
  int next = 1;
  const auto take = [&] {
    // Also catches an option without its value, and a command line that ends before the script.
    Require(next < argc, kUsage);
    return QString(argv[next++]);
  };
  for (job.script = take(); job.script.startsWith("--"); job.script = take()) {
    if (job.script == "--program") {
      job.program = take();
    } else if (job.script == "--settings") {
      job.settings = take();
    } else if (job.script == "--keep-going") {
      job.options.keepGoing = true;
    } else {
      Require(job.script == "--strict" || job.script == "--times", kUsage);
      (job.script == "--strict" ? job.options.strict : job.options.times) = true;
    }
  }
  Require(kPrograms.contains(job.program), kUsage);
  job.commandLine = {argv[0]};
  // The null pointer that ends argv is copied too, since the program expects it behind its last
  // argument.
  job.commandLine.insert(job.commandLine.end(), argv + next, argv + argc + 1);
  return job;
}

// Qt's own has 800 by 800 pixels, to which menus and sheets would be fitted.
void UseInvisibleScreen(const QTemporaryDir &folder) {
  QFile file(folder.filePath("screen.json"));
  const char *screens = R"({"screens": [{"width": 3840, "height": 2400, "logicalDpi": 96, "logicalBaseDpi": 96}]})";
  Require(file.open(QFile::WriteOnly) && file.write(screens) > 0, "cannot write " + file.fileName());
  // Qt reads this variable while the application is constructed, so it must be set before.
  qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + file.fileName().toUtf8());
}

bool Drive(Job job) {
  Script script = ReadScript(job.script);
  const QTemporaryDir thrownAway;
  // Without --settings the program starts with empty settings, which vanish with the temporary
  // folder. The path is made absolute because XDG folders given by a relative path are to be
  // ignored.
  qputenv("XDG_CONFIG_HOME", (job.settings.isEmpty() ? thrownAway.path() : QDir(job.settings).absolutePath()).toUtf8());
  if (!Application::HasDisplay() || qgetenv("QT_QPA_PLATFORM") == "offscreen") UseInvisibleScreen(thrownAway);
  // The ending null pointer doesn't count. Qt keeps a reference to the count, so it is declared
  // before the application and outlives it.
  int count = std::ssize(job.commandLine) - 1;
  const std::unique_ptr<Application> application = kPrograms.at(job.program)(count, job.commandLine.data());
  application->splashAllowed = false;
  // Stands between making the application and Run, as the script can only work while the event
  // loop runs.
  Driver driver(std::move(script), job.options);
  const int exitCode = application->Run();
  // The program's own exit code is only printed; whether drive succeeds is up to the Driver.
  Print("exit " + QString::number(exitCode));
  return driver.Finish();
}

}  // namespace

int main(int argc, char **argv) try { return Drive(ReadJob(argc, argv)) ? 0 : 1; } catch (const StepFailure &failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
