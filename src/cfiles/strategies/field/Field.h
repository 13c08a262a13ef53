// The field: the tips of the tool, sampled once for a whole operation on a square grid. A strategy asks it where the
// tip meets some condition, and drops the tool again only along the borders of what it finds.
//
//   const double step = path_ChooseFieldStep(run, run.job.samplingStep, box);
//   HeightMap field;
//   QX_TRY(path_SampleField(kMapHeights, run.projection(), box, step, field));
//   const FieldMask mask = path_MaskOf(field, [&](auto node) { return field.heights[node] <= z; });
//   FieldAreas areas = path_FindAreas(mask, field);
//
//   FieldAreas.h   connected nodes, and their order     AreaBorder.h   the exact border of an area
//   CutLevels.h    the heights of the levels            LevelWalls.h   the walls on all of them
//   SlopeMarks.h   where the part is steep
#pragma once

#include <vector>

#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/strategies/PathRun.h"

// The flag of a node at which the shank, and not the flutes, rests on the part.
inline constexpr std::uint32_t kCellHeldUp = 0x2;

// The height of a node at which the tool touches nothing.
inline constexpr float kNoTip = -1e30f;

// The one that is wanted; finer as far as that is cheap, and coarser for a box that is too large.
double path_ChooseFieldStep(const TipProbe &probe, double wanted, const BoundingBox &box);

// Below it a field would be too large, or finer than the tolerance.
double path_FinestFieldStep(const TipProbe &probe, const BoundingBox &box);

// The part's box, grown sideways by the largest radius of the projection's tool and a margin.
BoundingBox path_BoxWithinReach(const Projection &projection, double margin);

// Over the box and two cells round it; the same box and step give the same nodes. It refreshes the projection first.
// Fails as GBUFF_Build does.
Status path_SampleField(MapContent content, Projection &projection, const BoundingBox &box, double step,
                        HeightMap &field);
// Samples the field as if the tool had no shank.
Status path_SampleFieldOfFlutes(MapContent content, Projection &projection, const BoundingBox &box, double step,
                                HeightMap &field);

// For each node, by HeightMap::IndexOf, whether it meets a condition.
using FieldMask = std::vector<std::uint8_t>;

template <class Condition>
FieldMask path_MaskOf(const HeightMap &field, Condition &&holdsAt) {
  FieldMask mask(field.heights.size());
  for (std::size_t node = 0; node < mask.size(); ++node) mask[node] = holdsAt(node);
  return mask;
}

// Clears every node that lies outside the run's regions, if it has any.
void path_MarkRegionNodes(const PathRun &run, const HeightMap &field, FieldMask &mask);
// The same for any closed polylines; what lies inside two of them is outside.
void path_KeepNodesInside(std::span<const Trace *const> boundaries, const HeightMap &field, FieldMask &mask);

// At a height of the caller's.
inline Vec3 path_PlaceOf(MapNode node, double z, const HeightMap &field) {
  return {field.X(node.i), field.Y(node.j), z};
}
