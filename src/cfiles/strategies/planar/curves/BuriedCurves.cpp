/*
 * Samples places along the curves of the job's regions, measures how far the part stands above
 * each place, and adds a remark if the median of these depths exceeds the tolerance. At a place
 * the lowest height across the curve counts, so one free side is enough to bring its depth down.
 * One grid of the part's triangles, built per call, serves all these lookups.
 */
#include "cfiles/strategies/planar/curves/BuriedCurves.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/drop/SPOS.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"

namespace {

// Up to 1250 curves get 16 places each; 5000 curves get 4 each, and a curve never gets fewer than
// 1.
constexpr int kPlacesOnCurve = 16, kMostPlaces = 20'000;

// The lowest height of the part on a short way across a curve; -DBL_MAX if the part is missing anywhere on it.
double LowestAcross(const CurvePoint &place, double reach, Grid &part) {
  // Exactly over an edge the grid finds nothing, and edges like to run at round distances.
  const double hair = bs_GetTolerance(Tolerance::General) / 11;
  const Vec3 aside = UnitOrZero(Cross(kAxisZ, place.tangent));
  double lowest = DBL_MAX;
  for (const double distance :
       {-0.97 * reach, -0.47 * reach, -0.23 * reach, hair, 0.23 * reach, 0.47 * reach, 0.97 * reach}) {
    const std::optional<Vec3> ground = SPOS_PartHeightAt(place.point + aside * distance, part);
    lowest = std::min(lowest, ground ? ground->z : -DBL_MAX);
  }
  return lowest;
}

}  // namespace

Status path25_TellBuriedCurves(PlanarRun &run) {
  if (!run.job.part || !bbox_IsValid(run.job.part->box)) return Status::Ok;
  Owned<Grid> part;
  QX_TRY(GRID_Update(GridLists::Triangles, *run.job.part, run.job.part->box, run.radius, part));
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const double reach = std::min(run.radius / 2, run.job.samplingStep);
  const double countsFrom = run.inTheWay ? run.inTheWay->CountsFrom() : -DBL_MAX;
  const int placesOnCurve = std::clamp(kMostPlaces / bslist_Count(run.job.regions), 1, kPlacesOnCurve);
  std::vector<double> depths;
  for (const TraceListNode &curve : run.job.regions) {
    for (const CurvePoint &place : ground_PlacesAlong(*curve.trace, placesOnCurve)) {
      const double ground = LowestAcross(place, reach, *part);
      // A missing ground is -DBL_MAX. It fails this test even if `countsFrom` is -DBL_MAX too, for
      // the tolerance is lost in rounding, so the place counts as 0.
      depths.push_back(ground > countsFrom + tolerance ? ground - place.point.z : 0);
    }
  }
  if (depths.empty()) return Status::Ok;
  // With an even count this is the upper of the two middle values: of 0, 0, 3 and 5 it is 3, so
  // half of the places suffice.
  const auto middle = depths.begin() + std::ssize(depths) / 2;
  std::ranges::nth_element(depths, middle);
  if (*middle <= tolerance) return Status::Ok;
  run.heldOffByShank = run.endsLinesEarly = run.leavesGaps = false;
  remarks_Add({0,
               "The part is %1 higher than the selected curves, on both sides of them, so the tool has no room.  "
               "Select curves on the face that is cut, or move these curves there with \"Translate Selection\".",
               {text_Format("%.6g", *middle)}});
  return Status::Ok;
}
