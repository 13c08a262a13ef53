// Seen from the moving tool, a vertex sweeps an edge and an edge a parallelogram. Dropped onto those, the tool stops as
// far above its tip as the move cuts at worst; so the rules of contact answer this question too.
#include "cfiles/contact/drop/TPOSCut.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/drop/TPOSIndex.h"
#include "cfiles/contact/drop/TPOSLIN.h"
#include "cfiles/contact/drop/TPOSPLN.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

constexpr double kBelowEverything = -1e9;

// A stretch of the tip's straight way.
struct Move {
  Vec3 from, to;
};

struct Cut {
  double depth = -DBL_MAX;
  double share = 0;  // of the move
};

Cut Deeper(const Cut &a, const Cut &b) { return b.depth > a.depth ? b : a; }

Cut CutIntoVertex(const ToolFigure &tool, const Move &move, const Vec3 &vertex) {
  const Vec3 first = vertex - move.from, last = vertex - move.to;
  const std::optional<EdgeContact> contact = TPOSLIN_EdgeContact({}, tool, first, last);
  if (!contact) return {};
  return {contact->tip.z, DistanceXY(first, contact->point) / std::max(DistanceXY(first, last), kZeroTolerance)};
}

Cut CutAtEndOfMove(const ToolFigure &tool, const Move &move, double share, const MeshEdge &edge) {
  const Vec3 tip = Lerp(move.from, move.to, share);
  const std::optional<EdgeContact> contact = TPOSLIN_EdgeContact(tip, tool, edge.Start(), edge.End());
  return contact ? Cut{contact->tip.z - tip.z, share} : Cut{};
}

// The deepest cut of the tool into an edge on a move. A cut no deeper than `harmless` may be left out.
Cut CutIntoEdge(const ToolFigure &tool, const Move &move, const MeshEdge &edge, double harmless) {
  const Vec3 corner = edge.Start() - move.from, along = edge.End() - edge.Start(), back = move.from - move.to;
  const Vec3 normal = Cross(along, back);
  if (const auto contact = TPOSPLN_FacetContact({}, tool, {corner}, UnitOrZero(normal))) {
    if (contact->tip.z <= harmless) return {};
    const Vec3 within = contact->point - corner;
    const double onEdge = CrossXY(within, back) / normal.z, share = CrossXY(along, within) / normal.z;
    if (onEdge >= 0 && onEdge <= 1 && share >= 0 && share <= 1) return {contact->tip.z, share};
  }
  return Deeper(Deeper(CutIntoVertex(tool, move, edge.Start()), CutIntoVertex(tool, move, edge.End())),
                Deeper(CutAtEndOfMove(tool, move, 0, edge), CutAtEndOfMove(tool, move, 1, edge)));
}

// A little thinner, so that a drop at the worst place is sure to meet what was found there.
ToolFigure Thinned(ToolFigure tool) {
  tool.topRadius -= 2 * kPointTolerance;
  tool.topHeight = tool.HeightAt(tool.topRadius);
  return tool;
}

class CutSearch {
 public:
  CutSearch(const MillToolRecord &record, const ToolFigure &figure, Geom &part, TipSegmentIndex &segments)
      : tool(record), thinned(Thinned(figure)), geom(part), index(segments) {}

  std::optional<ToolPosition> Run(const ToolPosition &from, const ToolPosition &to, double tolerance) {
    whole = {TipOfFigure(from), TipOfFigure(to)};
    tFrom = index.PlaceOf(from.query), tTo = index.PlaceOf(to.query);
    harmless = tolerance;
    const double margin = std::abs(tTo - tFrom) * tolerance / 2 / DistanceXY(from.query, to.query);
    const double t1 = std::min(tFrom, tTo) + margin, t2 = std::max(tFrom, tTo) - margin;
    index.ForEachBetween(
        t1, t2, [&](const TipSegment &segment) { Try(segment, std::max(t1, segment.t1), std::min(t2, segment.t2)); });
    return deepest;
  }

 private:
  Vec3 TipOfFigure(const ToolPosition &position) const {
    return InXY(position.query) + kAxisZ * (position.valid ? position.tip.z - tool.offsetAllowance : kBelowEverything);
  }

  void Try(const TipSegment &segment, double t1, double t2) {
    const auto tipAt = [&](double t) { return Lerp(whole.from, whole.to, (t - tFrom) / (tTo - tFrom)); };
    const Move move{tipAt(t1), tipAt(t2)};
    if (segment.ceiling - std::min(move.from.z, move.to.z) <= harmless) return;
    const Cut cut = CutInto(segment, move, t1, t2);
    if (cut.depth > harmless) Confirm(Lerp(move.from, move.to, std::min(cut.share, 1.0)));
  }

  Cut CutInto(const TipSegment &segment, const Move &move, double t1, double t2) const {
    const MeshElement &element = segment.element;
    if (element.kind == MeshElementKind::Vertex) return CutIntoVertex(thinned, move, element.vertex->position);
    if (element.kind == MeshElementKind::Edge) return CutIntoEdge(thinned, move, *element.edge, harmless);
    const auto height = [&](double t) { return segment.ContactAt(t).z + segment.tipAboveContact; };
    return Deeper({height(t1) - move.from.z, 0}, {height(t2) - move.to.z, 1});
  }

  void Confirm(const Vec3 &tip) {
    ToolPosition position{.query = InXY(tip)};
    TPOS_DropTool(tool, position.query, geom, index, position);
    const double depth = TipOfFigure(position).z - tip.z;
    if (position.valid && depth > harmless) harmless = depth, deepest = position;
  }

  const MillToolRecord &tool;
  const ToolFigure thinned;
  Geom &geom;
  TipSegmentIndex &index;
  Move whole;
  double tFrom = 0, tTo = 0;
  double harmless = 0;  // the tolerance, then the deepest cut so far
  std::optional<ToolPosition> deepest;
};

}  // namespace

std::optional<ToolPosition> TPOS_FindDeepestCut(const MillToolRecord &tool, const ToolPosition &from,
                                                const ToolPosition &to, double tolerance, Geom &geom,
                                                TipSegmentIndex &index) {
  const std::optional<ToolFigure> figure = TPOS_FigureOf(tool);
  if (!figure || DistanceXY(from.query, to.query) <= tolerance) return std::nullopt;
  return CutSearch(tool, *figure, geom, index).Run(from, to, tolerance);
}
