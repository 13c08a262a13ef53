/*
 * Builds a graph of directed edges from a list of traces and turns walked paths of edges back into
 * traces. Vertices are either merged after all pieces are in, or found through a point table while
 * the pieces are added. Edges and vertices point at each other, so a change to an edge's end has
 * to be made on both sides. The pieces stay in their list until their paths become traces, which
 * also clears `piece` in the edges used.
 */
#include "cfiles/trace/chains/tracegraph.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"

namespace {

TraceGraphVertex *AddVertex(const Vec3 &position, TraceGraph &graph) {
  TraceGraphVertex *vertex = bslist_Append(MakeOwned<TraceGraphVertex>(), graph.vertices);
  vertex->position = position;
  return vertex;
}

void Attach(TraceGraphEdge &edge) {
  edge.start->outgoing.push_back(&edge);
  edge.end->incoming.push_back(&edge);
}

// The edges are redirected as well as listed, so that none refers to `merged` when it is freed.
// Appending keeps the lists oldest first, because vertices are merged in order of age.
void Absorb(const TraceGraphVertex &merged, TraceGraphVertex &vertex) {
  for (TraceGraphEdge *edge : merged.incoming) edge->end = &vertex;
  for (TraceGraphEdge *edge : merged.outgoing) edge->start = &vertex;
  vertex.incoming.insert(vertex.incoming.end(), merged.incoming.begin(), merged.incoming.end());
  vertex.outgoing.insert(vertex.outgoing.end(), merged.outgoing.begin(), merged.outgoing.end());
}

// `vertices` are those of the table's points.
TraceGraphVertex *tracegraph_FindOrAddVertex(const Vec3 &point, PointHash &table,
                                             std::vector<TraceGraphVertex *> &vertices, TraceGraph &graph) {
  const int index = table.FindOrAdd(point);
  if (index == std::ssize(vertices)) vertices.push_back(AddVertex(point, graph));
  // The vertex follows the latest end, and the table must follow too, or later lookups would
  // compare with the old place. At a tolerance of 0.1, ends at x = 0, 0.08 and 0.16 thus share one
  // vertex.
  if (vertices[index]->position != point) {
    vertices[index]->position = point;
    table.Move(index, point);
  }
  return vertices[index];
}

// Moves the edge's points behind those of `joined`, and its node out of the list.
void tracegraph_JoinEdges(TraceGraphEdge &edge, Owned<Trace> &joined, TraceList &pieces) {
  const Owned<TraceListNode> piece = bslist_Remove(std::exchange(edge.piece, nullptr), pieces);
  if (edge.flipped) ring_Reverse(*piece->trace);
  if (joined) {
    ring_Concat(std::move(piece->trace), *joined);
  } else {
    joined = std::move(piece->trace);
  }
}

}  // namespace

void tracegraph_BuildGraph(TraceList &pieces, TraceGraph &graph, PieceSet set) {
  for (TraceListNode &piece : pieces) {
    TraceGraphVertex *start = AddVertex(trace_FirstPosition(*piece.trace), graph);
    TraceGraphVertex *end = AddVertex(trace_LastPosition(*piece.trace), graph);
    Attach(darray_Append({start, end, &piece, set}, graph.edges));
  }
}

void tracegraph_MergeVertices(double tolerance, TraceGraph &graph) {
  PointHash table(tolerance, PointMatch::DistanceXY, graph.edges.size());
  std::vector<TraceGraphVertex *> kept;
  for (TraceGraphVertex *next = graph.vertices.head; next;) {
    // The next vertex is fetched first, because this one may be freed below.
    TraceGraphVertex *vertex = std::exchange(next, bslist_Next(next, graph.vertices));
    // Kept vertices do not move: at a tolerance of 0.1, ends at x = 0, 0.08 and 0.16 give two
    // vertices, at 0 and 0.16.
    const int index = table.FindOrAdd(vertex->position);
    if (index == std::ssize(kept)) {
      kept.push_back(vertex);
    } else {
      Absorb(*bslist_Remove(vertex, graph.vertices), *kept[index]);
    }
  }
}

TraceGraph tracegraph_BuildHashedGraph(double tolerance, TraceList &pieces) {
  TraceGraph graph;
  PointHash table(std::max(tolerance, kPointTolerance), PointMatch::Distance);
  std::vector<TraceGraphVertex *> vertices;
  for (TraceListNode &piece : pieces) {
    TraceGraphVertex *start = tracegraph_FindOrAddVertex(trace_FirstPosition(*piece.trace), table, vertices, graph);
    TraceGraphVertex *end = tracegraph_FindOrAddVertex(trace_LastPosition(*piece.trace), table, vertices, graph);
    Attach(darray_Append({start, end, &piece}, graph.edges));
  }
  return graph;
}

void tracegraph_FlipEdge(TraceGraphEdge &edge) {
  // The edge leaves both lists before the swap, while its ends still lead to them. Attaching puts
  // it last in the new lists, so no caller may be iterating over any of these.
  std::erase(edge.start->outgoing, &edge);
  std::erase(edge.end->incoming, &edge);
  std::swap(edge.start, edge.end);
  edge.flipped = !edge.flipped;
  Attach(edge);
}

void tracegraph_PathsToTraces(const std::vector<TraceGraphPath> &paths, TraceList &pieces) {
  for (const TraceGraphPath &path : paths) {
    // Made before any piece of the path leaves the list, so a failed allocation here loses no
    // points.
    Owned<TraceListNode> node = MakeOwned<TraceListNode>();
    for (TraceGraphEdge *edge : path) tracegraph_JoinEdges(*edge, node->trace, pieces);
    bslist_Append(std::move(node), pieces);
  }
}

TraceGraphEdge *tracegraph_FirstUnvisited(const std::vector<TraceGraphEdge *> &edges) {
  const auto found = std::find_if(edges.begin(), edges.end(), [](const TraceGraphEdge *e) { return !e->visited; });
  return found == edges.end() ? nullptr : *found;
}
