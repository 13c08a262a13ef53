#include "cfiles/machining/MopDefaults.h"

#include <cfloat>
#include <cmath>
#include <numbers>

namespace {

// The radius of a usual tool, of which most lengths are a share.
double BaseLength(bool metric) { return metric ? 6.0 : 0.25; }

}  // namespace

MopCutParams mop_HorizontalRoughingCutDefaults(bool metric) {
  const double r = BaseLength(metric), tolerance = metric ? 0.1 : 0.01;
  return {.intol = tolerance,
          .outtol = tolerance,
          .stock = 0.1 * r,
          .stepoverMode = StepoverMode::Percent,
          .stepoverDistance = 0.5 * r,
          .stepoverPercent = 25,
          .scallopHeight = tolerance,
          .passCount = 100,
          .pattern = CutPattern::Offset,
          .stepdownMode = StepdownMode::Percent,
          .roughStepdown = r,
          .finishStepdown = 50,
          .stepdownCount = 5,
          .givenZ = DBL_MAX,
          .bottomZ = -DBL_MAX,
          .patternOption = 1,
          .cornerValue1 = metric ? 1.0 : 0.1,
          .smallestRoundedAngle = 30,
          .largestRoundedAngle = 120,
          .arcFitTolerance = tolerance,
          .arcMinLength = std::numbers::sqrt2 * std::sqrt(tolerance),
          .arcMaxRadius = metric ? 1000.0 : 100.0};
}

MopEntryExitParams mop_RoughingEntryExitDefaults(bool metric) {
  const double r = BaseLength(metric);
  return {.engageKind = LeadKind::VerticalApproach,
          .relinkEngageLength = 0.1 * r,
          .engageRampLength = 0.5 * r,
          .engageRampAngle = 20,
          .retractKind = LeadKind::VerticalApproach,
          .relinkRetractLength = 0.1 * r,
          .inMaterialEntryType = MaterialEntry::PathRamp,
          .verticalApproachDistance = 0.1 * r,
          .rampHeight = 2 * r,
          .rampDistance = 0.5 * r,
          .rampAngleDeg = 20,
          .helixRadius = r,
          .inMaterialExitType = LeadKind::Line,
          .verticalApproachCopy = (metric ? 0.1 : 0.05) * r,
          .inMaterialExitLength = r,
          .inMaterialExitRadius = r,
          .inMaterialDepartureType = Approach::Line,
          .inMaterialDepartureLength = r,
          .inAirType = AirEntry::Extension,
          .extension = (metric ? 0.05 : 0.1) * r,
          .inAirApproachDistance = 0.05 * r,
          .inAirTypeCopy = AirEntry::Extension,
          .extensionCopy = 1.1 * r,
          .inAirApproachCopy = 0.05 * r,
          .engageSideLineLength = r,
          .engageSideArcRadius = r,
          .retractSideLineLength = r,
          .linkClearance = 0.25 * r};
}
