// What the tool does before the table turns.
//
// A toolpath ends not far above the workpiece, whose corners would come round into the tool. So it first goes straight
// up, and only then the table turns and the tool crosses. No toolpath can hold that move, for where the tool stands is
// up to the operation before: it is made when a program is written.
#pragma once

#include <span>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/clsrecord.h"

// The move with which `op` has to end when `next` follow it: to above the farthest corner of the workpiece from the
// axis, and to the clearance of a 4th-axis operation if that is higher. None when the tool stands as high, or goes
// somewhere else before the table turns.
std::optional<ClsRecord> turn_RiseAfter(const MopRecord &op, std::span<MopRecord *const> next,
                                        const BoundingBox &workpiece, const MachineRecord &machine);
