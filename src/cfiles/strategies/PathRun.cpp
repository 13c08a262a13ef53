#include "cfiles/strategies/PathRun.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/links/LeadRoom.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/ShankInStock.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/WayIntoStock.h"
#include "cfiles/strategies/planar/curves/Nesting.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/regions/TraceRegions.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

constexpr int kProgressSteps = 1000;

Status MakePlainTool(PathRun &run) {
  const MillToolRecord &grown = *run.projection().tool;
  if (!run.job.tool) return MTOOL_CreateOffsetCopy(grown, -grown.offsetAllowance, run.tool);
  run.tool = MTOOL_Copy(*run.job.tool);
  return Status::Ok;
}

// Turns each vertical lead into what the linker knows: no lead, but a vertical approach or departure.
void SpellOutVerticalLeads(MopEntryExitParams &block) {
  if (block.engageKind == LeadKind::VerticalApproach) {
    block.engageKind = LeadKind::None;
    block.approachMode = Approach::Vertical;
    block.approachOffset = block.approachDistance();
  }
  if (block.retractKind == LeadKind::VerticalApproach) {
    block.retractKind = LeadKind::None;
    block.departureMode = Approach::Vertical;
    block.departureOffset = block.departureDistance();
  }
}

// Whether a boundary that reaches beyond the block and the part crosses another one. Boundaries within them may cross,
// as those of neighbouring faces do: they get what is meant.
bool CrossBeyondBlock(const PathRun &run) {
  BoundingBox material = bbox_Union(run.job.block, geom_GetBBox(*run.projection().geom));
  if (!bbox_IsValid(material)) return false;
  bbox_ExpandBy(material, trace_MostBetweenCopies());
  return path_StraysBeyond(material, run.regions, run.tolerance);
}

Status PrepareRegions(PathRun &run) {
  QX_TRY(trace_PrepareRegions({.doubles = DoubleHeights::Any}, run.tolerance / 4, run.job.regions, run.boundaries));
  run.regionTop = trace_GetListBoundingBox(run.job.regions).max.z;
  trace_DropDoubles(DoubleHeights::Any, run.boundaries);
  trace_StrokeArcsInList(run.tolerance / 4, run.boundaries);
  tracenest_MakeNodes(run.boundaries, run.regions);
  tracenest_BuildTree(run.regions);
  run.boundariesCross = CrossBeyondBlock(run);
  tracenest_OrientTree(run.regions);
  tracenest_SplitIntoRegions(run.regions);
  return Status::Ok;
}

double HighestStanding(const PathRun &run) {
  return run.job.standing ? std::ranges::max(run.job.standing->map.heights) : -DBL_MAX;
}

// The box of the stock, as high as before any cut, for clamps may stand on ground that was cut. Stock that lies on the
// part's own meshes is whole.
BoundingBox UncutStock(const PathJob &job) {
  BoundingBox box = job.stock;
  const bool mayBeCut = job.stockProjection && job.stockProjection->geom != job.projection->geom;
  if (mayBeCut) box.max.z = std::max(box.max.z, job.clearance.stockTop);
  return box;
}

// Computes the height of transfers, and raises it if it isn't above the part and the stock.
Status ComputeTransferHeight(PathRun &run) {
  const JobBoxes boxes{.stock = UncutStock(run.job), .part = geom_GetBBox(*run.projection().geom)};
  QX_TRY(path_ComputeClearanceOverStock(boxes, run.radius, run.job.clearance, run.transferHeight));
  const double top = std::max({boxes.part.max.z + run.allowance, run.job.stock.max.z, HighestStanding(run)});
  // The heights of the standing stock are rounded: a height typed at the block's top may seem to lie above them.
  if (!(run.transferHeight > top + run.tolerance)) run.transferHeight = top + run.radius;
  return Status::Ok;
}

// Where leads may go: within the regions, for clamps may stand beside them. Leads may go anywhere if there are no
// regions, or if links skim: whoever lets them skim says that there are no clamps.
std::optional<LeadRoom> RoomForLeads(const PathRun &run) {
  if (run.entryExit.linkMode != LinkMode::ClearancePlane || run.regions.empty()) return std::nullopt;
  const double reach = std::max(run.tool->radius / 8, run.tolerance);  // a pointed mill has no radius
  return std::optional<LeadRoom>(std::in_place, run.regions, reach);
}

// No lead goes lower, unless its pass does.
double LowestLead(const PathRun &run) {
  const double partBottom = path_LowestTip(run);
  return run.cut.useBottomZ ? std::max(partBottom, run.cut.bottomZ) : partBottom;
}

// Whether the shank alone keeps the tool from standing lower at `tip`, or from standing as low as `tip` a little aside.
Status IsHeldOffByShank(const Vec3 &tip, PathRun &run, bool &isHeldOff) {
  const double near = 2 * run.tolerance;
  ToolPosition rest;
  QX_TRY(path_DropAt(tip, run.projector, rest));
  isHeldOff = rest.valid && rest.heldUp > near && rest.heldUp < DBL_MAX && std::abs(rest.tip.z - tip.z) <= near;
  for (const double step : {3 * near, run.radius / 4}) {
    for (const Vec3 &way : {kAxisX, -kAxisX, kAxisY, -kAxisY}) {
      if (isHeldOff) return Status::Ok;
      QX_TRY(path_DropAt(tip + way * step, run.projector, rest));
      isHeldOff = path_RestsAbove(tip.z + near, rest) && rest.tip.z - rest.heldUp <= tip.z + near;
    }
  }
  return Status::Ok;
}

// Finds out whether the shank holds the tool off the part. On a long toolpath only some of the positions are looked at.
Status FindShankAtPart(PathRun &run, bool &isHeldOff) {
  constexpr std::size_t kMostLooks = 2000;
  isHeldOff = run.heldOffByShank;
  const ShankProjection *shank = run.projection().shank.get();
  if (!shank) return Status::Ok;
  const double highest = shank->part->box.max.z + std::max(run.allowance, 0.0) + run.tolerance - shank->height;
  std::vector<Vec3> tips;
  for (const ClsRecord &record : run.toolpath.records) {
    if (record.IsPosition() && record.position().z <= highest) tips.push_back(record.position());
  }
  for (std::size_t i = 0; i < tips.size() && !isHeldOff; i += 1 + tips.size() / kMostLooks) {
    QX_TRY(path_Poll(1, run));
    QX_TRY(IsHeldOffByShank(tips[i], run, isHeldOff));
  }
  return Status::Ok;
}

// Remarks on a shank that goes into the stock, or holds the tool off the part. Only of a shank that doesn't even rub on
// the stock does the remark say that it keeps off.
Status TellOfShank(PathRun &run) {
  const double worthAWord = bs_IsMetric() ? 0.3 : 0.012, rub = worthAWord / 3;
  bool isHeldOff = false;
  QX_TRY(FindShankAtPart(run, isHeldOff));
  double depth = 0;
  if (run.job.findStandingPoints) {
    QX_TRY(path_FindShankInStock(
        {run.toolpath, *run.tool, run.job.standing, run.job.findStandingPoints, isHeldOff ? rub : worthAWord}, depth));
  }
  if (depth >= worthAWord) {
    path_RemarkShankInStock(*run.tool, depth);
  } else if (isHeldOff) {
    path_RemarkShank(*run.tool, depth > 0);
  }
  return Status::Ok;
}

void DoubtCrossings() {
  remarks_AddDoubt({0,
                    "Boundaries cross, and the tool may go into an area that one of them should leave out.  If a clamp "
                    "reaches over the edge, use an outer boundary that has the whole clamp inside, and draw the curve "
                    "round the clamp larger by half the width of the mill."});
}

}  // namespace

Status path_Run(std::string_view logName, const PathJob &job, RegionNeed need, ClsToolpath &toolpath,
                const std::function<Status(PathRun &)> &work) {
  return path_RunDriver({logName}, toolpath, [&] {
    const Progress progress(logName, kProgressSteps);
    PathRun run{.job = job, .toolpath = toolpath};
    QX_TRY(path_BeginRun(need, run));
    QX_TRY(work(run));
    if (run.boundariesCross) DoubtCrossings();
    return TellOfShank(run);
  });
}

Status path_BeginRun(RegionNeed need, PathRun &run) {
  const PathJob &job = run.job;
  if (!job.projection || !job.projection->tool || !job.projection->geom) return Status::BadArgument;
  if (need != RegionNeed::Optional && job.regions.empty()) return Status::BadArgument;
  QX_TRY(path_CheckTolerances(run.cut));
  QX_TRY(MakePlainTool(run));
  run.projector.projection = &run.projection();
  run.tolerance = (run.cut.intol + run.cut.outtol) / 2;
  run.allowance = run.projection().tool->offsetAllowance;
  run.radius = MTOOL_LargestRadius(*run.tool);
  run.linkClearance = passlink_LinkClearance(run.entryExit, run.cut.intol, run.cut.outtol);
  SpellOutVerticalLeads(run.entryExit);
  if (need != RegionNeed::Curve && !job.regions.empty()) QX_TRY(PrepareRegions(run));
  return ComputeTransferHeight(run);
}

Status path_SetStepover(PathRun &run) {
  return path_ComputeStepover(run.cut, *run.tool, nullptr, ScallopShape::Sphere, run.stepover);
}

void path_BeginPhase(double end, PathRun &run) {
  run.phaseStart = run.shown;
  run.phaseEnd = end;
}

Status path_Poll(double done, PathRun &run) {
  const double share = std::lerp(run.phaseStart, run.phaseEnd, std::clamp(done, 0.0, 1.0));
  const int position = static_cast<int>(share * kProgressSteps);
  if (position > static_cast<int>(run.shown * kProgressSteps)) ProgressBar_SetPos(position);
  run.shown = std::max(run.shown, share);
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

Status path_LinkRun(bool allowDirect, PathRun &run) {
  QX_TRY(path_RequireMoves(run.toolpath));
  const std::optional<LeadRoom> room = RoomForLeads(run);
  // Links come first, so that leads follow the true directions of the passes' ends.
  const LinkRules rules{.block = run.entryExit,
                        .transferHeight = run.transferHeight,
                        .allowDirect = allowDirect,
                        .standing = run.job.standing,
                        .tool = run.tool.get(),
                        .table = LowestLead(run),
                        .room = room ? &*room : nullptr};
  QX_TRY(passlink_LinkToolpath(run.projection(), rules, run.toolpath));
  QX_TRY(path_SlowWayDown(run));
  return path_FitArcs(ArcFitting::Linked, run.cut, run.toolpath);
}

Status path_SwitchProjection(PathRun &run) {
  const MachiningTolerances tolerances{run.cut.intol, run.cut.outtol, run.cut.stock};
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, *run.tool, *run.projection().geom, run.job.projection,
                             path_LowestTipOf(run.cut)));
  run.allowance = run.projection().tool->offsetAllowance;
  return Status::Ok;
}
