/*
 * Puts its own callbacks into the host table, so that the polls and progress calls of a running
 * computation end up in counters and a list of faults, and puts the earlier table back at the end.
 * The callbacks hold `this`, so the object must stay where it is, and nested Watches must end in
 * the reverse order of their making.
 */
#include "cfiles/strategies/job/Watch.h"

#include <ctime>
#include <limits>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/pumping.h"

namespace {

double ProcessorTime() { return double(std::clock()) / CLOCKS_PER_SEC; }

}  // namespace

Watch::Watch(long cancelAt) : Watch(cancelAt, std::numeric_limits<double>::infinity()) {}

Watch::Watch(long cancelAt, double patience) : start(ProcessorTime()), lastPoll(start) {
  appsup_SetPumpInterval({});
  Host &host = host_Table();
  host.pumpMessages = [this, cancelAt, patience] { Poll(cancelAt, patience); };
  host.progress.start = [this] {
    ++bars;
    barIsUp = true;
    position = 0;
  };
  host.progress.end = [this] { barIsUp = false; };
  host.progress.setRange = [this](int, int last, int each) {
    upper = last;
    step = each;
  };
  host.progress.setPos = [this](int to) { MoveBar(to); };
  host.progress.stepIt = [this] { MoveBar(position + step); };
}

Watch::~Watch() {
  host_Table() = before;
  appsup_SetPumpInterval(kUsualPumpInterval);
}

std::vector<std::string> Watch::Faults() const {
  std::vector<std::string> all = faults;
  if (barIsUp) all.push_back("the progress bar is not ended");
  return all;
}

double Watch::LongestSilence() const { return std::max(longestSilence, ProcessorTime() - lastPoll); }

double Watch::SecondsSinceCancel() const { return cancelled ? ProcessorTime() - *cancelled : 0; }

void Watch::Poll(long cancelAt, double patience) {
  const double now = ProcessorTime();
  // `polls` is 1 at the first poll, so a `cancelAt` of 0 never matches. Patience can run out once,
  // since `cancelled` is then set.
  if (++polls == cancelAt || (!cancelled && now - start > patience)) {
    appsup_RequestAbort();
    cancelled = now;
  }
  longestSilence = std::max(longestSilence, now - std::exchange(lastPoll, now));
}

void Watch::MoveBar(int to) {
  // Just the first bad move is noted. With an upper end of 10, going from 4 to 3 or to 11 is one.
  if (faults.empty() && (!barIsUp || to < position || to > upper)) {
    faults.push_back("the progress bar goes from " + std::to_string(position) + " to " + std::to_string(to));
  }
  position = to;
}
