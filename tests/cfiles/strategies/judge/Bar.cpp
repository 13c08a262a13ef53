#include "cfiles/strategies/judge/Bar.h"

#include "cfiles/base/geometry/bs.h"

namespace {

// The points seen along the axis, with the table at 0: `up` and, when it turns, what comes up next.
struct Polar {
  double side = 0, up = 0;
};

// Where a triangle meets the plane across the axis at a station.
std::vector<Polar> Section(const Triangle &corners, const Vec3 &centre, double station) {
  std::vector<Polar> ends;
  for (int i = 0; i < 3; ++i) {
    const Vec3 a = corners[i], b = corners[(i + 1) % 3];
    if ((a.x < station) == (b.x < station)) continue;
    const Vec3 at = Lerp(a, b, (station - a.x) / (b.x - a.x)) - centre;
    ends.push_back({at.y, at.z});
  }
  return ends;
}

// The first distance at which a needle enters the tool, which has no upper end; HUGE_VAL if it passes by. The needle
// leans by `lean` from the tool's axis, whose tip stands `aside` of the centre and `tip` above it.
double Entry(const Cutter &cutter, double along, double aside, double lean, double tip, double longest) {
  const double sine = std::sin(lean), cosine = std::cos(lean);
  const double half = std::sqrt(std::max(Square(cutter.Reach()) - Square(along), 0.0));
  const auto isIn = [&](double radius) {
    const double distance = std::hypot(along, radius * sine - aside);
    return distance < cutter.Reach() && radius * cosine - tip >= cutter.HeightAt(distance);
  };
  // Within the cylinder round the tool: what is inside it there stays inside up to its far side.
  double low = std::max(tip / cosine, 0.0), high = longest;
  if (sine != 0) {
    const auto [near, far] = std::minmax({(aside - half) / sine, (aside + half) / sine});
    low = std::max(low, near);
    high = std::min(high, far - kPointTolerance);
  }
  if (low >= high || !isIn(high)) return HUGE_VAL;
  if (isIn(low)) return low;
  for (int round = 0; round < 20; ++round) {
    const double middle = (low + high) / 2;
    (isIn(middle) ? high : low) = middle;
  }
  return high;
}

}  // namespace

Bar::Bar(const Soup &stock, const Vec3 &axisPoint, double cellSize) : centre(axisPoint), cell(cellSize) {
  BoundingBox box;
  for (const Triangle &corners : stock) {
    for (const Vec3 &corner : corners) {
      bbox_AddPoint(box, corner);
      greatest = std::max(greatest, std::hypot(corner.y - centre.y, corner.z - centre.z));
    }
  }
  first = box.min.x + cell / 2;
  rows = static_cast<int>(std::ceil(kTwoPi * greatest / cell));
  radii = {.columns = static_cast<int>((box.max.x - box.min.x) / cell), .isRound = true};
  radii = ReliefOf(stock);
}

Relief Bar::ReliefOf(const Soup &solid) const {
  Relief relief{.columns = radii.columns, .isRound = true};
  relief.heights.assign(std::size_t(relief.columns) * rows, -HUGE_VAL);
  for (const Triangle &corners : solid) {
    const BoundingBox box = tri_Box(corners);
    const int from = std::max(static_cast<int>(std::ceil((box.min.x - first) / cell)), 0);
    const int to = std::min(static_cast<int>((box.max.x - first) / cell), relief.columns - 1);
    for (int column = from; column <= to; ++column) {
      const std::vector<Polar> ends = Section(corners, centre, first + column * cell);
      if (ends.size() != 2) continue;
      const Polar &a = ends[0], &b = ends[1];
      const double start = std::atan2(a.side, a.up), turn = std::remainder(std::atan2(b.side, b.up) - start, kTwoPi);
      const int low = static_cast<int>(std::ceil(std::min(start, start + turn) * rows / kTwoPi));
      const int high = static_cast<int>(std::floor(std::max(start, start + turn) * rows / kTwoPi));
      for (int row = low; row <= high; ++row) {
        const double sine = std::sin(AngleOf(row)), cosine = std::cos(AngleOf(row));
        const double across = sine * (b.up - a.up) - cosine * (b.side - a.side);
        if (across == 0) continue;
        double &height = relief.heights[std::size_t((row + 2 * rows) % rows) * relief.columns + column];
        height = std::max(height, (a.side * b.up - a.up * b.side) / across);
      }
    }
  }
  return relief;
}

double Bar::Cut(const Cutter &cutter, const TablePose &from, const TablePose &to) {
  const double turned = std::abs(to.degrees - from.degrees) * kRadiansPerDegree * greatest;
  const double pieces = std::ceil(std::max(Distance(from.tip, to.tip), turned) / cell);
  double deepest = CutAt(cutter, to);
  for (int i = 1; i < pieces; ++i) {
    const TablePose pose{Lerp(from.tip, to.tip, i / pieces), std::lerp(from.degrees, to.degrees, i / pieces)};
    deepest = std::max(deepest, CutAt(cutter, pose));
  }
  return deepest;
}

double Bar::CutAt(const Cutter &cutter, const TablePose &pose) {
  const Vec3 tip = pose.tip - centre;
  if (tip.z >= greatest) return 0;
  const int from = std::max(static_cast<int>((pose.tip.x - cutter.Reach() - first) / cell), 0);
  const int to = std::min(static_cast<int>((pose.tip.x + cutter.Reach() - first) / cell) + 1, radii.columns - 1);
  const double reach = (std::abs(tip.y) + cutter.Reach()) / std::max(tip.z, 1e-9);
  const int aside = static_cast<int>(std::min(std::atan(reach), 1.5) * rows / kTwoPi) + 1;
  // Turning the table by A brings up what stands at A from the top, towards +Y.
  const double table = pose.degrees * kRadiansPerDegree;
  const int middle = static_cast<int>(std::lround(table * rows / kTwoPi));
  double deepest = 0;
  for (int row = middle - aside; row <= middle + aside; ++row) {
    const int turned = (row % rows + rows) % rows;
    for (int column = from; column <= to; ++column) {
      double &radius = radii.heights[std::size_t(turned) * radii.columns + column];
      if (radius <= std::max(tip.z, 0.0)) continue;
      const double along = first + column * cell - pose.tip.x;
      if (std::abs(along) >= cutter.Reach()) continue;
      const double entry = Entry(cutter, along, tip.y, AngleOf(row) - table, tip.z, radius);
      if (entry >= radius) continue;
      deepest = std::max(deepest, radius - entry);
      radius = entry;
    }
  }
  return deepest;
}
