// What horizontal roughing knows: fields of tool tips on the same nodes, of the part and of the material. At a level
// the tool has work wherever it may stand and touches material. The material is lowered after every area, and entries
// and links ask it, so they are safe in whatever order the areas are cut.
#pragma once

#include <optional>

#include "cfiles/strategies/field/Field.h"
#include "cfiles/strategies/roughing/Roughing.h"

struct RoughWork {
  PathRun &run;
  HeightMap part;
  HeightMap material;  // the lowest tip that touches none of what is still standing; it errs upwards
  HeightMap uncut;     // the same for the flutes alone, before the first cut
  // By the same nodes:
  std::vector<float> start;   // the material that is worth cutting, before the first cut
  std::vector<float> around;  // that, spread out into the air, so that a thin layer on a wall is one area
  FieldMask inRegions;

  // Only for RoughStock::Rest: by which `material` may stand above a finished floor.
  double skin = 0;
  std::optional<double> lastHeight;  // of the last level marker
};

// Afterwards only the part's projection is up to date. NoToolpath when the regions miss the stock; fails as
// path_SampleField does.
Status path_SampleRoughFields(RoughStock stock, RoughWork &work);

// Every node takes the lowest height at most so many columns and rows away; the highest within so many steps. Aborted.
Status path_LowerField(const HeightMap &field, int nodes, std::vector<float> &lowered);
Status path_SpreadField(const HeightMap &field, double nodes, std::vector<float> &spread);

// Of the nodes within the distance of a way; kNoTip without any.
double path_HighestNear(const Vec3 &from, const Vec3 &to, double distance, const HeightMap &field);

// The lowest tip that is sure to pass over part and material on a way; kNoTip outside the fields.
double path_StandingTop(const RoughWork &work, const Vec3 &from, const Vec3 &to);

// What the tool meets on its way down takes the engage feed, and not the plunge feed. For the linked toolpath. Aborted.
Status path_SlowRough(const RoughWork &work);
