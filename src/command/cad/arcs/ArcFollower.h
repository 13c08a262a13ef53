// ArcFollower: an arc about a centre that follows the mouse. It keeps the way round in which it was begun, also beyond
// half a turn, until the mouse comes back across the start.
//
//   ArcFollower arc(centre, start);
//   arc.Follow(mouse);                                       // at every move
//   trace_MakeArc3Points(start, arc.PointAt(0.5), arc.PointAt(1));
//
// All points are level, at the same height.
#pragma once

#include "cfiles/base/geometry/vec3.h"

class ArcFollower {
 public:
  ArcFollower() = default;
  ArcFollower(const Vec3 &arcCentre, const Vec3 &arcStart) : centre(arcCentre), start(arcStart) {}

  // Nothing happens while the mouse is on the centre.
  void Follow(const Vec3 &mouse);

  // Radians, counter-clockwise positive, less than a full turn.
  double Sweep() const { return sweep; }
  // 0 at the start, 1 in the direction of the mouse.
  Vec3 PointAt(double t) const;

 private:
  Vec3 centre, start;
  double sweep = 0;
};
