// ConstructionGrid: the square lattice on the construction plane, onto which picked points are projected and rounded.
#pragma once

#include <cstdint>

#include "cfiles/base/geometry/bbox.h"

// The direction along which a point is projected; a type of its own, so that it can't change places with the point.
struct Along {
  explicit Along(const Vec3 &towards) : direction(towards) {}
  Vec3 direction;
};

struct ConstructionGrid {
  bool snap = false;
  double spacing = 1;                 // up to kZeroTolerance there is no grid
  std::int32_t marginCells = 5;       // around a box that it is fitted to
  double extentX = 25, extentY = 25;  // to either side of the origin
  CoordFrame frame;                   // the construction plane; its Z axis is the normal

  // In anything but `snap`.
  bool DiffersFrom(const ConstructionGrid &other) const;

  // Level, through the centre of the box, with 25 cells along its longer side. A box that is empty, or a point seen
  // from above, leaves spacing and extents.
  void FitToBox(const BoundingBox &box);
  // The box of the grid, as if its plane were level.
  BoundingBox GetBoundingBox() const;

  // Where the direction runs along the plane, the depth is that of the plane's origin.
  Vec3 ProjectAlongDirection(const Vec3 &point, const Along &along) const;
  // The projected point; while `snap` is on, the node nearest to it.
  Vec3 Snap(const Vec3 &point, const Along &along) const;
  // Projects the point both ways, then moves the second onto the nearer of the plane's axes through the first.
  Vec3 ConstrainToAxes(const Vec3 &point, const Along &first, const Along &second) const;
};
