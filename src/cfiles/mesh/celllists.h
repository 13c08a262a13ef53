// The store behind the spatial grid: for every cell of a layout, the list of the things that reach into it.
//
// A thing that would lie in many cells is entered in a few of a coarser level instead, where one cell stands for 2 x 2,
// 4 x 4, ... of them, and a search looks into every level in use. So a thing takes bounded memory however large it is:
// the long facets of a cylinder, or the tool-wide offsets of a sharp edge, among a million small ones.
//
// Beside its pointer an entry tells which part of the cell the thing covers, so a search passes over what lies
// elsewhere in the cell without fetching it. All is seen from above, and nothing outside the layout's area is kept.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "cfiles/base/containers/darray.h"
#include "cfiles/base/geometry/bbox.h"

struct GridLayout {
  double cellSize = 1;
  BoundingBox box;  // cell (0, 0) begins at its lowest corner; z is the range of heights that is taken
  int columns = 0, rows = 0;
};

// What a thing covers or a search asks for: a convex outline of one to four corners, grown by a radius.
struct Footprint {
  std::array<Vec3, 4> corners;
  int cornerCount = 1;
  double radius = 0;
};

// All four are grown by kPointTolerance, so that rounding loses nothing.
Footprint celllists_Circle(const Vec3 &centre, double radius);
Footprint celllists_Segment(const Vec3 &a, const Vec3 &b);
Footprint celllists_Triangle(const std::array<Vec3, 3> &corners);
Footprint celllists_Quad(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d);

// Starts to fetch a thing of at most a cache line's size, which may still lie in two.
inline void celllists_Prefetch(const void *thing, std::size_t size) {
  __builtin_prefetch(thing);
  __builtin_prefetch(static_cast<const char *>(thing) + size - 1);
}

// The lists without their type; use CellLists.
class CellStore {
 public:
  // `expectedCount`, roughly, tells in how many cells a thing can afford to lie.
  void Reset(const GridLayout &newLayout, int expectedCount);
  void Clear();
  // Makes what was added ready for searches, if the next search is not to. It walks all cells and entries: add all
  // first.
  void SortAdded();
  // Starts to fetch from memory what a search at this point will read first.
  void Prefetch(const Vec3 &point) const;
  // The first half of ForEachNear; the things found are on their way into the processor's cache afterwards.
  void Find(const Footprint &footprint);
  // How many things a search anywhere in the cell has to consider.
  int CountInCell(int column, int row);
  std::int64_t MemorySize() const;

 protected:
  explicit CellStore(std::size_t sizeOfThing) : thingSize(sizeOfThing) {}
  void Add(void *thing, const Footprint &footprint);

  std::vector<void *> found;

 private:
  // In 256ths of a cell, both ends included.
  struct Patch {
    std::uint8_t x0, x1, y0, y1;
  };
  struct Entry {
    void *thing;
    std::uint32_t cell;
    Patch patch;
  };
  struct Level {
    std::uint32_t firstCell;
    int columns, rows;
    double cellsPerUnit;
    bool used;
  };

  Level &LevelFor(const Footprint &footprint);
  template <class Visit>
  void ForEachCell(const Level &level, const Footprint &footprint, Visit &&visit) const;

  std::size_t thingSize;
  GridLayout layout;
  double cellsPerThing = 0;
  std::vector<Level> levels;          // the finest first
  std::vector<std::uint32_t> starts;  // of each cell in `entries`, and the end of the last
  std::vector<Entry> entries;         // by cell, and in it as they were added
  DArray<Entry> added;                // since the last search
};

// Owns nothing that it lists.
template <class T>
class CellLists : public CellStore {
 public:
  CellLists() : CellStore(sizeof(T)) {}

  void Add(T &thing, const Footprint &footprint) { CellStore::Add(&thing, footprint); }

  // Calls `visit(T &)` for everything that meets the footprint and for some things close by, once for each cell in
  // which it does. The visitor must leave these lists alone.
  template <class Visit>
  void ForEachNear(const Footprint &footprint, Visit &&visit) {
    Find(footprint);
    ForEachFound(visit);
  }

  template <class Visit>
  void ForEachFound(Visit &&visit) const {
    for (void *thing : found) visit(*static_cast<T *>(thing));
  }
};
