/*
 * Makes spirals and helices as polylines and clears regions with them. Each region's boundary is
 * measured from its centroid, turns beyond the reach are dropped, and one inward spiral is built,
 * turned over when the cut goes outwards, clipped to the region and split into pass lists. Wall
 * passes follow, and all lists are set to the level. The extra turn along round walls reads those
 * finished lists, so it must come after the spiral passes.
 */
#include "cfiles/passes/patterns/tas.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClip.h"

namespace {

int PointsPerTurn(double tolerance, double radius) {
  constexpr double kFinestAngle = 1e-4;
  // A chord over this angle leaves the circle by about half the tolerance: radius 25 and tolerance
  // 0.01 give 0.04 radians, thus 158 points. A radius within the tolerance, even zero, gets a
  // fixed angle, which avoids dividing by it.
  const double angle = radius > tolerance ? 2 * std::sqrt(tolerance * radius) / radius : kPi / 10;
  return 1 + static_cast<int>(kTwoPi / std::max(kFinestAngle, angle));
}

Vec3 Spoke(int point, int points, Orientation sense) {
  const double angle = (sense == Orientation::Clockwise ? -kTwoPi : kTwoPi) * point / points;
  return {std::cos(angle), std::sin(angle), 0};
}

// Drops turns of the spiral that lie outside the box. Only whole turns go, so that the others stay where they are.
void KeepWithin(const BoundingBox &reach, SpiralSize &spiral) {
  const Vec3 low = reach.min - spiral.centre, high = reach.max - spiral.centre;
  const double farthest = std::hypot(std::max(-low.x, high.x), std::max(-low.y, high.y));
  const double nearest = std::hypot(std::clamp(0.0, low.x, high.x), std::clamp(0.0, low.y, high.y));
  // A spare turn is left at both ends. With size 100, pitch 10, 10 turns and a box between 30 and
  // 60 from the centre, 3 outer turns go; of the 7 left, from 70 inwards, 6 are kept, down to 10.
  const int outside = static_cast<int>(std::max(0.0, (spiral.size - farthest) / spiral.pitch - 1));
  spiral.turns -= outside;
  spiral.size -= outside * spiral.pitch;
  const double inwards = (spiral.size - nearest) / spiral.pitch + 2;
  spiral.turns = static_cast<int>(std::clamp(inwards, 1.0, double(std::max(spiral.turns, 1))));
}

Status CheckSize(const PatternValues &values, const SpiralSize &spiral) {
  // Taken in double, for the product of turns and points may not fit an int.
  const double points = double(spiral.turns) * PointsPerTurn(values.tolerance, spiral.size);
  return points <= kMostPassPoints ? Status::Ok : Status::BadStepover;
}

Status MakeSpiralPasses(const PatternValues &values, double levelZ, int turns, NestNode &region) {
  bslist_FreeAll(region.passLists);
  SpiralSize spiral;
  QX_TRY(tas_SizeRegion(values, levelZ, turns, region, spiral));
  if (values.reach) KeepWithin(*values.reach, spiral);
  QX_TRY(CheckSize(values, spiral));
  const bool conventional = values.direction == CutDirection::Conventional;
  TraceList parts;
  // The sense is that of the inward run. Turning the trace over for the Inside flips it too, so a
  // conventional cut then runs clockwise on its way out.
  trace_AppendToList(tas_MakeInwardSpiralTrace(values.tolerance, spiral.turns, spiral.size, spiral.pitch, spiral.centre,
                                               conventional ? Orientation::CounterClockwise : Orientation::Clockwise),
                     parts);
  // The trace stops a point short of its end, so the centre is added unless inner turns were
  // dropped. This has to precede the reversal, while the inner end is still the tail.
  if (spiral.size - spiral.turns * spiral.pitch < spiral.pitch / 2)
    trace_AppendPoint(*parts.head->trace, spiral.centre);
  if (values.side == CutSide::Inside) ring_Reverse(*parts.head->trace);
  tas_ClipToRegion(region, parts);
  for (TraceListNode &part : parts) pattern_OpenList(pass_Make(kPassCut, std::move(part.trace)), region.passLists);
  tas_AddWallPasses(values, levelZ, region);
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

// A circle, or a polygon with more than six corners that lie on one.
bool IsRound(double tolerance, const Trace &boundary) {
  const Owned<Trace> outline = trace_StrokeArcs(tolerance, boundary);
  const Vec3 centre = trace_GetCentroid(*outline);
  const double radius = DistanceXY(centre, trace_FirstPosition(*outline));
  for (const TraceElement &side : trace_Elements(*outline)) {
    const Vec3 &start = side.startNode->data.position, &end = side.endNode->data.position;
    // The sides of a regular hexagon equal its radius, so a side that long means too few corners.
    if (std::abs(DistanceXY(centre, end) - radius) > 2 * tolerance || DistanceXY(start, end) >= radius) return false;
  }
  return trace_IsClosedXY(*outline);
}

// An inward spiral meets the wall at its first point and gets the turn in front; an outward one
// gets it behind its last. Needs at least one pass list, which the caller checks.
void FollowRoundWall(const PatternValues &values, NestNode &region) {
  const bool wallFirst = values.side == CutSide::Outside;
  TraceList &passes = (wallFirst ? region.passLists.head : bslist_GetLast(region.passLists))->traces;
  const Vec3 atWall =
      wallFirst ? trace_FirstPosition(*passes.head->trace) : trace_LastPosition(*bslist_GetLast(passes)->trace);
  Owned<Trace> turn = trace_Copy(*region.boundary);
  trace_SetZ(atWall.z, *turn);
  const bool clockwise = wallFirst == (values.direction != CutDirection::Conventional);
  if ((trace_GetOrientation(*turn) == Orientation::Clockwise) != clockwise) ring_Reverse(*turn);
  trace_StartNear(atWall, turn);
  Owned<TraceListNode> pass = pass_Make(kPassCut, std::move(turn));
  if (wallFirst) {
    bslist_Prepend(std::move(pass), passes);
  } else {
    bslist_Append(std::move(pass), passes);
  }
}

}  // namespace

Status tas_ComputeTurns(const Trace &curve, std::optional<int> count, double pitch, SpiralSize &spiral) {
  const Vec3 centre = InXY(trace_GetCentroid(curve));
  double size = 0;
  // Only points count, so arcs must be stroked beforehand or their bulge is missed.
  for (const TracePoint &point : curve) size = std::max(size, DistanceXY(centre, point.position));
  if (count) {
    spiral = {std::max(*count, 1), size, size / std::max(*count, 1), centre};
    return Status::Ok;
  }
  if (!(pitch > kPointTolerance && size / pitch < kMaxSteps)) return Status::BadStepover;
  // One more than fits: size 23 and pitch 5 give 5 turns and a size of 25, which puts the outer
  // radius beyond the farthest point.
  const int turns = static_cast<int>(size / pitch) + 1;
  spiral = {turns, turns * pitch, pitch, centre};
  return Status::Ok;
}

Owned<Trace> tas_MakeSpiralTrace(double tolerance, int turns, double risePerTurn, double radius, const Vec3 &centre,
                                 Orientation sense) {
  if (turns < 1) return nullptr;
  Owned<Trace> helix = ring_Create<TracePoint>();
  const int points = PointsPerTurn(tolerance, radius);
  for (int turn = 0; turn < turns; ++turn) {
    for (int i = 0; i < points; ++i) {
      const double rise = risePerTurn * (turn + double(i) / points);
      trace_AppendPoint(*helix, centre + Spoke(i, points, sense) * radius + kAxisZ * rise);
    }
  }
  return helix;
}

Owned<Trace> tas_MakeInwardSpiralTrace(double tolerance, int turns, double outerRadius, double pitch,
                                       const Vec3 &centre, Orientation sense) {
  if (turns < 1) return nullptr;
  Owned<Trace> spiral = ring_Create<TracePoint>();
  for (int turn = 0; turn < turns; ++turn) {
    const double radius = outerRadius - turn * pitch;
    const int points = PointsPerTurn(tolerance, radius);
    for (int i = 0; i < points; ++i) {
      // The radius falls evenly within a turn, so the next one begins where this one ends even if
      // it has fewer points: from 25 with pitch 5, at 20.
      trace_AppendPoint(*spiral, centre + Spoke(i, points, sense) * (radius - pitch * i / points));
    }
  }
  return spiral;
}

Status tas_MakeSpiralPasses(const PatternValues &values, double levelZ, int turns, NestTree &tree) {
  return pattern_ForEachRegion(tree, [&](NestNode &region) { return MakeSpiralPasses(values, levelZ, turns, region); });
}

// Not to be repeated on the same tree: the added turn is itself a cut, so another call would add
// one more.
void tas_FollowRoundWalls(const PatternValues &values, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int level) {
    const bool hasSpiral = !node.passLists.empty() && node.passLists.head->traces.head->motionCode == kPassCut;
    if (level % 2 == 0 && !values.cleanup && hasSpiral && IsRound(values.tolerance, *node.boundary))
      FollowRoundWall(values, node);
  });
}

Status tas_SizeRegion(const PatternValues &values, double levelZ, int turns, const NestNode &region,
                      SpiralSize &spiral) {
  const Owned<Trace> outline = trace_StrokeArcs(values.tolerance, *region.boundary);
  SpiralSize found;
  // Only measures: with a count given, the pitch of 0 is not used. A region without extent is thus
  // reported as such before its step-over is judged.
  QX_TRY(tas_ComputeTurns(*outline, 1, 0, found));
  if (!(found.size > kPointTolerance)) return Status::BadSpiralDiameter;
  if (turns > kMaxSteps) return Status::BadStepover;
  QX_TRY(tas_ComputeTurns(*outline, turns ? std::optional(turns) : std::nullopt, values.stepover, spiral));
  spiral.centre.z = levelZ;
  return Status::Ok;
}

void tas_ClipToRegion(const NestNode &region, TraceList &passes) {
  ElemArray<TraceIntersection> crossings;
  trace_ClipTraceListByRegion(crossings, &region, passes);
  // Comes after the clipping, which can leave slivers where a pass grazes the wall.
  trace_RemoveShortTraces(bs_GetTolerance(Tolerance::General), passes);
}

void tas_AddWallPasses(const PatternValues &values, double levelZ, NestNode &region) {
  pattern_AddWallPasses(values, region, region.passLists);
  for (TraceListHolder &list : region.passLists) trace_SetZTraceList(levelZ, list.traces);
}
