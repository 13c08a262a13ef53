// The pictures of the cut patterns, seen from above.
#pragma once

#include <QPolygonF>
#include <vector>

#include "cfiles/machining/MopParams.h"
#include "dialogs/pictures/Family.h"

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

extern const Family<PatternOptions> kPatternPictures;
// Options that the pattern ignores don't count.
int PatternPicture(PatternOptions options);

// Parallel passes over the part.
struct ParallelOptions {
  CutDirection direction;
  CutSide start;
  friend bool operator==(const ParallelOptions &, const ParallelOptions &) = default;
};
extern const Family<ParallelOptions> kParallelPictures;

struct ConnectionOptions {
  CutPattern pattern;  // Offset or PartOffset
  bool smooth;
  friend bool operator==(const ConnectionOptions &, const ConnectionOptions &) = default;
};
extern const Family<ConnectionOptions> kConnectionPictures;
