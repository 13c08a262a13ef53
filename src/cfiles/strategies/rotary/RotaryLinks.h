// The ways between 4th-axis passes: out to the clearance radius, along the axis, round it, and in again.
#pragma once

#include "cfiles/strategies/rotary/Path4.h"

struct RotaryPose {
  Vec3 tip;
  Vec3 direction;  // of unit length, away from the axis

  RotaryPose Raised(double height) const { return {tip + direction * height, direction}; }
};

struct RotaryLinks {
  RotaryAxis axis;
  double clearanceRadius = 0;
  double engageLength = 0;
};

// The distance of the part's farthest point from the axis.
double Path4_RadiusOf(const Geom &part, const RotaryAxis &axis);
// Outside the stock and `partRadius`, whatever the block says. BadClearance for a mode without a name.
Status Path4_ComputeClearanceRadius(const RotaryJob &job, double partRadius, double toolRadius, double &radius);

// From where the toolpath ends, if it has begun. Without a target the tool stays at the clearance radius.
void Path4_LinkTo(const RotaryLinks &links, const std::optional<RotaryPose> &to, ClsToolpath &toolpath);

// The angle by which one direction turns about the axis into another, the shorter way round.
double Path4_TurnBetween(const Vec3 &from, const Vec3 &to, const RotaryAxis &axis);
Vec3 Path4_Turned(const Vec3 &direction, double angle, const RotaryAxis &axis);
