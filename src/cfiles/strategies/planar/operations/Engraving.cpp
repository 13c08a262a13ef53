#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/passes/engraving/Figures.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/strategies/planar/curves/InnerFirst.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/levels/LineDoubts.h"
#include "cfiles/strategies/planar/levels/TightCurves.h"
#include "cfiles/strategies/planar/operations/OtherProfiles.h"
#include "cfiles/strategies/planar/part/LinkFloors.h"
#include "cfiles/strategies/planar/part/PartApart.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools/DTool.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

enum class Axis { OnCurve, Inside };

Status LevelHeights(Axis axis, double top, PlanarRun &run, std::vector<double> &heights) {
  StepDown steps;
  ZLevels levels;
  QX_TRY(path25_GetStepDown(top, run.cut, steps));
  QX_TRY(tah_ComputeStepDownLevels(steps, {}, levels));
  if (axis == Axis::OnCurve) path25_KeepShankOut(top, levels, run);
  for (const ZLevel &level : levels) {
    run.depths.deepestLevel = std::max(run.depths.deepestLevel, std::exchange(top, level.height) - level.height);
    heights.push_back(level.height);
  }
  return Status::Ok;
}

// Up to which height a cut from the top is meant to go into the part. A curve that was drawn on the part, as at the
// foot of a wall, is meant for what lies below it; all that the levels begin higher for is stock.
Status FindMeantTop(const Trace &curve, double drawn, double cutTop, PlanarRun &run, double &meantTop) {
  meantTop = std::max(drawn, cutTop);
  if (!run.job.part || meantTop <= drawn + run.tolerance) return Status::Ok;
  GroundAcross across;
  Owned<LineProjector> probe;
  QX_TRY(path25_MakePartProbe(run));
  QX_TRY(passlink_CreateProjector(*run.partProbe, probe));
  QX_TRY(ground_LookAcross(curve, run.job.samplingStep, *probe, across));
  if (std::abs(across.lowest - drawn) <= bs_GetTolerance(Tolerance::General)) meantTop = drawn;
  return Status::Ok;
}

Status KeepLinesOff(double partFrom, TraceList &lines, PlanarRun &run) {
  HeldOff heldOff;
  QX_TRY(run.inTheWay->KeepLinesOff(partFrom, lines, heldOff));
  run.heldOffByShank |= heldOff.byShank;
  run.endsLinesEarly |= heldOff.byFlutes;
  return Status::Ok;
}

// On the curves.

struct DrawnCurve {
  Trace &trace;
  double top;  // up to there the part is meant to be cut
};

// Writes the way to the next pass, which begins below the end of the last one or elsewhere.
void EnterPass(const Vec3 &start, bool isDeeper, PlanarRun &run) {
  const ClsRecord *last = cls_LastPositionRecord(run.toolpath);
  if (last && DistanceXY(last->position(), start) > run.tolerance) {
    passlink_AddRetractTransferEngage(last->position(), start, run.transferHeight, run.toolpath);
  } else if (isDeeper && cls_SlowsZTranslations()) {
    cls_AddLinkGoto(FeedClass::ZTranslation, start, run.toolpath);
  }
}

// Cuts a curve at each level, to and fro, so that the tool stays in its groove. The curve's highest point is at the
// level.
Status FollowCurve(const DrawnCurve &drawn, PlanarRun &run) {
  Trace &curve = drawn.trace;
  double height = trace_GetTightBox(curve).max.z;
  std::vector<double> levels;
  QX_TRY(LevelHeights(Axis::OnCurve, height, run, levels));
  path25_NoteLips(height, levels, run);
  for (const double &level : levels) {
    if (appsup_CheckAbort()) return Status::Aborted;
    trace_OffsetZ(level - std::exchange(height, level), curve);
    TraceList passes;
    trace_AppendToList(trace_Copy(curve), passes);
    QX_TRY(KeepLinesOff(drawn.top, passes, run));
    if (&level == &levels.front()) path25_NoteFirstCuts(passes, -DBL_MAX, run);
    for (const TraceListNode &pass : passes) {
      EnterPass(trace_FirstPosition(*pass.trace), &level != &levels.front(), run);
      cls_AddMotionType(MotionCode::Cut, run.toolpath);
      passlink_WriteTraceMotion(*pass.trace, run.toolpath);
    }
    ring_Reverse(curve);
  }
  return Status::Ok;
}

// The leads go on where a line ends, so they are tried against what the part has above all lines.
Status LinkLines(PlanarRun &run) {
  run.entryExit.linkMode = LinkMode::ClearancePlane;
  const Owned<Geom> higher = run.inTheWay->UnderLinks();
  Owned<Projection> projection;
  if (higher) {
    const MachiningTolerances tolerances{run.tolerance / 2, run.tolerance / 2};
    QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, run.job.tool, *higher, projection, run.bottom));
  }
  return path25_LinkRun(projection.get(), run);
}

Status FollowCurves(PlanarRun &run) {
  run.runsOnCurves = true;
  TraceList curves = trace_CopyTraceList(run.job.regions);
  path25_KeepHighest(run.tolerance, curves);
  if (run.cut.useGivenZ && !(std::abs(run.cut.givenZ) < DBL_MAX)) return Status::BadZLevels;
  std::vector<double> tops;
  for (const TraceListNode &curve : curves) {
    const double drawn = trace_GetTightBox(*curve.trace).max.z;
    const double cutTop = run.TopOf(drawn);
    QX_TRY(FindMeantTop(*curve.trace, drawn, cutTop, run, tops.emplace_back()));
    path25_NoteUnderPart(*curve.trace, std::max(drawn, cutTop), cutTop - run.cut.roughDepth - run.cut.finishDepth, run);
  }
  const std::vector<int> order = InnerFirst(trace_TracesOf(curves), true).Order();
  if (run.cut.useGivenZ) {
    for (TraceListNode &curve : curves) trace_LayFlat(run.cut.givenZ, *curve.trace);
  }
  QX_TRY(path25_SetCurves(std::move(curves), run));
  run.inTheWay = std::make_shared<PartInTheWay>(run, std::ranges::max(tops));
  std::vector<DrawnCurve> drawn;
  for (TraceListNode &curve : run.curves) drawn.push_back({*curve.trace, tops[drawn.size()]});
  for (const int i : order) QX_TRY(FollowCurve(drawn[i], run));
  run.bottom = trace_GetListBoundingBox(run.curves).min.z;  // they lie at their last levels now
  QX_TRY(path_RequireMoves(run.toolpath));
  return LinkLines(run);
}

// Up to the curves.

// With all its flutes a V-shaped tool would be dropped onto many letters at once.
Status ShortenFlutes(const Carving &carving, Owned<MillToolRecord> &shorter) {
  constexpr double kSpareShare = 1.2;
  MillToolSpec spec = MTOOL_SpecOf(carving.tool);
  const double enough = kSpareShare * std::max({carving.Depth(), spec.cornerRadius, carving.tolerance});
  spec.shankDiameter = 0;
  if (MTOOL_IsParametricKind(spec.shape)) spec.fluteLength = std::min(spec.fluteLength, enough);
  return MTOOL_Create(spec, shorter);
}

// Leads and links are tried against the plate beside the shape.
Status LinkCarving(const Carving &carving, PlanarRun &run) {
  QX_TRY(path_RequireMoves(run.toolpath));
  run.bottom = carving.levels.back();
  Owned<Geom> higher = run.inTheWay->UnderLinks();
  Owned<MillToolRecord> tool;
  if (higher) {
    tool = MTOOL_Copy(carving.tool);  // what stands there may meet all of it
  } else {
    QX_TRY(ShortenFlutes(carving, tool));
  }
  const MachiningTolerances tolerances{run.tolerance / 2, run.tolerance / 2};
  const std::optional<double> frame =
      carving.side == CurveSide::Inside ? std::optional(2 * MTOOL_LargestRadius(*tool)) : std::nullopt;
  const Owned<Geom> plate = path25_MakeCarvingLinkFloor(tolerances.intol, frame, run.top, run.curves);
  if (!plate) return Status::NoToolpath;
  path25_AddToFloor(std::move(higher), *plate);
  Owned<Projection> projection;
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, *tool, *plate, projection, run.bottom));
  return path25_LinkRun(projection.get(), run);
}

// Looks as closely as for a tool that is as wide all along as a pointed one is where it cuts.
Status FindPartApart(const Carving &carving, PlanarRun &run, std::vector<Triangle> &apart) {
  const double radius = std::exchange(run.radius, carving.RadiusAt(carving.Depth()));
  const AreaCut cut = carving.side == CurveSide::Inside ? AreaCut::Inside : AreaCut::Outside;
  const Status status = path25_FindPartApartInAreas(cut, run, apart);
  run.radius = radius;
  return status;
}

Status FindPartInTheWay(const Carving &carving, PlanarRun &run, double &partFrom) {
  partFrom = run.top;
  for (const auto &[curve, facts] : run.facts) {
    double meantTop = run.top;
    if (facts.drawnAt) QX_TRY(FindMeantTop(*curve, *facts.drawnAt, run.top, run, meantTop));
    partFrom = std::min(partFrom, meantTop);
  }
  std::vector<Triangle> apart;
  QX_TRY(FindPartApart(carving, run, apart));
  run.inTheWay = std::make_shared<PartInTheWay>(run, partFrom, std::move(apart));
  return Status::Ok;
}

// Curves that cross bound one shape, as a track and its pads do.
class Shapes {
 public:
  explicit Shapes(const Traces &curves) {
    ElemArray<TraceIntersection> crossings;
    CrossingIndex(curves).FindMutualIntersections(crossings);
    for (const auto &[tag, a, b] : crossings) {
      const Trace *one = ShapeOf(a.trace), *other = ShapeOf(b.trace);
      if (one != other) next[one] = other;
    }
  }

  const Trace *ShapeOf(const Trace *curve) const {
    for (auto found = next.find(curve); found != next.end(); found = next.find(curve)) curve = found->second;
    return curve;
  }

 private:
  std::map<const Trace *, const Trace *> next;
};

// Whether the tool, outside the curves, doesn't fit between two shapes.
bool StayJoined(const Carving &carving, const TraceList &figure) {
  const TraceList turned = trace_CopyTraceList(figure);
  for (const TraceListNode &node : turned) ring_Reverse(*node.trace);  // what is cut is on their left
  const Traces curves = trace_TracesOf(turned);
  const Shapes shapes(curves);
  const OtherProfiles others(carving.tolerance, curves);
  const double width = 2 * traceoffset_SlotDistance(carving.RadiusAt(carving.Depth()), carving.tolerance);
  const auto isTooNearToAnother = [&](const Trace *curve) {
    return std::ranges::any_of(others.Facing(*curve, width),
                               [&](const Trace *other) { return shapes.ShapeOf(other) != shapes.ShapeOf(curve); });
  };
  return std::ranges::any_of(curves, isTooNearToAnother);
}

Status Carve(PlanarRun &run) {
  QX_TRY(path25_PrepareCurves({}, run));
  const double curveTop = run.top;
  run.top = run.TopOf(run.top);  // there the flanks meet the edges, however high the walls above stand
  Carving carving{
      .tool = run.job.tool,
      .side = static_cast<CurveSide>(run.cut.cutSide) == CurveSide::Inside ? CurveSide::Inside : CurveSide::Outside,
      .alongAxis = run.cut.vCutting() != 0,
      .tolerance = run.tolerance,
      .top = run.top};
  QX_TRY(LevelHeights(Axis::Inside, run.top, run, carving.levels));
  double partFrom = 0;
  QX_TRY(FindPartInTheWay(carving, run, partFrom));
  for (const Trace *curve : trace_TracesOf(run.curves)) {
    path25_NoteUnderPart(*curve, curveTop, carving.levels.back(), run);
  }
  TraceList all;
  for (const TraceList &figure : TraceUncut_RelateEngraveNests(carving, trace_CopyTraceList(run.curves))) {
    TraceList passes;
    QX_TRY(TraceUncut_CarveFigure(carving, figure, passes));
    run.tightCurves += passes.empty();
    const bool keepsShapes = carving.side == CurveSide::Outside && !carving.alongAxis;
    run.leavesGaps = run.leavesGaps || (keepsShapes && StayJoined(carving, figure));
    bslist_AppendList(std::move(passes), all);
  }
  path25_RemarkTightCurves(run);
  QX_TRY(KeepLinesOff(partFrom, all, run));
  path25_NoteFirstCuts(all, carving.levels.front(), run);
  for (const TraceListNode &pass : all) passlink_AppendTrace(run.transferHeight, *pass.trace, run.toolpath);
  return LinkCarving(carving, run);
}

}  // namespace

Status path25_MakeEngravingTool(const DrillToolRecord &drill, Owned<MillToolRecord> &tool) {
  MillToolSpec spec{.name = "Temporary", .diameter = 2 * drill.radius, .fluteLength = drill.fluteLength};
  if (drill.tipAngle > 0 && drill.tipAngle < 180) {
    spec.diameter = 0;
    spec.taperAngle = drill.tipAngle / 2;
    spec.fluteLength = drill.radius / std::tan(spec.taperAngle * kRadiansPerDegree);
  }
  spec.totalLength = std::max(drill.totalLength, 2 * spec.fluteLength);
  return MTOOL_Create(spec, tool);
}

Status path25_Engraving(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run({"Engrave Machine", 8, 6}, ToleranceRule::InsideOrGeneral, job, toolpath, [](PlanarRun &run) {
    run.entryExit = run.job.entryExit;
    QX_TRY(run.cut.engraveControl() == EngraveControl::OnCurves ? FollowCurves(run) : Carve(run));
    return path25_DoubtLines(run);
  });
}
