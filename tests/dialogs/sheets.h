// The sheets that sheetview and the tests can open by name. A new sheet is one more entry in sheets.cpp.
#pragma once

#include <map>
#include <string>

#include "cfiles/base/bbox.h"
#include "dialogs/Blocks.h"

inline constexpr BoundingBox kSamplePart{{0, 0, 0}, {100, 100, 25}};

// Runs a sheet on the blocks, in millimetres, and gives what its DoModal gave.
using SheetRunner = int (*)(Blocks &blocks, const BoundingBox &part);
const std::map<std::string, SheetRunner> &KnownSheets();
