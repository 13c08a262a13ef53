/*
 * Clears what a tool of the reference diameter has left, using the tool of the job. ReMachine
 * prepares the curves and chooses by the reference kind how the earlier tool is taken to have run.
 * The function chosen gives CutRest a way to find the rest, and CutRest hands path25_CutAreas the
 * callbacks that turn this rest into borders, a facing pattern and leads for a level. Linking and
 * the doubts about depths come after the cuts, as they need the finished levels.
 */
#include <algorithm>

#include "cfiles/passes/offsets/TraceUncutRest.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/operations/OtherFaces.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

constexpr DriverLog kLog{"ReMachining", 7, 6};

using FindRest = std::function<Status(const RestLevel &level, const AreaWalls &walls, TraceList &rest)>;

// Cuts what an earlier tool has left. `steps` tells which curves are a region. After facing, the other faces are in the
// way of leads, too.
Status CutRest(const PatternValues &values, const FindRest &findRest, const OtherFaces *others, AreaSteps steps,
               PlanarRun &run) {
  // Leads are measured against the curves of the whole run, not just those of the area at hand.
  // The callback below holds this index by reference, so it must live until path25_CutAreas
  // returns.
  const CurveIndex allWalls(run.curves);
  steps.makePasses = [&](AreaWalls &walls, ZLevel &level) {
    TraceList rest;
    QX_TRY(findRest({level.height, run.cut.stock, run.tolerance / 4}, walls, rest));
    trace_SetZTraceList(level.height, rest);
    QX_TRY(path25_SetBorders(walls, run, std::move(rest), level));
    return tahcutpat_FacingPattern(values, level.nest);
  };
  steps.radiusBefore = run.cut.refToolDiameter / 2;
  steps.addLeads = [&](const AreaWalls &walls, bool, ZLevel &level) {
    LeadRules rules = path25_LeadRules(MopType::Facing, allWalls, walls.cutRadius + run.cut.stock,
                                       {level.height, walls.partFrom, run.cut.stock}, run);
    rules.rampFrom = path25_RampFrom(walls);
    // Without `others`, `isBlocked` stays as path25_LeadRules has set it. The closure refers to
    // the local `rules` and to `walls`, so it must not be kept beyond this call.
    if (others) rules.isBlocked = [&](const Trace &lead) { return others->Block(walls, rules.tolerance, lead); };
    return path25_AddAreaLeads(rules, level);
  };
  return path25_CutAreas(steps, run);
}

Status CutRestOfAreas(const PatternValues &values, OffsetMode before, PlanarRun &run) {
  const double diameter = run.cut.refToolDiameter;
  Owned<MillToolRecord> reference;
  // The search for the rest takes a whole tool record, so the lengths are derived from the
  // diameter: 10 gives a flute of 15 and a total of 20.
  QX_TRY(MTOOL_Create(
      {.name = "Temporary", .diameter = diameter, .fluteLength = 1.5 * diameter, .totalLength = 2 * diameter},
      reference));
  const OtherFaces others(run);
  const auto findRest = [&](const RestLevel &level, const AreaWalls &walls, TraceList &rest) {
    QX_TRY(TraceUncut_RestRegionsByTool(level, run.job.tool, before, *reference, walls.tree, rest));
    return before == OffsetMode::Face ? others.KeepOff(walls, level.tolerance, rest) : Status::Ok;
  };
  // After facing, a pocket in an island stays with that island: by itself it would be taken for a face, and the tool
  // would go over its wall.
  const bool isPocket = before == OffsetMode::Pocket;
  return CutRest(values, findRest, isPocket ? nullptr : &others, {.splitNested = isPocket}, run);
}

// Curves that have the same levels are worked together, so that a neck between two of them is cut once.
Status CutRestOfProfiles(const PatternValues &values, PlanarRun &run) {
  const auto goTogether = [&](const Trace &a, const Trace &b) {
    if (run.cut.useModelDepth()) return trace_GetTightBox(a) == trace_GetTightBox(b);
    return bs_IsEqualTol(trace_FirstPosition(a).z, trace_FirstPosition(b).z, kPointTolerance);
  };
  // The first curve of a group stands for it: curves at heights 0, 0 and -5 give two nodes, and
  // the second curve is passed over.
  const auto firstOfEachGroup = [&] {
    NestTree firsts;
    for (TraceListNode &curve : run.curves) {
      if (std::ranges::any_of(firsts, [&](const NestNode &n) { return goTogether(*n.boundary, *curve.trace); }))
        continue;
      // The node borrows the curve, which `run.curves` goes on owning.
      bslist_Append(MakeOwned<NestNode>(), firsts)->boundary = curve.trace.get();
    }
    return firsts;
  };
  const auto findRest = [&](const RestLevel &level, const AreaWalls &first, TraceList &rest) {
    ProfiledCurves group{.side = run.cut.cutSide == CutSide::Left ? OffsetSide::Left : OffsetSide::Right};
    // The region carries just the first curve of its group, so the group is gathered again here by
    // the same test. The remaining curves go along as `others`.
    for (const Trace *curve : trace_TracesOf(run.curves)) {
      (goTogether(*first.curves.head->trace, *curve) ? group.curves : group.others).push_back(curve);
    }
    return TraceUncut_RestRegionsByRadius(level, run.job.tool, group, run.cut.refToolDiameter / 2, rest);
  };
  return CutRest(values, findRest, nullptr, {.makeRegions = firstOfEachGroup}, run);
}

Status ReMachine(PlanarRun &run) {
  const ReferenceKind kind = run.cut.referenceKind();
  if (kind == ReferenceKind::Profiling) {
    QX_TRY(path25_PrepareCurves({.keepOpen = true}, run));
  } else {
    QX_TRY(path25_PrepareAreas({}, run));
  }
  PatternValues values;
  QX_TRY(path25_GetPatternValues(run, values));
  values.cleanup = true;  // what this operation leaves, no other will take
  values.cornerRadius.reset();
  // The negated comparison also turns away a diameter that is not a number, besides zero and
  // negative ones.
  if (!(run.cut.refToolDiameter > kPointTolerance)) return Status::NoToolpath;
  if (kind == ReferenceKind::PartOffset) QX_TRY(CutRestOfAreas(values, OffsetMode::Face, run));
  if (kind == ReferenceKind::StockOffset) QX_TRY(CutRestOfAreas(values, OffsetMode::Pocket, run));
  if (kind == ReferenceKind::Profiling) QX_TRY(CutRestOfProfiles(values, run));
  QX_TRY(path25_LinkRun(nullptr, run));
  return path25_DoubtDepths(false, run);
}

}  // namespace

Status path25_ReMachining(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Mean, job, toolpath, ReMachine);
}
