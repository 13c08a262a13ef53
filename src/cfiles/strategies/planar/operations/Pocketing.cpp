/*
 * Clears the areas inside closed borders level by level, with an optional finishing cut along the
 * walls. Pocket prepares the areas and pattern values once, then hands path25_CutAreas two
 * callbacks: one makes a level's passes, the other adds its leads. Roughing goes into the level's
 * nest and has leads of its own, apart from those of the finish nest. Links over a floor and the
 * remarks come after all levels are cut. Both entry points share this path and differ in whether
 * the walls are finished.
 */
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/passes/patterns/tar.h"
#include "cfiles/passes/patterns/tas.h"
#include "cfiles/strategies/planar/levels/AreaLevels.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/levels/TightCurves.h"
#include "cfiles/strategies/planar/operations/WallFinish.h"
#include "cfiles/strategies/planar/part/LinkFloors.h"

namespace {

constexpr DriverLog kLog{"Pocket Machine", 8, 6};

// Offsets the walls' tree by the roughing stock, turns the result into the borders of the level,
// and fills them with the chosen pattern. Lines, spirals and spokes go through path25_CutToWalls
// with the wall curves, while the offset pattern fills the nest directly from the borders.
Status path25_MakePocketLevelPasses(const PatternValues &values, PlanarRun &run, AreaWalls &walls, ZLevel &level) {
  const MopCutParams &cut = run.cut;
  double offsetDistance = 0;
  const RegionOffset offset{OffsetMode::Pocket, level.height, values.tolerance, cut.stock};
  QX_TRY(tahcutpat_OffsetPattern(offset, run.job.tool, walls.tree, offsetDistance));
  TraceList borders;
  traceoffset_TakeOffsets(walls.tree, borders);
  QX_TRY(path25_SetBorders(walls, run, std::move(borders), level));
  if (cut.compensation()) trace_SetMotionCodeTraceList(kBoundaryPass, level.regions);
  const auto cutToWalls = [&](const MakePattern &makePattern) {
    return path25_CutToWalls(makePattern, values, run, walls.curves, level);
  };
  switch (cut.pattern) {
    case CutPattern::Linear: return cutToWalls(tahcutpat_ZigzagPattern);
    case CutPattern::Offset:
      QX_TRY(tahcutpat_LinkedPocketPattern(values, values.radius, level.nest));
      path25_FinishOffsets(cut, level);
      return Status::Ok;
    case CutPattern::Spiral:
      QX_TRY(cutToWalls([&](const PatternValues &spiral, NestTree &tree) {
        return tas_MakeSpiralPasses(spiral, level.height, 0, tree);
      }));
      tas_FollowRoundWalls(values, level.nest);
      return Status::Ok;
    case CutPattern::Radial:
      return cutToWalls([&](const PatternValues &spokes, NestTree &tree) {
        // The flag is true where all spokes must be cut in one direction, and false for mixed
        // cutting.
        return tar_MakeRadialPasses(spokes, level.height, spokes.direction != CutDirection::Mixed, 0, tree);
      });
    default: return Status::Ok;
  }
}

Status AddPocketLeads(const PlanarRun &run, const AreaWalls &walls, ZLevel &level) {
  // Lines are joined first, so that leads are added to the joined passes.
  QX_TRY(path25_JoinOneWayLines(run, level));
  const CutPattern pattern = run.cut.pattern;
  LeadRules rules = path25_AreaLeadRules(MopType::Pocketing, walls, level.height, run.cut.stock, run);
  // Lines and spokes start square to a wall, where no circle touches them.
  const bool straight = pattern == CutPattern::Linear || pattern == CutPattern::Radial;
  if (straight && rules.params.ramp.kind == MaterialEntry::HelixRamp) rules.params.ramp.kind = MaterialEntry::PathRamp;
  return path25_AddAreaLeads(rules, level);
}

Status AddFinishLeads(const AreaWalls &walls, PlanarRun &run, ZLevel &level) {
  LeadRules rules = path25_AreaLeadRules(MopType::Profiling, walls, level.height, run.cut.finishStock, run);
  // A set, so a contour that is reported more than once on a level counts once.
  std::set<const NestNode *> withoutLead;
  rules.hasNoRoom = [&](const NestNode &node) { withoutLead.insert(&node); };
  QX_TRY(pathentryexit_AddEntryExitToTree(rules, level.finishNest));
  // Levels repeat the same contours, so the largest count is kept and not the sum: levels with 2,
  // 3 and 1 give 3.
  run.contoursWithoutLead = std::max(run.contoursWithoutLead, static_cast<int>(withoutLead.size()));
  return Status::Ok;
}

Status Pocket(bool finishes, PlanarRun &run) {
  QX_TRY(path25_PrepareAreas({.keepHeights = true}, run));
  PatternValues values;
  QX_TRY(path25_GetPatternValues(run, values));
  WallFinish finish;
  if (finishes) {
    // From here the run carries the finishing stock. The roughing passes still keep off by
    // `cut.stock`, which they read themselves.
    run.stock = run.cut.finishStock;
    QX_TRY(path25_PlanWallFinish(values, run, finish));
  }

  const auto makePasses = [&](AreaWalls &walls, ZLevel &level) {
    QX_TRY(path25_MakePocketLevelPasses(values, run, walls, level));
    return finishes ? path25_MakeWallFinish(finish, run, walls, level) : Status::Ok;
  };
  const auto addLeads = [&](const AreaWalls &walls, bool isLast, ZLevel &level) {
    // Loops are dropped before any leads are made, so none are made for loops that go. The last
    // level keeps its loops.
    if (run.cut.finishOnlyAtBottom && !isLast) QX_TRY(path25_DropRoughedLoops(run, walls, level));
    QX_TRY(AddPocketLeads(run, walls, level));
    return AddFinishLeads(walls, run, level);
  };
  QX_TRY(path25_CutAreas({.makePasses = makePasses, .addLeads = addLeads}, run));

  const auto makeFloor = [&] { return path25_MakePocketLinkFloor(run.tolerance, run.radius, run.curves); };
  QX_TRY(path25_LinkOverFloor(makeFloor, run));
  path25_RemarkTightCurves(run);
  return path25_DoubtDepths(false, run);
}

}  // namespace

Status path25_Pocketing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, [](PlanarRun &run) { return Pocket(false, run); });
}

// Walls are finished only if roughing leaves more than finishing does. A stock of 0.5 with a
// finishing stock of 0.1 leaves 0.4 to finish; with equal stocks the job runs as a plain pocket.
// An outer tolerance below the point tolerance is refused before any area is prepared.
Status path25_AdvancedPocketing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, [](PlanarRun &run) {
    if (run.cut.outtol < kPointTolerance) return Status::BadTolerances;
    return Pocket(run.cut.stock - run.cut.finishStock > kZeroTolerance, run);
  });
}
