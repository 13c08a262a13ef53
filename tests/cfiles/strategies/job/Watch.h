// What a computation shows of itself while a Watch lives: its polls for a cancel, and its progress bar.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "cfiles/base/host/host.h"

class Watch {
 public:
  // The user cancels at that poll, counted from 1; with 0, never.
  explicit Watch(long cancelAt = 0);
  // The user cancels after so many seconds of processor time.
  static Watch WithPatience(double seconds) { return Watch(0, seconds); }
  ~Watch();
  Watch(const Watch &) = delete;

  long polls = 0;
  int bars = 0;

  // The longest that it went without a poll, up to now, in seconds of processor time.
  double LongestSilence() const;
  // How long it has gone on after the cancel, likewise; 0 without one.
  double SecondsSinceCancel() const;

  // Of the bar: it went back or beyond its range, was driven without being started, or was not ended.
  std::vector<std::string> Faults() const;

 private:
  Watch(long cancelAt, double patience);
  void Poll(long cancelAt, double patience);
  void MoveBar(int to);

  const Host before = host_Table();
  std::vector<std::string> faults;
  double start, lastPoll, longestSilence = 0;
  std::optional<double> cancelled;
  bool barIsUp = false;
  int position = 0, upper = 0, step = 1;
};
