// The exact border of an area of the field, and the region inside it.
//
//   TraceList loops;
//   QX_TRY(path_TraceArea(run, area, field, {.find = walls.Finder(area.level)}, loops));  // LevelWalls.h
//   AreaRegion region = path_RegionOf(loops, area.height);
//
// Along a wall the border follows the part within the probe's tolerance into the sharpest corner, and lies wholly where
// the tool may stand: ramps, links and passes that are planned on it pass their own checks.
#pragma once

#include <optional>

#include "cfiles/strategies/field/AreaOutline.h"

struct BorderPoint {
  Vec3 point;  // on the side where the tool may stand, at the height of its tip
  // Only where the part is the wall: the unit direction, seen from above, in which the tool leaves it.
  Vec3 away;
  std::uint32_t pointClass = kPointClass1;  // a wall; kPointClass2 for an open side
  bool onNode = false;  // no more exact than the field: stretches of such points are smoothed within 3/4 of its step
};

// Is given the node on which the tool may stand and its neighbour across the border. Where it finds nothing, the border
// lies on the first.
using BorderFinder = std::function<Status(MapNode free, MapNode blocked, std::optional<BorderPoint> &found)>;

struct BorderRules {
  BorderFinder find;
  WhichLoops loops = WhichLoops::All;
  bool solid = false;                 // the tool stands outside the area, not in it
  const NestTree *regions = nullptr;  // walls outside them don't count, where there are any
  // May be empty. Is given each closed loop before that is simplified, and may add points.
  std::function<void(Trace &loop)> amend;
};

// Appends closed polylines with the tool's side on their left, the outer one first. The points carry their class as
// their flags, and their `away` as their vector. Fails as the finder and the projector do; Aborted.
Status path_TraceArea(TipProbe &probe, const FieldArea &area, const HeightMap &field, const BorderRules &rules,
                      TraceList &loops);

// Whether the tool may stand at a height.
bool path_IsFree(const TipProbe &probe, double height, const ToolPosition &position);
// A node is free up to this tip.
inline double path_FreeLimit(const TipProbe &probe, double height) { return height + probe.tolerance / 10; }

// The wall between two places, of which either is free at that height; none when both are, or neither. The point has
// that height, and lies less than a sixteenth of the tolerance before the wall.
Status path_BisectFree(TipProbe &probe, double height, const Vec3 &p, const Vec3 &q, std::optional<BorderPoint> &wall);

// A range of an operation's levels. Level 0 is the highest.
struct LevelSpan {
  int begin = 0, end = 0;  // the end is no part of it
};

// A wall that stands in exactly the same place on all of these levels.
struct SharedWall {
  LevelSpan levels;
  Vec3 place, away;

  BorderPoint At(double height) const { return {{place.x, place.y, height}, away}; }
};

// path_BisectFree for each of the levels, at little more than the price of one. Replaces the walls; the highest comes
// last.
Status path_BisectLevels(TipProbe &probe, std::span<const double> heights, LevelSpan levels, const Vec3 &p,
                         const Vec3 &q, std::vector<SharedWall> &walls);

struct AreaRegion {
  TraceList boundaries;
  NestTree tree;  // over them: one region with its islands, or none when the outer loop has no area
};

// From copies of the loops of an area, all at one height.
AreaRegion path_RegionOf(const TraceList &loops, double height);
