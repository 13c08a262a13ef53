// Where segments, arcs and circles cross, seen from above. Curves within kTouchTolerance of each other touch, and an
// end that lies that near to an arc or circle is itself the crossing there.
//
//   for (const Crossing &crossing : cvX_IntersectSegmentArc(a, b, arc)) ...
//
// Take x and y from a crossing, and its height from the curve that matters: z is that of a segment's end where the
// crossing is one, else the centre's for a segment with a circle, else 0.
#pragma once

#include "cfiles/curves/FittedCurve.h"

struct Crossing {
  Vec3 point;
  double s = 0;  // parameter on the first curve
  double t = 0;  // on the second
};

// At most two, in the order of s.
struct Crossings {
  int count = 0;
  Crossing at[2];
  bool sameCircle = false;  // then they are the ends of the piece that two arcs share, if any

  const Crossing *begin() const { return at; }
  const Crossing *end() const { return at + count; }
  // Keeps the order; a third one is dropped.
  void Add(const Crossing &crossing);
};

enum class SegmentRelation {
  Degenerate = -1,  // one has no length and is not on the other; no point
  Cross = 0,        // one point, on both
  LinesCross = 1,   // one point, beyond an end of at least one
  Parallel = 2,     // no point, or the one in which segments on one line touch
  Overlap = 3,      // two points: the ends of the shared piece
};

struct SegmentCrossings : Crossings {
  SegmentRelation kind = SegmentRelation::Degenerate;
};

// a-b with c-d. Coordinates that are constant along a segment are kept exactly.
SegmentCrossings cvX_IntersectSegments2D(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d);
// The plain form, which knows only Cross, LinesCross and, for all parallels, Degenerate.
SegmentCrossings cvgeom_IntersectSegments2D(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d);

// On a circle the parameter is the fraction of a counter-clockwise turn from angle 0.
Crossings cvX_IntersectSegmentCircle(const Vec3 &a, const Vec3 &b, const Vec3 &centre, double radius);
// Circles that coincide give `sameCircle` and no point.
Crossings cvX_IntersectCircles(const Vec3 &centre1, double radius1, const Vec3 &centre2, double radius2);

// An Arc may be a full circle; one with equal angles counts as such.
Crossings cvX_IntersectSegmentArc(const Vec3 &a, const Vec3 &b, const Arc &arc);
Crossings cvX_IntersectArcs(const Arc &first, const Arc &second);

// Any two fitted curves: every point that lies on both, or the ends of the piece that they share.
Crossings cvX_IntersectCurves(const FittedCurveXY &first, const FittedCurveXY &second);

// For a single question: cvX_IntersectCurves with arcs and circles through three points.
Crossings cvX_IntersectSegmentArc3Pts(const Vec3 &a, const Vec3 &b, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
Crossings cvX_IntersectSegmentCircle3Pts(const Vec3 &a, const Vec3 &b, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3);
Crossings cvX_IntersectCircles3Pts(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &q1, const Vec3 &q2,
                                   const Vec3 &q3);

// Whether an angle of 0..2 pi lies counter-clockwise from the start to the end, both included.
bool cvX_AngleInSweep(double startAngle, double endAngle, double angle);

enum class OnSegment { NoLength = -1, No = 0, Inside = 1, AtStart = 2, AtEnd = 3 };

struct PointSide {
  int side = 0;  // 1: to the left, or on the line beyond b; -1: to the right, or on the line behind a
  OnSegment on = OnSegment::No;
};

PointSide cvX_Ccw(const Vec3 &a, const Vec3 &b, const Vec3 &point);
