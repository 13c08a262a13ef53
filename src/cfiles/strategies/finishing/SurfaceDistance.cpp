/*
 * Finds how far each node in a region lies from the border along the surface, with Dijkstra's
 * algorithm on the height map. StartAtBorder must run before Spread, for it fills the queue that
 * Spread empties. The distances also record membership: kOutsideRegion marks nodes outside,
 * FLT_MAX those not reached yet.
 */
#include <queue>

#include "cfiles/base/host/appsup.h"
#include "cfiles/strategies/finishing/SurfaceOffsets.h"

namespace {

constexpr MapNode kSides[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};
// To the eight neighbours, and a knight's moves.
constexpr MapNode kJoints[] = {{1, 0}, {-1, 0}, {0, 1},  {0, -1},  {1, 1}, {1, -1}, {-1, 1}, {-1, -1},
                               {2, 1}, {2, -1}, {-2, 1}, {-2, -1}, {1, 2}, {1, -2}, {-1, 2}, {-1, -2}};
constexpr int kNodesPerPoll = 4096;

class ShortestWays {
 public:
  ShortestWays(const HeightMap &sampled, const NestNode &bounded) : field(sampled), region(bounded) {
    FieldMask inside(field.heights.size(), true);
    path_KeepNodesInside(tracenest_RegionBoundaries(region, region.children), field, inside);
    for (const bool isInside : inside) distances.push_back(isInside ? FLT_MAX : kOutsideRegion);
  }

  Status StartAtBorder() {
    for (int i = 0; i < field.nx; ++i) {
      if (appsup_CheckAbort()) return Status::Aborted;
      for (int j = 0; j < field.ny; ++j) {
        if (IsInside({i, j})) StartIfAtBorder({i, j});
      }
    }
    return Status::Ok;
  }

  Status Spread() {
    for (std::int64_t count = 0; !front.empty(); ++count) {
      if (count % kNodesPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
      const auto [distance, node] = front.top();
      front.pop();
      // An entry stays queued when a shorter way is found later. If a node was reached at 5 and
      // then at 4, the entry with 5 is dropped here.
      if (distance > distances[field.IndexOf(node)]) continue;
      // The knight's moves bring ways closer to straight lines: on level ground with cells of 1,
      // going two across and one up costs 2.24 instead of 2.41.
      for (const MapNode joint : kJoints) {
        const MapNode to{node.i + joint.i, node.j + joint.j};
        if (IsInside(to)) Reach(to, distance + Distance(field.Point(node), field.Point(to)));
      }
    }
    return Status::Ok;
  }

  std::vector<float> distances;

 private:
  struct Reached {
    float distance;
    MapNode node;
    // Reversed, because std::priority_queue puts the greatest on top and the nearest node is
    // needed first.
    bool operator<(const Reached &other) const { return distance > other.distance; }
  };

  bool IsInField(MapNode node) const { return node.i >= 0 && node.j >= 0 && node.i < field.nx && node.j < field.ny; }
  bool IsInside(MapNode node) const { return IsInField(node) && distances[field.IndexOf(node)] != kOutsideRegion; }

  void StartIfAtBorder(MapNode node) {
    double shortestStep = DBL_MAX;
    for (const MapNode side : kSides) {
      const MapNode next{node.i + side.i, node.j + side.j};
      if (IsInField(next) && !IsInside(next))
        shortestStep = std::min(shortestStep, Distance(field.Point(node), field.Point(next)));
    }
    // No neighbour lies outside the region, so this is no border node. Neighbours beyond the field
    // don't count.
    if (shortestStep == DBL_MAX) return;
    const double inPlan = tracenest_FindClosestBoundaryPoint(field.Point(node), region, region.children).distance;
    // Stretches the distance in plan by the slope towards the outside: 0.3 in plan, with a step of
    // 2 across a cell of 1, gives 0.6.
    Reach(node, inPlan * shortestStep / field.cellSize);
  }

  void Reach(MapNode node, double distance) {
    float &known = distances[field.IndexOf(node)];
    // Compared as float, the type that is stored and queued, so a way that is equal after rounding
    // isn't queued again.
    if (static_cast<float>(distance) >= known) return;
    known = static_cast<float>(distance);
    front.push({known, node});
  }

  const HeightMap &field;
  const NestNode &region;
  std::priority_queue<Reached> front;
};

}  // namespace

// The caller's distances are replaced only on success. Nodes that no way reaches keep FLT_MAX.
Status path_SurfaceDistance(const HeightMap &field, const NestNode &region, std::vector<float> &distances) {
  ShortestWays ways(field, region);
  QX_TRY(ways.StartAtBorder());
  QX_TRY(ways.Spread());
  distances = std::move(ways.distances);
  return Status::Ok;
}
