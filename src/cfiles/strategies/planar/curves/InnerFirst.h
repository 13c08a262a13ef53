// What lies in a closed curve is cut before it: else the piece comes loose, and its windows are milled in that. So is
// what only touches the curve from inside, or most of which lies there, as a notch in an outline does.
//
//   const InnerFirst innerFirst(curves, false);
//   for (const int i : innerFirst.Order({0, 1, 2})) ...
#pragma once

#include <vector>

#include "cfiles/trace/trace.h"

class InnerFirst {
 public:
  // Where each curve is cut down to its end before the next, one that lies lower than a curve round it may still be
  // covered: with `inFull` that doesn't hold it back. It ends early when the user cancels; the caller asks too.
  InnerFirst(const std::vector<const Trace *> &curves, bool inFull);

  // The numbers of some curves: each right after those in it, and the others as they are given.
  std::vector<int> Order(const std::vector<int> &numbers) const;
  std::vector<int> Order() const;  // of all

  // For curves that are cut level by level, in groups that each go down to their end before the next begins: a group
  // for each curve. It is a later one than that of what lies in the curve, but no later than that of what it may cover.
  std::vector<int> Groups() const;

 private:
  bool MayCover(int outer, int inner) const;

  std::vector<int> around;  // for each curve the next larger one, or -1
  std::vector<double> tops;
};
