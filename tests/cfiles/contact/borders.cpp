/*
 * Follows the borders of an area that is known only through a yes or no test for points. Seeds
 * pick cells of a square lattice, and from a gate, a pair of neighbouring nodes with one inside
 * and one outside, the walk goes on until it meets a gate already passed. The middles of the gates
 * form a closed loop, which is then simplified. The set of passed gates is shared by all seeds, so
 * a border is followed once however many seeds lie on it.
 */
#include "cfiles/contact/borders.h"

#include <optional>
#include <set>

#include "cfiles/trace/TraceSimplify.h"

namespace {

// A crossing between two nodes is at most half a spacing, 0.2, from the middle of its gate; with
// 0.45 for simplifying, the sum stays below the tolerance.
constexpr double kSpacingShare = 0.4, kChordShare = 0.45;  // of the tolerance

struct Node {
  std::int64_t x = 0, y = 0;
  friend auto operator<=>(const Node &, const Node &) = default;
  Node operator+(Node other) const { return {x + other.x, y + other.y}; }
};

// Two neighbours of a square lattice between which the border passes.
struct Gate {
  Node inside, outside;
  friend auto operator<=>(const Gate &, const Gate &) = default;
};

struct Lattice {
  const AreaTest &isInside;
  double spacing;

  Vec3 PlaceOf(Node node) const { return Vec3{double(node.x), double(node.y), 0} * spacing; }
  Vec3 MiddleOf(const Gate &gate) const { return Midpoint(PlaceOf(gate.inside), PlaceOf(gate.outside)); }
  bool Holds(Node node) const { return isInside(PlaceOf(node)); }

  // In the cell of the point; none where the area is finer than the lattice, or only clips a side of the cell.
  std::optional<Gate> GateNear(const Vec3 &point) const {
    // At 2.3 spacings the rounded value is that of 1.8, so the lower node is 2.
    const Node low{std::llround(point.x / spacing - 0.5), std::llround(point.y / spacing - 0.5)};
    const Node corners[] = {low, low + Node{1, 0}, low + Node{1, 1}, low + Node{0, 1}};
    // The corners run counter-clockwise, and only a step from inside to outside counts, which
    // gives gates the same sense as Next.
    for (int i = 0, j = 3; i < 4; j = i++) {
      if (Holds(corners[j]) && !Holds(corners[i])) return Gate{corners[j], corners[i]};
    }
    return std::nullopt;
  }

  Gate Next(const Gate &gate) const {
    // With inside (0,0) and outside (1,0) the way ahead is (0,1): the area stays on the left.
    const Node ahead{gate.inside.y - gate.outside.y, gate.outside.x - gate.inside.x};
    const Node left = gate.inside + ahead, right = gate.outside + ahead;
    // Testing the right node first joins inside nodes that touch only diagonally.
    if (Holds(right)) return {right, gate.outside};
    return Holds(left) ? Gate{left, right} : Gate{gate.inside, left};
  }
};

Owned<Trace> LoopFrom(Gate gate, double z, const Lattice &lattice, std::set<Gate> &passed) {
  Owned<Trace> loop = ring_Create<TracePoint>();
  // The first gate must be new, as the caller ensures; otherwise the loop stays empty and has no
  // front to close with. The area must be bounded for the walk to end.
  for (; passed.insert(gate).second; gate = lattice.Next(gate)) {
    ring_Append(*loop, {.position = lattice.MiddleOf(gate) + kAxisZ * z});
  }
  ring_Append(*loop, loop->front());
  return loop;
}

}  // namespace

TraceList FollowBorders(const AreaTest &isInside, const TraceList &seeds, double tolerance) {
  const Lattice lattice{isInside, kSpacingShare * tolerance};
  std::set<Gate> passed;
  TraceList borders;
  for (const TraceListNode &node : seeds) {
    for (const TracePoint &seed : *node.trace) {
      const std::optional<Gate> gate = lattice.GateNear(seed.position);
      if (!gate || passed.contains(*gate)) continue;
      Owned<Trace> loop = LoopFrom(*gate, seed.position.z, lattice, passed);
      trace_Simplify(kChordShare * tolerance, *loop);
      trace_AppendToList(std::move(loop), borders);
    }
  }
  return borders;
}
