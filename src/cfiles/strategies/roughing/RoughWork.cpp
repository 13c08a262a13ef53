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

// What stands on the thinnest side of the part beyond what is left there on purpose. The tool has work only in a strip
// of that width. Two tolerances or less don't count; DBL_MAX without a side.
double ThinnestSide(const RoughWork &work) {
  const PathRun &run = work.run;
  const BoundingBox &part = run.projection().geom->box, &stock = run.job.stock;
  const double left = work.skin > 0 ? work.skin : run.allowance;
  double thinnest = DBL_MAX;
  for (const Vec3 &sides : {part.min - stock.min, stock.max - part.max}) {
    for (const double side : {sides.x, sides.y}) {
      if (side - left > 2 * run.tolerance) thinnest = std::min(thinnest, side - left);
    }
  }
  return thinnest;
}

double FieldStep(const RoughWork &work) {
  constexpr double kFiner = 4, kMostNodes = 4e6;
  const PathRun &run = work.run;
  const BoundingBox box = BoxOfWork(run, 0);
  const double usual = path_ChooseFieldStep(run, run.job.samplingStep * SamplingFactor(run.cut), box);
  if (!bbox_IsValid(box)) return usual;
  const double wanted = work.isFine ? 0 : ThinnestSide(work);
  return std::min(usual, std::max({wanted, usual / kFiner, GBUFF_FinestCell(kMostNodes, box)}));
}

// How far the shank reaches beyond the flutes, where it may touch the stock.
double ShankOverhang(const Projection &stock) {
  if (!stock.shank) return 0;
  return std::max(MTOOL_LargestRadius(*stock.shank->projection->tool) - MTOOL_LargestRadius(*stock.tool), 0.0);
}

// Samples the rest material with a thinner tool. It reaches through no more than the skin that the earlier operation
// left on purpose, and so meets only the rest behind the skin.
Status SampleBehindSkin(const RoughWork &work, const BoundingBox &box, double step, HeightMap &rest) {
  const PathRun &run = work.run;
  const Projection &stock = *run.job.stockProjection;
  MachiningTolerances tolerances = stock.tolerances;
  const double thinner = std::min(work.skin, tolerances.Allowance() + run.radius / 2);
  tolerances.stock -= thinner;
  Owned<Projection> narrow;
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, *run.tool, *stock.geom, narrow));
  QX_TRY(path_SampleFieldOfFlutes(kMapHeights, *narrow, box, step, rest));
  const double grown = std::max(run.allowance, 0.0) - thinner;
  for (float &height : rest.heights) height -= static_cast<float>(grown);
  return Status::Ok;
}

void LeaveOutFloors(const RoughWork &work, HeightMap &rest) {
  const double thinnest = 3 * work.run.tolerance;
  for (std::size_t node = 0; node < rest.heights.size(); ++node) {
    float &height = rest.heights[node];
    if (height <= work.part.heights[node] + thinnest) height = kNoTip;
  }
}

bool HasAllNeighbours(MapNode node, const FieldMask &mask, const HeightMap &field) {
  const auto [i, j] = node;
  if (i == 0 || j == 0 || i + 1 == field.nx || j + 1 == field.ny) return false;
  const std::size_t index = field.IndexOf(node), column = field.ny;
  return mask[index - 1] && mask[index + 1] && mask[index - column] && mask[index + column];
}

void MarkDisc(MapNode centre, double radius, const HeightMap &field, FieldMask &mask) {
  const int reach = static_cast<int>(radius);
  for (int i = std::max(centre.i - reach, 0); i <= std::min(centre.i + reach, field.nx - 1); ++i) {
    const int half = static_cast<int>(std::sqrt(Square(radius) - Square(i - centre.i)));
    const int first = std::max(centre.j - half, 0), last = std::min(centre.j + half, field.ny - 1);
    std::fill_n(mask.begin() + field.IndexOf({i, first}), last - first + 1, true);
  }
}

}  // namespace

Status path_SampleRoughFields(RoughStock stock, RoughWork &work) {
  const PathRun &run = work.run;
  // For a small mill what a coarse tolerance leaves in corners is worth a cut: else a lower level takes it in one go.
  if (stock == RoughStock::Rest) work.skin = std::max(run.allowance, 0.0) + std::min(2 * run.tolerance, run.radius / 8);
  const double step = FieldStep(work);
  work.intoTheAir = kIntoTheAir + (work.skin + ShankOverhang(*run.job.stockProjection)) / step;
  const BoundingBox box = BoxOfWork(run, work.intoTheAir * step);
  if (!bbox_IsValid(box)) return Status::NoToolpath;

  // The stock first: it may lie on the part's meshes, which hold the offsets of one tool at a time.
  if (run.job.findStandingPoints) QX_TRY(run.job.findStandingPoints({}, work.before));
  QX_TRY(path_SampleField(kMapHeights, *run.job.stockProjection, box, step, work.material));
  HeightMap start = work.material;  // where only the shank touches the stock there is nothing to cut
  if (run.job.stockProjection->shank) {
    QX_TRY(path_SampleFieldOfFlutes(kMapHeights, *run.job.stockProjection, box, step, start));
  }
  work.uncut = start;
  if (stock == RoughStock::Rest) QX_TRY(SampleBehindSkin(work, box, step, start));
  QX_TRY(path_SampleField(kMapHeights, run.projection(), box, step, work.part));
  if (stock == RoughStock::Rest) LeaveOutFloors(work, start);
  work.start = std::move(start.heights);
  work.inRegions.assign(work.start.size(), true);
  path_MarkRegionNodes(run, work.part, work.inRegions);
  return Status::Ok;
}

FieldMask path_SpreadMask(const FieldMask &mask, double nodes, const HeightMap &field) {
  FieldMask spread = mask;
  for (int i = 0; i < field.nx; ++i) {
    for (int j = 0; j < field.ny; ++j) {
      if (mask[field.IndexOf({i, j})] && !HasAllNeighbours({i, j}, mask, field)) MarkDisc({i, j}, nodes, field, spread);
    }
  }
  return spread;
}

double path_HighestNear(const Vec3 &from, const Vec3 &to, double distance, const HeightMap &field) {
  float highest = kNoTip;
  GBUFFSCAN_ForEachNodeNear(
      from, to, distance, field, [&](float height) { return height > highest; },
      [&](std::size_t node, double) { highest = field.heights[node]; });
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
