#include "cfiles/passes/engraving/Figures.h"

#include <algorithm>
#include <numeric>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

struct EngraveNest {
  Owned<Trace> curve;
  BoundingBox box;
  double area = 0;
  int outer = -1;  // of an island: the nest around it
  bool isDouble = false;
};

// Curves without an area are left out.
std::vector<EngraveNest> TraceUncut_PrepareEngraveNests(TraceList curves) {
  std::vector<EngraveNest> nests;
  for (TraceListNode &node : curves) {
    double area = 0;
    if (trace_GetArea(*node.trace, area) != Status::Ok || area <= Square(kPointTolerance)) continue;
    const BoundingBox box = trace_GetBoundingBox(*node.trace);
    nests.push_back({std::move(node.trace), box, area});
  }
  return nests;
}

// The indices of the curves, the largest curve first, so that each comes after those around it.
std::vector<int> tracenest_SortEngraveNodes(const std::vector<EngraveNest> &nests) {
  std::vector<int> order(nests.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, std::greater(), [&](int i) { return nests[i].area; });
  return order;
}

// Finds out which curves are islands, and which are copies of another. Unlike in a nest tree, only what lies wholly
// inside a curve is its island, for the letters of a script overlap.
void FindIslands(std::vector<EngraveNest> &nests) {
  std::vector<BoundingBox> boxes;
  for (const EngraveNest &nest : nests) boxes.push_back(nest.box);
  const BoxIndex index(boxes);
  std::vector<bool> placed(nests.size());
  for (const int i : tracenest_SortEngraveNodes(nests)) {
    EngraveNest &nest = nests[i];
    int around = -1;
    index.ForEachOverlap(nest.box, [&](int other) {
      if (!placed[other] || (around >= 0 && nests[other].area >= nests[around].area)) return;
      if (trace_IsInsideInFrame({}, *nests[other].curve, *nest.curve)) around = other;
    });
    nest.isDouble = around >= 0 && nests[around].area - nest.area <= kPointTolerance * nest.area;
    placed[i] = !nest.isDouble;
    if (around >= 0 && nests[around].outer < 0) nest.outer = around;
  }
}

// Each an outer curve with its islands, in the order of the outer curves.
std::vector<TraceList> RegionsOf(std::vector<EngraveNest> nests) {
  FindIslands(nests);
  std::vector<TraceList> regions(nests.size());
  for (int i = 0; i < std::ssize(nests); ++i) {
    auto &[curve, box, area, outer, isDouble] = nests[i];
    if (isDouble) continue;
    if ((trace_GetOrientation(*curve) == Orientation::Clockwise) != (outer >= 0)) ring_Reverse(*curve);
    trace_AppendToList(std::move(curve), regions[outer >= 0 ? outer : i]);
  }
  std::erase_if(regions, [](const TraceList &region) { return region.empty(); });
  return regions;
}

// Merges figures whose boxes, grown by `reach`, overlap, into the earliest of them. False when no boxes overlap.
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
  std::vector<TraceList> figures = RegionsOf(TraceUncut_PrepareEngraveNests(std::move(curves)));
  const double reach = carving.RadiusAt(carving.Depth());
  for (bool merging = carving.side == CurveSide::Outside; merging;) merging = MergeNeighbours(reach, figures);
  return figures;
}
