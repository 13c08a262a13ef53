// The parameter blocks of an operation: flat records whose bytes are the same in memory and in the part file.
//
// Lengths are in the part's unit, feeds in that unit a minute, angles in degrees; a switch is an int32, on unless 0.
// What a field means depends on the type of the operation. A field whose name misleads, or that has a second meaning,
// has accessors that are named after the field in the sheet: all code but the blocks' own files (Mop*.cpp) uses these.
// MopFields.cpp lists every field with its place; the codes are named in MopCodes.h. The `spare` members, whose names
// tell their places, fill every gap, so a block has no padding and a copy keeps all of its bytes. Each block but the
// frame begins with its id, the stamp of its last change. A new block is all zeros.
#pragma once

#include <cstdint>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/objectid.h"
#include "cfiles/machining/MopCodes.h"
#include "cfiles/toolpath/clsrecord.h"

struct MopCutParams {
  ObjectId id = 0;
  std::int32_t spare4 = 0;
  double intol = 0;
  double outtol = 0;
  double stock = 0;  // left on walls and surfaces
  CutDirection cutDirection = CutDirection::Climb;
  std::int32_t spare36 = 0;
  double samplingFactor = 0;                                  // scales roughing's step: 0.1 fine, 1 coarse; 0 means 1
  std::int32_t cleanupPass = 0;                               // compensation(): 0 none, 1 on
  std::int32_t sideFromModel = 0;                             // profiling: the part decides each curve's side
  StepoverMode finishStepoverMode = StepoverMode::PassCount;  // 2.5-axis finishing: Distance or Percent
  CutSide cutSide = CutSide::Bottom;
  StepoverMode stepoverMode = StepoverMode::PassCount;
  std::int32_t spare68 = 0;
  double stepoverDistance = 0;
  double stepoverPercent = 0;
  double scallopHeight = 0;
  std::int32_t passCount = 0;
  std::int32_t spare100 = 0;
  double cutAngle = 0;  // of linear cuts
  std::int32_t finishOnlyAtBottom = 0;
  std::int32_t finishAfterRoughing = 0;
  double roughWidth = 0;  // these four: advanced profiling
  double roughStep = 0;
  double finishWidth = 0;
  double finishStep = 0;
  double totalCutWidth = 0;  // these two: profiling
  double cutStep = 0;
  std::int32_t spare168 = 0;
  std::int32_t spare172 = 0;
  double flatAngle = 0;
  double steepAngle = 0;
  SteepOption steepOption = SteepOption::CrossOnly;
  std::int32_t spare196 = 0;
  double spare200 = 0;
  double maxIncludedAngle = 0;  // 0 means 180
  double spare216 = 0;
  std::int32_t splitCuts = 0;  // pencil
  std::int32_t spare228 = 0;
  double finishStepoverPercent = 0;
  double finishStepoverDistance = 0;
  PencilOutput cutOutput = PencilOutput::All;
  std::int32_t spare252 = 0;
  double refToolDiameter = 0;  // re-machining: the tool that went before
  double restOverlap = 0;      // valleys
  double finishStock = 0;      // advanced pocketing; restThickness()
  CutPattern pattern = CutPattern::Linear;
  std::int32_t spare284 = 0;
  double totalDepth = 0;
  std::int32_t cutBothSides = 0;  // curve machining
  StepdownMode stepdownMode = StepdownMode::Count;
  double roughStepdown = 0;
  double finishStepdown = 0;  // stepdownPercent()
  std::int32_t stepdownCount = 0;
  std::int32_t regionFirst = 0;  // on: all levels of a region, then the next region
  std::int32_t useGivenZ = 0;
  std::int32_t spare332 = 0;
  double givenZ = 0;  // the top of the cut
  std::int32_t useBottomZ = 0;
  std::int32_t spare348 = 0;
  double bottomZ = 0;
  std::int32_t cutAtRegionHeights = 0;  // clearFlats()
  std::int32_t patternOption = 0;       // cleanup(), vCutting()
  std::int32_t spare368 = 0;
  std::int32_t referenceTool = 0;  // of old part files; carried along, never followed
  std::int32_t optimizeBetweenLevels = 0;
  std::int32_t cornerRounding = 0;
  double cornerValue1 = 0;  // roundingRadius()
  double cornerValue2 = 0;  // smallestRoundingRadius()
  double smallestRoundedAngle = 0;
  double largestRoundedAngle = 0;
  std::int32_t arcFitFlags = 0;  // the planes in which arcs are fitted
  std::int32_t spare420 = 0;
  double arcFitTolerance = 0;
  double arcMinLength = 0;
  double arcMaxRadius = 0;
  std::int32_t orderPasses = 0;    // smoothConnections()
  std::int32_t limitToPart = 0;    // useModelDepth(), projectToPart()
  std::int32_t spare456[70] = {};  // reverse post milling lays its options and a path over these and all that follow
  double finishDepth = 0;          // -DBL_MAX: not set
  double roughDepth = 0;           // DBL_MAX: not set
  double threadStartAngle = 0;
  double spare760 = 0;  // endAngle()
  std::int32_t spare768 = 0;
  std::int32_t spare772 = 0;
  std::int32_t leadCount = 0;
  ThreadType threadType = ThreadType::Internal;
  ThreadHand threadHand = ThreadHand::Right;
  std::int32_t spare788 = 0;
  double threadWidth = 0;
  double holeDepth = 0;
  double holeDiameter = 0;
  std::int32_t spare816[6] = {};

  // Cutter compensation, so that the control can correct the tool's radius.
  std::int32_t &compensation() { return cleanupPass; }
  std::int32_t compensation() const { return cleanupPass; }
  // "Cleanup Pass" of lines, "Corner Cleanup" of profiles.
  std::int32_t &cleanup() { return patternOption; }
  std::int32_t cleanup() const { return patternOption; }
  // "Use Smooth Cut Connections".
  std::int32_t &smoothConnections() { return orderPasses; }
  std::int32_t smoothConnections() const { return orderPasses; }
  // "Clear Flats", "Clear Island Tops": levels of their own at the heights of what is flat.
  std::int32_t &clearFlats() { return cutAtRegionHeights; }
  std::int32_t clearFlats() const { return cutAtRegionHeights; }
  // StepdownMode::Percent: the step in percent of the tool's diameter.
  double &stepdownPercent() { return finishStepdown; }
  double stepdownPercent() const { return finishStepdown; }
  double &roundingRadius() { return cornerValue1; }
  double roundingRadius() const { return cornerValue1; }
  double &smallestRoundingRadius() { return cornerValue2; }
  double smallestRoundingRadius() const { return cornerValue2; }

  // 2.5 axes: "Use 3D Model to Detect Depth".
  std::int32_t &useModelDepth() { return limitToPart; }
  std::int32_t useModelDepth() const { return limitToPart; }
  // Reverse post milling and engraving on the 4th axis.
  std::int32_t &projectToPart() { return limitToPart; }
  std::int32_t projectToPart() const { return limitToPart; }

  // 3-axis passes: whether all of them run one way.
  bool zigOnly() const { return finishStepoverMode != StepoverMode{}; }
  void setZigOnly(bool on) { finishStepoverMode = StepoverMode{on}; }

  // Thread milling. `multipleSteps` cuts the width of the thread in several steps.
  double &threadDiameter() { return roughDepth; }
  double threadDiameter() const { return roughDepth; }
  double &threadLength() { return holeDepth; }
  double threadLength() const { return holeDepth; }
  bool multipleSteps() const { return zigOnly(); }

  // Engraving: sharp corners are carved with the tool's flank.
  std::int32_t &vCutting() { return patternOption; }
  std::int32_t vCutting() const { return patternOption; }

  // Pencil. A flat or steep stretch that is shorter than its limit joins its neighbours. What is steeper than the angle
  // is left out.
  double &flatLimitLength() { return finishStepoverPercent; }
  double flatLimitLength() const { return finishStepoverPercent; }
  double &steepLimitLength() { return finishStepoverDistance; }
  double steepLimitLength() const { return finishStepoverDistance; }
  double &steepLimitAngle() { return cutAngle; }
  double steepLimitAngle() const { return cutAngle; }

  // Valleys: where the rest is thinner than this, it stays.
  double restThickness() const { return finishStock; }

  // Curve machining.
  double &bandWidth() { return totalDepth; }
  double bandWidth() const { return totalDepth; }

  // Finishing on the 4th axis, along the axis and about it. -DBL_MAX and DBL_MAX: the part's ends.
  double &lowLimit() { return finishDepth; }
  double lowLimit() const { return finishDepth; }
  double &highLimit() { return roughDepth; }
  double highLimit() const { return roughDepth; }
  double &startAngle() { return threadStartAngle; }
  double startAngle() const { return threadStartAngle; }
  double &endAngle() { return spare760; }
  double endAngle() const { return spare760; }

  // Engraving on the 4th axis: roughing passes down to a depth, and finishing passes from there on.
  std::int32_t &roughPasses() { return useGivenZ; }
  std::int32_t roughPasses() const { return useGivenZ; }
  std::int32_t &roughPassCount() { return stepdownCount; }
  std::int32_t roughPassCount() const { return stepdownCount; }
  double &roughPassDepth() { return roughStepdown; }
  double roughPassDepth() const { return roughStepdown; }
  std::int32_t &finishPasses() { return useBottomZ; }
  std::int32_t finishPasses() const { return useBottomZ; }
  std::int32_t &finishPassCount() { return passCount; }
  std::int32_t finishPassCount() const { return passCount; }
  double &finishPassDepth() { return stepoverDistance; }
  double finishPassDepth() const { return stepoverDistance; }

  CurveCut curveCut() const { return static_cast<CurveCut>(pattern); }
  RotaryCut rotaryCut() const { return static_cast<RotaryCut>(pattern); }
  ReferenceKind referenceKind() const { return static_cast<ReferenceKind>(pattern); }
  EngraveControl engraveControl() const { return static_cast<EngraveControl>(pattern); }
};

// The values that a new operation starts from.
void mop_InitParams(bool metric, MopCutParams &cut);

struct MopEntryExitParams {
  ObjectId id = 0;
  LeadKind engageKind = LeadKind::None;  // profiling's Line and Arc have the measures of the Ramp and the VerticalArc
  double relinkEngageLength = 0;         // approachDistance(), edgeClearance()
  double engageRampLength = 0;
  double engageRampAngle = 0;
  double engageArcRadius = 0;
  Approach approachMode = Approach::None;  // Vertical by approachOffset; Line in profiling
  std::int32_t spare44 = 0;
  double approachOffset = 0;
  double approachLineAngle = 0;
  double approachLineLength = 0;
  LeadKind retractKind = LeadKind::None;
  std::int32_t spare76 = 0;
  double relinkRetractLength = 0;  // departureDistance()
  double retractRampLength = 0;
  double retractRampAngle = 0;
  double retractArcRadius = 0;
  Approach departureMode = Approach::None;
  std::int32_t spare116 = 0;
  double departureOffset = 0;
  double departureLineAngle = 0;
  double departureLineLength = 0;
  MaterialEntry inMaterialEntryType = MaterialEntry::None;
  std::int32_t spare148 = 0;
  double verticalApproachDistance = 0;
  double rampHeight = 0;
  double rampDistance = 0;
  double rampAngleDeg = 0;
  double helixRadius = 0;
  std::int32_t rampByPitch = 0;  // these three: the helix of hole pocketing, see the accessors
  std::int32_t spare196 = 0;
  double rampAngle = 0;
  double rampPitch = 0;
  double helixDiameter = 0;
  std::int32_t ownStarts = 0;                    // off: engage where material is gone already, if possible
  LeadKind inMaterialExitType = LeadKind::None;  // Line or Arc
  double verticalApproachCopy = 0;               // the roughing page's copy of verticalApproachDistance
  double inMaterialExitLength = 0;
  double inMaterialExitAngle = 0;
  double inMaterialExitRadius = 0;
  Approach inMaterialDepartureType = Approach::None;
  std::int32_t spare268 = 0;
  double inMaterialDepartureHeight = 0;
  double inMaterialDepartureAngle = 0;
  double inMaterialDepartureLength = 0;
  AirEntry inAirType = AirEntry::None;
  std::int32_t spare300 = 0;
  double extension = 0;
  double inAirApproachDistance = 0;
  AirEntry inAirTypeCopy = AirEntry::None;  // the roughing page's copy of inAirType,
  std::int32_t spare324 = 0;
  double extensionCopy = 0;      // of extension
  double inAirApproachCopy = 0;  // and of inAirApproachDistance
  double engageSideLineLength = 0;
  double engageSideArcRadius = 0;
  double retractSideLineLength = 0;
  double retractSideArcRadius = 0;
  std::int32_t leadsOnEveryLevel = 0;
  LinkMode linkMode = LinkMode::ClearancePlane;
  double linkClearance = 0;  // added to the skim height

  // The last stretch above a cut, at the approach feed, and the first one after it.
  double &approachDistance() { return relinkEngageLength; }
  double approachDistance() const { return relinkEngageLength; }
  double &departureDistance() { return relinkRetractLength; }
  double departureDistance() const { return relinkRetractLength; }

  // Thread milling: how far the leads stay from the thread.
  double &edgeClearance() { return relinkEngageLength; }
  double edgeClearance() const { return relinkEngageLength; }

  // Hole pocketing: the pitch of the helix is given as its height per turn, or by its angle.
  std::int32_t &helixByHeight() { return rampByPitch; }
  std::int32_t helixByHeight() const { return rampByPitch; }
  double &helixHeight() { return rampPitch; }
  double helixHeight() const { return rampPitch; }
  double &helixAngle() { return rampAngle; }
  double helixAngle() const { return rampAngle; }
};

struct MopClearanceParams {
  ObjectId id = 0;
  ClearanceMode clearanceMode = ClearanceMode::Automatic;
  double spare8 = 0;
  double clearanceZ = 0;   // Absolute
  double partOffset = 0;   // AbovePart
  double stockOffset = 0;  // AboveStock
  double partTop = 0;      // both as the document saw them when the operation was last set up
  double stockTop = 0;
};

struct MopFeedsSpeeds {
  ObjectId id = 0;
  std::int32_t spare4 = 0;
  double surfaceSpeed = 0;  // metres or feet a minute; 0 if the spindle speed was typed, or kept for another tool
  char text16[32] = {};     // the texts may fill their fields without a closing zero
  double feedPerTooth = 0;
  char text56[32] = {};
  double spindleSpeed = 0;  // revolutions a minute, below 0 counter-clockwise
  double plungeFeed = 0;
  double approachFeed = 0;
  double engageFeed = 0;
  double cutFeed = 0;
  double retractFeed = 0;
  double departureFeed = 0;
  double transferFeed = 0;
  std::int32_t transferAtRapid = 0;
  std::int32_t spare156 = 0;
  double retractFactor = 0;  // these three: shares of the cut feed
  double engageFactor = 0;
  double transferFactor = 0;
  double spare184 = 0;
  char text192[32] = {};
  double spare224 = 0;
  double spare232 = 0;
  double spare240 = 0;
  // The diameter of the tool for which Load Feeds/Speeds has filled this record, or of a narrower tool for which a feed
  // was typed since. It is below 0 for a tool that makes holes, and 0 if nothing was loaded, or if the user has kept
  // the values for another tool.
  double loadedDiameter = 0;
};

struct MopHoleParams {
  ObjectId id = 0;
  MopType cycleType = MopType::None;  // Drilling, Tapping, Boring or ReverseBoring
  double drillDepth = 0;
  DwellMode dwellMode = DwellMode::Off;
  std::int32_t spare20 = 0;
  double dwellTime = 0;  // seconds
  std::int32_t dwellRevolutions = 0;
  ClsCycleSubType drillCycle = ClsCycleSubType::None;
  double countersinkDiameter = 0;
  double stepIncrement = 0;     // the depth of a peck
  std::int32_t addToolTip = 0;  // drillDepth is that of the full diameter
  ClsTapVariant tapOption = ClsTapVariant::None;
  ClsCycleSubType tapCycle = ClsCycleSubType::None;
  ClsCycleSubType boreCycle = ClsCycleSubType::None;  // of boring and reverse boring
  double shiftDistance = 0;                           // orientationAngle()
  std::int32_t shiftOn = 0;                           // toolOrientation()
  std::int32_t spare84 = 0;
  double sortAngle = 0;                   // the direction of the rows
  std::int32_t sortFromPositiveSide = 0;  // highToLow()
  std::int32_t sortOneWay = 0;
  std::int32_t sortHoles = 0;
  std::int32_t skipDuplicateHoles = 0;

  // Boring: the spindle stops at this angle before the tool comes out.
  std::int32_t &toolOrientation() { return shiftOn; }
  std::int32_t toolOrientation() const { return shiftOn; }
  double &orientationAngle() { return shiftDistance; }
  double orientationAngle() const { return shiftDistance; }
  // Seen along `sortAngle`, the first row is the rightmost one; if this is on, the leftmost.
  std::int32_t &highToLow() { return sortFromPositiveSide; }
  std::int32_t highToLow() const { return sortFromPositiveSide; }

  friend bool operator==(const MopHoleParams &, const MopHoleParams &) = default;
};

struct MopHoleAuxParams {
  ObjectId id = 0;
  HoleRetract retractMode = HoleRetract::ClearancePlane;
  double approachDistance = 0;  // above the hole, where the feed begins
  double skimDistance = 0;
};

struct MopRotateParams {
  ObjectId id = 0;
  std::int32_t direction = 0;  // on: clockwise, so the angle counts negative
  double spare8 = 0;           // not stored
  double angle = 0;
};

// The machining coordinate system that a set-MCS operation chooses. A new one is the world's.
using MopMcsFrame = CoordFrame;
