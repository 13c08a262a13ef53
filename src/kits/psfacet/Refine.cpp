// Sides: a side has one number, 3 * triangle + corner. It runs from that corner to the next, anticlockwise, so Next and
// Previous stay within the triangle. Across(side) is the same line as the neighbour's side, which runs the other way;
// -1 at the rim. Link is the only place that writes Across, always both ways. Corners that two triangles share are
// stored in each, because where the plane repeats their places differ by a period.
//
// Three steps are taken over and over.
//
// Split cuts a side in its middle M, and Replace each of the two triangles along it:
//
//        C              C         The old triangle keeps its number and the first half, A M C. The new one, M B C,
//       / \            /|\        comes last in the list: its side 0 is the other half of the split side, 1 the outer
//      /   \    ->    / | \       side that was the old one's next, 2 the cut.
//     A --- B        A--M--B
//
// SplitTriangle puts a corner into a triangle's middle, and makes three.
//
// FlipIfBetter turns the common side of two triangles, A B, into C D. That is better when the angles at C and D, which
// face the side, come to more than a straight one: the triangles then get rounder, and since that can't go on for ever,
// flipping ends. IsBetter takes the sine of the sum of these angles, sin C cos D + cos C sin D, which is below 0 just
// then, from cross and dot products and without an arc function. The angles are those that the surface's bend gives
// (FaceMap::MetricAt), so the triangles come out long where the surface is straight and short across its bend.
#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

#include "kits/psfacet/FaceTriangles.h"
#include "kits/psfacet/Read.h"

namespace {

constexpr double kWidestSag = 0.08;    // of a side's length: it turns by no more than 0.6
constexpr double kLeastHeight = 1e-3;  // of a triangle whose middle is looked at, as a share of its longest side
constexpr double kLeastFold = 0.1, kWorst = 5;  // in tolerances: what is mended, and what can't be let pass
constexpr int kMostPasses = 200;
constexpr std::size_t kMostTriangles = 1'000'000;

class Refiner {
 public:
  Refiner(std::vector<FaceTriangle> &all, const FaceMap &on, double within, const AddPoint &add)
      : triangles(all), map(on), tolerance(within), addPoint(add) {}

  void Run() {
    for (int side = 0; side < Sides(); ++side) changed.push_back(side);
    Flip();
    if (!map.IsFlat()) Approach();
    for (int i = 0; i < std::ssize(triangles); ++i) {
      if (IsFolded(i, kWorst)) throw Tangled("a face folds over");
    }
  }

 private:
  int Sides() const { return static_cast<int>(3 * triangles.size()); }
  static int Next(int side) { return side % 3 == 2 ? side - 2 : side + 1; }
  static int Previous(int side) { return side % 3 == 0 ? side + 2 : side - 1; }
  Corner &At(int side) { return triangles[side / 3].corners[side % 3]; }
  int Across(int side) const { return triangles[side / 3].neighbours[side % 3]; }

  void Link(int side, int other) {
    triangles[side / 3].neighbours[side % 3] = other;
    if (other >= 0) triangles[other / 3].neighbours[other % 3] = side;
  }

  void Changed(int triangle) {
    for (int side = 3 * triangle; side < 3 * triangle + 3; ++side) changed.push_back(side);
    if (states.size() < triangles.size()) states.resize(triangles.size());
    states[triangle] = {};
    suspects.push_back(triangle);
  }

  // Splits until all lies close to the surface. That soon comes to an end, but for a rim that runs back on itself.
  void Approach() {
    states.resize(triangles.size());
    for (int i = 0; i < std::ssize(triangles); ++i) suspects.push_back(i);
    int passes = 0;
    while (passes++ < kMostPasses && (SplitSides() || SplitTriangles())) Flip();
    for (const int triangle : suspects) {
      for (int side = 3 * triangle; side < 3 * triangle + 3; ++side) {
        if (Across(side) >= 0 && !IsFine(side, kWorst)) throw Unbuildable("a face is too wild");
      }
    }
  }

  // Flips sides to make the triangles as round as can be. A length counts the more, the more the surface bends along
  // it.
  void Flip() {
    std::size_t most = 100 * changed.size() + 1000;
    while (!changed.empty() && most-- > 0) {
      const int side = changed.back();
      changed.pop_back();
      if (Across(side) >= 0) FlipIfBetter(side);
    }
    changed.clear();
  }

  void FlipIfBetter(int side) {
    const int other = Across(side);
    if (other / 3 == side / 3) return;
    const Corner a = At(side), b = At(Next(side)), c = At(Previous(side));
    Corner d = At(Previous(other));
    d.place += a.place - At(Next(other)).place;  // as seen from this triangle
    const gp_XY &pa = a.place, &pb = b.place, &pc = c.place, &pd = d.place;
    const double before = (pb - pa).Crossed(pc - pa) + (pa - pb).Crossed(pd - pb);
    const double least = 1e-9 * std::abs(before);
    if ((pd - pa).Crossed(pc - pa) <= least || (pb - pd).Crossed(pc - pd) <= least) return;
    if (!IsBetter(pa, pb, pc, pd)) return;

    // The first becomes a d c and the second d b c. Their common side is 1 of the first and 2 of the second.
    const int outer[4] = {Across(Next(side)), Across(Previous(side)), Across(Next(other)), Across(Previous(other))};
    const int first = side / 3, second = other / 3;
    triangles[first].corners = {a, d, c};
    triangles[second].corners = {d, b, c};
    // The outer sides may be those of the same two triangles, where these go all round.
    const auto moved = [&](int old) {
      if (old == Next(side)) return 3 * second + 1;
      if (old == Previous(side)) return 3 * first + 2;
      if (old == Next(other)) return 3 * first;
      return old == Previous(other) ? 3 * second : old;
    };
    Link(3 * first + 1, 3 * second + 2);
    Link(3 * second + 1, moved(outer[0]));
    Link(3 * first + 2, moved(outer[1]));
    Link(3 * first, moved(outer[2]));
    Link(3 * second, moved(outer[3]));
    Changed(first);
    Changed(second);
  }

  // Whether c and d should be joined in place of a and b.
  bool IsBetter(const gp_XY &a, const gp_XY &b, const gp_XY &c, const gp_XY &d) const {
    const FaceMap::Metric metric = map.MetricAt((a + b + c + d) * 0.25);
    const auto onSurface = [&](const gp_XY &step) {
      return gp_XY(metric.xx * step.X() + metric.xy * step.Y(), metric.yy * step.Y());
    };
    const gp_XY ca = onSurface(a - c), cb = onSurface(b - c), da = onSurface(a - d), db = onSurface(b - d);
    const double sum = ca.Crossed(cb) * da.Dot(db) + ca.Dot(cb) * db.Crossed(da);
    return sum < -1e-9 * std::sqrt(ca.SquareModulus() * cb.SquareModulus() * da.SquareModulus() * db.SquareModulus());
  }

  double Distance(const gp_XY &place, const gp_XYZ &ofMesh) const {
    const FaceMap::Local local = map.LocalAt(place);
    const gp_Vec normal = local.dx.Crossed(local.dy), off(local.place - ofMesh);
    const double length = normal.Magnitude();
    return length > 1e-9 ? std::abs(off.Dot(normal)) / length : off.Magnitude();
  }

  // Whether it lies within so many tolerances of the surface.
  bool IsFine(int side, double width) {
    const Corner &a = At(side), &b = At(Next(side));
    const double length = (b.onFace - a.onFace).Modulus();
    const double most = width * (length > tolerance ? std::min(tolerance, kWidestSag * length) : tolerance);
    const int pieces = 4 + map.WavesAlong(b.place - a.place);
    for (int i = 1; i < pieces; ++i) {
      const double share = double(i) / pieces;
      const gp_XY place = a.place * (1 - share) + b.place * share;
      if (Distance(place, a.onFace * (1 - share) + b.onFace * share) > most) return false;
    }
    return true;
  }

  bool SplitSides() {
    std::vector<int> bad, all = std::exchange(suspects, {});
    std::ranges::sort(all);
    all.erase(std::ranges::unique(all).begin(), all.end());
    for (const int triangle : all) {
      for (int side = 3 * triangle; side < 3 * triangle + 3; ++side) {
        const int other = Across(side);
        if (other < 0 || other / 3 == triangle || states[triangle].isFine[side % 3]) continue;
        if (IsFine(side, 1)) {
          states[triangle].isFine[side % 3] = states[other / 3].isFine[other % 3] = true;
        } else {
          bad.push_back(side);
        }
      }
    }
    // The longest first, and no triangle twice.
    std::ranges::sort(bad, std::greater(), [&](int side) { return (At(side).place - At(Next(side)).place).Modulus(); });
    isTouched.assign(triangles.size(), false);
    for (const int side : bad) {
      const std::size_t other = Across(side);
      if (isTouched[side / 3] || other / 3 >= isTouched.size() || isTouched[other / 3]) {
        suspects.push_back(side / 3);
        continue;
      }
      isTouched[side / 3] = isTouched[other / 3] = true;
      Split(side);
    }
    return !bad.empty();
  }

  void Split(int side) {
    const int other = Across(side);
    const Corner a = At(side), b = At(Next(side)), c = At(Previous(side));
    const Corner a2 = At(Next(other)), b2 = At(other), d = At(Previous(other));
    Corner middle = map.CornerAt(-1, (a.place + b.place) * 0.5);
    middle.point = addPoint(middle.onFace);
    Corner middle2 = middle;
    middle2.place = (a2.place + b2.place) * 0.5;
    Replace(side, middle, b, c);
    Replace(other, middle2, a2, d);
    const int half = Sides() - 6, otherHalf = Sides() - 3;
    Link(side, otherHalf);
    Link(half, other);
  }

  // Cuts a triangle from the middle of its side to the corner across. The far half is a new triangle, whose first side
  // is its piece of the side.
  void Replace(int side, const Corner &middle, const Corner &end, const Corner &across) {
    const int triangle = side / 3, added = static_cast<int>(triangles.size()), outer = Across(Next(side));
    triangles.push_back({{middle, end, across}, {-1, -1, -1}});
    At(Next(side)) = middle;
    Link(3 * added + 1, outer);
    Link(Next(side), 3 * added + 2);
    Changed(triangle);
    Changed(added);
    if (triangles.size() > kMostTriangles) throw Unbuildable("a face is too wild");
  }

  // Where the sides are fine, but the surface bulges between them or they have slid over each other.
  bool SplitTriangles() {
    bool any = false;
    for (int i = 0, count = static_cast<int>(triangles.size()); i < count; ++i) {
      const auto &[a, b, c] = triangles[i].corners;
      if (std::exchange(states[i].isSeen, true)) continue;
      if (a.point == b.point || b.point == c.point || c.point == a.point) continue;
      if (IsFolded(i, kLeastFold)) {
        const int side = LongestInnerSide(i);
        if (side < 0) continue;
        Split(side);
      } else if (const std::optional<gp_XY> place = IsNarrow(i) ? std::nullopt : BulgeOf(triangles[i])) {
        SplitTriangle(i, *place);
      } else {
        continue;
      }
      any = true;
    }
    return any;
  }

  // Where the surface is farthest from it, if that is too far.
  std::optional<gp_XY> BulgeOf(const FaceTriangle &triangle) const {
    const auto &[a, b, c] = triangle.corners;
    const int pieces = 3 + std::max({map.WavesAlong(b.place - a.place), map.WavesAlong(c.place - b.place),
                                     map.WavesAlong(a.place - c.place)});
    std::optional<gp_XY> bulge;
    double farthest = tolerance;
    for (int i = 1; i < pieces - 1; ++i) {
      for (int k = 1; i + k < pieces; ++k) {
        const double ofA = double(i) / pieces, ofB = double(k) / pieces, ofC = 1 - ofA - ofB;
        const gp_XY place = a.place * ofA + b.place * ofB + c.place * ofC;
        const double distance = Distance(place, a.onFace * ofA + b.onFace * ofB + c.onFace * ofC);
        if (distance <= farthest) continue;
        farthest = distance;
        bulge = place;
      }
    }
    return bulge;
  }

  // Whether its middle is no farther from the surface than its long side, or than its side at the rim.
  bool IsNarrow(int triangle) {
    const auto &[a, b, c] = triangles[triangle].corners;
    const double area = (b.place - a.place).Crossed(c.place - a.place);
    for (int side = 3 * triangle; side < 3 * triangle + 3; ++side) {
      const Corner &from = At(side), &to = At(Next(side));
      const double length = (to.place - from.place).Modulus();
      const double height =
          Across(side) < 0 ? 3 * (map.At((from.place + to.place) / 2) - (from.onFace + to.onFace) / 2).Modulus() : 0;
      if (area <= length * std::max({tolerance, kLeastHeight * length, height})) return true;
    }
    return false;
  }

  // Whether it shows its back, and is wider than so many tolerances.
  bool IsFolded(int triangle, double width) const {
    const auto &[a, b, c] = triangles[triangle].corners;
    const gp_XYZ ab = b.onFace - a.onFace, ac = c.onFace - a.onFace, across = ab.Crossed(ac);
    const double longest = std::sqrt(std::max({ab.SquareModulus(), ac.SquareModulus(), (ac - ab).SquareModulus()}));
    if (across.Modulus() <= tolerance * width * longest) return false;
    const FaceMap::Local local = map.LocalAt((a.place + b.place + c.place) / 3);
    return local.dx.Crossed(local.dy).XYZ().Dot(across) < 0;
  }

  int LongestInnerSide(int triangle) {
    int longest = -1;
    double most = tolerance;
    for (int side = 3 * triangle; side < 3 * triangle + 3; ++side) {
      const double length = (At(side).onFace - At(Next(side)).onFace).Modulus();
      if (Across(side) < 0 || Across(side) / 3 == triangle || length < most) continue;
      most = length;
      longest = side;
    }
    return longest;
  }

  void SplitTriangle(int triangle, const gp_XY &place) {
    Corner middle = map.CornerAt(-1, place);
    middle.point = addPoint(middle.onFace);
    const FaceTriangle old = triangles[triangle];
    const int second = static_cast<int>(triangles.size()), third = second + 1;
    triangles[triangle].corners[2] = middle;
    triangles.push_back({{old.corners[1], old.corners[2], middle}, {-1, -1, -1}});
    triangles.push_back({{old.corners[2], old.corners[0], middle}, {-1, -1, -1}});
    Link(3 * second, old.neighbours[1]);
    Link(3 * third, old.neighbours[2]);
    Link(3 * triangle + 1, 3 * second + 2);
    Link(3 * second + 1, 3 * third + 2);
    Link(3 * third + 1, 3 * triangle + 2);
    for (const int each : {triangle, second, third}) Changed(each);
  }

  std::vector<FaceTriangle> &triangles;
  const FaceMap &map;
  double tolerance;
  const AddPoint &addPoint;
  struct State {
    std::array<bool, 3> isFine{};  // sides that need no split
    bool isSeen = false;           // its middle
  };
  std::vector<State> states;    // of the triangles
  std::vector<int> changed;     // sides to look at for a flip
  std::vector<int> suspects;    // triangles to look at for a split
  std::vector<bool> isTouched;  // since the sides were looked at
};

}  // namespace

void Refine(std::vector<FaceTriangle> &triangles, const FaceMap &map, double tolerance, const AddPoint &addPoint) {
  Refiner(triangles, map, tolerance, addPoint).Run();
}
