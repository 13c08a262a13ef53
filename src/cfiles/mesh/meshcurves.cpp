#include "cfiles/mesh/meshcurves.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

// An edge, and which way a chain should run along it.
struct Step {
  Vec3 from, to;
};
using Steps = std::vector<Step>;

// Edge curves take the edges as they come, and pass through themselves. The loops round an area keep to the steps'
// direction, and one that touches itself is cut in two.
enum class Chaining { AnyWay, Loops };

// Edges meet by position, not by vertex: a face set may have several vertices at one place.
class EdgeChainer {
 public:
  EdgeChainer(const Steps &steps, Chaining chaining)
      : points(kZeroTolerance, PointMatch::Distance, static_cast<int>(steps.size())), rule(chaining) {
    for (const Step &step : steps) {
      ends.push_back({points.FindOrAdd(step.from)});
      ends.push_back({points.FindOrAdd(step.to)});
    }
    places.resize(points.size());
    const int last = static_cast<int>(ends.size()) - 1;
    if (rule == Chaining::Loops) {
      EnterAtPlaces(last, 2);
      EnterAtPlaces(last - 1, 2);
    } else {
      EnterAtPlaces(last, 1);
    }
  }

  void AppendChains(TraceList &list) {
    for (int start = 0; start < std::ssize(ends); start += 2) {
      if (!ends[start].used) Follow(start, list);
    }
  }

 private:
  static constexpr int kNone = -1;

  // Step i has the ends 2i and 2i + 1.
  struct End {
    int place;
    int nextAtPlace = kNone;
    bool used = false;
  };
  struct Place {
    int firstEnd = kNone;
    int indexInChain = kNone;
  };

  // Enters every `interval`-th end at its place, from `last` back. A place gives out first what was entered last.
  void EnterAtPlaces(int last, int interval) {
    for (int end = last; end >= 0; end -= interval) {
      ends[end].nextAtPlace = std::exchange(places[ends[end].place].firstEnd, end);
    }
  }

  void Follow(int start, TraceList &list) {
    Extend(ends[start].place);
    for (int end = start; end != kNone; end = UnusedEndAt(chain.back())) {
      const int farEnd = end ^ 1, place = ends[farEnd].place, earlier = places[place].indexInChain;
      ends[end].used = ends[farEnd].used = true;
      Extend(place);
      if (place == chain.front() && chain.size() > 2) break;
      if (earlier > 0 && rule == Chaining::Loops) {
        MoveOut(earlier, list);
        Extend(place);
      }
    }
    MoveOut(0, list);
  }

  int UnusedEndAt(int place) {
    int &end = places[place].firstEnd;
    while (end != kNone && ends[end].used) end = ends[end].nextAtPlace;
    return end;
  }

  void Extend(int place) {
    places[place].indexInChain = static_cast<int>(chain.size());
    chain.push_back(place);
  }

  // Moves the chain from the index `first` on into a new trace.
  void MoveOut(int first, TraceList &list) {
    Trace &trace = *trace_AppendToList(ring_Create<TracePoint>(), list)->trace;
    for (const int place : std::span(chain).subspan(first)) {
      trace_AppendPoint(trace, points[place]);
      places[place].indexInChain = kNone;
    }
    chain.resize(first);
  }

  PointHash points;
  Chaining rule;
  std::vector<End> ends;
  std::vector<Place> places;
  std::vector<int> chain;  // of places
};

// Lets each live edge of a mesh be examined once, and each triangle.
class Visits {
 public:
  explicit Visits(const Mesh &visited)
      : mesh(visited), edges(visited.edges.size()), triangles(visited.triangles.size()) {}

  bool IsFirst(const MeshEdge &edge) { return edge.IsLive() && Enter(mesh_IndexOf(edge, mesh), edges); }
  bool IsFirst(const MeshTriangle &triangle) { return Enter(mesh_IndexOf(triangle, mesh), triangles); }

 private:
  static bool Enter(int index, std::vector<bool> &seen) {
    if (seen[index]) return false;
    return seen[index] = true;
  }

  const Mesh &mesh;
  std::vector<bool> edges, triangles;
};

bool IsFlat(const MeshTriangle &triangle, const Vec3 &up) {
  return triangle.IsLive() && bs_IsEqualTol(std::abs(Dot(triangle.normal, up)), 1, kPointTolerance);
}

// Whether the triangle's corners follow each other from the edge's start to its end.
bool RunsForward(const MeshTriangle &triangle, const MeshEdge &edge) {
  const auto [start, end] = edge.vertices;
  const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
  return (p == start && q == end) || (q == start && r == end) || (r == start && p == end);
}

// The outline of the flat area around `seed`. A deleted sliver has no slope of its own: it goes with the area that
// reaches it, which keeps the outline closed. Where some triangles are turned over against their neighbours, the larger
// part of the area is right.
Steps OutlineOfArea(const MeshTriangle &seed, const Vec3 &up, Visits &visits) {
  struct Member {
    const MeshTriangle *triangle;
    bool isTurned;  // against the seed
  };
  Steps outline;
  double size = 0;  // less that of turned triangles
  std::vector<Member> area{{&seed, false}};
  for (std::size_t i = 0; i < area.size(); ++i) {
    const auto [triangle, isTurned] = area[i];
    const double triangleSize = tri_Area(mesh_GetTriangleCorners(*triangle));
    size += isTurned ? -triangleSize : triangleSize;
    for (const MeshEdge *edge : triangle->edges) {
      if (!visits.IsFirst(*edge)) continue;
      const bool isForward = RunsForward(*triangle, *edge) != isTurned;
      const MeshTriangle *other = edge->OtherTriangle(*triangle);
      if (!other || (other->IsLive() && !IsFlat(*other, up))) {
        outline.push_back(isForward ? Step{edge->Start(), edge->End()} : Step{edge->End(), edge->Start()});
      } else if (visits.IsFirst(*other)) {
        area.push_back({other, RunsForward(*other, *edge) == isForward});
      }
    }
  }
  if (size < 0) {
    for (Step &step : outline) std::swap(step.from, step.to);
  }
  return outline;
}

}  // namespace

void mesh_ExtractEdgeCurves(EdgeCurves kind, const Mesh &mesh, TraceList &list) {
  Steps chosen;
  Visits visits(mesh);
  for (const MeshTriangle &triangle : mesh.triangles) {
    for (const MeshEdge *edge : triangle.edges) {
      if (!visits.IsFirst(*edge)) continue;
      if (kind == EdgeCurves::Feature ? mesh_IsFeatureEdge(*edge) : !edge->OtherTriangle(triangle)) {
        chosen.push_back({edge->Start(), edge->End()});
      }
    }
  }
  EdgeChainer(chosen, Chaining::AnyWay).AppendChains(list);
  trace_RemoveDegenerateElementsInList(list);
}

void mesh_ExtractFlatAreaBoundaries(const CoordFrame *frame, const Mesh &mesh, TraceList &list,
                                    MarkedOutlines *marked) {
  const Vec3 up = frame ? frame->axes.z : kAxisZ;
  Visits visits(mesh);
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!IsFlat(triangle, up) || !visits.IsFirst(triangle)) continue;
    const Steps outline = OutlineOfArea(triangle, up, visits);
    TraceList &itsList = marked && triangle.mark == marked->mark ? marked->list : list;
    if (!outline.empty()) EdgeChainer(outline, Chaining::Loops).AppendChains(itsList);
  }
  trace_RemoveDegenerateElementsInList(list);
  if (marked) trace_RemoveDegenerateElementsInList(marked->list);
}
