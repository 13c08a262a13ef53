/*
 * Finds boundaries and profiles that run into each other. The crossings of all curves are gathered
 * by pair, each curve of a pair is split at them, and its pieces are classified against the other
 * curve. For the two checks on a tree, `Nesting` tells which side of the other curve must stay
 * free; the check on profiles has no tree and asks whether both curves reach out of each other.
 */
#include "cfiles/strategies/planar/curves/Nesting.h"

#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

using Crossings = ElemArray<TraceIntersection>;
using CrossingsByPair = std::map<std::pair<const Trace *, const Trace *>, Crossings>;

// Pairs that don't meet get no entry, so the callers never compare them.
CrossingsByPair FindCrossings(const std::vector<const Trace *> &curves) {
  Crossings all;
  CrossingIndex(curves).FindMutualIntersections(all);
  CrossingsByPair byPair;
  for (const TraceIntersection &crossing : all) array_Append(crossing, byPair[{crossing.a.trace, crossing.b.trace}]);
  return byPair;
}

// Whether any of the curve lies on that side of the other.
bool Reaches(Containment side, const Trace &curve, const Trace &other, const Crossings &crossings, double tolerance) {
  TraceList pieces;
  trace_SplitAtIntersections(crossings, curve, pieces);
  const TraceClassifier classifier(other, tolerance);
  for (const TraceListNode &piece : pieces) {
    // Between crossings a piece stays on one side, so a few points are enough to tell which. The
    // ends are tested besides the midpoints because a piece may leave the tolerance only towards a
    // corner. Where it was split, its end lies on the other curve and matches neither side.
    for (const TraceElement &element : trace_Elements(*piece.trace)) {
      if (classifier.Classify(trace_ElementMidpoint(element)) == side) return true;
      if (classifier.Classify(element.End()) == side) return true;
    }
  }
  return false;
}

class Nesting {
 public:
  explicit Nesting(const NestTree &tree) {
    // Works as a stack: `around[depth]` is the parent of a node at that depth, which needs parents
    // to be visited before their children. After A at depth 0 and B at depth 1 it holds null, A,
    // B. A second node C at depth 1 finds A as its parent, then replaces B. Odd depths are
    // islands, even ones areas.
    std::vector<const Trace *> around{nullptr};  // by depth
    tracenest_ForEachNode(tree, [&](const NestNode &node, int depth) {
      places[node.boundary] = {around[depth], depth % 2 == 1};
      boundaries.push_back(node.boundary);
      around.resize(depth + 1);
      around.push_back(node.boundary);
    });
  }

  // The side of `other` on which the tree has none of the curve.
  Containment WrongSide(const Trace &curve, const Trace &other) const {
    // Climbs from the curve towards the root. If `other` is met on the way, it is around the
    // curve, which must not leave it; otherwise the curve must not enter it. Both curves of a pair
    // can thus have different wrong sides. The curve has to be in the tree, or `at` throws.
    const Trace *outer = places.at(&curve).parent;
    while (outer && outer != &other) outer = places.at(outer).parent;
    return outer ? Containment::Outside : Containment::Inside;
  }

  bool AreIslandsOfOneRegion(const Trace &a, const Trace &b) const {
    return places.at(&a).isIsland && places.at(&a).parent == places.at(&b).parent;
  }

  std::vector<const Trace *> boundaries;

 private:
  struct Place {
    const Trace *parent;
    bool isIsland;
  };

  std::map<const Trace *, Place> places;
};

template <class AreAsked>
bool HasStrays(const Nesting &nesting, AreAsked &&areAsked, double tolerance) {
  for (const auto &entry : FindCrossings(nesting.boundaries)) {
    const auto strays = [&](const Trace &curve, const Trace &other) {
      return Reaches(nesting.WrongSide(curve, other), curve, other, entry.second, tolerance);
    };
    const Trace &a = *entry.first.first, &b = *entry.first.second;
    // Both directions are needed: where an island crosses the outline of its area, the island may
    // show a point outside the outline, or the outline one inside the island.
    if (areAsked(a, b) && (strays(a, b) || strays(b, a))) return true;
  }
  return false;
}

// Profiles.

// The height at which a curve was drawn. If it stands for both ends of a wall, that is the height of the lower one.
double DrawnHeight(const Trace &curve, const PlanarRun &run) {
  // A curve that was raised from 0 to 5 to stand for a wall still compares as 0, and so matches a
  // neighbour drawn at the foot.
  return run.FactsOf(curve).wallFoot.value_or(run.DrawnAt(curve));
}

// Whether two curves cross, or touch from outside. Copies of one curve do neither.
bool AreBeside(const Trace &a, const Trace &b, const Crossings &crossings, double tolerance) {
  // If one curve lies in the other and touches it from inside, it has nothing outside, and one of
  // the two tests fails.
  return Reaches(Containment::Outside, a, b, crossings, tolerance) &&
         Reaches(Containment::Outside, b, a, crossings, tolerance);
}

}  // namespace

Status path25_CheckNesting(const NestTree &tree, double tolerance) {
  const Nesting nesting(tree);
  const auto areAsked = [&](const Trace &a, const Trace &b) { return !nesting.AreIslandsOfOneRegion(a, b); };
  return HasStrays(nesting, areAsked, tolerance) ? Status::SelfIntersecting : Status::Ok;
}

bool path_StraysBeyond(const BoundingBox &box, const NestTree &tree, double tolerance) {
  const Nesting nesting(tree);
  const auto isBeyond = [&](const Trace *curve) { return !bbox_Contains2D(trace_GetBoundingBox(*curve), box); };
  const auto areAsked = [&](const Trace &a, const Trace &b) { return isBeyond(&a) || isBeyond(&b); };
  // The boxes are compared first, so the search for crossings is only made if some boundary
  // reaches out.
  return std::ranges::any_of(nesting.boundaries, isBeyond) && HasStrays(nesting, areAsked, tolerance);
}

void path25_DoubtCrossings(const PlanarRun &run) {
  std::vector<const Trace *> outlines = trace_TracesOf(run.curves);
  // With the tool on the left, a closed clockwise curve is cut round its outside. Open curves and
  // those cut from inside drop out here.
  std::erase_if(outlines, [](const Trace *curve) {
    return !trace_IsClosedXY(*curve) || trace_GetOrientation(*curve) != Orientation::Clockwise;
  });
  const auto areCutOffEachOther = [&](const auto &entry) {
    const Trace &a = *entry.first.first, &b = *entry.first.second;
    const bool atOneHeight = std::abs(DrawnHeight(a, run) - DrawnHeight(b, run)) <= bs_GetTolerance(Tolerance::General);
    return atOneHeight && AreBeside(a, b, entry.second, run.tolerance);
  };
  if (std::ranges::any_of(FindCrossings(outlines), areCutOffEachOther)) {
    remarks_AddDoubt({0,
                      "Closed curves cross or touch, and the tool goes round each of them, right through the other.  "
                      "Leave at least the width of the tool between parts.  To make one outline of the curves, use "
                      "\"Trim Curve\" and \"Join two or more curves\"."});
  }
}
