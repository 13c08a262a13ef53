// The way down to a cut. It is a plunge as long as it leads through the air; but whatever brings the tool straight down
// into material, also from one level to the next, goes no faster than the engage feed, nor than the plunge feed.
#pragma once

#include <functional>

#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"

struct MillToolRecord;

// How far down a cut, steeper than 45 degrees, leads through metal under the middle of the tool.
struct SteepCut {
  double taken = 0;
  double solid = 0;  // of that, what is more than the skin of a slope
};

struct StandingMaterial {
  // The height at which the tip meets it when the tool comes down at a place; -DBL_MAX where there is none.
  std::function<double(const Vec3 &place)> top;
  // Told of every straight move, in order; may be empty.
  std::function<void(const Vec3 &from, const Vec3 &to)> cut;
  // The same for a steep one. Only to look for falls.
  std::function<SteepCut(const Vec3 &from, const Vec3 &to)> cutSteep;
};

// Where a cut goes down through solid metal, steeper than 45 degrees.
struct FallIntoSolid {
  double depth = 0;
  Vec3 bottom;
};

// For a linked toolpath. From `clearance` above the material on, every move that falls upright becomes a vertical
// engage or approach, unless it is a Z translation. A plunge that slants, as only edits make it, becomes one as a
// whole. Aborted when the user cancels.
Status passlink_SlowWayDown(const StandingMaterial &material, double clearance, ClsToolpath &toolpath);

// The same, but also slows every steep way down that takes more than `fall.depth` of material. If one leads deeper than
// that through solid metal, `fall` becomes the deepest.
Status passlink_SlowWayDown(const StandingMaterial &material, double clearance, ClsToolpath &toolpath,
                            FallIntoSolid &fall);

// The same, with the toolpath's own cuts as the only air. Before it material stands at no place above `standing`, and
// nowhere above `top`.
Status passlink_SlowWayDown(double top, const std::function<double(const Vec3 &place)> &standing,
                            const MillToolRecord &tool, ClsToolpath &toolpath);

// How far above material the tool is sure to be in the air.
double passlink_AirGap();
