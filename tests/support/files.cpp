/*
 * Gives tests their paths, files and child programs, and turns failures into exceptions through
 * Require. RunProgram has Spawn send the child's output into two files in the temporary folder,
 * waits for the child and then takes the text out of them. CommaLocale builds a locale with
 * RunProgram and switches this process to it through the environment, which later children
 * inherit.
 */
#include "support/files.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/tempdir.h"

namespace fs = std::filesystem;

namespace {

void Require(bool done, const std::string &what) {
  if (!done) throw std::runtime_error("could not " + what);
}

// Found from the program's own place, not compiled in, so that one compiler cache serves every work tree.
fs::path FolderAboveWith(const char *name) {
  // Climbs from the program's folder towards the root and stops at the first folder that holds
  // `name`. If none does, the result is the root itself.
  fs::path folder = fs::read_symlink("/proc/self/exe");
  while (folder.has_relative_path() && !fs::exists(folder / name)) folder = folder.parent_path();
  return folder;
}

pid_t Spawn(std::vector<std::string> &command, const std::string &outPath, const std::string &errPath) {
  std::vector<char *> arguments;
  // The pointers lead into the strings of `command`, which must stay unchanged until the child has
  // started. The list has to end with a null pointer.
  for (std::string &word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t streams;
  posix_spawn_file_actions_init(&streams);
  // A child that reads its input meets the end of the file at once instead of waiting for a
  // terminal.
  posix_spawn_file_actions_addopen(&streams, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&streams, STDOUT_FILENO, outPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
  posix_spawn_file_actions_addopen(&streams, STDERR_FILENO, errPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
  pid_t child = 0;
  // Returns the error number instead of setting errno. Passing environ hands on what setenv has
  // changed here.
  const int error = posix_spawnp(&child, arguments[0], &streams, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&streams);
  Require(error == 0, "start " + command[0]);
  return child;
}

std::string TakeFile(const std::string &path) {
  std::string bytes = ReadFile(path);
  fs::remove(path);
  return bytes;
}

double Seconds(const timeval &time) { return time.tv_sec + time.tv_usec * 1e-6; }

}  // namespace

std::string TempPath(std::string_view name) {
  if (const char *folder = std::getenv("TEST_TMPDIR")) return fs::path(folder) / name;
  std::string folder;
  Require(tempdir_ProcessFolder(folder) == Status::Ok, "make a temporary folder");
  return folder.append(name);
}

std::string SourcePath(std::string_view relative) { return FolderAboveWith("CMakePresets.json") / relative; }
std::string ProgramPath(std::string_view name) { return FolderAboveWith("CMakeCache.txt") / "bin" / name; }

std::string ReadFile(const std::string &path) {
  std::string bytes;
  Require(file_Read(path, bytes) == Status::Ok, "read " + path);
  return bytes;
}

// Not through OutputFile: waiting for the disk thousands of times would make the tests slow.
std::string WriteTempFile(std::string_view name, std::string_view bytes) {
  const std::string path = TempPath(name);
  // Makes a new file instead of overwriting, so a reader that still has the old one open keeps its
  // bytes.
  fs::remove(path);
  std::ofstream file(path, std::ios::binary);
  // Without the flush, a write error could stay in the buffer and go unnoticed.
  Require(file.write(bytes.data(), std::ssize(bytes)).flush().good(), "write " + path);
  return path;
}

Outcome RunProgram(std::vector<std::string> command, const std::vector<std::string> &environment) {
  // Becomes `env NAME=value program ...`, which leaves this process's own variables alone. A
  // program that isn't found then shows as env's exit code 127, not as an exception from Spawn.
  if (!environment.empty()) {
    command.insert(command.begin(), environment.begin(), environment.end());
    command.insert(command.begin(), "env");
  }
  // The names are fixed, so two runs at the same time in one folder would overwrite each other's
  // output.
  const std::string outPath = TempPath(".stdout"), errPath = TempPath(".stderr");
  int end = 0;
  rusage usage{};
  Require(wait4(Spawn(command, outPath, errPath), &end, 0, &usage) > 0, "wait for " + command[0]);
  return {WIFEXITED(end) ? WEXITSTATUS(end) : 128 + WTERMSIG(end), TakeFile(outPath), TakeFile(errPath),
          Seconds(usage.ru_utime) + Seconds(usage.ru_stime)};
}

CommaLocale::CommaLocale() {
  const std::string folder = TempPath("locales");
  fs::create_directories(folder);
  Require(RunProgram({"localedef", "-i", "de_DE", "-f", "UTF-8", folder + "/de_DE.UTF-8"}).exitCode == 0,
          "make a locale");
  setenv("LOCPATH", folder.c_str(), true);
  setenv("LC_ALL", "de_DE.UTF-8", true);
  // setlocale with "" reads the variables just set, so it has to come after them.
  Require(std::setlocale(LC_ALL, "") && *std::localeconv()->decimal_point == ',', "switch to decimal commas");
}

CommaLocale::~CommaLocale() {
  // Ends in the "C" locale with both variables unset, whatever they were before.
  unsetenv("LOCPATH");
  unsetenv("LC_ALL");
  std::setlocale(LC_ALL, "C");
}

// The C library never frees the path list that it makes of LOCPATH.
extern "C" const char *__lsan_default_suppressions() { return "leak:__argz_add_sep\nleak:__argz_create_sep\n"; }
