#include "kits/opencascade/Helper.h"

#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

void helper_Confine() {
  const rlim_t half = rlim_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 2;
  const rlimit memory{half, half}, none{0, 0};
  setrlimit(RLIMIT_DATA, &memory);
  setrlimit(RLIMIT_CORE, &none);
  prctl(PR_SET_PDEATHSIG, SIGKILL);
}

std::FILE *helper_TakeOutput() {
  std::FILE *output = fdopen(dup(STDOUT_FILENO), "w");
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
