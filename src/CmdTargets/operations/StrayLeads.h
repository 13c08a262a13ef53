// Leads that run into another part of the sheet. A profile's leads keep off the curves of their own operation, for a
// toolpath depends on those alone. Of all others the user is told.
#pragma once

#include "CmdTargets/operations/SheetCurves.h"
#include "objects/Movement.h"

// A remark that counts the leads which enter a closed curve in view that isn't selected. May be entered:
// - one that crosses the profiled curve;
// - one that lies round it. Only the outermost, a frame or the blank, may be cut across, too;
// - the hole in the middle of a step that is narrower than the tool: a smaller circle round the same centre.
// Leads that lie above one another count once.
void leads_NoteStray(const MopRecord &op, const SheetCurves &curves);

// Asks when a pass of a profile that goes through the stock, or leaves only a skin, cuts into a part beside the
// profiled ones. Where more stays, holes in the floor round a boss look the same. No part is
// - what lies in a selected curve, or round one;
// - what crosses such a curve or a larger one, as a groove past the edge of a panel;
// - what is less than two mills wide, as a hole to start in, or a letter.
void leads_DoubtPasses(const MopRecord &op, const SheetCurves &curves);

// Whether a profile, a lead or a pass, cuts into what it goes round where that stands after one of the movements: into
// the next part, once the toolpath is copied that way. Only closed curves beside which the toolpath runs count.
bool leads_CutIntoCopies(const MopRecord &op, const std::vector<Movement> &movements);
