/*
 * Walks the borders of an area of grid nodes and gives each as a closed loop of edges. The spans
 * are first painted into a grid of states, then each span's lower edge is tried as a start. The
 * states also record which lower edges were walked, so one outliner serves one outline.
 */
#include "cfiles/strategies/field/AreaOutline.h"

namespace {

class Outliner {
 public:
  explicit Outliner(const FieldArea &outlined)
      : area(outlined),
        rows(area.high.j - area.low.j + 3),
        states(std::size_t(area.high.i - area.low.i + 3) * rows, State::Outside) {
    for (const FieldSpan &span : area.spans) {
      std::fill_n(&StateOf({span.column, span.firstRow}), span.lastRow - span.firstRow + 1, State::Inside);
    }
  }

  // The loop that passes below a span. Empty if none does, or if that loop has been walked. Every loop passes below
  // some span.
  EdgeLoop LoopBelow(const FieldSpan &span) {
    EdgeLoop loop;
    BorderEdge edge{{span.column, span.firstRow}, {span.column, span.firstRow - 1}};
    if (Holds(edge.outside)) return loop;
    for (;; edge = Next(edge)) {
      const bool isBelow = edge.outside.j < edge.inside.j;
      // A passed mark ends the walk back at its start, and leaves the loop empty for a later span
      // on the same border.
      if (isBelow && std::exchange(StateOf(edge.inside), State::PassedBelow) == State::PassedBelow) return loop;
      loop.push_back(edge);
    }
  }

 private:
  enum class State : std::uint8_t { Outside, Inside, PassedBelow };

  State &StateOf(MapNode node) { return states[std::size_t(node.i - area.low.i + 1) * rows + node.j - area.low.j + 1]; }
  bool Holds(MapNode node) { return StateOf(node) != State::Outside; }

  // Going right in i below the area, inside (4,7) and outside (4,6) give left (5,7) and right
  // (5,6). If only the right one is held, the nodes touch diagonally, which joins them under Eight
  // alone.
  BorderEdge Next(const BorderEdge &edge) {
    const int di = edge.inside.j - edge.outside.j, dj = edge.outside.i - edge.inside.i;
    const MapNode left{edge.inside.i + di, edge.inside.j + dj}, right{edge.outside.i + di, edge.outside.j + dj};
    if (Holds(right) && (Holds(left) || area.neighbours == Neighbours::Eight)) return {right, edge.outside};
    return Holds(left) ? BorderEdge{left, right} : BorderEdge{edge.inside, left};
  }

  const FieldArea &area;
  const int rows;
  std::vector<State> states;  // of the area's box and a node round it
};

}  // namespace

std::vector<EdgeLoop> path_OutlineArea(const FieldArea &area, WhichLoops which) {
  Outliner outliner(area);
  std::vector<EdgeLoop> loops;
  for (const FieldSpan &span : area.spans) {
    EdgeLoop loop = outliner.LoopBelow(span);
    if (!loop.empty()) loops.push_back(std::move(loop));
    // Relies on the first span bordering the outer loop.
    if (which == WhichLoops::Outer) break;
  }
  return loops;
}
