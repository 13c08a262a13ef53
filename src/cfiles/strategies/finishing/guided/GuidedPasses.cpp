/*
 * Carries the guided drivers from raw curves to written passes. Curves become flat polylines,
 * which the drivers measure with Ruler to place their passes; these may be alternated, and are
 * then laid and written one by one. Counting steps reads the run's step-over, so that has to be
 * set before guided_CountSteps is called.
 */
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"

#include "cfiles/passes/levels/tah.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceRegions.h"

Status guided_CountOrStepover(PathRun &run, int &count) {
  const bool counted = run.cut.stepoverMode == StepoverMode::PassCount;
  if (!counted) QX_TRY(path_SetStepover(run));
  if (counted && (run.cut.passCount < 1 || run.cut.passCount > kMaxSteps)) return Status::BadStepover;
  count = counted ? run.cut.passCount : 0;
  return Status::Ok;
}

Status guided_CountSteps(double length, const PathRun &run, int &count) {
  if (tah_CountSteps(length, run.stepover, count) != Status::Ok) return Status::BadStepover;
  // Callers divide by the count, so even a length of 0 has to give one step.
  count = std::max(count, 1);
  return Status::Ok;
}

Status guided_PrepareCurves(const PathRun &run, TraceList &curves) {
  QX_TRY(trace_PrepareCurves(run.tolerance / 4, run.job.regions, curves));
  trace_StrokeArcsInList(run.tolerance / 4, curves);
  trace_SetZTraceList(0, curves);
  // Flattening can bring points together, such as the ends of a vertical segment, so the clearing
  // comes after it. Ruler divides by a trace's length and relies on there being one.
  trace_RemoveDegenerateElementsInList(curves);
  trace_RemoveDegenerateTraces(curves);
  return Status::Ok;
}

void guided_Alternate(const PathRun &run, PlannedPasses &passes) {
  if (run.cut.zigOnly()) return;
  // A pass may be in several traces, so both the traces and their order are turned: A to B, C to D
  // becomes D to C, B to A.
  for (std::size_t i = 1; i < passes.size(); i += 2) {
    trace_ReverseTraceList(passes[i]);
    bslist_Reverse(passes[i]);
  }
}

Status guided_Cut(PathRun &run, PlannedPasses passes) {
  for (std::size_t i = 0; i < passes.size(); ++i) {
    TraceList pieces;
    QX_TRY(path_LayPass({run}, std::exchange(passes[i], {}), pieces));
    QX_TRY(path_WritePieces(run, std::move(pieces)));
    QX_TRY(path_Poll(double(i + 1) / passes.size(), run));
  }
  return Status::Ok;
}

TraceList guided_PassThrough(std::span<const Vec3> points) {
  TraceList pass;
  trace_AppendToList(trace_MakePolyline(points), pass);
  return pass;
}

Ruler::Ruler(const Trace &polyline) : closed(trace_IsClosedXY(polyline)) {
  for (const TracePoint &point : polyline) {
    if (!points.empty()) length += Distance(points.back(), point.position);
    points.push_back(point.position);
    shares.push_back(length);
  }
  // Until here `shares` holds running lengths. Points (0,0), (3,0), (3,1) give 0, 3, 4, and then
  // shares 0, 0.75, 1.
  for (double &share : shares) share /= length;
}

Vec3 Ruler::At(double share) const {
  if (closed) share -= std::floor(share);
  // The first share above the wanted one is taken, so the divisor below is greater than 0 even
  // where points coincide. With shares 0, 0.75, 1, a share of 0.5 lies two thirds along the first
  // segment.
  const std::size_t next = std::ranges::upper_bound(shares, share) - shares.begin();
  if (next == 0) return points.front();
  if (next == shares.size()) return points.back();
  return Lerp(points[next - 1], points[next], (share - shares[next - 1]) / (shares[next] - shares[next - 1]));
}
