#include "cfiles/passes/levels/LevelsFromPart.h"

#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/projection/projline.h"
#include "cfiles/contact/stock/GBUFFSCAN2D.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/mesh/meshcurves.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr int kVotes = 32;

// The tips on the two sides of a curve; -DBL_MAX where the probe touches nothing.
struct Across {
  double left, right;
};

Status ProbeAcross(const CurvePoint &place, double halfWidth, LineProjector &projector, Across &across) {
  const Vec3 aside = UnitOrZero(Cross(kAxisZ, place.tangent)) * (2 * halfWidth);
  proj_SetLine(place.point + aside, place.point - aside, projector);
  QX_TRY(proj_PrepareLine(projector));
  const auto tipAt = [&](const Vec3 &query) {
    const ToolPosition position = proj_PositionAt(projector, query);
    return position.valid ? position.tip.z : -DBL_MAX;
  };
  across = {tipAt(projector.start), tipAt(projector.end)};
  return Status::Ok;
}

// The middles of so many stretches of equal length, on the curve itself.
std::vector<CurvePoint> PlacesAlong(const Trace &curve, int count) {
  std::vector<CurvePoint> places;
  const double step = trace_GetLength(curve) / count;
  double ahead = step / 2;
  for (const TraceElement &element : trace_Elements(curve)) {
    const FittedCurve fitted = trace_FitElement(element);
    const double length = fitted.Length();
    for (; ahead < length; ahead += step) places.push_back(fitted.Evaluate(ahead / length));
    ahead -= length;
  }
  return places;
}

Status PartIsHigherOnTheLeft(const Trace &curve, double halfWidth, LineProjector &projector, bool &higher) {
  int votes = 0;
  for (const CurvePoint &place : PlacesAlong(curve, kVotes)) {
    Across across;
    QX_TRY(ProbeAcross(place, halfWidth, projector, across));
    if (across.left > across.right + kPointTolerance) ++votes;
    if (across.right > across.left + kPointTolerance) --votes;
  }
  higher = votes > 0;
  return Status::Ok;
}

}  // namespace

Status tah_ComputeStepDownLevelsToPart(const StepDown &steps, std::span<const double> islandTops,
                                       const NestNode &region, const HeightMap &map, ZLevels &levels) {
  double lowest = DBL_MAX;
  TraceList outlines;
  tah_CollectNestTraces(-DBL_MAX, region, outlines);
  trace_StrokeArcsInList(bs_GetTolerance(Tolerance::General), outlines);
  for (const NestNode &stroked : tah_NestOf(outlines)) GBUFFSCAN2D_NestMinHeight(stroked, map, lowest);
  return tah_ComputeStepDownLevels(tah_StepDownTo(lowest, steps), islandTops, levels);
}

Status tah_ComputeProfileStepDownLevels(const StepDown &steps, double halfWidth, const Trace &profile,
                                        LineProjector &projector, ZLevels &levels) {
  double lowest = 0;
  QX_TRY(tah_MinHeightAcrossProfile(halfWidth, profile, projector, lowest));
  return tah_ComputeStepDownLevels(tah_StepDownTo(lowest, steps), {}, levels);
}

Status tah_MinHeightAcrossProfile(double halfWidth, const Trace &profile, LineProjector &projector, double &height) {
  const Projection &projection = *projector.projection;
  const Owned<Trace> stroked = trace_StrokeArcs(4 * projection.tolerances.Mean(), profile);
  double lowest = DBL_MAX;
  for (const TraceElement &element : trace_Elements(*stroked)) {
    if (DistanceXY(element.Start(), element.End()) < kPointTolerance) continue;
    Across across;
    QX_TRY(ProbeAcross(trace_FitElement(element).Evaluate(0.5), halfWidth, projector, across));
    lowest = std::min({lowest, across.left, across.right});
  }
  height = std::max(lowest, geom_GetBBox(*projection.geom).min.z);
  return Status::Ok;
}

ElemArray<double> tah_CollectFlatHeights(double window, const Geom &part, double top, double offset) {
  TraceList outlines;
  for (const Owned<Mesh> &mesh : part.meshes) mesh_ExtractFlatAreaBoundaries(nullptr, *mesh, outlines);
  std::set<double, std::greater<>> flats;
  for (const TraceListNode &outline : outlines) flats.insert(trace_GetBoundingBox(*outline.trace).max.z);
  ElemArray<double> heights;
  for (const double flat : flats) {
    const double height = flat + offset + kAboveIsland;
    if (flat < top - window && (heights.empty() || heights.back() - height > window)) array_Append(height, heights);
  }
  return heights;
}

Status tahzlevel_OrientRegions(bool reversed, double halfWidth, LineProjector &projector, TraceList &curves) {
  for (TraceListNode &curve : curves) {
    bool wrongWay = false;
    QX_TRY(PartIsHigherOnTheLeft(*curve.trace, halfWidth, projector, wrongWay));
    if (wrongWay != reversed) ring_Reverse(*curve.trace);
    if (appsup_CheckAbort()) return Status::Aborted;
  }
  return Status::Ok;
}
