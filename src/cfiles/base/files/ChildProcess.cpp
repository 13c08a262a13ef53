/*
 * Runs another program as a child and exchanges bytes with it over a socket that serves as its
 * standard input and output. Bytes read from the socket gather in `received`, of which the first
 * `taken` have been handed out. Reading and writing wait in short polls, between which an abort or
 * a spent processor allowance can end the wait. Kill brings the object back to its unstarted
 * state, and both Start and Wait pass through it.
 */
#include "cfiles/base/files/ChildProcess.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <ctime>
#include <filesystem>
#include <utility>

#include "cfiles/base/host/appsup.h"

namespace {

constexpr int kPollMilliseconds = 20, kExitPollMilliseconds = 1;
constexpr int kNowhere = -1;

void Connect(int descriptor, int stream, posix_spawn_file_actions_t &actions) {
  if (descriptor == kNowhere) {
    posix_spawn_file_actions_addopen(&actions, stream, "/dev/null", O_RDWR, 0);
  } else {
    posix_spawn_file_actions_adddup2(&actions, descriptor, stream);
  }
}

// 0 when it fails.
pid_t Spawn(std::vector<std::string> command, int inputAndOutput, int errors) {
  if (command.empty()) return 0;
  std::vector<char *> arguments;
  // These pointers lead into the by-value copy of the words, which must stay unchanged until the
  // spawn.
  for (std::string &word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  Connect(inputAndOutput, STDIN_FILENO, actions);
  Connect(inputAndOutput, STDOUT_FILENO, actions);
  Connect(errors, STDERR_FILENO, actions);
  // Actions run in order, so this must follow the duplications, whose source descriptor it closes
  // in the child.
  posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
  pid_t child = 0;
  const int error = posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  return error == 0 ? child : 0;
}

bool IsPassing(int error) { return error == EAGAIN || error == EINTR; }

}  // namespace

// A socket, not two pipes: writing to it after the child's end raises no signal.
Status ChildProcess::Start(const std::vector<std::string> &command, ChildErrors errors) {
  // Also resets the allowance, so AllowProcessorSeconds has to come after Start.
  Kill();
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return Status::CannotOpenFile;
  channel = ends[0];
  id = Spawn(command, ends[1], errors == ChildErrors::WithOutput ? ends[1] : kNowhere);
  // While this process held the child's end open too, reading would never meet the end of the
  // output.
  close(ends[1]);
  return IsStarted() ? Status::Ok : Status::CannotOpenFile;
}

// Counts from now: with 3 seconds used, allowing 10 sets the limit at 13.
void ChildProcess::AllowProcessorSeconds(double seconds) { allowedSeconds = UsedSeconds() + seconds; }

Status ChildProcess::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    QX_TRY(AwaitChannel(POLLOUT));
    const ssize_t count = send(channel, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (count < 0 && !IsPassing(errno)) return Status::WriteFailed;
    if (count > 0) bytes.remove_prefix(count);
  }
  return Status::Ok;
}

void ChildProcess::EndInput() { shutdown(channel, SHUT_WR); }

Status ChildProcess::Read(std::size_t count, std::string &bytes) {
  // With 10 bytes received, 4 taken and 8 wanted, 6 are unread and more must come. If the output
  // ends first, the unread bytes stay for a later call.
  for (bool atEnd = false; received.size() - taken < count;) {
    if (atEnd) return Status::ReadFailed;
    QX_TRY(ReadMore(atEnd));
  }
  bytes.assign(received, taken, count);
  taken += count;
  return Status::Ok;
}

Status ChildProcess::ReadToEnd(std::string &bytes) {
  for (bool atEnd = false; !atEnd;) QX_TRY(ReadMore(atEnd));
  return Read(received.size() - taken, bytes);
}

bool ChildProcess::HasClosedOutput() const {
  pollfd output{channel, POLLRDHUP, 0};
  return !IsStarted() || poll(&output, 1, 0) > 0;
}

Status ChildProcess::Wait(int &exitCode) {
  if (!IsStarted()) return Status::BadArgument;
  int end = 0;
  pid_t ended = 0;
  for (bool atEnd = false; (ended = waitpid(id, &end, WNOHANG)) == 0;) {
    QX_TRY(CheckPatience());
    // Marks the output as read so that ReadMore drops it; draining keeps the child from blocking
    // on a full socket.
    taken = received.size();
    // Poll ignores a negative descriptor and just sleeps; an ended channel would report ready at
    // once and make the loop spin.
    pollfd output{atEnd ? kNowhere : channel, POLLIN, 0};
    if (poll(&output, 1, atEnd ? kExitPollMilliseconds : kPollMilliseconds) > 0) QX_TRY(ReadMore(atEnd));
  }
  // The child is already collected and its number may be reused, so Kill must not signal it.
  id = 0;
  Kill();
  if (ended < 0) return Status::ReadFailed;
  // A child ended by signal 9 gives 137.
  exitCode = WIFEXITED(end) ? WEXITSTATUS(end) : 128 + WTERMSIG(end);
  return Status::Ok;
}

void ChildProcess::Kill() {
  if (IsStarted()) {
    kill(id, SIGKILL);
    TEMP_FAILURE_RETRY(waitpid(id, nullptr, 0));
  }
  if (channel != kNowhere) close(std::exchange(channel, kNowhere));
  id = 0;
  received = {};
  taken = 0;
  allowedSeconds = std::numeric_limits<double>::infinity();
}

// Processor time, not elapsed time: a sleeping child spends nothing. Gives 0 when there is no
// child or its clock cannot be had.
double ChildProcess::UsedSeconds() const {
  clockid_t clock;
  timespec used{};
  if (IsStarted() && clock_getcpuclockid(id, &clock) == 0) clock_gettime(clock, &used);
  return used.tv_sec + used.tv_nsec * 1e-9;
}

Status ChildProcess::CheckPatience() const {
  if (appsup_CheckAbort()) return Status::Aborted;
  return UsedSeconds() > allowedSeconds ? Status::Interrupted : Status::Ok;
}

Status ChildProcess::AwaitChannel(short event) const {
  if (!IsStarted()) return Status::BadArgument;
  pollfd awaited{channel, event, 0};
  do {
    QX_TRY(CheckPatience());
  } while (poll(&awaited, 1, kPollMilliseconds) <= 0);
  return Status::Ok;
}

Status ChildProcess::ReadMore(bool &atEnd) {
  QX_TRY(AwaitChannel(POLLIN));
  received.erase(0, std::exchange(taken, 0));
  char block[1 << 16];
  const ssize_t count = recv(channel, block, sizeof block, MSG_DONTWAIT);
  if (count > 0) received.append(block, count);
  // A passing error leaves `atEnd` false with nothing added, so callers must loop; other errors
  // count as the end.
  atEnd = count == 0 || (count < 0 && !IsPassing(errno));
  return Status::Ok;
}

Status process_StartDetached(const std::vector<std::string> &command) {
  static std::vector<pid_t> started;  // those that have ended are collected at the next start
  // Zero means still running; a collected child or a failed call drops the entry.
  std::erase_if(started, [](pid_t child) { return waitpid(child, nullptr, WNOHANG) != 0; });
  const pid_t child = Spawn(command, kNowhere, kNowhere);
  if (child == 0) return Status::CannotOpenFile;
  started.push_back(child);
  return Status::Ok;
}

std::string process_ProgramPath(std::string_view name) {
  std::error_code ignored;
  const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe", ignored).parent_path();
  const bool beside = std::filesystem::is_regular_file(folder / name, ignored);
  // For a program in /opt/x/lib the fallback is /opt/x/bin, returned without checking that the
  // file exists.
  return beside ? folder / name : folder.parent_path() / "bin" / name;
}
