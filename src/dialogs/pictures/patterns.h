// The pictures of the cut patterns, seen from above.
#pragma once

#include <vector>

#include "cfiles/machining/MopParams.h"
#include "dialogs/pictures/Sketch.h"

struct PatternOptions {
  CutPattern pattern;
  CutDirection direction;
  bool fromFarSide = false;  // linear: from the top; stock offset: from outside
  bool cleanup = false;      // linear only
  friend bool operator==(const PatternOptions &, const PatternOptions &) = default;
};

// The corners of the passes that the picture shows, in the order of cutting, without the clean-up. A ring ends where it
// begins. Climb has the material that still stands on the tool's right.
std::vector<QPolygonF> PatternPasses(const PatternOptions &options);

void DrawPattern(Sketch &sketch, const PatternOptions &options);
void DrawCutConnections(Sketch &sketch, bool smooth);
