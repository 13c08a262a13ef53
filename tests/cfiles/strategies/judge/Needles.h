// The stock of the simulated cut: a box of upright needles, one in each cell of a grid. A needle stands at a random
// place in its cell, so that no cut lines up with them.
#pragma once

#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/strategies/judge/Cutter.h"

// Square cells over a box, seen from above, counted row by row.
struct Cells {
  Cells(const BoundingBox &over, double side);
  // The side that makes about so many of them.
  static double SideFor(const BoundingBox &over, double count);

  int Count() const { return columns * rows; }
  int IndexOf(const Vec3 &point) const { return Row(point.y) * columns + Column(point.x); }
  Vec3 Centre(int index) const;
  // Always the same place for one cell.
  Vec3 Somewhere(int index) const;

  // Calls `visit(index)` for all that may lie within `reach` of the way.
  template <class Visit>
  void Near(const Stretch &way, double reach, Visit &&visit) const {
    const auto [left, right] = std::minmax(way.from.x, way.to.x);
    const auto [front, back] = std::minmax(way.from.y, way.to.y);
    const int first = Column(left - reach), last = Column(right + reach), lastRow = Row(back + reach);
    for (int row = Row(front - reach); row <= lastRow; ++row) {
      for (int column = first; column <= last; ++column) visit(row * columns + column);
    }
  }

  BoundingBox box;
  double size;
  int columns, rows;

 private:
  int Column(double x) const { return static_cast<int>(std::clamp((x - box.min.x) / size, 0.0, columns - 1.0)); }
  int Row(double y) const { return static_cast<int>(std::clamp((y - box.min.y) / size, 0.0, rows - 1.0)); }
};

class Needles {
 public:
  enum class Places { Random, Centres };  // the second for pictures
  Needles(const BoundingBox &stock, double cell, Places places = Places::Random);

  // Calls `taken(top, height)` for each needle that is cut: where its top was, and how much comes off.
  template <class Taken>
  void Cut(const Cutter &cutter, const Stretch &way, Taken &&taken) {
    if (way.Lowest() >= cells.box.max.z) return;
    cells.Near(way, cutter.RadiusAt(cells.box.max.z - way.Lowest()), [&](int index) {
      Vec3 &top = tops[index];
      if (top.z <= way.Lowest() || IsGone(top)) return;
      const double height = std::max(cutter.Lowers(way, top), cells.box.min.z);
      if (height < top.z) taken(top, top.z - height);
      top.z = height;
    });
  }
  void Cut(const Cutter &cutter, const Stretch &way) {
    Cut(cutter, way, [](const Vec3 &, double) {});
  }

  bool IsGone(const Vec3 &top) const { return top.z <= cells.box.min.z; }

  Cells cells;
  std::vector<Vec3> tops;  // by cell; lower them for a stock that is no box
};
