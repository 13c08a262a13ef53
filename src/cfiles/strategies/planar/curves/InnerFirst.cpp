/*
 * Links each curve to the smallest larger one that holds most of it, and derives cutting orders
 * from these links. The constructor fills `around` and `tops`; after that, ordering and grouping
 * only read them.
 */
#include "cfiles/strategies/planar/curves/InnerFirst.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

// A curve whose area can't be computed counts as 0, so it is never put round one of equal or
// larger area.
double AreaOf(const Trace &curve) {
  double area = 0;
  return trace_GetArea(curve, area) == Status::Ok ? area : 0;
}

// Whether more of the curve lies inside the outer one than outside. Lines that both share don't count.
bool LiesMostlyIn(const TraceClassifier &outer, const Trace &curve) {
  double inside = 0;
  for (const TraceElement &element : trace_Elements(curve)) {
    const FittedCurveXY shape = trace_FitElementXY(element);
    for (const double t : {0.125, 0.375, 0.625, 0.875}) {
      const Containment place = outer.Classify(shape.PointAt(t));
      // Each sample weighs as much as its element is long: an element of length 10 with three
      // samples inside and one outside adds 20. Copies of one curve lie on the boundary throughout
      // and sum up to 0, which isn't inside.
      if (place != Containment::OnBoundary) inside += place == Containment::Inside ? shape.Length() : -shape.Length();
    }
  }
  return inside > 0;
}

}  // namespace

InnerFirst::InnerFirst(const std::vector<const Trace *> &curves, bool inFull) : around(curves.size(), -1) {
  std::vector<BoundingBox> boxes;
  std::vector<double> areas;
  for (const Trace *curve : curves) {
    boxes.push_back(trace_GetTightBox(*curve));
    areas.push_back(AreaOf(*curve));
    tops.push_back(boxes.back().max.z);
  }
  const BoxIndex index(boxes);
  std::vector<int> near;
  for (std::size_t outer = 0; outer < curves.size() && !appsup_CheckAbort(); ++outer) {
    std::optional<TraceClassifier> classifier;
    index.FindOverlaps(boxes[outer], near);
    for (const int i : near) {
      // The area must strictly grow from a curve to the one round it, so no curve contains itself
      // and each chain of `around` ends. A closer fit replaces an earlier one: a curve of area 10
      // that was linked to one of 100 moves to one of 50. With `inFull` a higher outer curve is
      // passed over, and a larger one farther out may take its place.
      const bool mayLieIn = areas[i] < areas[outer] && (around[i] < 0 || areas[outer] < areas[around[i]]) &&
                            !(inFull && MayCover(outer, i));
      if (!mayLieIn) continue;
      if (!classifier) classifier.emplace(*curves[outer]);
      if (LiesMostlyIn(*classifier, *curves[i])) around[i] = static_cast<int>(outer);
    }
  }
}

bool InnerFirst::MayCover(int outer, int inner) const {
  return tops[inner] < tops[outer] - bs_GetTolerance(Tolerance::General);
}

std::vector<int> InnerFirst::Order(const std::vector<int> &numbers) const {
  std::vector<std::vector<int>> within(around.size() + 1);  // the last: those that lie in none
  std::vector<bool> isThere(around.size());
  for (const int number : numbers) isThere[number] = true;
  for (const int number : numbers) {
    // Curves that weren't asked for are skipped on the way out: if 0 lies in 1 and 1 in 2, but
    // only 0 and 2 are given, 0 is put under 2.
    int outer = around[number];
    while (outer >= 0 && !isThere[outer]) outer = around[outer];
    within[outer < 0 ? around.size() : outer].push_back(number);
  }
  std::vector<int> ordered;
  // Goes down before it adds a curve, so the innermost come first: if 1 and 2 lie in 0, the
  // numbers 0, 1, 2 become 1, 2, 0.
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

std::vector<int> InnerFirst::Groups() const {
  struct Rule {
    int first, then, gap;  // in groups, at least
  };
  std::vector<Rule> rules;
  std::vector<int> before(around.size() + 1, -1);  // the last curve in each; those stay in their order
  for (int i = 0; i < std::ssize(around); ++i) {
    for (int outer = around[i]; outer >= 0; outer = around[outer]) {
      rules.push_back(MayCover(outer, i) ? Rule{outer, i, 0} : Rule{i, outer, 1});
    }
    const int nearest = around[i];
    // A curve that its neighbour may cover is held only by the rules above, and isn't chained to
    // its siblings.
    if (nearest >= 0 && MayCover(nearest, i)) continue;
    const int sibling = std::exchange(before[nearest < 0 ? around.size() : nearest], i);
    if (sibling >= 0) rules.push_back({sibling, i, 0});
  }
  std::vector<int> groups(around.size());
  bool isSettled = false;
  // Raises groups until every rule holds. Three nested curves of one height, 0 in 1 in 2, end up
  // in groups 0, 1 and 2. The limit on the rounds makes the loop end in any case; a chain of rules
  // through n curves has at most n - 1 steps.
  for (std::size_t round = 0; !isSettled && round < groups.size(); ++round) {
    isSettled = true;
    for (const auto &[first, then, gap] : rules) {
      if (groups[then] >= groups[first] + gap) continue;
      groups[then] = groups[first] + gap;
      isSettled = false;
    }
  }
  return groups;
}
