// Where the entities of a drawing lie.
#pragma once

#include "cfiles/base/geometry/Affine.h"
#include "kits/drawing/OdDb.h"

// From the coordinates of the plane with this normal to those of the block. A normal of no length counts as Z.
Affine OdPlaneOf(const Vec3 &normal);

// From the referenced block to the one that holds the reference, for one copy of an array.
Affine OdBlockTransform(const OdDbBlockReference &reference, const Vec3 &basePoint, int column, int row);

// About the Z axis, then to the point.
Affine OdTurnedAt(const Vec3 &point, double rotation);
