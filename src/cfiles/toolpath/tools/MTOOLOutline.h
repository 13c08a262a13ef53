// The outline of a milling tool, in the form that ToolOutline.h describes.
#pragma once

#include "cfiles/toolpath/tools/MTOOL.h"

// Makes `exactOutline`, and `outline` with chords within the tolerance, from the tool's dimensions. A shape without a
// name gets neither.
//
// A user-defined tool needs `profile` (else NullReference): a plane curve between the tip and the top of the cutter,
// with X across the tool, which is scaled to the tool's radius. AlgorithmFailed when it is not plane, and for a
// dovetail that is left without a neck.
Status MTOOL_BuildOutline(double tolerance, const Trace *profile, MillToolRecord &tool);

// Of a user-defined tool that is as large as its profile; 0 when that can't be measured.
double MTOOL_ProfileDiameter(const Trace &profile);
