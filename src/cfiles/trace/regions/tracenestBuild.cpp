// Building the tree of tracenest.h.
#include <algorithm>
#include <numeric>
#include <optional>

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/tracenest.h"

namespace {

// No simple fraction: a circle in a hexagon touches it with its three points and with its middle too.
constexpr double kOddParameter = 0.381966;
// Boundaries that were drawn to touch overlap once a file has rounded them to six decimals. A point that near tells
// nothing: an island taken for an outer boundary, or for an area inside its neighbour, would be milled away.
constexpr double kOnBoundary = 1e-5;

template <class Classify>
Containment FirstDecisivePoint(const Trace &trace, Classify &&classify) {
  for (const TracePoint &point : trace) {
    if (const Containment answer = classify(point.position); answer != Containment::OnBoundary) return answer;
  }
  for (const double t : {0.5, kOddParameter}) {
    for (const TraceElement &element : trace_Elements(trace)) {
      const Containment answer = classify(trace_FitElement(element).PointAt(t));
      if (answer != Containment::OnBoundary) return answer;
    }
  }
  return Containment::OnBoundary;
}

// A boundary that others are tested against. Most are asked once or never, so it is indexed only when that pays.
class Enclosure {
 public:
  explicit Enclosure(const Trace &trace) : boundary(trace) {}

  Containment Holds(const Trace &trace) {
    return FirstDecisivePoint(trace, [&](const Vec3 &point) { return Classify(point); });
  }

 private:
  static constexpr int kQuestionsWithoutIndex = 4;

  Containment Classify(const Vec3 &point) {
    if (!index && ++questions > kQuestionsWithoutIndex) index.emplace(boundary, kOnBoundary);
    return index ? index->Classify(point) : trace_ClassifyPoint(point, boundary, kOnBoundary);
  }

  const Trace &boundary;
  std::optional<TraceClassifier> index;
  int questions = 0;
};

// Larger for a boundary than for those inside it. The area alone is not, where the loops of one that crosses itself
// cancel each other; nor is the box alone, where they touch. The trace need not be closed.
double SizeOf(const Trace &trace, const BoundingBox &box) {
  CentroidSums sums;
  for (const TraceElement &element : trace_Elements(trace)) {
    trace_ArcCentroidTerms(element, trace_FirstPosition(trace), sums);
  }
  const double size = std::abs(sums.area) / 2 + bbox_Size(box).x * bbox_Size(box).y;
  return std::isfinite(size) ? size : 0;
}

BoundingBox StartBox(const Trace &trace) { return {trace_FirstPosition(trace), trace_FirstPosition(trace)}; }

// Goes through the boundaries from the smallest to the largest; each adopts those inside it that have no parent yet.
// Only these orphans are in the index, by their first points, so boundaries within boundaries cost no more than others.
class TreeBuilder {
 public:
  explicit TreeBuilder(NestTree &flat) {
    std::vector<BoundingBox> starts;
    while (Owned<NestNode> node = bslist_PopHead(flat)) {
      starts.push_back(StartBox(*node->boundary));
      const BoundingBox box = trace_GetTightBox(*node->boundary);
      const double size = SizeOf(*node->boundary, box);
      loops.push_back({std::move(node), box, size});
    }
    orphans = BoxIndex(starts);
    for (int i = 0; i < std::ssize(loops); ++i) orphans.Replace(i, {});
  }

  void Build(NestTree &tree) {
    std::vector<int> bySize(loops.size());
    std::iota(bySize.begin(), bySize.end(), 0);
    std::stable_sort(bySize.begin(), bySize.end(), [&](int a, int b) { return loops[a].size < loops[b].size; });
    for (const int loop : bySize) AdoptOrphans(loop);
    Link(tree);
  }

 private:
  static constexpr int kNone = -1;

  struct Loop {
    Owned<NestNode> node;
    BoundingBox box;
    double size = 0;
    int parent = kNone;
    int replacedBy = kNone;  // a later loop on which it lies
  };

  const Trace &Boundary(int loop) const { return *loops[loop].node->boundary; }

  void AdoptOrphans(int loop) {
    BoundingBox box = loops[loop].box;
    bbox_ExpandBy(box, kOnBoundary);
    orphans.FindOverlaps(box, found);
    Enclosure enclosure(Boundary(loop));
    for (const int orphan : found) {
      const Containment where = enclosure.Holds(Boundary(orphan));
      if (where == Containment::Inside) loops[orphan].parent = loop;
      if (where == Containment::OnBoundary) DropEarlier(orphan, loop);
      if (!IsOrphan(orphan)) orphans.Replace(orphan, {});
    }
    if (IsOrphan(loop)) orphans.Replace(loop, StartBox(Boundary(loop)));
  }

  bool IsOrphan(int loop) const { return loops[loop].parent == kNone && loops[loop].replacedBy == kNone; }

  // All of `smaller` lies on `larger`.
  void DropEarlier(int smaller, int larger) {
    if (smaller < larger) {
      loops[smaller].replacedBy = larger;
    } else if (tracenest_IsInside(Boundary(larger), Boundary(smaller)) == Containment::OnBoundary) {
      loops[larger].replacedBy = smaller;
    }
  }

  void Link(NestTree &tree) {
    std::vector<NestNode *> survivors(loops.size());
    for (int i = static_cast<int>(loops.size()) - 1; i >= 0; --i) {
      survivors[i] = loops[i].replacedBy == kNone ? loops[i].node.get() : survivors[loops[i].replacedBy];
    }
    for (Loop &loop : loops) {
      if (loop.replacedBy != kNone) {
        bslist_AppendList(std::move(loop.node->children), survivors[loop.replacedBy]->children);
      } else {
        bslist_Prepend(std::move(loop.node), loop.parent == kNone ? tree : survivors[loop.parent]->children);
      }
    }
  }

  std::vector<Loop> loops;  // in the order of the input
  BoxIndex orphans;
  std::vector<int> found;
};

NestNode *FindEnclosing(const NestNode &node, NestTree &siblings) {
  for (NestNode &sibling : siblings) {
    if (tracenest_IsNodeInside(node, sibling) == Containment::Inside) return &sibling;
  }
  return nullptr;
}

Containment Where(NestTest test, const NestNode &node, const NestNode &around) {
  if (test == NestTest::Point) return tracenest_IsNodeInside(node, around);
  const bool inside = bbox_Contains2D(trace_GetBoundingBox(*node.boundary), trace_GetBoundingBox(*around.boundary));
  return inside ? Containment::Inside : Containment::Outside;
}

}  // namespace

Containment tracenest_IsInside(const Trace &a, const Trace &b) {
  if (!bbox_Overlaps2D(trace_GetBoundingBox(a), trace_GetBoundingBox(b))) return Containment::Outside;
  return Enclosure(b).Holds(a);
}

void tracenest_MakeNodes(TraceList &list, NestTree &nodes) {
  for (TraceListNode &source : list) {
    NestNode *node = bslist_Append(MakeOwned<NestNode>(), nodes);
    node->boundary = source.trace.get();
    node->source = &source;
  }
}

void tracenest_BuildTree(NestTree &nodes) { TreeBuilder(nodes).Build(nodes); }

void tracenest_InsertNode(Owned<NestNode> node, NestTree &tree) {
  tracenest_InsertNodeMixed(NestTest::Point, std::move(node), tree);
}

void tracenest_InsertNodeMixed(NestTest test, Owned<NestNode> node, NestTree &tree) {
  NestTree *siblings = &tree;
  while (NestNode *parent = FindEnclosing(*node, *siblings)) siblings = &parent->children;

  for (NestNode *next = siblings->head; next;) {
    NestNode *sibling = std::exchange(next, bslist_Next(next, *siblings));
    const Containment where = Where(test, *sibling, *node);
    if (where == Containment::Outside) continue;
    Owned<NestNode> taken = bslist_Remove(sibling, *siblings);
    if (where == Containment::Inside) {
      bslist_Append(std::move(taken), node->children);
    } else {
      bslist_AppendList(std::move(taken->children), node->children);
    }
  }
  bslist_Prepend(std::move(node), *siblings);
}

void tracenest_BuildMixedTree(NestTree &nodes) {
  NestTree open = bslist_RemoveIf([](const NestNode &node) { return !trace_IsClosedXY(*node.boundary); }, nodes);
  tracenest_BuildTree(nodes);
  while (Owned<NestNode> node = bslist_PopHead(open)) tracenest_InsertNodeMixed(NestTest::Box, std::move(node), nodes);
}
