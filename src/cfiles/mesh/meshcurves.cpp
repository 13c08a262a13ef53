#include "cfiles/mesh/meshcurves.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

using Edges = std::vector<const MeshEdge *>;

enum class SelfTouch { PassThrough, CutOutLoop };

// Edges meet by position, not by vertex: a face set may have several vertices at one place.
class EdgeChainer {
 public:
  EdgeChainer(const Edges &edges, SelfTouch selfTouch)
      : points(kZeroTolerance, PointMatch::Distance, static_cast<int>(edges.size())), rule(selfTouch) {
    for (const MeshEdge *edge : edges) {
      ends.push_back({points.FindOrAdd(edge->Start())});
      ends.push_back({points.FindOrAdd(edge->End())});
    }
    places.resize(points.size());
    for (int end = static_cast<int>(ends.size()) - 1; end >= 0; --end) {
      ends[end].nextAtPlace = std::exchange(places[ends[end].place].firstEnd, end);
    }
  }

  void AppendChains(TraceList &list) {
    for (int start = 0; start < std::ssize(ends); start += 2) {
      if (!ends[start].used) Follow(start, list);
    }
  }

 private:
  static constexpr int kNone = -1;

  // Edge i has the ends 2i and 2i + 1.
  struct End {
    int place;
    int nextAtPlace = kNone;
    bool used = false;
  };
  struct Place {
    int firstEnd = kNone;
    int indexInChain = kNone;
  };

  void Follow(int start, TraceList &list) {
    Extend(ends[start].place);
    for (int end = start; end != kNone; end = UnusedEndAt(chain.back())) {
      const int farEnd = end ^ 1, place = ends[farEnd].place, earlier = places[place].indexInChain;
      ends[end].used = ends[farEnd].used = true;
      Extend(place);
      if (place == chain.front() && chain.size() > 2) break;
      if (earlier > 0 && rule == SelfTouch::CutOutLoop) {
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

  // The chain from that index on becomes a trace.
  void MoveOut(int first, TraceList &list) {
    Trace &trace = *trace_AppendToList(ring_Create<TracePoint>(), list)->trace;
    for (const int place : std::span(chain).subspan(first)) {
      trace_AppendPoint(trace, points[place]);
      places[place].indexInChain = kNone;
    }
    chain.resize(first);
  }

  PointHash points;
  SelfTouch rule;
  std::vector<End> ends;
  std::vector<Place> places;
  std::vector<int> chain;  // of places
};

// Lets each live edge of a mesh be examined once.
class EdgeVisits {
 public:
  explicit EdgeVisits(const Mesh &visited) : mesh(visited), seen(visited.edges.size()) {}

  bool IsFirst(const MeshEdge &edge) {
    const int index = mesh_IndexOf(edge, mesh);
    if (!edge.IsLive() || seen[index]) return false;
    return seen[index] = true;
  }

 private:
  const Mesh &mesh;
  std::vector<bool> seen;
};

bool IsFlat(const MeshTriangle &triangle, const Vec3 &up) {
  return triangle.IsLive() && bs_IsEqualTol(std::abs(Dot(triangle.normal, up)), 1, kPointTolerance);
}

// A deleted sliver has no slope of its own. It goes with the area that reaches it, which keeps the outline closed.
Edges OutlineOfArea(const MeshTriangle &seed, const Vec3 &up, EdgeVisits &visits) {
  Edges outline;
  std::vector<const MeshTriangle *> area{&seed};
  for (std::size_t i = 0; i < area.size(); ++i) {
    for (const MeshEdge *edge : area[i]->edges) {
      if (!visits.IsFirst(*edge)) continue;
      const MeshTriangle *other = edge->OtherTriangle(*area[i]);
      if (other && (!other->IsLive() || IsFlat(*other, up))) {
        area.push_back(other);
      } else {
        outline.push_back(edge);
      }
    }
  }
  return outline;
}

}  // namespace

void mesh_ExtractEdgeCurves(EdgeCurves kind, const Mesh &mesh, TraceList &list) {
  Edges chosen;
  EdgeVisits visits(mesh);
  for (const MeshTriangle &triangle : mesh.triangles) {
    for (const MeshEdge *edge : triangle.edges) {
      if (!visits.IsFirst(*edge)) continue;
      if (kind == EdgeCurves::Feature ? mesh_IsFeatureEdge(*edge) : !edge->OtherTriangle(triangle)) {
        chosen.push_back(edge);
      }
    }
  }
  EdgeChainer(chosen, SelfTouch::PassThrough).AppendChains(list);
  trace_RemoveDegenerateElementsInList(list);
}

void mesh_ExtractFlatAreaBoundaries(const CoordFrame *frame, const Mesh &mesh, TraceList &list) {
  const Vec3 up = frame ? frame->axes.z : kAxisZ;
  EdgeVisits visits(mesh);
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!IsFlat(triangle, up)) continue;
    const Edges outline = OutlineOfArea(triangle, up, visits);
    if (!outline.empty()) EdgeChainer(outline, SelfTouch::CutOutLoop).AppendChains(list);
  }
  trace_RemoveDegenerateElementsInList(list);
}
