/*
 * Samples the tips of a tool on a square grid and clears the mask nodes that lie outside closed
 * boundaries. The flutes and the shank are sampled apart, over the same box and step, so that a
 * node has the same index in both maps and the higher tip can win there. Each map is built in a
 * local and moved out last, so a failure leaves the caller's field as it was.
 */
#include "cfiles/strategies/field/Field.h"

#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/trace/TraceElement.h"

namespace {

constexpr double kCheapNodeCount = 1e6, kMostNodes = 16e6;

// The step at which the box holds about nodeCount nodes: 100 by 100 with 1e6 nodes gives 0.1. An
// invalid box gives 0, so that other bounds decide.
double StepFor(double nodeCount, const BoundingBox &box) {
  return bbox_IsValid(box) ? std::sqrt(bbox_Size(box).x * bbox_Size(box).y / nodeCount) : 0;
}

// Raises the tips where the shank holds the tool up. Both maps have the same nodes.
void HoldUpField(const ShankProjection &by, const HeightMap &shank, HeightMap &field) {
  for (std::size_t node = 0; node < field.heights.size(); ++node) {
    const float tip = static_cast<float>(shank.heights[node] - by.height);
    const bool touches = field.cellFlags[node] & kCellValid;
    // Where the flutes touch nothing, the node has no height to compare with, so the shank counts
    // as soon as its tip is above the lowest one allowed.
    if (!(shank.cellFlags[node] & kCellValid) || tip <= (touches ? field.heights[node] : by.lowestTip)) continue;
    field.heights[node] = tip;
    field.cellFlags[node] = kCellValid | kCellHeldUp;
    if (!field.normals.empty()) field.normals[node] = shank.normals[node];
    field.box.zMin = std::min(field.box.zMin, double(tip));
    field.box.zMax = std::max(field.box.zMax, double(tip));
  }
}

// For each column, the y at which the boundaries cross it.
std::vector<std::vector<double>> ColumnCrossings(std::span<const Trace *const> boundaries, const HeightMap &field) {
  std::vector<std::vector<double>> crossings(field.nx);
  for (const Trace *boundary : boundaries) {
    for (const TraceElement &line : trace_Elements(*boundary)) {
      const Vec3 &a = line.Start(), &b = line.End();
      const NodeSpan columns = GBUFFSCAN_NodeSpan(0, field, a, b);
      for (int i = columns.first; i <= columns.last; ++i) {
        const double x = field.X(i);
        // An end on the column counts as left of it. So a boundary that passes through a corner
        // there crosses once, and a line along the column not at all.
        if ((a.x <= x) != (b.x <= x)) crossings[i].push_back(std::lerp(a.y, b.y, (x - a.x) / (b.x - a.x)));
      }
    }
  }
  return crossings;
}

}  // namespace

double path_ChooseFieldStep(const TipProbe &probe, double wanted, const BoundingBox &box) {
  // With a radius of 4 and a box of 100 by 100 this is max(0.5, 0.1) = 0.5, and a wanted step of 1
  // becomes 0.5.
  const double cheap = std::max(probe.radius / 8, StepFor(kCheapNodeCount, box));
  const BoundingBox sampled = bbox_Union(box, path_BoxWithinReach(*probe.projector.projection, 0));
  return std::max(std::min({wanted, probe.radius / 2, cheap}), path_FinestFieldStep(probe, sampled));
}

double path_FinestFieldStep(const TipProbe &probe, const BoundingBox &box) {
  return std::max(probe.tolerance, GBUFF_FinestCell(kMostNodes, box));
}

BoundingBox path_BoxWithinReach(const Projection &projection, double margin) {
  BoundingBox box = projection.geom->box;
  const double shank = projection.shank ? MTOOL_LargestRadius(*projection.shank->projection->tool) : 0;
  const double reach = std::max(MTOOL_LargestRadius(*projection.tool), shank) + margin;
  if (bbox_IsValid(box)) bbox_Expand(box, {reach, reach, 0});
  return box;
}

Status path_SampleField(MapContent content, Projection &projection, const BoundingBox &box, double step,
                        HeightMap &field) {
  HeightMap sampled;
  QX_TRY(path_SampleFieldOfFlutes(content, projection, box, step, sampled));
  if (projection.shank) {
    HeightMap shank;
    QX_TRY(path_SampleFieldOfFlutes(content, *projection.shank->projection, box, step, shank));
    HoldUpField(*projection.shank, shank, sampled);
  }
  field = std::move(sampled);
  return Status::Ok;
}

Status path_SampleFieldOfFlutes(MapContent content, Projection &projection, const BoundingBox &box, double step,
                                HeightMap &field) {
  if (!bbox_IsValid(box)) return Status::BadArgument;
  QX_TRY(proj_Refresh(projection));
  HeightMap sampled;
  QX_TRY(GBUFF_Build(content, projection.grid.get(), projection.tool.get(), GBUFF_BoxFromBounds(box), kNoTip, step,
                     projection.tolerances.Mean(), sampled));
  sampled.tool = nullptr;
  sampled.part = {};
  field = std::move(sampled);
  return Status::Ok;
}

void path_MarkRegionNodes(const PathRun &run, const HeightMap &field, FieldMask &mask) {
  // Without boundaries no node has a crossing below it and the whole mask would be cleared, hence
  // the test.
  if (!run.regions.empty()) path_KeepNodesInside(trace_TracesOf(run.boundaries), field, mask);
}

void path_KeepNodesInside(std::span<const Trace *const> boundaries, const HeightMap &field, FieldMask &mask) {
  std::vector<std::vector<double>> crossings = ColumnCrossings(boundaries, field);
  for (int i = 0; i < field.nx; ++i) {
    std::vector<double> &column = crossings[i];
    std::ranges::sort(column);
    std::size_t passed = 0;
    // An odd number of crossings at or below a node means inside. With crossings at 2 and 5, the
    // nodes at 2 and 3 stay, while those at 1 and 5 are cleared.
    for (int j = 0; j < field.ny; ++j) {
      while (passed < column.size() && column[passed] <= field.Y(j)) ++passed;
      if (passed % 2 == 0) mask[field.IndexOf({i, j})] = false;
    }
  }
}
