// Ends the test program, saying what it was about to do, when that takes too much processor time.
#pragma once

#include <string>

class Watchdog {
 public:
  Watchdog(int seconds, const std::string &description);
  ~Watchdog();
  Watchdog(const Watchdog &) = delete;
};
