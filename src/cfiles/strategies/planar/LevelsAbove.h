// What the levels of a region have left where the next one comes down: their floor, and slivers that their passes
// missed. Levels with the same passes are followed once.
//
//   LevelsAbove above(tool, stockTop, lowestLevel);
//   above.SetPasses(nest);  // flat ones, of the levels to come
//   above.Cut(-2);
//   if (above.TipAt(place) > -2) ...  // coming straight down there, the tool meets material before
#pragma once

#include <vector>

#include "cfiles/contact/stock/CutGround.h"
#include "cfiles/trace/regions/tracenest.h"

class LevelsAbove {
 public:
  LevelsAbove(const MillToolRecord &millTool, double stockTop, double lowestLevel);

  void SetPasses(const NestTree &passes);
  void Cut(double height) { floors.back().height = height; }

  // DBL_MAX before the first level.
  double TipAt(const Vec3 &place);

 private:
  struct Floor {
    CutGround ground;  // counts from the floor
    double height = DBL_MAX;
  };

  const MillToolRecord &tool;
  const double highest;  // above any floor
  std::vector<Floor> floors;
};
