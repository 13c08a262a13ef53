// The routines of cvX.h for straight segments.
#include <optional>
#include <utility>

#include "cfiles/curves/cvX.h"

namespace {

// What rounding alone does to a coordinate or a parameter near 1.
constexpr double kSnapTolerance = 2 * kZeroTolerance;

// Heights stay in the ends, while Along drops them, so directions are as seen from above. End
// hands out a reference, not a copy: SharedPiece compares addresses to learn whose end it holds.
struct Segment {
  Vec3 start, end;

  Vec3 Along() const { return InXY(end - start); }
  const Vec3 &End(int t) const { return t == 0 ? start : end; }
};

SegmentCrossings NoPoint(SegmentRelation kind) { return {{}, kind}; }
SegmentCrossings OnePoint(SegmentRelation kind, const Crossing &crossing) { return {{1, {crossing}}, kind}; }

SegmentCrossings LinesMeetAt(const Crossing &crossing) {
  const bool onBoth = cv_IsInRange(crossing.s) && cv_IsInRange(crossing.t);
  return OnePoint(onBoth ? SegmentRelation::Cross : SegmentRelation::LinesCross, crossing);
}

// For a segment without length.
std::optional<Foot> FootOn(const Segment &segment, const Segment &dot) {
  const Foot foot = cv_ProjectPointOnLine2D(Midpoint(dot.start, dot.end), segment.start, segment.end);
  if (foot.t < -kSnapTolerance || foot.t > 1 + kSnapTolerance || !(foot.distance < kZeroTolerance)) return {};
  return foot;
}

// The dot gets parameter 0 on its own segment, and the point is its foot on the other one. Two
// dots give Degenerate, even where they coincide.
SegmentCrossings WithoutLength(const Segment &first, const Segment &second) {
  if (Length(second.Along()) > kZeroTolerance) {
    if (const auto foot = FootOn(second, first)) return OnePoint(SegmentRelation::Cross, {foot->point, 0, foot->t});
  } else if (Length(first.Along()) > kZeroTolerance) {
    if (const auto foot = FootOn(first, second)) return OnePoint(SegmentRelation::Cross, {foot->point, foot->t, 0});
  }
  return NoPoint(SegmentRelation::Degenerate);
}

// `direction` must have unit length: only then is each cross product the distance of an end from
// the line.
bool LiesOnLine(const Segment &segment, const Vec3 &through, const Vec3 &direction) {
  return std::abs(CrossXY(direction, segment.start - through)) <= kTouchTolerance &&
         std::abs(CrossXY(direction, segment.end - through)) <= kTouchTolerance;
}

// A position along the line of two collinear segments, as a parameter of the one that runs from `from` to `to`.
double ParamAt(double position, double from, double to) {
  if (bs_IsEqualTol(position, from, kTouchTolerance)) return 0;
  if (bs_IsEqualTol(position, to, kTouchTolerance)) return 1;
  return (position - from) / (to - from);
}

// `direction` runs with the first segment. Where ends coincide, the point is the first segment's.
SegmentCrossings SharedPiece(const Segment &first, const Segment &second, const Vec3 &direction) {
  const auto position = [&](const Vec3 &point) { return DotXY(point - first.start, direction); };
  const double b = position(first.end), c = position(second.start), d = position(second.end);
  const auto crossingAt = [&](const Vec3 &point) {
    return Crossing{point, ParamAt(position(point), 0, b), ParamAt(position(point), c, d)};
  };
  // For a first segment over 0..10 and a second from 15 to 4, low is the second's end at 4 and
  // high the first's end at 10. The shared length is 6, from s = 0.4, t = 1 to s = 1, t = 5/11.
  const Vec3 &low = std::min(c, d) <= kTouchTolerance ? first.start : second.End(c > d);
  const Vec3 &high = std::max(c, d) >= b - kTouchTolerance ? first.end : second.End(c < d);
  const double length = position(high) - position(low);
  // A negative length is a gap: with the second at 12..15, low is 12 and high is 10.
  if (length < -kTouchTolerance) return NoPoint(SegmentRelation::Parallel);
  if (length <= kTouchTolerance)
    return OnePoint(SegmentRelation::Parallel, crossingAt(&high == &first.end ? high : low));
  return {{2, {crossingAt(low), crossingAt(high)}}, SegmentRelation::Overlap};
}

// An end of `other` that lies on the line of a segment along an axis is the crossing itself, with no rounding.
std::optional<Crossing> EndOnAxisLine(const Segment &line, const Segment &other) {
  for (const int along : {0, 1}) {
    const int across = 1 - along;
    if (!bs_IsEqual(line.Along()[across], 0)) continue;
    for (const int t : {1, 0}) {
      const Vec3 &end = other.End(t);
      if (!bs_IsEqualTol(end[across], line.start[across], kSnapTolerance)) continue;
      return Crossing{end, (end[along] - line.start[along]) / line.Along()[along], static_cast<double>(t)};
    }
  }
  return {};
}

double Snapped(double t) {
  return bs_IsEqualTol(t, 0, kSnapTolerance) ? 0 : bs_IsEqualTol(t, 1, kSnapTolerance) ? 1 : t;
}

// Solves first.start + s * u = second.start + t * v by cross products, so u and v must not be
// parallel; the caller has ruled that out.
Crossing CrossingOfLines(const Segment &first, const Segment &second) {
  const Vec3 u = first.Along(), v = second.Along(), w = second.start - first.start;
  const double s = Snapped(CrossXY(w, v) / CrossXY(u, v)), t = Snapped(CrossXY(w, u) / CrossXY(u, v));
  Vec3 point = InXY(first.start) + u * s;
  // A constant coordinate of the first segment is exact already, as u adds 0 to it. One of the
  // second has to replace the rounded result.
  if (v.x == 0) point.x = second.start.x;
  if (v.y == 0) point.y = second.start.y;
  return {point, s, t};
}

}  // namespace

SegmentCrossings cvX_IntersectSegments2D(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
  const Segment first{a, b}, second{c, d};
  const double firstLength = DistanceXY(a, b), secondLength = DistanceXY(c, d);
  if (!(firstLength > kZeroTolerance && secondLength > kZeroTolerance)) return WithoutLength(first, second);

  // The longer segment knows the direction better.
  const Vec3 u = first.Along() / firstLength, v = second.Along() / secondLength;
  // This comes before the parallel test, which would report segments on one line as having no
  // point.
  if (firstLength >= secondLength) {
    if (LiesOnLine(second, a, u)) return SharedPiece(first, second, u);
  } else if (LiesOnLine(first, c, v)) {
    // SharedPiece needs the first segment's end at a positive position, so v is turned round if it
    // runs the other way.
    return SharedPiece(first, second, DotXY(u, v) < 0 ? -v : v);
  }
  if (bs_IsEqual(CrossXY(u, v), 0)) return NoPoint(SegmentRelation::Parallel);

  // The segments change places in the call, so s and t are swapped back. The first segment's ends
  // are tried before the second's.
  if (const auto end = EndOnAxisLine(second, first)) return LinesMeetAt({end->point, end->t, end->s});
  if (const auto end = EndOnAxisLine(first, second)) return LinesMeetAt(*end);
  return LinesMeetAt(CrossingOfLines(first, second));
}

SegmentCrossings cvgeom_IntersectSegments2D(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
  const Vec3 u = b - a, v = d - c, w = c - a;
  const double turn = CrossXY(u, v);
  if (bs_IsEqual(turn, 0)) return NoPoint(SegmentRelation::Degenerate);
  // For (0,0)-(2,0) with (3,-1)-(3,1), turn is 4, s is 6/4 = 1.5 and t is 2/4 = 0.5: LinesCross at
  // (3,0).
  const auto share = [&](double area) { return bs_IsEqual(area, 0) ? 0 : area / turn; };
  const double s = share(CrossXY(w, v));
  return LinesMeetAt({InXY(a + u * s), s, share(CrossXY(w, u))});
}

PointSide cvX_Ccw(const Vec3 &a, const Vec3 &b, const Vec3 &point) {
  constexpr double kZeroSquare = kZeroTolerance * kZeroTolerance;
  const Vec3 u = b - a, v = point - a;
  const double turn = CrossXY(u, v);
  if (!bs_IsEqual(turn, 0)) return {turn > 0 ? 1 : -1};
  // Squared distances lose the sign, so a point behind a is sorted out first. At 2 behind a
  // segment of length 4 it would otherwise count as Inside, since 4 < 16.
  if (u.x * v.x < -kZeroSquare || u.y * v.y < -kZeroSquare) return {-1};
  const double toEnd = DotXY(u, u), toPoint = DotXY(v, v);
  if (toEnd <= kZeroSquare) return {0, OnSegment::NoLength};
  if (toPoint <= kZeroSquare) return {0, OnSegment::AtStart};
  if (toEnd - toPoint > kZeroSquare) return {0, OnSegment::Inside};
  if (toPoint - toEnd > kZeroSquare) return {1};
  return {0, OnSegment::AtEnd};
}
