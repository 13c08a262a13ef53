// GRID_CollectNearSegment: what the cells offer along a segment, tested more closely and given once each.
#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/GRID.h"

namespace {

// The flag that an element carries while the running search has it among its hits.
struct SearchMark {
  // Refers to the element's own flags, so a change made through it lands in the mesh.
  std::uint32_t &flags;
  std::uint32_t bit;
};

// An element and its offset have separate bits, so one search can return both. The bit for an
// offset sits in the element that it belongs to, not in the record.
SearchMark MarkOf(const GridHit &hit) {
  switch (hit.kind) {
    case GridLists::Vertices: return {hit.vertex->flags, MeshVertex::kVisited};
    case GridLists::Edges: return {hit.edge->flags, MeshEdge::kVisited};
    case GridLists::Triangles: return {hit.triangle->flags, MeshTriangle::kVisited};
    case GridLists::TriangleOffsets: return {hit.triangleOffset->triangle->flags, MeshTriangle::kOffsetSearched};
    case GridLists::EdgeOffsets: return {hit.edgeOffset->edge->flags, MeshEdge::kOffsetSearched};
    default: return {hit.vertexOffset->vertex->flags, MeshVertex::kOffsetSearched};
  }
}

GridHit HitOn(MeshVertex &vertex) { return {.kind = GridLists::Vertices, .vertex = &vertex}; }
GridHit HitOn(MeshEdge &edge) { return {.kind = GridLists::Edges, .edge = &edge}; }
GridHit HitOn(MeshTriangle &triangle) { return {.kind = GridLists::Triangles, .triangle = &triangle}; }
GridHit HitOn(TriangleOffset &record) { return {.kind = GridLists::TriangleOffsets, .triangleOffset = &record}; }
GridHit HitOn(EdgeOffset &record) { return {.kind = GridLists::EdgeOffsets, .edgeOffset = &record}; }
GridHit HitOn(VertexOffset &record) { return {.kind = GridLists::VertexOffsets, .vertexOffset = &record}; }

// Of the vertices only the positions are fetched, which is what the closer tests need.
template <class Element>
void PrefetchWith(const Element *element, std::span<MeshVertex *const> vertices) {
  celllists_Prefetch(element, sizeof *element);
  for (const MeshVertex *vertex : vertices) celllists_Prefetch(vertex, sizeof vertex->position);
}

// What a record points to.
template <class Element>
void Prefetch(const Element &) {}
void Prefetch(const VertexOffset &record) { PrefetchWith(record.vertex, {}); }
void Prefetch(const EdgeOffset &record) { PrefetchWith(record.edge, record.ends); }
void Prefetch(const TriangleOffset &record) { PrefetchWith(record.triangle, record.corners); }

// Gathers hits for one segment and lets each in once. The bits that it sets live in the mesh and
// last only as long as this object, so two searches on the same mesh must not overlap.
class SegmentSearch {
 public:
  // All is measured in XY. When both ends coincide seen from above, the direction is zero:
  // LineMeets then lets everything through, while the test for vertex offsets becomes one of
  // distance from a point.
  SegmentSearch(const Vec3 &p0, const Vec3 &p1, ElemArray<GridHit> &results)
      : start(p0),
        direction(UnitOrZero(InXY(p1 - p0))),
        length(DistanceXY(p0, p1)),
        hits(results),
        firstHit(results.size()) {}
  // Here, so that it also happens when memory runs out.
  ~SegmentSearch() { mesh_ClearSearchMarks({hits.begin() + firstHit, hits.end()}); }

  template <class Element>
  void Collect(const CellLists<Element> &lists) {
    lists.ForEachFound([&](Element &element) {
      const GridHit hit = HitOn(element);
      const SearchMark mark = MarkOf(hit);
      // A thing turned down by Wants gets no mark, so it is tested again for each further cell
      // that offers it.
      if ((mark.flags & mark.bit) || !Wants(element)) return;
      // Appended before it is marked: if the append throws, no mark is left behind that the
      // destructor would not find among the hits.
      array_Append(hit, hits);
      mark.flags |= mark.bit;
    });
  }

 private:
  // Plain vertices, edges and triangles are not tested against the segment; they pass on their
  // flags or on being live, so some may lie a little beside it.
  bool Wants(const MeshVertex &vertex) const { return vertex.flags & MeshVertex::kHasOffset; }
  bool Wants(const MeshEdge &edge) const { return edge.IsLive() && (edge.flags & MeshEdge::kHasOffset); }
  bool Wants(const MeshTriangle &triangle) const { return triangle.IsLive(); }
  bool Wants(const TriangleOffset &record) const { return LineMeets(MOFF_TriangleOffsetPoints(record).tips); }
  bool Wants(const EdgeOffset &record) const { return LineMeets(MOFF_EdgeOffsetQuad(record)); }
  bool Wants(const VertexOffset &record) const {
    const Vec3 toCentre = record.Centre() - start;
    // The gap runs from the nearest point of the segment to the centre. For a segment of length 10
    // along x and a centre at (13, 4) from its start, 13 is clamped to 10, the gap is (3, 4), and
    // a radius of 5 just reaches.
    const Vec3 gap = toCentre - direction * std::clamp(DotXY(toCentre, direction), 0.0, length);
    return DotXY(gap, gap) <= Square(record.radius + kPointTolerance);
  }

  // Unless all corners lie clearly on one side of the segment's line.
  bool LineMeets(std::span<const Vec3> corners) const {
    double least = DBL_MAX, most = -DBL_MAX;
    for (const Vec3 &corner : corners) {
      // The direction has unit length, so this is a signed distance from the line. Corners at -2
      // and 3 straddle it and pass; 1 and 3 do not. The line has no ends here: only the choice of
      // cells limits hits lengthwise.
      const double left = CrossXY(direction, corner - start);
      least = std::min(least, left), most = std::max(most, left);
    }
    return least <= kPointTolerance && most >= -kPointTolerance;
  }

  const Vec3 start, direction;
  const double length;
  ElemArray<GridHit> &hits;
  // An index, since the array may move as it grows. Hits before it belong to the caller and keep
  // their flags untouched.
  const int firstHit;
};

}  // namespace

// Appends to what `hits` already holds.
void GRID_CollectNearSegment(GridLists lists, const Vec3 &p0, const Vec3 &p1, Grid &grid, ElemArray<GridHit> &hits) {
  const Footprint segment = celllists_Segment(p0, p1);
  // Each step for all lists: on a large part the time goes into waiting for memory, and so the waits overlap.
  GRID_ForEachList(lists, grid, [&](CellStore &list) { list.Prefetch(p0); });
  // Each list keeps what it found until its next search, and the two steps below read it from
  // there.
  GRID_ForEachList(lists, grid, [&](CellStore &list) { list.Find(segment); });
  GRID_ForEachList(lists, grid, [](auto &list) { list.ForEachFound([](const auto &found) { Prefetch(found); }); });
  SegmentSearch search(p0, p1, hits);
  GRID_ForEachList(lists, grid, [&](auto &list) { search.Collect(list); });
}

void mesh_ClearSearchMarks(std::span<const GridHit> hits) {
  for (const GridHit &hit : hits) {
    const SearchMark mark = MarkOf(hit);
    // Clears this one bit and leaves the element's other flags as they are.
    mark.flags &= ~mark.bit;
  }
}
