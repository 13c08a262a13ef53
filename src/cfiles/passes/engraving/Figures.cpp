#include "cfiles/passes/engraving/Figures.h"

#include <algorithm>
#include <unordered_map>

#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/tracenest.h"

namespace {

// Each an outer curve and its islands, in the order of the outer curves.
std::vector<TraceList> RegionsOf(TraceList &curves) {
  std::unordered_map<const Trace *, int> places;
  for (const TraceListNode &node : curves) places.emplace(node.trace.get(), places.size());
  NestTree tree;
  tracenest_MakeNodes(curves, tree);
  tracenest_BuildTree(tree);
  tracenest_OrientTree(tree);
  tracenest_SplitIntoRegions(tree);
  std::vector<TraceList> regions(places.size());
  for (NestNode &node : tree) tracenest_MoveRegionTraces(node, regions[places.at(node.boundary)]);
  std::erase_if(regions, [](const TraceList &region) { return region.empty(); });
  return regions;
}

// Into the earlier one; false when no boxes overlap.
bool MergeNeighbours(double reach, std::vector<TraceList> &figures) {
  std::vector<BoundingBox> boxes;
  for (const TraceList &figure : figures) bbox_ExpandBy(boxes.emplace_back(trace_GetListBoundingBox(figure)), reach);
  const BoxIndex index(boxes);
  std::vector<int> found;
  for (int i = 0; i < std::ssize(figures); ++i) {
    for (std::vector<int> open{i}; !open.empty() && !figures[i].empty();) {
      index.FindOverlaps(boxes[open.back()], found);
      open.pop_back();
      for (const int other : found) {
        if (other == i || figures[other].empty()) continue;
        bslist_AppendList(std::move(figures[other]), figures[i]);
        open.push_back(other);
      }
    }
  }
  return std::erase_if(figures, [](const TraceList &figure) { return figure.empty(); }) > 0;
}

}  // namespace

std::vector<TraceList> TraceUncut_RelateEngraveNests(const Carving &carving, TraceList curves) {
  trace_ChainByNearestStart(true, curves);
  std::vector<TraceList> figures = RegionsOf(curves);
  const double reach = carving.RadiusAt(carving.Depth());
  for (bool merging = carving.side == CurveSide::Outside; merging;) merging = MergeNeighbours(reach, figures);
  return figures;
}
