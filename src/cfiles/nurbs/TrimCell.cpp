#include "cfiles/nurbs/TrimCell.h"

#include <numeric>

namespace {

// Trim curves that are meant to run along a side of the range miss it by rounding in the system that wrote them.
constexpr double kOnSideShare = 1e-7;

// A stretch of a polygon inside a half, from the line back to the line.
struct Run {
  // Where it is on the line, then how fast it moves along the line when it leaves it: the order a hair inside the half.
  using Place = std::pair<double, double>;

  TrimPolygon points;
  Place entry, exit;
};

struct Half {
  int axis;
  double at;
  double side;  // -1 or 1

  bool Holds(const Vec3 &point) const { return (point[axis] - at) * side > 0; }

  // From the lower end, so that both halves find the same.
  Vec3 Crossing(const Vec3 &inside, const Vec3 &outside) const {
    if (outside[axis] == at) return outside;
    const Vec3 &a = side < 0 ? inside : outside, &b = side < 0 ? outside : inside;
    Vec3 point;
    point[axis] = at;
    point[1 - axis] = std::lerp(a[1 - axis], b[1 - axis], (at - a[axis]) / (b[axis] - a[axis]));
    return point;
  }

  Run::Place AddCrossing(const Vec3 &inside, const Vec3 &outside, Run &run) const {
    run.points.push_back(Crossing(inside, outside));
    const Vec3 inwards = inside - outside;
    return {run.points.back()[1 - axis], inwards[1 - axis] / std::abs(inwards[axis])};
  }

  // Appends the runs of the polygon inside this half. `start` must be a corner outside, so that no run is split there.
  void AppendRuns(const TrimPolygon &polygon, std::size_t start, std::vector<Run> &runs) const {
    const Vec3 *from = &polygon[start];
    for (std::size_t step = 1; step <= polygon.size(); ++step) {
      const Vec3 &to = polygon[(start + step) % polygon.size()];
      if (Holds(to)) {
        if (!Holds(*from)) {
          Run &run = runs.emplace_back();
          run.points.reserve(std::min<std::size_t>(polygon.size() + 2, 8));
          run.entry = AddCrossing(to, *from, run);
        }
        runs.back().points.push_back(to);
      } else if (Holds(*from)) {
        runs.back().exit = AddCrossing(*from, to, runs.back());
      }
      from = &to;
    }
  }
};

std::vector<int> OrderBy(Run::Place Run::*place, const std::vector<Run> &runs) {
  std::vector<int> order(runs.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::sort(order, {}, [&](int run) { return runs[run].*place; });
  return order;
}

// Joins the runs into closed polygons. Along the line, the n-th exit leads to the n-th entry.
void JoinRuns(std::vector<Run> runs, std::vector<TrimPolygon> &polygons) {
  if (runs.size() == 1) return polygons.push_back(std::move(runs[0].points));
  const std::vector<int> exits = OrderBy(&Run::exit, runs), entries = OrderBy(&Run::entry, runs);
  std::vector<int> next(runs.size());
  for (std::size_t i = 0; i < runs.size(); ++i) next[exits[i]] = entries[i];
  for (std::size_t first = 0; first < runs.size(); ++first) {
    TrimPolygon joined;
    for (int run = int(first); !runs[run].points.empty(); run = next[run]) {
      joined.insert(joined.end(), runs[run].points.begin(), runs[run].points.end());
      runs[run].points.clear();
    }
    if (!joined.empty()) polygons.push_back(std::move(joined));
  }
}

// Polygons that are wholly inside move out of the cell.
TrimCell TakeHalf(const Half &half, TrimCell &cell) {
  TrimCell part{cell.range};
  (half.side < 0 ? part.range.max : part.range.min)[half.axis] = half.at;
  std::vector<Run> runs;
  for (TrimPolygon &polygon : cell.polygons) {
    const auto outside = std::ranges::find_if(polygon, [&](const Vec3 &point) { return !half.Holds(point); });
    if (outside != polygon.end()) {
      half.AppendRuns(polygon, outside - polygon.begin(), runs);
    } else if (!polygon.empty()) {
      part.polygons.push_back(std::exchange(polygon, {}));
    }
  }
  JoinRuns(std::move(runs), part.polygons);
  return part;
}

Vec3 IntoRange(Vec3 point, const BoundingBox &range) {
  for (const int axis : {0, 1}) {
    const double margin = bbox_Size(range)[axis] * kOnSideShare;
    if (point[axis] < range.min[axis] + margin) point[axis] = range.min[axis];
    if (point[axis] > range.max[axis] - margin) point[axis] = range.max[axis];
  }
  return InXY(point);
}

}  // namespace

TrimPolygon trim_PolygonOf(const Trace &loop) {
  TrimPolygon polygon;
  for (const TracePoint &point : loop) polygon.push_back(point.position);
  if (polygon.size() > 1 && polygon.front() == polygon.back()) polygon.pop_back();
  return polygon;
}

double trim_SignedArea(const TrimPolygon &polygon) {
  double twice = 0;
  for (std::size_t i = 2; i < polygon.size(); ++i)
    twice += CrossXY(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
  return twice / 2;
}

// Areas that cancel lie in different places, so their moments do not.
bool trim_Encloses(double area, const TrimPolygon &polygon) {
  if (std::abs(trim_SignedArea(polygon)) > area) return true;
  Vec3 moment;
  for (std::size_t i = 2; i < polygon.size(); ++i) {
    const Vec3 a = polygon[i - 1] - polygon[0], b = polygon[i] - polygon[0];
    moment += (a + b) * (CrossXY(a, b) / 6);
  }
  const double width = polygon.empty() ? 0 : LengthXY(bbox_Size(trim_BoxOf(polygon)));
  return LengthXY(moment) > std::max(area, Square(width) * kSamePlaceShare) * width;
}

BoundingBox trim_BoxOf(const TrimPolygon &polygon) {
  BoundingBox box;
  for (const Vec3 &point : polygon) bbox_AddPoint(box, point);
  return box;
}

TrimCell trim_WholeCell(const BoundingBox &range) {
  return {range, {{range.min, {range.max.x, range.min.y}, range.max, {range.min.x, range.max.y}}}};
}

TrimCell trim_CellOfLoops(const BoundingBox &range, const TraceList &loops) {
  TrimCell cell{range};
  for (const TraceListNode &node : loops) {
    TrimPolygon polygon = trim_PolygonOf(*node.trace);
    for (Vec3 &point : polygon) point = IntoRange(point, range);
    if (polygon.size() >= 3) cell.polygons.push_back(std::move(polygon));
  }
  return cell;
}

std::array<TrimCell, 2> trim_Halve(TrimCell cell, int axis, double at, double snap) {
  for (TrimPolygon &polygon : cell.polygons) {
    for (Vec3 &point : polygon) {
      if (std::abs(point[axis] - at) <= snap) point[axis] = at;
    }
  }
  return {TakeHalf({axis, at, -1}, cell), TakeHalf({axis, at, 1}, cell)};
}
