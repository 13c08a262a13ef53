#include "cfiles/strategies/planar/curves/Nesting.h"

#include <map>

#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

using Crossings = ElemArray<TraceIntersection>;

// Whether any of the curve lies on that side of the other.
bool Reaches(Containment side, const Trace &curve, const Trace &other, const Crossings &crossings, double tolerance) {
  TraceList pieces;
  trace_SplitAtIntersections(crossings, curve, pieces);
  const TraceClassifier classifier(other, tolerance);
  for (const TraceListNode &piece : pieces) {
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

}  // namespace

Status path25_CheckNesting(const NestTree &tree, double tolerance) {
  const Nesting nesting(tree);
  Crossings all;
  CrossingIndex(nesting.boundaries).FindMutualIntersections(all);
  std::map<std::pair<const Trace *, const Trace *>, Crossings> byPair;
  for (const TraceIntersection &crossing : all) array_Append(crossing, byPair[{crossing.a.trace, crossing.b.trace}]);
  for (const auto &entry : byPair) {
    const auto strays = [&](const Trace &curve, const Trace &other) {
      return Reaches(nesting.WrongSide(curve, other), curve, other, entry.second, tolerance);
    };
    const Trace &a = *entry.first.first, &b = *entry.first.second;
    if (!nesting.AreIslandsOfOneRegion(a, b) && (strays(a, b) || strays(b, a))) return Status::SelfIntersecting;
  }
  return Status::Ok;
}
