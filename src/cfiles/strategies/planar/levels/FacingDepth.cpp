#include "cfiles/strategies/planar/levels/FacingDepth.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

// How far the facing ends below its highest curve as that was drawn. With "Top (T)" the depth is measured from there,
// and a hair doesn't count.
double DepthBelowCurves(const PlanarRun &run) {
  if (!run.cut.useGivenZ) return run.cutDepth;
  double highest = -DBL_MAX;
  for (const TraceListNode &curve : run.curves) highest = std::max(highest, run.DrawnAt(*curve.trace));
  const double below = highest - (run.cut.givenZ - run.cutDepth);
  return below > ground_Hair() ? below : 0;
}

// Whether the middle of the tool goes through the part on the last level. What stands apart doesn't count, for the
// passes keep off it.
Status GoesIntoPart(const PlanarRun &run, bool &goesIn) {
  goesIn = false;
  const auto isAbove = [&](double height, const DepthNotes::Move &move) {
    return height > move.from.z + ground_Hair();
  };
  std::vector<DepthNotes::Move> moves = run.depths.lastMoves;
  std::erase_if(moves, [&](const auto &move) { return !isAbove(run.job.part->box.max.z, move); });
  if (moves.empty()) return Status::Ok;
  Owned<Projection> probe;
  Owned<LineProjector> projector;
  QX_TRY(path25_MakeThinProbe(run.job.samplingStep, run, *run.job.part, probe));
  QX_TRY(passlink_CreateProjector(*probe, projector));
  for (const DepthNotes::Move &move : moves) {
    double height = 0;
    QX_TRY(passlink_MaxHeightAlongLine(move.from, move.to, *projector, height));
    goesIn = isAbove(height, move);
    if (goesIn) break;
  }
  return Status::Ok;
}

// Whether a face that was drawn off the part leaves out what stands on the part's lower ground. With "Top (T)" the
// depth is that of the ground.
bool SparesLowTop(const PlanarRun &run) {
  return !run.cut.useGivenZ && std::ranges::any_of(run.curves, [&](const TraceListNode &curve) {
    return run.FactsOf(*curve.trace).sparesLowTop;
  });
}

// The box of the block or, if that isn't known, of the drawing.
BoundingBox BlockOf(const JobBoxes &boxes) { return bbox_IsValid(boxes.stock) ? boxes.stock : boxes.curves; }

// Whether the faces cover the block. They may stop short of its edges by up to the mill's radius.
bool LiesWithinFaces(BoundingBox block, const PlanarRun &run) {
  constexpr int kPlaces = 200;
  const Vec3 size = bbox_Size(block);
  bbox_ExpandBy(block, -std::min({run.radius, 0.4 * size.x, 0.4 * size.y}));
  const CurveIndex index(run.curves);
  const std::vector<const Trace *> faces = trace_TracesOf(run.curves);
  const auto isWithin = [&](const CurvePoint &place) {
    return index.IsWithin(bs_GetTolerance(Tolerance::General), place.point) ||
           std::ranges::any_of(faces, [&](const Trace *face) {
             return trace_ClassifyPoint(place.point, *face) == Containment::Inside;
           });
  };
  return std::ranges::all_of(ground_PlacesAlong(*trace_MakeBoxRectangleNode(block)->trace, kPlaces), isWithin);
}

// Whether the faces reach as far as a block that was made from drawn curves. Such a block may be round, so only the
// boxes are compared.
bool IsDrawnWithinFaces(const BoundingBox &block, const PlanarRun &run) {
  BoundingBox faces = trace_GetListBoundingBox(run.curves);
  bbox_ExpandBy(faces, run.radius);
  return run.job.boxes.isStockDrawn && bbox_Contains2D(block, faces);
}

// Whether the facing removes the raw top of the whole block: no other curve in view is above the new floor.
bool FacesRawTop(const PlanarRun &run) {
  const BoundingBox block = BlockOf(run.job.boxes), &others = run.job.boxes.otherCurves;
  const double tolerance = bs_GetTolerance(Tolerance::General), floor = run.lowestCurve - run.cutDepth;
  const bool areOthersBelow = !bbox_IsValid(others) || others.max.z <= floor + tolerance;
  return areOthersBelow && block.max.z <= run.lowestCurve + tolerance &&
         (IsDrawnWithinFaces(block, run) || LiesWithinFaces(block, run));
}

}  // namespace

Status path25_DoubtFacingDepth(const PlanarRun &run) {
  if (run.cut.useGivenZ && !run.job.part) return Status::Ok;
  const double below = DepthBelowCurves(run);
  if (std::min(run.cutDepth, below) <= kPointTolerance || run.depths.hasIslands) return Status::Ok;
  bool isMeant = false;
  if (run.job.part) {
    bool goesIn = false;
    QX_TRY(GoesIntoPart(run, goesIn));
    isMeant = !goesIn && !SparesLowTop(run);
  } else {
    isMeant = FacesRawTop(run);
  }
  if (isMeant) return Status::Ok;
  remarks_AddDoubt({0,
                    "Facing removes everything above the curve anyway, and \"Total Cut Depth\" removes %1 more.  All "
                    "other depths are still measured from their curves.  For a step, use Pocketing: facing runs over "
                    "the edge, into whatever is beside it.",
                    {text_Format("%.4g", below)}});
  return Status::Ok;
}
