// A box at any angle, and the tests of overlap on which the collision model rests. What touches, overlaps.
#pragma once

#include "cfiles/mesh/TRI.h"

struct OrientedBox {
  CoordFrame frame;  // its centre and its unit axes
  Vec3 halfSize;

  // How far it extends from its centre in a unit direction.
  double ReachAlong(const Vec3 &direction) const {
    const Vec3 along = ToLocal(frame.axes, direction);
    return std::abs(along.x) * halfSize.x + std::abs(along.y) * halfSize.y + std::abs(along.z) * halfSize.z;
  }

  // The corner that lies farthest in a direction.
  Vec3 Farthest(const Vec3 &direction) const {
    const Vec3 along = ToLocal(frame.axes, direction);
    return ToWorld(frame, {std::copysign(halfSize.x, along.x), std::copysign(halfSize.y, along.y),
                           std::copysign(halfSize.z, along.z)});
  }
};

enum class BoxOverlap { Apart, Partly, Inside };

// How `box` lies to `other`. It errs towards Partly, by a millionth of their sizes.
BoxOverlap boxtree_CompareBoxes(const OrientedBox &box, const OrientedBox &other);

bool boxtree_TrianglesMeet(const Triangle &a, const Triangle &b);
