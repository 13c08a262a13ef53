/*
 * Turns needles or a part into grids of heights and tells how far one grid is off the other. The
 * part's relief usually goes through IgnoreAround before Compare, which leaves out the cells
 * marked there. Both reliefs must have the same grid, since cells are matched by index.
 */
#include "cfiles/strategies/judge/Relief.h"

#include "cfiles/strategies/judge/moves.h"

namespace {

constexpr double kIgnored = HUGE_VAL;

template <class Visit>
void VisitAround(const Relief &relief, int index, Visit &&visit) {
  const int rows = static_cast<int>(relief.heights.size()) / relief.columns;
  for (int up = -1; up <= 1; ++up) {
    int row = index / relief.columns + up;
    if (relief.isRound) row = (row + rows) % rows;
    if (row < 0 || row >= rows) continue;
    for (int aside = -1; aside <= 1; ++aside) {
      const int column = index % relief.columns + aside;
      if (column >= 0 && column < relief.columns) visit(row * relief.columns + column);
    }
  }
}

bool IsAtRim(const Relief &relief, int index) {
  const int rows = static_cast<int>(relief.heights.size()) / relief.columns, column = index % relief.columns;
  return column == 0 || column == relief.columns - 1 || index / relief.columns == 0 ||
         index / relief.columns == rows - 1;
}

}  // namespace

Relief ReliefOf(const Needles &stock, double skin) {
  const double bottom = stock.cells.box.min.z + skin;
  Relief relief{.columns = stock.cells.columns};
  for (const Vec3 &top : stock.tops) relief.heights.push_back(top.z <= bottom ? -HUGE_VAL : top.z);
  return relief;
}

Relief ReliefOf(const Soup &part, const Needles &places) {
  // A copy, so that the caller's needles keep their heights.
  Needles upper = places;
  LowerTo(part, 0, upper);
  return ReliefOf(upper);
}

void IgnoreAround(Relief &part) {
  std::vector<int> open;
  const auto ignore = [&](int index) {
    if (part.heights[index] != -HUGE_VAL) return;
    // Marked before it is queued, so no cell is queued twice. The fill spreads through empty cells
    // only, so a hole enclosed by the part is not reached.
    part.heights[index] = kIgnored;
    open.push_back(index);
  };
  for (int i = 0; i < std::ssize(part.heights); ++i) {
    if (IsAtRim(part, i)) ignore(i);
  }
  while (!open.empty()) {
    const int index = open.back();
    open.pop_back();
    VisitAround(part, index, ignore);
  }
}

Misfit Compare(const Relief &made, const Relief &wanted, double tolerance) {
  Misfit misfit;
  double compared = 0;
  for (int i = 0; i < std::ssize(made.heights); ++i) {
    double low = HUGE_VAL, high = -HUGE_VAL;
    VisitAround(wanted, i, [&](int near) {
      low = std::min(low, wanted.heights[near]);
      high = std::max(high, wanted.heights[near]);
    });
    // One ignored neighbour is enough to leave the cell out.
    if (high == kIgnored) continue;
    ++compared;
    const double height = made.heights[i];
    const bool isClosed = height > high && high == -HUGE_VAL, isOpen = height < low && height == -HUGE_VAL;
    // With 2 to 5 around, a height of 6 is off by 1, one of 1 by -1 and one of 3 by 0.
    const double off = isClosed || isOpen ? 0 : std::max(height - high, 0.0) + std::min(height - low, 0.0);
    misfit.closed += isClosed;
    misfit.open += isOpen;
    // Where nothing meets nothing, the difference of infinities is not a number. With the old
    // value as first argument, std::max and std::min keep it.
    misfit.most = std::max(misfit.most, off);
    misfit.least = std::min(misfit.least, off);
    misfit.share += std::abs(off) > tolerance || isClosed || isOpen;
  }
  misfit.share /= std::max(compared, 1.0);
  return misfit;
}
