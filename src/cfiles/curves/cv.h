// Points against lines and segments. A parameter t is 0 at the first point of a line and 1 at the second. Routines
// named 2D see everything from above and measure in XY.
#pragma once

#include <cfloat>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/geometry/bs.h"

// Curves this close touch: well above the rounding of turned and moved coordinates, far below what can be cut.
inline constexpr double kTouchTolerance = 1e-9;

// Whether a parameter names a point of its curve, the ends included.
constexpr bool cv_IsInRange(double t) { return t >= -kZeroTolerance && t <= 1 + kZeroTolerance; }

// The point of a curve that is nearest to a given one.
struct Foot {
  Vec3 point;
  double t = 0;
  double distance = 0;
};

// A point on each of two curves.
struct PointPair {
  double distance = DBL_MAX;
  double t1 = 0;
  Vec3 point1;
  double t2 = 0;
  Vec3 point2;
};

constexpr PointPair Swapped(const PointPair &pair) {
  return {pair.distance, pair.t2, pair.point2, pair.t1, pair.point1};
}

// Of equally near pairs the earlier one stays.
constexpr void KeepNearer(const PointPair &candidate, PointPair &best) {
  if (candidate.distance < best.distance) best = candidate;
}

// On the whole line through a and b; in 2D the foot has the z of a. A line without length gives its middle and t = 0.
Foot cv_ProjectPointOnLine2D(const Vec3 &point, const Vec3 &a, const Vec3 &b);
Foot cv_ProjectPointOnLine(const Vec3 &point, const Vec3 &a, const Vec3 &b);

// The same between a and b. At or beyond an end the foot is exactly that end.
Foot cv_ClosestPointOnSegment2D(const Vec3 &point, const Vec3 &a, const Vec3 &b);
Foot cv_ClosestPointOnSegment(const Vec3 &point, const Vec3 &a, const Vec3 &b);

enum class LineRelation { Undefined = 0, MeetingOrParallel = 1, Skew = 2 };

struct LinePair : PointPair {
  LineRelation kind = LineRelation::Undefined;
};

// Of the lines p1-p2 and p3-p4 in space; Undefined when one has no length. Parallel lines give p1 and p3, and the
// distance between the lines.
LinePair cv_ClosestPointsOfLines(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &p4);

// The nearest of a1, b1, a2, b2 to the other segment. It does not see segments that cross.
PointPair cv_ClosestEndPointsOfSegments2D(const Vec3 &a1, const Vec3 &b1, const Vec3 &a2, const Vec3 &b2);

// 1 when the point is to the left of a-b, -1 to the right, 0 on the line.
int cv_TurnOfPoints2D(const Vec3 &a, const Vec3 &b, const Vec3 &point);
// The same, with 0 also where b or the point is within `tolerance` of a, or the sine between them is below it.
int cv_SideOfLine2D(double tolerance, const Vec3 &a, const Vec3 &b, const Vec3 &point);

constexpr BoundingBox cv_BoxOfTwoPoints(const Vec3 &p, const Vec3 &q) { return bbox_Union({p, p}, {q, q}); }

// A direction seen from above, turned by a quarter turn; z is 0.
constexpr Vec3 LeftOf(const Vec3 &direction) { return {-direction.y, direction.x, 0}; }
constexpr Vec3 RightOf(const Vec3 &direction) { return {direction.y, -direction.x, 0}; }
