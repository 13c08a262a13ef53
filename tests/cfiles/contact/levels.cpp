#include "cfiles/contact/levels.h"

#include "cfiles/contact/borders.h"

namespace {

constexpr double kPointShare = 0.01, kChordShare = 0.25, kCorridorShare = 0.7;  // of the tolerance
constexpr int kDeepestSplit = 12;

struct Level {
  LineProjector &projector;
  double z, tolerance;

  // A tool that just rests on a floor at this height is free.
  bool IsBlocked(const ToolPosition &position) const { return position.valid && position.tip.z > z + kPointTolerance; }

  Status Prepare(const Vec3 &from, const Vec3 &to) const {
    proj_SetLine(from, to, projector);
    return proj_PrepareLine(projector);
  }

  // Between two points of the prepared line, the first of which is blocked and the second free, or the other way round.
  Vec3 BorderBetween(const Vec3 &from, const Vec3 &to) const {
    ToolPosition blocked = proj_PositionAt(projector, from), free = proj_PositionAt(projector, to);
    if (!IsBlocked(blocked)) std::swap(blocked, free);
    while (DistanceXY(blocked.query, free.query) > kPointShare * tolerance) {
      const ToolPosition middle = proj_PositionAt(projector, Midpoint(blocked.query, free.query));
      (IsBlocked(middle) ? blocked : free) = middle;
    }
    return InXY(free.valid ? free.query : blocked.query) + kAxisZ * z;
  }

  // One crossing for each edge, the first from its free end, so that every cell has an even number.
  Status FileCrossing(GridNode node, const ElemArray<ToolPosition> &positions, Trace &ring) const {
    const int last = positions.size() - 1, onward = IsBlocked(positions[0]) ? -1 : 1;
    int free = onward > 0 ? 0 : last;
    while (positions.HasIndex(free + 2 * onward) && !IsBlocked(positions[free + onward])) free += onward;
    QX_TRY(Prepare(positions[0].query, positions[last].query));
    TracePoint crossing{.position = BorderBetween(positions[free].query, positions[free + onward].query)};
    SBuff_SetNode(node, crossing);
    ring_Append(ring, crossing);
    return Status::Ok;
  }

  // Puts the border beside the middle of a chord into it, where that lies too far off, and so on for the halves.
  Status Refine(TraceNode *node, Trace &contour, int depth) const {
    const Vec3 a = node->data.position, b = node->next->data.position, middle = Midpoint(a, b);
    const Vec3 across = UnitOrZero(Cross(b - a, kAxisZ));
    const double near = kChordShare * tolerance, far = 4 * Distance(a, b);
    if (depth == kDeepestSplit || Distance(a, b) < near) return Status::Ok;
    QX_TRY(Prepare(middle - across * far, middle + across * far));
    const bool blocked = IsBlocked(proj_PositionAt(projector, middle));
    for (double reach = near; reach <= far; reach *= 2) {
      for (const Vec3 &side : {middle + across * reach, middle - across * reach}) {
        if (IsBlocked(proj_PositionAt(projector, side)) == blocked) continue;
        if (reach == near) return Status::Ok;
        QX_TRY(Refine(ring_InsertAfter(node, contour, {.position = BorderBetween(middle, side)}), contour, depth + 1));
        return Refine(node, contour, depth + 1);
      }
    }
    return Status::Ok;
  }

  Status RefineAll(Trace &contour) const {
    for (TraceNode *node = contour.used.head, *next; (next = bslist_Next(node, contour.used)); node = next)
      QX_TRY(Refine(node, contour, 0));
    return Status::Ok;
  }

  // What fails counts as free; the projection is up to date, so only a place that is not finite does.
  bool IsBlockedAt(const Vec3 &place) const {
    return Prepare(place, place) == Status::Ok && IsBlocked(proj_PositionAt(projector, place));
  }

  // None when the line is partly blocked and partly free. Its very ends may lie round a corner, and don't count.
  std::optional<bool> IsBlockedAlong(const Vec3 &a, const Vec3 &b) const {
    if (Prepare(a, b) != Status::Ok) return std::nullopt;
    const bool blocked = IsBlocked(proj_PositionAt(projector, Midpoint(a, b)));
    const double length = Distance(a, b), spacing = kCorridorShare * tolerance;
    for (double way = spacing; way < length - spacing / 2; way += spacing) {
      if (IsBlocked(proj_PositionAt(projector, Lerp(a, b, way / length))) != blocked) return std::nullopt;
    }
    return blocked;
  }

  // Whether the border runs in a narrow corridor about every chord.
  bool KeepsToBorder(const Trace &contour) const {
    return std::all_of(contour.used.begin(), contour.used.end(), [&](const TraceNode &node) {
      const Vec3 a = node.data.position, b = node.next->data.position;
      if (Distance(a, b) <= tolerance) return true;
      const Vec3 aside = UnitOrZero(Cross(b - a, kAxisZ)) * (kCorridorShare * tolerance);
      const std::optional<bool> right = IsBlockedAlong(a + aside, b + aside);
      return right && IsBlockedAlong(a - aside, b - aside) == !*right;
    });
  }
};

}  // namespace

Status TraceLevel(Projection &projection, double z, double step, TraceList &contours) {
  BoundingBox box = projection.geom->box;
  bbox_ExpandBy(box, MTOOL_LargestRadius(*projection.tool) + 1.5 * step);
  ToolHeightGrid grid;
  QX_TRY(SBuff_Init(0, projection, step, box, grid));
  Owned<LineProjector> projector;
  QX_TRY(proj_CreateLineProjector(projection, {}, {}, projector));
  const Level level{*projector, z, grid.tolerance};

  const auto differ = [&](const auto &a, const auto &b) { return level.IsBlocked(a) != level.IsBlocked(b); };
  QX_TRY(SBuff_ProcessRows(projection, grid, differ, std::bind_front(&Level::FileCrossing, &level)));
  TraceList traced;
  QX_TRY(SBUFFTrace_TraceContoursWithDistance(grid, grid.columnRings, grid.rowRings, DistanceXY, {}, {}, traced));
  for (TraceListNode &node : traced) QX_TRY(level.RefineAll(*node.trace));
  // Where the grid has passed over something narrow, its crossings are right but not the way in which they are joined.
  if (!std::all_of(traced.begin(), traced.end(), [&](auto &node) { return level.KeepsToBorder(*node.trace); })) {
    traced = FollowBorders(std::bind_front(&Level::IsBlockedAt, &level), traced, grid.tolerance);
  }
  bslist_AppendList(std::move(traced), contours);
  return Status::Ok;
}
