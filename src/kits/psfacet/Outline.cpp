#include "kits/psfacet/Outline.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

#include "kits/psfacet/Columns.h"
#include "kits/psfacet/Read.h"

namespace {

constexpr int kPiecesOfLine = 24;
constexpr double kLean = 1.0 / 64, kRounding = 1e-9;  // of the way round a surface
constexpr double kWidestTurned = 0.03;  // the area of a loop turned by its chords, as a share of its length squared

double Cross(const gp_XY &a, const gp_XY &b) { return a.Crossed(b); }

double AreaOf(const FaceLoop &loop) {
  double twice = 0;
  const gp_XY &origin = loop.corners.front().place;
  for (std::size_t i = 2; i < loop.corners.size(); ++i) {
    twice += Cross(loop.corners[i - 1].place - origin, loop.corners[i].place - origin);
  }
  return twice / 2;
}

double XOf(const Corner &corner) { return corner.place.X(); }
double YOf(const Corner &corner) { return corner.place.Y(); }

std::size_t LowestOf(const FaceLoop &loop) {
  return std::ranges::min_element(loop.corners, {}, YOf) - loop.corners.begin();
}

bool IsAround(const FaceLoop &loop, double period) { return std::abs(loop.advance.X()) > period / 2; }

// Whether a loop begins or ends where another one does but for rounding, or where a rim has a corner.
bool StandInLine(const FaceLoop &root, const std::vector<FaceLoop> &others, double period) {
  struct Mark {
    double x;
    bool isEnd;
  };
  std::vector<Mark> marks;
  const auto add = [&](const Corner &corner, bool isEnd) {
    const double x = corner.place.X();
    marks.push_back({x - period * std::floor(x / period), isEnd});
  };
  for (const Corner &corner : root.corners) add(corner, false);
  for (const FaceLoop &loop : others) {
    if (IsAround(loop, period)) {
      for (const Corner &corner : loop.corners) add(corner, false);
    } else {
      const auto [left, right] = std::ranges::minmax_element(loop.corners, {}, XOf);
      add(*left, true);
      add(*right, true);
    }
  }
  std::ranges::sort(marks, {}, &Mark::x);
  marks.push_back({marks.front().x + period, marks.front().isEnd});
  const auto coincide = [&](const Mark &a, const Mark &b) {
    return (a.isEnd || b.isEnd) && b.x - a.x <= kRounding * period;
  };
  return std::ranges::adjacent_find(marks, coincide) != marks.end();
}

double HeightOf(const FaceLoop &loop) {
  double sum = 0;
  for (const Corner &corner : loop.corners) sum += corner.place.Y();
  return sum / loop.corners.size();
}

void Raise(FaceLoop &loop, double by) {
  for (Corner &corner : loop.corners) corner.place += gp_XY(0, by);
}

// Joins loops to the root, in or above which they lie, by bridges. Each loop is joined by its lowest corner to what
// lies below, so it doesn't matter whether the plane repeats along x.
//
// Where loops stand in line but for the last bit, as rows of windows in a tube do, a bridge straight down would slip
// past a corner. For them the plane leans while the loops are joined: x grows with y. It leans so little between the
// lowest and the highest corner that the shortest way between the ends of a side still leads along the side, and not
// round the other way.
class Bridges {
 public:
  // The root's first node is 0.
  Bridges(double periodOfX, const FaceLoop &root, const std::vector<FaceLoop> &others)
      : period(periodOfX),
        lean(LeanFor(periodOfX, root, others)),
        rounding(lean > 0 ? kRounding * period : 0),
        columns(ColumnsFor(periodOfX, root, others)) {
    Add(root);
  }

  // Gives its first node.
  int Add(const FaceLoop &loop) {
    const int first = static_cast<int>(nodes.size()), count = static_cast<int>(loop.corners.size());
    for (int i = 0; i < count; ++i) {
      nodes.push_back({loop.corners[i], first + (i + count - 1) % count, first + (i + 1) % count, -1, first == 0});
    }
    for (int i = 0; i < count; ++i) Index(first + i);
    return first;
  }

  // The loop's lowest corner. Of several, the first along x: a leaning bridge from the last one would pass close by
  // what stands below.
  int JointOf(const FaceLoop &loop) const {
    std::size_t best = LowestOf(loop);
    const double low = YOf(loop.corners[best]) + rounding;
    for (std::size_t i = 0; lean > 0 && i < loop.corners.size(); ++i) {
      if (YOf(loop.corners[i]) <= low && XOf(loop.corners[i]) < XOf(loop.corners[best])) best = i;
    }
    return static_cast<int>(best);
  }

  // Joins the loop to those joined before it, by one of its lowest corners.
  void Join(int loop, int lowest) {
    const int to = Below(nodes[loop + lowest].corner.place);
    int node = loop;
    do {
      nodes[node].isJoined = true;
      node = nodes[node].next;
    } while (node != loop);
    Connect(to, loop + lowest);
  }

  // Notes that the sides which start at these nodes are one line, in opposite directions.
  void Pair(int side, int other) {
    nodes[side].twin = other;
    nodes[other].twin = side;
  }

  Outline Walk() const {
    std::vector<int> order(nodes.size());
    Outline outline;
    int node = 0;
    do {
      order[node] = static_cast<int>(outline.corners.size());
      outline.corners.push_back(nodes[node].corner);
      if (outline.corners.size() > 1) {
        gp_XY &place = outline.corners.back().place;
        place = PlaceAfter(outline.corners[outline.corners.size() - 2].place, place);
      }
      node = nodes[node].next;
    } while (node != 0);
    do {
      outline.twins.push_back(nodes[node].twin < 0 ? -1 : order[nodes[node].twin]);
      node = nodes[node].next;
    } while (node != 0);
    return outline;
  }

 private:
  struct Node {
    Corner corner;
    int previous, next, twin;
    bool isJoined;
  };

  static double LeanFor(double period, const FaceLoop &root, const std::vector<FaceLoop> &others) {
    if (period <= 0 || !StandInLine(root, others, period)) return 0;
    auto [low, high] = std::ranges::minmax(root.corners | std::views::transform(YOf));
    for (const FaceLoop &loop : others) {
      for (const Corner &corner : loop.corners) {
        low = std::min(low, YOf(corner));
        high = std::max(high, YOf(corner));
      }
    }
    return kLean * period / std::max(high - low, period);
  }

  static Columns ColumnsFor(double period, const FaceLoop &root, const std::vector<FaceLoop> &others) {
    std::size_t sides = root.corners.size();
    for (const FaceLoop &loop : others) sides += loop.corners.size();
    if (period > 0) return {0, period, true, sides};
    const auto [left, right] = std::ranges::minmax(root.corners | std::views::transform(XOf));
    return {left, right - left, false, sides};
  }

  // Enters the side that starts at the node into the columns.
  void Index(int node) {
    const gp_XY &from = nodes[node].corner.place;
    columns.Add(node, Across(from), Step(from, nodes[nodes[node].next].corner.place).X());
  }

  // The shortest way, around the surface if need be.
  gp_XY Step(const gp_XY &from, const gp_XY &to) const {
    const gp_XY step = to - from;
    return period > 0 ? gp_XY(std::remainder(Across(step), period), step.Y()) : step;
  }

  // Where the outline comes to a corner after `before`: the corner's own place, moved by whole periods.
  gp_XY PlaceAfter(const gp_XY &before, const gp_XY &place) const {
    const gp_XY step = Step(before, place);
    if (lean == 0) return before + step;
    const double x = before.X() + step.X() - lean * step.Y();
    // `x` only tells the period: a corner that the outline passes twice has the same place both times, to the last bit.
    return place + gp_XY(period * std::round((x - place.X()) / period), 0);
  }

  double Across(const gp_XY &place) const { return place.X() + lean * place.Y(); }

  // The corner to which a bridge from `place` downwards crosses nothing.
  int Below(const gp_XY &place) {
    int best = -1;
    gp_XY hit(0, -RealLast());
    for (const int i : columns.Find(Across(place), 0)) {
      const gp_XY &start = nodes[i].corner.place, &end = nodes[nodes[i].next].corner.place;
      const gp_XY from = Step(place, start);
      // To the last bit where the next side begins, or a bridge could slip through between them.
      gp_XY to = Step(place, end);
      if (period > 0) to += gp_XY(period * std::round((from.X() + Step(start, end).X() - to.X()) / period), 0);
      const bool isAbove = from.X() <= 0 && to.X() > 0;  // the face, and not what lies below the side
      if (!isAbove || !nodes[i].isJoined) continue;
      const double height = from.Y() - from.X() / (to.X() - from.X()) * (to.Y() - from.Y());
      if (height > 0 || height <= hit.Y()) continue;
      hit.SetY(height);
      best = from.Y() < to.Y() ? i : nodes[i].next;
    }
    return best < 0 ? Nearest(place) : FirstWithin(place, hit, best);
  }

  // A corner between the ray and `seen` hides that one. In a leaning plane those in line are equally steep but for
  // rounding, and the nearest hides the others.
  int FirstWithin(const gp_XY &place, const gp_XY &hit, int seen) {
    const gp_XY end = Step(place, nodes[seen].corner.place);
    const double side = end.X() < 0 ? -1 : 1;
    int best = seen;
    double least = RealLast();
    for (const int i : columns.Find(Across(place), end.X())) {
      const gp_XY at = Step(place, nodes[i].corner.place);
      const bool isInside = side * at.X() >= 0 && at.Y() < 0 && side * Cross(end, at) <= -end.Y() * rounding &&
                            side * Cross(hit - end, at - end) <= 0;
      if (!isInside || !nodes[i].isJoined || !Faces(i, -1 * at)) continue;
      const double slope = std::abs(at.X() / at.Y()), slack = -rounding / at.Y();
      if (slope > least + slack || (slope >= least - slack && at.Y() < Step(place, nodes[best].corner.place).Y())) {
        continue;
      }
      least = slope;
      best = i;
    }
    return best;
  }

  // Whether a direction leads from the corner into the face.
  bool Faces(int corner, const gp_XY &direction) const {
    const Node &node = nodes[corner];
    const gp_XY out = Step(node.corner.place, nodes[node.next].corner.place);
    const gp_XY in = Step(node.corner.place, nodes[node.previous].corner.place);
    const bool leftOfOut = Cross(out, direction) >= 0, rightOfIn = Cross(direction, in) >= 0;
    return Cross(out, in) > 0 ? leftOfOut && rightOfIn : leftOfOut || rightOfIn;
  }

  int Nearest(const gp_XY &place) const {
    const auto distance = [&](const Node &node) {
      return node.isJoined ? Step(place, node.corner.place).SquareModulus() : RealLast();
    };
    return static_cast<int>(std::ranges::min_element(nodes, {}, distance) - nodes.begin());
  }

  // Joins two nodes by a bridge that leads there and back, so both ends are needed twice.
  void Connect(int a, int b) {
    const int a2 = static_cast<int>(nodes.size()), b2 = a2 + 1;
    nodes.push_back({nodes[a].corner, b2, nodes[a].next, nodes[a].twin, true});
    nodes.push_back({nodes[b].corner, nodes[b].previous, a2, a, true});
    if (nodes[a].twin >= 0) nodes[nodes[a].twin].twin = a2;
    nodes[nodes[a].next].previous = a2;
    nodes[nodes[b].previous].next = b2;
    nodes[a].next = b;
    nodes[a].twin = b2;
    nodes[b].previous = a;
    for (const int node : {a, a2, b2}) Index(node);
  }

  std::vector<Node> nodes;
  double period, lean, rounding;  // the last two are 0 where the plane stands upright
  Columns columns;
};

class OutlineBuilder {
 public:
  OutlineBuilder(std::vector<FaceLoop> &all, const FaceMap &on, double within, const AddPoint &add)
      : loops(all), map(on), tolerance(within), addPoint(add), period(on.Period()) {}

  Outline Build() {
    const auto up = Around(1), down = Around(-1);
    if (up != loops.end() && down != loops.end()) return Above(Take(up));
    if (up != loops.end()) {
      const std::optional<double> pole = map.PoleAbove(HeightOf(*up));
      if (!pole) throw Unbuildable("a face has no upper end");
      loops.push_back(LineAt(*pole, *up));
      return Above(Take(Around(1)));
    }
    if (down != loops.end()) {
      const std::optional<double> pole = map.PoleBelow(HeightOf(*down));
      if (!pole) throw Unbuildable("a face has no lower end");
      return Above(LineAt(*pole, *down));
    }
    const auto largest = std::ranges::max_element(loops, {}, AreaOf);
    if (largest != loops.end() && AreaOf(*largest) > 0) return Above(Take(largest));
    if (loops.size() == 1 && IsNarrow(loops.front())) throw Tangled("a face is too narrow");
    return period.Y() > 0 ? Ring() : Ball();
  }

 private:
  using Place = std::vector<FaceLoop>::iterator;

  Place Around(int turns) {
    return std::find_if(loops.begin(), loops.end(), [&](const FaceLoop &loop) {
      return period.X() > 0 && std::lround(loop.advance.X() / period.X()) == turns;
    });
  }

  // Whether the loop is so narrow and long that the chords of its edges may have turned it. They don't turn a small
  // round rim, which then is a hole in a ball or a ring.
  bool IsNarrow(const FaceLoop &loop) const {
    double length = 0;
    gp_XY before = loop.corners.back().place;
    for (const Corner &corner : loop.corners) {
      length += (corner.place - before).Modulus();
      before = corner.place;
    }
    return std::abs(AreaOf(loop)) <= length * std::min(tolerance / 2, length * kWidestTurned);
  }

  FaceLoop Take(Place loop) {
    FaceLoop taken = std::move(*loop);
    loops.erase(loop);
    return taken;
  }

  // The outline that joins all other loops to the root. They lie above the root, or within it.
  Outline Above(const FaceLoop &root) {
    const double height = HeightOf(root);
    const bool isAround = IsAround(root, period.X());
    for (FaceLoop &loop : loops) {
      if (period.Y() == 0) break;
      const double turns = (height - HeightOf(loop)) / period.Y();
      Raise(loop, period.Y() * (isAround ? std::ceil(turns) : std::round(turns)));
    }
    Bridges bridges(period.X(), root, loops);
    JoinAll(bridges);
    return bridges.Walk();
  }

  void JoinAll(Bridges &bridges) {
    const auto lowest = [](const FaceLoop &loop) { return loop.corners[LowestOf(loop)].place.Y(); };
    std::ranges::sort(loops, {}, lowest);
    for (const FaceLoop &loop : loops) bridges.Join(bridges.Add(loop), bridges.JointOf(loop));
  }

  // A pole as a loop opposite to the given one, with a corner for each of its. Where that one runs back for a while, as
  // round a window that touches the rim, the pole doesn't.
  FaceLoop LineAt(double y, const FaceLoop &opposite) {
    FaceLoop line;
    const double start = opposite.corners[0].place.X();
    const int point = addPoint(map.At({start, y}));
    double farthest = 0;
    for (const Corner &corner : opposite.corners) {
      const double way = std::copysign(1, opposite.advance.X()) * (corner.place.X() - start);
      if (!line.corners.empty() && (way <= farthest || way >= period.X())) continue;
      farthest = way;
      line.corners.push_back(map.CornerAt(point, {corner.place.X(), y}));
    }
    std::ranges::reverse(line.corners);
    line.advance = -1 * opposite.advance;
    return line;
  }

  FaceLoop Line(double y, const std::vector<int> &points, bool rises) {
    FaceLoop line;
    const int count = static_cast<int>(points.size());
    for (int i = 0; i < count; ++i) {
      const int piece = rises ? i : count - i;
      line.corners.push_back(map.CornerAt(points[piece % count], {period.X() * piece / count, y}));
    }
    line.advance = {rises ? period.X() : -period.X(), 0};
    return line;
  }

  // The whole surface but some holes, from pole to pole.
  Outline Ball() {
    const std::optional<double> low = map.PoleBelow(0), high = map.PoleAbove(0);
    if (!low || !high || period.X() == 0) throw Unbuildable("a face has no end");
    const int bottom = addPoint(map.At({0, *low})), top = addPoint(map.At({0, *high}));
    loops.push_back(Line(*high, std::vector<int>(kPiecesOfLine, top), false));
    return Above(Line(*low, std::vector<int>(kPiecesOfLine, bottom), true));
  }

  // The same of a ring, which is cut open where it has no holes.
  Outline Ring() {
    const double cut = WidestGap();
    std::vector<int> points;
    for (int i = 0; i < kPiecesOfLine; ++i) points.push_back(addPoint(map.At({period.X() * i / kPiecesOfLine, cut})));
    for (FaceLoop &loop : loops) Raise(loop, period.Y() * std::ceil((cut - HeightOf(loop)) / period.Y()));
    Bridges bridges(period.X(), Line(cut, points, true), loops);
    const int top = bridges.Add(Line(cut + period.Y(), points, false));
    for (int i = 0; i < kPiecesOfLine; ++i) bridges.Pair(i, top + kPiecesOfLine - 1 - i);
    JoinAll(bridges);
    bridges.Join(top, 0);
    return bridges.Walk();
  }

  double WidestGap() const {
    std::vector<double> heights;
    for (const FaceLoop &loop : loops) {
      for (const Corner &corner : loop.corners) heights.push_back(corner.place.Y());
    }
    if (heights.empty()) return 0;
    for (double &y : heights) y -= period.Y() * std::floor(y / period.Y());
    std::ranges::sort(heights);
    heights.push_back(heights.front() + period.Y());
    double widest = 0, middle = 0;
    for (std::size_t i = 1; i < heights.size(); ++i) {
      if (heights[i] - heights[i - 1] <= widest) continue;
      widest = heights[i] - heights[i - 1];
      middle = (heights[i] + heights[i - 1]) / 2;
    }
    return middle;
  }

  std::vector<FaceLoop> &loops;
  const FaceMap &map;
  double tolerance;
  const AddPoint &addPoint;
  gp_XY period;
};

}  // namespace

Outline OutlineOf(std::vector<FaceLoop> loops, const FaceMap &map, double tolerance, const AddPoint &addPoint) {
  return OutlineBuilder(loops, map, tolerance, addPoint).Build();
}
