/*
 * Joins loose pieces by way of a graph in which each piece is an edge and meeting ends share a
 * vertex. Pieces too short to take part are set aside, the graph is built from the rest, and walks
 * collect its edges into paths. The paths then either replace the pieces or are copied into one
 * new trace. The visited marks on the edges persist between walks and keep a piece out of a second
 * chain, while a vertex's pathIndex is only set during a walk.
 */
#include "cfiles/trace/chains/TraceChains.h"

#include <algorithm>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/tracegraph.h"

namespace {

// Keeps the pieces that would have both ends at one vertex out of a list, and appends them again when it ends.
class ShortPiecesAside {
 public:
  ShortPiecesAside(double tolerance, TraceList &pieces) : list(pieces) {
    // The floor makes sure that pieces without length are set aside even for a tolerance of 0.
    const double longest = std::max(tolerance, kZeroTolerance);
    aside = bslist_RemoveIf([&](TraceListNode &piece) { return trace_GetLength(*piece.trace) <= longest; }, list);
  }
  ~ShortPiecesAside() { bslist_AppendList(std::move(aside), list); }

 private:
  TraceList &list;
  TraceList aside;
};

// The edge to walk next, and whether it must be turned round first. A step without an edge ends
// the walk.
struct Step {
  TraceGraphEdge *edge = nullptr;
  bool flip = false;

  explicit operator bool() const { return edge; }
};

// Prefers an edge that leaves the vertex, which keeps its direction. One that arrives here has to
// be flipped to lead away.
Step AnyWayOn(const TraceGraphVertex &vertex) {
  if (TraceGraphEdge *edge = tracegraph_FirstUnvisited(vertex.outgoing)) return {edge, false};
  return {tracegraph_FirstUnvisited(vertex.incoming), true};
}

struct ChainStarts {
  StartSearch freeEnds, branchings, anywhere;
};

// Free ends come first, so that an open chain is walked from its end and not split by a start in
// its middle. Branchings follow, and the last search takes what is left, such as a ring whose
// vertices all have degree 2.
Step tracegraph_FindChainStart(ChainStarts &starts) {
  const auto atFreeEnd = [](const TraceGraphVertex &v) { return v.Degree() == 1 ? AnyWayOn(v) : Step{}; };
  const auto atBranching = [](const TraceGraphVertex &v) { return v.Degree() > 2 ? AnyWayOn(v) : Step{}; };
  if (const Step step = starts.freeEnds.Next(atFreeEnd)) return step;
  if (const Step step = starts.branchings.Next(atBranching)) return step;
  return starts.anywhere.Next(AnyWayOn);
}

// A single unvisited edge leading away is taken as it runs. Otherwise, of two edges arriving here,
// one is the current edge, already marked visited, so the search finds the other, to be walked
// backwards. If that is visited too, the step is empty.
Step tracegraph_NextChainEdge(const TraceGraphEdge &current) {
  const TraceGraphVertex &vertex = *current.end;
  if (vertex.outgoing.size() == 1 && !vertex.outgoing[0]->visited) return {vertex.outgoing[0], false};
  if (vertex.incoming.size() == 2) return {tracegraph_FirstUnvisited(vertex.incoming), true};
  return {};
}

// A walk that runs into itself gives the closed part alone; what led there is free for later walks.
TraceGraphPath WalkChain(Step step) {
  TraceGraphPath path;
  int closesAt = kNotInPath;
  for (; step && closesAt == kNotInPath; step = tracegraph_NextChainEdge(*step.edge)) {
    if (step.flip) tracegraph_FlipEdge(*step.edge);
    step.edge->visited = true;
    // Records where in the path this vertex was left. The flip has to come before, since it
    // decides which vertex is the start.
    step.edge->start->pathIndex = static_cast<int>(path.size());
    path.push_back(step.edge);
    closesAt = step.edge->end->pathIndex;
  }
  // Runs over the whole path before the lead is cut off, as the vertices of the lead need
  // resetting too.
  for (TraceGraphEdge *edge : path) edge->start->pathIndex = kNotInPath;
  // If edges a, b, c, d are walked and d ends where b starts, closesAt is 1: a is released and b,
  // c, d remain.
  const int lead = std::max(closesAt, 0);
  for (int i = 0; i < lead; ++i) path[i]->visited = false;
  path.erase(path.begin(), path.begin() + lead);
  return path;
}

std::vector<TraceGraphPath> tracegraph_WalkChains(TraceGraph &graph) {
  std::vector<TraceGraphPath> paths;
  ChainStarts starts{StartSearch(graph), StartSearch(graph), StartSearch(graph)};
  while (const Step start = tracegraph_FindChainStart(starts)) paths.push_back(WalkChain(start));
  return paths;
}

// Finds the piece by address, not by its points. If its end is free, the walk starts there with
// the piece flipped. The step is empty when the piece was set aside as too short.
Step tracegraph_FindTraceStart(const Trace &trace, TraceGraph &graph) {
  for (TraceGraphEdge &edge : graph.edges) {
    if (&edge.trace() == &trace) return {&edge, edge.end->Degree() == 1};
  }
  return {};
}

// Loops that the chain runs into do not hold the start piece, and are passed over.
TraceGraphPath tracegraph_WalkChainThroughTrace(Step start) {
  // A loop found on the way stays visited, so the next walk cannot enter it again. Further walks
  // pass no flip, because the first has already turned the start piece if that was needed.
  TraceGraphPath path = WalkChain(start);
  while (!start.edge->visited) path = WalkChain({start.edge, false});
  return path;
}

Owned<Trace> CopyPath(const TraceGraphPath &path) {
  Owned<Trace> chain = ring_Create<TracePoint>();
  for (const TraceGraphEdge *edge : path) {
    Owned<Trace> copy = trace_Copy(edge->trace());
    // Turns the copy, so the piece in the list keeps its direction.
    if (edge->flipped) ring_Reverse(*copy);
    ring_Concat(std::move(copy), *chain);
  }
  return chain;
}

}  // namespace

void tracegraph_ResolveCrossings(double tolerance, TraceList &pieces) {
  // Declared before the graph and so destroyed after it: the short pieces return once the graph is
  // gone.
  const ShortPiecesAside aside(tolerance, pieces);
  TraceGraph graph = tracegraph_BuildHashedGraph(tolerance, pieces);
  tracegraph_PathsToTraces(tracegraph_WalkChains(graph), pieces);
}

void tracegraph_ChainThroughTrace(double tolerance, const Trace &trace, TraceList &pieces, TraceList &joined,
                                  PtrArray<Trace> &used) {
  // Emptied first, so that the early return below leaves both results empty.
  trace_FreeTraceList(joined);
  array_ClearPtrs(used);
  const ShortPiecesAside aside(tolerance, pieces);
  TraceGraph graph = tracegraph_BuildHashedGraph(tolerance, pieces);
  const Step start = tracegraph_FindTraceStart(trace, graph);
  if (!start) return;

  const TraceGraphPath path = tracegraph_WalkChainThroughTrace(start);
  trace_AppendToList(CopyPath(path), joined);
  for (const TraceGraphEdge *edge : path) array_AppendPtr(&edge->trace(), used);
}
