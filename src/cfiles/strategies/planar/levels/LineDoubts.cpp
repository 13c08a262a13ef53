#include "cfiles/strategies/planar/levels/LineDoubts.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr int kMostWindows = 16;

// Narrower than any groove that is worth a second cut.
double FineCell() { return bs_IsMetric() ? 0.03 : 0.001; }
// The cell of a map that has few enough nodes to take only a moment, even on a large plate.
double CoarseCell(const BoundingBox &box) {
  constexpr double kNodes = 1e5, kNodesAlong = 2000;
  const Vec3 size = bbox_Size(box);
  return std::max({std::sqrt(size.x * size.y / kNodes), std::max(size.x, size.y) / kNodesAlong, FineCell()});
}

// On a line, under more than a first cut may take.
struct DeepPlace {
  Vec3 tip;
  double depth = 0;
  double toLooked = DBL_MAX;  // from the nearest place that was looked at closely
};

// The deepest of those that lie together stands for them all.
void AddPlace(const DeepPlace &place, double cell, std::vector<DeepPlace> &places) {
  if (places.empty() || DistanceXY(places.back().tip, place.tip) > cell) {
    places.push_back(place);
  } else if (place.depth > places.back().depth) {
    places.back() = place;
  }
}

double DepthAt(const Vec3 &tip, const StandingStock &standing) { return standing_CoreTop(standing, 0, tip) - tip.z; }

Status FindDeepPlaces(double most, const StandingStock &standing, const PlanarRun &run,
                      std::vector<DeepPlace> &places) {
  const double cell = standing.map.cellSize;
  for (const auto &[from, to] : run.depths.firstMoves) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const double steps = std::max(std::ceil(DistanceXY(from, to) / cell), 1.0);
    for (int i = 1; i <= steps; ++i) {
      const Vec3 tip = Lerp(from, to, i / steps);
      const double depth = DepthAt(tip, standing);
      if (depth > most) AddPlace({tip, depth}, cell, places);
    }
  }
  return Status::Ok;
}

Status LookClosely(const Vec3 &tip, const PlanarRun &run, double &depth) {
  BoundingBox window{tip, tip};
  bbox_ExpandBy(window, 4 * FineCell());
  StandingStock points;
  QX_TRY(run.job.findStandingPoints({window, FineCell()}, points));
  depth = points.IsKnown() ? DepthAt(tip, points) : 0;
  return Status::Ok;
}

// Looks closely at some of the places until one is really deeper than `most`, and gives its depth; 0 if none is.
// Between the nodes of a coarse map a narrow groove may be lost. So the deepest place comes first, and then always the
// one that is farthest from all others, for a line may go on where its groove ends.
Status LookAtPlaces(double most, const PlanarRun &run, std::vector<DeepPlace> places, double &depth) {
  auto next = std::ranges::max_element(places, {}, &DeepPlace::depth);
  for (int i = 0; i < kMostWindows && next->toLooked > FineCell(); ++i) {
    const Vec3 tip = next->tip;
    QX_TRY(LookClosely(tip, run, depth));
    if (depth > most + FineCell() / 2) return Status::Ok;
    for (DeepPlace &place : places) place.toLooked = std::min(place.toLooked, DistanceXY(place.tip, tip));
    next = std::ranges::max_element(places, {}, &DeepPlace::toLooked);
  }
  depth = 0;
  return Status::Ok;
}

// Finds the greatest depth on the map of the whole stock, for a stock that is an offset of the part can't be seen in
// windows. Beside the flank of a groove this map errs by up to two cells, so only places that are deeper than `most` by
// that much count.
Status FindInWholeStock(double most, const PlanarRun &run, double &depth) {
  const StandingStock *standing = nullptr;
  QX_TRY(run.job.findStanding(standing));
  if (!standing->IsKnown()) return Status::Ok;
  std::vector<DeepPlace> places;
  QX_TRY(FindDeepPlaces(most + 2 * standing->map.cellSize, *standing, run, places));
  for (const DeepPlace &place : places) depth = std::max(depth, place.depth);
  return Status::Ok;
}

Status FindMaterialOverLines(double most, const PlanarRun &run, double &depth) {
  depth = 0;
  BoundingBox box;
  for (const auto &[from, to] : run.depths.firstMoves) {
    bbox_AddPoint(box, from);
    bbox_AddPoint(box, to);
  }
  const double cell = CoarseCell(box);
  bbox_ExpandBy(box, 2 * cell);
  StandingStock standing;
  QX_TRY(run.job.findStandingPoints({box, cell}, standing));
  if (!standing.IsKnown()) {
    const bool isOverStock = bbox_IsValid(run.job.boxes.stock) && bbox_Overlaps2D(box, run.job.boxes.stock);
    return isOverStock && run.job.findStanding ? FindInWholeStock(most, run, depth) : Status::Ok;
  }
  std::vector<DeepPlace> places;
  QX_TRY(FindDeepPlaces(most, standing, run, places));
  return places.empty() ? Status::Ok : LookAtPlaces(most, run, std::move(places), depth);
}

}  // namespace

void path25_NoteLips(double top, std::span<const double> levels, PlanarRun &run) {
  const bool goesUnder = levels.size() > 1 && top - levels.back() > MTOOL_HeadHeight(run.job.tool) + kPointTolerance;
  run.depths.millsOffLips = run.depths.millsOffLips || goesUnder;
}

void path25_NoteFirstCuts(const TraceList &passes, double lowest, PlanarRun &run) {
  const double most = path25_MostOfFirstCut(run);
  const double top = path_MaterialTop(run.job.boxes, run.job.clearance, run.top);
  for (const TraceListNode &pass : passes) {
    if (top - std::max(trace_GetBoundingBox(*pass.trace).min.z, lowest) <= most) continue;
    const Owned<Trace> chords = trace_StrokeArcs(run.tolerance, *pass.trace);
    for (const TraceElement &element : trace_Elements(*chords)) {
      const Vec3 &from = element.Start(), &to = element.End();
      if (std::min(from.z, to.z) >= lowest - kPointTolerance) run.depths.firstMoves.push_back({from, to});
    }
  }
}

Status path25_DoubtLines(const PlanarRun &run) {
  if (run.depths.millsOffLips) {
    remarks_AddDoubt({0,
                      "The head of this tool goes under a lip, but on the upper levels it would mill the lip off.  "
                      "Type the whole depth as \"Rough Depth/Cut\"."});
  }
  bool isAtBottom = false;
  QX_TRY(path25_DoubtCurvesAtBottom(false, run, isAtBottom));
  if (!isAtBottom) path25_DoubtBelowStock(run);
  if (isAtBottom || run.depths.firstMoves.empty() || !run.job.findStandingPoints) return Status::Ok;
  double depth = 0;
  QX_TRY(FindMaterialOverLines(path25_MostOfFirstCut(run), run, depth));
  if (depth > 0) path25_DoubtMaterialOverLine(depth, run);
  return Status::Ok;
}
