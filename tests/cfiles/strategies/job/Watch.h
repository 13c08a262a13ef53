// What a computation shows of itself while a Watch lives: its polls for a cancel, and its progress bar.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/host/host.h"

class Watch {
 public:
  // The user cancels at that poll, counted from 1; with 0, never.
  explicit Watch(long cancelAt = 0);
  ~Watch();
  Watch(const Watch &) = delete;

  long polls = 0;
  int bars = 0;

  // The longest that it went without a poll, up to now, in seconds of processor time.
  double LongestSilence() const;

  // Of the bar: it went back or beyond its range, was driven without being started, or was not ended.
  std::vector<std::string> Faults() const;

 private:
  void Poll(long cancelAt);
  void MoveBar(int to);

  const Host before = host_Table();
  std::vector<std::string> faults;
  double lastPoll, longestSilence = 0;
  bool barIsUp = false;
  int position = 0, upper = 0, step = 1;
};
