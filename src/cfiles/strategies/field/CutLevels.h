// The heights at which a Z-level strategy cuts.
#pragma once

#include "cfiles/strategies/field/Field.h"

// The step-down as the block has it; 0 when the block gives none.
double path_StepdownOf(const MopCutParams &cut, const MillToolRecord &tool, double depth);
// BadStepdown when the block gives no step above 1e-6, or one that makes more than kMaxSteps levels.
Status path_ComputeStepdown(const MopCutParams &cut, const MillToolRecord &tool, double depth, double &step);

// From the highest down: the job's own levels if it has any; else steps from the top, which is no level, to the bottom,
// which is. The block may set another top or bottom. With "Clear Flats" and the field of the part, the flats on which
// the tool rests are among them. BadZLevels unless the top is above the bottom; BadStepdown.
Status path_ComputeCutLevels(const PathRun &run, double top, double bottom, const HeightMap *field,
                             std::vector<double> &heights);
