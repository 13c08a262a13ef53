// Where the part stands higher than a profile's curve, its pass steps aside.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/planar/operations/ProfileWall.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"

// `lists` has a pass beside the curve in each list, closed or open. A closed one goes round just what is in its way,
// and keeps its pieces in rooms that this closes all round; an open one keeps farther away all along. Without a way
// round it stays, to be cut (PartInTheWay::CutOut).
Status path25_StepAside(const ProfileWall &wall, const PatternValues &values, PlanarRun &run,
                        List<TraceListHolder> &lists);
