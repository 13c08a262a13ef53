// The walls between neighbouring nodes of the field, for an operation on many levels. An upright one stands between the
// same two nodes on all of them.
//
//   LevelWalls walls(run, field, heights);
//   QX_TRY(walls.Find(level, free, blocked, found));
//
// Most of the time goes into collecting what the tool can touch between the nodes, which is the same at every height.
// So the first level that asks finds the walls of those below it too, and each is kept until it is asked for.
#pragma once

#include <unordered_map>

#include "cfiles/strategies/field/AreaBorder.h"

class LevelWalls {
 public:
  // Borrows the probe and the field. Level 0 is the highest.
  LevelWalls(TipProbe &probe, const HeightMap &field, std::span<const double> heights);

  // What path_BisectFree finds between the nodes at the level's height.
  Status Find(int level, MapNode free, MapNode blocked, std::optional<BorderPoint> &wall);
  BorderFinder Finder(int level) { return std::bind_front(&LevelWalls::Find, this, level); }

  TipProbe &probe;
  const HeightMap &field;
  const std::vector<double> heights;

 private:
  // The walls between two nodes, under the numbers of both; the highest wall comes last.
  std::unordered_map<std::size_t, std::vector<SharedWall>> kept;
};
