// How deep a cut of roughing would go at once. Where a level has hardly any room, a slot or all of it may stay, and the
// level below would take its layer along.
#pragma once

#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/trace/TraceElement.h"

class RoughSteps {
 public:
  // Stock whose heights hold pointwise, and the most that is to be cut at once.
  RoughSteps(StandingStock before, const MillToolRecord &tool, double step);

  bool IsTooDeep(const TraceElement &element);
  // From the top to the pass's own, no farther apart than a step.
  std::vector<double> HeightsOver(const Trace &pass);
  // For all that is written, so that it is air from now on.
  void NoteCut(const TraceList &passes);

 private:
  struct Look {
    Vec3 tip{DBL_MAX, 0, 0};
    double top = 0;
  };

  double TopOver(const Vec3 &tip);
  double TopOver(const TraceElement &element);

  StandingStock standing;
  const double radius;
  const ToolFigure figure;
  StandingCutter cutter;
  const double deepest;
  Look last;
};
