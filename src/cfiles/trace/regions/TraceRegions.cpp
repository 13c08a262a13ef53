#include "cfiles/trace/regions/TraceRegions.h"

#include <algorithm>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/chains/TraceLoops.h"

namespace {

// In either unit.
constexpr double kJoinTolerance = 0.001;

// Empty when the trace does not cross itself.
TraceList LoopsOf(const Trace &trace) {
  TraceList pieces = trace_SplitAtSelfIntersections(trace);
  tracegraph_ResolveLoops(kPointTolerance, TurnRule::Leftmost, pieces);
  return pieces;
}

struct LeastLoop {
  double length = 0, width = 0;  // on average
};

bool IsWorthKeeping(const LeastLoop &least, const Trace &loop) {
  double area = 0;
  const double length = trace_GetLength(loop);
  return length >= least.length && trace_GetArea(loop, area) == Status::Ok &&
         area >= std::max(Square(least.length), least.width * length / 2);
}

// The run through the ends of the trace counts as a loop if they are within `gap`.
void ResolveIntoLoops(const LeastLoop &least, double gap, Owned<Trace> &trace, TraceList &loops) {
  TraceList found = LoopsOf(*trace);
  trace_SnapCloseTraceList(2 * kPointTolerance, found);  // each end may lie a tolerance away from their vertex
  trace_SnapClose3DTraceList(gap, found);
  bslist_RemoveIf([&](const TraceListNode &loop) { return !IsWorthKeeping(least, *loop.trace); }, found);
  if (found.empty()) trace_AppendToList(std::move(trace), found);
  bslist_AppendList(std::move(found), loops);
}

// Whether an arc, seen from above, is another than its points make there. An upright one counts as the line between its
// ends.
bool IsTilted(const TraceElement &element) {
  constexpr int kPlaces = 32;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const FittedCurve curve = trace_FitElement(element);
  if (curve.straight || curve.arc.radius * std::abs(curve.frame.axes.z.z) <= tolerance) return false;
  const FittedCurveXY seen = trace_FitElementXY(element);
  for (int i = 1; i < kPlaces; ++i) {
    const Vec3 place = curve.PointAt(double(i) / kPlaces);
    if (DistanceXY(place, seen.ClosestPoint(place).point) > tolerance) return true;
  }
  return false;
}

// At how many places one element goes on as the last one ended, if `fit` tells how they run.
template <class Curve>
int CountSmoothJoints(Curve (*fit)(const TraceElement &), const Trace &trace) {
  constexpr double kSmooth = 0.001;  // radians
  int count = 0;
  Vec3 before = fit(trace_FindLastElement(0, trace)).Evaluate(1).tangent;
  for (const TraceElement &element : trace_Elements(trace)) {
    const Curve curve = fit(element);
    const Vec3 after = curve.Evaluate(0).tangent;
    count += Dot(before, after) > 0 && Length(Cross(before, after)) < kSmooth;
    before = curve.Evaluate(1).tangent;
  }
  return count;
}

// Replaces tilted arcs by lines, for no level arc goes where they do. The rim of an upright hole in a sloping face is
// no circle in space, so the arcs that were fitted to it there are loose ones. But seen from above they make the hole.
void StrokeTiltedArcs(Trace &trace) {
  if (CountSmoothJoints(trace_FitElementXY, trace) > CountSmoothJoints(trace_FitElement, trace)) return;
  for (const TraceElement &element : trace_Elements(trace)) {
    if (IsTilted(element)) trace_StrokeElement(bs_GetTolerance(Tolerance::General) / 4, element, trace);
  }
}

void LayFlat(const PrepareOptions &options, Trace &trace) {
  const auto isLevel = [&](const TracePoint &point) { return point.position.z == trace_FirstPosition(trace).z; };
  if (std::all_of(trace.begin(), trace.end(), isLevel)) return;
  if (options.keepHeights) {
    StrokeTiltedArcs(trace);
  } else {
    trace_LayFlat(trace_GetTightBox(trace).max.z, trace);  // where a tilted arc may have no point
  }
}

// May free the trace.
void Tidy(const PrepareOptions &options, Owned<Trace> &trace) {
  LayFlat(options, *trace);
  if (!options.keepEmptyElements) trace_RemoveDegenerateElements(trace);
}

Owned<Trace> RoundedCopy(const Trace &trace) {
  Owned<Trace> copy = trace_Copy(trace);
  trace_RoundCoordinates(*copy);
  return copy;
}

bool AreAllClosed(const TraceList &list) { return list.empty() || trace_AreAllClosedXY(list) == Status::Ok; }

// Makes loops of the pieces: first as they run, then, if that is not enough, in whatever direction they fit.
Status CloseUp(TraceList &pieces) {
  const double gap = bs_GetTolerance(Tolerance::General);
  tracegraph_ResolveLoops(kPointTolerance, TurnRule::Rightmost, pieces);
  trace_SnapCloseTraceList(gap, pieces);
  if (AreAllClosed(pieces)) return Status::Ok;
  QX_TRY(trace_JoinTracesInList(kJoinTolerance, pieces));
  trace_SnapCloseTraceList(gap, pieces);
  return Status::Ok;
}

// Doubles are told apart before they are simplified, which moves each copy in its own way.
TraceList TidyCopies(const PrepareOptions &options, const TraceList &list) {
  TraceList copies;
  for (const TraceListNode &node : list) {
    Owned<Trace> copy = RoundedCopy(*node.trace);
    Tidy(options, copy);
    if (copy) trace_AppendToList(std::move(copy), copies);
  }
  if (!options.keepOpen) trace_DropDoubles(options.doubles, copies);
  return copies;
}

Status PrepareOne(const PrepareOptions &options, double tolerance, Owned<Trace> curve, TraceList &result) {
  if (tolerance != 0) trace_Simplify(tolerance, *curve);

  TraceList work;
  if (options.keepSelfCrossings) {
    trace_AppendToList(std::move(curve), work);
  } else {
    const double general = bs_GetTolerance(Tolerance::General);
    ResolveIntoLoops({tolerance, tolerance != 0 ? general : 0}, std::max(general, kJoinTolerance), curve, work);
  }
  QX_TRY(CloseUp(work));
  bslist_AppendList(std::move(work), result);
  return Status::Ok;
}

}  // namespace

Status trace_PrepareRegions(const PrepareOptions &options, double tolerance, const TraceList &list,
                            TraceList &regions) {
  if (list.empty()) return Status::BadArgument;
  TraceList result;
  for (TraceListNode &node : TidyCopies(options, list)) {
    QX_TRY(PrepareOne(options, tolerance, std::move(node.trace), result));
  }
  // Closed curves that share a corner would else lose their places in the list.
  if (!AreAllClosed(result)) QX_TRY(CloseUp(result));
  trace_SnapCloseTraceList(options.keepOpen ? kPointTolerance : kJoinTolerance, result);
  if (!options.keepOpen && !AreAllClosed(result)) return Status::OpenLoop;

  for (TraceListNode &node : result) Tidy(options, node.trace);
  bslist_RemoveIf([](const TraceListNode &node) { return !node.trace; }, result);
  regions = std::move(result);
  return Status::Ok;
}

Status trace_PrepareCurves(double tolerance, const TraceList &list, TraceList &curves) {
  TraceList result;
  for (const TraceListNode &node : list) trace_AppendToList(RoundedCopy(*node.trace), result);
  if (tolerance != 0) trace_SimplifyTraceList(tolerance, result);
  QX_TRY(trace_JoinTracesInList(kJoinTolerance, result));
  curves = std::move(result);
  return Status::Ok;
}

void trace_LayFlat(double height, Trace &trace) {
  StrokeTiltedArcs(trace);
  trace_SetZ(height, trace);
}

void trace_ResolveSelfIntersections(double minLength, Owned<Trace> &trace, TraceList &loops) {
  ResolveIntoLoops({minLength}, 0, trace, loops);
}

void trace_KeepLongestLoop(Owned<Trace> &trace) {
  double longest = -DBL_MAX;
  for (TraceListNode &loop : LoopsOf(*trace)) {
    const double length = trace_GetLength(*loop.trace);
    if (length <= longest) continue;
    longest = length;
    trace = std::move(loop.trace);
  }
}

void trace_KeepLongestLoopInList(TraceList &list) {
  for (TraceListNode &node : list) trace_KeepLongestLoop(node.trace);
  trace_MarkListChanged(list);
}
