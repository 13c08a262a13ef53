/*
 * Holds what a part should look like against what a tool path does to it. Triangles are sampled
 * into points, Buckets sorts these into coarse cells, and a search with a cutter along a stretch
 * finds the deepest one. The same search serves both ways round: DeepestGouge runs the moves
 * against the shape's points, and MostLeft stands the tool at the shape's places against the
 * needles still standing. MostLeft therefore needs stock that has been cut already.
 */
#include "cfiles/strategies/judge/Shape.h"

#include "cfiles/strategies/judge/OnPart.h"

namespace {

// The points of a shape, so that most need not be looked at.
class Buckets {
 public:
  Buckets(const std::vector<PartPoint> &points, const Cells &fine) : cells(BoxOf(points), 4 * fine.size) {
    buckets.resize(cells.Count());
    for (const PartPoint &point : points) {
      Bucket &bucket = buckets[cells.IndexOf(point.position)];
      bucket.points.push_back(point);
      bucket.top = std::max(bucket.top, point.position.z);
      top = std::max(top, point.position.z);
      sideways = std::max(sideways, point.sideways);
      allRound = std::max(allRound, point.allRound);
    }
  }

  void Search(const Cutter &cutter, const Stretch &way, Worst &worst) const {
    // The highest point, with its allowance, over the lowest tip bounds any depth. Without points
    // `top` is minus infinity, so the search ends here.
    const double height = top + allRound - way.Lowest();
    if (height <= 0) return;
    // No point can be deeper than with the tool at its lowest and nearest at once.
    const auto atMost = [&](double distance, double z) { return cutter.DepthAt(distance, z - way.Lowest()); };
    cells.Near(way, cutter.RadiusAt(height) + sideways + allRound, [&](int index) {
      const Bucket &bucket = buckets[index];
      if (bucket.top + allRound - way.Lowest() <= worst.depth) return;
      // Half the diagonal of a square cell is 0.7071 of its side, so 0.71 brings the centre's
      // distance down to that of the nearest point the bucket could hold.
      const double distance = way.DistanceTo(cells.Centre(index)) - 0.71 * cells.size - sideways;
      if (atMost(distance, bucket.top) + allRound <= worst.depth) return;
      for (const auto &[at, wider, thicker] : bucket.points) {
        if (atMost(way.DistanceTo(at) - wider, at.z) + thicker <= worst.depth) continue;
        worst.Take(cutter.DepthAlong(way, at, wider) + thicker, at);
      }
    });
  }

 private:
  struct Bucket {
    std::vector<PartPoint> points;
    double top = -HUGE_VAL;
  };

  static BoundingBox BoxOf(const std::vector<PartPoint> &points) {
    BoundingBox box;
    for (const PartPoint &point : points) bbox_AddPoint(box, point.position);
    return points.empty() ? BoundingBox{{}, {}} : box;
  }

  Cells cells;
  std::vector<Bucket> buckets;
  double top = -HUGE_VAL, sideways = 0, allRound = 0;
};

// Each side gives its first corner and the points between; its last corner comes from the next
// side. A side 2.5 cells long gets 3 steps, so points at 1/3 and 2/3.
void SampleTriangle(const Triangle &corners, const Cells &cells, std::vector<Vec3> &points) {
  for (int side = 0; side < 3; ++side) {
    const Vec3 &from = corners[side], &to = corners[(side + 1) % 3];
    const double steps = std::ceil(DistanceXY(from, to) / cells.size);
    points.push_back(from);
    for (int i = 1; i < steps; ++i) points.push_back(Lerp(from, to, i / steps));
  }
  const Vec3 u = corners[1] - corners[0], v = corners[2] - corners[0];
  const double area = CrossXY(u, v);
  // The area is a divisor below, and an upright triangle has none seen from above. Its sides have
  // been sampled already.
  if (std::abs(area) < Square(cells.size) / 100) return;
  const BoundingBox box = tri_Box(corners);
  cells.Near({box.min, box.max}, 0, [&](int index) {
    const Vec3 place = cells.Somewhere(index) - corners[0];
    // Shares of u and v that lead to the place. With u = (2, 0), v = (0, 2) and place (0.5, 0.5),
    // the area is 4 and both shares are 0.25.
    const double s = CrossXY(place, v) / area, t = CrossXY(u, place) / area;
    if (s >= 0 && t >= 0 && s + t <= 1) points.push_back(corners[0] + u * s + v * t);
  });
}

}  // namespace

WantedShape ShapeOfPart(const ShapeSpec &spec, const Geom &part, const ToolEntry &tool, const Cells &cells) {
  const Soup soup = SoupOf(part);
  std::vector<Vec3> samples;
  for (const Triangle &corners : soup) SampleTriangle(corners, cells, samples);
  WantedShape shape;
  for (const Vec3 &point : samples) shape.points.push_back({.position = point, .allRound = spec.allowance});
  // The tool is held by reference and must outlive the shape, while the triangles are copied. A
  // tool that does not mill fails only once places are asked for, so gouges can still be measured.
  shape.places = [soup, &tool, allowance = spec.allowance, coarse = Cells(cells.box, 2 * cells.size)] {
    if (!tool.mill) Words::Fail("only a milling tool is dropped onto the part");
    const BruteForceDrop drop = DropOfGrown(*tool.mill, allowance, soup);
    std::vector<Vec3> tips;
    for (int i = 0; i < coarse.Count(); ++i) {
      const Vec3 place = coarse.Somewhere(i);
      // The grown tool's tip is lower than the real one's by the allowance, which is added back.
      if (const std::optional<double> tip = drop.TipAt(place)) tips.push_back(place + kAxisZ * (*tip + allowance));
    }
    return tips;
  };
  return shape;
}

Worst DeepestGouge(const WantedShape &shape, const Cutter &cutter, std::span<const Move> moves, const Cells &cells) {
  const Buckets buckets(shape.points, cells);
  Worst worst;
  for (const Move &move : moves) {
    // With a floor of -2, a move that ends at -2.3 is 0.3 too deep. A part leaves the floor at
    // minus infinity, so this never counts there.
    worst.Take(shape.floor - move.to.z, move.to);
    buckets.Search(cutter, move, worst);
  }
  return worst;
}

Worst MostLeft(const WantedShape &shape, const Cutter &cutter, const Needles &stock) {
  std::vector<PartPoint> standing;
  for (const Vec3 &top : stock.tops) {
    if (!stock.IsGone(top) && top.z > shape.floor && shape.concerns(top)) standing.push_back({top});
  }
  const Buckets buckets(standing, stock.cells);
  Worst worst;
  // A stretch from a tip to itself is a tool standing still.
  for (const Vec3 &tip : shape.places()) buckets.Search(cutter, {tip, tip}, worst);
  return worst;
}
