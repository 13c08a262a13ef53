/*
 * Lays the grid of cells over the stock's box and stands one needle in each.
 */
#include "cfiles/strategies/judge/Needles.h"

#include "support/random.h"

Cells::Cells(const BoundingBox &over, double side)
    : box(over),
      size(side),
      columns(static_cast<int>(std::max(std::ceil(bbox_Size(over).x / side), 1.0))),
      rows(static_cast<int>(std::max(std::ceil(bbox_Size(over).y / side), 1.0))) {}

double Cells::SideFor(const BoundingBox &over, double count) {
  const Vec3 size = bbox_Size(over);
  // A box of 100 by 50 and a count of 5000 give a side of 1. The other terms keep a box without
  // width from getting far too many cells.
  return std::max({std::sqrt(size.x * size.y / count), size.x / count, size.y / count, 1e-9});
}

Vec3 Cells::Centre(int index) const {
  return {box.min.x + (index % columns + 0.5) * size, box.min.y + (index / columns + 0.5) * size};
}

Vec3 Cells::Somewhere(int index) const { return Centre(index) + InXY(Random(index).Point(size / 2)); }

Needles::Needles(const BoundingBox &stock, double cell, Places places) : cells(stock, cell), tops(cells.Count()) {
  for (int i = 0; i < cells.Count(); ++i) {
    tops[i] = places == Places::Random ? cells.Somewhere(i) : cells.Centre(i);
    // Cells are rounded up and may reach past the box; a needle out there starts as gone.
    tops[i].z = bbox_ContainsPoint2D(tops[i], stock) ? stock.max.z : stock.min.z;
  }
}
