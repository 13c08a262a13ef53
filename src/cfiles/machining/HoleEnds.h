// Which of a hole's ends it begins at. The flat areas of a part outline a hole at its upper end, at its steps, and at
// its floor or lower end; whoever selects them all means one hole.
#pragma once

#include <span>
#include <vector>

#include "cfiles/mesh/geom.h"

struct HoleEnd {
  Vec3 centre;
  double radius = 0;
};

// So far apart two ends are still on one axis: steps are drawn a little off it.
double holeends_AxisTolerance();

// Of the ends on one axis only the uppermost stay, and those at which a drill enters the part again after it has come
// out of it, as in the lower arm of a fork. Without a part it never does, nor where the hole above is so deep that it
// has gone in there already. The ends keep their order.
void holeends_KeepUpper(const Geom *part, double depth, std::vector<HoleEnd> &ends);

// The way down to a hole leads through what is still standing above it. So of holes less than `reach` apart, seen from
// above, the upper one comes first.
void holeends_PutUpperFirst(double reach, std::span<Vec3> holes);
