// Which boundary lies in which, seen from above: outer boundaries, their islands, the areas inside those, and so on.
//
//   NestTree tree;
//   tracenest_MakeNodes(boundaries, tree);
//   tracenest_BuildTree(tree);
//   tracenest_OrientTree(tree);
//
// A region is a node with its children, the islands. The tree borrows the boundaries from their list, which must
// outlive it, and owns all else. Boundaries may touch, but should not cross. A tree may be of any depth.
#pragma once

#include <functional>
#include <vector>

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceClassify.h"

// Traces with traces below them, for a strategy to hang on a node.
struct TraceTreeNode : ListNode<TraceTreeNode> {
  List<TraceTreeNode> children;
  Owned<Trace> trace;
  std::int32_t level = 0;  // how many steps from the wall
  std::int32_t order = 0;  // of machining

  ~TraceTreeNode();
};

struct NestNode : ListNode<NestNode> {
  List<NestNode> children;
  Trace *boundary = nullptr;
  TraceListNode *source = nullptr;  // the node of the list that owns the boundary, where there is one
  // The strategies':
  TraceList passes;
  List<TraceListHolder> passLists;
  List<TraceTreeNode> subTree;

  ~NestNode();
};

// Its top level; also any list of nodes.
using NestTree = List<NestNode>;

// To free early. The boundaries stay.
inline void trace_FreeNestTree(NestTree &tree) { bslist_FreeAll(tree); }
inline void trace_FreeTraceTree(List<TraceTreeNode> &tree) { bslist_FreeAll(tree); }

// Depth first, each node before its children; the top level is 0.
void tracenest_ForEachNode(const NestTree &tree, const std::function<void(NestNode &node, int level)> &visit);

// Building. Siblings end up in the reverse order of the input. Of two equal boundaries the later stays in the tree,
// with the children of both.

// Appends a node for each trace.
void tracenest_MakeNodes(TraceList &list, NestTree &nodes);
// Puts each node of a flat list below the smallest boundary around it, in n log n steps.
void tracenest_BuildTree(NestTree &nodes);
// For one more node; it looks at all the siblings on its way down.
void tracenest_InsertNode(Owned<NestNode> node, NestTree &tree);

// How it is decided whether a node of the tree lies inside the one being inserted.
enum class NestTest { Box = 0, Point = 1 };
void tracenest_InsertNodeMixed(NestTest test, Owned<NestNode> node, NestTree &tree);
// Builds the tree of the closed traces, and inserts the open ones by their boxes.
void tracenest_BuildMixedTree(NestTree &nodes);

// Asking.

// By the first point of `a` that is not on `b`, else by points along its elements; OnBoundary when all are on it.
// Within 1e-5 is on it here, so that rounding can't decide.
Containment tracenest_IsInside(const Trace &a, const Trace &b);
inline Containment tracenest_IsNodeInside(const NestNode &a, const NestNode &b) {
  return tracenest_IsInside(*a.boundary, *b.boundary);
}

// Inside an island is outside. It looks at every element: for more than a few points take a RegionClassifier.
Containment tracenest_ClassifyPointInRegion(const Vec3 &point, const NestNode &node, const NestTree &islands);
// Against all regions of the tree.
Containment tracenest_ClassifyPointInTree(const Vec3 &point, const NestTree &tree);

// The answers of tracenest_ClassifyPointInRegion for a node and its children, each in logarithmic time.
class RegionClassifier {
 public:
  explicit RegionClassifier(const NestNode &region);
  Containment Classify(const Vec3 &point) const;

 private:
  TraceClassifier outer;
  std::vector<TraceClassifier> islands;
  BoxIndex islandBoxes;
};

// The outer boundary, then the islands.
std::vector<const Trace *> tracenest_RegionBoundaries(const NestNode &node, const NestTree &islands);

struct BoundaryFoot : TraceFoot {
  const NestNode *node = nullptr;
};
// Of equally near boundaries the earlier wins.
BoundaryFoot tracenest_FindClosestBoundaryPoint(const Vec3 &point, const NestNode &node, const NestTree &islands);

// Of the top level alone; of a node with all below it.
BoundingBox tracenest_GetNodeListBoundingBox(const NestTree &nodes);
BoundingBox tracenest_GetNodeBoundingBox(const NestNode &node);
void tracenest_ExtendBoxByTree(const NestTree &nodes, BoundingBox &box);

// Changing the boundaries.

// Outer boundaries counter-clockwise, islands clockwise.
void tracenest_OrientTree(NestTree &tree);
void tracenest_ReverseTree(NestTree &tree);

// Rearranging. All append to their last argument.

// Copies of the boundaries, depth first.
void tracenest_CollectTraces(const NestTree &tree, TraceList &list);
// Moves the nodes, depth first, and leaves them without children.
void tracenest_FlattenTree(NestTree &tree, NestTree &nodes);
// Moves the regions, depth first, each with its islands and nothing below these.
void tracenest_LiftNestedRegions(NestTree &tree, NestTree &regions);
// The same in place.
void tracenest_SplitIntoRegions(NestTree &tree);

// These take boundaries away from their nodes and from the list that owned them, whose nodes are left without a trace.
// A boundary without a source is copied.

// The outer boundary, then its islands.
void tracenest_MoveRegionTraces(NestNode &node, TraceList &list);
// Region by region, depth first.
void tracenest_MoveTreeTraces(NestTree &tree, TraceList &list);
// Uses up the tree and takes, level by level, the boundaries that turn the other way than the nearest one taken around
// them. A top-level boundary without an area goes with all that is inside it.
void tracenest_ExtractAlternatingBoundaries(NestTree &tree, TraceList &list);
