// The ways in which objects are moved, as values: a command can keep one for undo and redo.
//
//   database.TransformObjects(kSelectedObjects, RotateAbout{.point = centre, .axis = kAxisZ, .angle = kPi / 2});
#pragma once

#include <variant>

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/TraceTransform.h"

struct MoveBy {
  Vec3 vector;
};

// Right-handed, in radians, about the line through the point along the unit axis.
struct RotateAbout {
  Vec3 point, axis;
  double angle = 0;
};

// About the origin; the factors are above 0.
struct ScaleBy {
  Vec3 factors;
};

struct MirrorAt {
  MirrorPlane plane{};
  Vec3 point;
};

struct MapByFrame {
  FrameMapping direction{};
  CoordFrame frame;
};

using Movement = std::variant<MoveBy, RotateAbout, ScaleBy, MirrorAt, MapByFrame>;

// The movement that many times in a row; -1 is the way back. A mirroring and a mapping know only 1 and -1.
Movement movement_Repeat(const Movement &movement, int times);

// Whether level curves are seen from above as in a mirror afterwards, so that what was left of them is on their right.
bool movement_MirrorsFromAbove(const Movement &movement);
// The same of curves that are level afterwards, too: a mirroring, or half a turn about a level axis.
bool movement_TurnsOver(const Movement &movement);

void movement_Apply(const Movement &movement, Trace &trace);
void movement_Apply(const Movement &movement, Mesh &mesh);
