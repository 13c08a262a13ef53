/*
 * Builds the lines of the construction grid, one family along each axis, and thins them to suit
 * the camera. The positive half of each line through the origin is left to shape_OfGridAxes, which
 * gives it a colour of its own. Both round the extents to whole cells, so that the axes end where
 * the grid does.
 */
#include "cfiles/base/geometry/bs.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

constexpr double kLeastGapPixels = 2;

// The upper limit keeps line numbers exact in a double, which holds all whole numbers up to about
// 9e15.
double CellsIn(double extent, double spacing) { return std::clamp(bs_Round(extent / spacing), 1.0, 1e15); }

// The lines along `along`, `cellsAcross` to either side of the origin.
struct LineFamily {
  Vec3 across, along;
  double cellsAcross = 0, cellsAlong = 0;
};

void AddFamily(const ConstructionGrid &grid, const LineFamily &family, const CViewport &camera, Shape &shape) {
  // Zero when the lines run towards the viewer; the gap is then 0, and the test below returns
  // before anything is divided by it.
  const Vec3 sideways = UnitOrZero(Cross(family.along, camera.GetNormal()), kPointTolerance);
  const Vec3 step = family.across * grid.spacing, half = family.along * (family.cellsAlong * grid.spacing);
  shape.AddLine(grid.frame.origin - half, grid.frame.origin);
  const double gap = Dot(step, sideways);  // between neighbours, as seen
  if (std::abs(gap) * family.cellsAcross < camera.WorldLengthOfPixels(kLeastGapPixels)) return;
  // A power of two, so that zooming out drops every other line and leaves the rest in place. If
  // two pixels are worth 10 units and the gap is 3, log2(3.33) rounds up to 2, and every fourth
  // line is drawn, 12 units apart.
  const double stride =
      std::exp2(std::max(0.0, std::ceil(std::log2(camera.WorldLengthOfPixels(kLeastGapPixels) / std::abs(gap)))));
  const double middle = Dot(camera.GetEye() - grid.frame.origin, sideways) / gap;
  const double reach = (camera.GetWindowExtents().Width() + camera.GetWindowExtents().Height()) / std::abs(gap);
  const double last = std::min(middle + reach, family.cellsAcross);
  // Starting at a multiple of the stride keeps the choice of lines the same while the camera pans.
  for (double i = std::ceil(std::max(middle - reach, -family.cellsAcross) / stride) * stride; i <= last; i += stride) {
    if (i != 0) shape.AddLine(grid.frame.origin + step * i - half, grid.frame.origin + step * i + half);
  }
}

}  // namespace

Shape shape_OfGrid(const ConstructionGrid &grid, const CViewport &camera) {
  Shape shape{Primitive::Lines, grid.frame.origin};
  const double cellsX = CellsIn(grid.extentX, grid.spacing), cellsY = CellsIn(grid.extentY, grid.spacing);
  AddFamily(grid, {grid.frame.axes.x, grid.frame.axes.y, cellsX, cellsY}, camera, shape);
  AddFamily(grid, {grid.frame.axes.y, grid.frame.axes.x, cellsY, cellsX}, camera, shape);
  return shape;
}

Shape shape_OfGridAxes(const ConstructionGrid &grid, RgbColor xColor, RgbColor yColor) {
  const auto &[origin, axes] = grid.frame;
  Shape shape{Primitive::Lines, origin};
  shape.AddLine(origin, origin + axes.y * (CellsIn(grid.extentY, grid.spacing) * grid.spacing), yColor);
  shape.AddLine(origin, origin + axes.x * (CellsIn(grid.extentX, grid.spacing) * grid.spacing), xColor);
  return shape;
}
