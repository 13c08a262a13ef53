/*
 * Runs a cupsd of its own in the test's folder and reads back what its queues gave to their
 * device. The constructor lays out the folders, writes the backend and the configuration, points
 * libcups at the socket, and only then starts the server and waits for an answer. A job ends as a
 * file named after its queue and number, which Delivered collects. The process number is 0 once
 * the server is stopped; from then on Pause does nothing and Delivered takes what is there without
 * waiting.
 */
#include "fennprint/PrintServer.h"

#include <cups/cups.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <stdexcept>
#include <utility>

#include "support/files.h"

namespace fs = std::filesystem;

namespace {

// Looks every 20 ms and gives up after 3000 waits, about a minute. A condition that already holds
// costs no wait.
void WaitUntil(const std::function<bool()> &condition, const std::string &what) {
  for (int attempt = 0; !condition(); ++attempt) {
    if (attempt == 3000) throw std::runtime_error("waited in vain until " + what);
    usleep(20000);
  }
}

// One block of printers.conf. The scheme "catch" in the address is what makes CUPS run the backend
// of that name.
std::string Queue(const std::string &kind, const std::string &name, const std::string &accepting) {
  return "<" + kind + " " + name + ">\nInfo The " + name + "\nDeviceURI catch:/" + name + "\nState Idle\nAccepting " +
         accepting + "\n</" + kind + ">\n";
}

// A "file:" device would write nothing for a raw job and still call it completed.
void WriteBackend(const std::string &folder) {
  // CUPS passes the job number as first argument and, if it has a file, its path as the sixth.
  // Without a sixth the expansion vanishes and cat reads standard input. Job 1 for mill ends up in
  // got/mill-1.
  const std::string path =
      WriteTempFile("cups/bin/backend/catch", "#!/bin/sh\ncat ${6:+\"$6\"} > \"" + folder + "/got/$PRINTER-$1\"\n");
  fs::permissions(path, fs::perms::owner_all);  // so it runs as the server's own user
  // ServerBin points to the folder made here, so the server's own helpers have to be reachable
  // from it.
  fs::create_directory_symlink("/usr/lib/cups/daemon", folder + "/bin/daemon");
}

void WriteConfiguration(const std::string &folder, const std::string &settings) {
  // The policy covers all operations and asks for no login, so a test can print and cancel as any
  // user.
  WriteTempFile("cups/cupsd.conf", "Listen " + folder + "/socket\nBrowsing No\nWebInterface No\nPreserveJobFiles No\n" +
                                       settings +
                                       "\n<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n");
  std::string files = "ServerRoot " + folder + "\nPrintcap " + folder + "/printcap\n";
  for (const auto &[key, name] : {std::pair{"ServerBin", "bin"},
                                  {"RequestRoot", "spool"},
                                  {"TempDir", "spool/tmp"},
                                  {"CacheDir", "cache"},
                                  {"StateDir", "state"},
                                  {"ErrorLog", "errors"},
                                  {"AccessLog", "accesses"},
                                  {"PageLog", "pages"}}) {
    files += std::string(key) + " " + folder + "/" + name + "\n";
  }
  WriteTempFile("cups/files.conf", files);
  WriteTempFile("cups/printers.conf", Queue("DefaultPrinter", "mill", "Yes") + Queue("Printer", "router", "Yes") +
                                          Queue("Printer", "closed", "No"));
}

pid_t StartServer(const std::string &folder) {
  // Built before the fork, so that the child has nothing left to do but the system calls.
  const std::string configuration = folder + "/cupsd.conf", files = folder + "/files.conf";
  const pid_t child = fork();
  if (child != 0) return child;
  // If the test dies without its destructors, the kernel ends the server too. The setting survives
  // exec.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  // With -f it stays in the foreground and keeps this process number, which Stop and Pause send
  // their signals to.
  execl("/usr/sbin/cupsd", "cupsd", "-f", "-c", configuration.c_str(), "-s", files.c_str(), nullptr);
  // Reached only if exec failed. It skips the exit handlers, which belong to the parent.
  _exit(127);
}

}  // namespace

PrintServer::PrintServer(const std::string &settings) : folder(TempPath("cups")) {
  for (const char *name : {"/bin/backend", "/spool/tmp", "/cache", "/state", "/got"})
    fs::create_directories(folder + name);
  WriteBackend(folder);
  WriteConfiguration(folder, settings);
  const std::string socket = folder + "/socket";
  // The variable is for programs that a test starts; the call below is for this process, where the
  // library may already have settled on another server.
  setenv("CUPS_SERVER", socket.c_str(), true);
  cupsSetServer(socket.c_str());
  process = StartServer(folder);
  // The socket can exist before the server answers. Until it does, the count is -1 and not 0.
  WaitUntil([&] { return fs::exists(socket) && OpenJobs() == 0; }, "the print server answers");
}

PrintServer::~PrintServer() { Stop(); }

void PrintServer::Stop() {
  if (process <= 0) return;
  // This signal ends a paused server as well.
  kill(process, SIGKILL);
  // Collects the ended process and sets the number to 0, so a second call, such as the
  // destructor's, does nothing.
  waitpid(std::exchange(process, 0), nullptr, 0);
}

void PrintServer::Pause(bool paused) const {
  if (process > 0) kill(process, paused ? SIGSTOP : SIGCONT);
}

int PrintServer::OpenJobs() const {
  cups_job_t *jobs = nullptr;
  // Asks for the jobs of all queues and all users.
  const int count = cupsGetJobs(&jobs, nullptr, false, CUPS_WHICHJOBS_ACTIVE);
  cupsFreeJobs(count, jobs);
  return count;
}

std::vector<std::string> PrintServer::Delivered(const std::string &queue, int heldJobs) const {
  if (process > 0) WaitUntil([&] { return OpenJobs() == heldJobs; }, "the queue is worked off");
  std::vector<std::string> jobs;
  // The order of a folder's files is not defined, so callers cannot rely on the order of the jobs.
  for (const fs::path &path : fs::directory_iterator(folder + "/got")) {
    // The dash keeps a queue from matching another whose name merely begins the same.
    if (path.filename().string().starts_with(queue + "-")) jobs.push_back(ReadFile(path));
  }
  return jobs;
}
