/*
 * Fills a grid from triangles by following the grid's own lines through them. LineHits gathers,
 * for one axis, where the lines meet the triangles, which CutRow cuts row by row. MeshSource adds
 * up the windings along upright lines to tell solid nodes from empty ones, and takes the place and
 * normal of a crossing from the lines along its edge. FillFrom then asks it for columns and exits.
 * IsClosed stands apart and tests whether the sides of the triangles pair up.
 */
#include "kits/simkit/stock/MeshScan.h"

#include <numeric>

#include "kits/simkit/stock/GridBuilder.h"

namespace simkit {
namespace {

constexpr double kEdgeSlack = 1e-6;

struct Hit {
  double at;
  int triangle, winding;
};

// Turns the coordinates round, so that `axis` becomes z.
template <class Point>
Point Along(int axis, const Point &point) {
  // A cyclic turn keeps the handedness, so a winding means the same along each axis.
  return {point[(axis + 1) % 3], point[(axis + 2) % 3], point[axis]};
}

// Where the grid's lines along one axis meet the triangles.
class LineHits {
 public:
  LineHits(std::span<const Triangle> triangles, const NodeGrid &grid, int lineAxis)
      : axis(lineAxis), nodes(Along(axis, grid.Tiles() * kTileNodes)), ends(nodes.x * nodes.y + 1) {
    Scan(triangles, grid, [&](int line, const Hit &) { ++ends[line]; });
    // Running totals make each entry the end of its line's hits, and the second scan counts it
    // back down to their start. Counts of 2, 0, 3 become 2, 2, 5 and at last 0, 2, 2, with the
    // total 5 behind them.
    std::partial_sum(ends.begin(), ends.end(), ends.begin());
    hits.resize(ends.back());
    Scan(triangles, grid, [&](int line, const Hit &hit) { hits[--ends[line]] = hit; });
    for (std::size_t line = 0; line + 1 < ends.size(); ++line) {
      std::ranges::sort(hits.begin() + ends[line], hits.begin() + ends[line + 1], {}, &Hit::at);
    }
  }

  // In ascending order.
  std::span<const Hit> Through(Int3 node) const {
    const Int3 turned = Along(axis, node);
    if (turned.x < 0 || turned.y < 0 || turned.x >= nodes.x || turned.y >= nodes.y) return {};
    const int line = turned.y * nodes.x + turned.x;
    return {hits.begin() + ends[line], hits.begin() + ends[line + 1]};
  }

 private:
  void Scan(std::span<const Triangle> triangles, const NodeGrid &grid, auto &&note) const {
    for (int index = 0; index < std::ssize(triangles); ++index) {
      Triangle corners = triangles[index];
      for (Vec3 &corner : corners) corner = Along(axis, grid.FromWorld(corner));
      const BoundingBox box = tri_Box(corners);
      for (int y = int(std::ceil(box.min.y)); y < box.max.y; ++y) {
        const std::optional<RowSpan> row = CutRow(corners, y);
        if (!row) continue;
        for (int x = int(std::ceil(row->left.x)); row->Covers(x); ++x)
          note(y * nodes.x + x, Hit{row->HeightAt(x), index, row->winding});
      }
    }
  }

  int axis;
  Int3 nodes;                       // turned
  std::vector<std::uint32_t> ends;  // of the hits before each line
  std::vector<Hit> hits;
};

class MeshSource : public SolidSource {
 public:
  MeshSource(std::span<const Triangle> all, OpenColumns openColumns, const NodeGrid &grid)
      : triangles(all), open(openColumns), lines{{all, grid, 0}, {all, grid, 1}, {all, grid, 2}} {
    for (const Triangle &triangle : triangles) box = bbox_Union(box, tri_Box(triangle));
    box = {grid.FromWorld(box.min), grid.FromWorld(box.max)};
  }

  std::uint64_t Column(Int3 first) const override {
    const std::span<const Hit> hits = UprightHits(first);
    std::uint64_t solid = 0;
    int winding = 0;
    for (std::size_t k = 0; k < hits.size(); ++k) {
      // Any sum but zero is inside, so overlapping bodies and inside-out meshes work as well. Hits
      // at 2.3 and 7.6 with the windings -1 and 1 make the nodes 3 to 7 solid.
      if (winding != 0) solid |= NodesBetween(hits[k - 1].at, hits[k].at, first.z);
      winding += hits[k].winding;
    }
    if (winding == 0) return solid;
    // The windings don't cancel, so the mesh is open here and the stretches found so far are
    // dropped.
    return open == OpenColumns::SolidBelowTop ? NodesBetween(box.min.z, hits.back().at, first.z) : 0;
  }

  // Where the edge leaves the mesh: at the outermost triangle on it. Below an open mesh there is none, and the wall
  // lies on the box or halfway.
  Exit Leave(Int3 node, Way way) const override {
    const int axis = AxisOf(way), sign = SignOf(way);
    const double toBox = sign * ((sign > 0 ? box.max : box.min)[axis] - node[axis]);
    std::optional<Exit> outermost;
    // Upright edges must use the same choice of hits as Column, or crossings and nodes could
    // disagree.
    for (const Hit &hit : axis == AxisOf(kUp) ? UprightHits(node) : lines[axis].Through(node)) {
      // Counted from the node in the way's direction: going down from node 5, a hit at 4.7 has the
      // place 0.3.
      const double place = sign * (hit.at - node[axis]);
      if (place <= 1 + kEdgeSlack && place >= (outermost ? outermost->place : -kEdgeSlack))
        outermost = {place, NormalFacing(way, triangles[hit.triangle])};
    }
    return outermost.value_or(Exit{toBox <= 1 ? toBox : 0.5, kDirections[way]});
  }

 private:
  // A line through a crack between two faces takes the hits of one beside it.
  std::span<const Hit> UprightHits(Int3 node) const {
    const auto at = [&](Int3 step) { return lines[AxisOf(kUp)].Through(node + step); };
    if (Closes(at({}))) return at({});
    for (const Int3 step : {Int3{1, 0, 0}, Int3{0, 1, 0}}) {
      // Both neighbours have to close, so a line at the rim of a wide opening keeps its own hits.
      if (Closes(at(step)) && Closes(at(step * -1))) return at(step);
    }
    return at({});
  }

  static bool Closes(std::span<const Hit> hits) {
    return std::accumulate(hits.begin(), hits.end(), 0, [](int sum, const Hit &hit) { return sum + hit.winding; }) == 0;
  }

  static Vec3 NormalFacing(Way way, const Triangle &c) {
    const Vec3 normal = UnitOrZero(Cross(c[1] - c[0], c[2] - c[0]));
    return Dot(normal, kDirections[way]) < 0 ? -normal : normal;
  }

  std::span<const Triangle> triangles;
  OpenColumns open;
  LineHits lines[3];
  BoundingBox box;
};

std::uint64_t HashOfSide(const Vec3 &from, const Vec3 &to) {
  std::uint64_t hash = 0;
  // Adding 0.0 turns -0.0 into 0.0, so that equal corners hash alike.
  for (const double value : {from.x, from.y, from.z, to.x, to.y, to.z})
    hash = std::rotl((hash ^ std::bit_cast<std::uint64_t>(value + 0.0)) * 0x9E3779B97F4A7C15u, 29);
  return hash;
}

}  // namespace

std::optional<RowSpan> CutRow(const Triangle &triangle, double y) {
  std::optional<Vec3> rising, falling;
  for (int k = 0; k < 3; ++k) {
    const Vec3 &from = triangle[k], &to = triangle[(k + 1) % 3];
    const bool rises = from.y < to.y;
    const Vec3 &low = rises ? from : to, &high = rises ? to : from;
    // An edge owns its lower end but not its upper one, so a row through a corner doesn't count a
    // passing outline twice, and level edges drop out. Starting from the lower end gives two
    // triangles that share an edge the very same point.
    if (low.y <= y && y < high.y) (rises ? rising : falling) = Lerp(low, high, (y - low.y) / (high.y - low.y));
  }
  if (!rising || !falling) return std::nullopt;
  return falling->x < rising->x ? RowSpan{*falling, *rising, 1} : RowSpan{*rising, *falling, -1};
}

bool IsClosed(std::span<const Triangle> triangles) {
  std::uint64_t balance = 0;
  for (const Triangle &c : triangles) {
    // A side that a neighbour runs the other way cancels out, in unsigned arithmetic that may
    // wrap. Corners have to match exactly, and no triangles at all count as closed.
    for (int k = 0; k < 3; ++k) balance += HashOfSide(c[k], c[(k + 1) % 3]) - HashOfSide(c[(k + 1) % 3], c[k]);
  }
  return balance == 0;
}

void FillWithTriangles(std::span<const Triangle> triangles, OpenColumns open, NodeGrid &grid) {
  FillFrom(MeshSource(triangles, open, grid), grid);
}

}  // namespace simkit
