/*
 * Mills faces level by level and then links the passes. Face hands path25_CutAreas two callbacks:
 * makePasses offsets the walls into borders, takes neighbouring faces and islands out of them and
 * fills them by the chosen pattern, while addLeads joins the passes and gives them their ways in
 * and out. Both use the same OtherFaces, so borders and leads are held off the same obstacles.
 * Linking over the floor comes last, after the areas are cut.
 */
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/patterns/TraceFacing.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/operations/OtherFaces.h"
#include "cfiles/strategies/planar/operations/WaysIn.h"
#include "cfiles/strategies/planar/part/LinkFloors.h"

namespace {

constexpr DriverLog kLog{"Face Machining", 7, 6};

// A negative extension counts as 0, and so does one typed for another kind of air entry: 3 gives 3
// only with AirEntry::Extension, and -2 gives 0 even there.
double ExtensionOf(const MopEntryExitParams &entryExit) {
  return entryExit.inAirType == AirEntry::Extension ? std::max(entryExit.extension, 0.0) : 0;
}

Status SetBorders(double tolerance, const OtherFaces &others, PlanarRun &run, AreaWalls &walls, ZLevel &level) {
  const RegionOffset offset{OffsetMode::Face, level.height, tolerance, run.cut.stock, ExtensionOf(run.job.entryExit)};
  double offsetDistance = 0;
  QX_TRY(tahcutpat_OffsetPattern(offset, run.job.tool, walls.tree, offsetDistance));
  TraceList borders;
  traceoffset_TakeOffsets(walls.tree, borders);
  // Has to come before path25_SetBorders, which takes the list over; from then on the borders are
  // read from the level.
  QX_TRY(others.KeepOff(walls, tolerance, borders));
  QX_TRY(path25_SetBorders(walls, run, std::move(borders), level));
  if (run.cut.compensation()) trace_SetMotionCodeTraceList(kBoundaryPass, level.regions);
  return Status::Ok;
}

// Whether a lower level has walls that this one lacks.
bool MeetsWallsBelow(const PlanarRun &run, const AreaWalls &walls, const TraceList &borders) {
  return walls.hasIslandsBelow || run.inTheWay->IsInTheWay({walls.lowestLevel, walls.partFrom, run.cut.stock}, borders);
}

Status AddLeads(const OtherFaces &others, const AreaWalls &walls, const PlanarRun &run, WaysIn &waysIn, ZLevel &level) {
  QX_TRY(path25_JoinOneWayLines(run, level));
  LeadRules rules = path25_AreaLeadRules(MopType::Facing, walls, level.height, run.cut.stock, run);
  rules.params.approachHeight = 0;
  rules.params.exit = {};  // the passes run over the edge
  // This callback and those below hold references to the rules and to this function's arguments,
  // so they are good only until it returns.
  rules.isBlocked = [&](const Trace &lead) { return others.Block(walls, rules.tolerance, lead); };
  waysIn.BeginLevel(walls);
  if (waysIn.KnowBlock()) {
    const Trace &face = *walls.curves.head->trace;
    rules.comesIn = [&](const Vec3 &start, bool switchesOn, Owned<Trace> &way) {
      // FindOverCuts gets its turn only if Find has failed and switchesOn is set.
      return waysIn.Find(rules, face, start, way) ||
             (switchesOn && waysIn.FindOverCuts(rules, walls.cutRadius, level, start, way));
    };
    // An island at this level or below rules out the search along a pass, and so does the linear
    // pattern.
    const bool isPlain = walls.tree.head->children.empty() && !walls.hasIslandsBelow;
    if (isPlain && run.cut.pattern != CutPattern::Linear) {
      rules.comesInAlong = [&](const Trace &pass) { return waysIn.FindAlong(rules, face, pass); };
    }
  }
  return pathentryexit_AddEntryExitToTree(rules, level.nest);
}

Status Face(PlanarRun &run) {
  const StandingStock *standing = nullptr;
  // Without a valid stock box, standing stays null even if the job has a way to find it.
  const bool knowsBlock = bbox_IsValid(run.job.boxes.stock);
  if (knowsBlock && run.job.findStanding) QX_TRY(run.job.findStanding(standing));
  QX_TRY(path25_PrepareAreas({}, run));
  PatternValues values;
  QX_TRY(path25_GetPatternValues(run, values));
  values.smallestCornerRadius = run.cut.smallestRoundingRadius();
  const OtherFaces others(run);
  run.longestWayIn = WaysIn::LongestOf(run);
  WaysIn waysIn(run, standing);

  const auto makePasses = [&](AreaWalls &walls, ZLevel &level) {
    QX_TRY(SetBorders(values.tolerance, others, run, walls, level));
    // Asked while the level holds the borders just as SetBorders left them, though the answer is
    // used only after the passes are made.
    const bool meetsWalls = MeetsWallsBelow(run, walls, level.regions);
    if (run.cut.pattern == CutPattern::Linear) {
      QX_TRY(path25_CutToWalls(tahcutpat_ZigzagPattern, values, run, walls.curves, level));
    } else if (run.cut.pattern == CutPattern::Offset || run.cut.pattern == CutPattern::PartOffset) {
      QX_TRY(tahcutpat_FacingPattern(values, level.nest));
      path25_FinishOffsets(run.cut, level);
    }
    if (meetsWalls) TraceFacing_FollowOpenSides(run.cut.cutDirection, level.nest);
    return Status::Ok;
  };
  const auto addLeads = [&](const AreaWalls &walls, bool, ZLevel &level) {
    return AddLeads(others, walls, run, waysIn, level);
  };
  QX_TRY(path25_CutAreas({.splitNested = false,
                          .standing = run.cut.useGivenZ ? nullptr : standing,
                          .makePasses = makePasses,
                          .addLeads = addLeads},
                         run));

  const auto makeFloor = [&] {
    return path25_MakeFacingLinkFloor(run.tolerance, run.radius, ExtensionOf(run.job.entryExit), run.curves);
  };
  QX_TRY(path25_LinkOverFloor(makeFloor, run));
  return path25_DoubtDepths(true, run);
}

}  // namespace

Status path25_Facing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, Face);
}
