// Questions about lines on which the tool runs, in place of beside them:
// - The first cut goes through too much metal that still stands over the line.
// - There are several levels under a lip, and the upper ones would mill the lip off.
//
//   path25_NoteLips(top, levels, run);  // for each line
//   path25_NoteFirstCuts(passes, lowest, run);
//   ...
//   return path25_DoubtLines(run);  // after the links
#pragma once

#include <span>

#include "cfiles/strategies/planar/PlanarRun.h"

// Notes whether several levels, given as heights, go so far below a top that a lip should stay over the tool's head.
void path25_NoteLips(double top, std::span<const double> levels, PlanarRun &run);
// Notes the passes that go along their lines before any other. What they have below `lowest` is left out, for it is no
// first cut.
void path25_NoteFirstCuts(const TraceList &passes, double lowest, PlanarRun &run);

// Asks the questions. The stock is looked at closely where much seems to stand. Fails as the search for its points
// does.
Status path25_DoubtLines(const PlanarRun &run);
