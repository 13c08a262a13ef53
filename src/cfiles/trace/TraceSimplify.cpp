#include "cfiles/trace/TraceSimplify.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceElement.h"

namespace {

constexpr int kLeastPointsToSmooth = 4;

// The points dropped since the last one that stays, and whether a longer line from there would still hold them all.
// Measuring them again for each new end would make a straight run quadratic, so it keeps how far they are from one
// ray, and measures only when that does not settle the question.
class DroppedRun {
 public:
  explicit DroppedRun(double allowed) : tolerance(allowed) {}

  void Restart(const Vec3 &kept) {
    origin = kept;
    points.clear();
    AimAt(kept);
  }

  void Add(const Vec3 &point) {
    points.push_back(point);
    Measure(point);
  }

  bool Fits(const Vec3 &end) {
    if (points.empty() || SurelyFits(end)) return true;
    AimAt(end);
    return std::ranges::all_of(points, [&](const Vec3 &point) { return Holds(point, end); });
  }

  bool Holds(const Vec3 &point, const Vec3 &end) const {
    return cv_ClosestPointOnSegment(point, origin, end).distance <= tolerance;
  }

 private:
  // Turning the ray towards the end moves it, near the points, by no more than their reach times the turn.
  bool SurelyFits(const Vec3 &end) const {
    const double length = Distance(origin, end), rounding = 2 * kZeroTolerance * (length + Length(origin));
    const double turn = Distance(direction, UnitOrZero(end - origin));
    return reach <= length && offRay + reach * turn + rounding <= tolerance;
  }

  void AimAt(const Vec3 &end) {
    direction = UnitOrZero(end - origin);
    reach = offRay = 0;
    for (const Vec3 &point : points) Measure(point);
  }

  void Measure(const Vec3 &point) {
    const Vec3 offset = point - origin;
    reach = std::max(reach, Length(offset));
    offRay = std::max(offRay, Distance(offset, direction * std::max(Dot(offset, direction), 0.0)));
  }

  double tolerance;
  Vec3 origin, direction;
  std::vector<Vec3> points;
  double reach = 0, offRay = 0;  // the largest distance of a point from the origin, and from the ray
};

class Simplifier {
 public:
  Simplifier(double allowed, const RemovalFilter &filter, Trace &simplified)
      : tolerance(allowed), mayRemove(filter), trace(simplified), run(allowed) {}

  void Run() {
    Keep(trace.used.head);
    while (!IsLast(kept) && !IsLast(kept->next)) {
      TraceNode *next = kept->next;
      if (next->data.IsArcInterior()) {
        JudgeLeadingCurve();
      } else if (next->next->data.IsArcInterior()) {
        JudgeCurve(next);
      } else if (!Drop(next)) {
        Keep(next);
      }
    }
  }

 private:
  bool IsLast(const TraceNode *node) const { return node->next == trace.used.head; }

  void Keep(TraceNode *node) {
    kept = node;
    run.Restart(node->data.position);
  }

  // The line from `kept` goes on past the node, if it can.
  bool Drop(TraceNode *node) {
    const TracePoint &point = node->data, &following = node->next->data;
    if (!run.Holds(point.position, following.position) || !run.Fits(following.position)) return false;
    if (mayRemove && !mayRemove(point, kept->data, following)) return false;
    run.Add(point.position);
    ring_RemoveNode(node, trace);
    return true;
  }

  static bool DefinesCircle(const TraceElement &curve) {
    Arc arc;
    CoordFrame frame;
    return cvArc_Through3Points(curve.Position(0), curve.Position(1), curve.Position(2), arc, frame) == Status::Ok &&
           arc.radius > kZeroTolerance;
  }

  bool IsFlatArc(const TraceElement &curve) const {
    return curve.kind == ElementKind::Arc &&
           cv_ClosestPointOnSegment(trace_ElementMidpoint(curve), curve.Start(), curve.End()).distance <= tolerance;
  }

  // Kind None where the trace ends inside it.
  TraceElement CurveFrom(TraceNode *start) const {
    TraceElement curve;
    return trace_NextElement(trace, start, curve) ? curve : TraceElement{};
  }

  // An arc or circle that becomes a line here keeps both its ends.
  void JudgeCurve(TraceNode *start) {
    const TraceElement curve = CurveFrom(start);
    if (!curve.IsCurved()) return Keep(trace.used.head->prev);
    if (!DefinesCircle(curve) || IsFlatArc(curve)) {
      while (start->next != curve.endNode) ring_RemoveNode(start->next, trace);
    }
    Keep(curve.endNode);
  }

  // A flat arc that starts at `kept` may begin a straight run.
  void JudgeLeadingCurve() {
    const TraceElement curve = CurveFrom(kept);
    if (!IsFlatArc(curve)) return JudgeCurve(kept);
    if (Drop(kept->next)) return;
    if (DefinesCircle(curve)) return Keep(curve.endNode);
    JudgeCurve(kept);
  }

  double tolerance;
  const RemovalFilter &mayRemove;
  Trace &trace;
  TraceNode *kept = nullptr;  // the last point known to stay
  DroppedRun run;
};

}  // namespace

void trace_Simplify(double tolerance, const RemovalFilter &mayRemove, Trace &trace) {
  if (!trace.empty()) Simplifier(tolerance, mayRemove, trace).Run();
}

void trace_SimplifyTraceList(double tolerance, const RemovalFilter &mayRemove, TraceList &list) {
  bslist_RemoveIf([](const TraceListNode &node) { return !node.trace || node.trace->empty(); }, list);
  for (TraceListNode &node : list) trace_Simplify(tolerance, mayRemove, *node.trace);
  trace_MarkListChanged(list);
}

Owned<Trace> trace_SmoothOnce(const Trace &trace) {
  Owned<Trace> smoothed = trace_Copy(trace);
  if (ring_Count(trace) < kLeastPointsToSmooth) return smoothed;
  Vec3 previous = trace_FirstPosition(trace);
  for (TracePoint &point : *smoothed)
    point.position = Midpoint(std::exchange(previous, point.position), point.position);
  ring_Append(*smoothed, trace.back());
  return smoothed;
}

void trace_SmoothByMidpoints(Owned<Trace> &trace) {
  if (trace && ring_Count(*trace) >= kLeastPointsToSmooth) trace = trace_SmoothOnce(*trace_SmoothOnce(*trace));
}
