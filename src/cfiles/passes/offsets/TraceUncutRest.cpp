/*
 * Finds the regions that a larger reference tool leaves uncut and the present tool can still
 * reach. Both entry points describe by a callback where the centre of a tool of a given radius can
 * go, one inside nested regions, the other beside profiled curves. AppendRest calls it for both
 * radii, grows the places of the reference tool and subtracts them from those of the present one.
 * Point classes carried through these steps tell walls from the borders of cleared ground, and the
 * choice of regions beside curves depends on them.
 */
#include "cfiles/passes/offsets/TraceUncutRest.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceDistance.h"

namespace {

// Where the centre of a tool with that cut radius can go.
using Reachable = std::function<Status(double cutRadius, TraceList &region)>;

double WallDistance(const RestLevel &level, double cutRadius) {
  return traceoffset_SlotDistance(cutRadius + level.stock, level.tolerance);
}

Status AppendRest(const RestLevel &level, double radius, double referenceRadius, const Reachable &reachable,
                  TraceList &list) {
  if (appsup_CheckAbort()) return Status::Aborted;
  // A reference tool that is not larger by more than the tolerance leaves nothing to find, which
  // is no error.
  if (referenceRadius <= radius + level.tolerance) return Status::Ok;
  TraceList mine, theirs, cleared, rest;
  QX_TRY(reachable(radius, mine));
  QX_TRY(reachable(referenceRadius, theirs));
  // A film along the walls, thinner than the tolerance, counts as cleared.
  const double growth = referenceRadius - radius + level.tolerance;
  // A negative distance grows the region. With radii of 5 and 10 and a tolerance of 0.01 it grows
  // by 5.01: within 5 of a centre of the reference tool, the smaller tool sweeps only what that
  // one has cut.
  QX_TRY(traceoffset_OffsetRegion(-growth, level.tolerance, trace_TracesOf(theirs), {}, cleared));
  // Has to be set before the subtraction, so that the borders which the rest takes over from the
  // cleared ground are not counted as walls by IsWall.
  traceoffset_SetClass(kPointClass2, cleared);
  QX_TRY(traceoffset_SubtractKeepingSlots(level.tolerance, mine, cleared, rest));
  trace_RemoveSmallTraces(level.tolerance, level.tolerance * (radius + level.stock) / 8, rest);
  bslist_AppendList(std::move(rest), list);
  return Status::Ok;
}

// Both ends must carry the class for an element to be no wall. One that only touches cleared
// ground with one end still counts as a wall.
bool IsWall(const TraceElement &element) {
  return !(element.startNode->data.flags & element.endNode->data.flags & kPointClass2);
}

// Keeps the regions for which the test holds, with their holes.
void KeepRegions(const std::function<bool(const Traces &border)> &isWanted, TraceList &rest) {
  NestTree regions = tah_NestOf(rest);
  tracenest_SplitIntoRegions(regions);
  TraceList kept;
  for (NestNode &region : regions) {
    if (isWanted(tracenest_RegionBoundaries(region, region.children))) tracenest_MoveRegionTraces(region, kept);
  }
  // Comes last, for the nest was built from the traces in `rest`. The regions that were not moved
  // to `kept` are dropped here.
  rest = std::move(kept);
}

// The sum of weigh(middle) times the length, over the walls.
double WeighWalls(const Traces &border, const std::function<double(const Vec3 &)> &weigh) {
  double sum = 0;
  for (const Trace *trace : border) {
    for (const TraceElement &element : trace_Elements(*trace)) {
      if (IsWall(element)) sum += weigh(trace_ElementMidpoint(element)) * trace_ElementLength(element);
    }
  }
  return sum;
}

Status AppendRestOfRegion(const RestLevel &level, const MillToolRecord &tool, OffsetMode before,
                          const MillToolRecord &referenceTool, const NestNode &region, TraceList &list) {
  // In a face the outer boundary does not hold the tool back, so without islands there is no wall
  // to leave a rest at.
  if (before == OffsetMode::Face && region.children.empty()) return Status::Ok;
  double radius = 0, referenceRadius = 0;
  QX_TRY(traceoffset_CutRadius(tool, level.levelZ, *region.boundary, radius));
  QX_TRY(traceoffset_CutRadius(referenceTool, level.levelZ, *region.boundary, referenceRadius));
  const auto reachable = [&](double cutRadius, TraceList &places) {
    const double distance = WallDistance(level, cutRadius);
    if (before == OffsetMode::Face) return traceoffset_OffsetFace(cutRadius, distance, level.tolerance, region, places);
    QX_TRY(traceoffset_OffsetRegion(distance, level.tolerance, region, places));
    traceoffset_SetClass(kPointClass1, places);
    return Status::Ok;
  };
  return AppendRest(level, radius, referenceRadius, reachable, list);
}

// Wide enough for the reference tool to go all round the curves.
TraceList FieldAround(const Traces &curves, double referenceDistance) {
  BoundingBox box;
  for (const Trace *curve : curves) box = bbox_Union(box, trace_GetTightBox(*curve));
  // A reference radius of 10 with a stock of 0.5 gives a margin of 42.
  bbox_ExpandBy(box, 4 * referenceDistance);
  TraceList field;
  bslist_Append(trace_MakeBoxRectangleNode(box), field);
  // The rim of the field is no wall, and must not weigh in when regions are chosen.
  traceoffset_SetClass(kPointClass2, field);
  return field;
}

}  // namespace

Status TraceUncut_RestRegionsByTool(const RestLevel &level, const MillToolRecord &tool, OffsetMode before,
                                    const MillToolRecord &referenceTool, const NestTree &tree, TraceList &list) {
  TraceList rest;
  Status status = Status::Ok;
  tracenest_ForEachNode(tree, [&](const NestNode &node, int depth) {
    // Nodes at odd depth are the holes of the node above them and are handled with it as its
    // children. The walk goes on after a failure, so the remaining nodes are skipped here and the
    // first error is kept.
    if (status != Status::Ok || depth % 2) return;
    // Only the outermost regions can have been faced. Those at depth 2 and deeper lie inside a
    // hole and count as pockets.
    status = AppendRestOfRegion(level, tool, depth == 0 ? before : OffsetMode::Pocket, referenceTool, node, rest);
  });
  if (status == Status::Ok) bslist_AppendList(std::move(rest), list);
  return status;
}

// The rest is found on both sides of all curves at once. Then only the regions on the profiled side are kept.
Status TraceUncut_RestRegionsByRadius(const RestLevel &level, const MillToolRecord &tool,
                                      const ProfiledCurves &profiled, double referenceRadius, TraceList &list) {
  if (profiled.curves.empty()) return Status::Ok;
  double radius = 0;
  // The first curve stands for all of them in finding the cut radius.
  QX_TRY(traceoffset_CutRadius(tool, level.levelZ, *profiled.curves[0], radius));
  Traces walls = profiled.curves;
  walls.insert(walls.end(), profiled.others.begin(), profiled.others.end());
  const TraceList field = FieldAround(walls, referenceRadius + std::abs(level.stock));
  const auto reachable = [&](double cutRadius, TraceList &places) {
    TraceList tube;
    // The tube holds the places too near to a wall for the centre. The field without it is where
    // the tool can go, on both sides of the curves.
    QX_TRY(traceoffset_TubeOfTraces(WallDistance(level, cutRadius), level.tolerance, walls, tube));
    traceoffset_SetClass(kPointClass1, tube);
    return traceoffset_SubtractKeepingSlots(level.tolerance, field, tube, places);
  };
  TraceList rest;
  QX_TRY(AppendRest(level, radius, referenceRadius, reachable, rest));

  // Between two turns of an open curve a region has walls on both sides.
  const CurveIndex curves(profiled.curves);
  const auto vote = [&](const Vec3 &point) {
    const CurveIndex::Nearest nearest = curves.NearestTo(point);
    // A wall farther off than the tool's edge can come belongs to one of the other curves, and has
    // no vote.
    if (nearest.distance > radius + level.stock + level.tolerance) return 0.0;
    const bool onLeft = trace_SideOfPoint(point, *nearest.element->trace) > 0;
    // The profiled side counts double: 30 of wall on it against 50 on the other side gives 60 - 50
    // = 10, and the region stays. A sum of 0, as for a region with no wall near the profiled
    // curves, drops it.
    return onLeft == (profiled.side == OffsetSide::Left) ? 2.0 : -1.0;
  };
  KeepRegions([&](const Traces &border) { return WeighWalls(border, vote) > 0; }, rest);
  bslist_AppendList(std::move(rest), list);
  return Status::Ok;
}
