/*
 * Measures the part and turns the result into levels, heights or curve directions. Both step-down
 * routines first ask for the highest ground, inside a region or beside a profile, then fit the
 * steps to it through StepDownToGround and leave the levels to tah_ComputeStepDownLevels. A
 * failing probe ends them before that call. The other two routines stand alone: one reads flat
 * heights from the meshes, the other reverses curves in place.
 */
#include "cfiles/passes/levels/LevelsFromPart.h"

#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/mesh/meshcurves.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// Lets the steps end at the ground, or at the bottom of the part where there is none. If the curves lie below the
// ground, the steps begin at the ground: the curves would lead the tool into the part.
StepDown StepDownToGround(double ground, const Projection &probe, StepDown steps) {
  if (ground > steps.top + bs_GetTolerance(Tolerance::General)) steps.top = ground;
  // The maximum puts the bottom of the part's box in place of a lower ground. With the top just
  // raised to the ground the way down is 0, which leaves one level there.
  return tah_StepDownTo(std::max(ground, geom_GetBBox(*probe.geom).min.z), steps);
}

}  // namespace

Status tah_ComputeStepDownLevelsToPart(const StepDown &steps, std::span<const double> islandTops,
                                       const NestNode &region, double toolRadius, Projection &probe, ZLevels &levels) {
  double ground = 0;
  QX_TRY(ground_HighestInside(region, toolRadius, probe, ground));
  return tah_ComputeStepDownLevels(StepDownToGround(ground, probe, steps), islandTops, levels);
}

Status tah_ComputeProfileStepDownLevels(const StepDown &steps, double halfWidth, const Trace &profile,
                                        const SweptGround &swept, LineProjector &probe, ZLevels &levels) {
  GroundAcross across;
  double ground = 0;
  QX_TRY(ground_LookAcross(profile, halfWidth, probe, across));
  // None falls to the right side here, so only the left is left to ask below.
  const GroundSide lower = across.step == GroundStep::UpToTheRight ? GroundSide::Left : GroundSide::Right;
  QX_TRY(ground_HighestBeside(profile, lower, swept, *probe.projection, ground));
  if (across.step == GroundStep::None) {
    double onTheLeft = 0;
    QX_TRY(ground_HighestBeside(profile, GroundSide::Left, swept, *probe.projection, onTheLeft));
    ground = std::max(ground, onTheLeft);
  }
  return tah_ComputeStepDownLevels(StepDownToGround(ground, *probe.projection, steps), {}, levels);
}

ElemArray<double> tah_CollectFlatHeights(double window, const Geom &part, double top, double offset) {
  TraceList outlines;
  for (const Owned<Mesh> &mesh : part.meshes) mesh_ExtractFlatAreaBoundaries(nullptr, *mesh, outlines);
  std::set<double, std::greater<>> flats;
  for (const TraceListNode &outline : outlines) flats.insert(trace_GetBoundingBox(*outline.trace).max.z);
  ElemArray<double> heights;
  for (const double flat : flats) {
    const double height = flat + offset + kAboveIsland;
    // Each height is compared with the last one kept, not the last one seen. Flats at 10, 9.5 and
    // 9 with a window of 0.7 keep 10 and 9 if the top is high enough.
    if (flat < top - window && (heights.empty() || heights.back() - height > window)) array_Append(height, heights);
  }
  return heights;
}

Status tahzlevel_OrientRegions(bool reversed, double halfWidth, const FindEdge &findEdge, LineProjector &projector,
                               TraceList &curves) {
  for (TraceListNode &curve : curves) {
    GroundStep up = GroundStep::None;
    QX_TRY(findEdge(*curve.trace, up));
    if (up == GroundStep::None) {
      GroundAcross across;
      QX_TRY(ground_LookAcross(*curve.trace, halfWidth, projector, across));
      up = across.step;
    }
    // Where both lookups leave None, the curve is treated like UpToTheRight, so it is turned only
    // with `reversed`.
    if ((up == GroundStep::UpToTheLeft) != reversed) ring_Reverse(*curve.trace);
    if (appsup_CheckAbort()) return Status::Aborted;
  }
  return Status::Ok;
}
