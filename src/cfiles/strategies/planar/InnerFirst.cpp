/*
 * Puts curves in an order in which one that lies in another comes before it. The constructor finds
 * for each curve the innermost closed curve round it, or -1. Order makes a tree of these and walks
 * it from the inside out.
 */
#include "cfiles/strategies/planar/InnerFirst.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

bool Holds(const BoundingBox &outer, const BoundingBox &inner) {
  return outer.min.x < inner.min.x && outer.min.y < inner.min.y && outer.max.x > inner.max.x &&
         outer.max.y > inner.max.y;
}

}  // namespace

InnerFirst::InnerFirst(const std::vector<const Trace *> &curves, bool inFull) : around(curves.size(), -1) {
  std::vector<BoundingBox> boxes;
  for (const Trace *curve : curves) boxes.push_back(trace_GetTightBox(*curve));
  const auto liesIn = [&](std::size_t inner, std::size_t outer) {
    // With inFull, a curve whose top is lower than that of the outer one isn't taken as lying in
    // it.
    const bool mayBeCovered = boxes[inner].max.z < boxes[outer].max.z - bs_GetTolerance(Tolerance::General);
    return Holds(boxes[outer], boxes[inner]) && !(inFull && mayBeCovered) && trace_IsClosedXY(*curves[outer]) &&
           trace_ClassifyPoint(trace_FirstPosition(*curves[inner]), *curves[outer]) == Containment::Inside;
  };
  for (std::size_t i = 0; i < curves.size(); ++i) {
    for (std::size_t k = 0; k < curves.size(); ++k) {
      // Of squares 10, 6 and 2 wide round one centre, the smallest ends up in that of 6, whichever
      // comes first. Boxes must nest strictly, so no curve lies in itself or in its twin, and a
      // chain of outer curves comes to an end.
      const bool isNearer = around[i] < 0 || Holds(boxes[around[i]], boxes[k]);
      if (isNearer && liesIn(i, k)) around[i] = static_cast<int>(k);
    }
  }
}

std::vector<int> InnerFirst::Order(const std::vector<int> &numbers) const {
  std::vector<std::vector<int>> within(around.size() + 1);  // the last: those that lie in none
  std::vector<bool> isThere(around.size());
  for (const int number : numbers) isThere[number] = true;
  for (const int number : numbers) {
    // Outer curves that weren't asked for are passed over: with only 10 and 2 wanted, 2 goes to
    // 10.
    int outer = around[number];
    while (outer >= 0 && !isThere[outer]) outer = around[outer];
    within[outer < 0 ? around.size() : outer].push_back(number);
  }
  std::vector<int> ordered;
  const std::function<void(int)> append = [&](int outer) {
    for (const int number : within[outer]) {
      append(number);
      ordered.push_back(number);
    }
  };
  append(static_cast<int>(around.size()));
  return ordered;
}

std::vector<int> InnerFirst::Order() const {
  std::vector<int> all(around.size());
  std::iota(all.begin(), all.end(), 0);
  return Order(all);
}
