// The order in which curves are cut: what lies in a closed curve comes before it. Otherwise the piece would come loose
// before its windows are milled. A curve also lies in another one if it touches that from inside, or is mostly inside,
// like a notch in an outline.
//
//   const InnerFirst innerFirst(curves, false);
//   for (const int i : innerFirst.Order({0, 1, 2})) ...
#pragma once

#include <vector>

#include "cfiles/trace/trace.h"

class InnerFirst {
 public:
  // With `inFull` each curve is cut down to its end before the next one. Then a curve that is lower than the one round
  // it isn't put first, for the material that the outer one removes may still cover it. Stops early if the user
  // cancels, so the caller must check for that, too.
  InnerFirst(const std::vector<const Trace *> &curves, bool inFull);

  // Sorts the numbers of some curves: each comes right after those in it. Otherwise they keep the order in which they
  // are given.
  std::vector<int> Order(const std::vector<int> &numbers) const;
  std::vector<int> Order() const;  // of all

  // Returns the number of a group for each curve. The curves of a group are cut together, level by level, before the
  // next group begins.
  // - A curve that lies in another one is in an earlier group than that.
  // - If it is also lower, the material that the outer curve removes may still cover it. Then it is in the same group
  //   as the outer curve, or in a later one.
  std::vector<int> Groups() const;

 private:
  bool MayCover(int outer, int inner) const;

  std::vector<int> around;  // for each curve the next larger one, or -1
  std::vector<double> tops;
};
