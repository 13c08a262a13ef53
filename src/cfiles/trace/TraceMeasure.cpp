/*
 * Measures traces without changing them, from boxes and lengths to the question whether one is a
 * circle. Boxes, lengths and areas go element by element, so that arcs count as curves; the tests
 * for a plane and a straight line and the walk along a polyline go by the points. Lengths add up
 * in trace_GetLengthBetween. The midpoint by length rests on it, and the centroid falls back on
 * that midpoint when a trace encloses no area.
 */
#include "cfiles/trace/TraceMeasure.h"

#include "cfiles/trace/TraceMake.h"

namespace {

bool HasAtMost(const Trace &trace, int points) { return !bslist_GetAt(trace.used, points); }

Vec3 TangentOf(const TraceElement &element, double t) {
  return element.kind == ElementKind::None ? Vec3{} : trace_FitElement(element).Evaluate(t).tangent;
}

// Of the first element from a node on that has a length.
Vec3 FirstTangent(const Trace &trace, TraceNode *from, double t) {
  for (const TraceElement &element : trace_Elements(trace, from)) {
    // A repeated point makes an element of no length, which has no direction. A trace of nothing
    // else gives the zero vector.
    if (trace_ElementLength(element) > kZeroTolerance) return TangentOf(element, t);
  }
  return {};
}

CurvePoint HalfWay(const Trace &trace) {
  return trace_GetMidpoint(trace, nullptr, trace_FirstPosition(trace), nullptr);
}

}  // namespace

BoundingBox trace_GetBoundingBox(const Trace &trace) {
  BoundingBox box;
  if (!trace.empty()) bbox_AddPoint(box, trace_FirstPosition(trace));
  for (const TraceElement &element : trace_Elements(trace)) box = bbox_Union(box, trace_ElementBox(element));
  return box;
}

BoundingBox trace_GetListBoundingBox(const TraceList &list) {
  BoundingBox box;
  for (const TraceListNode &node : list) box = bbox_Union(box, trace_GetBoundingBox(*node.trace));
  return box;
}

BoundingBox trace_GetTightBox(const Trace &trace) {
  BoundingBox box;
  for (const TraceElement &element : trace_Elements(trace)) box = bbox_Union(box, trace_FitElement(element).Box());
  return box;
}

double trace_GetLength(const Trace &trace) { return trace_GetLengthBetween(trace, nullptr, nullptr); }

double trace_GetLengthXY(const Trace &trace) {
  double length = 0;
  for (const TraceElement &element : trace_Elements(trace)) {
    // A line from (0, 0, 0) to (3, 0, 4) counts 3, not 5; a curved element counts in full, even if
    // tilted.
    length += element.IsCurved() ? trace_ElementLength(element) : DistanceXY(element.Start(), element.End());
  }
  return length;
}

double trace_GetLengthBetween(const Trace &trace, TraceNode *from, const TraceNode *to) {
  double length = 0;
  for (const TraceElement &element : trace_Elements(trace, from)) {
    length += trace_ElementLength(element);
    // A null `to` matches no end, so the sum runs to the end of the trace, as it does for a node
    // that ends none of the elements visited.
    if (element.endNode == to) break;
  }
  return length;
}

CurvePoint trace_GetEndPointAndTangent(TraceEnd which, const Trace &trace) {
  switch (which) {
    case TraceEnd::Start: return {trace_FirstPosition(trace), FirstTangent(trace, nullptr, 0)};
    case TraceEnd::End: return {trace_LastPosition(trace), TangentOf(trace_FindLastElement(kZeroTolerance, trace), 1)};
    case TraceEnd::Middle: return HalfWay(trace);
  }
  return {};
}

CurveFrame trace_GetStartFrame(double parameter, TraceNode *startNode, const Trace &trace) {
  const Vec3 tangent = FirstTangent(trace, startNode, parameter);
  return {{trace_FirstPosition(trace), tangent}, RightOf(tangent)};
}

Vec3 trace_GetMiddlePoint(const Trace &trace) {
  // The middle goes by the number of points, not by length: with x at 0, 1, 2 and 10 it starts at
  // index 2 and gives 1.5, where half the length would be at 5. Repeated points are skipped
  // towards the end.
  for (TraceNode *node = bslist_GetAt(trace.used, ring_Count(trace) / 2); node; node = bslist_Next(node, trace.used)) {
    if (Distance(node->prev->data.position, node->data.position) <= kZeroTolerance) continue;
    // The second interior point of a circle, with its neighbours, makes an arc of that circle.
    const TraceNode *inner = node->data.IsArcInterior() ? node : node->prev;
    Vec3 middle;
    if (trace_ArcElementMidpoint(inner->prev->data, inner->data, inner->next->data, middle) == Status::Ok)
      return middle;
    return Midpoint(node->prev->data.position, node->data.position);
  }
  return trace_LastPosition(trace);
}

TraceMidpoint trace_GetMidpoint(const Trace &trace, TraceNode *from, const Vec3 &fromPosition, const TraceNode *to) {
  const double half = trace_GetLengthBetween(trace, from, to) / 2;
  double before = 0;
  for (const TraceElement &element : trace_Elements(trace, from)) {
    if (!(half > 0)) break;
    const FittedCurve curve = trace_FitElement(element);
    // Lines of 2 and 6 have their half at 4, a third of the way along the second. `before` is
    // still below the half here, so a curve without length cannot pass the test and be divided by.
    if (before + curve.Length() >= half) return {curve.Evaluate((half - before) / curve.Length()), element.startNode};
    before += curve.Length();
  }
  return {{fromPosition, {}}, from};
}

bool trace_AdvanceAlongPolyline(const Trace &trace, double distance, TraceNode *&cursor, TracePoint &current) {
  if (trace.empty() || !(distance > 0)) return false;
  // The cursor is the node at or before the current position, and both carry over to the next
  // call. With corners at x 0, 3 and 10, moves of 4 reach 4, 8 and then 10, cut short by the end;
  // a fourth call returns false.
  TraceNode *node = cursor ? cursor : trace.used.head;
  Vec3 reached = cursor ? current.position : trace_FirstPosition(trace);
  double walked = 0;
  for (; bslist_Next(node, trace.used); node = node->next) {
    const Vec3 &corner = node->next->data.position;
    const double step = Distance(reached, corner);
    if (walked + step >= distance) {
      // Stopping a rounding error short of a corner would cost a move of no length.
      const double rest = distance - walked;
      reached = step - rest <= kTouchTolerance ? corner : Lerp(reached, corner, rest / step);
      walked = distance;
      break;
    }
    walked += step;
    reached = corner;
  }
  if (walked == 0) return false;
  cursor = node;
  current.position = reached;
  return true;
}

Status trace_IsPlanar(double tolerance, const Trace &trace, bool &planar, Vec3 &normal) {
  if (HasAtMost(trace, 1)) return Status::Degenerate;
  if (HasAtMost(trace, 2)) return Status::Collinear;
  Vec3 direction, anchor, firstNormal;
  bool flat = true;
  for (const TracePoint &point : trace) {
    // The direction runs from the first point to the first one apart from it, which becomes the
    // anchor. For (0, 0), (1, 0), (1, 1) it is +x, and the third point gives the normal +z.
    if (direction == Vec3{}) {
      anchor = point.position;
      direction = UnitOrZero(anchor - trace_FirstPosition(trace), kZeroTolerance);
    }
    const Vec3 here =
        UnitOrZero(Cross(direction, UnitOrZero(point.position - anchor, kTouchTolerance)), kTouchTolerance);
    if (here == Vec3{}) continue;
    if (firstNormal == Vec3{}) firstNormal = here;
    // The absolute value lets the trace turn either way; `normal` follows the first turn, not the
    // winding as a whole.
    flat = flat && bs_IsEqualTol(std::abs(Dot(firstNormal, here)), 1, tolerance);
  }
  if (firstNormal == Vec3{}) return Status::Degenerate;
  planar = flat;
  normal = firstNormal;
  return Status::Ok;
}

Status trace_IsStraight(double tolerance, const Trace &trace, bool &straight) {
  if (HasAtMost(trace, 1) || trace_GetLength(trace) < tolerance) return Status::Degenerate;
  const Vec3 &first = trace_FirstPosition(trace), &last = trace_LastPosition(trace);
  // The ends are on their own line, whatever rounding makes of them.
  straight = std::all_of(trace.begin(), trace.end(), [&](const TracePoint &point) {
    // Only the distance counts, not the order: points at x 0, 5, 2 and 10 are straight too.
    return point.position == last || cv_ProjectPointOnLine(point.position, first, last).distance <= tolerance;
  });
  return Status::Ok;
}

Status trace_GetArea(const Trace &trace, double &area) {
  if (!trace_IsClosedXY(trace)) return Status::BadArgument;
  double sum = 0;
  for (const TraceElement &element : trace_Elements(trace)) sum += trace_ArcAreaTerm(element);
  // The terms are signed by direction, so the winding does not matter, but the loops of a figure
  // of eight with areas 3 and 2 give 1.
  area = std::abs(sum);
  return Status::Ok;
}

Vec3 trace_GetCentroid(const Trace &trace) {
  if (HasAtMost(trace, 1) || !trace_IsClosedXY(trace)) return HalfWay(trace).point;
  CentroidSums sums;
  double extent = 0;
  for (const TraceElement &element : trace_Elements(trace)) {
    trace_ArcCentroidTerms(element, trace_FirstPosition(trace), sums);
    extent = std::max(extent, DistanceXY(trace_FirstPosition(trace), element.End()));
  }
  // A trace that runs out and back encloses nothing but rounding, which grows with its size.
  const bool hasArea = std::abs(sums.area) > std::max(kZeroTolerance, kTouchTolerance * extent);
  // Moment and area change sign together with the winding, so the area must stay signed in the
  // division.
  return hasArea ? sums.moment / (3 * sums.area) : InXY(HalfWay(trace).point);
}

std::optional<TraceCircle> trace_FindCircle(const Trace &trace) {
  constexpr int kFewestSides = 7;  // the corners of a rectangle lie on one circle, too
  constexpr double kMostOfRadius = 0.03;
  int sides = 0;
  double longestSide = 0;
  std::vector<Vec3> points;
  for (const TraceElement &element : trace_Elements(trace)) {
    // Each element leaves out its end, which is the start of the next, so that no point is listed
    // twice.
    const int count = element.kind == ElementKind::Circle ? 3 : element.IsCurved() ? 2 : 1;
    for (int i = 0; i < count; ++i) points.push_back(element.Position(i));
    if (element.IsCurved()) continue;
    ++sides;
    longestSide = std::max(longestSide, Distance(element.Start(), element.End()));
  }
  const std::size_t third = points.size() / 3;
  // A trace of arcs alone has no sides and is exempt from the minimum.
  if (third == 0 || !trace_IsClosed(trace) || (sides > 0 && sides < kFewestSides)) return std::nullopt;
  Vec3 centre = points[0];
  // With 24 sides these are points 0, 8 and 16. Points on a line leave the centre at points[0], so
  // the radius is 0 and the trace is refused below.
  if (trace_GetArcCentre(points[0], points[third], points[2 * third], centre) != Status::Ok) return std::nullopt;
  const double radius = Distance(centre, points[0]);
  const double tolerance = std::min(bs_GetTolerance(Tolerance::General), kMostOfRadius * radius);
  const auto isOnCircle = [&](const Vec3 &point) { return std::abs(Distance(centre, point) - radius) <= tolerance; };
  // A chord as long as the radius spans 60 degrees; a straight side across a wider gap rules out a
  // circle even if its ends fit.
  const bool runsRound = longestSide <= radius && std::ranges::all_of(points, isOnCircle);
  if (!(radius > 0) || !runsRound) return std::nullopt;
  // The normal follows the sense of the trace: up for one that runs counter-clockwise in XY.
  return TraceCircle{centre, UnitOrZero(Cross(points[third] - points[0], points[2 * third] - points[0])), radius};
}
