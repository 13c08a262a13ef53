// The raw offset: every element moved to the left of its direction of travel, seen from above, with chords round the
// corners that open. Where the trace turns left, or is narrower than the distance, the result crosses itself; that is
// for the caller to cut away. To offset to the right, reverse the trace.
//
// The tolerance is how far the chords of a corner may lie from its arc; a distance below it makes none. Lines no longer
// than kPointTolerance in XY are left out.
#pragma once

#include "cfiles/trace/TraceElement.h"

// Added to the flags that a point has from its source.
inline constexpr std::uint32_t kPointOffset = 0x20;
inline constexpr std::uint32_t kPointCorner = 0x80;
inline constexpr std::uint32_t kPointBorderCorner = 0x100;  // in place of kPointCorner: see trace_OffsetRawSingle
// Set by callers on the points of a reversed copy.
inline constexpr std::uint32_t kPointReversedCopy = 0x200;

// Appends the offset in pieces, which end where the trace turns left by more than 23.6 degrees, and simplifies the
// whole list. The offset ends with the first full circle.
void trace_OffsetRawPieces(double distance, double tolerance, const Trace &trace, TraceList &pieces);

// One trace, closed when its source is; empty when nothing can be offset. The corner at the seam is always rounded. It
// has kPointBorderCorner, as has a corner between elements that differ in kPointReversedCopy.
TraceList trace_OffsetRawSingle(double distance, double tolerance, const Trace &trace);

// The steps, for those who treat corners their own way.

struct OffsetEnd {
  Vec3 point;    // moved
  Vec3 normal;   // unit, to the left
  Vec3 tangent;  // unit, along the travel
};

struct OffsetElement {
  OffsetEnd start, end;
  Owned<Trace> piece;  // the moved points of an arc or circle
};

// Degenerate for a line that is too short.
Status trace_OffsetLineElement(double distance, const Vec3 &start, const Vec3 &end, OffsetElement &offset);
// From the first three points of an arc or circle. Fails as cvArc_Through3Points does.
Status trace_OffsetArcElement(double distance, const TracePoint &p1, const TracePoint &p2, const TracePoint &p3,
                              OffsetElement &offset);

inline bool trace_DotPositive(const Vec3 &a, const Vec3 &b) { return Dot(a, b) > kPointTolerance; }

// Appends copies of `pattern` on the arc about the vertex, between the end of one moved element and the start of the
// next; the shorter way round, or ahead when both are as long. Without an angle it moves the last point onto `to`.
void trace_AppendCornerArc(std::uint32_t cornerFlag, const Vec3 &vertex, const OffsetEnd &from, const OffsetEnd &to,
                           double radius, double tolerance, Trace &trace, const TracePoint &pattern);
