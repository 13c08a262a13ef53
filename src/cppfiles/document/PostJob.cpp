#include "cppfiles/document/PostJob.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>
#include <utility>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/files/diskname.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"

namespace {

namespace fs = std::filesystem;

constexpr int kLockPollMicroseconds = 10'000;
constexpr int kFirstSignalCode = 128;

// What QXPostC has said behind its banner, on one line.
std::string WordsOf(std::string_view console) {
  constexpr std::string_view kBanner = "Now Translating...";
  std::string text(console), words;
  if (const std::size_t banner = text.find(kBanner); banner != text.npos) text.erase(banner, kBanner.size());
  std::string_view rest = text;
  for (std::string_view word; !(word = MStr_TakeWord(rest)).empty();)
    words.append(words.empty() ? "" : " ").append(word);
  return words;
}

// The number of errors, which only the last line of QXPostC tells: its exit code is always 0. None when that line has
// no count.
std::optional<int> ErrorCountOf(std::string_view console) {
  console = MStr_Trimmed(console);
  std::string_view line = console.substr(console.rfind('\n') + 1);
  const std::optional<int> count = text_TakeInt(line);
  return line == " variables are failed to translate." ? count : std::nullopt;
}

}  // namespace

std::vector<std::string> PostJob::Notes() const {
  constexpr std::string_view kMark = "Note: ";
  std::vector<std::string> notes;
  for (std::string_view rest = console; !rest.empty();) {
    const std::string_view line = MStr_TakeField('\n', rest);
    if (line.starts_with(kMark)) notes.emplace_back(line.substr(kMark.size()));
  }
  return notes;
}

PostJob::~PostJob() {
  process.Kill();
  RestoreOldProgram();
  if (folderLock < 0) return;
  util_RemoveFile(ClPath());
  close(folderLock);
}

std::string PostJob::ClPath() const { return fs::path(output).replace_filename("QXTempAcl.acl"); }

// Locks the folder and not the CL file, whose lock would be lost when the file is replaced. Where a file system has no
// locks, the run goes on without one.
Status PostJob::LockFolder(const std::function<void()> &whileWaiting) {
  const Abortable busy;
  const std::string name = diskname_Find(fs::path(output).replace_filename("."));
  const int folder = open(name.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return Status::WriteFailed;
  while (flock(folder, LOCK_EX | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EINTR)) {
    if (appsup_CheckAbort()) {
      close(folder);
      return Status::Aborted;
    }
    whileWaiting();
    usleep(kLockPollMicroseconds);
  }
  folderLock = folder;
  return Status::Ok;
}

// Copies the program that may be replaced. A second name for the same file would not do: a writer that overwrites the
// file in place would change both.
Status PostJob::KeepOldProgram() {
  std::error_code error;
  target = diskname_Find(output);
  if (fs::exists(target, error)) target = fs::canonical(target, error);
  if (!fs::is_regular_file(target, error)) return Status::Ok;
  std::string copy;
  for (int number = 1; copy.empty() || fs::exists(copy, error); ++number)
    copy = target + ".old" + std::to_string(number);
  if (!fs::copy_file(target, copy, error)) {
    util_RemoveFile(copy);
    return Status::WriteFailed;
  }
  fs::last_write_time(copy, fs::last_write_time(target, error), error);
  backup = copy;
  return Status::Ok;
}

void PostJob::RestoreOldProgram() {
  if (!std::exchange(outputInDoubt, false)) return;
  std::error_code ignored;
  file_RemoveLeftovers(target, processId);
  if (!backup.empty()) {
    fs::rename(backup, target, ignored);
  } else if (fs::is_regular_file(target, ignored)) {
    util_RemoveFile(target);
  }
}

Status PostJob::Start(const std::string &definition, bool withListing) {
  std::vector<std::string> command{process_ProgramPath("QXPostC"), definition, ClPath(), output, "QX"};
  if (withListing) command.push_back(fs::path(output).replace_extension(".lis"));
  QX_TRY(KeepOldProgram());
  outputInDoubt = true;
  QX_TRY(process.Start(command, ChildErrors::WithOutput));
  processId = process.ProcessId();
  return Status::Ok;
}

Status PostJob::Finish(std::string &complaint) {
  const Abortable busy;
  std::string more;
  int exitCode = 0;
  QX_TRY(process.ReadToEnd(more));
  console += more;
  QX_TRY(process.Wait(exitCode));
  const std::optional<int> errors = exitCode == 0 ? ErrorCountOf(console) : std::nullopt;
  std::error_code ignored;
  if (errors == 0 && fs::exists(diskname_Find(output), ignored)) {
    outputInDoubt = false;
    util_RemoveFile(backup);
    return Status::Ok;
  }
  if (errors && fs::is_regular_file(target, ignored)) fs::rename(target, output + ".failed", ignored);
  RestoreOldProgram();
  const bool killed = exitCode > kFirstSignalCode;
  complaint =
      killed ? "QXPostC was ended by signal " + std::to_string(exitCode - kFirstSignalCode) + "." : WordsOf(console);
  return killed ? Status::Interrupted : Status::WriteFailed;
}
