// What horizontal roughing knows: fields of tool tips on the same nodes, of the part and of the material. At a level
// the tool has work wherever it may stand and touches material. The material is lowered after every area, and entries
// and links ask it, so they are safe in whatever order the areas are cut.
#pragma once

#include <memory>
#include <optional>

#include "cfiles/strategies/field/LevelWalls.h"
#include "cfiles/strategies/roughing/RoughSteps.h"
#include "cfiles/strategies/roughing/Roughing.h"

struct RoughWork {
  PathRun &run;
  HeightMap part;
  HeightMap material;  // the lowest tip that touches none of what is still standing; it errs upwards
  HeightMap uncut;     // the same for the flutes alone, before the first cut
  // The next two have a value for each node of the maps.
  std::vector<float> start;  // the material that is worth cutting, before the first cut
  FieldMask inRegions;
  double intoTheAir = 0;  // steps by which an area goes on there, so that a thin layer on a wall is one

  bool isFine = false;  // as fine as is still fast: for slots in which the tool has hardly any play
  // Only for RoughStock::Rest: by which `material` may stand above a finished floor.
  double skin = 0;
  std::optional<LevelWalls> walls;    // on the part, once the levels are known
  std::optional<double> lastHeight;   // of the last level marker
  StandingStock before;               // pointwise, until `steps` has it
  std::unique_ptr<RoughSteps> steps;  // null when no stock is known
};

// Afterwards only the part's projection is up to date. NoToolpath when the regions miss the stock; fails as
// path_SampleField does.
Status path_SampleRoughFields(RoughStock stock, RoughWork &work);

// With all that lies within so many steps of a marked node.
FieldMask path_SpreadMask(const FieldMask &mask, double nodes, const HeightMap &field);

// The highest of the nodes within the distance of a way; kNoTip without any.
double path_HighestNear(const Vec3 &from, const Vec3 &to, double distance, const HeightMap &field);

// The lowest tip that is sure to pass over part and material on a way; kNoTip outside the fields.
double path_StandingTop(const RoughWork &work, const Vec3 &from, const Vec3 &to);

// What the tool meets on its way down takes the engage feed, and not the plunge feed. For the linked toolpath. Aborted.
Status path_SlowRough(const RoughWork &work);
