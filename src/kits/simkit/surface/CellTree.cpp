#include "kits/simkit/surface/CellTree.h"

#include <optional>

namespace simkit {
namespace {

using Edges = std::span<const CutEdge *const>;

// How strongly each crossing pulls the point of a cell or a block towards the mean of the crossings. The pull keeps the
// point in place along flats and edges, and several rounds still let it go into corners. In a block it is weaker: there
// a face may have very few of the crossings, and must still be met exactly.
constexpr double kCellPull = 0.01, kBlockPull = 1e-5;
constexpr int kPullRounds = 3;
constexpr double kLeastStep = 0.005, kParallel = 1e-4;

void GatherBrick(const std::vector<Crossing> &crossings, Int3 brick, std::vector<CutEdge> &edges) {
  for (const Crossing &crossing : crossings) {
    const Int3 node = brick * kBrickNodes + NodeOfBit(crossing.bit);
    const Int3 low = SignOf(crossing.way) > 0 ? node : node + kSteps[crossing.way];
    const int along = low[AxisOf(crossing.way)];
    if (along >= 0 && along < kTileNodes && std::max({low.x, low.y, low.z}) <= kTileNodes)
      edges.push_back({crossing.Point(brick), crossing.Normal(), low, crossing.way, crossing.colour});
  }
}

Matrix3 InverseOfSymmetric(const Matrix3 &m) {
  const Vec3 first = Cross(m.y, m.z);
  const double share = 1 / Dot(m.x, first);
  return {first * share, Cross(m.z, m.x) * share, Cross(m.x, m.y) * share};
}

struct Fit {
  Vec3 point, mean, normalSum;
};

// The least-squares point of the planes.
Fit FitPlanes(Edges edges, double pullOfEach) {
  const double count = double(edges.size()), pull = pullOfEach * count;
  Matrix3 products{kAxisX * pull, kAxisY * pull, kAxisZ * pull};
  Vec3 offsets;
  Fit fit;
  for (const CutEdge *edge : edges) {
    const Vec3 &normal = edge->normal;
    products = {products.x + normal * normal.x, products.y + normal * normal.y, products.z + normal * normal.z};
    offsets += normal * Dot(normal, edge->point);
    fit.mean += edge->point;
    fit.normalSum += normal;
  }
  fit.point = fit.mean = fit.mean / count;
  const Matrix3 inverse = InverseOfSymmetric(products);
  for (int round = 0; round < kPullRounds; ++round) fit.point = inverse * (offsets + fit.point * pull);
  return fit;
}

// The fitted point, moved farther from the mean of the crossings. The triangles of a round surface sag more than the
// least-squares points of large blocks stand out, which would cost volume. At flats and sharp edges the planes miss
// nothing, and the point stays.
Vec3 AgainstSag(Edges edges, const Fit &fit, double blockSize) {
  constexpr double kMakeUp = 0.6;  // found on round bars and balls
  double squares = 0;
  for (const CutEdge *edge : edges) squares += Square(Dot(edge->normal, fit.point - edge->point));
  const double miss = std::sqrt(squares / edges.size());
  const Vec3 normal = UnitOrZero(fit.normalSum);
  const double standsOut = std::clamp(Dot(normal, fit.point - fit.mean) / 2, -2 * miss, 2 * miss);
  return fit.point + normal * (kMakeUp * standsOut * (blockSize - 2) / (blockSize + 2));
}

// The halves of a block that an edge belongs to, a bit for each octant.
unsigned OctantsOf(const CutEdge &edge, Int3 middle) {
  constexpr unsigned kLower[] = {0x55, 0x33, 0x0F};
  unsigned octants = 0xFF;
  for (int axis = 0; axis < 3; ++axis) {
    if (edge.low[axis] < middle[axis]) {
      octants &= kLower[axis];
    } else if (edge.low[axis] > middle[axis] || axis == AxisOf(edge.way)) {
      octants &= ~kLower[axis];
    }
  }
  return octants;
}

}  // namespace

void GatherEdges(const NodeGrid &grid, Int3 tile, std::vector<CutEdge> &edges) {
  edges.clear();
  for (int octant = 0; octant < 8; ++octant) {
    const Int3 step = Octant(octant), first = step * kTileBricks;
    const Tile *near = grid.TileAt(tile + step);
    if (!near) continue;
    ForEachPlace(first, Int3{kTileBricks - 1, kTileBricks - 1, kTileBricks - 1} + step,
                 [&](Int3 brick) { GatherBrick(near->crossings[BrickIndex(brick)], brick, edges); });
  }
}

class CellTree::Builder {
 public:
  Builder(std::span<const CutEdge> all, double within, CellTree &built)
      : firstEdge(all.data()), isAtStep(all.size()), tolerance(within), tree(built) {
    for (const CutEdge &edge : all) allEdges.push_back(&edge);
  }

  // Builds the tree. Large triangles that began at a hidden step would spread it far, so if there is a step, the tree
  // is built once more, with single cells around it.
  void Run() {
    tree.root = Build(allEdges, {}, kTileShift);
    if (std::ranges::find(isAtStep, true) == isAtStep.end()) return;
    tree = {};
    tree.root = Build(allEdges, {}, kTileShift);
  }

 private:
  int Build(Edges edges, Int3 corner, int level) {
    const Vec3 low = ToPoint(corner);
    const BoundingBox block{low, low + ToPoint(Int3{1, 1, 1} * (1 << level))};
    if (level == 0) return AddVertex(CellVertex(edges, block));
    if (const std::optional<Vec3> point = SharedVertex(edges, block)) return AddVertex(*point);
    return Split(edges, corner, level - 1);
  }

  // A step that is lower than a cell may have no crossing on its wall: the planes are then parallel, and apart.
  Vec3 CellVertex(Edges edges, const BoundingBox &cell) {
    Vec3 point = FitPlanes(edges, kCellPull).point;
    const auto isParallel = [&](const CutEdge *edge) { return Distance(edge->normal, edges[0]->normal) < kParallel; };
    const auto isOff = [&](const CutEdge *edge) {
      return std::abs(Dot(edge->normal, point - edge->point)) > kLeastStep;
    };
    if (std::ranges::all_of(edges, isParallel) && std::ranges::any_of(edges, isOff)) {
      for (const CutEdge *edge : edges) isAtStep[edge - firstEdge] = true;
    }
    for (int axis = 0; axis < 3; ++axis) point[axis] = std::clamp(point[axis], cell.min[axis] - 1, cell.max[axis] + 1);
    return point;
  }

  // The two sides of a sheet face apart, and must not melt into one however close they lie.
  std::optional<Vec3> SharedVertex(Edges edges, const BoundingBox &block) const {
    const auto forbids = [&](const CutEdge *edge) {
      return edge->colour != edges[0]->colour || isAtStep[edge - firstEdge];
    };
    if (std::ranges::any_of(edges, forbids)) return {};
    Fit fit = FitPlanes(edges, kBlockPull);
    if (!bbox_ContainsPoint(fit.point, block)) fit = FitPlanes(edges, kCellPull);
    const auto agrees = [&](const CutEdge *edge) {
      return std::abs(Dot(edge->normal, fit.point - edge->point)) <= tolerance && Dot(edge->normal, fit.normalSum) > 0;
    };
    if (!bbox_ContainsPoint(fit.point, block) || !std::ranges::all_of(edges, agrees)) return {};
    return AgainstSag(edges, fit, bbox_Size(block).x);
  }

  int AddVertex(const Vec3 &point) {
    tree.vertices.push_back(point);
    return ~int(tree.vertices.size() - 1);
  }

  int Split(Edges edges, Int3 corner, int level) {
    auto &halves = halvesByLevel[level];
    for (auto &half : halves) half.clear();
    const Int3 middle = corner + Int3{1, 1, 1} * (1 << level);
    for (const CutEdge *edge : edges) {
      ForEachBit(OctantsOf(*edge, middle), [&](int octant) { halves[octant].push_back(edge); });
    }
    std::array<int, 8> links{};
    for (int octant = 0; octant < 8; ++octant) {
      if (!halves[octant].empty()) links[octant] = Build(halves[octant], corner + Octant(octant) * (1 << level), level);
    }
    tree.branches.push_back(links);
    return int(tree.branches.size() - 1);
  }

  const CutEdge *firstEdge;
  std::vector<const CutEdge *> allEdges;
  std::vector<bool> isAtStep;
  double tolerance;
  CellTree &tree;
  std::array<std::vector<const CutEdge *>, 8> halvesByLevel[kTileShift];
};

CellTree::CellTree(std::span<const CutEdge> edges, double tolerance) {
  if (edges.empty()) return;
  Builder(edges, tolerance, *this).Run();
  branches.shrink_to_fit();
  vertices.shrink_to_fit();
}

}  // namespace simkit
