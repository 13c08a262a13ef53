/*
 * Extends, trims and explodes curves, the first two by reducing them to a flat problem. Both
 * choose a frame with PlaneOf, copy the curve into it, gather its crossings with flat copies of
 * the parallel boundaries, and map the result back to the world. Extending moves end nodes of the
 * flat copy, whereas trimming splits it and drops one piece. Either writes its output only as the
 * last step, so a failure leaves the caller's value as it was. Exploding needs no plane and reads
 * the curve directly.
 */
#include "cfiles/cad/CADTrace.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTracePlane.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/curves/cv.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr double kShortest = 1e-12;
constexpr double kReach = 1e6;  // of a line that looks for boundaries

// The direction of a planar span is its normal, but that of a straight one runs along the curve. A
// straight curve square to `up` therefore gets `up`, and other straight curves and points get the
// world's Z.
Vec3 NormalOf(const CurveSpan &span, const Vec3 &up) {
  if (span.kind == PlanarKind::Planar) return span.direction;
  return span.kind == PlanarKind::Straight && bs_IsEqualTol(Dot(span.direction, up), 0, kPointTolerance) ? up : kAxisZ;
}

// Holds for a normal that points straight down, too, so such a curve also keeps the world's frame.
bool IsLevel(const Vec3 &normal) { return LengthXY(normal) <= kZeroTolerance; }

// A level curve keeps the world's frame, so that none of its coordinates is rounded.
Status PlaneOf(const Trace &curve, const Vec3 &up, CoordFrame &plane) {
  const CurveSpan span = CheckCoplanarity_PlanarKind(curve);
  if (span.kind == PlanarKind::NotPlanar) return Status::NotPlanar;
  const Vec3 normal = NormalOf(span, up);
  plane = {};
  if (IsLevel(normal)) return Status::Ok;
  plane.origin = span.origin;
  return bs_FrameFromNormal(normal, plane.axes);
}

// Whether the curve is parallel to the plane. For a level plane any straight curve will do, as it crosses others as
// seen from above.
bool IsParallelTo(const CoordFrame &plane, const CurveSpan &span) {
  // The sign is dropped because parallel planes may have opposite normals. The cosine must be 1
  // for a planar span, whose direction is a normal, but 0 for a straight one, whose direction has
  // to lie in the plane.
  const double cosine = std::abs(Dot(span.direction, plane.axes.z));
  switch (span.kind) {
    case PlanarKind::NotPlanar: return false;
    case PlanarKind::Planar: return bs_IsEqualTol(cosine, 1, kPointTolerance);
    case PlanarKind::Straight: return IsLevel(plane.axes.z) || bs_IsEqualTol(cosine, 0, kPointTolerance);
    // A point fits into any plane; whether it is on the curve is left to the distance test in
    // CADTrace_CollectCrossings.
    case PlanarKind::Point: break;
  }
  return true;
}

// Where the boundaries, except `leftOut`, cross `flat`. Use only side A of the records, which is on `flat`: side B is
// on copies that are gone.
ElemArray<TraceIntersection> CADTrace_CollectCrossings(const Trace &leftOut, const Trace &flat, const CoordFrame &plane,
                                                       const Traces &boundaries) {
  ElemArray<TraceIntersection> records;
  BoundingBox box = trace_GetBoundingBox(flat);
  // Without the margin, rounding could rule out a boundary that only just touches the box.
  bbox_ExpandBy(box, kPointTolerance);
  for (const Trace *boundary : boundaries) {
    const CurveSpan span = CheckCoplanarity_PlanarKind(*boundary);
    // The curve is recognised by its address, so a copy of it among the boundaries would count as
    // a boundary.
    if (boundary == &leftOut || !IsParallelTo(plane, span)) continue;
    const Owned<Trace> other = trace_CopyInFrame(plane, *boundary);
    if (!bbox_Overlaps2D(box, trace_GetBoundingBox(*other))) continue;
    if (span.kind != PlanarKind::Point) {
      trace_FindIntersections(flat, *other, records);
    } else if (const TraceFoot foot = trace_FindClosestElement(trace_FirstPosition(*other), flat);
               foot.distance <= CheckCoplanarity_Slack(span.origin, foot.point)) {
      // A point has no element that could cross, so both sides of the record take its foot on
      // `flat`.
      trace_AddIntersection(trace_LocationOfFoot(foot, flat), trace_LocationOfFoot(foot, flat), records);
    }
  }
  return records;
}

// The endless line, cut off at kReach past both ends, or the full circle through the start and its
// turns by 120 and 240 degrees.
Owned<Trace> WholeOf(const FittedCurve &element) {
  const Vec3 reach = UnitOrZero(element.end - element.start) * kReach;
  if (element.straight) return trace_MakePolyline({{element.start - reach, element.end + reach}});
  const auto third = [&](int i) {
    return element.Centre() + bs_RotateVector(element.start - element.Centre(), element.frame.axes.z, i * kTwoPi / 3);
  };
  return trace_MakeCircle3Points(element.start, third(1), third(2));
}

// How far a point of an element's whole line or circle lies before its start and beyond its end; negative where not.
struct Overhang {
  double before, beyond;
};

// Measured in lengths or sweeps of the element. On a line, t = 1.5 gives before = -1.5 and beyond
// = 0.5. For a quarter arc and a point 90 degrees behind its start, before is 1 and beyond is 4 -
// 1 - 1 = 2.
Overhang OverhangOf(const FittedCurve &element, const Vec3 &point) {
  if (element.straight) {
    const double t = cv_ProjectPointOnLine(point, element.start, element.end).t;
    return {-t, t - 1};
  }
  const Vec3 first = element.start - element.Centre(), spoke = point - element.Centre();
  const double back = std::atan2(Dot(Cross(spoke, first), element.frame.axes.z), Dot(spoke, first));
  const double before = (back < 0 ? back + kTwoPi : back) / element.Sweep(),
               beyond = kTwoPi / element.Sweep() - 1 - before;
  // A point on the arc itself makes one of the two negative: halfway along a quarter arc, before
  // is 3.5 and beyond is -0.5. Neither end may move there, so both are reported as negative.
  return std::min(before, beyond) > kPointTolerance ? Overhang{before, beyond} : Overhang{-1, -1};
}

struct Ends {
  bool start, end;
};

// Moves nodes of the trace that the element belongs to. The shape is fitted once beforehand, so
// every crossing is measured from the old ends even after one has moved.
void ExtendElement(const TraceElement &element, Ends ends, const ElemArray<TraceIntersection> &crossings) {
  const FittedCurve fitted = trace_FitElement(element);
  Overhang least{INFINITY, INFINITY};
  for (const TraceIntersection &crossing : crossings) {
    // Projecting onto the element's own line keeps the direction free of rounding from the very
    // long search line.
    const Vec3 point =
        fitted.straight ? cv_ProjectPointOnLine(crossing.a.point, fitted.start, fitted.end).point : crossing.a.point;
    const auto [before, beyond] = OverhangOf(fitted, point);
    // Both ends of an arc reach every crossing; the nearer one takes it.
    const bool forStart = ends.start && before > kPointTolerance && !(ends.end && beyond > 0 && beyond <= before);
    // When both ends of an arc may move, each takes crossings only from its own half of the gap,
    // so they can't pass each other. A crossing exactly halfway goes to the end.
    if (forStart && before < least.before) {
      least.before = before;
      element.startNode->data.position = point;
    } else if (!forStart && ends.end && beyond > kPointTolerance && beyond < least.beyond) {
      least.beyond = beyond;
      element.endNode->data.position = point;
    }
  }
}

Ends EndsNear(std::optional<Vec3> pick, const Trace &curve) {
  if (!pick) return {true, true};
  const double toStart = Distance(*pick, trace_FirstPosition(curve)),
               toEnd = Distance(*pick, trace_LastPosition(curve));
  // A pick equally far from both ends selects both.
  return {toStart <= toEnd, toEnd <= toStart};
}

Owned<Trace> CurveOf(const TraceElement &element) {
  const auto at = [&](int i) { return element.Position(i); };
  if (element.kind == ElementKind::Circle) return trace_MakeCircle3Points(at(0), at(1), at(2));
  if (element.kind == ElementKind::Arc) return trace_MakeArc3Points(at(0), at(1), at(2));
  return Distance(element.Start(), element.End()) < kShortest ? nullptr
                                                              : trace_MakePolyline({{element.Start(), element.End()}});
}

}  // namespace

Status CADTrace_Extend(const Traces &boundaries, const Vec3 &up, const Trace &curve, std::optional<Vec3> pick,
                       Owned<Trace> &extended) {
  if (trace_IsDegenerate(curve) || trace_IsClosed(curve)) return Status::BadArgument;
  CoordFrame plane;
  QX_TRY(PlaneOf(curve, up, plane));
  Owned<Trace> flat = trace_CopyInFrame(plane, curve);
  // The outermost elements need a direction to be lengthened in, so those without length must go
  // first. Nothing may be left then.
  trace_RemoveDegenerateElements(flat);
  if (!flat) return Status::BadArgument;
  const Ends wanted = EndsNear(pick, curve);
  const int last = trace_CountElements(*flat) - 1;
  for (const TraceElement &element : trace_Elements(*flat)) {
    // Only the outer ends can move, and the joints between elements stay. A curve of one element
    // may have both ends moved.
    const Ends ends{wanted.start && element.index == 0, wanted.end && element.index == last};
    if (element.kind == ElementKind::Circle || !(ends.start || ends.end)) continue;
    ExtendElement(element, ends,
                  CADTrace_CollectCrossings(curve, *WholeOf(trace_FitElement(element)), plane, boundaries));
  }
  extended = CADTrace_FromPlane(std::move(flat), plane);
  return Status::Ok;
}

Status CADTrace_Trim(const Traces &boundaries, const Vec3 &up, const PickedCurve &picked, TraceList &pieces) {
  CoordFrame plane;
  QX_TRY(PlaneOf(picked.curve, up, plane));
  const Owned<Trace> flat = trace_CopyInFrame(plane, picked.curve);
  const ElemArray<TraceIntersection> crossings = CADTrace_CollectCrossings(picked.curve, *flat, plane, boundaries);
  if (crossings.size() == 0) return Status::AlgorithmFailed;
  TraceList all, kept;
  trace_SplitAtIntersections(crossings, *flat, all);
  const auto distance = [&](const TraceListNode &node) {
    return trace_FindClosestPoint(ToLocal(plane, picked.pick), *node.trace).distance;
  };
  const TraceListNode *dropped = nullptr;
  for (const TraceListNode &node : all) {
    // Of equally near pieces the first is dropped.
    if (!dropped || distance(node) < distance(*dropped)) dropped = &node;
  }
  for (TraceListNode &node : all) {
    if (&node != dropped) trace_AppendToList(std::move(node.trace), kept);
  }
  // The curve was cut at every crossing, but only the gap of the dropped piece should remain. With
  // three crossings on an open curve and the second piece dropped, the third and fourth still
  // touch and are chained again.
  if (!kept.empty()) QX_TRY(trace_ChainTracesByNearestStart(kZeroTolerance, kept));
  // Done after chaining, so that a tiny piece between two kept ones is joined to them instead of
  // leaving a hole.
  trace_RemoveShortTraces(kPointTolerance, kept);
  trace_SimplifyTraceList(kShortest, kept);
  trace_TransformTraceList(FrameMapping::ToWorld, plane, kept);
  pieces = std::move(kept);
  return Status::Ok;
}

TraceList CADTrace_Explode(const Trace &curve) {
  TraceList pieces;
  for (const TraceElement &element : trace_Elements(curve)) {
    // CurveOf gives null for a line shorter than kShortest, which is left out. If that leaves
    // nothing, the copy below stands in.
    if (Owned<Trace> piece = CurveOf(element)) trace_AppendToList(std::move(piece), pieces);
  }
  if (pieces.empty()) trace_AppendToList(trace_Copy(curve), pieces);
  return pieces;
}
