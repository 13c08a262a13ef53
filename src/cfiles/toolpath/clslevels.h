// A toolpath cut into levels at its Z-level markers.
//
// The value of a level is the lowest height at which it cuts. With a `fourthAxis` (cls_LevelAxis in machining/clsop.h)
// moves with a tool axis count too, by their distance from it.
#pragma once

#include <optional>

#include "cfiles/base/containers/array.h"
#include "cfiles/toolpath/files/clsmill.h"

struct ClsZLevel {
  ClsRecord *marker = nullptr, *last = nullptr;
  FeedClass startClass = FeedClass::Cut, endClass = FeedClass::Cut;  // in force at these two
  std::optional<double> value;                                       // none for a level without a cut
};

// Moves on to the next level, from a new ClsZLevel to the first; false when there is none.
bool cls_NextZLevel(const std::optional<ClsRotaryLine> &fourthAxis, const ClsToolpath &toolpath, ClsZLevel &level);

// The values of the levels that have one, in order.
ElemArray<double> cls_CollectZLevelValues(const std::optional<ClsRotaryLine> &fourthAxis, const ClsToolpath &toolpath);
