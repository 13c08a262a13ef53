// What the tool does before the table turns.
//
// A toolpath ends not far above the workpiece, whose corners would come round into the tool. So the tool first goes
// straight up, and only then the table turns and the tool crosses. No toolpath can hold this move, because it starts
// where the operation before has left the tool: it is made when a program is written.
#pragma once

#include <span>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/clsrecord.h"

// The move with which `op` has to end when `next` follow it: straight up, until the corner of the workpiece that is
// farthest from the axis can pass below the tool, or to the clearance of the 4th-axis operation that follows if that is
// higher. None when the tool is as high already, or moves on before the table turns.
std::optional<ClsRecord> turn_RiseAfter(const MopRecord &op, std::span<MopRecord *const> next,
                                        const BoundingBox &workpiece, const MachineRecord &machine);
