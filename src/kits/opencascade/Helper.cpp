/*
 * Shields a program from work that may crash, stall or use up memory, and exchanges messages with
 * another program.
 */
#include "kits/opencascade/Helper.h"

#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

void helper_Confine() {
  const rlim_t half = rlim_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 2;
  const rlimit memory{half, half}, none{0, 0};
  setrlimit(RLIMIT_DATA, &memory);
  setrlimit(RLIMIT_CORE, &none);
  // A forked child doesn't inherit this setting, so helper_WorkApart has to call helper_Confine in
  // the child.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
}

std::string helper_WorkApart(std::size_t size, int processorSeconds, const std::function<std::string()> &work) {
  int channel[2];
  if (pipe(channel) != 0) return {};
  const pid_t child = fork();
  if (child == 0) {
    for (const int crash : {SIGSEGV, SIGBUS, SIGFPE, SIGILL}) std::signal(crash, SIG_DFL);
    try {
      helper_Confine();
      const rlimit time{rlim_t(processorSeconds), rlim_t(processorSeconds)};
      setrlimit(RLIMIT_CPU, &time);
      const std::string answer = work();
      std::FILE *const output = fdopen(channel[1], "w");
      std::fwrite(answer.data(), 1, answer.size(), output);
      std::fclose(output);
    } catch (...) {
    }
    // Unlike exit, this doesn't flush the output buffers copied from the parent, which would then
    // be written twice.
    _exit(0);
  }
  // While the parent held this end open, its read would never see the end of the input after a
  // crash of the child.
  close(channel[1]);
  std::string answer(size, 0);
  std::FILE *const input = fdopen(channel[0], "r");
  if (std::fread(answer.data(), 1, answer.size(), input) != answer.size()) answer.clear();
  std::fclose(input);
  // Waits only after reading, as a child with a long answer blocks until the pipe is emptied.
  // After a failed fork the -1 would mean any child.
  if (child > 0) waitpid(child, nullptr, 0);
  return answer;
}

std::FILE *helper_TakeOutput() {
  std::FILE *output = fdopen(dup(STDOUT_FILENO), "w");
  // Comes after dup, which has saved the real output; from here on, stray prints go to the error
  // stream.
  dup2(STDERR_FILENO, STDOUT_FILENO);
  return output;
}

void helper_Send(std::int32_t kind, const std::string &bytes, std::FILE *output) {
  const std::int32_t head[] = {kind, static_cast<std::int32_t>(bytes.size())};
  std::fwrite(head, sizeof head, 1, output);
  std::fwrite(bytes.data(), 1, bytes.size(), output);
  std::fflush(output);
}

bool helper_Receive(std::int32_t &kind, std::string &bytes) {
  std::int32_t head[2];
  if (std::fread(head, sizeof head, 1, stdin) != 1 || head[1] < 0) return false;
  kind = head[0];
  bytes.resize(head[1]);
  return std::fread(bytes.data(), 1, bytes.size(), stdin) == bytes.size();
}
