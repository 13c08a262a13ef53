// What the levels of a region have left where the next one comes down: their floor, and slivers that their passes
// missed. Only what has been cut round a place is looked at.
//
//   LevelsAbove above(tool, stockTop, lowestLevel);
//   above.SetPasses(nest);  // flat ones, of the levels to come
//   above.Cut(-2);
//   if (above.TipAt(place) > -2) ...  // coming straight down there, the tool meets material before
#pragma once

#include <array>

#include "cfiles/contact/stock/CutGround.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/regions/tracenest.h"

class LevelsAbove {
 public:
  LevelsAbove(const MillToolRecord &tool, double top, double lowestLevel);

  void SetPasses(const NestTree &passes);
  void Cut(double height) { layers.back().floor = height; }

  double TipAt(const Vec3 &place) const;

 private:
  using Move = std::array<Vec3, 2>;
  // Levels with the same passes, down to the last one.
  struct Layer {
    std::vector<Move> moves;
    BoxIndex index;
    double floor = 0;
  };

  // Those that may have cut there, without what lies farther away.
  std::vector<Move> MovesNear(const Vec3 &place, const Layer &layer) const;

  const double stockTop;
  const ToolFoot foot;
  std::vector<Layer> layers;
};
