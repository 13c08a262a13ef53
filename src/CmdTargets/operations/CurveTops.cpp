#include "CmdTargets/operations/CurveTops.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/strategies/planar/curves/StackedCurves.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

// Less is meant rather: how far the curve runs from the place, and how large it is.
std::pair<double, double> RankOf(const Trace &curve, const Vec3 &place) {
  // A closed curve round the place gets distance 0, so size decides among nested ones: of flat
  // squares 10 and 50 wide, the diagonals 14.1 and 70.7 make the smaller win. An open curve
  // competes by its distance alone.
  const bool isRound = trace_IsClosedXY(curve) && trace_ClassifyPoint(place, curve) != Containment::Outside;
  return {isRound ? 0 : trace_FindClosestElement(place, curve).distance, Length(bbox_Size(trace_GetTightBox(curve)))};
}

}  // namespace

double curvetop_At(const Vec3 &place, bool countIslands, const CoordFrame &frame, const MopRegions &curves) {
  TraceList copies, joined;
  for (const Trace *curve : curves) trace_AppendToList(trace_CopyInFrame(frame, *curve), copies);
  const PrepareOptions options{.keepOpen = true, .keepSelfCrossings = true};
  // Also keeps min_element below from returning the end of an empty range, which must not be
  // dereferenced.
  if (trace_PrepareRegions(options, 0, copies, joined) != Status::Ok || joined.empty()) return place.z;
  path25_KeepHighest(bs_GetTolerance(Tolerance::General), joined);
  NestTree regions;
  if (countIslands) {
    regions = tah_NestOf(joined);
    tracenest_SplitIntoRegions(regions);
  } else {
    tracenest_MakeNodes(joined, regions);
  }
  // Only the boundary is ranked. Islands can raise the height that is returned, but don't affect
  // which region is chosen.
  const auto rank = [&](const NestNode &region) { return RankOf(*region.boundary, place); };
  return tracenest_GetNodeBoundingBox(*std::ranges::min_element(regions, {}, rank)).max.z;
}
