/*
 * Measures how far points and other traces are from a trace. The nearest place to a point comes
 * from trying each element in turn, and the side of the point from the trace's direction at that
 * place, where a corner needs the directions of both neighbours. For two traces, the elements of
 * the second go into a box index, and the best distance so far limits which of them are compared
 * with each element of the first.
 */
#include "cfiles/trace/near/TraceDistance.h"

#include <vector>

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/cvArcDistance.h"

namespace {

// The fit passed in decides whether nearness is measured from above or in space. Only a strictly
// smaller distance replaces the best, so the first of equally near elements stays.
template <class Fit>
TraceFoot FindClosest(const Vec3 &point, const Trace &trace, Fit &&fit) {
  TraceFoot best;
  for (const TraceElement &element : trace_Elements(trace)) {
    const Foot foot = fit(element).ClosestPoint(point);
    if (foot.distance < best.distance) best = {foot.point, foot.distance, foot.t, element};
  }
  return best;
}

// Seen from above, of the first element from a node on that has a direction there; zero when none has.
Vec3 DirectionLeaving(const Trace &trace, TraceNode *node) {
  for (const TraceElement &element : trace_Elements(trace, node)) {
    const Vec3 tangent = trace_FitElementXY(element).Evaluate(0).tangent;
    if (tangent != Vec3{}) return tangent;
  }
  return {};
}

// The same for the last element before a node; null stands for the end of the trace.
Vec3 DirectionArriving(const Trace &trace, TraceNode *node) {
  for (TraceElement element; trace_PrevElement(trace, node, element);) {
    const Vec3 tangent = trace_FitElementXY(element).Evaluate(1).tangent;
    if (tangent != Vec3{}) return tangent;
  }
  return {};
}

// Between the two directions at a joint: beyond a sharp corner, either of them alone has points on its wrong side.
Vec3 DirectionAtJoint(const Trace &trace, TraceNode *node) {
  Vec3 arriving = DirectionArriving(trace, node), leaving = DirectionLeaving(trace, node);
  // At the two ends of a closed trace one of the directions is missing, so it is taken from the
  // other end, as at any other corner.
  if (trace_IsClosedXY(trace)) {
    if (arriving == Vec3{}) arriving = DirectionArriving(trace, nullptr);
    if (leaving == Vec3{}) leaving = DirectionLeaving(trace, nullptr);
  }
  const Vec3 between = UnitOrZero(arriving + leaving, kTouchTolerance);
  // The sum is zero where the trace turns straight back, and then the arriving direction has to
  // do. At the start of an open trace nothing arrives, so the sum is the leaving direction alone.
  // Unit directions (1, 0) and (0, 1) give about (0.71, 0.71).
  return between == Vec3{} ? arriving : between;
}

Vec3 DirectionAt(const TraceFoot &foot, const Trace &trace) {
  if (foot.parameter == 0) return DirectionAtJoint(trace, foot.element.startNode);
  if (foot.parameter == 1) return DirectionAtJoint(trace, foot.element.endNode);
  return trace_FitElementXY(foot.element).Evaluate(foot.parameter).tangent;
}

// The elements that take part in an approach, each fitted once.
struct Pieces {
  // The three vectors run in parallel: one place means the same element in each, and the numbers
  // that the box index hands out are places in them.
  std::vector<TraceElement> elements;
  std::vector<FittedCurveXY> curves;
  std::vector<BoundingBox> boxes;

  explicit Pieces(const Trace &trace) {
    for (const TraceElement &element : trace_Elements(trace)) {
      // Written as a negation so that a length that is not a number is skipped too.
      if (!(trace_ElementLength(element) >= kPointTolerance)) continue;
      elements.push_back(element);
      curves.push_back(trace_FitElementXY(element));
      boxes.push_back(curves.back().Box());
    }
  }
};

// No two points in the boxes can be nearer than this. An axis on which they overlap adds nothing;
// gaps of 3 in x and 4 in y give 5.
double GapBetween(const BoundingBox &box, const BoxIndex::Rect &rect) {
  return LengthXY({std::max({0.0, rect.minX - box.max.x, box.min.x - rect.maxX}),
                   std::max({0.0, rect.minY - box.max.y, box.min.y - rect.maxY})});
}

}  // namespace

TraceFoot trace_FindClosestElement(const Vec3 &point, const Trace &trace) {
  return FindClosest(point, trace, trace_FitElementXY);
}

TraceFoot trace_FindClosestPoint(const Vec3 &point, const Trace &trace) {
  return FindClosest(point, trace, trace_FitElement);
}

int trace_SideOfPoint(const Vec3 &point, const Trace &trace) {
  const TraceFoot foot = trace_FindClosestElement(point, trace);
  if (foot.element.kind == ElementKind::None || foot.distance <= kZeroTolerance) return 0;
  // The cross product is positive to the left: for a trace running along +x and a point above it,
  // (1, 0) and (0, 1) give 1.
  const double sine = CrossXY(DirectionAt(foot, trace), UnitOrZero(InXY(point - foot.point), kZeroTolerance));
  return bs_IsEqual(sine, 0) ? 0 : sine > 0 ? 1 : -1;
}

ClosestEnds trace_ClosestEnds(const Trace &a, const Trace &b) {
  const Vec3 &startA = trace_FirstPosition(a), &endA = trace_LastPosition(a);
  const Vec3 &startB = trace_FirstPosition(b), &endB = trace_LastPosition(b);
  // std::min returns the first of equal values, so the order of this list decides between equally
  // near ends, with EndToStart preferred.
  return std::min<ClosestEnds>({{EndPair::EndToStart, Distance(endA, startB)},
                                {EndPair::EndToEnd, Distance(endA, endB)},
                                {EndPair::StartToStart, Distance(startA, startB)},
                                {EndPair::StartToEnd, Distance(startA, endB)}},
                               [](const ClosestEnds &p, const ClosestEnds &q) { return p.distance < q.distance; });
}

PointPair trace_ElementDistance(const TraceElement &a, const TraceElement &b) {
  return cvArc_ClosestPointsOfCurves(trace_FitElementXY(a), trace_FitElementXY(b));
}

TraceApproach trace_ClosestApproach(const Trace &a, const Trace &b) {
  const Pieces first(a), second(b);
  const BoxIndex index(second.boxes);
  TraceApproach best;
  for (std::size_t i = 0; i < first.elements.size(); ++i) {
    const auto mayBeNearer = [&](const BoxIndex::Rect &rect) {
      // Reads the best distance anew for each box, so the search narrows as it goes. Equal
      // distances and a small slack must pass, or a pair that is just as near but earlier would
      // never be compared.
      return GapBetween(first.boxes[i], rect) - kPointTolerance <= best.distance;
    };
    index.Search(mayBeNearer, [&](int k) {
      const PointPair pair = cvArc_ClosestPointsOfCurves(first.curves[i], second.curves[k]);
      // The index meets the elements in any order.
      const bool earlierOfEquals = pair.distance == best.distance && best.element1.index == first.elements[i].index &&
                                   second.elements[k].index < best.element2.index;
      // The outer loop already takes the first trace in order, so ties need settling only among
      // partners of one element: if element 5 was met before an equally near element 3, then 3
      // replaces it.
      if (pair.distance < best.distance || earlierOfEquals) best = {pair, first.elements[i], second.elements[k]};
    });
  }
  return best;
}
