/*
 * Moves, scales, mirrors and re-heights the points of traces in place. The list routines that
 * change geometry hand a single-trace routine to ChangeList, which runs it on every node and then
 * marks the list changed once. Raising to a level works in stages that build on each other: curves
 * that dip below become chords, lines get corners where they cross, and then the low points are
 * lifted.
 */
#include "cfiles/trace/TraceTransform.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

template <class Move>
void MovePositions(Trace &trace, Move &&move) {
  for (TracePoint &point : trace) {
    for (Vec3 *position : {&point.position, &point.secondPosition, &point.thirdPosition}) *position = move(*position);
  }
}

template <class Change>
void ChangeList(TraceList &list, Change &&change) {
  for (TraceListNode &node : list) change(*node.trace);
  trace_MarkListChanged(list);
}

// Gives the index of the one coordinate that a mirroring changes. A value outside the enum, say
// one cast from an integer, gives nothing, and trace_Mirror then leaves the trace as it is.
std::optional<int> AxisAcross(MirrorPlane plane) {
  switch (plane) {
    case MirrorPlane::XY: return 2;
    case MirrorPlane::XZ: return 1;
    case MirrorPlane::YZ: return 0;
  }
  return std::nullopt;
}

// Tells which curves must become chords before their points are lifted. Lines are left to
// InsertCornersAtLevel, and a curve with its three points at one height can be lifted whole. The
// box of the fitted curve is tested because an arc can dip lower than the points that define it.
bool SlopesBelow(double level, const TraceElement &element) {
  if (!element.IsCurved()) return false;
  const double z = element.Start().z;
  if (bs_IsEqual(z, element.Position(1).z) && bs_IsEqual(z, element.Position(2).z)) return false;
  return trace_FitElement(element).Box().min.z < level - kZeroTolerance;
}

void InsertCornersAtLevel(double level, Trace &trace) {
  const double limit = level - kZeroTolerance;
  for (const TraceElement &element : trace_Elements(trace)) {
    const Vec3 &a = element.Start(), &b = element.End();
    // Only a line with one end below the limit and the other above it gets a corner, so b.z - a.z
    // below cannot be 0.
    if (element.IsCurved() || !(std::min(a.z, b.z) < limit && std::max(a.z, b.z) > limit)) continue;
    TracePoint corner = *element.points[0];
    // From z 4 to z 16 with level 10 the factor is 6 / 12 = 0.5. The clamp matters when the upper
    // end lies between the limit and the level: the factor would then pass 1 and put the corner
    // beyond the line.
    corner.position = Lerp(a, b, std::clamp((level - a.z) / (b.z - a.z), 0.0, 1.0));
    corner.position.z = level;
    ring_InsertAfter(element.startNode, trace, corner);  // behind the walk, which goes on from the element's end
  }
}

}  // namespace

void trace_Translate(Trace &trace, const Vec3 &vector) {
  MovePositions(trace, [&](const Vec3 &position) { return position + vector; });
}

void trace_Rotate(Trace &trace, const Vec3 &centre, const Vec3 &axis, double angle) {
  // Leaves the coordinates exactly as they are, where subtracting and adding the centre could
  // round them.
  if (angle == 0) return;
  const Matrix3 rotation = bs_AxisAngleMatrix(std::cos(angle), std::sin(angle), axis);
  MovePositions(trace, [&](const Vec3 &position) { return centre + rotation * (position - centre); });
}

void trace_Scale(Trace &trace, double factor) { trace_ScaleXYZ(trace, factor, factor, factor); }

void trace_ScaleXYZ(Trace &trace, double fx, double fy, double fz) {
  for (TracePoint &p : trace) {
    for (Vec3 *v : {&p.position, &p.secondPosition, &p.thirdPosition, &p.vector, &p.furtherTriple}) {
      *v = {v->x * fx, v->y * fy, v->z * fz};
    }
  }
}

void trace_Mirror(Trace &trace, MirrorPlane plane, const Vec3 &point) {
  const std::optional<int> axis = AxisAcross(plane);
  if (!axis) return;
  // A plane at x = 5 takes x = 7 to 2 * 5 - 7 = 3.
  for (TracePoint &p : trace) p.position[*axis] = 2 * point[*axis] - p.position[*axis];
}

void trace_TransformByFrame(FrameMapping direction, const CoordFrame &frame, Trace &trace) {
  const bool toWorld = direction == FrameMapping::ToWorld;
  for (TracePoint &point : trace) {
    // A position goes through the whole frame, origin included. The vector is a direction, so it
    // goes through the axes alone.
    point.position = toWorld ? ToWorld(frame, point.position) : ToLocal(frame, point.position);
    point.vector = toWorld ? ToWorld(frame.axes, point.vector) : ToLocal(frame.axes, point.vector);
  }
}

Owned<Trace> trace_CopyInFrame(const CoordFrame &frame, const Trace &trace) {
  Owned<Trace> copy = trace_Copy(trace);
  trace_TransformByFrame(FrameMapping::ToLocal, frame, *copy);
  return copy;
}

void trace_TranslateTraceList(TraceList &list, const Vec3 &vector) {
  ChangeList(list, [&](Trace &trace) { trace_Translate(trace, vector); });
}

void trace_RotateTraceList(TraceList &list, const Vec3 &centre, const Vec3 &axis, double angle) {
  ChangeList(list, [&](Trace &trace) { trace_Rotate(trace, centre, axis, angle); });
}

void trace_ScaleTraceList(TraceList &list, double factor) {
  ChangeList(list, [&](Trace &trace) { trace_Scale(trace, factor); });
}

void trace_MirrorTraceList(TraceList &list, MirrorPlane plane, const Vec3 &point) {
  ChangeList(list, [&](Trace &trace) { trace_Mirror(trace, plane, point); });
}

void trace_TransformTraceList(FrameMapping direction, const CoordFrame &frame, TraceList &list) {
  ChangeList(list, [&](Trace &trace) { trace_TransformByFrame(direction, frame, trace); });
}

void trace_SetZ(double z, Trace &trace) {
  for (TracePoint &point : trace) point.position.z = z;
}

void trace_SetZTraceList(double z, TraceList &list) {
  for (TraceListNode &node : list) trace_SetZ(z, *node.trace);
}

// Spreads the height over the distance walked in XY. For straight steps of 3 and 9 from z0 = 0 to
// z1 = 10, the middle point gets 10 * 3 / 12 = 2.5. Writing z during the walk does not disturb the
// distances, which ignore it.
void trace_RampZ(double z0, double z1, Trace &trace) {
  if (trace.empty()) return;
  const double length = trace_GetLengthXY(trace);
  double walked = 0;
  Vec3 previous = trace_FirstPosition(trace);
  for (TracePoint &point : trace) {
    walked += DistanceXY(std::exchange(previous, point.position), point.position);
    // A trace with no extent in XY would divide by zero, so its points get z0 instead.
    point.position.z = length > kZeroTolerance ? z0 + (z1 - z0) * walked / length : z0;
  }
  // Sets the end height exactly, whatever rounding the sum has picked up. It also gives z1 to the
  // last point of a trace without extent, and to a lone point.
  trace.back().position.z = z1;
}

void trace_RaiseToLevel(double level, Trace &trace) {
  for (const TraceElement &element : trace_Elements(trace)) {
    if (SlopesBelow(level, element)) trace_StrokeElement(bs_GetTolerance(Tolerance::General), element, trace);
  }
  // Must follow the stroking, so that the new chords get corners too, and precede the lifting,
  // which removes the crossings. Without a corner, a line from z 16 to z 4 would slope to level 10
  // over its whole length.
  InsertCornersAtLevel(level, trace);
  for (TracePoint &point : trace) {
    if (point.position.z < level - kZeroTolerance) point.position.z = level;
  }
}

void trace_RaiseTraceListToLevel(double level, TraceList &list) {
  ChangeList(list, [&](Trace &trace) { trace_RaiseToLevel(level, trace); });
}

BoundingBox trace_GetBoundingBoxInFrame(const CoordFrame *frame, const Trace &trace) {
  return frame ? trace_GetTightBox(*trace_CopyInFrame(*frame, trace)) : trace_GetTightBox(trace);
}
