/*
 * Plans passes between exactly two curves and cuts them through the shared guided steps. The
 * curves are checked, then paired so that equal shares of their lengths face each other; one
 * planner blends from one curve into the other, the other joins them with straight strokes. The
 * step-over is set before either planner runs, because both count their steps by it. The plans are
 * flat, at height 0, and guided_Cut lays them onto the part.
 */
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/finishing/guided/Guided.h"
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

// Places at the same share of their lengths belong together.
struct CurvePair {
  Ruler a, b;
};

Status CheckPair(const Trace &a, const Trace &b) {
  // Past this test both curves are open or both are closed, so the later tests ask only about `a`.
  if (trace_IsClosedXY(a) != trace_IsClosedXY(b)) return Status::OpenAndClosedMixed;
  if (trace_Intersects(a, b)) return Status::RegionsIntersect;
  const auto isInside = [](const Trace &inner, const Trace &outer) {
    return tracenest_IsInside(inner, outer) == Containment::Inside;
  };
  // Closed curves that don't cross may still lie side by side, so one has to be inside the other,
  // whichever it is.
  return !trace_IsClosedXY(a) || isInside(a, b) || isInside(b, a) ? Status::Ok : Status::RegionsNotNested;
}

// Open curves are compared by the gaps between their ends. With `a` from (0,0) to (10,0) and `b`
// from (10,5) to (0,5), the gaps sum to 22.4 as they run and to 10 with `b` turned, so the answer
// is true.
bool RunAgainstEachOther(const Trace &a, const Trace &b) {
  if (trace_IsClosedXY(a)) return trace_GetOrientation(a) != trace_GetOrientation(b);
  const auto gaps = [&](const Vec3 &start, const Vec3 &end) {
    return Distance(trace_FirstPosition(a), start) + Distance(trace_LastPosition(a), end);
  };
  return gaps(trace_LastPosition(b), trace_FirstPosition(b)) < gaps(trace_FirstPosition(b), trace_LastPosition(b));
}

// Makes `b` run and start as `a` does.
CurvePair path_PairCurves(const Trace &a, Trace &b) {
  if (RunAgainstEachOther(a, b)) ring_Reverse(b);
  trace_SetStartNearest(a, b);
  // A Ruler copies the points, so both are built after `b` has its final direction and start.
  return {Ruler(a), Ruler(b)};
}

// Plans passes along the curves, from one curve to the other. Each pass has a point wherever either curve has one, so
// it keeps every corner of theirs.
Status PlanAlong(const CurvePair &curves, const PathRun &run, PlannedPasses &passes) {
  std::vector<double> shares;
  // Both lists rise, as the union needs, and a share found in both appears once: 0, 0.5, 1 and 0,
  // 0.25, 1 give 0, 0.25, 0.5, 1.
  std::ranges::set_union(curves.a.shares, curves.b.shares, std::back_inserter(shares));
  double width = 0;
  // Between neighbouring shares both curves run straight, so the widest gap is found at one of the
  // shares.
  for (const double share : shares) width = std::max(width, Distance(curves.a.At(share), curves.b.At(share)));
  int steps = 0;
  // The chords of two arcs must not add a pass between them.
  QX_TRY(guided_CountSteps(std::max(width - run.tolerance / 4, 0.0), run, steps));
  if (double(steps) * shares.size() > kMostPassPoints) return Status::BadStepover;
  // Pass 0 lies on `a` and the last on `b`: 4 steps give 5 passes, the second a quarter of the way
  // over.
  for (int i = 0; i <= steps; ++i) {
    if (appsup_CheckAbort()) return Status::Aborted;
    std::vector<Vec3> points;
    for (const double share : shares) points.push_back(Lerp(curves.a.At(share), curves.b.At(share), double(i) / steps));
    passes.push_back(guided_PassThrough(points));
  }
  return Status::Ok;
}

Status PlanAcross(const CurvePair &curves, const PathRun &run, PlannedPasses &passes) {
  int steps = 0;
  // The longer curve decides, so that the strokes aren't too far apart on either.
  QX_TRY(guided_CountSteps(std::max(curves.a.length, curves.b.length), run, steps));
  // On a closed curve share 1 is the place of share 0 again, so that stroke is left out: 8 steps
  // give 8 passes, but 9 on open curves.
  for (int i = 0; i < (curves.a.closed ? steps : steps + 1); ++i) {
    passes.push_back(guided_PassThrough({{curves.a.At(double(i) / steps), curves.b.At(double(i) / steps)}}));
  }
  return Status::Ok;
}

Status MachineBetween(PathRun &run) {
  TraceList curves;
  QX_TRY(guided_PrepareCurves(run, curves));
  if (bslist_Count(curves) != 2) return Status::TwoRegionsNeeded;
  Trace &a = *bslist_GetFirst(curves)->trace, &b = *bslist_GetLast(curves)->trace;
  QX_TRY(CheckPair(a, b));
  QX_TRY(path_SetStepover(run));
  const CurvePair pair = path_PairCurves(a, b);
  PlannedPasses passes;
  QX_TRY(run.cut.curveCut() == CurveCut::Across ? PlanAcross(pair, run, passes) : PlanAlong(pair, run, passes));
  guided_Alternate(run, passes);
  QX_TRY(guided_Cut(run, std::move(passes)));
  return path_LinkRun(true, run);
}

}  // namespace

Status path_Between2CurvesMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Between 2 Curves Machining", job, RegionNeed::Curve, toolpath, MachineBetween);
}
