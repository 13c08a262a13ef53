/*
 * Builds shapes from world points and derives lighter ones for quick frames. Vertices are floats
 * relative to the shape's origin, which keeps them precise far from the world's zero, so the
 * origin must be set before points are added. Coarsening merges triangle corners that share a grid
 * cell; thinning joins nearly straight lines and then skips some of the rest.
 */
#include "cppfiles/view/gl/Shape.h"

#include <unordered_map>

std::uint32_t Shape::AddVertex(const Vec3 &point, RgbColor color, const Vec3 &normal) {
  vertices.push_back({Narrowed(point - origin), Narrowed(normal), color});
  return vertices.size() - 1;
}

// Neighbouring lines share a vertex: three points give the indices 0, 1, 1, 2. shape_ThinLines
// recognises joined lines by this.
void Shape::AddPolyline(std::span<const Vec3> points, RgbColor color) {
  if (points.size() < 2) return;
  AddVertex(points.front(), color);
  for (const Vec3 &point : points.subspan(1)) {
    const std::uint32_t end = AddVertex(point, color);
    indices.push_back(end - 1);
    indices.push_back(end);
  }
}

BoundingBox Shape::Box() const {
  BoundingBox box;
  for (const ShapeVertex &vertex : vertices) bbox_AddPoint(box, origin + Widened(vertex.position));
  return box;
}

namespace {

// The side of a cube that a normal points to.
int SideOf(const FloatVec3 &normal) {
  const Vec3 n = Widened(normal);
  const int axis = std::abs(n.x) > std::max(std::abs(n.y), std::abs(n.z)) ? 0 : std::abs(n.y) > std::abs(n.z) ? 1 : 2;
  return 2 * axis + (n[axis] < 0);
}

// The corners in one cell share their place, and those that face one way their normal: edges stay sharp.
struct Cluster {
  Vec3 sum;
  int count = 0;
  std::array<int, 6> vertexOfSide{-1, -1, -1, -1, -1, -1};
};

std::uint64_t CellOf(const Vec3 &point, double cell) {
  constexpr double kCells = 1 << 20;
  std::uint64_t key = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const double index = std::floor(point[axis] / cell);
    key = key << 21 | static_cast<std::uint64_t>(index - kCells * std::floor(index / kCells));
  }
  return key;
}

}  // namespace

Shape shape_CoarsenTriangles(const Shape &triangles, double cell) {
  Shape coarse{Primitive::Triangles, triangles.origin};
  std::unordered_map<std::uint64_t, Cluster> clusters;
  // Pointers into the map stay valid while it grows, as an unordered_map does not move its
  // elements.
  std::vector<const Cluster *> clusterOf;  // of the coarse vertices
  std::vector<std::uint32_t> standIn;      // of the fine ones
  for (const ShapeVertex &vertex : triangles.vertices) {
    // The grid is fixed in the world, so shapes with different origins share the same cells.
    Cluster &cluster = clusters[CellOf(triangles.origin + Widened(vertex.position), cell)];
    cluster.sum += Widened(vertex.position);
    ++cluster.count;
    int &index = cluster.vertexOfSide[SideOf(vertex.normal)];
    if (index < 0) {
      // The place is provisional; the mean is known only after all corners are counted.
      index = coarse.AddVertex(coarse.origin, vertex.color);
      clusterOf.push_back(&cluster);
    }
    coarse.vertices[index].normal = Narrowed(Widened(coarse.vertices[index].normal) + Widened(vertex.normal));
    standIn.push_back(index);
  }
  for (std::size_t i = 0; i < coarse.vertices.size(); ++i) {
    coarse.vertices[i].position = Narrowed(clusterOf[i]->sum / clusterOf[i]->count);
    coarse.vertices[i].normal = Narrowed(UnitOrZero(Widened(coarse.vertices[i].normal)));
  }
  for (auto corner = triangles.indices.begin(); corner != triangles.indices.end(); corner += 3) {
    const std::uint32_t a = standIn[corner[0]], b = standIn[corner[1]], c = standIn[corner[2]];
    // A triangle with two corners in one cell has shrunk to a line or a point. Clusters are
    // compared, not vertices, since one cell can hold several vertices at the same place.
    if (clusterOf[a] == clusterOf[b] || clusterOf[b] == clusterOf[c] || clusterOf[c] == clusterOf[a]) continue;
    coarse.indices.insert(coarse.indices.end(), {a, b, c});
  }
  // Without indices a Batch would draw the leftover vertices themselves as triangles.
  if (coarse.indices.empty()) coarse.vertices.clear();
  return coarse;
}

Shape shape_ThinLines(const Shape &lines, std::size_t mostLines) {
  constexpr double kStraightCosine = 0.98;
  const auto at = [&](std::uint32_t index) { return Widened(lines.vertices[index].position); };
  std::vector<std::array<std::uint32_t, 2>> runs;
  Vec3 heading;  // of the first line of the last run
  for (auto end = lines.indices.begin(); end != lines.indices.end(); end += 2) {
    const Vec3 direction = UnitOrZero(at(end[1]) - at(end[0]));
    // Compared with the run's first line and not its latest, so a gentle curve can't drift into
    // one long chord. The limit is about 11 degrees, and a line without length starts a new run.
    if (!runs.empty() && runs.back()[1] == end[0] && Dot(direction, heading) > kStraightCosine) {
      runs.back()[1] = end[1];
    } else {
      runs.push_back({end[0], end[1]});
      heading = direction;
    }
  }
  Shape thin{Primitive::Lines, lines.origin};
  // 70000 runs with a limit of 30000 give a step of 3 and 23334 lines; fewer runs than the limit
  // are all kept. The limit must not be 0.
  for (std::size_t i = 0; i < runs.size(); i += runs.size() / mostLines + 1) {
    for (const std::uint32_t index : runs[i]) thin.vertices.push_back(lines.vertices[index]);
  }
  return thin;
}
