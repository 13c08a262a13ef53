// The layout of the parameter blocks, which part files rely on. Nothing here but checks for the compiler.
#include <cstddef>

#include "cfiles/machining/MopParams.h"

// Takes `Block` from the namespace in which it is used. It compares only where a member starts.
// The member's size follows from the start of the next one, so the checks are strongest when no
// member is left out.
#define AT(field, offset) (offsetof(Block, field) == (offset))

namespace cut_params {
using Block = MopCutParams;
// Closes the last gap that the checks of places leave open: `spare816` starts at 816 and has 6 * 4
// = 24 bytes.
static_assert(sizeof(Block) == 840);
// The spares are checked as well as the fields in use. Without `spare4`, `intol` would still start
// at 8, behind four bytes of padding, and only the check that names the spare would notice.
static_assert(AT(id, 0) && AT(spare4, 4) && AT(intol, 8) && AT(outtol, 16) && AT(stock, 24) && AT(cutDirection, 32));
static_assert(AT(spare36, 36) && AT(samplingFactor, 40) && AT(cleanupPass, 48) && AT(sideFromModel, 52));
// Four codes and a spare, 4 bytes each, run from 56 to 71. The number of int32s between two
// doubles has to be even here, or the compiler would pad.
static_assert(AT(finishStepoverMode, 56) && AT(cutSide, 60) && AT(stepoverMode, 64) && AT(spare68, 68));
static_assert(AT(stepoverDistance, 72) && AT(stepoverPercent, 80) && AT(scallopHeight, 88) && AT(passCount, 96));
static_assert(AT(spare100, 100) && AT(cutAngle, 104) && AT(finishOnlyAtBottom, 112) && AT(finishAfterRoughing, 116));
static_assert(AT(roughWidth, 120) && AT(roughStep, 128) && AT(finishWidth, 136) && AT(finishStep, 144));
// Two int32s, not one double, lie between `cutStep` and `flatAngle`.
static_assert(AT(totalCutWidth, 152) && AT(cutStep, 160) && AT(spare168, 168) && AT(spare172, 172));
static_assert(AT(flatAngle, 176) && AT(steepAngle, 184) && AT(steepOption, 192) && AT(spare196, 196));
static_assert(AT(spare200, 200) && AT(maxIncludedAngle, 208) && AT(spare216, 216) && AT(splitCuts, 224));
static_assert(AT(spare228, 228) && AT(finishStepoverPercent, 232) && AT(finishStepoverDistance, 240));
static_assert(AT(cutOutput, 248) && AT(spare252, 252) && AT(refToolDiameter, 256) && AT(restOverlap, 264));
static_assert(AT(finishStock, 272) && AT(pattern, 280) && AT(spare284, 284) && AT(totalDepth, 288));
// `cutBothSides` and `stepdownMode` make up eight bytes together, so `roughStepdown` needs no
// spare before it.
static_assert(AT(cutBothSides, 296) && AT(stepdownMode, 300) && AT(roughStepdown, 304) && AT(finishStepdown, 312));
static_assert(AT(stepdownCount, 320) && AT(regionFirst, 324) && AT(useGivenZ, 328) && AT(spare332, 332));
static_assert(AT(givenZ, 336) && AT(useBottomZ, 344) && AT(spare348, 348) && AT(bottomZ, 352));
// Four int32s in a row bring the block from 360 to 376.
static_assert(AT(cutAtRegionHeights, 360) && AT(patternOption, 364) && AT(spare368, 368) && AT(referenceTool, 372));
static_assert(AT(optimizeBetweenLevels, 376) && AT(cornerRounding, 380) && AT(cornerValue1, 384));
static_assert(AT(cornerValue2, 392) && AT(smallestRoundedAngle, 400) && AT(largestRoundedAngle, 408));
static_assert(AT(arcFitFlags, 416) && AT(spare420, 420) && AT(arcFitTolerance, 424) && AT(arcMinLength, 432));
// `spare456` has 70 * 4 = 280 bytes, and 456 + 280 = 736 is where `finishDepth` must start.
// Another length of the array would move everything behind it.
static_assert(AT(arcMaxRadius, 440) && AT(orderPasses, 448) && AT(limitToPart, 452) && AT(spare456, 456));
static_assert(AT(finishDepth, 736) && AT(roughDepth, 744) && AT(threadStartAngle, 752) && AT(spare760, 760));
// The lead count and the two thread codes take 776 to 787, and `spare788` fills up to the double
// at 792.
static_assert(AT(spare768, 768) && AT(spare772, 772) && AT(leadCount, 776) && AT(threadType, 780));
static_assert(AT(threadHand, 784) && AT(spare788, 788) && AT(threadWidth, 792) && AT(holeDepth, 800));
static_assert(AT(holeDiameter, 808) && AT(spare816, 816));
}  // namespace cut_params

namespace entry_exit_params {
using Block = MopEntryExitParams;
// `linkClearance` starts at 384 and has 8 bytes.
static_assert(sizeof(Block) == 392);
// The id and `engageKind` fill the first eight bytes, so this block has no spare at 4 as the cut
// block does.
static_assert(AT(id, 0) && AT(engageKind, 4) && AT(relinkEngageLength, 8) && AT(engageRampLength, 16));
static_assert(AT(engageRampAngle, 24) && AT(engageArcRadius, 32) && AT(approachMode, 40) && AT(spare44, 44));
static_assert(AT(approachOffset, 48) && AT(approachLineAngle, 56) && AT(approachLineLength, 64) && AT(retractKind, 72));
static_assert(AT(spare76, 76) && AT(relinkRetractLength, 80) && AT(retractRampLength, 88) && AT(retractRampAngle, 96));
// From here the retract side repeats the engage side 72 bytes further on: 32 and 104 for the arc
// radius, 40 and 112 for the mode, 48 and 120 for the offset.
static_assert(AT(retractArcRadius, 104) && AT(departureMode, 112) && AT(spare116, 116) && AT(departureOffset, 120));
static_assert(AT(departureLineAngle, 128) && AT(departureLineLength, 136) && AT(inMaterialEntryType, 144));
static_assert(AT(spare148, 148) && AT(verticalApproachDistance, 152) && AT(rampHeight, 160) && AT(rampDistance, 168));
static_assert(AT(rampAngleDeg, 176) && AT(helixRadius, 184) && AT(rampByPitch, 192) && AT(spare196, 196));
// `ownStarts` and `inMaterialExitType` share the eight bytes at 224. Widening either would push
// `verticalApproachCopy` off 232.
static_assert(AT(rampAngle, 200) && AT(rampPitch, 208) && AT(helixDiameter, 216) && AT(ownStarts, 224));
static_assert(AT(inMaterialExitType, 228) && AT(verticalApproachCopy, 232) && AT(inMaterialExitLength, 240));
static_assert(AT(inMaterialExitAngle, 248) && AT(inMaterialExitRadius, 256) && AT(inMaterialDepartureType, 264));
static_assert(AT(spare268, 268) && AT(inMaterialDepartureHeight, 272) && AT(inMaterialDepartureAngle, 280));
static_assert(AT(inMaterialDepartureLength, 288) && AT(inAirType, 296) && AT(spare300, 300) && AT(extension, 304));
// The three copies lie 24 bytes behind their originals: 296 and 320, 304 and 328, 312 and 336.
static_assert(AT(inAirApproachDistance, 312) && AT(inAirTypeCopy, 320) && AT(spare324, 324) && AT(extensionCopy, 328));
static_assert(AT(inAirApproachCopy, 336) && AT(engageSideLineLength, 344) && AT(engageSideArcRadius, 352));
static_assert(AT(retractSideLineLength, 360) && AT(retractSideArcRadius, 368) && AT(leadsOnEveryLevel, 376));
// `leadsOnEveryLevel` at 376 and `linkMode` fill the eight bytes before the last double.
static_assert(AT(linkMode, 380) && AT(linkClearance, 384));
}  // namespace entry_exit_params

namespace clearance_params {
using Block = MopClearanceParams;
static_assert(sizeof(Block) == 56);
// Two 4-byte members, then six doubles: 8 + 6 * 8 = 56, the size above.
static_assert(AT(id, 0) && AT(clearanceMode, 4) && AT(spare8, 8) && AT(clearanceZ, 16) && AT(partOffset, 24));
static_assert(AT(stockOffset, 32) && AT(partTop, 40) && AT(stockTop, 48));
}  // namespace clearance_params

namespace feeds_speeds {
using Block = MopFeedsSpeeds;
static_assert(sizeof(Block) == 256);
// A text of 32 chars needs no alignment of its own, but 32 is a multiple of 8, so the double
// behind it follows directly: 16 + 32 = 48.
static_assert(AT(id, 0) && AT(spare4, 4) && AT(surfaceSpeed, 8) && AT(text16, 16) && AT(feedPerTooth, 48) &&
              AT(text56, 56));
static_assert(AT(spindleSpeed, 88) && AT(plungeFeed, 96) && AT(approachFeed, 104) && AT(engageFeed, 112));
static_assert(AT(cutFeed, 120) && AT(retractFeed, 128) && AT(departureFeed, 136) && AT(transferFeed, 144));
static_assert(AT(transferAtRapid, 152) && AT(spare156, 156) && AT(retractFactor, 160) && AT(engageFactor, 168));
// `text192` ends at 192 + 32 = 224, where the next double begins.
static_assert(AT(transferFactor, 176) && AT(spare184, 184) && AT(text192, 192) && AT(spare224, 224) &&
              AT(spare232, 232));
static_assert(AT(spare240, 240) && AT(spare248, 248));
}  // namespace feeds_speeds

namespace hole_params {
using Block = MopHoleParams;
static_assert(sizeof(Block) == 112);
static_assert(AT(id, 0) && AT(cycleType, 4) && AT(drillDepth, 8) && AT(dwellMode, 16) && AT(spare20, 20));
// `dwellRevolutions` and `drillCycle` pair up at 32 and 36, ahead of the double at 40.
static_assert(AT(dwellTime, 24) && AT(dwellRevolutions, 32) && AT(drillCycle, 36) && AT(countersinkDiameter, 40));
static_assert(AT(stepIncrement, 48) && AT(addToolTip, 56) && AT(tapOption, 60) && AT(tapCycle, 64));
static_assert(AT(boreCycle, 68) && AT(shiftDistance, 72) && AT(shiftOn, 80) && AT(spare84, 84) && AT(sortAngle, 88));
// The four switches fill 96 to 111 and end the block without a spare, since 112 is a multiple of
// 8.
static_assert(AT(sortFromPositiveSide, 96) && AT(sortOneWay, 100) && AT(sortHoles, 104) && AT(skipDuplicateHoles, 108));
}  // namespace hole_params

namespace hole_aux_params {
using Block = MopHoleAuxParams;
static_assert(sizeof(Block) == 24);
// The id and the mode take eight bytes, the two distances sixteen.
static_assert(AT(id, 0) && AT(retractMode, 4) && AT(approachDistance, 8) && AT(skimDistance, 16));
}  // namespace hole_aux_params

namespace rotate_params {
using Block = MopRotateParams;
static_assert(sizeof(Block) == 24);
// `spare8` has a place in memory like the others, so `angle` starts at 16 and not at 8.
static_assert(AT(id, 0) && AT(direction, 4) && AT(spare8, 8) && AT(angle, 16));
}  // namespace rotate_params

// The frame's own type is declared elsewhere for general use, so a change made there for other
// reasons would show up here.
static_assert(sizeof(MopMcsFrame) == 96 && offsetof(MopMcsFrame, axes) == 24);
