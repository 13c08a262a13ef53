/*
 * Turns the needle tops of a cut stock into a picture with a pixel for each cell, coloured by
 * height and slope.
 */
#include "lab/relief.h"

Image PictureOf(const Needles &stock) {
  const Cells &cells = stock.cells;
  // Starting one cell below the top keeps the divisor further down from being zero on an uncut
  // stock.
  double lowest = cells.box.max.z - cells.size;
  for (const Vec3 &top : stock.tops) {
    if (!stock.IsGone(top)) lowest = std::min(lowest, top.z);
  }
  Image image(cells.columns, cells.rows, {255, 255, 255});
  for (int i = 0; i < cells.Count(); ++i) {
    const int column = i % cells.columns, row = i / cells.columns;
    const double z = stock.tops[i].z;
    if (stock.IsGone(stock.tops[i])) continue;
    const Vec3 slope{column > 0 ? stock.tops[i - 1].z - z : 0, row > 0 ? stock.tops[i - cells.columns].z - z : 0,
                     cells.size};
    image.At(column, cells.rows - 1 - row) = ReliefColour((z - lowest) / (cells.box.max.z - lowest), UnitOrZero(slope));
  }
  return image;
}
