// The contours on which a tool runs at one height: round everything that it can't enter, and along the walls of each
// pocket in that.
#pragma once

#include <unordered_map>

#include "cfiles/strategies/field/LevelWalls.h"

struct LevelBorders {
  FieldAreas solids, hollows;  // where the tool would rest higher, and where it can stand among that
  std::unordered_map<const FieldArea *, Owned<Trace>> contours;  // the outer border of each
};

// Only areas that the rim has not stopped are hollows. Fails as path_TraceArea does.
Status path_TraceLevel(LevelWalls &walls, int level, LevelBorders &borders);
