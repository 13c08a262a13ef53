/*
 * Drops a tool onto the tip segments that an index holds for a line. The query's place on the line
 * selects a bin, and a Drop runs through its segments and keeps the highest tip with its contact
 * and element. Marks from the geometry spare edges and vertices that are already settled, so each
 * search needs a new mark. All contact work uses the tip of the figure; the offset allowance is
 * added last, and taken off again when a finished position is compared with new contacts.
 */
#include "cfiles/contact/drop/TPOS.h"

#include "cfiles/base/host/display.h"
#include "cfiles/contact/drop/TPOSCONT.h"
#include "cfiles/contact/drop/TPOSIndex.h"
#include "cfiles/contact/drop/TPOSLIN.h"
#include "cfiles/contact/drop/TPOSVRT.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

// The highest contact among the tip segments that it is shown. An element that carries the mark can't be higher than
// one that has been tried.
class Drop {
 public:
  Drop(const ToolFigure &figure, const Vec3 &point, double place, MeshMark searchMark)
      : tool(figure), query(point), t(place), mark(searchMark) {}

  void Try(const TipSegment &segment) {
    // A bin may hold segments that do not reach t. One whose ceiling is not above the best tip
    // cannot win, which relies on the ceiling being no lower than any tip its element can give.
    if (!((t >= segment.t1) & (t <= segment.t2) & (segment.ceiling > best.tip.z))) return;
    const MeshElement &element = segment.element;
    if (element.kind == MeshElementKind::Facet) return TryFacet(segment);
    // The best facet settles its borders only once an edge or vertex comes up. The exchange clears
    // the pointer, so this is not repeated for each further segment.
    if (unmarkedFacet) MarkBorders(*std::exchange(unmarkedFacet, nullptr));
    element.kind == MeshElementKind::Edge ? TryEdge(*element.edge) : TryVertex(*element.vertex);
  }

  Contact best{{}, {0, 0, -DBL_MAX}};
  MeshElement touched;
  int contactTests = 0;

 private:
  void TryFacet(const TipSegment &segment) {
    ++contactTests;
    const Vec3 point = segment.ContactAt(t);
    Keep({point, {query.x, query.y, point.z + segment.tipAboveContact}}, segment.element);
    // Looks at what was kept, not at this segment, since a lower facet must not settle its
    // borders.
    unmarkedFacet = touched.kind == MeshElementKind::Facet ? touched.triangle : nullptr;
  }

  void MarkBorders(const MeshTriangle &triangle) const {
    for (MeshEdge *edge : triangle.edges) {
      // The normal of a needle may be anything, and then the tool is not clear of its edges.
      if (std::abs(Dot(triangle.normal, edge->End() - edge->Start())) <= kTouchTolerance) MarkWithEnds(*edge);
    }
  }

  void TryEdge(MeshEdge &edge) {
    if (edge.mark == mark) return;
    ++contactTests;
    const std::optional<EdgeContact> contact = TPOSLIN_EdgeContact(query, tool, edge.Start(), edge.End());
    if (!contact) return;
    // Only after a contact: an edge that gives none leaves its ends unmarked, so they are still
    // tried by themselves.
    MarkWithEnds(edge);
    if (contact->location == EdgeLocation::Inside) return Keep(*contact, edge);
    // The comparison serves as index: 1 for the end, 0 for the start.
    Keep(*contact, *edge.vertices[contact->location == EdgeLocation::End]);
  }

  void TryVertex(MeshVertex &vertex) {
    if (vertex.mark == mark) return;
    ++contactTests;
    if (const std::optional<Contact> contact = TPOSVRT_VertexContact(query, tool, vertex.position)) {
      Keep(*contact, vertex);
    }
  }

  void MarkWithEnds(MeshEdge &edge) const { edge.mark = edge.vertices[0]->mark = edge.vertices[1]->mark = mark; }

  void Keep(const Contact &contact, const MeshElement &element) {
    // At equal height the first contact stays.
    if (contact.tip.z > best.tip.z) best = contact, touched = element;
  }

  const ToolFigure &tool;
  const Vec3 query;
  const double t;
  const MeshMark mark;
  const MeshTriangle *unmarkedFacet = nullptr;  // most drops end on a facet, and need never fetch its edges
};

// Writes tip, contact and element; false, and nothing is written, where the tool touches nothing.
bool TPOS_DropOnTipSegments(const ToolFigure &tool, const Vec3 &query, MeshMark mark, TipSegmentIndex &index,
                            ToolPosition &position) {
  const double t = index.PlaceOf(query);
  Drop drop(tool, query, t, mark);
  const std::span<const TipSegment *const> bin = index.Bin(index.BinAt(t));
  for (const TipSegment *segment : bin) drop.Try(*segment);
  // Counted before the early return, so that drops that touch nothing are included.
  index.effort += {1, std::ssize(bin), drop.contactTests};
  if (drop.touched.kind == MeshElementKind::None) return false;
  position.tip = drop.best.tip;
  position.contact = drop.best.point;
  position.element = drop.touched;
  return true;
}

bool IsSilhouette(const MeshEdge *edge) { return edge->flags & MeshEdge::kSilhouette; }

}  // namespace

void TPOS_DropTool(const MillToolRecord &tool, const Vec3 &query, Geom &geom, TipSegmentIndex &index,
                   ToolPosition &position) {
  const std::optional<ToolFigure> figure = TPOS_FigureOf(tool);
  position.valid = figure && TPOS_DropOnTipSegments(*figure, query, geom_NextMark(geom), index, position);
  if (!position.valid) return;
  // The normal is measured from the figure's tip, so it must be found before the allowance raises
  // that tip.
  position.normal = TPOSCONT_ContactNormal(*figure, position.tip, position.contact);
  position.tip.z += tool.offsetAllowance;
}

void TPOS_TakeNearestContact(const MillToolRecord &tool, double within, Geom &geom, TipSegmentIndex &index,
                             ToolPosition &position) {
  const std::optional<ToolFigure> figure = TPOS_FigureOf(tool);
  if (!figure || !position.valid || TPOS_EndOf(tool).flatRadius <= 0) return;
  const Vec3 &query = position.query;
  // With a tip at 10.5, an allowance of 0.5 and `within` 0.01, figure tips down to 9.99 qualify.
  const double t = index.PlaceOf(query), lowest = position.tip.z - tool.offsetAllowance - within;
  for (const TipSegment *segment : index.Bin(index.BinAt(t))) {
    if (segment->ceiling < lowest) continue;
    // Each segment gets its own search and mark; otherwise a higher contact or an earlier mark
    // would hide it.
    Drop alone(*figure, query, t, geom_NextMark(geom));
    alone.Try(*segment);
    // A segment without contact still has its tip at -DBL_MAX and drops out here. The distance is
    // compared with the contact taken last, so it only shrinks.
    if (alone.best.tip.z < lowest || DistanceXY(alone.best.point, query) >= DistanceXY(position.contact, query))
      continue;
    position.contact = alone.best.point;
    position.element = alone.touched;
    // Uses the tip that belongs to this contact, which may be lower than the position's own.
    position.normal = TPOSCONT_ContactNormal(*figure, alone.best.tip, alone.best.point);
  }
}

bool TPOS_IsOnMarkedEdge(const ToolPosition &position) {
  const MeshElement &element = position.element;
  if (!position.valid) return false;
  if (element.kind == MeshElementKind::Edge) return IsSilhouette(element.edge);
  // One silhouette edge among those at the vertex is enough. A facet contact never counts.
  return element.kind == MeshElementKind::Vertex && std::ranges::any_of(element.vertex->Edges(), IsSilhouette);
}

void display_DrawToolPositionChain(const ElemArray<ToolPosition> &positions) {
  for (int i = 1; i < positions.size(); ++i) {
    // An invalid position leaves a gap in the chain; its neighbours are not joined across it.
    if (positions[i - 1].valid && positions[i].valid) display_DrawTempLineWhite(positions[i - 1].tip, positions[i].tip);
  }
}
