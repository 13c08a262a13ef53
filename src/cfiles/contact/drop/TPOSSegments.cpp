#include "cfiles/contact/drop/TPOSSegments.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/curves/cv.h"

namespace {

// No drop may slip between two offsets, so each counts a little beyond its outline. An edge or a vertex is tested
// exactly and can afford kPointTolerance. A facet's height is taken on trust, and a steep one magnifies every error of
// place: it gets only this share of the size of the coordinates, which covers their rounding.
constexpr double kRoundingShare = 2e-14;

// The stretch of a line that a convex outline covers. Points are in the line's own frame: x along it, y to its left.
class Crossing {
 public:
  explicit Crossing(double halfWidth) : slack(halfWidth) {}

  // `a` and `b` are what the side's ends stand for.
  void AddSide(const Vec3 &from, const Vec3 &to, const Vec3 &a = {}, const Vec3 &b = {}) {
    if (std::abs(from.y) <= slack) Add(from.x, a);
    for (const double border : {-slack, slack}) {
      if ((from.y < border) == (to.y < border)) continue;
      const double share = (border - from.y) / (to.y - from.y);
      Add(from.x + (to.x - from.x) * share, Lerp(a, b, share));
    }
  }

  bool Exists() const { return first <= last; }

  double first = DBL_MAX, last = -DBL_MAX;
  Vec3 atFirst, atLast;

 private:
  void Add(double x, const Vec3 &point) {
    if (x < first) first = x, atFirst = point;
    if (x > last) last = x, atLast = point;
  }

  const double slack;
};

class SegmentBuilder {
 public:
  SegmentBuilder(const Vec3 &from, const Vec3 &to, const ToolFigure &figure, ElemArray<TipSegment> &results)
      : start(from),
        length(DistanceXY(from, to)),
        direction(InXY(to - from) / length),
        rounding(kRoundingShare * (LengthXY(from) + length + figure.topRadius)),
        tool(figure),
        segments(results) {}

  void Add(const TriangleOffset &record) {
    if (std::abs(record.triangle->normal.z) <= kZeroTolerance) return;
    const auto [contacts, tips] = MOFF_TriangleOffsetPoints(record);
    const Triangle seen{Seen(tips[0]), Seen(tips[1]), Seen(tips[2])};
    Crossing crossing(rounding);
    for (int i = 0, j = 2; i < 3; j = i++) crossing.AddSide(seen[j], seen[i], contacts[j], contacts[i]);
    if (!crossing.Exists()) return;
    const double ceiling = std::max(crossing.atFirst.z, crossing.atLast.z) + record.vector.z;
    array_Append({(crossing.first - rounding) / length, (crossing.last + rounding) / length, ceiling, *record.triangle,
                  crossing.atFirst, crossing.atLast, record.vector.z},
                 segments);
  }

  void Add(const EdgeOffset &record) {
    MeshEdge &edge = *record.edge;
    const std::array<Vec3, 4> quad = MOFF_EdgeOffsetQuad(record);
    const Vec3 seen[] = {Seen(quad[0]), Seen(quad[1]), Seen(quad[3]), Seen(quad[2])};
    Crossing crossing(kPointTolerance);
    for (int i = 0, j = 3; i < 4; j = i++) crossing.AddSide(seen[j], seen[i]);
    if (!crossing.Exists()) return;
    AddExact(crossing.first, crossing.last, edge.Start(), edge.End(), edge);
  }

  void Add(const VertexOffset &record) {
    const Vec3 centre = Seen(record.Centre()), &position = record.vertex->position;
    const double squaredHalf = Square(record.radius + kPointTolerance) - Square(centre.y);
    if (squaredHalf < 0) return;
    const double half = std::sqrt(squaredHalf);
    AddExact(centre.x - half, centre.x + half, position, position, *record.vertex);
  }

 private:
  Vec3 Seen(const Vec3 &point) const { return {DotXY(direction, point - start), CrossXY(direction, point - start), 0}; }

  // For an element that reaches from a to b.
  void AddExact(double first, double last, const Vec3 &a, const Vec3 &b, const MeshElement &element) {
    const BoundingBox box = cv_BoxOfTwoPoints(Seen(a), Seen(b));
    const double aside = std::max({box.min.y, -box.max.y, 0.0});
    if (aside > tool.topRadius + kPointTolerance) return;
    const double along = std::max({box.min.x - last, first - box.max.x, 0.0});
    const double ceiling = std::max(a.z, b.z) - tool.HeightAt(LengthXY({along, aside, 0}) - 2 * kPointTolerance);
    array_Append({(first - kPointTolerance) / length, (last + kPointTolerance) / length, ceiling, element}, segments);
  }

  const Vec3 start;
  const double length;
  const Vec3 direction;
  const double rounding;
  const ToolFigure &tool;
  ElemArray<TipSegment> &segments;
};

}  // namespace

void TPOS_BuildTipSegments(const Vec3 &start, const Vec3 &end, const MillToolRecord &tool,
                           const ElemArray<GridHit> &hits, ElemArray<TipSegment> &segments) {
  array_Clear(segments);
  const std::optional<ToolFigure> figure = TPOS_FigureOf(tool);
  if (!figure || DistanceXY(start, end) <= kZeroTolerance) return;
  SegmentBuilder builder(start, end, *figure, segments);
  for (const GridHit &hit : hits) {
    if (hit.kind == GridLists::TriangleOffsets) builder.Add(*hit.triangleOffset);
    if (hit.kind == GridLists::EdgeOffsets) builder.Add(*hit.edgeOffset);
    if (hit.kind == GridLists::VertexOffsets) builder.Add(*hit.vertexOffset);
  }
}
