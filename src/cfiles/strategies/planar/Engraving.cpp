/*
 * Engraves either along the curves themselves or by carving the shape between them up to its
 * edges. Both ways take their heights from LevelHeights, write passes to the run's toolpath, set
 * run.bottom and end in path25_LinkRun. On the curves one trace is lowered and reversed in place
 * from level to level, while carving collects the passes of all figures, keeps them off the part
 * and only then writes them. A drill can be turned into a mill of the same form for this work.
 */
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/passes/engraving/Figures.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/planar/LinkFloors.h"
#include "cfiles/strategies/planar/PartBeside.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools/DTool.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

enum class Axis { OnCurve, Inside };

// Appends the heights from the top down, so the last one is the deepest. Only a tool on the curve
// has its levels changed for the shank.
Status LevelHeights(Axis axis, double top, PlanarRun &run, std::vector<double> &heights) {
  StepDown steps;
  ZLevels levels;
  QX_TRY(path25_GetStepDown(top, run.cut, steps));
  QX_TRY(tah_ComputeStepDownLevels(steps, {}, levels));
  if (axis == Axis::OnCurve) path25_KeepShankOut(top, levels, run);
  for (const ZLevel &level : levels) heights.push_back(level.height);
  return Status::Ok;
}

// On the curves.

void LinkTo(const Vec3 &start, PlanarRun &run) {
  // The first curve has nothing to come from, and a start within the tolerance in XY needs no
  // retract.
  const ClsRecord *last = cls_LastPositionRecord(run.toolpath);
  if (!last || DistanceXY(last->position(), start) <= run.tolerance) return;
  passlink_AddRetractTransferEngage(last->position(), start, run.transferHeight, run.toolpath);
}

// To and fro, so that the tool stays in its groove. The curve's highest point is at the level.
Status FollowCurve(Trace &curve, PlanarRun &run) {
  double height = trace_GetTightBox(curve).max.z;
  std::vector<double> levels;
  QX_TRY(LevelHeights(Axis::OnCurve, height, run, levels));
  for (const double &level : levels) {
    if (appsup_CheckAbort()) return Status::Aborted;
    // Shifts by the difference from the last level, since the curve keeps its earlier shift: from
    // a top of 0, levels at -1 and -3 move it by -1 and then by -2.
    trace_OffsetZ(level - std::exchange(height, level), curve);
    if (&level == &levels.front()) {
      LinkTo(trace_FirstPosition(curve), run);
    } else if (cls_SlowsZTranslations()) {
      // The curve was reversed after the last level, so its start lies straight below the tool and
      // a plain move down gets there.
      cls_AddLinkGoto(FeedClass::ZTranslation, trace_FirstPosition(curve), run.toolpath);
    }
    cls_AddMotionType(MotionCode::Cut, run.toolpath);
    passlink_WriteTraceMotion(curve, run.toolpath);
    ring_Reverse(curve);
  }
  return Status::Ok;
}

// Works on a copy, for the curves are flattened, lowered and reversed on the way.
Status FollowCurves(PlanarRun &run) {
  TraceList curves = trace_CopyTraceList(run.job.regions);
  path25_KeepHighest(run.tolerance, curves);
  // Written as a negation so that NaN is refused too, as well as both infinities.
  if (run.cut.useGivenZ && !(std::abs(run.cut.givenZ) < DBL_MAX)) return Status::BadZLevels;
  if (run.cut.useGivenZ) trace_SetZTraceList(run.cut.givenZ, curves);
  QX_TRY(path25_SetCurves(std::move(curves), run));
  for (TraceListNode &curve : run.curves) QX_TRY(FollowCurve(*curve.trace, run));
  run.bottom = trace_GetListBoundingBox(run.curves).min.z;  // they lie at their last levels now
  return path25_LinkRun(nullptr, run);
}

// Up to the curves.

// With all its flutes a V-shaped tool would be dropped onto many letters at once.
Status ShortenFlutes(const Carving &carving, Owned<MillToolRecord> &shorter) {
  // A carving 2 deep with a corner radius of 0.5 needs flutes of 2.4, so 20 become 2.4 while 2
  // stay 2. The tolerance keeps the length above zero for a carving without depth.
  constexpr double kSpareShare = 1.2;
  MillToolSpec spec = MTOOL_SpecOf(carving.tool);
  const double enough = kSpareShare * std::max({carving.Depth(), spec.cornerRadius, carving.tolerance});
  if (MTOOL_IsParametricKind(spec.shape)) spec.fluteLength = std::min(spec.fluteLength, enough);
  return MTOOL_Create(spec, shorter);
}

// Leads and links are tried against the plate beside the shape.
Status LinkCarving(const Carving &carving, PlanarRun &run) {
  QX_TRY(path_RequireMoves(run.toolpath));
  run.bottom = carving.levels.back();
  Owned<MillToolRecord> tool;
  Owned<Geom> plate;
  Owned<Projection> projection;
  QX_TRY(ShortenFlutes(carving, tool));
  // Half of the tolerance goes to each of the two, so together they stay within it.
  const MachiningTolerances tolerances{run.tolerance / 2, run.tolerance / 2};
  const auto addHigher = [&](Geom &floor) { path25_AddPartAbove(run, floor); };
  QX_TRY(path25_MakeFloorProjection(carving.side == CurveSide::Inside, tolerances, run.top, *tool, run.curves,
                                    addHigher, plate, projection));
  return path25_LinkRun(projection.get(), run);
}

// The order matters: the top must be settled before the carving and its levels are made from it,
// and all passes must be off the part before the first is written.
Status Carve(PlanarRun &run) {
  QX_TRY(path25_PrepareCurves({}, run));
  run.top = run.TopOf(run.top);  // there the flanks meet the edges, however high the walls above stand
  Carving carving{
      .tool = run.job.tool,
      .side = static_cast<CurveSide>(run.cut.cutSide) == CurveSide::Inside ? CurveSide::Inside : CurveSide::Outside,
      .alongAxis = run.cut.vCutting() != 0,
      .tolerance = run.tolerance,
      .top = run.top};
  QX_TRY(LevelHeights(Axis::Inside, run.top, run, carving.levels));
  TraceList all;
  // Relates a copy of the curves, because LinkCarving still needs them in run.curves for the
  // plate.
  for (const TraceList &figure : TraceUncut_RelateEngraveNests(carving, trace_CopyTraceList(run.curves))) {
    TraceList passes;
    QX_TRY(TraceUncut_CarveFigure(carving, figure, passes));
    bslist_AppendList(std::move(passes), all);
  }
  QX_TRY(path25_KeepOffPart(run, all));
  for (const TraceListNode &pass : all) passlink_AppendTrace(run.transferHeight, *pass.trace, run.toolpath);
  return LinkCarving(carving, run);
}

}  // namespace

// A pointed drill becomes a cone that starts at nothing and reaches the drill's radius at the top
// of its flutes. Without a usable tip angle the mill is a plain cylinder.
Status path25_MakeEngravingTool(const DrillToolRecord &drill, Owned<MillToolRecord> &tool) {
  MillToolSpec spec{.name = "Temporary", .diameter = 2 * drill.radius, .fluteLength = drill.fluteLength};
  if (drill.tipAngle > 0 && drill.tipAngle < 180) {
    spec.diameter = 0;
    spec.taperAngle = drill.tipAngle / 2;
    // A radius of 5 with a tip of 90 degrees gives a taper of 45 and flutes of 5; a tip of 60
    // gives 30 and about 8.66.
    spec.fluteLength = drill.radius / std::tan(spec.taperAngle * kRadiansPerDegree);
  }
  spec.totalLength = std::max(drill.totalLength, 2 * spec.fluteLength);
  return MTOOL_Create(spec, tool);
}

Status path25_Engraving(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run({"Engrave Machine", 8, 6}, ToleranceRule::InsideOrGeneral, job, toolpath, [](PlanarRun &run) {
    run.entryExit = run.job.entryExit;
    return run.cut.engraveControl() == EngraveControl::OnCurves ? FollowCurves(run) : Carve(run);
  });
}
