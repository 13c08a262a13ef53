// Selected curves in which the tool has no room, beside others that it cuts: they would stay solid without a word.
//
//   path25_NoteRoom(curve, levels, run);  // for each region or profile, when its passes are made
//   ...
//   path25_RemarkTightCurves(run);        // after the links, for where nothing is cut the refusal says why
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

// A closed curve counts when it has levels, and no pass on any.
void path25_NoteRoom(const Trace &curve, const ZLevels &levels, PlanarRun &run);
void path25_RemarkTightCurves(const PlanarRun &run);
