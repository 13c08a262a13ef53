// What a cut below its curves takes of the part. Where the edge of a pocket or a boss is broken by a chamfer or a
// fillet, its curve runs along the outer end of that. The wall stands farther in, and a pass that follows the curve
// cuts the whole depth of it. Where the curve is the outline of a floor, all of the depth is cut below that.
#pragma once

#include <functional>
#include <vector>

#include "cfiles/mesh/geom.h"
#include "cfiles/trace/trace.h"

struct MillToolRecord;

struct CutWall {
  const Trace *curve;
  bool cutsLeft;              // of the curve
  bool tellsDepth;            // no curve of its area is higher
  double top = 0, floor = 0;  // where it was drawn, and down to which height it is cut
};

struct WallLoss {
  // The part reaches into the cut below one of the curves, for half the width of the tool or more. What does not slope
  // down from the curve does not count: steps are cut as they were typed, a pocket that the part lacks has no wall, and
  // a round wall may have chords. Nor does what fits the tool's flank.
  bool belowEdge = false;
  // A lug or a bolt stands out from one of the walls, thicker than half the tool's radius, and the cut goes on in the
  // air below it. What goes down to the part's bottom is a step or a web.
  bool lug = false;
  // So much is cut below a floor on which one of the curves lies, at the foot of a wall. The part may lack a pocket:
  // then the floor goes on behind the curve.
  double belowFloor = 0;
};
// Whether the tool gets there: it may not fit into a notch of the curve.
using IsCutAt = std::function<bool(const Vec3 &place)>;
WallLoss path25_WhatWallsLose(const std::vector<CutWall> &walls, const MillToolRecord &tool, const Geom &part,
                              const IsCutAt &isCutAt);
