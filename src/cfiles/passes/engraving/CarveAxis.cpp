#include "cfiles/passes/engraving/CarveAxis.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/chains/tracegraph.h"

namespace {

// Until the passes are laid, the z of a point is its clearance.

struct Clearances {
  double least, most;
};

// Appends the parts of a trace of the axis that lie in the range.
void TraceUncut_BuildEngraveRecords(const Clearances &range, const Trace &axis, TraceList &parts) {
  Trace *part = nullptr;
  for (const TraceElement &line : trace_Elements(axis)) {
    const Vec3 &a = line.Start(), &b = line.End();
    if (std::max(a.z, b.z) < range.least || std::min(a.z, b.z) > range.most) continue;
    const auto within = [&](const Vec3 &end) {
      const double clearance = std::clamp(end.z, range.least, range.most);
      return clearance == end.z ? end : Lerp(a, b, (clearance - a.z) / (b.z - a.z));
    };
    if (!part || trace_LastPosition(*part) != within(a)) {
      part = bslist_Append(trace_MakePointNode(within(a)), parts)->trace.get();
    }
    trace_AppendPoint(*part, within(b));
  }
}

// Finds a way along every edge that can be reached from a vertex, depth first. It ends with the last new edge.
class Tour {
 public:
  std::vector<Vec3> From(TraceGraphVertex &start) {
    points = {start.position};
    std::size_t newUpTo = 1;
    std::vector<std::pair<TraceGraphVertex *, const TraceGraphEdge *>> way{{&start, nullptr}};
    while (!way.empty()) {
      const auto [vertex, cameBy] = way.back();
      if (TraceGraphEdge *edge = ShortestUnvisited(*vertex)) {
        edge->visited = true;
        way.emplace_back(Walk(*edge, *vertex), edge);
        newUpTo = points.size();
      } else {
        if (cameBy) Walk(*cameBy, *vertex);
        way.pop_back();
      }
    }
    points.resize(newUpTo);
    return std::move(points);
  }

  // Short branches first: the long ones may then need no way back.
  static TraceGraphEdge *ShortestUnvisited(const TraceGraphVertex &vertex) {
    TraceGraphEdge *shortest = nullptr;
    for (const auto *edges : {&vertex.outgoing, &vertex.incoming}) {
      for (TraceGraphEdge *edge : *edges) {
        if (edge->visited) continue;
        if (!shortest || trace_GetLengthXY(edge->trace()) < trace_GetLengthXY(shortest->trace())) shortest = edge;
      }
    }
    return shortest;
  }

 private:
  TraceGraphVertex *Walk(const TraceGraphEdge &edge, const TraceGraphVertex &from) {
    const std::size_t before = points.size();
    for (const TracePoint &point : edge.trace()) points.push_back(point.position);
    if (edge.start == &from) return edge.end;
    std::reverse(points.begin() + before, points.end());
    return edge.start;
  }

  std::vector<Vec3> points;
};

std::vector<TraceGraphVertex *> ShallowestFirst(TraceGraph &graph) {
  std::vector<TraceGraphVertex *> vertices;
  for (TraceGraphVertex &vertex : graph.vertices) vertices.push_back(&vertex);
  std::ranges::stable_sort(vertices, {}, [](const TraceGraphVertex *vertex) { return vertex->position.z; });
  return vertices;
}

class Layer {
 public:
  explicit Layer(const Carving &of) : carving(of) {}

  // Null when it would only rub on the surface.
  Owned<Trace> Lay(const std::vector<Vec3> &points) const {
    Owned<Trace> pass = ring_Create<TracePoint>();
    // A dot is a move too, if ever so short.
    trace_AppendPoint(*pass, Tip(points[0]) + kAxisZ * (carving.tolerance / 10));
    for (std::size_t i = 1; i < points.size(); ++i) Append(points[i - 1], points[i], kMostHalvings, *pass);
    if (trace_GetBoundingBox(*pass).min.z > carving.top - bs_GetTolerance(Tolerance::General)) return nullptr;
    trace_Simplify(carving.tolerance / 10, *pass);
    return pass;
  }

 private:
  static constexpr int kMostHalvings = 12;

  Vec3 Tip(const Vec3 &point) const { return {point.x, point.y, carving.top - carving.DepthAt(point.z)}; }

  // The depth is not in step with the clearance where the tool is round, or reaches the bottom.
  void Append(const Vec3 &a, const Vec3 &b, int halvings, Trace &pass) const {
    const Vec3 middle = Midpoint(a, b);
    if (halvings == 0 || std::abs(Tip(middle).z - (Tip(a).z + Tip(b).z) / 2) <= carving.tolerance / 8) {
      trace_AppendPoint(pass, Tip(b));
      return;
    }
    Append(a, middle, halvings - 1, pass);
    Append(middle, b, halvings - 1, pass);
  }

  const Carving &carving;
};

}  // namespace

void TraceUncut_ProjectEngraveOffsets(const Carving &carving, const VorDiagram &diagram, TraceList &passes) {
  const double atTip = carving.RadiusAt(0), atTop = carving.RadiusAt(carving.Depth());
  if (atTop - atTip <= kPointTolerance) return;
  // A tool that is in to its shank would drop to the floor; the levels have been there.
  const bool crossesFloors = carving.side == CurveSide::Inside && atTop < carving.RadiusAt(2 * carving.Depth());
  const Clearances range{atTip, crossesFloors ? DBL_MAX : atTop - kPointTolerance};
  TraceList parts, tours;
  for (const TraceListNode &axis : VRONI_MedialAxis(diagram, carving.tolerance / 5, carving.side)) {
    TraceUncut_BuildEngraveRecords(range, *axis.trace, parts);
  }
  TraceGraph graph = tracegraph_BuildHashedGraph(kPointTolerance, parts);
  for (TraceGraphVertex *start : ShallowestFirst(graph)) {
    if (Tour::ShortestUnvisited(*start)) trace_AppendToList(Layer(carving).Lay(Tour().From(*start)), tours);
  }
  trace_ChainByNearestStart(false, tours);
  bslist_AppendList(std::move(tours), passes);
}
