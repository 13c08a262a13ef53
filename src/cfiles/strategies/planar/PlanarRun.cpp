/*
 * Does what the 2.5-axis drivers have in common. path25_Run checks the job, chooses the tolerance,
 * hands a PlanarRun to the driver's `work` and turns the flags gathered in it into remarks. In
 * `work` the curves must be set first, since path25_SetCurves also fills in the heights and the
 * PartInTheWay that later steps read. Levels and probes follow from those. path25_LinkOverFloor
 * needs a toolpath that has its passes already, because it joins them and then looks for
 * compensation in the result.
 */
#include "cfiles/strategies/planar/PlanarRun.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/planar/curves/BuriedCurves.h"
#include "cfiles/strategies/planar/part/LinkFloors.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

Status ChooseTolerance(ToleranceRule rule, const MopCutParams &cut, double &tolerance) {
  MopCutParams checked = cut;
  // Only an inside tolerance from 0 up to kPointTolerance is replaced by the general one. A
  // negative one stays as it is and meets the check below.
  if (rule == ToleranceRule::InsideOrGeneral && cut.intol >= 0 && cut.intol <= kPointTolerance) {
    checked.intol = bs_GetTolerance(Tolerance::General);
  }
  QX_TRY(path_CheckTolerances(checked));
  // For Mean, 0.01 inside and 0.03 outside give 0.02. The other rules take the inside tolerance,
  // replaced or not.
  tolerance = rule == ToleranceRule::Mean ? (cut.intol + cut.outtol) / 2 : checked.intol;
  return tolerance >= kPointTolerance ? Status::Ok : Status::BadTolerances;
}

Status CheckSteps(double depth, double step) {
  if (!(depth >= 0 && depth < DBL_MAX)) return Status::BadZLevels;
  // A depth of 0 needs no step, so any step passes with it. Otherwise the number of levels is
  // limited: a tiny step under a great depth is refused here, before any levels are made.
  return depth == 0 || (step > 0 && depth / step <= kMaxSteps) ? Status::Ok : Status::BadStepdown;
}

// The top of the wall that a curve stands for, when the cut begins at `givenZ`.
double WallTop(const Trace &curve, const PlanarRun &run) {
  const JobBoxes &boxes = run.job.boxes;
  const double own = trace_GetTightBox(curve).max.z, cutTop = run.cut.givenZ;
  // An island of the part that ends below the cut's top keeps its own height, as the tool may pass
  // over it. Other curves are lifted at least to the cut's top.
  if (own < cutTop && run.FactsOf(curve).isIslandOfPart) return own;
  const bool knowsMaterial = bbox_IsValid(boxes.stock) || bbox_IsValid(boxes.part);
  const double most = knowsMaterial ? path_MaterialTop(boxes, run.job.clearance, cutTop) : own;
  // With the cut's top at 0 and material up to 10, a curve at 12 gives 10, one at 4 stays at 4,
  // and one at -3 gives 0.
  return std::max(std::min(own, most), cutTop);
}

Status MakeCylinder(double radius, Owned<MillToolRecord> &tool) {
  return MTOOL_Create(
      {.name = "Temporary", .diameter = 2 * radius, .fluteLength = 5 * radius, .totalLength = 10 * radius}, tool);
}

// The lowest height at which a link may skim: above all material. The floor under the links knows the curves, but
// neither the stock nor what else of the part stands between them.
double LowestSkim(const PlanarRun &run) {
  const double top = path_MaterialTop(run.job.boxes, run.job.clearance, run.top);
  const double clearance = passlink_LinkClearance(run.entryExit, run.tolerance, run.tolerance);
  // Never above the transfer height, even where the clearance over the material would ask for
  // more.
  return std::min(top + clearance, run.transferHeight);
}

// Prepares the run's curves. Their own heights tell how they belong together; only then may the block override them.
Status PrepareByHeight(const PrepareOptions &options, Status (*settle)(PlanarRun &, TraceList &), PlanarRun &run) {
  TraceList curves;
  QX_TRY(trace_PrepareRegions(options, run.tolerance / 4, run.job.regions, curves));
  path25_KeepHighest(run.tolerance, curves);
  if (!options.keepOpen) trace_DropDoubles(DoubleHeights::Same, curves);
  // Must come before the given height is applied, because islands and wall ends are told by the
  // heights at which the curves were drawn.
  if (settle && run.job.part) QX_TRY(settle(run, curves));
  if (run.cut.useGivenZ) {
    if (!(std::abs(run.cut.givenZ) < DBL_MAX)) return Status::BadZLevels;
    for (TraceListNode &curve : curves) {
      const double own = trace_GetTightBox(*curve.trace).max.z, wallTop = WallTop(*curve.trace, run);
      // Noted before trace_SetZ, which wipes out the drawn height. A curve drawn at 2 whose wall
      // reaches 10 is moved to 10 and keeps 2 in its facts, where DrawnAt finds it. The facts go
      // by the trace's address, so the trace itself must not be replaced later.
      if (wallTop > own) run.facts[curve.trace.get()].drawnAt = run.DrawnAt(*curve.trace);
      trace_SetZ(wallTop, *curve.trace);
    }
  }
  return path25_SetCurves(std::move(curves), run);
}

Status SlowWayDown(PlanarRun &run) {
  const double top = path_MaterialTop(run.job.boxes, run.job.clearance, run.top);
  const auto standing = [&](const Vec3 &place) { return path25_StandingTop(place, run); };
  return passlink_SlowWayDown(top, standing, run.job.tool, run.toolpath);
}

bool IsCompensated(const ClsToolpath &toolpath) {
  return std::ranges::any_of(toolpath.records, [](const ClsRecord &record) { return record.IsKeyword("CUTCOM"); });
}

// The tool is grown by the stock, but for a share of the tolerance: a pass along a wall must not count as touching it.
MachiningTolerances FloorTolerances(double tolerance, double stock) {
  // With a tolerance of 0.1 and a stock of 1 the tool is grown by 0.97.
  return {tolerance / 8, tolerance / 8, stock - 0.3 * tolerance};
}

Status RefuseWayThrough(const PlanarRun &run) {
  WayThrough through{};
  // Relies on path25_SetCurves having made `inTheWay`, so a driver may return Ok only after its
  // curves are set.
  QX_TRY(run.inTheWay->FindWayThrough(run.toolpath, through));
  if (through == WayThrough::Air) return Status::Ok;
  remarks_Add({0, through == WayThrough::Part
                      ? "This tool is widest at its head, which would go down or up through the part.  Extend the line "
                        "beyond the part."
                      : "This tool is widest at its head, which would go down or up through the stock.  Extend the "
                        "line beyond the stock, or clear that place first."});
  return Status::NoToolpath;
}

}  // namespace

MopCutParams path25_CutOf(const PlanarJob &job) {
  MopCutParams cut = job.cut;
  // Without a part, options that ask the model for side or depth are switched off, and the typed
  // values count.
  if (!job.part) cut.sideFromModel = cut.useModelDepth() = 0;
  return cut;
}

CurveFacts PlanarRun::FactsOf(const Trace &curve) const {
  const auto found = facts.find(&curve);
  return found == facts.end() ? CurveFacts{} : found->second;
}

double PlanarRun::DrawnAt(const Trace &curve) const {
  return FactsOf(curve).drawnAt.value_or(trace_GetTightBox(curve).max.z);
}

Status path25_Run(const DriverLog &log, ToleranceRule rule, const PlanarJob &job, ClsToolpath &toolpath,
                  const std::function<Status(PlanarRun &)> &work) {
  return path_RunDriver(log, toolpath, [&] {
    if (job.regions.empty()) return Status::BadArgument;
    PlanarRun run{.job = job, .toolpath = toolpath, .radius = MTOOL_LargestRadius(job.tool)};
    // These are the leads that the linker gets, and they start as plunges whatever the job asks
    // for. The job's own block stays as it was, and path25_ReachOf reads that one.
    run.entryExit.engageKind = run.entryExit.retractKind = LeadKind::Plunge;
    QX_TRY(ChooseTolerance(rule, job.cut, run.tolerance));
    Status status = work(run);
    if (status == Status::Ok) status = RefuseWayThrough(run);
    // NoToolpath goes on to the remarks, since they may tell the user why nothing was cut. Other
    // failures leave at once.
    if (status != Status::Ok && status != Status::NoToolpath) return status;
    if (status == Status::NoToolpath || run.endsLinesEarly) QX_TRY(path25_TellBuriedCurves(run));
    if (run.heldOffByShank) path_RemarkShank(job.tool, run.shankRubs);
    if (run.heldOffByShank && run.shankRubs) {
      remarks_Add({0, "The shank rubs on that material.  Use a tool with longer flutes."});
    }
    if (run.endsLinesEarly)
      remarks_Add({0, "Some lines end early, because the tool would touch the part beside them."});
    if (run.leavesGaps) {
      remarks_Add({0, "The tool doesn't fit between some contours and what is beside them.  Material stays there."});
    }
    if (run.cutsUnderPart) {
      remarks_AddDoubt({0,
                        "A curve is at the bottom of the part, and the tool goes from there into whatever is under the "
                        "part.  Select the upper edge."});
    }
    return status;
  });
}

Status path25_SetCurves(TraceList curves, PlanarRun &run) {
  if (curves.empty()) return Status::NoToolpath;
  run.curves = std::move(curves);
  const BoundingBox box = trace_GetListBoundingBox(run.curves);
  // The heights come before the two calls below, which both take the top.
  run.top = box.max.z;
  run.lowestCurve = box.min.z;
  run.inTheWay = std::make_shared<PartInTheWay>(run, run.top);
  return path_ComputeSafeClearance(run.job.boxes, run.radius, run.job.clearance, run.top, run.transferHeight);
}

Status path25_PrepareCurves(const PrepareOptions &options, PlanarRun &run) {
  return PrepareByHeight(options, nullptr, run);
}

Status path25_PrepareProfiles(const PrepareOptions &options, PlanarRun &run) {
  return PrepareByHeight(options, &path25_JoinWallEnds, run);
}

Status path25_PrepareAreas(const PrepareOptions &options, PlanarRun &run) {
  return PrepareByHeight(options, &path25_SettleIslands, run);
}

Status path25_GetStepDown(double top, const MopCutParams &cut, StepDown &steps) {
  QX_TRY(CheckSteps(cut.roughDepth, cut.roughStepdown));
  QX_TRY(CheckSteps(cut.finishDepth, cut.finishStepdown));
  // The part may have any depth.
  if (cut.useModelDepth() && !(cut.roughStepdown > 0)) return Status::BadStepdown;
  steps = {top, cut.roughDepth, cut.roughStepdown, cut.finishDepth, cut.finishStepdown};
  return Status::Ok;
}

void path25_KeepShankOut(double curveTop, ZLevels &levels, PlanarRun &run) {
  // Levels so deep that the shank would be the widest part in the cut are raised to one flute
  // length below the curve. With the curve at 0, flutes of 10 and levels at -5, -12 and -15, the
  // last two both become -10.
  const double lowest = curveTop - run.job.tool.fluteLength;
  double above = DBL_MAX;
  const auto isRemoved = [&](ZLevel &level) {
    if (MTOOL_IsShankWidest(run.job.tool, curveTop - level.height)) {
      run.heldOffByShank = true;
      level.height = lowest;
    }
    // Drops a level that isn't lower than the one before it, so of the two at -10 only the first
    // stays. This needs the levels from top to bottom, each visited once.
    return std::exchange(above, level.height) <= level.height + kPointTolerance;
  };
  bslist_RemoveIf(isRemoved, levels);
}

Status path25_MakePartProbe(PlanarRun &run) {
  const PlanarJob &job = run.job;
  if (run.partProbe) return Status::Ok;
  if (!job.part) return Status::BadArgument;
  // The probe is at most half as wide as the tool: a tool radius of 1.5 and a step of 1 give 0.75.
  // A pointed tool has no radius to halve, so the step alone counts.
  const double radius = job.tool.radius > kPointTolerance ? std::min(job.tool.radius / 2, job.samplingStep)  //
                                                          : job.samplingStep;
  return path25_MakeThinProbe(radius, run, *job.part, run.partProbe);
}

Status path25_MakeThinProbe(double radius, const PlanarRun &run, Geom &part, Owned<Projection> &probe) {
  Owned<MillToolRecord> tool;
  QX_TRY(MakeCylinder(radius, tool));
  // No projection takes a tolerance as wide as its tool. With two different ones the probe would stand off the part.
  const double tolerance = std::min(run.tolerance, radius);
  return proj_CreateOrUpdate(ProjectionMode::Grid, {tolerance, tolerance}, *tool, part, probe);
}

double path25_StandingTop(const Vec3 &place, const PlanarRun &run) {
  const double top = path_MaterialTop(run.job.boxes, run.job.clearance, run.top);
  // Where nothing is known of earlier cuts, the material is taken to stand at its full height.
  if (!run.standing || !run.standing->IsKnown()) return top;
  // The same place as start and end asks for a single point instead of a way.
  const double left = standing_LowestTip(*run.standing, standing_ToolOf(run.job.tool), place, place);
  return std::clamp(left, run.lowestCurve, top);  // below its curves no one has cut
}

double path25_PatternRadius(double stepover, const PlanarRun &run) {
  // The flat of the tool or, if larger, a little over half the stepover, so that neighbouring
  // passes still overlap. A ball of radius 5 has no flat: with a stepover of 1 and a tolerance of
  // 0.02 it gets 0.505, and two passes cover 1.01.
  return std::max(run.job.tool.radius - run.job.tool.cornerRadius, (stepover + run.tolerance / 2) / 2);
}

Status path25_LinkRun(Projection *floor, PlanarRun &run) {
  QX_TRY(path_RequireMoves(run.toolpath));
  Owned<LineProjector> projector;
  // Without a floor the projector stays null, and the links are made without a drop test.
  if (floor) QX_TRY(passlink_CreateProjector(*floor, projector));
  QX_TRY(passlink_AddAllLinks({.block = run.entryExit,
                               .chordTolerance = run.tolerance,
                               .transferHeight = run.transferHeight,
                               .projector = projector.get(),
                               .stepsDown = run.stepsDown,
                               .lowestSkim = LowestSkim(run),
                               .bottom = run.bottom},
                              run.toolpath));
  if (run.contoursWithoutLead > 0) {
    remarks_Add({0, "Contours without room for a lead: %1.", {std::to_string(run.contoursWithoutLead)}});
  }
  // Comes after the links, so that their moves down are looked at too.
  return SlowWayDown(run);
}

Status path25_LinkOverFloor(const std::function<Owned<Geom>()> &makeFloor, PlanarRun &run) {
  // Only skimming links need a floor, so for other modes it isn't even made.
  const Owned<Geom> floor = run.entryExit.linkMode == LinkMode::Skim ? makeFloor() : nullptr;
  Owned<Projection> projection;
  if (floor) {
    path25_AddToFloor(run.inTheWay->UnderLinks(), *floor);
    const MachiningTolerances tolerances = FloorTolerances(run.tolerance, run.stock + path25_LargestOffset(run));
    Owned<MillToolRecord> asWideAsShank;
    // Once the shank has held the tool off, the links are tried with a plain cylinder of the
    // shank's radius in place of the tool.
    if (run.heldOffByShank) QX_TRY(MakeCylinder(MTOOL_ShankRadius(run.job.tool), asWideAsShank));
    const MillToolRecord &tool = asWideAsShank ? *asWideAsShank : run.job.tool;
    const Status status = proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, tool, *floor, projection);
    if (status == Status::Aborted) return status;
    // A floor that can't be projected doesn't fail the operation: the links then do without it.
    // Only an abort is passed on.
    if (status != Status::Ok) projection.reset();
  }
  QX_TRY(path25_LinkRun(projection.get(), run));
  if (run.cut.compensation() && !IsCompensated(run.toolpath)) {
    remarks_Add({0, "Compensation is on, but no pass along a wall has it."});
  }
  return Status::Ok;
}
