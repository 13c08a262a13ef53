#include "cfiles/strategies/planar/operations/WaysIn.h"

#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr double kSameShare = 0.05;     // of the radius
constexpr double kSampleShare = 0.1;    // of the radius, between the places where a way is examined
constexpr double kWidthShare = 0.9;     // of the radius: the rim of the tool may touch what stays
constexpr double kDoubtfulCells = 2.5;  // at the edge of what was cut

// Finds the place nearest to a point on the cuts of a level. Its passes along walls don't count.
TraceFoot NearestCut(const Vec3 &place, const ZLevel &level) {
  TraceFoot nearest;
  tracenest_ForEachNode(level.nest, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) {
        if (pass.motionCode != kPassCut) continue;
        const TraceFoot foot = trace_FindClosestElement(place, *pass.trace);
        if (foot.distance < nearest.distance) nearest = foot;
      }
    }
  });
  return nearest;
}

bool CrossesFace(const Trace &face, const Trace &way) {
  return trace_ClassifyPoint(trace_LastPosition(way), face) == Containment::Inside || trace_Intersects(way, face);
}

// Whether a way comes too near to an island. The first of the walls is the face's outline, which doesn't count.
bool MeetsIsland(const LeadRules &rules, const Trace &way) {
  const std::vector<int> met = rules.walls.CurvesNearer(way, rules.touchDistance - rules.tolerance);
  return !met.empty() && met.back() > 0;
}

}  // namespace

struct WaysIn::Detour {
  double length = 0;  // of the part along the pass
  Line line;          // on which the tool comes onto the pass
  Owned<Trace> way;   // both
};

void WaysIn::BeginLevel(const AreaWalls &walls) {
  const std::optional<double> top = run.cut.useGivenZ ? run.cut.givenZ : walls.standingTop;
  isFirst = walls.above->IsEmpty();
  firstTop = top.value_or(DBL_MAX);
  above = std::exchange(here, {});
}

bool WaysIn::Find(const LeadRules &rules, const Trace &face, const Vec3 &start, Owned<Trace> &way) {
  const Vec3 out = WayOut(start);
  if (start.z >= block.max.z || LengthXY(out) <= passlink_AirGap()) return true;
  const Line line{start + out, start};
  if (LengthXY(out) > run.longestWayIn || !IsFreeAbove(line)) return false;
  Owned<Trace> tried = trace_MakePolyline(line);
  if (CrossesFace(face, *tried) || IsBlocked(rules, *tried)) return false;
  // Around a face below a typed top there are mostly finished faces, and a ramp does less harm than a groove.
  if (run.cut.useGivenZ && IsBlockHigher() && CutsGroove(face, line)) return false;
  here.push_back(line);
  way = std::move(tried);
  return true;
}

Owned<Trace> WaysIn::FindAlong(const LeadRules &rules, const Trace &face, const Trace &pass) {
  if (!trace_IsClosedXY(pass)) return nullptr;
  for (auto &[length, line, way] : DetoursTo(pass)) {
    if (DistanceXY(line[0], line[1]) > run.longestWayIn || !IsFreeAbove(line)) continue;
    if (CutsGroove(face, line) || IsBlocked(rules, *trace_MakePolyline(line))) continue;
    here.push_back(line);
    return std::move(way);
  }
  return nullptr;
}

bool WaysIn::FindOverCuts(const LeadRules &rules, double radius, const ZLevel &level, const Vec3 &start,
                          Owned<Trace> &way) const {
  // A pass that begins by switching the compensation on comes after all cuts of its level.
  const TraceFoot cut = NearestCut(start, level);
  if (cut.distance > radius) return false;
  Owned<Trace> tried = trace_MakePolyline(Line{cut.point, start});
  if (!IsBlocked(rules, *tried)) way = std::move(tried);
  return true;
}

// How far from the block the middle of the tool is when the tool is beside it.
double WaysIn::BesideBlock() const { return run.radius + passlink_AirGap(); }

// The shortest move that takes the tool from a start to beside the block; zero if it is there already.
Vec3 WaysIn::WayOut(const Vec3 &start) const {
  const double beside = BesideBlock();
  const Vec3 ways[] = {
      kAxisX * std::max(block.max.x + beside - start.x, 0.0), kAxisX * std::min(block.min.x - beside - start.x, 0.0),
      kAxisY * std::max(block.max.y + beside - start.y, 0.0), kAxisY * std::min(block.min.y - beside - start.y, 0.0)};
  return *std::ranges::min_element(ways, {}, LengthXY);
}

// The detour that comes straight from a side of the block onto the pass, where the two are nearest to each other.
WaysIn::Detour WaysIn::DetourFrom(const Line &side, const Trace &reversedPass) {
  const TraceApproach nearest = trace_ClosestApproach(reversedPass, *trace_MakePolyline(side));
  const Vec3 &place = nearest.point1, out{nearest.point2.x, nearest.point2.y, place.z};
  TraceList pieces;
  trace_SplitAtLocation(reversedPass, {&reversedPass, nearest.element1.startNode, place, nearest.t1}, pieces);
  Owned<Trace> way = std::move(pieces.head->trace);
  const double length = trace_GetLengthXY(*way);
  trace_AppendPoint(*way, out);
  trace_RemoveDegenerateElements(way);
  if (way) ring_Reverse(*way);
  return {length, {out, place}, std::move(way)};
}

// A detour from each side of the block. The one with the shortest run along the pass comes first.
std::vector<WaysIn::Detour> WaysIn::DetoursTo(const Trace &pass) const {
  // Of equally near elements the first counts. On the reversed pass that is the one with the shortest run.
  const Owned<Trace> reversedPass = trace_Copy(pass);
  ring_Reverse(*reversedPass);
  BoundingBox around = block;
  bbox_ExpandBy(around, BesideBlock());
  const Owned<TraceListNode> sides = trace_MakeBoxRectangleNode(around);
  std::vector<Detour> detours;
  for (const TraceElement &side : trace_Elements(*sides->trace)) {
    detours.push_back(DetourFrom({side.Start(), side.End()}, *reversedPass));
  }
  std::ranges::sort(detours, {}, &Detour::length);
  return detours;
}

// Whether no more material stands over a way than the level can take. Below the first level, that is only sure where
// the level above has come in.
bool WaysIn::IsFreeAbove(const Line &line) const {
  // Around a face that was milled before, the block may be higher than what the first level takes.
  if (isFirst) return !IsBlockHigher() || WasCleared(line);
  const double hair = kSameShare * run.radius;
  return std::ranges::any_of(above, [&](const Line &other) {
    return DistanceXY(line[0], other[0]) <= hair && DistanceXY(line[1], other[1]) <= hair;
  });
}

// Whether the block reaches above what the first level takes.
bool WaysIn::IsBlockHigher() const { return firstTop < block.max.z - run.tolerance; }

// Whether earlier operations have cleared the way. They may have left a rim that this level can take as well.
bool WaysIn::WasCleared(const Line &line) const {
  if (!standing || !standing->IsKnown()) return false;
  const auto &[out, start] = line;
  const double cell = standing->map.cellSize;
  const double mostTop = std::max(firstTop + cell / 2, start.z + path25_MostOfFirstCut(run)) + run.tolerance;
  const StandingTool tool{.flutes = TPOS_Disc(std::max(run.radius - kDoubtfulCells * cell, 0.0))};
  return standing_LowestTip(*standing, tool, start, out) <= mostTop && IsClearBeyondRim(line);
}

// Whether nothing is left on the way beyond the tool's reach on the passes: the tool would cut a groove into that.
bool WaysIn::IsClearBeyondRim(const Line &line) const {
  const auto &[out, start] = line;
  const Vec3 rim = Lerp(start, out, std::min(run.radius / DistanceXY(start, out), 1.0));
  return standing_CoreTop(*standing, 0, rim, out) <= start.z;
}

// Whether the tool would cut a groove into what is around a face: that may stay as it is, or be another part. The whole
// width of the tool counts, because its middle may run along a slot or an edge.
bool WaysIn::CutsGroove(const Trace &face, const Line &line) const {
  const auto &[out, start] = line;
  if (!standing || !standing->IsKnown()) return DistanceXY(start, out) > run.radius + BesideBlock();
  const double step = kSampleShare * run.radius, width = kWidthShare * run.radius;
  const Vec3 inward = UnitOrZero(start - out), aside = Cross(kAxisZ, inward);
  const double length = DistanceXY(start, out);
  for (double along = 0; along < length + width; along += step) {
    for (double beside = -width; beside <= width; beside += step) {
      const bool isUnderTool = std::hypot(std::max(along - length, 0.0), beside) <= width;
      if (isUnderTool && StaysAround(face, out + along * inward + beside * aside)) return true;
    }
  }
  return false;
}

// Whether material is left at a place that the passes over the face don't reach.
bool WaysIn::StaysAround(const Trace &face, const Vec3 &place) const {
  return standing_CoreTop(*standing, 0, place) > place.z + kPointTolerance &&
         trace_ClassifyPoint(place, face, run.radius) == Containment::Outside;
}

// Whether an island, another face or the part is in the way.
bool WaysIn::IsBlocked(const LeadRules &rules, const Trace &way) const {
  if (MeetsIsland(rules, way) || rules.isBlocked(way)) return true;
  Owned<Trace> outward = trace_Copy(way);
  ring_Reverse(*outward);
  // `entersPart` keeps the stock below the tool, too, but it is only left on walls.
  trace_OffsetZ(std::max(run.cut.stock, 0.0), *outward);
  return rules.entersPart(*outward, trace_FirstPosition(*outward));
}
