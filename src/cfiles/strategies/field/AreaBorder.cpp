#include "cfiles/strategies/field/AreaBorder.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/cv.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/LiftOverPart.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

constexpr std::uint32_t kPointOnNode = 0x100;  // only while a loop is being made
constexpr std::uint32_t kClassBits = kPointClass1 | kPointClass2;
constexpr int kDeepestSplit = 12, kMostDoublings = 2;
constexpr double kFarthestCorner = 8;  // field steps
constexpr double kOpposedCosine = -0.5;
constexpr double kCornerCosine = 0.7;  // beside a corner, the wall may cross the middle of a chord that strays from it
constexpr double kNodeSmoothing = 0.75;  // field steps

bool IsOnWall(const TracePoint &point) { return point.vector != Vec3{}; }

TracePoint TracePointOf(const BorderPoint &at) {
  return {.flags = at.pointClass | (at.onNode ? kPointOnNode : 0), .position = at.point, .vector = at.away};
}

// On the line that is prepared. A drop is the same for all levels, which part only where it lies between their heights.
class WallHalver {
 public:
  WallHalver(TipProbe &tipProbe, std::span<const double> levelHeights, std::vector<SharedWall> &found)
      : probe(tipProbe), heights(levelHeights), walls(found) {}

  int FirstBlocked(LevelSpan levels, const ToolPosition &position) const {
    const auto isFree = [&](double height) { return path_IsFree(probe, height, position); };
    const auto all = heights.subspan(levels.begin, levels.end - levels.begin);
    return levels.begin + static_cast<int>(std::ranges::partition_point(all, isFree) - all.begin());
  }

  // Finds the wall of each level between a free place and a blocked one. Appends the walls of the lower levels first.
  void Halve(LevelSpan levels, ToolPosition free, const ToolPosition &blocked) {
    while (levels.begin < levels.end && DistanceXY(free.query, blocked.query) >= probe.tolerance / 16) {
      const ToolPosition middle = proj_PositionAt(probe.projector, Midpoint(free.query, blocked.query));
      const int split = FirstBlocked(levels, middle);
      Halve({split, levels.end}, free, middle);
      levels.end = split;
      free = middle;
    }
    if (levels.begin < levels.end) walls.push_back({levels, free.query, AwayFromWall(free, blocked)});
  }

 private:
  static Vec3 AwayFromWall(const ToolPosition &free, const ToolPosition &blocked) {
    const Vec3 away = path_AwayFromContact(blocked);
    return away == Vec3{} ? UnitOrZero(InXY(free.query - blocked.query)) : away;
  }

  TipProbe &probe;
  const std::span<const double> heights;
  std::vector<SharedWall> &walls;
};

BorderPoint HalveToWall(TipProbe &probe, double height, const ToolPosition &free, const ToolPosition &blocked) {
  std::vector<SharedWall> walls;
  WallHalver(probe, {&height, 1}, walls).Halve({0, 1}, free, blocked);
  return walls.front().At(height);
}

// Puts the wall beside a chord into the loop, where that lies too far off, and so on for the halves.
class Refiner {
 public:
  Refiner(TipProbe &tipProbe, double fieldStep, const NestTree *inRegions, Trace &refined)
      : probe(tipProbe), step(fieldStep), regions(inRegions), loop(refined) {}

  Status Refine(TraceNode *start, int depth = 0) {
    const TracePoint &a = start->data, &b = start->next->data;
    if (depth == kDeepestSplit || !MayStray(a, b)) return Status::Ok;
    std::optional<BorderPoint> wall;
    QX_TRY(FindWallBeside(a, b, wall));
    if (!wall || IsBeyondRegions(wall->point)) return Status::Ok;
    const bool isNear = cv_ClosestPointOnSegment2D(wall->point, a.position, b.position).distance <= probe.tolerance / 4;
    if (isNear && DotXY(a.vector, b.vector) > kCornerCosine) return Status::Ok;
    QX_TRY(Refine(ring_InsertAfter(start, loop, TracePointOf(*wall)), depth + 1));
    return Refine(start, depth + 1);
  }

 private:
  // Whether a wall that was found is outside the regions. It may be, for walls are looked for many steps away.
  bool IsBeyondRegions(const Vec3 &place) const {
    return regions && !regions->empty() && tracenest_ClassifyPointInTree(place, *regions) == Containment::Outside;
  }

  static Vec3 FreeSide(const TracePoint &a, const TracePoint &b) { return UnitOrZero(LeftOf(b.position - a.position)); }

  bool MayStray(const TracePoint &a, const TracePoint &b) const {
    const double length = DistanceXY(a.position, b.position);
    if (!IsOnWall(a) || !IsOnWall(b) || length <= probe.tolerance / 64) return false;
    const double cosine = std::min(DotXY(a.vector, FreeSide(a, b)), DotXY(b.vector, FreeSide(a, b)));
    return length * std::acos(std::clamp(cosine, -1.0, 1.0)) > probe.tolerance ||
           DotXY(a.vector, b.vector) < kOpposedCosine;
  }

  // The way from the middle of the chord on which to look for another wall, on one side of the chord. It ends just
  // beyond the corner where the two walls meet, if that is on this side; else the way is square to the chord. Where the
  // border sways between the two, their tangents may meet far behind one of them: that is no corner, and another wall
  // may stand there.
  Vec3 WayToLook(const TracePoint &a, const TracePoint &b, const Vec3 &side) const {
    const Vec3 chord = b.position - a.position, tangent = RightOf(a.vector);
    const double turn = DotXY(tangent, b.vector), ahead = DotXY(chord, b.vector), behind = -DotXY(chord, a.vector);
    if (std::abs(turn) > kTouchTolerance && ahead * turn > 0 && behind * turn > 0) {
      const Vec3 toCorner = InXY(tangent * (ahead / turn) - chord / 2);
      const double length = std::min(Length(toCorner) + probe.tolerance / 4, kFarthestCorner * step);
      if (DotXY(toCorner, side) > 0) return UnitOrZero(toCorner) * length;
    }
    return side * (Length(InXY(chord)) / 2);
  }

  Status FindWallBeside(const TracePoint &a, const TracePoint &b, std::optional<BorderPoint> &wall) {
    const Vec3 middle = Midpoint(a.position, b.position);
    ToolPosition rest;
    QX_TRY(path_DropAt(middle, probe.projector, rest));
    const bool free = path_IsFree(probe, middle.z, rest);
    return FindChange(rest, middle.z, WayToLook(a, b, free ? -FreeSide(a, b) : FreeSide(a, b)), wall);
  }

  // Looks along a way for the wall at which the tool is no longer free or, from a blocked place, becomes free. Goes in
  // short steps, so as not to pass over a thin wall or a narrow gap.
  Status FindChange(ToolPosition last, double height, const Vec3 &way, std::optional<BorderPoint> &wall) {
    const Vec3 start = last.query;
    const bool free = path_IsFree(probe, height, last);
    for (int doublings = 0; doublings <= kMostDoublings; ++doublings) {
      const Vec3 from = last.query, to = start + way * (1 << doublings);
      QX_TRY(path_PrepareLine(from, to, probe.projector));
      const double count = std::ceil(DistanceXY(from, to) / (step / 2));
      for (int i = 1; i <= count; ++i) {
        const ToolPosition next = proj_PositionAt(probe.projector, Lerp(from, to, i / count));
        if (path_IsFree(probe, height, next) != free) {
          wall = free ? HalveToWall(probe, height, last, next) : HalveToWall(probe, height, next, last);
          return Status::Ok;
        }
        last = next;
      }
    }
    return Status::Ok;
  }

  TipProbe &probe;
  const double step;
  const NestTree *const regions;
  Trace &loop;
};

// Moves points on walls a little away from them: a chord round a wall cuts into it, by as much as refining and
// simplifying have allowed.
void MoveOffWalls(double tolerance, Trace &loop) {
  std::vector<Vec3> places;
  for (const TracePoint &point : loop) places.push_back(InXY(point.position));
  const std::size_t count = places.size() - 1;
  if (count == 0) return;
  std::size_t i = 0;
  for (TracePoint &point : loop) {
    const Vec3 &place = places[i % count];
    const Vec3 in = UnitOrZero(place - places[(i + count - 1) % count]),
               out = UnitOrZero(places[(i + 1) % count] - place);
    ++i;
    if (!IsOnWall(point)) continue;
    const bool roundsWall = CrossXY(in, out) < 0;
    point.position += UnitOrZero(LeftOf(in + out), kPointTolerance) * (tolerance / (roundsWall ? 2 : 16));
  }
}

class LoopTracer {
 public:
  LoopTracer(TipProbe &tipProbe, const FieldArea &traced, const HeightMap &sampled, const BorderRules &borderRules)
      : probe(tipProbe), area(traced), field(sampled), rules(borderRules) {}

  Status Follow(EdgeLoop edges, Trace &loop) const {
    if (rules.solid) std::ranges::reverse(edges);
    for (const BorderEdge &edge : edges) QX_TRY(AddCrossing(edge, loop));
    ring_Append(loop, loop.front());
    QX_TRY(Refine(loop));
    if (rules.amend) rules.amend(loop);
    Simplify(loop);
    MoveOffWalls(probe.tolerance, loop);
    return path_LiftOverPart(probe.projector, field.cellSize, IsOnWall, loop);
  }

 private:
  Status AddCrossing(BorderEdge edge, Trace &loop) const {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (rules.solid) std::swap(edge.inside, edge.outside);
    std::optional<BorderPoint> found;
    QX_TRY(rules.find(edge.inside, edge.outside, found));
    if (!found) found = OnNode(edge);
    if (loop.empty() || DistanceXY(trace_LastPosition(loop), found->point) > kTouchTolerance) {
      ring_Append(loop, TracePointOf(*found));
    }
    return Status::Ok;
  }

  // The border at the free node of an edge on which no wall was found. The field holds floats, so the wall may pass a
  // hair on the other side of the node.
  BorderPoint OnNode(const BorderEdge &edge) const {
    const Vec3 free = path_PlaceOf(edge.inside, area.height, field);
    return {free, UnitOrZero(free - path_PlaceOf(edge.outside, area.height, field))};
  }

  Status Refine(Trace &loop) const {
    Refiner refiner(probe, field.cellSize, rules.regions, loop);
    for (TraceNode *node = loop.used.head; bslist_Next(node, loop.used);) {
      if (appsup_CheckAbort()) return Status::Aborted;
      QX_TRY(refiner.Refine(std::exchange(node, node->next)));
    }
    return Status::Ok;
  }

  void Simplify(Trace &loop) const {
    const auto alike = [](const TracePoint &point, const TracePoint &previous, const TracePoint &next) {
      const auto kind = [](const TracePoint &of) { return std::pair(of.flags & kClassBits, IsOnWall(of)); };
      return kind(point) == kind(previous) && kind(point) == kind(next);
    };
    trace_Simplify(probe.tolerance / 4, alike, loop);
    const auto onNodes = [&](const TracePoint &point, const TracePoint &previous, const TracePoint &next) {
      return (point.flags & previous.flags & next.flags & kPointOnNode) && alike(point, previous, next);
    };
    trace_Simplify(kNodeSmoothing * field.cellSize, onNodes, loop);
    for (TracePoint &point : loop) point.flags &= ~kPointOnNode;
  }

  TipProbe &probe;
  const FieldArea &area;
  const HeightMap &field;
  const BorderRules &rules;
};

bool HasArea(const Trace &loop) {
  double area = 0;
  return trace_GetArea(loop, area) == Status::Ok && area > Square(kPointTolerance);
}

}  // namespace

Status path_TraceArea(TipProbe &probe, const FieldArea &area, const HeightMap &field, const BorderRules &rules,
                      TraceList &loops) {
  const LoopTracer tracer(probe, area, field, rules);
  for (EdgeLoop &edges : path_OutlineArea(area, rules.loops)) {
    Owned<Trace> loop = ring_Create<TracePoint>();
    QX_TRY(tracer.Follow(std::move(edges), *loop));
    trace_AppendToList(std::move(loop), loops);
  }
  return Status::Ok;
}

bool path_IsFree(const TipProbe &probe, double height, const ToolPosition &position) {
  return !path_RestsAbove(path_FreeLimit(probe, height), position);
}

Status path_BisectFree(TipProbe &probe, double height, const Vec3 &p, const Vec3 &q, std::optional<BorderPoint> &wall) {
  std::vector<SharedWall> walls;
  QX_TRY(path_BisectLevels(probe, {&height, 1}, {0, 1}, p, q, walls));
  wall.reset();
  if (!walls.empty()) wall = walls.front().At(height);
  return Status::Ok;
}

Status path_BisectLevels(TipProbe &probe, std::span<const double> heights, LevelSpan levels, const Vec3 &p,
                         const Vec3 &q, std::vector<SharedWall> &walls) {
  QX_TRY(path_PrepareLine(p, q, probe.projector));
  ToolPosition free = proj_PositionAt(probe.projector, InXY(p)), blocked = proj_PositionAt(probe.projector, InXY(q));
  walls.clear();
  WallHalver halver(probe, heights, walls);
  LevelSpan between{halver.FirstBlocked(levels, blocked), halver.FirstBlocked(levels, free)};
  if (between.begin > between.end) {
    std::swap(free, blocked);
    std::swap(between.begin, between.end);
  }
  halver.Halve(between, free, blocked);
  return Status::Ok;
}

AreaRegion path_RegionOf(const TraceList &loops, double height) {
  AreaRegion region;
  for (const TraceListNode &loop : loops) {
    Owned<Trace> flat = trace_Copy(*loop.trace);
    trace_SetZ(height, *flat);
    trace_RemoveDegenerateElements(flat);
    if (flat && HasArea(*flat)) trace_AppendToList(std::move(flat), region.boundaries);
    if (region.boundaries.empty()) return region;
  }
  tracenest_MakeNodes(region.boundaries, region.tree);
  if (NestNode *outer = region.tree.head; outer && outer->next != outer) {
    outer->children = bslist_SplitAt(outer->next, region.tree);
  }
  return region;
}
