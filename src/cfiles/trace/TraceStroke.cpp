/*
 * Replaces arcs and circles by short lines, places points at equal steps along a trace, and works
 * out normals at the ends of elements. Stroking computes just the points between the ends of a
 * curve, so the element's own end positions stay exact, whether the result is a new trace or an
 * edit in place. Resampling strokes any arcs first and then walks the resulting polyline. New
 * points take their other fields from a model point and lose the arc interior flag, so that they
 * read as corners.
 */
#include "cfiles/trace/TraceStroke.h"

#include <climits>

#include "cfiles/curves/cvArcStroke.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// The points between the ends of an arc or circle; none where its points define no curve.
ElemArray<Vec3> InnerStrokePoints(double tolerance, const TraceElement &element) {
  ElemArray<Vec3> points;
  const auto stroke =
      element.kind == ElementKind::Circle ? cvArc_StrokeCircleThrough3Points : cvArc_StrokeThrough3Points;
  if (stroke(tolerance, element.Position(0), element.Position(1), element.Position(2), points) != Status::Ok) return {};
  // The stroker delivers the ends as well; callers already have those from the element itself.
  array_Truncate(points, points.size() - 1);
  array_RemoveAt(points, 0);
  return points;
}

TracePoint MovedTo(const Vec3 &position, TracePoint point) {
  point.flags &= ~kPointArcInterior;
  point.position = position;
  return point;
}

// Hands out the points at equal steps along a polyline; one that nearly falls on a corner is that corner.
class StepWalker {
 public:
  explicit StepWalker(const Trace &walked)
      : polyline(walked), here(trace_FirstPosition(walked)), ahead(bslist_Next(walked.used.head, walked.used)) {}

  // Distance adds up over corners until the step is used up. Once the polyline runs out, `ahead`
  // is null and further calls return its last point.
  Vec3 Step(double step) {
    for (double walked = 0; ahead;) {
      const double rest = Distance(here, ahead->data.position);
      // For a step of 5 with corners after 3 and another 4, the first pass leaves `walked` at 3,
      // and the second stops at (5 - 3) / 4 = 0.5 of the next line.
      if (rest > kZeroTolerance && walked + rest > step)
        return here = Lerp(here, ahead->data.position, (step - walked) / rest);
      walked += rest;
      here = ahead->data.position;
      ahead = bslist_Next(ahead, polyline.used);
      // Stopping on the corner avoids a tiny line beside it. A line without length cannot end the
      // step, or doubled points could stop the walker where it stands.
      if (rest > kZeroTolerance && bs_IsEqualTol(walked, step, kPointTolerance)) break;
    }
    return here;
  }

 private:
  const Trace &polyline;
  Vec3 here;
  const TraceNode *ahead;
};

Vec3 UnitXY(const Vec3 &v) { return UnitOrZero(InXY(v), kZeroTolerance); }

EndNormals WithTangents(const Vec3 &startNormal, const Vec3 &endNormal) {
  return {startNormal, endNormal, RightOf(startNormal), RightOf(endNormal)};
}

}  // namespace

Owned<Trace> trace_StrokeArcs(double tolerance, const Trace &trace) {
  Owned<Trace> polyline = ring_Create<TracePoint>();
  for (const TraceElement &element : trace_Elements(trace)) {
    const auto append = [&](const Vec3 &position) { ring_Append(*polyline, MovedTo(position, *element.points[0])); };
    // Later elements begin where the one before ended, so only the first adds its start.
    if (polyline->empty()) append(element.Start());
    if (element.IsCurved()) std::ranges::for_each(InnerStrokePoints(tolerance, element), append);
    append(element.End());
  }
  // A trace of a single point yields no element, but its point is kept.
  if (polyline->empty() && !trace.empty()) ring_Append(*polyline, MovedTo(trace_FirstPosition(trace), trace.front()));
  return polyline;
}

void trace_StrokeArcsInList(double tolerance, TraceList &list) {
  for (TraceListNode &node : list) {
    // Traces without arcs keep their nodes.
    if (trace_HasArcs(*node.trace)) node.trace = trace_StrokeArcs(tolerance, *node.trace);
  }
  trace_MarkListChanged(list);
}

TraceList trace_StrokeArcsCopyList(double tolerance, const TraceList &list) {
  TraceList copies;
  for (const TraceListNode &node : list) {
    TraceListData &copy = *trace_AppendToList(trace_StrokeArcs(tolerance, *node.trace), copies);
    copy = node;
  }
  return copies;
}

Status trace_StrokeInProportion(double tolerance, const CurveStroker &stroke, Owned<Trace> &trace) {
  constexpr double kMostOfSize = 0.002;
  Owned<Trace> made;
  QX_TRY(stroke(tolerance, made));
  // The first stroke serves to measure the size. With a box diagonal of 100 the limit is 0.2, so a
  // tolerance of 1 leads to a second, finer stroke; with 1000 it is 2 and the first result stands.
  const double ofSize = std::max(kMostOfSize * Length(bbox_Size(trace_GetTightBox(*made))), kPointTolerance);
  if (ofSize < tolerance) QX_TRY(stroke(ofSize, made));
  trace = std::move(made);
  return Status::Ok;
}

void trace_StrokeElement(double tolerance, const TraceElement &element, Trace &trace) {
  if (!element.IsCurved()) return;
  // Computed before the old interior nodes go, since those define the curve. Where they define
  // none, the list is empty and a line between the ends remains.
  const ElemArray<Vec3> positions = InnerStrokePoints(tolerance, element);
  TraceNode *last = element.startNode;
  while (last->next != element.endNode) ring_RemoveNode(last->next, trace);
  for (const Vec3 &position : positions) last = ring_InsertAfter(last, trace, MovedTo(position, *element.points[0]));
}

Status trace_StrokeArcsWithNormals(double tolerance, Trace &trace) {
  for (const TraceElement &element : trace_Elements(trace)) {
    if (!element.IsCurved()) continue;
    Arc arc;
    CoordFrame frame;
    // The centre is needed after stroking, which removes the points it is found from. A failure
    // returns midway, with earlier elements already stroked.
    QX_TRY(cvArc_Through3Points(element.Position(0), element.Position(1), element.Position(2), arc, frame));
    trace_StrokeElement(tolerance, element, trace);
    // The end nodes keep the vectors they have; the new points between them get unit vectors
    // pointing away from the centre.
    for (TraceNode *node = element.startNode->next; node != element.endNode; node = node->next) {
      node->data.vector = UnitOrZero(node->data.position - ToWorld(frame, arc.centre), kZeroTolerance);
    }
  }
  return Status::Ok;
}

Status trace_Resample(const Trace &trace, std::optional<double> maxLength, std::optional<int> count,
                      Owned<Trace> &result) {
  if (trace.empty() || (!maxLength && !count) || (count && *count < 0)) return Status::BadArgument;
  // Written as a negation so that NaN is refused too.
  if (maxLength && !(*maxLength > kZeroTolerance)) return Status::BadArgument;
  const Owned<Trace> stroked =
      trace_HasArcs(trace) ? trace_StrokeArcs(bs_GetTolerance(Tolerance::General), trace) : nullptr;
  const Trace &polyline = stroked ? *stroked : trace;
  const double length = trace_GetLength(polyline);
  // A length of 10 with at most 3 gives 4 steps of 2.5; an exact 9 also gives 4, of 2.25.
  // `maxLength` wins when both are given.
  const double steps = maxLength ? std::trunc(length / *maxLength) + 1 : *count;
  // Compared as a double, before the int loop counter could overflow.
  if (!(steps <= INT_MAX)) return Status::BadArgument;

  Owned<Trace> resampled = ring_Create<TracePoint>();
  // Both ends are copied from the original trace with all their fields, so even a count of 0 or 1
  // gives two points.
  ring_Append(*resampled, trace.front());
  StepWalker walker(polyline);
  const TracePoint &model = polyline.used.head->next->data;
  for (int i = 1; i < steps; ++i) ring_Append(*resampled, MovedTo(walker.Step(length / steps), model));
  ring_Append(*resampled, trace.back());
  result = std::move(resampled);
  return Status::Ok;
}

EndNormals trace_ElementEndNormals(const TraceElement &element) {
  if (element.kind == ElementKind::Line) {
    const Vec3 normal = LeftOf(UnitXY(element.End() - element.Start()));
    return WithTangents(normal, normal);
  }
  if (!element.IsCurved()) return {};
  const FittedCurve curve = trace_FitElement(element);
  if (curve.straight) return {};
  // Keeps the normal on the left of the direction of travel, as for lines: towards the centre when
  // counterclockwise from above, away from it when clockwise.
  const double side = cvArc_IsNormalDown(curve.frame) ? -1 : 1;
  return WithTangents(side * UnitXY(curve.Centre() - curve.start), side * UnitXY(curve.Centre() - curve.end));
}

void trace_AppendElementWithNormals(const TraceElement &element, const Vec3 &startNormal, const Vec3 &endNormal,
                                    Owned<Trace> &trace) {
  if (element.kind == ElementKind::None) return;
  if (!trace) trace = ring_Create<TracePoint>();
  // The normals are written into the element's own nodes, so the source trace changes too, and the
  // copies below take them along.
  element.endNode->data.vector = endNormal;
  element.startNode->data.vector = startNormal;
  for (const TraceNode *node = element.startNode;; node = node->next) {
    ring_Append(*trace, node->data);
    // Tested after appending, so both ends are included. A corner shared by two elements is thus
    // added twice, once with the normal of each.
    if (node == element.endNode) return;
  }
}
