// The shapes on which the tool enters a pass and leaves it. Each is a polyline that begins at the pass and leads away
// from it, whichever way the tool will travel. A shape that has no size, or no plane to lie in, is empty.
//
// Angles are in degrees. A tolerance is how far a chord may lie from its arc.
#pragma once

#include <vector>

#include "cfiles/base/geometry/vec3.h"

using LeadShape = std::vector<Vec3>;

enum class LeadRole { Engage, Retract };

// The side of a pass on which a lead lies, looking along the pass from above.
enum class LeadSide { Left = 0, Right = 1 };

// Where a lead meets its pass.
struct PassEnd {
  LeadRole role = LeadRole::Engage;
  Vec3 point;
  Vec3 direction;  // of travel; of unit length, or zero

  Vec3 Away() const { return role == LeadRole::Retract ? direction : -direction; }
};

// In line with the pass, rising by the angle.
LeadShape passlink_BuildRamp(const PassEnd &end, double angle, double length);
// Tangent to the pass, and upright at its far end.
LeadShape passlink_BuildVerticalArc(const PassEnd &end, double radius, double tolerance);
// At 45 degrees to the pass.
LeadShape passlink_BuildSideLine(const PassEnd &end, LeadSide side, double length);
// A quarter circle, tangent to the pass.
LeadShape passlink_BuildSideArc(const PassEnd &end, LeadSide side, double radius, double tolerance);

// Upright from the far end of a shape, or from the pass. A height of 0.001 or less is none.
LeadShape passlink_BuildApproach(const Vec3 &base, double height);
inline LeadShape passlink_BuildDeparture(const Vec3 &base, double height) {
  return passlink_BuildApproach(base, height);
}
