// Repeats the motion of a toolpath in other places. The header records stay in front and what follows the last position
// stays at the end. Every copy runs at the speeds of the first, and its cycles and helices are whole.
// What lowers the cuts leaves the crossings at their height (clscrossings.h).
//
// BadArgument when copies are asked of a toolpath without a position.
#pragma once

#include "cfiles/toolpath/edit/clstransform.h"

// A count of 0 moves or turns the toolpath itself; else copy k is moved or turned k times as far. Copies along a vector
// are entered by a transfer, an engage and a cut to their first position; turned and mirrored ones as the toolpath is.
Status cls_CopyAlongVector(int count, const Vec3 &vector, ClsToolpath &toolpath);
Status cls_RotateCopies(int count, const Vec3 &point, const Vec3 &axis, double angle, ClsToolpath &toolpath);
Status cls_AppendMirroredCopy(ClsToolpath &toolpath, MirrorPlane plane, const Vec3 &point);

struct ClsGrid {
  int columns = 1, rows = 1;
  double dx = 0, dy = 0;
};

// The toolpath is the grid's first cell. With links the copies go row by row, and the tool rises to the clearance
// height to transfer; without, column by column.
Status cls_InstanceXY(double clearanceZ, bool noLinks, const ClsGrid &grid, ClsToolpath &toolpath);

// The toolpath is one of the levels, which are `dz` apart and are cut from the top down. Each gets a Z-level marker.
Status cls_InstanceZ(double clearanceZ, int levels, double dz, ClsToolpath &toolpath);
