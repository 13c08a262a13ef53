// The graph of loose pieces: its edges are traces, its vertices the places where their ends meet. It is what the walks
// of TraceLoops.h, TraceChains.h and PassLink.h have in common, and lives only inside one of their calls.
//
// A graph borrows the list nodes of its pieces and frees all else by itself.
#pragma once

#include <vector>

#include "cfiles/base/containers/darray.h"
#include "cfiles/trace/near/pointhash.h"
#include "cfiles/trace/trace.h"

struct TraceGraphEdge;

// Edges, each of which starts where the one before ends.
using TraceGraphPath = std::vector<TraceGraphEdge *>;
inline constexpr int kNotInPath = -1;

struct TraceGraphVertex : ListNode<TraceGraphVertex> {
  Vec3 position;
  std::vector<TraceGraphEdge *> incoming, outgoing;  // oldest first
  int pathIndex = kNotInPath;                        // of the edge that leaves it in the chain being walked

  int Degree() const { return static_cast<int>(incoming.size() + outgoing.size()); }
};

enum class PieceSet { Pass = 0, Boundary = 1 };

struct TraceGraphEdge {
  TraceGraphVertex *start = nullptr, *end = nullptr;  // in the direction of the walk
  TraceListNode *piece = nullptr;
  PieceSet set = PieceSet::Pass;
  int pathIndex = kNotInPath;  // in the loop being walked
  bool visited = false;
  bool flipped = false;  // the edge runs against its trace

  Trace &trace() const { return *piece->trace; }
};

struct TraceGraph {
  List<TraceGraphVertex> vertices;  // oldest first
  DArray<TraceGraphEdge> edges;
};

// Adds the pieces, each with two vertices of its own.
void tracegraph_BuildGraph(TraceList &pieces, TraceGraph &graph, PieceSet set = PieceSet::Pass);
// Every vertex goes into the oldest remaining one within the tolerance, seen from above.
void tracegraph_MergeVertices(double tolerance, TraceGraph &graph);
// Merges while it builds: in space, and at least within kPointTolerance. A vertex lies at the last end that came to it.
TraceGraph tracegraph_BuildHashedGraph(double tolerance, TraceList &pieces);

// Turns the edge round; its trace stays as it is.
void tracegraph_FlipEdge(TraceGraphEdge &edge);

// Replaces the pieces of each path by one trace, in a new node at the end of their list. A seam keeps both its points.
// The edges of the paths are spent afterwards. Should memory run out, the list still holds every point once.
void tracegraph_PathsToTraces(const std::vector<TraceGraphPath> &paths, TraceList &pieces);

// Null when there is none.
TraceGraphEdge *tracegraph_FirstUnvisited(const std::vector<TraceGraphEdge *> &edges);

// Finds where the next walk starts. A vertex that had no start to offer never has one later, so all the searches of one
// graph together look at each vertex once.
class StartSearch {
 public:
  explicit StartSearch(const TraceGraph &graph) : vertices(graph.vertices), vertex(graph.vertices.head) {}

  // What `offer(vertex)` gives for the first vertex for which that is not null or false.
  template <class Offer>
  auto Next(Offer &&offer) {
    for (; vertex; vertex = bslist_Next(vertex, vertices)) {
      if (const auto start = offer(*vertex)) return start;
    }
    return decltype(offer(*vertex)){};
  }

 private:
  const List<TraceGraphVertex> &vertices;
  TraceGraphVertex *vertex;
};
