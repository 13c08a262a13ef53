/*
 * Cuts the area inside the polygons into trapezoids by a sweep along x. Polygon sides and the
 * inner y cuts become lines, and FindStops gathers the x values where their order from bottom to
 * top can change. The ends of the lines are moved onto those stops and the lines sorted; from then
 * on their indices must stay as they are, since the pieces refer to them. Each strip between two
 * stops yields pairs of neighbouring lines, which lengthen a piece of the strip before or begin a
 * new one.
 */
#include "kits/nlib/trapezoids.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cv.h"

namespace {

// Beyond so many strips, or lines summed over them, the loops are a tangle that no design has.
constexpr std::size_t kMostStops = 2'000'000, kMostCrossings = 50'000'000;

using Lines = std::vector<SweepLine>;
using LinePairs = std::vector<std::pair<int, int>>;  // bottom and top

Lines LinesOf(const std::vector<std::vector<Vec3>> &polygons, const std::vector<double> &levels) {
  Lines lines;
  for (const std::vector<Vec3> &polygon : polygons) {
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      const Vec3 &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
      lines.push_back(a.x <= b.x ? SweepLine{a, b} : SweepLine{b, a});
    }
  }
  for (std::size_t i = 1; i + 1 < levels.size(); ++i) lines.push_back({{0, levels[i]}, {1, levels[i]}, false});
  return lines;
}

void AppendCrossing(const SweepLine &a, const SweepLine &b, std::vector<double> &xs) {
  const double from = std::max(a.left.x, b.left.x), to = std::min(a.right.x, b.right.x);
  if (from >= to) return;
  const double before = a.YAt(from) - b.YAt(from), after = a.YAt(to) - b.YAt(to);
  // Lines that only meet at `from` or `to` give 0 and no crossing, for the end of a line is a stop
  // anyway. A gap of 1 at the left and -3 at the right puts the crossing at 1 / (1 + 3), a quarter
  // of the way.
  if (before * after < 0) xs.push_back(std::lerp(from, to, before / (before - after)));
}

// Adds the x of every corner and crossing to the stops, sorts them, and merges those that are closer than `merge`.
Status FindStops(const Lines &lines, double merge, std::vector<double> &stops) {
  std::vector<BoundingBox> boxes;
  for (const SweepLine &line : lines) boxes.push_back(cv_BoxOfTwoPoints(line.left, line.right));
  const BoxIndex index(boxes);
  for (int i = 0; i < std::ssize(lines); ++i) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (stops.size() > kMostStops) return Status::NoSolution;
    stops.insert(stops.end(), {lines[i].left.x, lines[i].right.x});
    index.ForEachOverlap(boxes[i], [&](int other) {
      // Takes a pair once, from its lower index, and never a line with itself.
      if (other > i) AppendCrossing(lines[i], lines[other], stops);
    });
  }
  std::ranges::sort(stops);
  // A value is compared with the last one kept, so a run of close values doesn't shrink to one:
  // with a merge of 0.1, the values 0, 0.06 and 0.12 leave 0 and 0.12.
  stops.erase(std::unique(stops.begin(), stops.end(), [&](double a, double b) { return b - a < merge; }), stops.end());
  // The stop at 1 may have been merged into one just before it, but the sweep has to end at 1.
  stops.back() = 1;
  return Status::Ok;
}

// The last stop at or before x: 0.5 for 0.7 among 0, 0.5 and 1. Needs an x that isn't below the
// first stop.
double StopOf(double x, const std::vector<double> &stops) { return std::ranges::upper_bound(stops, x)[-1]; }

// Sorts the lines that cross a strip, with `x` in its middle, and pairs neighbours that have the inside between them.
LinePairs PairsAroundInside(const Lines &lines, double x, std::vector<int> &crossing) {
  std::ranges::sort(crossing, {}, [&](int line) { return std::pair(lines[line].YAt(x), line); });
  LinePairs pairs;
  bool inside = false;
  for (std::size_t i = 0; i + 1 < crossing.size(); ++i) {
    const SweepLine &bottom = lines[crossing[i]], &top = lines[crossing[i + 1]];
    // Only a boundary switches between inside and outside. With boundaries at 0.2 and 0.8 and a
    // dividing line at 0.5, the pairs are 0.2 to 0.5 and 0.5 to 0.8.
    inside = inside != bottom.isBoundary;
    if (inside && top.YAt(x) - bottom.YAt(x) > kZeroTolerance) pairs.emplace_back(crossing[i], crossing[i + 1]);
  }
  return pairs;
}

// Lengthens the piece that the same two lines had in the last strip, or begins one.
void AddStrip(const LinePairs &pairs, double left, double right, bool cut, std::vector<int> &pieceAbove,
              std::vector<Trapezoid> &pieces) {
  for (const auto &[bottom, top] : pairs) {
    int &last = pieceAbove[bottom];
    // Both sides are copies of the same stop, so they can be compared exactly.
    if (!cut && last >= 0 && pieces[last].top == top && pieces[last].right == left) {
      pieces[last].right = right;
    } else {
      last = int(pieces.size());
      pieces.push_back({left, right, bottom, top});
    }
  }
}

}  // namespace

Status nlib_SweepTrapezoids(const std::vector<std::vector<Vec3>> &polygons, const std::vector<double> (&cuts)[2],
                            double merge, Trapezoids &trapezoids) {
  Lines lines = LinesOf(polygons, cuts[1]);
  std::vector<double> stops = cuts[0], cutStops;
  QX_TRY(FindStops(lines, merge, stops));
  for (const double cut : cuts[0]) cutStops.push_back(StopOf(cut, stops));
  for (SweepLine &line : lines) {
    for (Vec3 *end : {&line.left, &line.right}) end->x = StopOf(end->x, stops);
  }
  std::ranges::sort(lines, {}, [](const SweepLine &line) { return line.left.x; });

  std::vector<Trapezoid> pieces;
  std::vector<int> crossing, pieceAbove(lines.size(), -1);
  std::size_t crossings = 0;
  for (int stop = 0, next = 0; stop + 1 < std::ssize(stops); ++stop) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const double left = stops[stop], right = stops[stop + 1];
    while (next < std::ssize(lines) && lines[next].left.x <= left) crossing.push_back(next++);
    // This also drops lines whose two ends fell on one stop; they are upright and must not be
    // paired.
    std::erase_if(crossing, [&](int line) { return lines[line].right.x <= left; });
    crossings += crossing.size();
    if (crossings > kMostCrossings) return Status::NoSolution;
    const LinePairs pairs = PairsAroundInside(lines, (left + right) / 2, crossing);
    AddStrip(pairs, left, right, std::ranges::binary_search(cutStops, left), pieceAbove, pieces);
  }
  trapezoids = {std::move(lines), std::move(pieces)};
  return Status::Ok;
}
