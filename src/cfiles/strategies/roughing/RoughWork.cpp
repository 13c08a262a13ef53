#include "cfiles/strategies/roughing/RoughWork.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/curves/cv.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// In field steps.
constexpr double kIntoTheAir = 2.3;  // an open side, on the last node and smoothed, is still clear of the material
constexpr double kWholeCell = 1.5;

// Picks among the nodes of a shape round each node: `reach` columns to each side, and halfHeight(column) rows up and
// down, which must not grow outwards. The time is that of a few sweeps for each row and column of the shape.
template <class HalfHeight, class Pick>
Status Filter(const HeightMap &field, int reach, HalfHeight &&halfHeight, Pick &&pick, std::vector<float> &filtered) {
  std::vector<float> inColumn = field.heights, picked = field.heights;
  const auto takeShifted = [&](std::span<const float> from, std::size_t shift, std::span<float> into) {
    for (std::size_t i = shift; i < from.size(); ++i) into[i] = pick(into[i], from[i - shift]);
    for (std::size_t i = shift; i < from.size(); ++i) into[i - shift] = pick(into[i - shift], from[i]);
  };
  const std::size_t rows = field.ny;
  for (int column = reach, height = 0; column >= 0; --column) {
    while (height < halfHeight(column)) {
      if (appsup_CheckAbort()) return Status::Aborted;
      ++height;
      for (std::size_t first = 0; first < inColumn.size(); first += rows) {
        takeShifted({&field.heights[first], rows}, height, {&inColumn[first], rows});
      }
    }
    if (appsup_CheckAbort()) return Status::Aborted;
    takeShifted(inColumn, column * rows, picked);
  }
  filtered = std::move(picked);
  return Status::Ok;
}

// Where the tool can touch the stock, within the regions' box.
BoundingBox BoxOfWork(const PathRun &run, double margin) {
  BoundingBox box = path_BoxWithinReach(*run.job.stockProjection, margin);
  if (run.regions.empty()) return box;
  const BoundingBox regions = trace_GetListBoundingBox(run.boundaries);
  box.min = {std::max(box.min.x, regions.min.x - margin), std::max(box.min.y, regions.min.y - margin), box.min.z};
  box.max = {std::min(box.max.x, regions.max.x + margin), std::min(box.max.y, regions.max.y + margin), box.max.z};
  return box;
}

double SamplingFactor(const MopCutParams &cut) {
  return cut.samplingFactor == 0 ? 1 : std::clamp(cut.samplingFactor, 0.1, 1.0);
}

// By which the shank reaches beyond the flutes, where it may touch the stock.
double ShankOverhang(const Projection &stock) {
  if (!stock.shank) return 0;
  return std::max(MTOOL_LargestRadius(*stock.shank->projection->tool) - MTOOL_LargestRadius(*stock.tool), 0.0);
}

// The tool that the rest was projected with also touches the skin which the earlier operation left on purpose.
Status LeaveOutSkin(int nodes, const RoughWork &work, HeightMap &rest) {
  QX_TRY(path_LowerField(rest, nodes, rest.heights));
  for (std::size_t node = 0; node < rest.heights.size(); ++node) {
    float &height = rest.heights[node];
    const bool isSkin = height - work.skin <= work.part.heights[node] + work.run.tolerance;
    height = isSkin ? kNoTip : height - static_cast<float>(std::max(work.run.allowance, 0.0));
  }
  return Status::Ok;
}

}  // namespace

Status path_SampleRoughFields(RoughStock stock, RoughWork &work) {
  const PathRun &run = work.run;
  const double step = path_ChooseFieldStep(run, run.job.samplingStep * SamplingFactor(run.cut), BoxOfWork(run, 0));
  if (stock == RoughStock::Rest) work.skin = std::max(run.allowance, 0.0) + 2 * run.tolerance;
  const int skinNodes = static_cast<int>(std::ceil(work.skin / step));
  const double intoTheAir = skinNodes + kIntoTheAir + ShankOverhang(*run.job.stockProjection) / step;
  const BoundingBox box = BoxOfWork(run, intoTheAir * step);
  if (!bbox_IsValid(box)) return Status::NoToolpath;

  // The stock first: it may lie on the part's meshes, which hold the offsets of one tool at a time.
  QX_TRY(path_SampleField(kMapHeights, *run.job.stockProjection, box, step, work.material));
  HeightMap start = work.material;  // where only the shank touches the stock there is nothing to cut
  if (run.job.stockProjection->shank) {
    QX_TRY(path_SampleFieldOfFlutes(kMapHeights, *run.job.stockProjection, box, step, start));
  }
  QX_TRY(path_SampleField(kMapHeights, run.projection(), box, step, work.part));
  work.uncut = start;
  if (stock == RoughStock::Rest) QX_TRY(LeaveOutSkin(skinNodes, work, start));
  QX_TRY(path_SpreadField(start, intoTheAir, work.around));
  work.start = std::move(start.heights);
  work.inRegions.assign(work.start.size(), true);
  path_MarkRegionNodes(run, work.part, work.inRegions);
  return Status::Ok;
}

Status path_LowerField(const HeightMap &field, int nodes, std::vector<float> &lowered) {
  const auto square = [&](int) { return nodes; };
  return Filter(field, nodes, square, std::ranges::min, lowered);
}

Status path_SpreadField(const HeightMap &field, double nodes, std::vector<float> &spread) {
  const auto disc = [&](int column) { return static_cast<int>(std::sqrt(Square(nodes) - Square(column))); };
  return Filter(field, static_cast<int>(nodes), disc, std::ranges::max, spread);
}

double path_HighestNear(const Vec3 &from, const Vec3 &to, double distance, const HeightMap &field) {
  float highest = kNoTip;
  GBUFFSCAN_ForEachNodeNear(from, to, distance, field,
                            [&](std::size_t node, double) { highest = std::max(highest, field.heights[node]); });
  return highest;
}

double path_StandingTop(const RoughWork &work, const Vec3 &from, const Vec3 &to) {
  const double distance = kWholeCell * work.part.cellSize;
  return std::max(path_HighestNear(from, to, distance, work.part), path_HighestNear(from, to, distance, work.material));
}

Status path_SlowRough(const RoughWork &work) {
  const PathRun &run = work.run;
  const double distance = kWholeCell * work.uncut.cellSize;
  const auto standing = [&](const Vec3 &place) { return path_HighestNear(place, place, distance, work.uncut); };
  return passlink_SlowWayDown(run.job.stock.max.z, standing, *run.tool, run.toolpath);
}
