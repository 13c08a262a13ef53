// Where the part stands higher than a profile's curve, its pass steps aside.
#pragma once

#include <functional>

#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/planar/operations/ProfileWall.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"

using PassTest = std::function<bool(const Trace &pass)>;

// Leads the passes beside a curve round what the part has in their way. Each of the `lists` has one pass.
// - A closed pass goes round just what is in its way. In rooms that the part closes all round it keeps its pieces, if
//   the level above was cut there, too.
// - An open pass keeps farther away from the curve all along.
// - A pass for which there is no way round stays as it is. PartInTheWay::KeepPassesOff takes out of it what
//   enters the part.
Status path25_StepAside(const ProfileWall &wall, const PatternValues &values, const PassTest &isCutAbove,
                        PlanarRun &run, List<TraceListHolder> &lists);
