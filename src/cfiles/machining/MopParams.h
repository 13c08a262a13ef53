// The parameter blocks of an operation: flat records whose bytes are the same in memory and in the part file.
//
// Lengths are in the part's unit, feeds in that unit a minute, angles in degrees; a switch is an int32, on unless 0.
// What a field means depends on the type of the operation, and some serve two strategies: the comments say which. The
// `spare` members fill every gap, so a block has no padding and a copy keeps all of its bytes. Each block but the frame
// begins with its id, the stamp of its last change. A new block is all zeros.
#pragma once

#include <cstdint>

#include "cfiles/base/objectid.h"
#include "cfiles/base/vec3.h"

// The numbers of all enums here are stored in part files, which may hold others.
enum class MopType : std::int32_t {
  None = 0,
  HorizontalRoughing = 1,
  PencilTracing = 2,
  PlungeRoughing = 3,
  ParallelFinishing = 10,
  HorizontalFinishing = 11,
  PlateauMachining = 20,
  ParallelHillMachining = 21,
  ValleyReMachining = 22,
  HorizontalHillMachining = 23,
  PocketFinishing = 30,  // 3-axis pocketing
  RadialMachining = 31,
  SpiralMachining = 32,
  CurveMachining = 33,
  Pocketing = 34,
  Profiling = 35,
  Facing = 36,
  Between2Curves = 37,
  ReMachining = 38,
  Engraving = 40,
  HorizontalReRoughing = 45,
  PlungeReRoughing = 46,
  HolePocketing = 50,
  ThreadMilling = 51,
  AdvancedPocketing = 60,
  AdvancedProfiling = 61,
  ReversePostMilling = 80,
  Drilling = 100,
  RotateTable = 101,
  FourthAxisFinishing = 102,
  FourthAxisEngraving = 103,
  Tapping = 110,
  Boring = 120,
  ReverseBoring = 130,
  SetMcs = 150,
};

enum class CutDirection : std::int32_t { Climb = 0, Conventional = 1, Mixed = 2 };

enum class StepoverMode : std::int32_t {
  PassCount = 0,
  Distance = 1,
  Percent = 2,  // of the tool's effective diameter
  Scallop = 3,
  PercentOfWidth = 4,  // thread milling
};

enum class StepdownMode : std::int32_t { Count = 0, Distance = 1, Percent = 2 };

struct MopCutParams {
  ObjectId id = 0;
  std::int32_t spare4 = 0;
  double intol = 0;
  double outtol = 0;
  double stock = 0;  // left on walls and surfaces
  CutDirection cutDirection = CutDirection::Climb;
  std::int32_t spare36 = 0;
  double samplingFactor = 0;       // of the part in roughing, 0.1 to 1
  std::int32_t cleanupPass = 0;    // despite its name the cutter compensation: 0 none, 1 on
  std::int32_t sideFromModel = 0;  // profiling: the part decides each curve's side
  // 2.5-axis finishing: 1 by finishStepoverDistance, 2 by finishStepoverPercent. Thread milling: cut in several steps.
  // 3-axis passes: 1 one way, 0 zigzag.
  std::int32_t finishStepoverMode = 0;
  // Linear patterns start at: 0 the bottom, 1 the top. Offset, spiral, radial: 0 inside, 1 outside. Profiling: 0 right,
  // 1 left.
  std::int32_t cutSide = 0;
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
  std::int32_t steepOption = 0;  // hills: 0 cross direction only, 2 both. Pencil: 0 ascending, 1 descending
  std::int32_t spare196 = 0;
  double spare200 = 0;
  double maxIncludedAngle = 0;  // 0 means 180
  double spare216 = 0;
  std::int32_t splitCuts = 0;  // pencil
  std::int32_t spare228 = 0;
  double finishStepoverPercent = 0;   // pencil: the limiting length of flat cuts
  double finishStepoverDistance = 0;  // pencil: that of steep cuts
  std::int32_t cutOutput = 0;         // pencil
  std::int32_t spare252 = 0;
  double refToolDiameter = 0;  // re-machining: the tool that went before
  double restOverlap = 0;      // valleys
  double finishStock = 0;      // advanced pocketing. Valleys: the thickness of the rest material
  std::int32_t pattern = 0;    // of pocketing and facing
  std::int32_t spare284 = 0;
  double totalDepth = 0;          // curve machining: the width of the band
  std::int32_t cutBothSides = 0;  // curve machining
  StepdownMode stepdownMode = StepdownMode::Count;
  double roughStepdown = 0;
  double finishStepdown = 0;  // StepdownMode::Percent: the percentage of the tool's diameter
  std::int32_t stepdownCount = 0;
  std::int32_t regionFirst = 0;  // on: all levels of a region, then the next region
  std::int32_t useGivenZ = 0;
  std::int32_t spare332 = 0;
  double givenZ = 0;  // the top of the cut
  std::int32_t useBottomZ = 0;
  std::int32_t spare348 = 0;
  double bottomZ = 0;
  std::int32_t cutAtRegionHeights = 0;  // "Clear Island Tops"
  std::int32_t patternOption = 0;       // "Cleanup Pass" or "Corner Cleanup"
  std::int32_t spare368 = 0;
  std::int32_t referenceTool = 0;  // of old part files; carried along, never followed
  std::int32_t optimizeBetweenLevels = 0;
  std::int32_t cornerRounding = 0;
  double cornerValue1 = 0;
  double cornerValue2 = 0;
  double smallestRoundedAngle = 0;
  double largestRoundedAngle = 0;
  std::int32_t arcFitFlags = 0;  // the planes in which arcs are fitted: 1 XY, 2 XZ, 4 YZ
  std::int32_t spare420 = 0;
  double arcFitTolerance = 0;
  double arcMinLength = 0;
  double arcMaxRadius = 0;
  std::int32_t orderPasses = 0;  // "Use Smooth Cut Connections"
  std::int32_t limitToPart = 0;
  std::int32_t spare456[70] = {};  // reverse post milling lays its options and a path over these and all that follow
  double finishDepth = 0;          // -DBL_MAX: not set
  double roughDepth = 0;           // DBL_MAX: not set. Thread milling: the diameter of the thread
  double threadStartAngle = 0;
  double spare760 = 0;
  std::int32_t spare768 = 0;
  std::int32_t spare772 = 0;
  std::int32_t leadCount = 0;
  std::int32_t threadType = 0;  // 0 internal, 1 external
  std::int32_t threadHand = 0;
  std::int32_t spare788 = 0;
  double threadWidth = 0;
  double holeDepth = 0;  // thread milling: the length of the thread
  double holeDiameter = 0;
  std::int32_t spare816[6] = {};
};

// The values that a new operation starts from.
void mop_InitParams(bool metric, MopCutParams &cut);

struct MopEntryExitParams {
  ObjectId id = 0;
  // Into a pass. 3-axis: 0 vertical, 2 linear ramp, 3 vertical arc, 4 line from the side, 5 arc from the side, others
  // transfer and plunge. Profiling: 4 a line (engageRampLength, engageRampAngle), 5 a level arc (engageArcRadius).
  std::int32_t engageKind = 0;
  double relinkEngageLength = 0;  // the vertical lead of a toolpath that is linked anew
  double engageRampLength = 0;
  double engageRampAngle = 0;
  double engageArcRadius = 0;
  std::int32_t approachMode = 0;  // 1 from above by approachOffset, 3 (profiling) along the approach line
  std::int32_t spare44 = 0;
  double approachOffset = 0;
  double approachLineAngle = 0;
  double approachLineLength = 0;
  std::int32_t retractKind = 0;  // out of a pass, as engageKind
  std::int32_t spare76 = 0;
  double relinkRetractLength = 0;
  double retractRampLength = 0;
  double retractRampAngle = 0;
  double retractArcRadius = 0;
  std::int32_t departureMode = 0;  // as approachMode
  std::int32_t spare116 = 0;
  double departureOffset = 0;
  double departureLineAngle = 0;
  double departureLineLength = 0;
  std::int32_t inMaterialEntryType = 0;  // 1 vertical, 2 ramp along the path, 7 linear ramp, 8 helix
  std::int32_t spare148 = 0;
  double verticalApproachDistance = 0;
  double rampHeight = 0;
  double rampDistance = 0;
  double rampAngleDeg = 0;
  double helixRadius = 0;
  std::int32_t rampByPitch = 0;  // hole pocketing: by rampPitch, not by rampAngle
  std::int32_t spare196 = 0;
  double rampAngle = 0;
  double rampPitch = 0;
  double helixDiameter = 0;
  std::int32_t ownStarts = 0;           // off: engage where material is gone already, if possible
  std::int32_t inMaterialExitType = 0;  // 4 line, 5 arc
  double verticalApproachCopy = 0;      // the roughing page's copy of verticalApproachDistance
  double inMaterialExitLength = 0;
  double inMaterialExitAngle = 0;
  double inMaterialExitRadius = 0;
  std::int32_t inMaterialDepartureType = 0;  // 3 along a line
  std::int32_t spare268 = 0;
  double inMaterialDepartureHeight = 0;
  double inMaterialDepartureAngle = 0;
  double inMaterialDepartureLength = 0;
  std::int32_t inAirType = 0;  // 1 vertical, 6 linear extension
  std::int32_t spare300 = 0;
  double extension = 0;
  double inAirApproachDistance = 0;
  std::int32_t inAirTypeCopy = 0;  // the roughing page's copy of inAirType,
  std::int32_t spare324 = 0;
  double extensionCopy = 0;      // of extension
  double inAirApproachCopy = 0;  // and of inAirApproachDistance
  double engageSideLineLength = 0;
  double engageSideArcRadius = 0;
  double retractSideLineLength = 0;
  double retractSideArcRadius = 0;
  std::int32_t leadsOnEveryLevel = 0;
  std::int32_t linkMode = 0;  // links run: 0 at the clearance height, 1 at a skim height over the part
  double linkClearance = 0;   // added to the skim height
};

enum class ClearanceMode : std::int32_t { Automatic = 0, AbovePart = 1, AboveStock = 2, Absolute = 3 };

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
  double spare8 = 0;
  char text16[32] = {};  // the texts may fill their fields without a closing zero
  double spare48 = 0;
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
  double spare160 = 0;
  double spare168 = 0;
  double spare176 = 0;
  double spare184 = 0;
  char text192[32] = {};
  double spare224 = 0;
  double spare232 = 0;
  double spare240 = 0;
  double spare248 = 0;
};

enum class DwellMode : std::int32_t { Off = 0, Time = 2, Revolutions = 3 };  // any other number: off

struct MopHoleParams {
  ObjectId id = 0;
  MopType cycleType = MopType::None;  // Drilling, Tapping, Boring or ReverseBoring
  double drillDepth = 0;
  DwellMode dwellMode = DwellMode::Off;
  std::int32_t spare20 = 0;
  double dwellTime = 0;  // seconds
  std::int32_t dwellRevolutions = 0;
  std::int32_t drillCycle = 0;  // 1 standard, 2 deep, 3 countersink, 4 break chip, 11 and 12 the user's
  double countersinkDiameter = 0;
  double stepIncrement = 0;     // the depth of a peck
  std::int32_t addToolTip = 0;  // drillDepth is that of the full diameter
  std::int32_t tapOption = 0;   // 14 and 15: the user's cycles
  std::int32_t tapCycle = 0;    // 10 left-handed
  // Boring: 5 drag, 6 no drag, 7 manual, 18 and 19 the user's. Reverse boring: 8, and 16 and 17 the user's.
  std::int32_t boreCycle = 0;
  double shiftDistance = 0;  // sideways, before the tool comes out
  std::int32_t shiftOn = 0;
  std::int32_t spare84 = 0;
  double sortAngle = 0;                   // the direction of the rows
  std::int32_t sortFromPositiveSide = 0;  // the first row is: 0 the rightmost of that direction, 1 the leftmost
  std::int32_t sortOneWay = 0;
  std::int32_t sortHoles = 0;
  std::int32_t skipDuplicateHoles = 0;
};

enum class HoleRetract : std::int32_t { ClearancePlane = 0, Skim = 1 };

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
