/*
 * Passes and region boundaries are cut where they cross, and what lies inside the region is then
 * strung into chains. Clipping comes first, since its pieces meet at shared cut points, which
 * become the vertices of one graph with two sets of edges. A walk starts at a free pass and goes
 * on to the next by way of a boundary piece. Taking an edge moves its points into the chain and
 * marks it visited, and that mark is the state by which the searches avoid using it twice. The
 * zigzag walk takes the boundary pieces along, while the one-way walk only looks across them.
 */
#include "cfiles/trace/regions/PassLink.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/chains/tracegraph.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

// Pieces that meet, as where a pass only touches an island, become one again.
Status KeepInside(TraceList pieces, const RegionClassifier &region, PassPieces &passPieces) {
  trace_RemoveShortTraces(bs_GetTolerance(Tolerance::General), pieces);
  // One point decides for the whole piece, because it was cut at its crossings with the boundary
  // and so does not change sides on the way.
  bslist_RemoveIf([&](TraceListNode &piece) { return !tracegraph_IsMidpointInRegion(*piece.trace, region); }, pieces);
  // A pass of which nothing is left gets no entry, so the entries number only the passes that
  // survive.
  if (pieces.empty()) return Status::Ok;
  QX_TRY(trace_ChainTracesByNearestStart(kPointTolerance, pieces));
  array_Append(std::move(pieces), passPieces);
  return Status::Ok;
}

TraceGraph tracegraph_BuildTwoSetGraph(PassPieces &passPieces, PassPieces &boundaryPieces) {
  TraceGraph graph;
  for (TraceList &pieces : passPieces) tracegraph_BuildGraph(pieces, graph, PieceSet::Pass);
  for (TraceList &pieces : boundaryPieces) tracegraph_BuildGraph(pieces, graph, PieceSet::Boundary);
  // Merging has to wait until both sets are in the graph. It is what gives the end of a pass and
  // the boundary cut at that place a common vertex, without which no link would be found.
  tracegraph_MergeVertices(kPointTolerance, graph);
  return graph;
}

TraceGraphEdge *FirstFree(PieceSet set, const std::vector<TraceGraphEdge *> &edges) {
  for (TraceGraphEdge *edge : edges) {
    if (edge->set == set && !edge->visited) return edge;
  }
  return nullptr;
}

// Incoming passes are not considered: a pass can be entered only at its start, so its direction
// must be settled before the graph is built.
TraceGraphEdge *PassLeaving(const TraceGraphVertex &vertex) { return FirstFree(PieceSet::Pass, vertex.outgoing); }

TraceGraphEdge *tracegraph_FindPassStart(StartSearch &starts) { return starts.Next(PassLeaving); }

// Whether two pieces of boundary lead from an end of one pass to an end of the other.
bool tracegraph_ArePassesAdjacent(const TraceGraphEdge &a, const TraceGraphEdge &b) {
  const auto joins = [&](const TraceGraphEdge &edge, const TraceGraphVertex *farEnd) {
    return edge.set == PieceSet::Boundary && (farEnd == a.start || farEnd == a.end);
  };
  // Passes side by side, with ends A0, A1 and B0, B1, have one boundary piece between A0 and B0
  // and another between A1 and B1, which makes 2. If a third pass ends between A1 and B1, only one
  // piece is direct and the answer is no. Visited pieces count as well.
  int count = 0;
  for (const TraceGraphVertex *vertex : {b.start, b.end}) {
    for (const TraceGraphEdge *edge : vertex->incoming) count += joins(*edge, edge->start);
    for (const TraceGraphEdge *edge : vertex->outgoing) count += joins(*edge, edge->end);
  }
  return count > 1;
}

// A piece of boundary, and the pass that starts behind it.
struct Link {
  TraceGraphEdge *boundary = nullptr;
  bool backward = false;
  TraceGraphEdge *pass = nullptr;
};

// Forwards along the boundary if that leads to a pass which `mayFollow`, else backwards; else it has no pass.
template <class MayFollow>
Link FindLink(const TraceGraphVertex &vertex, MayFollow &&mayFollow) {
  for (const bool backward : {false, true}) {
    // Only the first free boundary piece each way is tried. The far end is its end going forwards
    // and its start going backwards.
    TraceGraphEdge *boundary = FirstFree(PieceSet::Boundary, backward ? vertex.incoming : vertex.outgoing);
    TraceGraphEdge *pass = boundary ? PassLeaving(backward ? *boundary->start : *boundary->end) : nullptr;
    if (pass && mayFollow(*pass)) return {boundary, backward, pass};
  }
  return {};
}

// The first link of a chain may lead to any pass.
Link tracegraph_NextZigzagEdge(const TraceGraphEdge &pass, bool firstLink) {
  return FindLink(*pass.end,
                  [&](TraceGraphEdge &next) { return firstLink || tracegraph_ArePassesAdjacent(pass, next); });
}

TraceGraphEdge *tracegraph_NextOneWayPass(const TraceGraphEdge &pass) {
  TraceGraphEdge *next = FindLink(*pass.start, [](TraceGraphEdge &) { return true; }).pass;
  // The search is from the start of the pass, as the next one begins on the same side. Adjacency
  // is tested after the choice, so a forward link to a distant pass ends the chain without a look
  // backwards.
  return next && tracegraph_ArePassesAdjacent(pass, *next) ? next : nullptr;
}

void Take(TraceGraphEdge &edge, PassChain &chain) {
  TraceListNode *node = trace_AppendToList(ring_Create<TracePoint>(), chain.traces);
  node->motionCode = edge.set == PieceSet::Pass ? MotionCode::Cut : kMotionLink;
  ring_MoveInto(edge.trace(), *node->trace);
  // Only the points leave the edge. Its start and end vertices stay valid, and the walks go on
  // from them after the edge is taken.
  edge.visited = true;
}

void tracegraph_WalkZigzag(TraceGraphEdge &start, PassChain &chain) {
  Take(start, chain);
  for (Link link = tracegraph_NextZigzagEdge(start, true); link.pass;
       link = tracegraph_NextZigzagEdge(*link.pass, false)) {
    // The piece is walked from its end to its start, so its points must be turned round before
    // they are moved into the chain.
    if (link.backward) ring_Reverse(link.boundary->trace());
    Take(*link.boundary, chain);
    Take(*link.pass, chain);
  }
}

void tracegraph_WalkOneWay(TraceGraphEdge &start, PassChain &chain) {
  for (TraceGraphEdge *pass = &start; pass; pass = tracegraph_NextOneWayPass(*pass)) Take(*pass, chain);
}

void LinkPasses(void (&walk)(TraceGraphEdge &, PassChain &), PassPieces &passPieces, PassPieces &boundaryPieces,
                List<PassChain> &chains) {
  const TraceGraph graph = tracegraph_BuildTwoSetGraph(passPieces, boundaryPieces);
  StartSearch starts(graph);
  // Each walk takes at least the pass it starts with, so the number of free passes falls every
  // time and the loop ends.
  while (TraceGraphEdge *start = tracegraph_FindPassStart(starts)) {
    walk(*start, *bslist_Append(MakeOwned<PassChain>(), chains));
  }
}

}  // namespace

bool tracegraph_IsMidpointInRegion(const Trace &trace, const RegionClassifier &region) {
  return trace_GetLength(trace) >= kPointTolerance &&
         region.Classify(trace_GetEndPointAndTangent(TraceEnd::Middle, trace).point) != Containment::Outside;
}

Status tracegraph_ClipPassesByRegion(const NestNode &region, ElemArray<TraceIntersection> &crossings, TraceList &passes,
                                     PassPieces &boundaryPieces, PassPieces &passPieces) {
  if (passes.empty()) return Status::BadArgument;
  // The passes are kept here because they are read twice, once to find the crossings and again to
  // be split there.
  const TraceList uncut = std::move(passes);
  const std::vector<const Trace *> boundaries = tracenest_RegionBoundaries(region, region.children);
  const CrossingIndex index(boundaries);
  array_Clear(crossings);
  for (const TraceListNode &pass : uncut) index.FindIntersections(*pass.trace, crossings);

  const RegionClassifier area(region);
  // Results are gathered locally, so a failure in the loop leaves both output arrays as they were.
  PassPieces ofPasses, ofBoundaries;
  for (TraceList &pieces : trace_SplitEachAtIntersections(crossings, trace_TracesOf(uncut))) {
    QX_TRY(KeepInside(std::move(pieces), area, ofPasses));
  }
  if (!crossings.empty()) ofBoundaries.elements = trace_SplitEachAtIntersections(crossings, boundaries);
  array_Clear(crossings);
  passPieces = std::move(ofPasses);
  boundaryPieces = std::move(ofBoundaries);
  return Status::Ok;
}

void tracegraph_LinkPassesZigzag(PassPieces &passPieces, PassPieces &boundaryPieces, List<PassChain> &chains) {
  // With four entries, 1 and 3 are reversed. This must precede the graph, whose edges take their
  // direction from the order of the points.
  for (int i = 1; i < passPieces.size(); i += 2) trace_ReverseTraceList(passPieces[i]);
  LinkPasses(tracegraph_WalkZigzag, passPieces, boundaryPieces, chains);
}

void tracegraph_LinkPassesOneWay(bool reverseAll, PassPieces &passPieces, PassPieces &boundaryPieces,
                                 List<PassChain> &chains) {
  if (reverseAll) {
    for (TraceList &pieces : passPieces) trace_ReverseTraceList(pieces);
  }
  LinkPasses(tracegraph_WalkOneWay, passPieces, boundaryPieces, chains);
}
