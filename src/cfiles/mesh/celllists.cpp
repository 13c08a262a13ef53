/*
 * Files each thing under the cells of one level of a pyramid of grids and answers searches from a
 * table sorted by cell. Reset lays out the levels, and until it has run Add drops what it is
 * given. Add picks a level by the estimated number of cells and only appends entries to an
 * unsorted list. SortAdded merges these into the table, and Find and CountInCell call it first, so
 * adding and searching in turn costs a full pass each time. ForEachCell serves both adding and
 * searching, so the patches it computes for the two can be compared directly.
 */
#include "cfiles/mesh/celllists.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"

namespace {

// A few things may lie in many cells each, a million only in a few.
constexpr double kAffordableEntries = 2e6, kMinCellsPerThing = 8, kMaxCellsPerThing = 64;
constexpr int kAddedBlockSize = 4096;
constexpr std::size_t kEntriesPerPoll = 1 << 19;
// Clamped to 0 to 255, a step fits the single byte that a patch has for it.
constexpr int kPatchSteps = 256;
constexpr std::uint32_t kPrefetchedEntries = 24, kEntriesPerCacheLine = 4;

// Starts out inverted, which stands for empty: growing it by a small margin leaves it so, and
// MeetsCells then refuses it.
struct Interval {
  double low = DBL_MAX, high = -DBL_MAX;

  void Add(double value) { low = std::min(low, value), high = std::max(high, value); }
  Interval Grown(double margin) const { return {low - margin, high + margin}; }
  // False for what is not a number.
  bool MeetsCells(int count) const { return high >= 0 && low <= count; }
  // Clamped before the cast, since converting a double beyond the range of int is undefined. Of 10
  // columns, a low of 3.7 gives 3, and a low of exactly 10, which MeetsCells still admits, gives
  // 9.
  int FirstCell(int count) const { return static_cast<int>(std::clamp(low, 0.0, count - 1.0)); }
  int LastCell(int count) const { return static_cast<int>(std::clamp(high, 0.0, count - 1.0)); }
};

std::span<const Vec3> CornersOf(const Footprint &shape) { return std::span(shape.corners).first(shape.cornerCount); }

Interval ExtentOf(const Footprint &shape, double Vec3::*axis) {
  Interval extent;
  for (const Vec3 &corner : CornersOf(shape)) extent.Add(corner.*axis);
  return extent.Grown(shape.radius);
}

// Only an estimate for choosing a level: a fan of triangles from the first corner plus one full
// circle, without the strips that the radius adds along the sides.
double AreaOf(const Footprint &shape) {
  const auto &c = shape.corners;
  double area = kPi * Square(shape.radius);
  for (int i = 2; i < shape.cornerCount; ++i) area += std::abs(CrossXY(c[i - 1] - c[0], c[i] - c[0])) / 2;
  return area;
}

// Adds the y of the side from a to b where its x lies in the strip.
void AddSideInStrip(Vec3 a, Vec3 b, const Interval &strip, Interval &y) {
  if (a.x > b.x) std::swap(a, b);
  if (b.x < strip.low || a.x > strip.high) return;
  const auto at = [&](double x) { return a.y + (b.y - a.y) * ((x - a.x) / (b.x - a.x)); };
  // Interpolates only where the side crosses the strip's border, so b.x - a.x is not zero here,
  // even though upright sides come this way too. A side from (0, 0) to (4, 8) in the strip from 1
  // to 2 adds 2 and 4.
  y.Add(a.x < strip.low ? at(strip.low) : a.y);
  y.Add(b.x > strip.high ? at(strip.high) : b.y);
}

// The y that the shape covers between x = column and column + 1.
Interval ExtentInColumn(const Footprint &shape, int column) {
  const Interval strip{column + 0.0, column + 1.0};
  const auto &c = shape.corners;
  if (shape.cornerCount == 1) {
    // Half the chord at the place in the strip that is nearest to the centre. With the centre at x
    // = 5, a radius of 5 and column 1, the gap is 3 and y reaches 4 to either side.
    const double gap = std::max({strip.low - c[0].x, c[0].x - strip.high, 0.0});
    return Interval{c[0].y, c[0].y}.Grown(std::sqrt(std::max(Square(shape.radius) - Square(gap), 0.0)));
  }
  Interval y;
  // The strip is widened by the radius because a part of the outline that lies beside the column
  // can still reach into it. The result may be somewhat too large, which costs a needless entry
  // but loses nothing.
  for (int i = 1; i < shape.cornerCount; ++i) AddSideInStrip(c[i - 1], c[i], strip.Grown(shape.radius), y);
  if (shape.cornerCount > 2) AddSideInStrip(c[shape.cornerCount - 1], c[0], strip.Grown(shape.radius), y);
  return y.Grown(shape.radius);
}

// A shape from x = 2.25 to 3.5 gets the steps 64 to 255 in column 2 and 0 to 128 in column 3.
std::uint8_t StepIn(int cell, double place) {
  return static_cast<std::uint8_t>(std::clamp((place - cell) * kPatchSteps, 0.0, kPatchSteps - 1.0));
}

// For work that can't stop halfway: the window stays alive, and a cancel waits for the caller's next poll.
void KeepAlive() { static_cast<void>(appsup_CheckAbort()); }

// Zeros, made in steps that keep the window alive: touching fresh memory takes longer than sorting into it.
template <class T>
std::vector<T> ZeroedInSteps(std::size_t size) {
  std::vector<T> all;
  // Reserved at once, so that the resizing in steps never moves what is already there.
  all.reserve(size);
  while (all.size() + kEntriesPerPoll < size) {
    all.resize(all.size() + kEntriesPerPoll);
    KeepAlive();
  }
  all.resize(size);
  return all;
}

}  // namespace

Footprint celllists_Circle(const Vec3 &centre, double radius) { return {{centre}, 1, radius + kPointTolerance}; }
Footprint celllists_Segment(const Vec3 &a, const Vec3 &b) { return {{a, b}, 2, kPointTolerance}; }
Footprint celllists_Triangle(const std::array<Vec3, 3> &c) { return {{c[0], c[1], c[2]}, 3, kPointTolerance}; }
Footprint celllists_Quad(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
  return {{a, b, c, d}, 4, kPointTolerance};
}

void CellStore::Reset(const GridLayout &newLayout, int expectedCount) {
  layout = newLayout;
  // 100,000 expected things may take 20 cells each; 10,000 are held to 64, and a million still get
  // 8.
  cellsPerThing = std::clamp(kAffordableEntries / std::max(expectedCount, 1), kMinCellsPerThing, kMaxCellsPerThing);
  levels = {{0, layout.columns, layout.rows, 1 / layout.cellSize}};
  // Halves, rounding up, until one cell is left: 5 x 3 is followed by 3 x 2, 2 x 1 and 1 x 1,
  // whose first cells are 0, 15, 21 and 23. `last` is a copy because push_back may move the
  // levels.
  for (Level last = levels.back(); last.columns > 1 || last.rows > 1; last = levels.back()) {
    const std::uint32_t firstCell = last.firstCell + last.columns * last.rows;
    levels.push_back({firstCell, (last.columns + 1) / 2, (last.rows + 1) / 2, last.cellsPerUnit / 2});
  }
  Clear();
}

// Keeps the layout and the levels, so things can be added again without a Reset. The empty
// `starts` makes the next SortAdded build the table anew.
void CellStore::Clear() {
  for (Level &level : levels) level.used = false;
  found.clear();
  starts.clear();
  entries.clear();
  darray_Free(added);
}

// The finest in which the footprint meets few enough cells.
CellStore::Level &CellStore::LevelFor(const Footprint &footprint) {
  const Interval x = ExtentOf(footprint, &Vec3::x), y = ExtentOf(footprint, &Vec3::y);
  const double area = AreaOf(footprint), span = (x.high - x.low) + (y.high - y.low);
  // Area counts the cells inside, the span those along the rim. A 10 x 10 square on cells of size
  // 1 gives about 121, 36, 12 and 5, so with a limit of 8 it goes to the fourth level. The last
  // level is left out of the test, as it is the answer when no other fits.
  return *std::find_if(levels.begin(), levels.end() - 1, [&](const Level &level) {
    return (area * level.cellsPerUnit + span) * level.cellsPerUnit + 1 <= cellsPerThing;
  });
}

// Calls `visit(cell, patch)` for the cells that the footprint meets, row by row within each column.
template <class Visit>
void CellStore::ForEachCell(const Level &level, const Footprint &footprint, Visit &&visit) const {
  Footprint shape{{}, footprint.cornerCount, footprint.radius * level.cellsPerUnit};
  for (int i = 0; i < shape.cornerCount; ++i) {
    shape.corners[i] = (footprint.corners[i] - layout.box.min) * level.cellsPerUnit;
  }
  const Interval x = ExtentOf(shape, &Vec3::x);
  if (!x.MeetsCells(level.columns)) return;
  const int firstColumn = x.FirstCell(level.columns), lastColumn = x.LastCell(level.columns);
  for (int column = firstColumn; column <= lastColumn; ++column) {
    // In a single column the whole extent is already exact, which spares small shapes the clipping
    // of their sides.
    const Interval y = firstColumn == lastColumn ? ExtentOf(shape, &Vec3::y) : ExtentInColumn(shape, column);
    if (!y.MeetsCells(level.rows)) continue;
    const std::uint8_t x0 = StepIn(column, x.low), x1 = StepIn(column, x.high);
    for (int row = y.FirstCell(level.rows), lastRow = y.LastCell(level.rows); row <= lastRow; ++row) {
      // Cells are numbered column by column, so the rows of one column lie side by side in the
      // table.
      visit(level.firstCell + column * level.rows + row, Patch{x0, x1, StepIn(row, y.low), StepIn(row, y.high)});
    }
  }
}

void CellStore::Add(void *thing, const Footprint &footprint) {
  if (levels.empty()) return;
  if (added.blocks.empty()) added.blockSize = kAddedBlockSize;
  Level &level = LevelFor(footprint);
  level.used = true;
  ForEachCell(level, footprint, [&](std::uint32_t cell, Patch patch) { darray_Append({thing, cell, patch}, added); });
}

// A counting sort. Each cell's count goes two slots on, so that after the sums the slot behind its own is where its
// next entry belongs, and in the end where the next cell starts.
void CellStore::SortAdded() {
  // An empty `starts` means that no table exists yet. It is built even without entries, because
  // Find reads `starts` for its cells.
  if (added.empty() && !starts.empty()) return;
  // The coarsest level is a single cell, so its number is the highest of all.
  const std::size_t cellCount = levels.empty() ? 0 : levels.back().firstCell + 1;
  std::vector<std::uint32_t> next(cellCount + 2);
  std::vector<Entry> sorted = ZeroedInSteps<Entry>(entries.size() + added.size());
  // The old entries come before the new ones in both passes, which keeps the order of adding
  // within a cell.
  const auto forAll = [&](auto &&visit) {
    std::ranges::for_each(entries, visit);
    std::size_t count = 0;
    for (const Entry &entry : added) {
      if (++count % kEntriesPerPoll == 0) KeepAlive();
      visit(entry);
    }
  };
  // With 2, 0 and 3 entries in three cells the counts are 0 0 2 0 3, the sums 0 0 2 2 5, and after
  // placing 0 2 2 5 5: cell 2 runs from 2 to 5.
  forAll([&](const Entry &entry) { ++next[entry.cell + 2]; });
  std::partial_sum(next.begin(), next.end(), next.begin());
  forAll([&](const Entry &entry) { sorted[next[entry.cell + 1]++] = entry; });
  starts = std::move(next);
  entries = std::move(sorted);
  darray_Free(added);
}

void CellStore::Prefetch(const Vec3 &point) const {
  if (entries.empty()) return;
  const Level &finest = levels.front();
  const Vec3 place = (point - layout.box.min) * finest.cellsPerUnit;
  // Put as a negation so that a point that is not a number is turned away too, before the casts.
  if (!(place.x >= 0 && place.x < finest.columns && place.y >= 0 && place.y < finest.rows)) return;
  const std::uint32_t cell = static_cast<int>(place.x) * finest.rows + static_cast<int>(place.y);
  for (std::uint32_t i = 0; i < kPrefetchedEntries; i += kEntriesPerCacheLine) {
    // The minimum stops at the end of the cell's own entries.
    __builtin_prefetch(entries.data() + std::min(starts[cell] + i, starts[cell + 1]));
  }
}

void CellStore::Find(const Footprint &footprint) {
  SortAdded();
  found.clear();
  for (const Level &level : levels) {
    if (!level.used) continue;
    ForEachCell(level, footprint, [&](std::uint32_t cell, Patch asked) {
      for (const Entry &entry : std::span(entries.data() + starts[cell], entries.data() + starts[cell + 1])) {
        const Patch has = entry.patch;
        // Joined by & instead of &&, so that all four comparisons run without a branch for each.
        // Both ends count, so patches that share just a step pass.
        if ((has.x0 <= asked.x1) & (has.x1 >= asked.x0) & (has.y0 <= asked.y1) & (has.y1 >= asked.y0)) {
          found.push_back(entry.thing);
          celllists_Prefetch(entry.thing, thingSize);
        }
      }
    });
  }
}

// Takes a cell of the finest level, which must lie within the layout, as nothing checks it. Each
// coarser level holds it at half the numbers: (5, 3), (2, 1), (1, 0), (0, 0).
int CellStore::CountInCell(int column, int row) {
  SortAdded();
  int count = 0;
  for (const Level &level : levels) {
    const std::uint32_t cell = level.firstCell + column * level.rows + row;
    count += starts[cell + 1] - starts[cell];
    column /= 2, row /= 2;
  }
  return count;
}

std::int64_t CellStore::MemorySize() const {
  return starts.size() * sizeof starts[0] + (entries.size() + added.size()) * sizeof(Entry);
}
