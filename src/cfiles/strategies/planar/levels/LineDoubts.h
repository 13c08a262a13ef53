// What the user may not have meant of lines on which the tool runs, in place of beside them: a first cut through metal
// that still stands over the line, and several levels under a lip, of which the upper ones would mill that off.
//
//   path25_NoteLips(top, levels, run);  // for each line
//   path25_NoteFirstCuts(passes, lowest, run);
//   ...
//   return path25_DoubtLines(run);  // after the links
#pragma once

#include <span>

#include "cfiles/strategies/planar/PlanarRun.h"

// Whether the levels below a top, given as heights, go down so far that a lip should stay over the tool's head.
void path25_NoteLips(double top, std::span<const double> levels, PlanarRun &run);
// The passes that go along their lines before any other. What they have below `lowest` doesn't.
void path25_NoteFirstCuts(const TraceList &passes, double lowest, PlanarRun &run);

// Looks at the stock closely where much seems to stand. Fails as the search for its points does.
Status path25_DoubtLines(const PlanarRun &run);
