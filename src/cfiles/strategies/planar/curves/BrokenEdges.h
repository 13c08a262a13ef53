// What a cut below its curves takes off the part by mistake:
// - Broken edges: if the edge of a pocket or a boss is broken by a chamfer or a fillet, the curve runs along the upper
//   end of the slope. The wall stands farther into the cut, so a pass that follows the curve cuts into it over the
//   whole depth.
// - Floors: if the curve is the outline of a floor, the whole depth is cut below that floor.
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
  // Below one of the curves the part reaches into the cut, along half the tool's width or more. Only what slopes down
  // from the curve counts: steps are cut as they were typed, a pocket that the part lacks has no wall, and a round wall
  // may have chords. A slope that fits the tool's flank doesn't count, either.
  bool belowEdge = false;
  // A lug or a bolt that is thicker than half the tool's radius stands out from one of the walls, and the cut goes on
  // in the air below it. What is solid down to the part's bottom is a step or a web, and doesn't count.
  bool lug = false;
  // How deep the cut goes below a floor of the part, if one of the curves lies on that floor at the foot of a wall. If
  // the floor goes on behind the curve, the part only lacks the pocket that is cut, and this stays 0.
  double belowFloor = 0;
};
// Whether the tool gets to a place: it may not fit into a notch of the curve.
using IsCutAt = std::function<bool(const Vec3 &place)>;
WallLoss path25_WhatWallsLose(const std::vector<CutWall> &walls, const MillToolRecord &tool, const Geom &part,
                              const IsCutAt &isCutAt);
