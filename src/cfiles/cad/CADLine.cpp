/*
 * Finds the straight lines that run normal or tangent to given lines and circles, and helps to
 * pick and snap them. The functions for two entities gather candidates by plain geometry, often
 * without asking first whether a solution exists: an impossible one comes out without length or
 * not finite, and Sound drops it. CADLine_ChooseCandidate then picks one by the cursor. For a
 * whole curve, CADLine_FrameAt gives the frame at the picked place, on which CADLine_SnapEnd
 * works, and CADLine_TangentFrom tries the elements in turn.
 */
#include "cfiles/cad/CADLine.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/curves/cv.h"
#include "cfiles/trace/near/TraceDistance.h"

namespace {

bool IsPoint(const FittedCurve &curve) { return curve.straight && curve.start == curve.end; }
Vec3 WayOf(const FittedCurve &line) { return UnitOrZero(line.end - line.start); }
// The line counts as endless, so the foot may lie beyond its ends: for a line from (0,0,0) to
// (2,0,0) and the point (5,3,0) it is (5,0,0).
Vec3 FootOn(const FittedCurve &line, const Vec3 &point) {
  return line.start + WayOf(line) * Dot(point - line.start, WayOf(line));
}
// Zero when they meet.
Vec3 Towards(const Vec3 &from, const Vec3 &to) { return UnitOrZero(to - from, CheckCoplanarity_Slack(from, to)); }

bool ShareAPlane(const FittedCurve &a, const FittedCurve &b) {
  CoordFrame plane;
  return CheckCoplanarity_CommonPlane({{CheckCoplanarity_PlanarKind(a), CheckCoplanarity_PlanarKind(b)}}, plane) ==
         Status::Ok;
}

// Without those that have no length, or no real ends.
CandidateLines Sound(CandidateLines lines) {
  // The negated comparison also catches NaN, which a plain "<=" would let through.
  std::erase_if(lines, [](const CandidateLine &line) { return !(Distance(line.start, line.end) > kPointTolerance); });
  return lines;
}

// Lets CADLine_NormalTo2 and CADLine_TangentTo2 solve a mixed pair with the arguments exchanged
// and still return lines that start on `a`.
CandidateLines Reversed(CandidateLines lines) {
  for (CandidateLine &line : lines) std::swap(line.start, line.end);
  return lines;
}

// The unit vector `way`, turned about the normal by the angle of this cosine; not finite when there is no such angle.
Vec3 Turned(const Vec3 &way, const Vec3 &normal, double cosine, double sense) {
  // `way` must be square to `normal`. A cosine beyond 1 makes the root NaN, and callers rely on
  // that to have the candidate dropped.
  return way * cosine + Cross(normal, way) * (sense * std::sqrt(1 - cosine * cosine));
}

// The radius to the touching point is square to the tangent, so the cosine of the angle at the
// centre is radius / distance. With radius 3 about the origin and the point at (5,0,0) that is
// 0.6, and the touching points are (1.8,2.4,0) and (1.8,-2.4,0). From inside the circle there is
// none, and the result is not finite.
Vec3 TouchFrom(const Vec3 &point, const FittedCurve &circle, const Vec3 &normal, double sense) {
  const Vec3 centre = circle.Centre();
  return centre +
         Turned(Towards(centre, point), normal, circle.arc.radius / Distance(centre, point), sense) * circle.arc.radius;
}

// From the point to both ends of the diameter that points at it.
CandidateLines NormalsFrom(const Vec3 &point, const FittedCurve &circle) {
  const Vec3 spoke = Towards(circle.Centre(), point) * circle.arc.radius;
  // From the centre itself every direction is normal, so none is offered.
  if (spoke == Vec3{}) return {};
  return Sound({{point, circle.Centre() + spoke}, {point, circle.Centre() - spoke}});
}

// Both spokes lie along one unit vector square to the tangent, which gives its cosine to the line
// of centres as (a's radius - other) / distance. A negative `other` puts the second end on the
// opposite side, for the tangents that cross between the circles. Radii 3 and 2 at distance 10
// give 0.5 for those and 0.1 for the outer ones. Circles that overlap have no crossing tangents:
// the cosine exceeds 1.
CandidateLines CommonTangents(const FittedCurve &a, const FittedCurve &b) {
  const Vec3 way = Towards(a.Centre(), b.Centre());
  if (way == Vec3{} || !ShareAPlane(a, b)) return {};
  CandidateLines lines;
  for (const double other : {-b.arc.radius, b.arc.radius}) {
    for (const double sense : {1, -1}) {
      const Vec3 spoke = Turned(way, a.frame.axes.z, (a.arc.radius - other) / Distance(a.Centre(), b.Centre()), sense);
      lines.push_back({a.Centre() + spoke * a.arc.radius, b.Centre() + spoke * other});
    }
  }
  return Sound(lines);
}

// A result exists only where the endless line already touches the circle; it then bridges the gap
// between touching point and line. With no gap both ends coincide and Sound drops it.
CandidateLines GapToLine(const FittedCurve &circle, const FittedCurve &line) {
  const Vec3 foot = FootOn(line, circle.Centre());
  const bool touches =
      std::abs(Distance(foot, circle.Centre()) - circle.arc.radius) <= CheckCoplanarity_Slack(foot, circle.Centre());
  return touches ? Sound({{foot, line.ClosestPoint(foot).point}}) : CandidateLines{};
}

// Where the radius runs along the line, the circle's tangent is square to it. For radius 2 about
// the origin and the line y = 5, the results go from (2,0) to (2,5) and from (-2,0) to (-2,5).
CandidateLines TangentsSquareTo(const FittedCurve &circle, const FittedCurve &line) {
  const Vec3 centre = circle.Centre(), foot = FootOn(line, centre), step = WayOf(line) * circle.arc.radius;
  return Sound({{centre + step, foot + step}, {centre - step, foot - step}});
}

CandidateLines ContinuedTo(const FittedCurve &line, const FittedCurve &across) {
  const Vec3 foot = FootOn(across, line.end);
  // The foot must lie on the endless `line`, and both its ends must have the same foot on
  // `across`; together this means that they meet at a right angle.
  if (Towards(foot, FootOn(line, foot)) != Vec3{} || Towards(foot, FootOn(across, line.start)) != Vec3{}) return {};
  return Sound({{Distance(line.start, foot) < Distance(line.end, foot) ? line.start : line.end, foot}});
}

// Accepts a point within about 8 degrees of the line's direction, seen from the nearer end, and
// moves it onto the line at the same distance. For a line from (0,0) to (10,0) and the point
// (20,1) the cosine is about 0.995, and the result runs from (20.05,0) to (10,0).
std::optional<CandidateLine> Continuation(const Vec3 &point, const FittedCurve &line) {
  constexpr double kLeastCosine = 0.99;
  const Vec3 end = Distance(point, line.start) < Distance(point, line.end) ? line.start : line.end;
  const double cosine = Dot(WayOf(line), Towards(end, point));
  if (std::abs(cosine) < kLeastCosine) return {};
  return CandidateLine{end + WayOf(line) * std::copysign(Distance(end, point), cosine), end};
}

}  // namespace

CandidateLines CADLine_NormalTo2(const FittedCurve &a, const FittedCurve &b) {
  if (IsPoint(a) || IsPoint(b) || (a.straight && b.straight)) return {};
  // A normal of the circle passes through its centre, so the one that is also square to the line
  // goes through the centre's foot there.
  if (a.straight) return NormalsFrom(FootOn(a, b.Centre()), b);
  // Here `a` is a circle, so the exchanged call ends in the branch above and goes no deeper.
  if (b.straight) return Reversed(CADLine_NormalTo2(b, a));
  const Vec3 way = Towards(b.Centre(), a.Centre());
  CandidateLines lines;
  // All four pairings of near and far rim along the line of centres: circles of radius 2 at x = 10
  // and radius 3 at x = 0 give starts at 12 and 8, ends at 3 and -3. Circles with a common centre
  // have no such line.
  for (const double second : {b.arc.radius, -b.arc.radius}) {
    for (const double first : {a.arc.radius, -a.arc.radius})
      lines.push_back({a.Centre() + way * first, b.Centre() + way * second});
  }
  return way == Vec3{} ? CandidateLines{} : Sound(lines);
}

bool CADLine_AreParallel(const FittedCurve &a, const FittedCurve &b) {
  // The absolute value lets lines of opposite direction count as parallel; a point, whose
  // direction is zero, never does.
  return a.straight && b.straight && bs_IsEqual(std::abs(Dot(WayOf(a), WayOf(b))), 1);
}

// Meant for lines that CADLine_AreParallel accepts: these have a common normal at every place, and
// the cursor says which. For others the two feet don't make one.
CandidateLine CADLine_CommonNormal(const FittedCurve &a, const FittedCurve &b, const Vec3 &cursor) {
  return {FootOn(a, cursor), FootOn(b, cursor)};
}

CandidateLines CADLine_TangentTo2(const FittedCurve &a, const FittedCurve &b) {
  if (IsPoint(a) || IsPoint(b)) return {};
  if (!a.straight) return b.straight ? GapToLine(a, b) : CommonTangents(a, b);
  if (!b.straight) return Reversed(GapToLine(b, a));
  if (!CADLine_AreParallel(a, b)) return {};
  return Sound({{a.ClosestPoint(b.start).point, b.ClosestPoint(a.start).point}});
}

CandidateLines CADLine_NormalTangent(const FittedCurve &touched, const FittedCurve &normalTo) {
  if (IsPoint(touched) || IsPoint(normalTo)) return {};
  if (touched.straight) return normalTo.straight ? ContinuedTo(touched, normalTo) : TangentsSquareTo(normalTo, touched);
  if (normalTo.straight) return Reversed(TangentsSquareTo(touched, normalTo));
  if (!ShareAPlane(touched, normalTo)) return {};
  CandidateLines lines;
  // A normal of `normalTo` passes through its centre, so the tangents from that centre to
  // `touched` are the ones wanted. Each touching point gives two lines, to the near and the far
  // rim, four at most.
  for (const double sense : {1, -1}) {
    const CandidateLines two =
        NormalsFrom(TouchFrom(normalTo.Centre(), touched, touched.frame.axes.z, sense), normalTo);
    lines.insert(lines.end(), two.begin(), two.end());
  }
  return lines;
}

std::optional<int> CADLine_ChooseCandidate(std::span<const CandidateLine> lines, const Vec3 &cursor) {
  std::optional<int> chosen;
  const auto distance = [&](int i) { return Distance(cursor, Midpoint(lines[i].start, lines[i].end)); };
  for (int i = 0; i < std::ssize(lines); ++i) {
    const double t = cv_ProjectPointOnLine(cursor, lines[i].start, lines[i].end).t;
    // Only lines that have the cursor beside them, between their ends, take part. Among these the
    // nearest midpoint wins, and the earlier line on a tie.
    if (t >= 0 && t <= 1 && (!chosen || distance(i) < distance(*chosen))) chosen = i;
  }
  return chosen;
}

CurveFrame CADLine_FrameAt(const Trace &curve, const Vec3 &up, const Vec3 &pick) {
  const TraceFoot foot = trace_FindClosestPoint(pick, curve);
  if (foot.element.kind < ElementKind::Line) return {{foot.point, kAxisX}, kAxisY};
  const FittedCurve element = trace_FitElement(foot.element);
  // A straight element has no plane of its own, so the whole curve is asked for one; an arc has
  // its own.
  const CurveSpan span = element.straight ? CheckCoplanarity_PlanarKind(curve) : CheckCoplanarity_PlanarKind(element);
  const Vec3 tangent = element.Evaluate(foot.parameter).tangent;
  const Vec3 normal = UnitOrZero(Cross(span.kind == PlanarKind::Planar ? span.direction : -up, tangent));
  // The cross product vanishes when the tangent runs along the axis used. Which way the normal
  // points doesn't matter to CADLine_SnapEnd, which takes the sign from the end.
  return {{foot.point, tangent}, normal == Vec3{} ? kAxisY : normal};
}

// Snaps within about 6 degrees of the normal or the tangent and keeps the distance from the foot,
// measured in the curve's plane. With the foot at the origin, tangent x and normal y, the end
// (0.5,10) has a cosine of 0.05 and moves to (0,10.01). A free end is left untouched, even one off
// the plane. Tangent and normal must be unit vectors square to each other.
LineSnap CADLine_SnapEnd(const CurveFrame &foot, Vec3 &end) {
  constexpr double kNearNormal = 0.1, kNearTangent = 0.995;
  const Vec3 above = Cross(foot.tangent, foot.normal);
  const Vec3 flat = end - above * Dot(end - foot.point, above);  // in the curve's plane
  const Vec3 way = Towards(foot.point, flat);
  const double cosine = std::abs(Dot(way, foot.tangent));
  if (way == Vec3{} || (cosine >= kNearNormal && cosine <= kNearTangent)) return LineSnap::Free;
  const Vec3 &axis = cosine < kNearNormal ? foot.normal : foot.tangent;
  end = foot.point + axis * std::copysign(Distance(foot.point, flat), Dot(way, axis));
  return cosine < kNearNormal ? LineSnap::Normal : LineSnap::Tangent;
}

std::optional<CandidateLine> CADLine_TangentFrom(const Vec3 &point, const Trace &curve, TangentSide side) {
  CoordFrame plane;
  const bool inPlane = CheckCoplanarity_CommonPlane({{CheckCoplanarity_PlanarKind(curve), {PlanarKind::Point, point}}},
                                                    plane) == Status::Ok;
  // The first element that gives a line decides. `side` matters only for arcs; a straight element
  // is simply continued.
  for (const TraceElement &element : trace_Elements(curve)) {
    const FittedCurve fitted = trace_FitElement(element);
    if (fitted.straight) {
      if (const auto line = Continuation(point, fitted)) return line;
      continue;
    }
    const Vec3 touch = TouchFrom(point, fitted, plane.axes.z, side == TangentSide::Right ? 1 : -1);
    // The plane is needed for arcs only, hence the late test. A point on or inside the circle ends
    // the search for the whole curve, not just for this arc.
    if (!inPlane || !(Distance(point, touch) > kPointTolerance)) return {};
    // The touching point was found on the whole circle and must also lie on the arc itself.
    if (fitted.ClosestPoint(touch).distance <= kPointTolerance) return CandidateLine{point, touch};
  }
  return {};
}
