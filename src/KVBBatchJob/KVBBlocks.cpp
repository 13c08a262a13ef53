/*
 * Translates the keys of the partner's sections into the parameter blocks of an operation. The
 * functions for roughing and pencil tracing wrap their section in Keys, start from ReadCommon and
 * let one helper after another fill in its group of fields. Keys settles what happens to gaps: a
 * missing number is 0, a missing word the zero value of its type, and an unknown word the fallback
 * named at the call. Nothing here reports an error, so a caller that needs a key must test for it
 * first.
 */
#include "KVBBatchJob/KVBBlocks.h"

#include "cfiles/base/geometry/bs.h"

namespace {

// Refers to the section without copying it, so it must not outlive the section.
class Keys {
 public:
  explicit Keys(const ParamSection &read) : section(read) {}

  double Number(std::string_view key) const { return section.GetNumber(key).value_or(0); }
  bool Is(std::string_view key, std::string_view word) const { return section.GetText(key) == word; }
  bool IsOn(std::string_view key) const { return Is(key, "On"); }

  // `otherwise` for a word that is not among them; zero without the key.
  template <class Code>
  Code Choice(std::string_view key, Code otherwise, std::initializer_list<std::pair<const char *, Code>> words) const {
    for (const auto &[word, code] : words) {
      if (Is(key, word)) return code;
    }
    // Missing and unknown differ: PickType gives false when it is missing, false for "Linear" and
    // true for any other word.
    return section.GetText(key) ? otherwise : Code{};
  }

  const ParamSection &section;
};

MopCutParams ReadCommon(const Keys &keys) {
  using enum CutDirection;
  // "Climb" is not in the list because it is the fallback, along with any unknown word.
  return {.intol = keys.Number("Intol"),
          .outtol = keys.Number("Outtol"),
          .stock = keys.Number("Stock"),
          .cutDirection = keys.Choice("CutDirection", Climb, {{"Conventional", Conventional}, {"Mix", Mixed}})};
}

// Roughing.

void ReadPattern(const Keys &keys, MopCutParams &cut) {
  using enum CutPattern;
  cut.pattern = keys.Choice("CutType", Offset, {{"ModelOffset", PartOffset}, {"Linear", Linear}});
  // Either single direction means cutting one way; "Mix", or no key, allows cuts to and fro.
  cut.setZigOnly(keys.Is("CutDirection", "Conventional") || keys.Is("CutDirection", "Climb"));
  cut.stepoverMode = StepoverMode::Distance;
  cut.stepoverDistance = keys.Number("StepoverControlDistance");
  cut.smoothConnections() = keys.Choice("PickType", true, {{"Linear", false}});
  // The field cutSide has two meanings. For a linear pattern it holds the number of the starting
  // corner, 0 to 3, so "UpperRight" is stored as 2; for the others it is a real side. Code that
  // reads it has to look at the pattern first.
  if (cut.pattern != Linear) {
    cut.cutSide = keys.Choice("PocketStartPoint", CutSide::Outside, {{"Inside", CutSide::Inside}});
    return;
  }
  cut.cleanup() = keys.IsOn("LinearCleanupPass");
  cut.cutAngle = keys.Number("LinearAngleOfCuts");
  cut.cutSide = CutSide{keys.Choice("LinearStartPoint", 0, {{"LowerRight", 1}, {"UpperRight", 2}, {"UpperLeft", 3}})};
}

void ReadLevels(const Keys &keys, MopCutParams &cut) {
  cut.stepdownMode = StepdownMode::Distance;
  cut.roughStepdown = keys.Number("StepdownControlDistance");
  cut.regionFirst = keys.Is("CutLevelsOrdering", "DepthFirst");
  // Limits at top and bottom belong to "Normal" levels. With another type the depths come from a
  // table, see KVBBlocks_HasDepthTable, and these fields keep their defaults.
  if (!keys.Is("CutLevelsType", "Normal")) return;
  cut.useGivenZ = keys.IsOn("CutLevelsTop");
  // The value is stored even when its switch is off; useGivenZ decides whether it counts, and
  // useBottomZ does the same for the bottom.
  cut.givenZ = keys.Number("CutLevelsTopValue");
  cut.useBottomZ = keys.IsOn("CutLevelsBottom");
  cut.bottomZ = keys.Number("CutLevelsBottomValue");
  cut.clearFlats() = keys.IsOn("CutLevelsClearFlats");
}

void ReadRounding(const Keys &keys, MopCutParams &cut) {
  cut.roundingRadius() = keys.Number("InCornerRadius");
  // There is no switch for rounding in the section: a radius above the tolerance turns it on.
  cut.cornerRounding = cut.roundingRadius() > kZeroTolerance;
  cut.smallestRoundingRadius() = keys.Number("InCornerRadiusMini");
  cut.smallestRoundedAngle = keys.Number("InR_AcuteAngle");
  cut.largestRoundedAngle = keys.Number("InR_ObtuseAngle");
  cut.arcFitFlags = keys.section.GetInt("ArcApproxPlane").value_or(0);
  // Zero, or no key, means no arcs are fitted, and the three limits keep their defaults.
  if (cut.arcFitFlags == 0) return;
  cut.arcFitTolerance = keys.Number("ArcApproxTol");
  cut.arcMinLength = keys.Number("ArcApproxMinLength");
  cut.arcMaxRadius = keys.Number("ArcApproxMaxRadius");
}

void ReadMaterialEntry(const Keys &keys, MopEntryExitParams &block) {
  using enum MaterialEntry;
  const MaterialEntry entry = keys.Choice(
      "EngageRetractInMaterialType", None,
      {{"RampPath", PathRamp}, {"RampLinear", LinearRamp}, {"RampHelix", HelixRamp}, {"VerticalApproach", Vertical}});
  // Gives 0 for a key that doesn't belong to the chosen entry, so that a value left in the file
  // from another type has no effect.
  const auto numberIf = [&](bool applies, std::string_view key) { return applies ? keys.Number(key) : 0; };
  block.inMaterialEntryType = entry;
  // The exit takes the number of the entry as it stands, so the enumerators of MaterialEntry and
  // LeadKind must keep matching values.
  block.inMaterialExitType = static_cast<LeadKind>(entry);
  // An angle is read for all three ramps, a distance for the linear one, a height for path and
  // helix, and a radius for the helix. With "RampLinear" the height and the radius are thus 0.
  block.rampAngleDeg = block.inMaterialExitAngle = numberIf(entry != None && entry != Vertical, "RampPathAngle");
  block.rampDistance = block.inMaterialExitLength = numberIf(entry == LinearRamp, "RampPathDistance");
  block.rampHeight = numberIf(entry == PathRamp || entry == HelixRamp, "RampPathHeight");
  block.helixRadius = numberIf(entry == HelixRamp, "RampPathRadius");
  block.verticalApproachDistance = block.verticalApproachCopy = numberIf(entry == Vertical, "VerticalApproachDistance");
}

void ReadAirEntry(const Keys &keys, MopEntryExitParams &block) {
  using enum AirEntry;
  const AirEntry entry =
      keys.Choice("EngageRetractInAir", None, {{"LinearExtension", Extension}, {"VerticalApproach", Vertical}});
  block.inAirType = block.inAirTypeCopy = entry;
  if (entry == Extension) block.extension = block.extensionCopy = keys.Number("LinearExtensionDistance");
  // This key ends in 2 because the section already has a VerticalApproachDistance, which
  // ReadMaterialEntry uses.
  if (entry == Vertical)
    block.inAirApproachDistance = block.inAirApproachCopy = keys.Number("VerticalApproachDistance2");
}

// Pencil tracing.

void ReadPencilAngles(const Keys &keys, MopCutParams &cut) {
  constexpr double kRightAngle = 90, kStraightAngle = 180;
  cut.steepAngle = keys.Number("SslantJudgmentAngle");
  // Steep and flat parts are split if the angle is given and is not practically 90. With
  // tolerances 0.02 and 0.04 the margin is 0.03: 90.02 doesn't split, 60 does. The tolerances must
  // already be in `cut`.
  cut.splitCuts = keys.section.GetNumber("SslantJudgmentAngle") &&
                  std::abs(cut.steepAngle - kRightAngle) > (cut.intol + cut.outtol) / 2;
  if (cut.splitCuts) {
    cut.flatLimitLength() = keys.Number("GradualIntact");
    cut.steepLimitLength() = keys.Number("SteepIntact");
  }
  // The file gives the valley as the bend away from flat: 120 leaves an included angle of 60. A
  // result near zero, or above 180 from a negative valley, becomes 180, as does a missing key,
  // which gives 180 - 0.
  const double included = kStraightAngle - keys.Number("ValleyAngle");
  cut.maxIncludedAngle = included < kPointTolerance || included > kStraightAngle ? kStraightAngle : included;
  cut.cutAngle = keys.Number("AngleRemovePath");
}

MopEntryExitParams ReadPencilLeads(const Keys &keys) {
  // Entry and exit get the same values in each case. An unknown or missing type leaves the leads
  // at their defaults, and just the link mode is set.
  MopEntryExitParams block{.linkMode = LinkMode::Skim};
  if (keys.Is("EngageRetractType", "VerticalApproach")) {
    block.approachMode = block.departureMode = Approach::Vertical;
    block.approachOffset = block.departureOffset = keys.Number("VerticalApproachDistance");
  } else if (keys.Is("EngageRetractType", "RadicalExtension")) {
    block.engageKind = block.retractKind = LeadKind::VerticalArc;
    block.engageArcRadius = block.retractArcRadius = keys.Number("RadicalExtensionR");
  } else if (keys.Is("EngageRetractType", "Ramp")) {
    block.engageKind = block.retractKind = LeadKind::Ramp;
    block.engageRampAngle = block.retractRampAngle = keys.Number("RampPathAngle");
    block.engageRampLength = block.retractRampLength = keys.Number("RampPathDistance");
  }
  return block;
}

}  // namespace

MopStrategy KVBBlocks_ReadRoughing(const ParamSection &section) {
  const Keys keys(section);
  MopStrategy blocks{.cut = ReadCommon(keys)};
  blocks.cut.samplingFactor = 1;
  ReadPattern(keys, blocks.cut);
  ReadLevels(keys, blocks.cut);
  ReadRounding(keys, blocks.cut);
  ReadMaterialEntry(keys, blocks.entryExit);
  ReadAirEntry(keys, blocks.entryExit);
  // "ClearancePlane" is the one word that doesn't give Skim; a missing key gives the zero value of
  // LinkMode.
  blocks.entryExit.linkMode =
      keys.Choice("CutTransfer", LinkMode::Skim, {{"ClearancePlane", LinkMode::ClearancePlane}});
  return blocks;
}

bool KVBBlocks_HasDepthTable(const ParamSection &keys) {
  // Any word but "Normal" calls for a table, even an unknown one; a missing key counts as
  // "Normal".
  return keys.GetText("CutLevelsType").value_or("Normal") != "Normal";
}

MopStrategy KVBBlocks_ReadPencil(const ParamSection &section) {
  const Keys keys(section);
  // Filled by position, with the leads first and the cut second. ReadPencilAngles comes after it
  // because it needs the tolerances from ReadCommon.
  MopStrategy blocks{ReadPencilLeads(keys), ReadCommon(keys)};
  blocks.cut.steepOption = keys.Is("CutType", "Decline") ? SteepOption::Descending : SteepOption::Ascending;
  ReadPencilAngles(keys, blocks.cut);
  return blocks;
}

MopClearanceParams KVBBlocks_ReadClearance(const ParamSection &section) {
  using enum ClearanceMode;
  const Keys keys(section);
  const ClearanceMode mode =
      keys.Choice("ClearancePlaneType", Automatic,
                  {{"PartMaxZDist", AbovePart}, {"StockMaxZDist", AboveStock}, {"AbsoluteZValue", Absolute}});
  return {.clearanceMode = mode,
          .clearanceZ = mode == Absolute ? keys.Number("ZValue") : 0,
          .partOffset = mode == AbovePart ? keys.Number("ZDist") : 0,
          .stockOffset = mode == AboveStock ? keys.Number("ZDist") : 0};
}
