/*
 * Turns each curve into passes on it, beside it as offsets, or across it as straight strokes over
 * a band. The band is worked out once, in signed distances, and that step also settles the count
 * or the step-over which the planners read. Each curve is then planned, alternated and cut before
 * the next, and the whole run is linked at the end.
 */
#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/cv.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/strategies/finishing/guided/Guided.h"
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"
#include "cfiles/trace/TraceEdit.h"

namespace {

// A pass across the curve is square to a chord round its station. Half the chord is at most this share of the curve's
// length: on a closed curve with only two stations, a chord between the neighbours would have no length.
constexpr double kLongestHalfChord = 0.25;

// Distances to the left of a curve.
struct Band {
  // `start` is the band's outer edge, negative on the right. `end` is 0 at the curve, or the
  // opposite edge if both sides are cut: a width of 5 on the right gives -5 and 0, or -5 and 5.
  double start = 0, end = 0;
  int cuts = 0;  // 0: the step-over decides
};

Status BandOf(PathRun &run, Band &band) {
  const double width = run.cut.bandWidth();
  // The negated comparison also refuses a width that is NaN.
  if (!(width > kPointTolerance) || !std::isfinite(width)) return Status::BadArgument;
  band.start = run.cut.cutSide == CutSide::Right ? -width : width;
  band.end = run.cut.cutBothSides ? -band.start : 0;
  return guided_CountOrStepover(run, band.cuts);
}

Status AddPassBeside(const Trace &curve, double toLeft, const PathRun &run, PlannedPasses &passes) {
  TraceList pass;
  if (toLeft == 0) {
    trace_AppendToList(trace_Copy(curve), pass);
  } else {
    const OffsetSide side = toLeft > 0 ? OffsetSide::Left : OffsetSide::Right;
    QX_TRY(traceoffset_OffsetTrace(side, std::abs(toLeft), run.tolerance, {}, curve, pass));
  }
  // An offset may come in several traces, which stay one pass, or vanish, which is no error.
  if (!pass.empty()) passes.push_back(std::move(pass));
  return Status::Ok;
}

Status PlanAlong(const Trace &curve, const Band &band, const PathRun &run, PlannedPasses &passes) {
  // The pass on the curve counts as one cut. A width of 6 and 3 cuts give 2 steps, with passes at
  // 6, 3 and 0, and at -3 and -6 too if both sides are cut.
  int steps = band.cuts - 1;  // on each side
  if (band.cuts == 0) QX_TRY(guided_CountSteps(std::abs(band.start), run, steps));
  for (int i = steps; i >= (band.end == 0 ? 0 : -steps); --i) {
    // With a single cut `steps` is 0, and the max avoids dividing by it; the one pass then lies on
    // the curve.
    QX_TRY(AddPassBeside(curve, band.start * i / std::max(steps, 1), run, passes));
  }
  return Status::Ok;
}

Status PlanAcross(const Ruler &curve, const Band &band, const PathRun &run, PlannedPasses &passes) {
  // An open curve has a station at both ends, so one more than it has steps: 5 cuts stand at
  // shares 0, 0.25, 0.5, 0.75 and 1, but on a closed curve at 0, 0.2, 0.4, 0.6 and 0.8.
  const int endStations = curve.closed ? 0 : 1;
  int steps = band.cuts - endStations;
  if (band.cuts == 0) QX_TRY(guided_CountSteps(curve.length, run, steps));
  const double step = 1.0 / std::max(steps, 1), halfChord = std::min(step, kLongestHalfChord);
  for (int i = 0; i < steps + endStations; ++i) {
    const Vec3 station = curve.At(i * step);
    // At the ends of an open curve Ruler::At stops at the end point, so the chord reaches to one
    // side only and still has a direction.
    const Vec3 left = LeftOf(UnitOrZero(curve.At(i * step + halfChord) - curve.At(i * step - halfChord)));
    passes.push_back(guided_PassThrough({{station + left * band.start, station + left * band.end}}));
  }
  return Status::Ok;
}

Status Plan(const Trace &curve, const Band &band, const PathRun &run, PlannedPasses &passes) {
  switch (run.cut.curveCut()) {
    case CurveCut::On: return AddPassBeside(curve, 0, run, passes);
    case CurveCut::Along: return PlanAlong(curve, band, run, passes);
    case CurveCut::Across: return PlanAcross(Ruler(curve), band, run, passes);
  }
  return Status::BadArgument;
}

Status MachineCurves(PathRun &run) {
  Band band;
  // A pass on the curve itself needs neither band nor step-over, so neither is checked or set for
  // it.
  if (run.cut.curveCut() != CurveCut::On) QX_TRY(BandOf(run, band));
  TraceList curves;
  QX_TRY(guided_PrepareCurves(run, curves));
  const double count = bslist_Count(curves);
  int begun = 0;
  for (const TraceListNode &curve : curves) {
    PlannedPasses passes;
    QX_TRY(Plan(*curve.trace, band, run, passes));
    guided_Alternate(run, passes);
    // `count` is a double, so the division keeps its fraction: four curves give 0.25, 0.5, 0.75
    // and 1.
    path_BeginPhase(++begun / count, run);
    QX_TRY(guided_Cut(run, std::move(passes)));
  }
  return path_LinkRun(true, run);
}

}  // namespace

Status path_CurveMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Curve Machining", job, RegionNeed::Curve, toolpath, MachineCurves);
}
