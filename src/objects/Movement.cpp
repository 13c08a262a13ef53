/*
 * Applies a movement to a trace or a mesh, repeats or reverses it, and tells whether it turns
 * level curves over. Each public function visits the variant, and overload resolution picks the
 * helper for the type it holds. A movement type therefore needs an Apply for Trace and for Mesh, a
 * Repeat and a TurnedUp, or the visits don't compile.
 */
#include "objects/Movement.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/meshtransform.h"

namespace {

void Apply(const MoveBy &by, Trace &trace) { trace_Translate(trace, by.vector); }
void Apply(const RotateAbout &by, Trace &trace) { trace_Rotate(trace, by.point, by.axis, by.angle); }
void Apply(const ScaleBy &by, Trace &trace) { trace_ScaleXYZ(trace, by.factors.x, by.factors.y, by.factors.z); }
void Apply(const MirrorAt &by, Trace &trace) { trace_Mirror(trace, by.plane, by.point); }
void Apply(const MapByFrame &by, Trace &trace) { trace_TransformByFrame(by.direction, by.frame, trace); }

void Apply(const MoveBy &by, Mesh &mesh) { mesh_Translate(mesh, by.vector); }
void Apply(const RotateAbout &by, Mesh &mesh) { mesh_Rotate(mesh, by.point, by.axis, by.angle); }
void Apply(const ScaleBy &by, Mesh &mesh) { mesh_ScaleXYZ(mesh, by.factors.x, by.factors.y, by.factors.z); }
void Apply(const MirrorAt &by, Mesh &mesh) { mesh_Mirror(mesh, by.plane, by.point); }
void Apply(const MapByFrame &by, Mesh &mesh) { mesh_TransformByFrame(by.direction, mesh, by.frame); }

MoveBy Repeat(const MoveBy &by, int times) { return {by.vector * times}; }
RotateAbout Repeat(const RotateAbout &by, int times) { return {by.point, by.axis, by.angle * times}; }
ScaleBy Repeat(const ScaleBy &by, int times) {
  return {{std::pow(by.factors.x, times), std::pow(by.factors.y, times), std::pow(by.factors.z, times)}};
}
MirrorAt Repeat(const MirrorAt &by, int) { return by; }
MapByFrame Repeat(const MapByFrame &by, int times) {
  if (times > 0) return by;
  return {by.direction == FrameMapping::ToLocal ? FrameMapping::ToWorld : FrameMapping::ToLocal, by.frame};
}

// The height of the upward unit vector once it has turned.
double TurnedUp(const MoveBy &) { return 1; }
double TurnedUp(const ScaleBy &) { return 1; }
// The part of the vector along the axis stays and the rest swings with the cosine. Half a turn
// about a level axis gives -1, a quarter turn 0, and any turn about Z gives 1.
double TurnedUp(const RotateAbout &by) { return std::lerp(std::cos(by.angle), 1, by.axis.z * by.axis.z); }
// This counts the view from above, not the true height: mirroring at XY changes only the heights
// of a level curve, so from above it looks the same.
double TurnedUp(const MirrorAt &by) { return by.plane == MirrorPlane::XY ? 1 : -1; }
// Right for both directions, since a rotation and its inverse share their diagonal.
double TurnedUp(const MapByFrame &by) { return by.frame.axes.z.z; }

double HeightOfTurnedUp(const Movement &movement) {
  return std::visit([](const auto &by) { return TurnedUp(by); }, movement);
}

}  // namespace

bool movement_MirrorsFromAbove(const Movement &movement) { return HeightOfTurnedUp(movement) < -kPointTolerance; }

bool movement_TurnsOver(const Movement &movement) { return HeightOfTurnedUp(movement) < kPointTolerance - 1; }

Movement movement_Repeat(const Movement &movement, int times) {
  return std::visit([&](const auto &by) -> Movement { return Repeat(by, times); }, movement);
}

void movement_Apply(const Movement &movement, Trace &trace) {
  std::visit([&](const auto &by) { Apply(by, trace); }, movement);
}

void movement_Apply(const Movement &movement, Mesh &mesh) {
  std::visit([&](const auto &by) { Apply(by, mesh); }, movement);
}
