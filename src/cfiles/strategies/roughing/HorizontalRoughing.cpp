#include <map>

#include "cfiles/mesh/geom.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/field/AreaBorder.h"
#include "cfiles/strategies/field/CutLevels.h"
#include "cfiles/strategies/roughing/RoughArea.h"

namespace {

constexpr double kPlanningShare = 0.1;  // of the progress bar
constexpr double kLeastLayer = 0.05;    // of a step; what is thinner may be left to the next level

double DeepestStep(double top, std::span<const double> heights) {
  double deepest = 0;
  for (const double height : heights) deepest = std::max(deepest, std::exchange(top, height) - height);
  return deepest;
}

// The areas to cut on a level: where the tool can stand and touches stock, and from there a little into the air. Stock
// that it touches only where it can't stand, as on a wall, leads nowhere.
FieldAreas AreasOfLevel(const RoughWork &work, int level, double height, double thinnest) {
  const double limit = path_FreeLimit(work.run, height), touching = height + thinnest;
  const auto isFree = [&](std::size_t node) { return work.part.heights[node] <= limit && work.inRegions[node]; };
  const FieldMask cutting =
      path_MaskOf(work.part, [&](std::size_t node) { return isFree(node) && work.start[node] > touching; });
  const FieldMask around = path_SpreadMask(cutting, work.intoTheAir, work.part);
  const FieldMask mask = path_MaskOf(work.part, [&](std::size_t node) { return around[node] && isFree(node); });
  const auto isOnlyAir = [&](const FieldArea &area) {
    bool touches = false;
    area.ForEachNode([&](MapNode node) { touches = touches || cutting[work.part.IndexOf(node)]; });
    return !touches;
  };
  FieldAreas areas = path_FindAreas(mask, work.part, {.level = level, .height = height});
  bslist_RemoveIf(isOnlyAir, areas);
  return areas;
}

Status FindAreas(RoughWork &work, FieldAreas &areas) {
  PathRun &run = work.run;
  std::vector<double> heights;
  QX_TRY(path_ComputeCutLevels(run, run.job.stock.max.z, run.projection().geom->box.min.z, &work.part, heights));
  work.walls.emplace(run, work.part, heights);
  const double step = DeepestStep(run.job.stock.max.z, heights);
  const double thinnest = std::min(run.tolerance, kLeastLayer * step);
  if (work.before.IsKnown()) work.steps = std::make_unique<RoughSteps>(std::move(work.before), *run.tool, step);
  FieldAreas upper;
  for (int level = 0; level < std::ssize(heights); ++level) {
    QX_TRY(path_Poll(double(level) / heights.size(), run));
    FieldAreas lower = AreasOfLevel(work, level, heights[level], thinnest);
    path_RelateAreas(upper, lower);
    bslist_AppendList(std::exchange(upper, std::move(lower)), areas);
  }
  bslist_AppendList(std::move(upper), areas);
  return Status::Ok;
}

// Whether many small areas of a level really belong together. A slot in which the tool has hardly any play falls apart
// on a coarse field, and each piece would get a way in.
bool AreTorn(const FieldAreas &areas, const HeightMap &field) {
  constexpr int kMostNodesOfPiece = 100, kPieces = 4;
  constexpr double kGap = 1.5;  // spread from both sides
  std::map<int, std::vector<const FieldArea *>> piecesByLevel;
  for (const FieldArea &area : areas) {
    if (area.nodeCount <= kMostNodesOfPiece) piecesByLevel[area.level].push_back(&area);
  }
  return std::ranges::any_of(piecesByLevel, [&](const auto &level) {
    const std::vector<const FieldArea *> &pieces = level.second;
    if (std::ssize(pieces) < kPieces) return false;
    FieldMask mask(field.heights.size());
    for (const FieldArea *piece : pieces) {
      piece->ForEachNode([&](MapNode node) { mask[field.IndexOf(node)] = true; });
    }
    const FieldAreas joined = path_FindAreas(path_SpreadMask(mask, kGap, field), field);
    return std::ssize(pieces) - bslist_Count(joined) >= kPieces;
  });
}

Status PlanAreas(RoughStock stock, RoughWork &work, FieldAreas &areas) {
  QX_TRY(path_SampleRoughFields(stock, work));
  QX_TRY(FindAreas(work, areas));
  if (!AreTorn(areas, work.part)) return Status::Ok;
  work.isFine = true;
  QX_TRY(path_SampleRoughFields(stock, work));
  areas = {};
  return FindAreas(work, areas);
}

Status CutAreas(const std::vector<FieldArea *> &areas, RoughWork &work) {
  double nodes = 0, done = 0;
  for (const FieldArea *area : areas) nodes += area->nodeCount;
  for (const FieldArea *area : areas) {
    QX_TRY(path_Poll(done / nodes, work.run));
    QX_TRY(path_RoughArea(work, *area));
    done += area->nodeCount;
  }
  return Status::Ok;
}

// Completes the toolpath at its start and its end. In between, the passes carry their own entries, and are linked
// already.
Status Finish(const RoughWork &work) {
  PathRun &run = work.run;
  QX_TRY(path_RequireMoves(run.toolpath));
  run.entryExit.engageKind = LeadKind::Plunge;
  run.entryExit.retractKind = LeadKind::Plunge;
  const LinkRules rules{.block = run.entryExit, .chordTolerance = run.tolerance, .transferHeight = run.transferHeight};
  QX_TRY(passlink_AddInitialEntry(rules, run.toolpath));
  QX_TRY(passlink_AddFinalExit(rules, run.toolpath));
  QX_TRY(path_SlowRough(work));
  return path_FitArcs(ArcFitting::Linked, run.cut, run.toolpath);
}

}  // namespace

Status path_HorizontalRoughing(RoughStock stock, const PathJob &job, ClsToolpath &toolpath) {
  const char *name = stock == RoughStock::Rest ? "Horizontal ReRoughing" : "Horizontal Roughing";
  return path_Run(name, job, RegionNeed::Optional, toolpath, [&](PathRun &run) {
    QX_TRY(path_RequireStock(job));
    QX_TRY(path_SetStepover(run));
    RoughWork work{run};
    FieldAreas areas;
    path_BeginPhase(kPlanningShare, run);
    QX_TRY(PlanAreas(stock, work, areas));
    path_BeginPhase(1, run);
    QX_TRY(CutAreas(path_OrderAreas(run.cut.regionFirst, areas), work));
    return Finish(work);
  });
}
