// The sheets that sheetview and the tests can open by name. A new sheet is one more entry in sheets.cpp.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "dialogs/Blocks.h"
#include "dialogs/SheetScene.h"

inline constexpr BoundingBox kSamplePart{{0, 0, 0}, {100, 100, 25}};

struct KnownSheet {
  MopType type;  // whose defaults it starts from
  // Returns when the sheet has ended, modal or not, with the id of the button that ended it. For a modeless operation
  // sheet that is told by the request which the main frame got; a second one throws.
  std::function<int(Blocks &blocks, const SheetScene &scene)> run;
};

const std::map<std::string, KnownSheet> &KnownSheets();
