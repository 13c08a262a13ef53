/*
 * Deals out numbered work through one atomic counter, so a slow share holds up only the thread
 * that took it.
 */
#include "kits/simkit/stock/Shares.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <vector>

namespace simkit {

void ShareOut(int count, int threads, const std::function<void(int)> &work) {
  std::atomic<int> next = 0;
  const auto takeOneByOne = [&] {
    for (int share = next++; share < count; share = next++) work(share);
  };
  std::vector<std::future<void>> others;
  // Starts at 1 because the caller takes shares too.
  for (int k = 1; k < std::min(threads, count); ++k) others.push_back(std::async(takeOneByOne));
  takeOneByOne();
  for (std::future<void> &other : others) other.get();
}

}  // namespace simkit
