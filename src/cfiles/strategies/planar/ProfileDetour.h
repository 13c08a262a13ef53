// Where the part stands higher than a profile's curve, its pass steps aside.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/planar/HigherPart.h"

struct ProfileWall {
  const Trace &curve;
  double levelZ = 0;
  double partFrom = 0;   // only what the part has above that stands in the way
  double distance = 0;   // of the pass from the curve
  double allowance = 0;  // and how much of that the tool itself does not need
  bool compensated = false;
};

// `lists` has a pass beside the curve in each list, closed or open. A closed one goes round just what is in its way; an
// open one keeps farther away all along. Without a way round it stays, to be cut (HigherPart::CutOut).
Status path25_StepAside(const ProfileWall &wall, const PatternValues &values, HigherPart &higher,
                        List<TraceListHolder> &lists);
