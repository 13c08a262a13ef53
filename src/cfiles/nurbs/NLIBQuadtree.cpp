/*
 * Refines the parameter plane of a surface into a quadtree and carries the polygons of the face
 * down with the cells. Both public routines check the surface, make one TrimCell of the face and
 * start a TreeBuilder, whose recursion asks ChooseSplit about each cell: breaks of the knots come
 * first, then sag, warp, crowding and holes. A cell for which none of these asks for a split stays
 * a leaf. The caller's root is assigned only after the whole tree stands, so a failed or cancelled
 * build leaves it as it was.
 */
#include "cfiles/nurbs/NLIBQuadtree.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/nurbs/TrimCell.h"
#include "cfiles/trace/splines/NLIBStroke.h"
#include "kits/nlib/sampling.h"

namespace {

constexpr std::size_t kMaxLeafPoints = 64;  // clipping ears takes their square
constexpr double kRectangleShare = 1e-3;
constexpr double kWarpShare = 0.8;  // of the tolerance: the strokes of the trims have taken some

using Values = std::vector<double>;

// The breaks, and the middle of a closed direction that has no other.
Values NLIBStroke_GetInitialSplits(const NlibSurface &surface, int direction) {
  const Values breaks = nlib_Breaks(U_surknt(surface, direction));
  if (breaks.size() == 2 && U_issurc(surface, direction)) return {(breaks[0] + breaks[1]) / 2};
  return breaks;
}

// The middle one of those that lie strictly between the two.
std::optional<double> NLIBStroke_FindSplitValue(const Values &splits, double low, double high) {
  // Splits equal to either bound are left out. With splits 0, 1, 2, 3, 4 and a cell from 0 to 4,
  // three remain and index 3 / 2 = 1 picks 2, so a run of breaks is halved rather than peeled off
  // one by one. In a cell narrower than two snaps low exceeds high and `end` may come before
  // `first`, hence the test by order.
  const auto first = std::ranges::upper_bound(splits, low), end = std::ranges::lower_bound(splits, high);
  return first < end ? std::optional(first[(end - first) / 2]) : std::nullopt;
}

BoundingBox BoxOfFace(const TrimCell &cell) {
  BoundingBox box;
  for (const TrimPolygon &polygon : cell.polygons) box = bbox_Union(box, trim_BoxOf(polygon));
  return box;
}

// Corners near the border are not enough, since a triangle can have all of its corners there and
// cover half the box. So the area must also reach 1 - 4 * 0.001 = 99.6% of it, which allows for a
// strip of a thousandth along each side.
bool FillsBox(const TrimCell &cell, const BoundingBox &box) {
  const Vec3 size = bbox_Size(box);
  BoundingBox core = box;
  bbox_Expand(core, size * -kRectangleShare);
  const auto isInCore = [&](const Vec3 &point) { return bbox_ContainsPoint2D(point, core); };
  return cell.polygons.size() == 1 && std::ranges::none_of(cell.polygons[0], isInCore) &&
         trim_SignedArea(cell.polygons[0]) >= size.x * size.y * (1 - 4 * kRectangleShare);
}

// Whether the cell has a hole that touches none of its sides. Once a split has opened such a hole, it is a bay of the
// polygon around it.
bool HasHole(const TrimCell &cell) {
  return std::ranges::any_of(cell.polygons, [&](const TrimPolygon &polygon) {
    if (trim_SignedArea(polygon) >= 0) return false;
    const auto [low, high] = trim_BoxOf(polygon);
    return low.x > cell.range.min.x && low.y > cell.range.min.y && high.x < cell.range.max.x &&
           high.y < cell.range.max.y;
  });
}

bool IsCrowded(const TrimCell &cell) {
  std::size_t count = 0;
  for (const TrimPolygon &polygon : cell.polygons) count += polygon.size();
  return count > kMaxLeafPoints;
}

// Like the sag, but from the place that each sample would have at an even pace. A patch may be flat and still bend a
// slanted line of the parameter plane, as a fan does.
PatchSag MeasureWarp(const PointGrid &samples, const Values &us, const Values &vs, int longer) {
  const int lastI = samples.rows - 1, lastJ = samples.columns - 1;
  PatchSag warp{.longer = longer};
  for (int i = 0; i <= lastI; ++i) {
    for (int j = 0; j <= lastJ; ++j) {
      // Where us are 0, 1 and 4, the middle sample is expected a quarter of the way along its
      // line. HalvingOfSmooth turns away a box without extent beforehand, as that would make these
      // divisors zero.
      const Vec3 evenU = Lerp(samples.At(0, j), samples.At(lastI, j), (us[i] - us[0]) / (us[lastI] - us[0]));
      const Vec3 evenV = Lerp(samples.At(i, 0), samples.At(i, lastJ), (vs[j] - vs[0]) / (vs[lastJ] - vs[0]));
      warp.along[kAlongU] = std::max(warp.along[kAlongU], Distance(samples.At(i, j), evenU));
      warp.along[kAlongV] = std::max(warp.along[kAlongV], Distance(samples.At(i, j), evenV));
    }
  }
  // A quarter of this sum is the distance from the centre of the bilinear patch to the middle of
  // either diagonal. With three corners at height 0 and one at 1, the centre is at 0.25 and the
  // diagonals pass it at 0 and 0.5.
  warp.twist = Length(samples.At(0, 0) + samples.At(lastI, lastJ) - samples.At(lastI, 0) - samples.At(0, lastJ)) / 4;
  return warp;
}

class TreeBuilder {
 public:
  TreeBuilder(double allowed, const NlibSurface &shape) : tolerance(allowed), surface(shape) {
    const Vec3 size = bbox_Size(U_surpar(surface));
    const double parameterTolerance = NlibInterface_ParameterTolerance(surface);
    snap = size * kSamePlaceShare;
    for (const int axis : kSurfaceDirections) {
      splits[axis] = NLIBStroke_GetInitialSplits(surface, axis);
      // Halving for flatness or crowding stops at this width. Splits at breaks do not heed it.
      narrowest[axis] = std::max(parameterTolerance, std::ldexp(size[axis], -kMaxHalvings));
    }
  }

  Status NLIBStroke_BuildCell(TrimCell part, QuadCell &cell) {
    if (appsup_CheckAbort()) return Status::Aborted;
    // Counts split cells and leaves alike, over the whole recursion.
    if (++cellCount > kMaxQuadCells) return Status::NoSolution;
    const Halving halving = ChooseSplit(part, cell.centre);
    const bool inU = halving.along[kAlongU], inV = halving.along[kAlongV];
    // Distances from the split to the four sides, which differ when the split is a break: a range
    // from 0 to 10 with a break at 3 gives left 3 and right 7. A leaf gets them too, from its
    // middle.
    cell.left = cell.centre.x - part.range.min.x;
    cell.right = part.range.max.x - cell.centre.x;
    cell.down = cell.centre.y - part.range.min.y;
    cell.up = part.range.max.y - cell.centre.y;
    if (!halving.Any()) return Status::Ok;
    return trim_ForEachPart(std::move(part), inU, inV, cell.centre, snap, [&](int corner, TrimCell ofChild) {
      // The child is linked before the recursion goes on, so that a failure further down leaves no
      // cell outside the tree.
      QuadCell *child = cell.children[corner] = new QuadCell{.parent = &cell};
      // After a split in one direction a child stands for two quadrants and is entered under both:
      // in u, corner 0 also fills slot 3 and corner 1 slot 2; in v, corner 0 also fills slot 1 and
      // corner 2 slot 3.
      if (inU != inV) cell.children[inU ? 3 - corner : corner + 1] = child;
      return NLIBStroke_BuildCell(std::move(ofChild), *child);
    });
  }

 private:
  // A break comes first, and then the other direction waits: its test would look across all the breaks.
  Halving ChooseSplit(const TrimCell &part, Vec3 &centre) const {
    centre = bbox_Centre(part.range);
    Halving halving;
    // Outside the face a cell stays a leaf, whatever breaks run through it.
    if (part.polygons.empty()) return halving;
    for (const int axis : kSurfaceDirections) {
      // A break within the snap of a side counts as lying on it, or the split would cut off a
      // sliver.
      const double low = part.range.min[axis] + snap[axis], high = part.range.max[axis] - snap[axis];
      const std::optional<double> split = NLIBStroke_FindSplitValue(splits[axis], low, high);
      halving.along[axis] = split.has_value();
      centre[axis] = split.value_or(centre[axis]);
    }
    return halving.Any() ? halving : HalvingOfSmooth(part);
  }

  Halving HalvingOfSmooth(const TrimCell &part) const {
    const BoundingBox box = BoxOfFace(part);
    if (!(box.min.x < box.max.x && box.min.y < box.max.y)) return {};
    // Samples span the box of the polygons, not the cell, so that bends of the surface beyond the
    // face cause no splits.
    const Values us = nlib_Samples(surface.u, box.min.x, box.max.x), vs = nlib_Samples(surface.v, box.min.y, box.max.y);
    const PointGrid samples = nlib_PointsAt(surface, us, vs);
    const PatchSag sag = nlib_MeasureSag(samples);
    Halving halving = nlib_HalvingFor(sag, tolerance);
    // A polygon that fills its box has no slanted sides for the surface to bend, so there the sag
    // alone decides.
    if (!halving.Any() && !FillsBox(part, box)) {
      halving = nlib_HalvingFor(MeasureWarp(samples, us, vs, sag.longer), tolerance * kWarpShare);
    }
    if (!halving.Any() && IsCrowded(part)) halving.along[sag.longer] = true;
    const Vec3 size = bbox_Size(part.range);
    for (const int axis : kSurfaceDirections) halving.along[axis] = halving.along[axis] && size[axis] > narrowest[axis];
    // This follows the limit on width and overrides it, because a hole must be opened even where
    // the surface needs no finer cells. Beyond 8 snaps, each half keeps more than 4.
    if (!halving.Any() && HasHole(part)) halving.along[sag.longer] = size[sag.longer] > 8 * snap[sag.longer];
    return halving;
  }

  const double tolerance;
  const NlibSurface &surface;
  Values splits[2];
  Vec3 snap, narrowest;
  int cellCount = 0;
};

Status CheckSurface(const NlibSurface &surface) {
  QX_TRY(E_surdef(surface));
  return NLIBStroke_IsTooWide(N_surbox(surface)) ? Status::NurbsFailed : Status::Ok;
}

Status Build(double tolerance, const NlibSurface &surface, TrimCell face, Owned<QuadCell> &root) {
  Owned<QuadCell> made = MakeOwned<QuadCell>();
  QX_TRY(TreeBuilder(tolerance, surface).NLIBStroke_BuildCell(std::move(face), *made));
  root = std::move(made);
  return Status::Ok;
}

}  // namespace

Status NLIBStroke_BuildQuadtree(double tolerance, const NlibSurface &surface, Owned<QuadCell> &root) {
  QX_TRY(CheckSurface(surface));
  return Build(tolerance, surface, trim_WholeCell(U_surpar(surface)), root);
}

Status NLIBStroke_BuildTrimmedQuadtree(double tolerance, const NlibSurface &surface, const TraceList &loops,
                                       Owned<QuadCell> &root) {
  if (loops.empty()) return Status::NullReference;
  QX_TRY(CheckSurface(surface));
  return Build(tolerance, surface, trim_CellOfLoops(U_surpar(surface), loops), root);
}
