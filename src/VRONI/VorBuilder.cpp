// The one file that knows Boost.Polygon: its diagram is copied into plain arrays, a third of the size.
#include <boost/polygon/voronoi_builder.hpp>
#include <boost/polygon/voronoi_diagram.hpp>

#include "VRONI/VorDiagram.h"

namespace {

using Cells = boost::polygon::voronoi_diagram<double>;

// The builder sweeps along X, and takes events in a wrong order where sites start all but together, as those of an
// angle or a cross with equal arms do. So it gets the drawing turned by atan(2/3), which no grid point loses by. The
// frame still fits into 32 bits.
constexpr std::int32_t kAlong = 3, kAcross = 2;

GridPoint Turned(const GridPoint &p) { return {kAlong * p.x - kAcross * p.y, kAcross * p.x + kAlong * p.y}; }

Vec3 TurnedBack(const Cells::vertex_type &v) {
  constexpr double kScale = kAlong * kAlong + kAcross * kAcross;
  return {(kAlong * v.x() + kAcross * v.y()) / kScale, (kAlong * v.y() - kAcross * v.x()) / kScale, 0};
}

void Construct(const std::vector<VorSegment> &segments, Cells &cells) {
  boost::polygon::default_voronoi_builder builder;
  for (const VorSegment &s : segments) {
    const GridPoint start = Turned(s.start), end = Turned(s.end);
    builder.insert_segment(start.x, start.y, end.x, end.y);
  }
  builder.construct(&cells);
}

VorSite SiteOf(const Cells::cell_type &cell) {
  VorSite site{static_cast<int>(cell.source_index())};
  if (cell.contains_segment()) return site;
  const bool atStart = cell.source_category() == boost::polygon::SOURCE_CATEGORY_SEGMENT_START_POINT;
  site.part = atStart ? VorSite::Part::Start : VorSite::Part::End;
  return site;
}

}  // namespace

void vor_BuildCells(VorDiagram &diagram) {
  Cells cells;
  Construct(diagram.segments, cells);
  diagram.vertices.reserve(cells.num_vertices());
  for (const Cells::vertex_type &vertex : cells.vertices()) {
    const Vec3 at = diagram.origin + TurnedBack(vertex) * diagram.step;
    const Vec3 foot = diagram.FootOn(SiteOf(*vertex.incident_edge()->cell()), at);
    diagram.vertices.push_back({at.x, at.y, DistanceXY(at, foot)});
  }
  // The builder stores twins side by side, as we do.
  diagram.halfEdges.reserve(cells.num_edges());
  for (const Cells::edge_type &edge : cells.edges()) {
    const int from = edge.vertex0() ? static_cast<int>(edge.vertex0() - cells.vertices().data()) : -1;
    diagram.halfEdges.push_back({SiteOf(*edge.cell()), from, static_cast<int>(edge.prev() - cells.edges().data())});
  }
}
