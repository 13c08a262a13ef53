// The finishing drivers whose passes follow what the user gives: regions, curves or a program. The passes are planned
// as seen from above, and laid onto the part.
//
// All fail as path_Run and its steps do; BadStepover also for a number of cuts below 1.
#pragma once

#include "cfiles/strategies/PathRun.h"

// About the centre of each region. BadSpiralDiameter for a region without extent.
Status path_SpiralMachining(const PathJob &job, ClsToolpath &toolpath);
Status path_RadialMachining(const PathJob &job, ClsToolpath &toolpath);

// On each curve, or along or across a band beside it. BadArgument for a band without width.
Status path_CurveMachining(const PathJob &job, ClsToolpath &toolpath);
// Passes that turn from one curve into the other, or lead across. TwoRegionsNeeded, OpenAndClosedMixed,
// RegionsIntersect, RegionsNotNested.
Status path_Between2CurvesMachining(const PathJob &job, ClsToolpath &toolpath);

// The cuts of a program, within the regions if there are any. Its heights and its transfers play no part.
Status path_ReversePostMilling(const ClsToolpath &program, const PathJob &job, ClsToolpath &toolpath);
