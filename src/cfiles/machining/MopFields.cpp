// No program runs this, only the tests, `lab` and the compiler: a row whose field has moved doesn't compile.
#include "cfiles/machining/MopFields.h"

#include <algorithm>
#include <cstddef>

#include "cfiles/machining/MopParams.h"

namespace {

using enum MopFieldKind;
using enum MopType;

// Builds a row at compile time and checks it against the block's real layout. `place` and `size`
// come from the compiler through ROW, while `offset` and `kind` are typed by hand. For
// `samplingFactor` they are 40 and 8 against 40 and Real, so the row passes. The size check can't
// tell Length from Real, since both are 8 bytes, nor can it check `name`, which is often not the
// member's own.
consteval MopField Row(std::string_view name, std::size_t place, std::size_t size, int offset, MopFieldKind kind,
                       std::span<const MopType> types = {}) {
  const MopField row{name, offset, kind, types};
  // A throw that is reached in a consteval function is no constant expression, so compiling stops
  // at the row concerned. If `cutAngle` slid to 112, its row would still say 104 and fail here. A
  // wrong width fails too, such as Whole for a double.
  if (place != static_cast<std::size_t>(offset) || size != static_cast<std::size_t>(row.Size())) throw "it has moved";
  return row;
}
// `Block` is looked up where the macro is used, so each namespace below must declare its own alias
// before its rows. The variable part carries the kind and, where a name holds for certain
// operations only, the list of their types.
#define ROW(name, field, ...) Row(name, offsetof(Block, field), sizeof(Block::field), __VA_ARGS__)

// These lists must live as long as the tables, because a row keeps a span over its list and not a
// copy. This one splits the double at 312: for the types named here it is the length
// `finishStepdown`, for others a percentage of kind Real. A type put in the wrong list would
// change both the name and the unit.
constexpr MopType kInDepths[] = {Facing,      Pocketing, AdvancedPocketing,  Profiling, AdvancedProfiling,
                                 ReMachining, Engraving, FourthAxisEngraving};
// For the switch at 56, which is `multipleSteps` in thread milling and `zigOnly` for types in
// neither list.
constexpr MopType kWithFinish[] = {Facing, Pocketing, AdvancedPocketing};
// For the switch at 452: `useModelDepth` for these types, `projectToPart` for the rest.
constexpr MopType kPlanar[] = {Facing, Pocketing, AdvancedPocketing, Profiling, AdvancedProfiling, ReMachining};
// Thread milling renames 56, 744 and 800 of the cut block and 8 of the entry block. Curve
// machining renames 288. Pencil tracing renames 104, 232 and 240, and at 232 the kind changes as
// well, from a percentage to a length.
constexpr MopType kThreads[] = {ThreadMilling}, kCurves[] = {CurveMachining}, kPencil[] = {PencilTracing};
// Valleys rename 272 and engraving renames 364.
constexpr MopType kValleys[] = {ValleyReMachining}, kEngraving[] = {Engraving};
// The first renames the two limits at 736 and 744. The second reuses the stepover, pass count,
// stepdown and Z switches, at 72, 96, 304, 320, 328 and 344, for its rough and finish passes.
constexpr MopType kRotary[] = {FourthAxisFinishing}, kRotaryCurves[] = {FourthAxisEngraving};

namespace cut_params {
using Block = MopCutParams;
// Rows check only the members they name. The last row ends at 808 + 8 = 816, and the 24 bytes of
// `spare816` behind it have no row, so the total size is what catches a change at the tail.
static_assert(sizeof(Block) == 840);
// Several rows may share a place. The one without types is the general name, and those with types
// replace it for their operations, so a place should have one general row and no type twice. Names
// must stay unique within a table, because the search by name stops at the first match. The int32
// spares have no rows, which explains jumps such as 32 to 40, but the spare doubles are listed.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("intol", intol, 8, Length),
    ROW("outtol", outtol, 16, Length),
    ROW("stock", stock, 24, Length),
    ROW("cutDirection", cutDirection, 32, Whole),
    ROW("samplingFactor", samplingFactor, 40, Real),
    ROW("compensation", cleanupPass, 48, Whole),
    ROW("sideFromModel", sideFromModel, 52, Whole),
    ROW("zigOnly", finishStepoverMode, 56, Whole),
    ROW("finishStepoverMode", finishStepoverMode, 56, Whole, kWithFinish),
    ROW("multipleSteps", finishStepoverMode, 56, Whole, kThreads),
    ROW("cutSide", cutSide, 60, Whole),
    ROW("stepoverMode", stepoverMode, 64, Whole),
    ROW("stepoverDistance", stepoverDistance, 72, Length),
    ROW("finishPassDepth", stepoverDistance, 72, Length, kRotaryCurves),
    ROW("stepoverPercent", stepoverPercent, 80, Real),
    ROW("scallopHeight", scallopHeight, 88, Length),
    ROW("passCount", passCount, 96, Whole),
    ROW("finishPassCount", passCount, 96, Whole, kRotaryCurves),
    ROW("cutAngle", cutAngle, 104, Real),
    ROW("steepLimitAngle", cutAngle, 104, Real, kPencil),
    ROW("finishOnlyAtBottom", finishOnlyAtBottom, 112, Whole),
    ROW("finishAfterRoughing", finishAfterRoughing, 116, Whole),
    ROW("roughWidth", roughWidth, 120, Length),
    ROW("roughStep", roughStep, 128, Length),
    ROW("finishWidth", finishWidth, 136, Length),
    ROW("finishStep", finishStep, 144, Length),
    ROW("totalCutWidth", totalCutWidth, 152, Length),
    ROW("cutStep", cutStep, 160, Length),
    ROW("flatAngle", flatAngle, 176, Real),
    ROW("steepAngle", steepAngle, 184, Real),
    ROW("steepOption", steepOption, 192, Whole),
    ROW("spare200", spare200, 200, Length),
    ROW("maxIncludedAngle", maxIncludedAngle, 208, Real),
    ROW("spare216", spare216, 216, Length),
    ROW("splitCuts", splitCuts, 224, Whole),
    ROW("finishStepoverPercent", finishStepoverPercent, 232, Real),
    ROW("flatLimitLength", finishStepoverPercent, 232, Length, kPencil),
    ROW("finishStepoverDistance", finishStepoverDistance, 240, Length),
    ROW("steepLimitLength", finishStepoverDistance, 240, Length, kPencil),
    ROW("cutOutput", cutOutput, 248, Whole),
    ROW("refToolDiameter", refToolDiameter, 256, Length),
    ROW("restOverlap", restOverlap, 264, Length),
    ROW("finishStock", finishStock, 272, Length),
    ROW("restThickness", finishStock, 272, Length, kValleys),
    ROW("pattern", pattern, 280, Whole),
    ROW("totalDepth", totalDepth, 288, Length),
    ROW("bandWidth", totalDepth, 288, Length, kCurves),
    ROW("cutBothSides", cutBothSides, 296, Whole),
    ROW("stepdownMode", stepdownMode, 300, Whole),
    ROW("roughStepdown", roughStepdown, 304, Length),
    ROW("roughPassDepth", roughStepdown, 304, Length, kRotaryCurves),
    ROW("stepdownPercent", finishStepdown, 312, Real),
    ROW("finishStepdown", finishStepdown, 312, Length, kInDepths),
    ROW("stepdownCount", stepdownCount, 320, Whole),
    ROW("roughPassCount", stepdownCount, 320, Whole, kRotaryCurves),
    ROW("regionFirst", regionFirst, 324, Whole),
    ROW("useGivenZ", useGivenZ, 328, Whole),
    ROW("roughPasses", useGivenZ, 328, Whole, kRotaryCurves),
    ROW("givenZ", givenZ, 336, Length),
    ROW("useBottomZ", useBottomZ, 344, Whole),
    ROW("finishPasses", useBottomZ, 344, Whole, kRotaryCurves),
    ROW("bottomZ", bottomZ, 352, Length),
    ROW("clearFlats", cutAtRegionHeights, 360, Whole),
    ROW("cleanup", patternOption, 364, Whole),
    ROW("vCutting", patternOption, 364, Whole, kEngraving),
    ROW("referenceTool", referenceTool, 372, Whole),
    ROW("optimizeBetweenLevels", optimizeBetweenLevels, 376, Whole),
    ROW("cornerRounding", cornerRounding, 380, Whole),
    ROW("roundingRadius", cornerValue1, 384, Length),
    ROW("smallestRoundingRadius", cornerValue2, 392, Length),
    ROW("smallestRoundedAngle", smallestRoundedAngle, 400, Real),
    ROW("largestRoundedAngle", largestRoundedAngle, 408, Real),
    ROW("arcFitFlags", arcFitFlags, 416, Whole),
    ROW("arcFitTolerance", arcFitTolerance, 424, Length),
    ROW("arcMinLength", arcMinLength, 432, Length),
    ROW("arcMaxRadius", arcMaxRadius, 440, Length),
    ROW("smoothConnections", orderPasses, 448, Whole),
    ROW("projectToPart", limitToPart, 452, Whole),
    ROW("useModelDepth", limitToPart, 452, Whole, kPlanar),
    ROW("finishDepth", finishDepth, 736, Length),
    ROW("lowLimit", finishDepth, 736, Length, kRotary),
    ROW("roughDepth", roughDepth, 744, Length),
    ROW("highLimit", roughDepth, 744, Length, kRotary),
    ROW("threadDiameter", roughDepth, 744, Length, kThreads),
    ROW("startAngle", threadStartAngle, 752, Real),
    ROW("endAngle", spare760, 760, Real),
    ROW("leadCount", leadCount, 776, Whole),
    ROW("threadType", threadType, 780, Whole),
    ROW("threadHand", threadHand, 784, Whole),
    ROW("threadWidth", threadWidth, 792, Length),
    ROW("holeDepth", holeDepth, 800, Length),
    ROW("threadLength", holeDepth, 800, Length, kThreads),
    ROW("holeDiameter", holeDiameter, 808, Length),
};
}  // namespace cut_params

namespace entry_exit_params {
using Block = MopEntryExitParams;
// The last row ends at 384 + 8 = 392, so a member added after `linkClearance` is noticed here,
// though no row names it.
static_assert(sizeof(Block) == 392);
// Only the double at 8 has two names here. The copies that the roughing page keeps have rows and
// places of their own: writing `extension` at 304 leaves `extensionCopy` at 328 as it was, so
// whoever needs both equal must write both.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("engageKind", engageKind, 4, Whole),
    ROW("approachDistance", relinkEngageLength, 8, Length),
    ROW("edgeClearance", relinkEngageLength, 8, Length, kThreads),
    ROW("engageRampLength", engageRampLength, 16, Length),
    ROW("engageRampAngle", engageRampAngle, 24, Real),
    ROW("engageArcRadius", engageArcRadius, 32, Length),
    ROW("approachMode", approachMode, 40, Whole),
    ROW("approachOffset", approachOffset, 48, Length),
    ROW("approachLineAngle", approachLineAngle, 56, Real),
    ROW("approachLineLength", approachLineLength, 64, Length),
    ROW("retractKind", retractKind, 72, Whole),
    ROW("departureDistance", relinkRetractLength, 80, Length),
    ROW("retractRampLength", retractRampLength, 88, Length),
    ROW("retractRampAngle", retractRampAngle, 96, Real),
    ROW("retractArcRadius", retractArcRadius, 104, Length),
    ROW("departureMode", departureMode, 112, Whole),
    ROW("departureOffset", departureOffset, 120, Length),
    ROW("departureLineAngle", departureLineAngle, 128, Real),
    ROW("departureLineLength", departureLineLength, 136, Length),
    ROW("inMaterialEntryType", inMaterialEntryType, 144, Whole),
    ROW("verticalApproachDistance", verticalApproachDistance, 152, Length),
    ROW("rampHeight", rampHeight, 160, Length),
    ROW("rampDistance", rampDistance, 168, Length),
    ROW("rampAngleDeg", rampAngleDeg, 176, Real),
    ROW("helixRadius", helixRadius, 184, Length),
    ROW("helixByHeight", rampByPitch, 192, Whole),
    ROW("helixAngle", rampAngle, 200, Real),
    ROW("helixHeight", rampPitch, 208, Length),
    ROW("helixDiameter", helixDiameter, 216, Length),
    ROW("ownStarts", ownStarts, 224, Whole),
    ROW("inMaterialExitType", inMaterialExitType, 228, Whole),
    ROW("verticalApproachCopy", verticalApproachCopy, 232, Length),
    ROW("inMaterialExitLength", inMaterialExitLength, 240, Length),
    ROW("inMaterialExitAngle", inMaterialExitAngle, 248, Real),
    ROW("inMaterialExitRadius", inMaterialExitRadius, 256, Length),
    ROW("inMaterialDepartureType", inMaterialDepartureType, 264, Whole),
    ROW("inMaterialDepartureHeight", inMaterialDepartureHeight, 272, Length),
    ROW("inMaterialDepartureAngle", inMaterialDepartureAngle, 280, Real),
    ROW("inMaterialDepartureLength", inMaterialDepartureLength, 288, Length),
    ROW("inAirType", inAirType, 296, Whole),
    ROW("extension", extension, 304, Length),
    ROW("inAirApproachDistance", inAirApproachDistance, 312, Length),
    ROW("inAirTypeCopy", inAirTypeCopy, 320, Whole),
    ROW("extensionCopy", extensionCopy, 328, Length),
    ROW("inAirApproachCopy", inAirApproachCopy, 336, Length),
    ROW("engageSideLineLength", engageSideLineLength, 344, Length),
    ROW("engageSideArcRadius", engageSideArcRadius, 352, Length),
    ROW("retractSideLineLength", retractSideLineLength, 360, Length),
    ROW("retractSideArcRadius", retractSideArcRadius, 368, Length),
    ROW("leadsOnEveryLevel", leadsOnEveryLevel, 376, Whole),
    ROW("linkMode", linkMode, 380, Whole),
    ROW("linkClearance", linkClearance, 384, Length),
};
}  // namespace entry_exit_params

namespace clearance_params {
using Block = MopClearanceParams;
// The end of the last row, 48 + 8.
static_assert(sizeof(Block) == 56);
// `clearanceMode` fills 4 to 7 right after the id, so the doubles start at 8 with no spare int32
// between. The three heights that the mode chooses from have separate places, and setting one
// doesn't change the mode.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("clearanceMode", clearanceMode, 4, Whole),
    ROW("spare8", spare8, 8, Real),
    ROW("clearanceZ", clearanceZ, 16, Length),
    ROW("partOffset", partOffset, 24, Length),
    ROW("stockOffset", stockOffset, 32, Length),
    ROW("partTop", partTop, 40, Length),
    ROW("stockTop", stockTop, 48, Length),
};
}  // namespace clearance_params

namespace feeds_speeds {
using Block = MopFeedsSpeeds;
// Texts have no rows, as the kinds know only int32 and double, so their places are checked by
// hand. `text16` covers 16 to 47 and `text56` covers 56 to 87, which leads up to the rows at 48
// and 88.
static_assert(sizeof(Block) == 256 && offsetof(Block, text16) == 16 && offsetof(Block, text56) == 56);
// This text covers 192 to 223, between the rows at 184 and 224.
static_assert(offsetof(Block, text192) == 192);
// Feeds count as Length because they are in the part's unit a minute. The surface speed, the
// spindle speed and the three factors are Real, so that code which converts lengths by kind would
// leave them alone. `loadedDiameter` is a Length that can be negative.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("surfaceSpeed", surfaceSpeed, 8, Real),
    ROW("feedPerTooth", feedPerTooth, 48, Real),
    ROW("spindleSpeed", spindleSpeed, 88, Real),
    ROW("plungeFeed", plungeFeed, 96, Length),
    ROW("approachFeed", approachFeed, 104, Length),
    ROW("engageFeed", engageFeed, 112, Length),
    ROW("cutFeed", cutFeed, 120, Length),
    ROW("retractFeed", retractFeed, 128, Length),
    ROW("departureFeed", departureFeed, 136, Length),
    ROW("transferFeed", transferFeed, 144, Length),
    ROW("transferAtRapid", transferAtRapid, 152, Whole),
    ROW("retractFactor", retractFactor, 160, Real),
    ROW("engageFactor", engageFactor, 168, Real),
    ROW("transferFactor", transferFactor, 176, Real),
    ROW("spare184", spare184, 184, Real),
    ROW("spare224", spare224, 224, Real),
    ROW("spare232", spare232, 232, Real),
    ROW("spare240", spare240, 240, Real),
    ROW("loadedDiameter", loadedDiameter, 248, Length),
};
}  // namespace feeds_speeds

namespace hole_params {
using Block = MopHoleParams;
// The last switch ends at 108 + 4.
static_assert(sizeof(Block) == 112);
// No row here has types, so each place has one name for all ways of making holes. Some names
// differ from the members: `orientationAngle` is stored in `shiftDistance` and is of kind Real,
// since it holds an angle despite the member's name.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("cycleType", cycleType, 4, Whole),
    ROW("drillDepth", drillDepth, 8, Length),
    ROW("dwellMode", dwellMode, 16, Whole),
    ROW("dwellTime", dwellTime, 24, Real),
    ROW("dwellRevolutions", dwellRevolutions, 32, Whole),
    ROW("drillCycle", drillCycle, 36, Whole),
    ROW("countersinkDiameter", countersinkDiameter, 40, Length),
    ROW("stepIncrement", stepIncrement, 48, Length),
    ROW("addToolTip", addToolTip, 56, Whole),
    ROW("tapOption", tapOption, 60, Whole),
    ROW("tapCycle", tapCycle, 64, Whole),
    ROW("boreCycle", boreCycle, 68, Whole),
    ROW("orientationAngle", shiftDistance, 72, Real),
    ROW("toolOrientation", shiftOn, 80, Whole),
    ROW("sortAngle", sortAngle, 88, Real),
    ROW("highToLow", sortFromPositiveSide, 96, Whole),
    ROW("sortOneWay", sortOneWay, 100, Whole),
    ROW("sortHoles", sortHoles, 104, Whole),
    ROW("skipDuplicateHoles", skipDuplicateHoles, 108, Whole),
};
}  // namespace hole_params

namespace hole_aux_params {
using Block = MopHoleAuxParams;
// The last double ends at 16 + 8.
static_assert(sizeof(Block) == 24);
// `approachDistance` is also a name in the entry table, and `id` is in every table. A name
// therefore means something only together with its block.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("retractMode", retractMode, 4, Whole),
    ROW("approachDistance", approachDistance, 8, Length),
    ROW("skimDistance", skimDistance, 16, Length),
};
}  // namespace hole_aux_params

namespace rotate_params {
using Block = MopRotateParams;
// Three doubles' worth of bytes: the id and `direction` share the first eight.
static_assert(sizeof(Block) == 24);
// `angle` is listed as it is stored. Its sense of turning depends on `direction`, so the two have
// to be read together.
constexpr MopField kFields[] = {
    ROW("id", id, 0, Whole),
    ROW("direction", direction, 4, Whole),
    ROW("spare8", spare8, 8, Real),
    ROW("angle", angle, 16, Real),
};
}  // namespace rotate_params

// The frame has no table, so nothing above checks it. Its size and the start of `axes` leave 24
// bytes before the axes and 72 from there on.
static_assert(sizeof(MopMcsFrame) == 96 && offsetof(MopMcsFrame, axes) == 24);

// Ties each block's name to its rows. The arrays are all called `kFields`, so the namespace in
// front decides which one is meant, and a mix-up would compile. A new block needs its entry here
// before it can be found by name.
constexpr MopBlockFields kTable[] = {
    {"cut", cut_params::kFields},      {"entry", entry_exit_params::kFields}, {"clearance", clearance_params::kFields},
    {"feeds", feeds_speeds::kFields},  {"hole", hole_params::kFields},        {"holeaux", hole_aux_params::kFields},
    {"rotate", rotate_params::kFields}};

}  // namespace

// The view is over static storage, so callers may keep it and the rows it leads to.
std::span<const MopBlockFields> mop_FieldTable() { return kTable; }

// Compares whole names, with upper and lower case distinct, and pays no heed to the operation's
// type: `roughDepth` and `threadDiameter` both give a row for 744, whichever operation is being
// edited. The result points into the caller's array, not into the span, and stays valid as long as
// that array does.
const MopField *mop_FieldNamed(std::span<const MopField> fields, std::string_view name) {
  const auto found = std::ranges::find(fields, name, &MopField::name);
  return found == fields.end() ? nullptr : &*found;
}

// Gives the name that a place has for one type. At 744 in the cut block, ThreadMilling gets
// `threadDiameter`, FourthAxisFinishing gets `highLimit` and Pocketing gets `roughDepth`. The
// place must be the exact start of a listed field: 748, inside that double, gives null, and so
// does 4, a spare without a row.
const MopField *mop_FieldAt(std::span<const MopField> fields, int offset, MopType type) {
  const MopField *usual = nullptr;
  for (const MopField &field : fields) {
    if (field.offset != offset) continue;
    // A row made for the type wins at once, wherever it stands. A general row has an empty list,
    // counts 0 and falls through to the next test.
    if (std::ranges::count(field.types, type) > 0) return &field;
    // Only remembered, since a row for this very type may still follow, as `threadDiameter`
    // follows `roughDepth`. A row whose list lacks the type is passed over, so its special name
    // never leaks to other operations.
    if (field.types.empty()) usual = &field;
  }
  return usual;
}
