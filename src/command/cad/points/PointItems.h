// What patterns are made of: points, or circles of one radius that lie parallel to the construction plane.
#pragma once

#include "command/cad/DrawingCommand.h"

struct PointItems {
  bool circles = false;
  double radius = 0.1;

  // With none typed they become points again, and so they do with one that is not above 0.
  void TakeRadius(std::optional<double> typed) {
    if (typed) radius = *typed;
    circles = typed && *typed > 0;
  }
};

// A typed count, whose part behind the point is cut off. Nothing beyond the most that a run may make, of either sign.
std::optional<int> CountOf(double typed);

class PatternCommand : public DrawingCommand {
 protected:
  Status AddItem(const PointItems &items, const Vec3 &place, TraceList &curves) const;
};
