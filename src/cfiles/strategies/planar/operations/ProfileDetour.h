// Where the part stands higher than a profile's curve, its pass steps aside.
#pragma once

#include <functional>

#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/planar/operations/ProfileWall.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"

using PassTest = std::function<bool(const Trace &pass)>;

// `lists` has a pass beside the curve in each list, closed or open. A closed one goes round just what is in its way. In
// rooms that this closes all round it keeps its pieces, where the level above was cut, too. An open one keeps farther
// away all along. Without a way round it stays, to be cut (PartInTheWay::KeepPassesOff).
Status path25_StepAside(const ProfileWall &wall, const PatternValues &values, const PassTest &isCutAbove,
                        PlanarRun &run, List<TraceListHolder> &lists);
