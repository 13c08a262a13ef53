/*
 * Arms a timer that counts processor time in user mode, so waiting costs nothing, and ends the
 * process from the signal handler when it runs out.
 */
#include "support/Watchdog.h"

#include <signal.h>
#include <sys/time.h>
#include <unistd.h>

namespace {

// Complete before the timer starts, so the handler needs only write and _exit.
std::string lastWords;

void Set(int seconds) {
  const itimerval timer{{}, {seconds, 0}};
  setitimer(ITIMER_VIRTUAL, &timer, nullptr);
}

}  // namespace

Watchdog::Watchdog(int seconds, const std::string &description) {
  lastWords = "This does not come back: " + description + "\n";
  signal(SIGVTALRM, [](int) { _exit(write(STDERR_FILENO, lastWords.data(), lastWords.size()) > 0 ? 1 : 2); });
  Set(seconds);
}

Watchdog::~Watchdog() { Set(0); }
