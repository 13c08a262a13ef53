/*
 * Places a square lattice on a plane and brings picked points onto it. FitToBox sets the plane,
 * the spacing and the extents, and the point methods read them. Snap and ConstrainToAxes both
 * start from ProjectAlongDirection, so a change there reaches every picked point.
 */
#include "objects/ConstructionGrid.h"

#include "cfiles/curves/cv.h"
#include "cfiles/curves/pln.h"

bool ConstructionGrid::DiffersFrom(const ConstructionGrid &other) const {
  return spacing != other.spacing || marginCells != other.marginCells || extentX != other.extentX ||
         extentY != other.extentY || frame != other.frame;
}

void ConstructionGrid::FitToBox(const BoundingBox &box) {
  constexpr double kCellOfLongerSide = 0.04;
  // Set before the checks, so a box without size in X and Y still moves the grid.
  frame = {bbox_Centre(box)};
  if (!bbox_IsValid(box)) return;
  const Vec3 size = bbox_Size(box);
  const double cell = kCellOfLongerSide * std::max(size.x, size.y);
  if (cell <= kZeroTolerance) return;
  spacing = cell;
  // For a box of 100 by 30 with 5 margin cells the spacing is 4; X gives ceil(12.5) + 5 = 18
  // cells, or 72, and Y gives ceil(3.75) + 5 = 9 cells, or 36.
  extentX = (std::ceil(size.x / 2 / spacing) + marginCells) * spacing;
  extentY = (std::ceil(size.y / 2 / spacing) + marginCells) * spacing;
}

BoundingBox ConstructionGrid::GetBoundingBox() const {
  const Vec3 half{extentX, extentY, 0};
  return {frame.origin - half, frame.origin + half};
}

Vec3 ConstructionGrid::ProjectAlongDirection(const Vec3 &point, const Along &along) const {
  const auto crossing = pln_IntersectLine(point, point + along.direction, frame.origin, frame.axes.z);
  if (crossing) return crossing->point;
  const Vec3 way = UnitOrZero(along.direction);  // the plane is seen from its edge
  // A zero direction leaves the point where it is.
  return point + way * Dot(frame.origin - point, way);
}

Vec3 ConstructionGrid::Snap(const Vec3 &point, const Along &along) const {
  const Vec3 projected = ProjectAlongDirection(point, along);
  if (!snap || spacing <= kZeroTolerance) return projected;
  // Rounding happens in the plane's own coordinates: with spacing 5, a local x of 12 is 2.4 cells
  // and becomes 10.
  const Vec3 cells = ToLocal(frame, projected) / spacing;
  return ToWorld(frame, Vec3{std::round(cells.x), std::round(cells.y), 0} * spacing);
}

Vec3 ConstructionGrid::ConstrainToAxes(const Vec3 &point, const Along &first, const Along &second) const {
  const Vec3 from = ProjectAlongDirection(point, first);
  const Vec3 to = ProjectAlongDirection(point, second);
  const Foot onX = cv_ProjectPointOnLine(to, from, from + frame.axes.x);
  const Foot onY = cv_ProjectPointOnLine(to, from, from + frame.axes.y);
  return onX.distance < onY.distance ? onX.point : onY.point;
}
