// Work that falls into many shares, on several threads.
#pragma once

#include <functional>

namespace simkit {

// Calls `work` with each number below `count`: every thread, of which the caller is one, takes one after the other.
// What a call throws comes back when all threads have ended, and where no thread can be had, the caller does the work.
void ShareOut(int count, int threads, const std::function<void(int)> &work);

}  // namespace simkit
