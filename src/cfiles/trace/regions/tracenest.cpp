// Reading a tree and taking it apart. Nothing here recurses: the offsets of one pocket can be thousands of levels deep.
#include "cfiles/trace/regions/tracenest.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// Levels 0, 2, 4 hold outer boundaries, and the odd ones between them the islands of the level
// above.
bool IsOuterLevel(int level) { return level % 2 == 0; }

// What the answer for an island means for its region; Inside leaves the question open.
Containment AroundIsland(Containment island) {
  if (island == Containment::OnBoundary) return island;
  return island == Containment::Inside ? Containment::Outside : Containment::Inside;
}

void Prepend(NestTree front, NestTree &list) {
  bslist_AppendList(std::move(list), front);
  list = std::move(front);
}

void MoveBoundary(NestNode &node, TraceList &list) {
  if (!node.boundary) return;
  // The boundary may belong to the node's source or to someone else. Only the first can be moved;
  // otherwise the list gets a copy.
  const bool owned = node.source && node.source->trace.get() == node.boundary;
  trace_AppendToList(owned ? std::move(node.source->trace) : trace_Copy(*node.boundary), list);
  // Marks the boundary as taken, so a second call for this node adds nothing.
  node.boundary = nullptr;
  node.source = nullptr;
}

// Moves the nearest nodes below `node` that turn the other way to `work`, and frees those between.
void LiftOpposites(NestNode &node, Orientation orientation, NestTree &work) {
  while (Owned<NestNode> child = bslist_PopHead(node.children)) {
    const Orientation own = trace_GetOrientation(*child->boundary);
    if (own == Orientation::None || own == orientation) {
      // The children of a node that is passed over join the same queue, and are looked at in its
      // place. They must be moved before `child` is freed at the end of the round.
      bslist_AppendList(std::move(child->children), node.children);
    } else {
      bslist_Append(std::move(child), work);
    }
  }
}

}  // namespace

// Without recursion, since a tree may be of any depth.
template <class Node>
static void FreeChildren(Node &node) {
  while (const Owned<Node> child = bslist_PopHead(node.children)) {
    // The grandchildren are taken away before the child dies, so its own destructor finds no
    // children and the calls never nest deeper.
    bslist_AppendList(std::move(child->children), node.children);
  }
}

TraceTreeNode::~TraceTreeNode() { FreeChildren(*this); }
NestNode::~NestNode() { FreeChildren(*this); }

void tracenest_ForEachNode(const NestTree &tree, const std::function<void(NestNode &node, int level)> &visit) {
  // One iterator for each open level, the innermost last, replaces the call stack. A node is
  // visited before its children, and the size of the stack less one is its level.
  std::vector<ListIterator<NestNode>> levels{{tree.head, tree.head}};
  while (!levels.empty()) {
    if (NestNode *node = levels.back().node) {
      // Moves on before the visit, while the children are read after it. So a visitor may change
      // what is below its node, but must leave the node itself in place.
      ++levels.back();
      visit(*node, static_cast<int>(levels.size()) - 1);
      levels.push_back(node->children.begin());
    } else {
      levels.pop_back();
    }
  }
}

Containment tracenest_ClassifyPointInRegion(const Vec3 &point, const NestNode &node, const NestTree &islands) {
  Containment result = trace_ClassifyPoint(point, *node.boundary);
  for (const NestNode &island : islands) {
    // Only a point inside the outer boundary and outside the islands so far needs a further look.
    // What lies within an island is outside here, even if a deeper region holds it.
    if (result != Containment::Inside) break;
    result = AroundIsland(trace_ClassifyPoint(point, *island.boundary));
  }
  return result;
}

Containment tracenest_ClassifyPointInTree(const Vec3 &point, const NestTree &tree) {
  Containment result = Containment::Outside;
  tracenest_ForEachNode(tree, [&](const NestNode &node, int level) {
    // Takes each outer level as a region with its islands, and stops at the first that has the
    // point. The walk itself goes on, but without further tests.
    if (result != Containment::Outside || !IsOuterLevel(level)) return;
    result = tracenest_ClassifyPointInRegion(point, node, node.children);
  });
  return result;
}

RegionClassifier::RegionClassifier(const NestNode &region) : outer(*region.boundary) {
  std::vector<BoundingBox> boxes;
  for (const NestNode &island : region.children) {
    // Classifier and box of an island get the same place, by which Classify goes from a box that
    // was found to its island.
    islands.emplace_back(*island.boundary);
    bbox_ExpandBy(boxes.emplace_back(trace_GetBoundingBox(*island.boundary)), kPointTolerance);
  }
  islandBoxes = BoxIndex(boxes);
}

Containment RegionClassifier::Classify(const Vec3 &point) const {
  Containment result = outer.Classify(point);
  std::vector<int> near;
  islandBoxes.FindOverlaps({point, point}, near);
  for (const int i : near) {
    // An answer other than Inside is final. Without this test, a point beyond the outer boundary
    // would turn Inside by being outside an island.
    if (result == Containment::Inside) result = AroundIsland(islands[i].Classify(point));
  }
  return result;
}

std::vector<const Trace *> tracenest_RegionBoundaries(const NestNode &node, const NestTree &islands) {
  // The outer boundary comes first, then the islands in their order. The pointers are borrowed
  // from the nodes.
  std::vector<const Trace *> boundaries{node.boundary};
  for (const NestNode &island : islands) boundaries.push_back(island.boundary);
  return boundaries;
}

BoundaryFoot tracenest_FindClosestBoundaryPoint(const Vec3 &point, const NestNode &node, const NestTree &islands) {
  BoundaryFoot best{trace_FindClosestElement(point, *node.boundary), &node};
  for (const NestNode &island : islands) {
    const TraceFoot foot = trace_FindClosestElement(point, *island.boundary);
    // At equal distance the outer boundary wins, then the earlier island. The result points to the
    // node, so it is valid no longer than that.
    if (foot.distance < best.distance) best = {foot, &island};
  }
  return best;
}

// Takes only the nodes of the list itself, not those below them; the two functions that follow go
// through all levels.
BoundingBox tracenest_GetNodeListBoundingBox(const NestTree &nodes) {
  BoundingBox box;
  for (const NestNode &node : nodes) box = bbox_Union(box, trace_GetBoundingBox(*node.boundary));
  return box;
}

BoundingBox tracenest_GetNodeBoundingBox(const NestNode &node) {
  BoundingBox box = trace_GetBoundingBox(*node.boundary);
  tracenest_ExtendBoxByTree(node.children, box);
  return box;
}

void tracenest_ExtendBoxByTree(const NestTree &nodes, BoundingBox &box) {
  tracenest_ForEachNode(nodes,
                        [&](NestNode &node, int) { box = bbox_Union(box, trace_GetBoundingBox(*node.boundary)); });
}

void tracenest_OrientTree(NestTree &tree) {
  tracenest_ForEachNode(tree, [](NestNode &node, int level) {
    // Each level turns against the one above it. Boundaries that already turn as wanted are left
    // alone.
    const Orientation wanted = IsOuterLevel(level) ? Orientation::CounterClockwise : Orientation::Clockwise;
    if (trace_GetOrientation(*node.boundary) != wanted) ring_Reverse(*node.boundary);
  });
}

void tracenest_ReverseTree(NestTree &tree) {
  tracenest_ForEachNode(tree, [](NestNode &node, int) { ring_Reverse(*node.boundary); });
}

void tracenest_CollectTraces(const NestTree &tree, TraceList &list) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int) { trace_AppendToList(trace_Copy(*node.boundary), list); });
}

// The children go to the front of the queue, so nodes come out before what is in them: A with B in
// it, followed by D, gives A, B, D, all without children. An empty `tree` pops null, which ends
// the loop.
void tracenest_FlattenTree(NestTree &tree, NestTree &nodes) {
  while (NestNode *node = bslist_Append(bslist_PopHead(tree), nodes)) Prepend(std::move(node->children), tree);
}

void tracenest_LiftNestedRegions(NestTree &tree, NestTree &regions) {
  while (NestNode *region = bslist_Append(bslist_PopHead(tree), regions)) {
    NestTree deeper;
    // With island B in A, region C in B, and D beside A, the regions come out as A, C, D. A keeps
    // B, which loses its children, so no region is deeper than its islands.
    for (NestNode &island : region->children) bslist_AppendList(std::move(island.children), deeper);
    Prepend(std::move(deeper), tree);
  }
}

void tracenest_SplitIntoRegions(NestTree &tree) {
  NestTree regions;
  tracenest_LiftNestedRegions(tree, regions);
  tree = std::move(regions);
}

void tracenest_MoveRegionTraces(NestNode &node, TraceList &list) {
  MoveBoundary(node, list);
  // The nodes stay in the tree without a boundary, so nothing that reads boundaries may be called
  // on them afterwards.
  for (NestNode &island : node.children) MoveBoundary(island, list);
}

void tracenest_MoveTreeTraces(NestTree &tree, TraceList &list) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int level) {
    // Odd levels are left out because their boundaries go along with the region above.
    if (IsOuterLevel(level)) tracenest_MoveRegionTraces(node, list);
  });
}

void tracenest_ExtractAlternatingBoundaries(NestTree &tree, TraceList &list) {
  while (const Owned<NestNode> node = bslist_PopHead(tree)) {
    const Orientation orientation = trace_GetOrientation(*node->boundary);
    if (orientation == Orientation::None) continue;
    // `tree` doubles as the queue and is empty at the end. For a chain of nodes that turn +, +, -,
    // -, + the first, third and fifth are kept, so each kept boundary turns against the kept one
    // around it.
    LiftOpposites(*node, orientation, tree);
    MoveBoundary(*node, list);
  }
}
