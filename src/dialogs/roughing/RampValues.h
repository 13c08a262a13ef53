// The measures of a ramp into the material, for the pages that offer one: members, rows and ties.
#pragma once

#include "cfiles/machining/MopParams.h"
#include "classlib/Description.h"
#include "dialogs/Tie.h"

class RampValues {
 public:
  double rampAngle = 0, rampHeight = 0, rampDistance = 0, helixRadius = 0;

 protected:
  // The given ones, and after them the ramp's.
  Ties<MopEntryExitParams> WithRampTies(Ties<MopEntryExitParams> ties);
  std::vector<Row> WithRampRows(std::vector<Row> rows);

  // The ids of the fields.
  static constexpr int kAngleField = 1139, kHeightField = 1309, kDistanceField = 1140, kRadiusField = 1145;
};
