#include "cfiles/nurbs/LeafTriangles.h"

#include <algorithm>
#include <limits>

#include "cfiles/mesh/TRI.h"
#include "cfiles/nurbs/TrimCell.h"

namespace {

using Vertices = std::vector<FaceVertex>;
using Side = std::pair<int, int>;

constexpr std::size_t kMostCorners = 512;  // all here takes their square; only a tangle leaves so many in a leaf
constexpr double kNoEar = std::numeric_limits<double>::infinity();

// How far the point is to the left of the line from a to b, times that line's length.
double LeftOfLine(const Vec3 &point, const Vec3 &a, const Vec3 &b) { return CrossXY(b - a, point - a); }

bool RepeatsCorner(const std::vector<CornerRing> &rings) {
  CornerRing all;
  for (const CornerRing &ring : rings) all.insert(all.end(), ring.begin(), ring.end());
  std::ranges::sort(all);
  return std::ranges::adjacent_find(all) != all.end();
}

// Without those that are also run the other way.
std::vector<Side> SidesOf(const std::vector<CornerRing> &rings) {
  std::vector<Side> sides;
  for (const CornerRing &ring : rings) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
      const int from = ring[i], to = ring[(i + 1) % ring.size()];
      if (const auto back = std::ranges::find(sides, Side{to, from}); back != sides.end()) {
        sides.erase(back);
      } else if (from != to) {
        sides.emplace_back(from, to);
      }
    }
  }
  return sides;
}

// Finds the side that goes on from `last` with the sharpest turn to the left: no other side lies in the corner between
// the two.
std::vector<Side>::iterator NextSide(const Side &last, std::vector<Side> &sides, const Vertices &vertices) {
  const Vec3 &corner = vertices[last.second].share, back = vertices[last.first].share - corner;
  return std::ranges::min_element(sides, {}, [&](const Side &side) {
    if (side.first != last.second) return kNoEar;
    const Vec3 out = vertices[side.second].share - corner;
    const double angle = std::atan2(CrossXY(out, back), DotXY(out, back));
    return angle > 0 ? angle : angle + kTwoPi;
  });
}

std::vector<CornerRing> Relinked(const std::vector<CornerRing> &rings, const Vertices &vertices) {
  std::vector<Side> sides = SidesOf(rings);
  std::vector<CornerRing> linked;
  while (!sides.empty()) {
    const Side first = sides.front();
    CornerRing &ring = linked.emplace_back();
    Side last = first;
    do {
      const auto next = NextSide(last, sides, vertices);
      last = *next;
      sides.erase(next);
      ring.push_back(last.first);
    } while (last != first);
  }
  return linked;
}

// Takes the ear with the shortest diagonal, again and again.
class EarClipper {
 public:
  EarClipper(const CornerRing &ring, const Vertices &all) : vertices(all) {
    corners.reserve(ring.size());
    for (const int number : ring) corners.push_back({number, all[number].share});
    RateAll();
  }

  void Run(std::vector<int> &triples) {
    for (bool fresh = true; corners.size() >= 3;) {
      const int best = int(std::ranges::min_element(corners, {}, &Corner::diagonal) - corners.begin());
      if (corners[best].diagonal == kNoEar) {
        if (fresh && !RemoveSpike()) return;
        RateAll();
        fresh = true;
      } else if (IsBlocked(best)) {
        corners[best].diagonal = kNoEar;
      } else {
        triples.insert(triples.end(), {At(best - 1).number, At(best).number, At(best + 1).number});
        Remove(best);
        fresh = false;
      }
    }
  }

 private:
  struct Corner {
    int number;
    Vec3 share;
    double diagonal = kNoEar;  // in space, squared
  };

  Corner &At(int index) { return corners[(index + corners.size()) % corners.size()]; }

  // Whether its triangle is counter-clockwise (1), clockwise (-1), or without width.
  int TurnAt(int index) {
    const Vec3 &a = At(index - 1).share, &b = At(index).share, &c = At(index + 1).share;
    const double twiceArea = LeftOfLine(c, a, b);
    const double longest = std::max({DotXY(b - a, b - a), DotXY(c - b, c - b), DotXY(c - a, c - a)});
    return Square(twiceArea) <= Square(kNoWidth) * longest ? 0 : twiceArea > 0 ? 1 : -1;
  }

  void Rate(int index) {
    const Vec3 diagonal = vertices[At(index + 1).number].position - vertices[At(index - 1).number].position;
    At(index).diagonal = TurnAt(index) > 0 ? Dot(diagonal, diagonal) : kNoEar;
  }

  void RateAll() {
    for (int i = 0; i < std::ssize(corners); ++i) Rate(i);
  }

  // Whether another corner lies in or on the triangle of this corner and its neighbours.
  bool IsBlocked(int index) {
    const Corner &a = At(index - 1), &b = At(index), &c = At(index + 1);
    const auto isBehind = [](const Vec3 &point, const Vec3 &from, const Vec3 &to) {
      const double left = LeftOfLine(point, from, to);
      return left >= 0 || Square(left) <= Square(kNoWidth) * DotXY(to - from, to - from);
    };
    BoundingBox box = tri_Box({a.share, b.share, c.share});
    bbox_ExpandBy(box, kNoWidth);
    return std::ranges::any_of(corners, [&](const Corner &other) {
      return bbox_ContainsPoint2D(other.share, box) && other.number != a.number && other.number != b.number &&
             other.number != c.number && isBehind(other.share, c.share, a.share) &&
             isBehind(other.share, a.share, b.share) && isBehind(other.share, b.share, c.share);
    });
  }

  void Remove(int index) {
    corners.erase(corners.begin() + index);
    Rate(index - 1);
    Rate(index);
  }

  bool RemoveSpike() {
    for (int i = 0; i < std::ssize(corners); ++i) {
      if (TurnAt(i) != 0 || DotXY(At(i - 1).share - At(i).share, At(i + 1).share - At(i).share) < 0) continue;
      Remove(i);
      return true;
    }
    return false;
  }

  // Well above rounding, and well below the distance between two places.
  static constexpr double kNoWidth = kSamePlaceShare / 1000;

  const Vertices &vertices;
  std::vector<Corner> corners;
};

double SignedArea(const CornerRing &ring, const Vertices &vertices) {
  double twice = 0;
  for (std::size_t i = 2; i < ring.size(); ++i) {
    twice += LeftOfLine(vertices[ring[i]].share, vertices[ring[0]].share, vertices[ring[i - 1]].share);
  }
  return twice / 2;
}

}  // namespace

void leaf_Triangulate(std::vector<CornerRing> rings, const std::vector<FaceVertex> &vertices,
                      std::vector<int> &triples) {
  std::size_t count = 0;
  for (const CornerRing &ring : rings) count += ring.size();
  if (count > kMostCorners) return;
  if (RepeatsCorner(rings)) rings = Relinked(rings, vertices);
  for (const CornerRing &ring : rings) {
    if (SignedArea(ring, vertices) > 0) EarClipper(ring, vertices).Run(triples);
  }
}
