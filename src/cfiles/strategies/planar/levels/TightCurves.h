// Selected curves in which the tool has no room, while it cuts others. Without a remark the user may not notice that
// they stay solid.
//
//   path25_NoteRoom(curve, levels, run);  // for each region or profile, when its passes are made
//   ...
//   path25_RemarkTightCurves(run);        // after the links, for where nothing is cut the refusal says why
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

// Counts a closed curve that has levels, but no pass on any of them.
void path25_NoteRoom(const Trace &curve, const ZLevels &levels, PlanarRun &run);
void path25_RemarkTightCurves(const PlanarRun &run);
