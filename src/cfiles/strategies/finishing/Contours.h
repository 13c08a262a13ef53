// The two halves of finishing in levels. Both write to the run's toolpath, and fill the phase of its progress bar.
#pragma once

#include "cfiles/strategies/field/SlopeMarks.h"

// Where the tool touches the part at each height, highest first; with marks, only where they are. The field must reach
// beyond the part on all sides.
Status path_MakeContours(PathRun &run, const HeightMap &field, std::span<const double> heights,
                         const SlopeMarks *marks);

// Offset passes, laid onto the part, wherever two such contours lie more than the run's step-over apart.
Status path_FillBetweenLevels(PathRun &run, const HeightMap &field, std::span<const double> heights);
