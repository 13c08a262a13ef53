#include "cfiles/trace/regions/TraceRegions.h"

#include <algorithm>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceSplit.h"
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

void Flatten(Trace &trace) {
  const auto isLevel = [&](const TracePoint &point) { return point.position.z == trace_FirstPosition(trace).z; };
  if (!std::all_of(trace.begin(), trace.end(), isLevel)) trace_SetZ(trace_GetTightBox(trace).max.z, trace);
}

// May free the trace.
void Tidy(const PrepareOptions &options, Owned<Trace> &trace) {
  if (!options.keepHeights) Flatten(*trace);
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
