// The whole way between a pass and the transfer height, as an entry/exit block asks for it: planned, tried against the
// part, and written into the toolpath. It serves the linker (pathoutput.h).
#pragma once

#include "cfiles/passes/links/LeadShapes.h"
#include "cfiles/passes/links/pathoutput.h"

struct Lead {
  Vec3 point;         // on the pass
  LeadShape shape;    // either may be empty
  LeadShape upright;  // the approach or departure, from the shape's far end
  bool isRamp = false;
  bool givesWay = false;  // its shapes were given up; the whole way up is then at the retract feed

  const Vec3 &FarEnd() const { return !upright.empty() ? upright.back() : !shape.empty() ? shape.back() : point; }
};

// A lead that would cut into the part comes back without shapes, and one from the side that has no way within its room
// as if there were none. `side` counts only without a projector.
Status passlink_PlanLead(const LinkRules &rules, const PassEnd &end, LeadSide side, Lead &lead);

// Both insert behind the cursor and move it on. The height is not below the lead's far end.
Status passlink_WriteEngage(const Lead &lead, double transferHeight, ClsToolpath &toolpath, ClsRecord *&cursor);
Status passlink_WriteRetract(const Lead &lead, double transferHeight, ClsToolpath &toolpath, ClsRecord *&cursor);
