// How the tool gets from one operation of a program to the next: straight up to the higher of both clearances, across,
// and then down. Each was lifted over what stands on its own ways, such as a clamp, so a slanting way would hit that.
//
// No toolpath can hold these moves, for they take two: they are made when a program is written.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/clsrecord.h"

// The positions to which the tool still has to go after `op` when `next` follow it, at transfer speed. Before the table
// turns they are those of TableTurn.h; before another tool there are none.
std::vector<ClsRecord> crossing_MovesAfter(const MopRecord &op, std::span<MopRecord *const> next,
                                           const BoundingBox &workpiece, const MachineRecord &machine);
