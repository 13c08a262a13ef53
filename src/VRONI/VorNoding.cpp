// The builder of the diagram takes only segments that meet at their ends. All tests here are exact.
#include <algorithm>

#include "VRONI/VorDiagram.h"
#include "cfiles/base/host/appsup.h"

namespace {

constexpr int kMostRounds = 20;

std::int64_t Turn(const GridPoint &a, const GridPoint &b, const GridPoint &c) {
  return std::int64_t{b.x - a.x} * (c.y - a.y) - std::int64_t{b.y - a.y} * (c.x - a.x);
}

std::int64_t Along(const VorSegment &s, const GridPoint &point) {
  return std::int64_t{s.end.x - s.start.x} * (point.x - s.start.x) +
         std::int64_t{s.end.y - s.start.y} * (point.y - s.start.y);
}

bool AreOpposite(std::int64_t a, std::int64_t b) { return (a < 0 && b > 0) || (a > 0 && b < 0); }

// Whether the segment passes through the point's square of the grid. Segments that all but lie on one another so come
// to share their points, where cutting them at their crossings alone would go on for ever.
bool IsBetweenEnds(const GridPoint &point, const VorSegment &s) {
  const std::int64_t span = std::int64_t{std::abs(s.end.x - s.start.x)} + std::abs(s.end.y - s.start.y);
  if (2 * std::abs(Turn(s.start, s.end, point)) >= span) return false;
  return Along(s, point) > 0 && Along(s, point) < Along(s, s.end);
}

BoundingBox BoxOf(const VorSegment &s) {
  return cv_BoxOfTwoPoints({double(s.start.x), double(s.start.y), 0}, {double(s.end.x), double(s.end.y), 0});
}

// Keeps one of several segments between the same two points: a wall rather than an open side, and of walls the
// earliest. The order stays.
void DropRepeats(const std::vector<VorElement> &elements, std::vector<VorSegment> &segments) {
  struct Key {
    GridPoint low, high;
    bool openSide;
    int place;
    auto operator<=>(const Key &) const = default;
  };
  std::vector<Key> keys;
  for (const auto &[start, end, element] : segments) {
    keys.push_back({std::min(start, end), std::max(start, end), elements[element].openSide, int(keys.size())});
  }
  std::ranges::sort(keys);
  for (std::size_t i = 1; i < keys.size(); ++i) {
    VorSegment &segment = segments[keys[i].place];
    if (keys[i].low == keys[i - 1].low && keys[i].high == keys[i - 1].high) segment.end = segment.start;
  }
  std::erase_if(segments, [](const VorSegment &segment) { return segment.start == segment.end; });
}

struct Cut {
  int segment;
  std::int64_t along;
  GridPoint point;
  auto operator<=>(const Cut &) const = default;
};

class CutFinder {
 public:
  explicit CutFinder(const std::vector<VorSegment> &all) : segments(all) {}

  // The places where segments are to be cut, segment by segment, and in order along each.
  std::vector<Cut> Find() {
    const BoxIndex index = vor_IndexSegments(segments);
    for (int i = 0; i < std::ssize(segments); ++i) {
      index.ForEachOverlap(BoxOf(segments[i]), [&](int j) {
        if (j > i) Compare(i, j);
      });
    }
    std::ranges::sort(cuts);
    return std::move(cuts);
  }

 private:
  void Add(int i, const GridPoint &point) { cuts.push_back({i, Along(segments[i], point), point}); }

  void AddEndsOf(const VorSegment &other, int i) {
    for (const GridPoint &end : {other.start, other.end}) {
      if (IsBetweenEnds(end, segments[i])) Add(i, end);
    }
  }

  void Compare(int i, int j) {
    const VorSegment &a = segments[i], &b = segments[j];
    const std::int64_t before = Turn(b.start, b.end, a.start), behind = Turn(b.start, b.end, a.end);
    const std::size_t known = cuts.size();
    AddEndsOf(b, i);
    AddEndsOf(a, j);
    if (cuts.size() > known || !AreOpposite(before, behind)) return;
    if (!AreOpposite(Turn(a.start, a.end, b.start), Turn(a.start, a.end, b.end))) return;
    const double share = double(before) / (double(before) - double(behind));
    const auto between = [&](std::int32_t from, std::int32_t to) {
      return from + static_cast<std::int32_t>(std::lround(share * (to - from)));
    };
    const GridPoint crossing{between(a.start.x, a.end.x), between(a.start.y, a.end.y)};
    Add(i, crossing);
    Add(j, crossing);
  }

  const std::vector<VorSegment> &segments;
  std::vector<Cut> cuts;
};

std::vector<VorSegment> CutUp(const std::vector<VorSegment> &segments, const std::vector<Cut> &cuts) {
  std::vector<VorSegment> pieces;
  auto cut = cuts.begin();
  for (int i = 0; i < std::ssize(segments); ++i) {
    VorSegment rest = segments[i];
    for (; cut != cuts.end() && cut->segment == i; ++cut) {
      pieces.push_back({std::exchange(rest.start, cut->point), cut->point, rest.element});
    }
    pieces.push_back(rest);
  }
  return pieces;
}

}  // namespace

BoxIndex vor_IndexSegments(const std::vector<VorSegment> &segments) {
  std::vector<BoundingBox> boxes(segments.size());
  std::ranges::transform(segments, boxes.begin(), BoxOf);
  return BoxIndex(boxes);
}

// Cuts the segments where they meet, until there is nothing left to cut. A crossing is rounded to the grid, which bends
// both segments a little and may make new ones.
Status vor_NodeSegments(VorDiagram &diagram) {
  diagram.segments = diagram.stroked;
  for (int round = 0; round < kMostRounds; ++round) {
    DropRepeats(diagram.elements, diagram.segments);
    const std::vector<Cut> cuts = CutFinder(diagram.segments).Find();
    if (cuts.empty()) return Status::Ok;
    if (appsup_CheckAbort()) return Status::Aborted;
    diagram.segments = CutUp(diagram.segments, cuts);
  }
  return Status::AlgorithmFailed;
}
