#include "cfiles/cad/CADOutline.h"

#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/trace/TRACEArcFit.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

constexpr double kInLineShare = 0.01;  // of the tolerance

bool IsCircle(const Trace &trace) {
  return trace_CountElements(trace) == 1 && (*trace_Elements(trace)).kind == ElementKind::Circle;
}

Owned<Trace> FittedWithin(const ArcFitLimits &limits, const Trace &outline) {
  Owned<Trace> fitted = trace_Copy(outline);
  TRACEArcFit_FitTrace(limits, *fitted);
  return fitted;
}

// The outline as lines and arcs. Best is a fit that relies on exact corners: those of a straight edge and of an arc
// beside it lie on no common circle, however short the edge is. But corners may be less exact, and free curves have no
// arcs. Then that fit falls to pieces, and a looser one is taken.
Owned<Trace> Fitted(double tolerance, const Trace &outline) {
  constexpr double kRimShare = 0.5, kExactShare = 0.1, kLineRatio = 1.5, kMostPieces = 1.5, kFewPieces = 8;
  ArcFitLimits limits{.tolerance = tolerance, .minArcLength = 2 * tolerance, .pointTolerance = kRimShare * tolerance};
  if (Owned<Trace> rim = FittedWithin(limits, outline); IsCircle(*rim)) return rim;
  limits.pointTolerance = 0;
  limits.lineRatio = kLineRatio;
  Owned<Trace> loose = FittedWithin(limits, outline);
  limits.pointTolerance = kExactShare * tolerance;
  Owned<Trace> exact = FittedWithin(limits, outline);
  const double mostPieces = kFewPieces + kMostPieces * trace_CountElements(*loose);
  return trace_CountElements(*exact) <= mostPieces ? std::move(exact) : std::move(loose);
}

bool BeginsInLine(double tolerance, const Trace &loop) {
  const TraceNode *const start = loop.used.head, *const last = start->prev;
  return cv_ClosestPointOnSegment(start->data.position, last->prev->data.position, start->next->data.position)
             .distance <= tolerance;
}

// The loop, begun with its longest side, and without its old start where that lies in line.
Owned<Trace> BegunAtCorner(bool isStartInLine, const Trace &loop) {
  std::vector<TracePoint> points(loop.begin(), loop.end());
  points.pop_back();
  if (isStartInLine) points.erase(points.begin());
  const auto sideFrom = [&](const TracePoint &point) {
    const TracePoint &next = &point == &points.back() ? points.front() : *(&point + 1);
    return Distance(point.position, next.position);
  };
  std::ranges::rotate(points, std::ranges::max_element(points, {}, sideFrom));
  points.push_back(points.front());
  Owned<Trace> begun = ring_Create<TracePoint>();
  for (const TracePoint &point : points) ring_Append(*begun, point);
  return begun;
}

}  // namespace

void CADOutline_Fit(double tolerance, Owned<Trace> &outline) {
  constexpr int kFewestPoints = 5;
  if (CheckCoplanarity_PlanarKind(*outline).kind != PlanarKind::Planar) return;
  const double inLine = kInLineShare * tolerance;
  trace_Simplify(inLine, *outline);
  Owned<Trace> fitted = Fitted(tolerance, *outline);
  if (trace_IsClosed(*outline) && ring_Count(*outline) >= kFewestPoints) {
    // An outline that begins within an arc would have two of it.
    const bool isStartInLine = BeginsInLine(inLine, *outline);
    Owned<Trace> begun = Fitted(tolerance, *BegunAtCorner(isStartInLine, *outline));
    const bool isSimpler = trace_CountElements(*begun) + isStartInLine < trace_CountElements(*fitted);
    if (isSimpler || IsCircle(*begun)) fitted = std::move(begun);
  }
  outline = std::move(fitted);
}
