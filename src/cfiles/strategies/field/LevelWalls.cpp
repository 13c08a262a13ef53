/*
 * Looks up the wall between two nodes at a level, and searches for it and those of the levels
 * below only when none is kept. Levels should be asked from the highest down, since each call
 * drops the walls that end there.
 */
#include "cfiles/strategies/field/LevelWalls.h"

namespace {

void ForgetAbove(int level, std::vector<SharedWall> &walls) {
  while (!walls.empty() && walls.back().levels.end <= level) walls.pop_back();
}

}  // namespace

LevelWalls::LevelWalls(TipProbe &tipProbe, const HeightMap &sampled, std::span<const double> levels)
    : probe(tipProbe), field(sampled), heights(levels.begin(), levels.end()) {}

Status LevelWalls::Find(int level, MapNode free, MapNode blocked, std::optional<BorderPoint> &wall) {
  // The order of the nodes counts: of 100 nodes, 7 to 8 gives 708, and 8 to 7 gives 807.
  const std::size_t nodes = field.IndexOf(free) * field.heights.size() + field.IndexOf(blocked);
  std::vector<SharedWall> &walls = kept[nodes];
  const auto isFound = [&] { return !walls.empty() && walls.back().levels.begin <= level; };
  ForgetAbove(level, walls);
  if (!isFound()) {
    QX_TRY(path_BisectLevels(probe, heights, {level, static_cast<int>(heights.size())}, path_PlaceOf(free, 0, field),
                             path_PlaceOf(blocked, 0, field), walls));
    walls.shrink_to_fit();  // on a slope there are many, and kept for long
  }
  wall.reset();
  if (isFound()) wall = walls.back().At(heights[level]);
  ForgetAbove(level + 1, walls);
  if (walls.empty()) kept.erase(nodes);
  return Status::Ok;
}
