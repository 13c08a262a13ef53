// Leads that run into another part of the sheet. A profile's leads keep off the curves of their own operation, for a
// toolpath depends on those alone. Of all others the user is told.
#pragma once

#include "CmdTargets/operations/SheetCurves.h"

// A remark that counts the leads which enter a closed curve in view that isn't selected. One that lies round the
// profiled curve, or crosses it, may be entered, and so may the hole in the middle of a step: a smaller circle round
// the same centre. Leads that lie above one another count once.
void leads_NoteStray(const MopRecord &op, const SheetCurves &curves);
