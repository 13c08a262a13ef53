/*
 * Each element of a trace is moved sideways by the distance and appended to a growing trace, which
 * remembers the first moved start and the last moved end. Before an element is added, its start is
 * compared with that last end, and this decides whether the gap is rounded, left to a straight
 * line or, in the version that gives pieces, used to end the piece. A closed source gets its seam
 * treated after the loop, from the last end back to the first start. The finished list is then
 * simplified.
 */
#include "cfiles/trace/regions/RawOffset.h"

#include <optional>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

constexpr double kSimplifyTolerance = 1e-8;
// The sine of the turn to the left at which a piece ends.
constexpr double kSharpTurn = 0.4;

// The tangent follows from the normal: travelling towards +x the normal is +y, and right of +y is
// +x again.
OffsetEnd Moved(const Vec3 &point, const Vec3 &normal, double distance) {
  return {point + normal * distance, normal, RightOf(normal)};
}

// The end of an element at a moved place.
TracePoint OffsetPoint(const TracePoint &source, const Vec3 &position) {
  // The point becomes the end of a line, so a flag for the interior of an arc must not come along,
  // or the line would be read as part of one.
  return {(source.flags & ~kPointArcInterior) | kPointOffset, position};
}

// An arc whose points define none is the line between its ends, as everywhere.
std::optional<OffsetElement> Offset(double distance, const TraceElement &element) {
  // Without a value the element is too short to have a direction. Callers skip it, and the next
  // corner is then measured from the last element that was usable.
  OffsetElement offset;
  const auto &p = element.points;
  if (element.IsCurved() && trace_OffsetArcElement(distance, *p[0], *p[1], *p[2], offset) == Status::Ok) return offset;
  if (trace_OffsetLineElement(distance, element.Start(), element.End(), offset) == Status::Ok) return offset;
  return std::nullopt;
}

// The dot product is the sine of the turn. Travel towards +x has the normal +y, so a turn to +y
// gives 1, straight on gives 0 and a turn to -y gives -1. Straight on thus counts as not left.
bool TurnsLeft(const OffsetEnd &from, const OffsetEnd &to) { return trace_DotPositive(from.normal, to.tangent); }

// A raw offset while it grows.
struct RawOffset {
  // `first`, `last` and `lastSource` survive a delivery, so the seam can still be closed after
  // several pieces. `lastSource` points into the source trace, which must outlive this object.
  double distance, tolerance;
  Owned<Trace> trace = ring_Create<TracePoint>();
  std::optional<OffsetEnd> first;  // of the first element
  OffsetEnd last;
  const TracePoint *lastSource = nullptr;  // the start of the last element

  void AddCorner(std::uint32_t flag, const Vec3 &vertex, const OffsetEnd &to, const TracePoint &pattern) {
    trace_AppendCornerArc(flag, vertex, last, to, distance, tolerance, *trace, pattern);
  }

  // The end of a line takes its flags from `endSource`.
  void AddElement(OffsetElement offset, const TracePoint &startSource, const TracePoint &endSource) {
    if (offset.piece) {
      AddCurved(std::move(offset.piece));
    } else {
      ring_Append(*trace, OffsetPoint(startSource, offset.start.point));
      ring_Append(*trace, OffsetPoint(endSource, offset.end.point));
    }
    // The ends are recorded even when a curved piece has vanished, so that the next corner still
    // starts from the right place.
    if (!first) first = offset.start;
    last = offset.end;
    lastSource = &startSource;
  }

  void AddCurved(Owned<Trace> piece) {
    trace_RemoveDegenerateElements(piece);
    if (!piece) return;  // it has shrunk to its centre
    // A piece that begins where the trace stops would double that point, so its own copy is
    // dropped before the two are joined.
    if (!trace->empty() && Distance(trace_LastPosition(*trace), trace_FirstPosition(*piece)) <= kZeroTolerance) {
      trace_DeleteNode(piece->used.head, *piece);
    }
    ring_Concat(std::move(piece), *trace);
  }

  void Close(const TracePoint &source) {
    if (trace->empty()) return;
    // A gap wider than the tolerance gets a closing line. A smaller one is closed by shifting the
    // last point, so in both cases the trace ends exactly on the first moved start.
    if (DistanceXY(trace_LastPosition(*trace), first->point) > tolerance) {
      ring_Append(*trace, OffsetPoint(source, first->point));
    } else {
      trace->back().position = first->point;
    }
  }

  void Deliver(TraceList &list) {
    // A fresh trace takes the place of the delivered one, so more elements can follow. An empty
    // trace is not delivered.
    if (!trace->empty()) trace_AppendToList(std::exchange(trace, ring_Create<TracePoint>()), list);
  }
};

// 1 for counter-clockwise.
double CornerSense(const OffsetEnd &from, const OffsetEnd &to) {
  const double sine = CrossXY(from.normal, to.normal);
  // When the sine is about 0 here the normals are opposite, since equal ones were dealt with
  // before. The tangent then decides: from normal +y to tangent +x is clockwise, so the arc passes
  // ahead of the vertex.
  return (std::abs(sine) >= kPointTolerance ? sine : CrossXY(from.normal, from.tangent)) > 0 ? 1 : -1;
}

}  // namespace

Status trace_OffsetLineElement(double distance, const Vec3 &start, const Vec3 &end, OffsetElement &offset) {
  // Length and direction are taken in XY alone, so a steep line counts by its projection.
  const Vec3 along = UnitOrZero(InXY(end - start), kPointTolerance);
  if (along == Vec3{}) return Status::Degenerate;
  const Vec3 normal = LeftOf(along);
  offset = {Moved(start, normal, distance), Moved(end, normal, distance)};
  return Status::Ok;
}

Status trace_OffsetArcElement(double distance, const TracePoint &p1, const TracePoint &p2, const TracePoint &p3,
                              OffsetElement &offset) {
  Arc arc;
  CoordFrame frame;
  QX_TRY(cvArc_Through3Points(p1.position, p2.position, p3.position, arc, frame));
  const Vec3 centre = ToWorld(frame, arc.centre);
  // The left side faces the centre on a counter-clockwise arc and away from it on a clockwise one.
  // With radius 5 and distance 2 the first comes out with radius 3, the second with 7.
  const double inwards = cvArc_IsNormalDown(frame) ? -1 : 1;
  const auto moved = [&](const TracePoint &p) {
    return Moved(p.position, UnitOrZero(centre - p.position) * inwards, distance);
  };

  // If the third point is still interior, the three points belong to a full circle, which ends
  // where it began. The first point is therefore repeated below as a fourth.
  const bool circle = p3.IsArcInterior();
  offset = {moved(p1), moved(circle ? p1 : p3), ring_Create<TracePoint>()};
  for (const TracePoint *p : {&p1, &p2, &p3}) ring_Append(*offset.piece, {p->flags | kPointOffset, moved(*p).point});
  if (circle) ring_Append(*offset.piece, offset.piece->front());
  return Status::Ok;
}

void trace_AppendCornerArc(std::uint32_t cornerFlag, const Vec3 &vertex, const OffsetEnd &from, const OffsetEnd &to,
                           double radius, double tolerance, Trace &trace, const TracePoint &pattern) {
  double angle = 0, chordAngle = 0;
  if (bs_VectorAngle(from.normal, to.normal, std::nullopt, angle) != Status::Ok) return;
  if (angle < kPointTolerance) {
    if (!trace.empty()) trace.back().position = to.point;
    return;
  }
  // A turn smaller than one chord needs no points between, as the straight line across it stays
  // within the tolerance. The test for a positive chord angle also protects the division below.
  if (bs_ArcAngleForSagitta(radius, tolerance, chordAngle) != Status::Ok || chordAngle <= 0 || angle < chordAngle)
    return;

  // A turn of 90 degrees with chords of at most 25 gives 3.6 + 1, cut to 4, plus 1: five steps of
  // 18 degrees. The loop adds the four points between them, as both ends belong to the elements.
  const int steps = static_cast<int>(angle / chordAngle + 1) + 1;
  const double step = CornerSense(from, to) * angle / steps;
  TracePoint point = pattern;
  point.flags |= cornerFlag;
  for (int i = 1; i < steps; ++i) {
    point.position = vertex + bs_RotateVector(from.normal, kAxisZ, i * step) * radius;
    ring_Append(trace, point);
  }
}

void trace_OffsetRawPieces(double distance, double tolerance, const Trace &trace, TraceList &pieces) {
  RawOffset raw{distance, tolerance};
  for (const TraceElement &element : trace_Elements(trace)) {
    std::optional<OffsetElement> offset = Offset(distance, element);
    if (!offset) continue;
    const TracePoint &start = *element.points[0];
    if (element.kind == ElementKind::Circle) {
      raw.AddElement(std::move(*offset), start, start);
      raw.Deliver(pieces);
      return;
    }
    if (raw.first && !TurnsLeft(raw.last, offset->start)) {
      // A turn to the left by 30 degrees has the sine 0.5 and ends the piece; one by 15 degrees
      // has 0.26 and stays in it without a corner. Before the first element `last` is all zero, so
      // neither branch is taken.
      raw.AddCorner(kPointCorner, start.position, offset->start, OffsetPoint(start, {}));
    } else if (Dot(raw.last.normal, offset->start.tangent) > kSharpTurn) {
      raw.Deliver(pieces);
    }
    raw.AddElement(std::move(*offset), start, start);
  }
  if (raw.first && trace_IsClosedXY(trace) && !TurnsLeft(raw.last, *raw.first)) {
    raw.AddCorner(kPointCorner, trace_LastPosition(trace), *raw.first, OffsetPoint(*raw.lastSource, {}));
    raw.Close(*raw.lastSource);
  }
  raw.Deliver(pieces);
  trace_SimplifyTraceList(kSimplifyTolerance, pieces);
}

TraceList trace_OffsetRawSingle(double distance, double tolerance, const Trace &trace) {
  RawOffset raw{distance, tolerance};
  for (const TraceElement &element : trace_Elements(trace)) {
    std::optional<OffsetElement> offset = Offset(distance, element);
    if (!offset) continue;
    const TracePoint &start = *element.points[0];
    if (raw.first && !TurnsLeft(raw.last, offset->start)) {
      // The exclusive or leaves the bits in which the two differ: 0x200 against 0x220 leaves 0x20,
      // which is no border, while 0 against 0x200 is one.
      const bool border = (raw.lastSource->flags ^ start.flags) & kPointReversedCopy;
      raw.AddCorner(border ? kPointBorderCorner : kPointCorner, start.position, offset->start, {start.flags});
    }
    raw.AddElement(std::move(*offset), start, element.endNode->data);
  }
  if (raw.first && trace_IsClosedXY(trace)) {
    raw.AddCorner(kPointBorderCorner, trace_FirstPosition(trace), *raw.first, {raw.lastSource->flags});
    raw.Close(trace.front());
  }
  TraceList list;
  raw.Deliver(list);
  trace_SimplifyTraceList(kSimplifyTolerance, list);
  return list;
}
