// How often a computation that polls for a cancel (appsup.h) lets the window breathe.
#pragma once

#include <chrono>

inline constexpr std::chrono::milliseconds kUsualPumpInterval{20};

// With 0, Host::pumpMessages sees every poll.
void appsup_SetPumpInterval(std::chrono::milliseconds interval);
