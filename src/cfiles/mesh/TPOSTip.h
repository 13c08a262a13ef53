// From the point at which a tool touches a surface to the place of its tip.
#pragma once

#include "cfiles/base/geometry/vec3.h"

struct MillToolRecord;

// The tip of the tool, its axis along Z, when it touches `point` of a surface whose unit normal there, towards the
// tool, is `normal`. A flat bottom on a level surface touches in its middle. A shape without a rule counts as flat.
Vec3 TPOS_ContactPoint(const MillToolRecord &tool, const Vec3 &point, const Vec3 &normal);

// The tool as that rule sees it: a flat with a round corner about it, either of which may be missing, and above them
// an upright or a tapered side.
struct ToolEnd {
  double flatRadius = 0, cornerRadius = 0;
  bool tapered = false;

  // The unit direction in which the flat slides off a surface with this normal; zero where it lies level.
  Vec3 Downhill(const Vec3 &normal) const;
};
ToolEnd TPOS_EndOf(const MillToolRecord &tool);
