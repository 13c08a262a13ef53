// How the tool gets from one operation of a program to the next: straight up to the higher of both clearances, across,
// and then down. Each clearance was only lifted over what stands in the way of its own operation, such as a clamp. A
// slanting move between the two heights could hit that.
//
// No toolpath can hold these moves, for they depend on two operations: they are made when a program is written.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/clsrecord.h"

// The positions to which the tool still has to go after `op` when `next` follow it, at transfer speed. Before the table
// turns there is only the rise of TableTurn.h, and before a tool change there are none.
std::vector<ClsRecord> crossing_MovesAfter(const MopRecord &op, std::span<MopRecord *const> next,
                                           const BoundingBox &workpiece, const MachineRecord &machine);
