/*
 * Groups the points of a ring into elements: a start, up to two interior points and an end, at
 * which the next one starts. The walks in both directions read through ElementFrom, which tells
 * the kind by counting interior points; they stop at the ring's last or first node, as the ring
 * itself has no end. Length, middle and quadrant points of a curved element come from a curve
 * fitted through its points. The area and centroid terms take an element as its chord plus the
 * piece between chord and curve.
 */
#include "cfiles/trace/TraceElement.h"

namespace {

constexpr int kMaxInteriorPoints = 2;

// Interior points are passed over up to `stop`, the end of the trace.
TraceElement ElementFrom(TraceNode *start, const TraceNode *stop) {
  constexpr ElementKind kByInteriorPoints[] = {ElementKind::Line, ElementKind::Arc, ElementKind::Circle};
  TraceElement element{.startNode = start, .endNode = start->next, .points = {&start->data}};
  int interior = 0;
  for (; interior < kMaxInteriorPoints && element.endNode->data.IsArcInterior();
       element.endNode = element.endNode->next) {
    // The last node is an interior point here, so the arc has no end; kind None ends the walk
    // instead of taking the first node for it.
    if (element.endNode == stop) return {};
    element.points[++interior] = &element.endNode->data;
  }
  element.points[interior + 1] = &element.endNode->data;
  element.kind = element.endNode == start && interior == 0 ? ElementKind::Point : kByInteriorPoints[interior];
  return element;
}

// The start of the element of which the node is the start or an interior point.
TraceNode *BackToStart(TraceNode *node, const TraceNode *stop) {
  // The bound keeps a ring of interior points from being circled for ever when there is no stop.
  for (int i = 0; i < kMaxInteriorPoints && node != stop && node->data.IsArcInterior(); ++i) node = node->prev;
  return node;
}

// trace_PrevElement without the index.
bool StepBack(const Trace &trace, TraceNode *&cursor, TraceElement &element) {
  TraceNode *first = trace.used.head;
  if (!first || cursor == first) return false;
  // Without a cursor the walk starts at the last node, or at the start of an unfinished arc there.
  // If that leads back to the first of several nodes, no element is complete.
  const TraceNode *end = cursor ? cursor : BackToStart(first->prev, first);
  if (end == first && first->next != first) return false;
  const TraceElement found = ElementFrom(BackToStart(end->prev, first), first->prev);
  if (found.kind == ElementKind::None) return false;
  element = found;
  cursor = found.startNode;
  return true;
}

TraceElement FindElement(double minLength, const Trace &trace, TraceNode *from) {
  for (const TraceElement &element : trace_Elements(trace, from)) {
    if (trace_ElementLength(element) >= minLength) return element;
  }
  return {};
}

template <class Curve>
Curve Fit(const TraceElement &element) {
  if (!element.IsCurved()) return {element.Start(), element.End()};
  return {element.Span(), element.Position(0), element.Position(1), element.Position(2)};
}

FittedCurve FitPoints(const TracePoint &p1, const TracePoint &p2, const TracePoint &p3) {
  return {p3.IsArcInterior() ? ArcSpan::Circle : ArcSpan::Arc, p1.position, p2.position, p3.position};
}

ElemArray<Vec3> QuadrantPoints(const FittedCurve &curve) {
  ElemArray<Vec3> points;
  for (const double angle : {0.0, kPi / 2, kPi, 3 * kPi / 2}) {
    if (curve.straight || !cv_IsInRange(cvArc_ParamAtAngle(curve.arc, angle))) continue;
    array_Append(ToWorld(curve.frame, cvArc_PointAtAngle(curve.arc, angle)), points);
  }
  return points;
}

// angle - sin(angle), which for a small angle only its series can tell.
double AngleLessSine(double angle) {
  constexpr double kSmallAngle = 0.1;
  // At an angle of 0.001 the difference is about 1.7e-10, and subtracting would lose some six
  // digits; the series a^3/6 - a^5/120 + ... keeps them. The angle must not be negative, for a
  // large one would then go to the series too.
  if (angle > kSmallAngle) return angle - std::sin(angle);
  double sum = 0, term = -angle;
  for (int power = 3; power <= 11; power += 2) {
    term *= -Square(angle) / ((power - 1) * power);
    sum += term;
  }
  return sum;
}

// The piece between an element and its chord, seen from above.
struct Bulge {
  double area = 0;  // positive when the arc runs counter-clockwise
  Vec3 centroid;
};

Bulge BulgeOf(const TraceElement &element) {
  if (!element.IsCurved()) return {};
  const FittedCurve curve = trace_FitElement(element);
  if (curve.straight) return {};
  const double sweep = curve.Sweep(), excess = AngleLessSine(sweep);
  // Distance of the piece's centroid from the centre, in radii: for a half circle 4 / (3 pi),
  // about 0.42; for a full circle the sine is 0 and the centroid is the centre.
  const double shareOfRadius = 4 * std::pow(std::sin(sweep / 2), 3) / (3 * excess);
  // The z of the frame's axis turns the area into that seen from above and gives it its sign: a
  // flat clockwise arc has -1.
  return {Square(curve.arc.radius) * excess / 2 * curve.frame.axes.z.z,
          Lerp(curve.Centre(), curve.PointAt(0.5), shareOfRadius)};
}

}  // namespace

bool trace_NextElement(const Trace &trace, TraceNode *&cursor, TraceElement &element) {
  TraceNode *first = trace.used.head;
  if (!first || cursor == first->prev) return false;
  TraceElement found = ElementFrom(cursor ? cursor : first, first->prev);
  if (found.kind == ElementKind::None) return false;
  found.index = cursor ? element.index + 1 : 0;
  element = found;
  cursor = found.endNode;
  return true;
}

bool trace_PrevElement(const Trace &trace, TraceNode *&cursor, TraceElement &element) {
  // With five elements the first call gives index 4, and each further call goes down from the
  // index handed in.
  const int after = cursor ? element.index : trace_CountElements(trace);
  if (!StepBack(trace, cursor, element)) return false;
  element.index = after - 1;
  return true;
}

int trace_CountElements(const Trace &trace) {
  int count = 0;
  for (const TraceElement &element : trace_Elements(trace)) count = element.index + 1;
  return count;
}

bool trace_HasArcs(const Trace &trace) {
  for (const TraceElement &element : trace_Elements(trace)) {
    if (element.IsCurved()) return true;
  }
  return false;
}

TraceElement trace_ElementAtNode(TraceNode *node) {
  // No trace is at hand to tell where the ring begins, so both walks may pass between its last
  // node and its first.
  TraceElement element = ElementFrom(BackToStart(node, nullptr), nullptr);
  if (element.kind == ElementKind::Point) element.kind = ElementKind::Line;
  return element;
}

Status trace_FirstElementAtLeast(double minLength, const Trace &trace, TraceElement &element) {
  element = FindElement(minLength, trace, nullptr);
  return element.kind == ElementKind::None ? Status::BadArgument : Status::Ok;
}

Status trace_LastElementAtLeast(double minLength, const Trace &trace, TraceElement &element) {
  for (TraceNode *cursor = nullptr; trace_PrevElement(trace, cursor, element);) {
    if (trace_ElementLength(element) >= minLength) return Status::Ok;
  }
  // The walk has left the last element it tried here.
  element = {};
  return Status::BadArgument;
}

TraceElement trace_FindLastElement(double minLength, const Trace &trace) {
  TraceElement element;
  for (TraceNode *cursor = nullptr; StepBack(trace, cursor, element);) {
    if (trace_ElementLength(element) >= minLength) return element;
  }
  return {};
}

bool trace_IsNextElement(double minLength, const Trace &trace, const TraceElement &after,
                         const TraceElement &candidate) {
  // The search does not pass from the last node on to the first, so nothing follows the last
  // element, even of a closed trace.
  const TraceElement next = FindElement(minLength, trace, after.endNode);
  return next.kind != ElementKind::None && trace_ElementsEqual(next, candidate);
}

bool trace_ElementsEqual(const TraceElement &a, const TraceElement &b) {
  return a.kind == b.kind && a.startNode == b.startNode && a.endNode == b.endNode;
}

FittedCurve trace_FitElement(const TraceElement &element) { return Fit<FittedCurve>(element); }
FittedCurveXY trace_FitElementXY(const TraceElement &element) { return Fit<FittedCurveXY>(element); }

double trace_ElementLength(const TraceElement &element) {
  if (element.IsCurved()) return trace_FitElement(element).Length();
  return element.kind == ElementKind::Line ? Distance(element.Start(), element.End()) : 0;
}

Vec3 trace_ElementMidpoint(const TraceElement &element) {
  return element.IsCurved() ? trace_FitElement(element).PointAt(0.5) : Midpoint(element.Start(), element.End());
}

BoundingBox trace_ElementBox(const TraceElement &element) {
  if (element.kind == ElementKind::Line) return cv_BoxOfTwoPoints(element.Start(), element.End());
  if (!element.IsCurved()) return {};
  return cvArc_BoxThrough3Points(element.Span(), element.Position(0), element.Position(1), element.Position(2));
}

ElemArray<Vec3> trace_ElementQuadrantPoints(const TraceElement &element) {
  return QuadrantPoints(trace_FitElement(element));
}

Status trace_ArcElementMidpoint(const TracePoint &p1, const TracePoint &p2, const TracePoint &p3, Vec3 &point) {
  if (!p2.IsArcInterior()) return Status::AlgorithmFailed;
  point = FitPoints(p1, p2, p3).PointAt(0.5);
  return Status::Ok;
}

Status trace_ArcQuadrantPoints(const TracePoint &p1, const TracePoint &p2, const TracePoint &p3,
                               ElemArray<Vec3> &points) {
  if (!p2.IsArcInterior()) return Status::AlgorithmFailed;
  points = QuadrantPoints(FitPoints(p1, p2, p3));
  return Status::Ok;
}

double trace_ArcAreaTerm(const TraceElement &element) {
  const Vec3 &a = element.Start(), &b = element.End();
  // Trapezoid between the chord and the y axis. For a counter-clockwise unit square from the
  // origin the sides give 0, 1, 0 and 0.
  return (b.y - a.y) * (a.x + b.x) / 2 + BulgeOf(element).area;
}

double trace_ArcShoelaceTerm(const TraceElement &element) {
  // The cross product is twice the area of the triangle with the origin, so the piece counts twice
  // too.
  return CrossXY(element.Start(), element.End()) + 2 * BulgeOf(element).area;
}

void trace_ArcCentroidTerms(const TraceElement &element, const Vec3 &apex, CentroidSums &sums) {
  const double triangle = CrossXY(element.Start() - apex, element.End() - apex);
  const Bulge bulge = BulgeOf(element);
  sums.area += triangle + 2 * bulge.area;
  // The moment is six times area times centroid. A triangle has half the cross product as its area
  // and its centroid at a third of the sum of its corners, so 6 / 2 / 3 leaves a factor of 1.
  sums.moment += InXY((apex + element.Start() + element.End()) * triangle + bulge.centroid * (6 * bulge.area));
}
