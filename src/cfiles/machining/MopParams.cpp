/*
 * Gives a cut block its starting values in one assignment, deriving lengths such as the stepover
 * from a tool size and a tolerance that depend on the unit. Angles and percentages are the same in
 * both units.
 */
#include "cfiles/machining/MopParams.h"

#include <cfloat>
#include <numbers>

void mop_InitParams(bool metric, MopCutParams &cut) {
  const double size = metric ? 6.0 : 0.5;  // of a common tool
  const double tolerance = metric ? 0.1 : 0.01;
  // Replaces the whole record: members not named, such as `id` and `stock`, fall back to their
  // zero defaults. In metric the stepover is 6 * 0.5 = 3. `finishStepdown` is 50 percent here, as
  // the mode is Percent.
  cut = {.intol = tolerance,
         .outtol = tolerance,
         .samplingFactor = 1,
         .stepoverMode = StepoverMode::Percent,
         .stepoverDistance = size * 0.5,
         .stepoverPercent = 25,
         .scallopHeight = tolerance * 10,
         .passCount = 5,
         .flatAngle = 45,
         .steepAngle = 45,
         .spare200 = size * 0.1,
         .maxIncludedAngle = 45,
         .spare216 = tolerance,
         .refToolDiameter = size * 1.5,
         .restOverlap = size * 0.25,
         .finishStock = size * 0.1,
         .totalDepth = size,
         .cutBothSides = 1,
         .stepdownMode = StepdownMode::Percent,
         .roughStepdown = size,
         .finishStepdown = 50,
         .stepdownCount = 5,
         .regionFirst = 1,
         .bottomZ = -DBL_MAX,
         .patternOption = 1,
         .cornerValue1 = size * 0.25,
         .cornerValue2 = size * 0.25,
         .smallestRoundedAngle = 30,
         .largestRoundedAngle = 180,
         .arcFitTolerance = tolerance * 2,
         .arcMinLength = 0.1 * std::numbers::sqrt2,
         .arcMaxRadius = size * 100,
         .finishDepth = -DBL_MAX,
         .roughDepth = DBL_MAX,
         .spare760 = 360};
}
