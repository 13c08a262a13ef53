/*
 * Builds the parameter blocks that a new operation of a given type starts with, in inches or
 * millimetres. Small functions each fill a block or change a copy of one, and the later ones build
 * on the earlier, so a value set further out replaces one set further in. Most lengths are shares
 * of half the usual tool width, so they grow with it. The two public functions for cut and for
 * entry and exit first map the type to the one that owns its defaults, then switch on that owner.
 * Hole blocks are built apart, straight from the type. Nothing is shared between calls.
 */
#include "cfiles/machining/MopDefaults.h"

#include <cfloat>

namespace {

// Made afresh in each public function from the `metric` flag; r is then worked out by its
// initializer.
struct Unit {
  bool metric;
  double r = mop_UsualWidth(metric) / 2;  // most lengths are a share of it

  // Inches come first, although a true flag picks the second value. The two are chosen separately
  // and needn't be conversions of each other.
  double Either(double inches, double millimetres) const { return metric ? millimetres : inches; }
};

// Cut blocks.

MopCutParams FineTolerances(Unit unit) {
  // Fields that are not named keep the initial values of MopCutParams, so a cut built on this
  // alone, such as PencilCut, has no step-over set here.
  const double tolerance = unit.Either(0.001, 0.03);
  return {.intol = tolerance, .outtol = tolerance};
}

MopCutParams CommonCut(Unit unit) {
  MopCutParams cut = FineTolerances(unit);
  cut.stepoverMode = StepoverMode::Percent;
  // The same step as the 25 percent below: a quarter of the diameter 2r is 0.5r. Change both
  // together, or switching the mode will change the step.
  cut.stepoverDistance = 0.5 * unit.r;
  cut.stepoverPercent = 25;
  cut.scallopHeight = unit.Either(0.01, 0.1);
  cut.passCount = 100;
  return cut;
}

// Sets a step-down in percent of the usual tool's diameter.
MopCutParams WithStepdown(MopCutParams cut, double percent, Unit unit) {
  cut.stepdownMode = StepdownMode::Percent;
  // Percent of the diameter 2r as a length: percent / 100 * 2r. So 50 gives r and 25 gives 0.5r.
  cut.roughStepdown = percent / 50 * unit.r;
  // Here the field holds the percentage itself, while roughStepdown holds the length.
  // WithFinishDepth must therefore run after this, or its length would be overwritten.
  cut.finishStepdown = percent;
  cut.stepdownCount = 5;
  return cut;
}

// Sets a step-down, but neither a top nor a bottom.
MopCutParams WithLevels(MopCutParams cut, double percent, Unit unit) {
  // The ends of the range of double stand for "no limit", so code that does sums with these
  // heights has to test for them first.
  cut.givenZ = DBL_MAX;
  cut.bottomZ = -DBL_MAX;
  return WithStepdown(cut, percent, unit);
}

MopCutParams RoughingCut(Unit unit) {
  const double tolerance = unit.Either(0.01, 0.1);
  MopCutParams cut = WithLevels(CommonCut(unit), 50, unit);
  // Replaces the fine tolerances from CommonCut, so it must come after that call. Arc fitting
  // below gets the same tolerance.
  cut.intol = cut.outtol = tolerance;
  cut.stock = 0.1 * unit.r;
  cut.pattern = CutPattern::Offset;
  cut.patternOption = 1;
  cut.cornerValue1 = unit.Either(0.1, 1);
  cut.smallestRoundedAngle = 30;
  cut.largestRoundedAngle = 120;
  cut.arcFitTolerance = tolerance;
  cut.arcMinLength = unit.Either(0.02, 0.5);
  cut.arcMaxRadius = unit.Either(100, 1000);
  return cut;
}

MopCutParams PlungeCut(Unit unit) {
  MopCutParams cut = CommonCut(unit);
  // Takes over the stock alone, which keeps it equal to that of roughing. The tolerances stay
  // fine, and no step-down is set.
  cut.stock = RoughingCut(unit).stock;
  return cut;
}

MopCutParams FinishingCut(Unit unit, CutDirection direction = CutDirection::Mixed) {
  MopCutParams cut = CommonCut(unit);
  cut.cutDirection = direction;
  return cut;
}

MopCutParams PencilCut(Unit unit) {
  // Starts from the tolerances and not from CommonCut, so the step-over fields stay at their
  // initial values.
  MopCutParams cut = FineTolerances(unit);
  cut.cutAngle = 90;
  cut.steepAngle = 45;
  cut.maxIncludedAngle = 180;
  // Despite its name, finishStepoverPercent is a length here and grows with the tool; AreaCut
  // stores a true percentage in it.
  cut.finishStepoverPercent = cut.finishStepoverDistance = unit.r;  // the limit lengths
  return cut;
}

MopCutParams PlateauCut(Unit unit) {
  MopCutParams cut = FinishingCut(unit);
  cut.flatAngle = 1;
  return cut;
}

MopCutParams HillCut(Unit unit) {
  // Keeps the flat angle of plateaus and adds a step-down of 0.5r. Top and bottom are left alone,
  // since this is WithStepdown and not WithLevels.
  MopCutParams cut = WithStepdown(PlateauCut(unit), 25, unit);
  cut.steepAngle = 45;
  return cut;
}

// Shared by both kinds of re-machining, on top of whatever cut they pass in.
MopCutParams WithRestMaterial(MopCutParams cut, Unit unit) {
  cut.restOverlap = 0.5 * unit.r;
  cut.finishStock = unit.Either(0.01, 0.3);
  return cut;
}

MopCutParams CurveMachiningCut(Unit unit) {
  MopCutParams cut = FinishingCut(unit);
  cut.totalDepth = unit.r;
  cut.cutBothSides = 1;
  return cut;
}

MopCutParams EngravingCut(Unit unit) {
  MopCutParams cut = FinishingCut(unit);
  cut.stepoverMode = StepoverMode::Distance;
  cut.stepoverDistance = 0.1 * unit.r;
  cut.passCount = 1;
  cut.stepdownMode = StepdownMode::Distance;
  // In Distance mode both fields are lengths, unlike the pair that WithStepdown sets.
  cut.roughStepdown = cut.finishStepdown = 0.25 * unit.r;
  cut.stepdownCount = 2;
  // The bottom is +DBL_MAX here, not -DBL_MAX as in WithLevels, so that function can't stand in
  // for these lines.
  cut.givenZ = cut.bottomZ = DBL_MAX;
  cut.useBottomZ = 1;
  return cut;
}

// For operations that share a depth between roughing and finishing: their `finishStepdown` is a length, not a
// percentage.
MopCutParams WithFinishDepth(MopCutParams cut, Unit unit) {
  cut.finishStepdown = 0.25 * unit.r;
  return cut;
}

MopCutParams AreaCut(Unit unit, CutPattern pattern) {
  // Area cuts keep the coarse tolerances and the stock of roughing. WithFinishDepth replaces the
  // 50 that WithLevels put into finishStepdown by 0.25r.
  MopCutParams cut = WithFinishDepth(RoughingCut(unit), unit);
  cut.pattern = pattern;
  cut.patternOption = 0;
  cut.finishStepoverMode = StepoverMode::Percent;
  cut.finishStepoverPercent = 25;
  // Again 25 percent of 2r, so that percentage and distance agree.
  cut.finishStepoverDistance = 0.5 * unit.r;
  return cut;
}

// Pocket finishing fills an area as roughing does, but leaves nothing on it.
MopCutParams PocketFinishingCut(Unit unit) {
  MopCutParams cut = RoughingCut(unit);
  // arcFitTolerance has to follow the other two, or arcs would still be fitted with the coarse
  // tolerance of roughing.
  cut.intol = cut.outtol = cut.arcFitTolerance = FineTolerances(unit).intol;
  // finishStepdown is not touched, so it stays a percentage, 50, where AreaCut has a length.
  cut.stock = 0;
  cut.patternOption = 0;
  return cut;
}

MopCutParams ProfilingCut(Unit unit) {
  MopCutParams cut = WithFinishDepth(WithLevels(CommonCut(unit), 50, unit), unit);
  cut.passCount = 1;
  return cut;
}

MopCutParams ReMachiningCut(Unit unit) {
  // Works from the inside out: common values, levels, rest material, then the finish depth, which
  // must come after the levels.
  MopCutParams cut = WithFinishDepth(WithRestMaterial(WithLevels(CommonCut(unit), 50, unit), unit), unit);
  // The field holds a ReferenceKind for this operation. Its number 2 is also that of PartOffset
  // and Spiral, so it must not be read as a pattern.
  cut.pattern = static_cast<CutPattern>(ReferenceKind::Profiling);
  return cut;
}

MopCutParams HolePocketingCut(Unit unit) {
  MopCutParams cut = WithStepdown(CommonCut(unit), 50, unit);
  // Two tool diameters deep and one wide.
  cut.holeDepth = 4 * unit.r;
  cut.holeDiameter = 2 * unit.r;
  return cut;
}

MopCutParams ThreadCut(Unit unit) {
  MopCutParams cut = FineTolerances(unit);
  cut.stepoverMode = StepoverMode::PercentOfWidth;
  cut.stepoverPercent = 50;
  cut.passCount = 2;
  cut.leadCount = 4;
  cut.threadWidth = unit.Either(0.04, 1);
  cut.threadDiameter() = 2 * unit.r;
  // Uses leadCount, so that has to be set before. Four turns give 4 * 1.25 = 5 mm, or 4 * 0.05 =
  // 0.2 inch.
  cut.threadLength() = cut.leadCount * unit.Either(0.05, 1.25);  // until the tool tells its pitch
  return cut;
}

MopCutParams RotaryFinishingCut(Unit unit) {
  MopCutParams cut = WithLevels(CommonCut(unit), 50, unit);
  // A RotaryCut in the field of the pattern: its number 1 would read as Offset elsewhere.
  cut.pattern = static_cast<CutPattern>(RotaryCut::AcrossAxis);
  cut.finishDepth = -DBL_MAX;
  cut.roughDepth = DBL_MAX;
  cut.spare760 = 360;
  return cut;
}

// Entry and exit blocks.

MopEntryExitParams VerticalLeads(Unit unit) {
  return {.engageKind = LeadKind::VerticalApproach,
          .relinkEngageLength = 0.1 * unit.r,
          .retractKind = LeadKind::VerticalApproach,
          .relinkRetractLength = 0.1 * unit.r};
}

MopEntryExitParams PlungeLeads(Unit unit) {
  MopEntryExitParams leads = VerticalLeads(unit);
  // The way in changes, but the way out stays the vertical one of VerticalLeads.
  // relinkEngageLength keeps its value as well.
  leads.engageKind = LeadKind::None;
  leads.approachOffset = 0.1 * unit.r;
  leads.linkMode = LinkMode::Skim;
  leads.linkClearance = 0.25 * unit.r;
  return leads;
}

MopEntryExitParams RotaryFinishingLeads(Unit unit) {
  MopEntryExitParams leads = VerticalLeads(unit);
  leads.engageKind = LeadKind::None;
  // With kind None these sizes wait unused as a lead; they are there if the kind alone is changed
  // later.
  leads.engageRampLength = 0.5 * unit.r;
  leads.engageRampAngle = 20;
  leads.engageArcRadius = unit.r;
  leads.linkMode = LinkMode::Skim;
  return leads;
}

// What the operations that cut level by level have in common.
MopEntryExitParams LevelLeads(Unit unit) {
  // The way in and out stays vertical with a stretch of 0.1r, until a caller such as WithSideArcs
  // chooses another kind.
  MopEntryExitParams leads = VerticalLeads(unit);
  leads.engageRampLength = 0.5 * unit.r;
  leads.engageRampAngle = 20;
  leads.inMaterialEntryType = MaterialEntry::PathRamp;
  leads.rampHeight = 2 * unit.r;
  leads.rampDistance = 0.5 * unit.r;
  leads.rampAngleDeg = 20;
  leads.helixRadius = unit.r;
  leads.engageSideLineLength = leads.engageSideArcRadius = leads.retractSideLineLength = unit.r;
  leads.linkClearance = 0.25 * unit.r;
  return leads;
}

// The ramps of roughing begin just above the material that is still standing.
MopEntryExitParams RoughingLeads(Unit unit) {
  MopEntryExitParams leads = LevelLeads(unit);
  leads.rampHeight = 0;
  leads.verticalApproachDistance = 0.1 * unit.r;
  // Here Either picks a share of r and not a length. The share is larger for millimetres, while
  // that of `extension` below is larger for inches.
  leads.verticalApproachCopy = unit.Either(0.05, 0.1) * unit.r;
  leads.inMaterialExitType = LeadKind::Line;
  leads.inMaterialDepartureType = Approach::Line;
  leads.inMaterialExitLength = leads.inMaterialExitRadius = leads.inMaterialDepartureLength = unit.r;
  leads.inAirType = leads.inAirTypeCopy = AirEntry::Extension;
  leads.extension = unit.Either(0.1, 0.05) * unit.r;
  // Not equal to `extension` in spite of the name: 1.1r against 0.1r or 0.05r.
  leads.extensionCopy = 1.1 * unit.r;
  leads.inAirApproachDistance = leads.inAirApproachCopy = 0.05 * unit.r;
  return leads;
}

MopEntryExitParams ReMachiningLeads(Unit unit) {
  MopEntryExitParams leads = RoughingLeads(unit);
  // Takes back the 0 of RoughingLeads, so ramps start at the height that LevelLeads gives.
  leads.rampHeight = 2 * unit.r;
  return leads;
}

MopEntryExitParams WithSideArcs(MopEntryExitParams leads, Unit unit) {
  // Replaces whatever kinds the given leads have. It is applied to roughing leads for advanced
  // pocketing and to level leads for walls, and leaves the ways into material and from the air
  // alone.
  leads.engageKind = leads.retractKind = LeadKind::Arc;
  leads.approachMode = leads.departureMode = Approach::Line;
  leads.engageArcRadius = leads.retractArcRadius = unit.r;
  leads.approachLineLength = leads.departureLineLength = unit.r;
  leads.retractRampLength = unit.r;
  return leads;
}

MopEntryExitParams WallLeads(Unit unit) {
  MopEntryExitParams leads = WithSideArcs(LevelLeads(unit), unit);
  // Matches the engage angle of 20 that comes from LevelLeads, which sets none for the way out.
  leads.retractRampAngle = 20;
  leads.linkMode = LinkMode::Skim;
  return leads;
}

MopEntryExitParams ProfileLeads(Unit unit) {
  MopEntryExitParams leads = WallLeads(unit);
  // In solid stock a tool that stays down between levels would plunge.
  leads.leadsOnEveryLevel = 1;
  // From one contour to the next the tool crosses the sheet, where clamps may stand.
  leads.linkMode = LinkMode::ClearancePlane;
  return leads;
}

MopEntryExitParams FinishingLeads(Unit unit) {
  MopEntryExitParams leads = VerticalLeads(unit);
  // With kind None the tool moves vertically, and the vertical approach and departure of 0.1r set
  // below still apply. The ramp and arc sizes matter once another kind is chosen.
  leads.engageKind = leads.retractKind = LeadKind::None;
  leads.engageRampLength = leads.retractRampLength = 0.25 * unit.r;
  leads.engageRampAngle = leads.retractRampAngle = 45;
  leads.engageArcRadius = leads.retractArcRadius = 0.25 * unit.r;
  leads.approachMode = leads.departureMode = Approach::Vertical;
  leads.approachOffset = leads.departureOffset = 0.1 * unit.r;
  leads.approachLineLength = leads.departureLineLength = 0.1 * unit.r;
  leads.inMaterialEntryType = MaterialEntry::PathRamp;
  leads.verticalApproachDistance = 0.1 * unit.r;
  leads.rampHeight = leads.rampDistance = leads.helixRadius = leads.rampPitch = leads.helixDiameter = unit.r;
  leads.rampAngleDeg = leads.rampAngle = 20;
  leads.linkMode = LinkMode::Skim;
  leads.linkClearance = 0.25 * unit.r;
  return leads;
}

MopEntryExitParams EngravingLeads(Unit unit) {
  MopEntryExitParams leads = FinishingLeads(unit);
  leads.engageKind = leads.retractKind = LeadKind::Ramp;
  // The kind is a ramp, but its length and angle are zero. The approach stays Vertical from
  // FinishingLeads, with an offset of zero too.
  leads.engageRampLength = leads.engageRampAngle = leads.engageArcRadius = leads.approachOffset = 0;
  leads.retractRampLength = leads.retractRampAngle = leads.retractArcRadius = leads.departureOffset = 0;
  leads.linkMode = LinkMode::ClearancePlane;  // as ProfileLeads
  return leads;
}

MopEntryExitParams HolePocketingLeads(Unit unit) {
  // Built from nothing, not from VerticalLeads: relinkEngageLength and relinkRetractLength keep
  // their initial values. The helix is r across, half the default hole of 2r in HolePocketingCut.
  return {.engageKind = LeadKind::VerticalApproach,
          .retractKind = LeadKind::VerticalApproach,
          .verticalApproachDistance = 0.1 * unit.r,
          .rampAngle = 3,
          .rampPitch = unit.Either(0.04, 1),
          .helixDiameter = unit.r,
          .linkClearance = 0.25 * unit.r};
}

// Any kind of lead but None means an arc to thread milling.
MopEntryExitParams ThreadLeads(Unit unit) {
  MopEntryExitParams leads = FinishingLeads(unit);
  leads.engageKind = leads.retractKind = LeadKind::VerticalArc;
  leads.approachMode = leads.departureMode = Approach::Line;
  // Less than r, the radius of the default thread in ThreadCut, so the arc is smaller than the
  // thread. It replaces the 0.25r of FinishingLeads.
  leads.engageArcRadius = leads.retractArcRadius = 0.4 * unit.r;
  leads.approachLineLength = leads.departureLineLength = unit.Either(0.1, 2.5);
  return leads;
}

// The type under which the defaults of this one are kept: a related type or the type itself. The callers know where the
// cut differs from entry and exit.
MopType FamilyOf(MopType type) {
  using enum MopType;
  // Handles what holds for both blocks. A type without a relative, or without any defaults, comes
  // back unchanged.
  switch (type) {
    case HorizontalReRoughing: return HorizontalRoughing;
    case PlungeReRoughing: return PlungeRoughing;
    case PocketFinishing: return Pocketing;
    case AdvancedProfiling: return Profiling;
    default: return type;
  }
}

}  // namespace

// Cases where the cut goes its own way come first; the rest goes to FamilyOf. So advanced
// pocketing shares the cut of Pocketing but has leads of its own.
MopType mop_CutDefaultsOwner(MopType type) {
  using enum MopType;
  switch (type) {
    case HorizontalHillMachining: return ParallelHillMachining;
    case AdvancedPocketing: return Pocketing;
    // Looks idle but isn't: without it FamilyOf would answer Pocketing, and the finishing cut
    // would get roughing tolerances and a stock of 0.1r.
    case PocketFinishing: return PocketFinishing;
    default: return FamilyOf(type);
  }
}

MopType mop_EntryExitDefaultsOwner(MopType type) {
  // Horizontal hills take their leads from horizontal finishing, though their cut comes from
  // parallel hills. Pocket finishing ends up with Pocketing, and so with RoughingLeads.
  return type == MopType::HorizontalHillMachining ? MopType::HorizontalFinishing : FamilyOf(type);
}

MopCutParams mop_CutDefaults(MopType type, bool metric) {
  using enum MopType;
  const Unit unit{metric};
  // The switch sees the owner, not the type: a case for HorizontalReRoughing, say, would not be
  // reached. To give a type its own defaults, change the owner functions as well.
  switch (mop_CutDefaultsOwner(type)) {
    case HorizontalRoughing: return RoughingCut(unit);
    case PlungeRoughing: return PlungeCut(unit);
    case ParallelFinishing:
    case RadialMachining: return FinishingCut(unit);
    case SpiralMachining: return FinishingCut(unit, CutDirection::Conventional);
    // Steps down by 25 percent of the diameter, 0.5r, with open top and bottom.
    case HorizontalFinishing: return WithLevels(FinishingCut(unit), 25, unit);
    case PencilTracing: return PencilCut(unit);
    case PlateauMachining: return PlateauCut(unit);
    case ParallelHillMachining: return HillCut(unit);
    case ValleyReMachining: return WithRestMaterial(FinishingCut(unit), unit);
    case CurveMachining:
    case Between2Curves: return CurveMachiningCut(unit);
    case Engraving:
    case FourthAxisEngraving: return EngravingCut(unit);
    case ReversePostMilling: return FineTolerances(unit);
    case Pocketing: return AreaCut(unit, CutPattern::Offset);
    case PocketFinishing: return PocketFinishingCut(unit);
    case Facing: return AreaCut(unit, CutPattern::PartOffset);
    case Profiling: return ProfilingCut(unit);
    case ReMachining: return ReMachiningCut(unit);
    case HolePocketing: return HolePocketingCut(unit);
    case ThreadMilling: return ThreadCut(unit);
    case FourthAxisFinishing: return RotaryFinishingCut(unit);
    // Types without a milling cut, such as Drilling or SetMcs, get a block with its initial
    // values.
    default: return {};
  }
}

MopEntryExitParams mop_EntryExitDefaults(MopType type, bool metric) {
  using enum MopType;
  const Unit unit{metric};
  // As in mop_CutDefaults, the cases name owners. A type may share its cut with one type and its
  // leads with another, so the two switches group types differently.
  switch (mop_EntryExitDefaultsOwner(type)) {
    case HorizontalRoughing:
    case Pocketing:
    case Facing: return RoughingLeads(unit);
    case ReMachining: return ReMachiningLeads(unit);
    // The side arcs go on top of the roughing leads, so the ramp into material and the entry from
    // the air stay those of roughing.
    case AdvancedPocketing: return WithSideArcs(RoughingLeads(unit), unit);
    case PlungeRoughing: return PlungeLeads(unit);
    case HorizontalFinishing: return WallLeads(unit);
    case Profiling: return ProfileLeads(unit);
    case ParallelFinishing:
    case PencilTracing:
    case PlateauMachining:
    case ParallelHillMachining:
    case ValleyReMachining:
    case RadialMachining:
    case SpiralMachining:
    case CurveMachining:
    case Between2Curves:
    case ReversePostMilling: return FinishingLeads(unit);
    case Engraving:
    case FourthAxisEngraving: return EngravingLeads(unit);
    case HolePocketing: return HolePocketingLeads(unit);
    case ThreadMilling: return ThreadLeads(unit);
    case FourthAxisFinishing: return RotaryFinishingLeads(unit);
    default: return {};
  }
}

MopHoleParams mop_HoleDefaults(MopType type, bool metric) {
  const Unit unit{metric};
  // The values that the four hole types share. The depths are not conversions of each other: 0.5
  // inch would be 12.7 mm.
  MopHoleParams hole{.cycleType = type,
                     .drillDepth = unit.Either(0.5, 12.25),
                     .dwellTime = 5,
                     .dwellRevolutions = 3,
                     .sortOneWay = 1,
                     .skipDuplicateHoles = 1};
  switch (type) {
    case MopType::Drilling:
      hole.drillCycle = ClsCycleSubType::Drill;
      hole.countersinkDiameter = unit.Either(0.3, 10.35);
      hole.stepIncrement = unit.Either(0.1, 2.45);
      hole.addToolTip = 1;
      return hole;
    case MopType::Tapping:
      hole.tapOption = kStandardTap;
      hole.tapCycle = ClsCycleSubType::RightHand;
      return hole;
    case MopType::Boring: hole.boreCycle = ClsCycleSubType::Drag; return hole;
    case MopType::ReverseBoring: hole.boreCycle = ClsCycleSubType::Back; return hole;
    // Returns a fresh block and not `hole`, so a type that makes no holes gets none of the shared
    // values, not even its cycleType.
    default: return {};
  }
}

// Depends on the unit alone, so the hole types share it. Millimetres come first here, the other
// way round from Unit::Either.
MopHoleAuxParams mop_HoleAuxDefaults(bool metric) { return {.approachDistance = metric ? 2.5 : 0.1}; }
