// The pictures of the machine's hole cycles, and of the way from hole to hole.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "cfiles/toolpath/clsrecord.h"
#include "dialogs/pictures/Family.h"

struct HoleTransferOptions {
  MopType operation;
  bool skims;
  friend bool operator==(const HoleTransferOptions &, const HoleTransferOptions &) = default;
};

struct SortOptions {
  bool sorted = false, highToLow = false, oneWay = false;
  friend bool operator==(const SortOptions &, const SortOptions &) = default;
};

extern const Singles kCyclePictures;
extern const Family<ClsCycleSubType> kDrillPictures;
extern const Family<HoleTransferOptions> kHoleTransferPictures;
extern const Family<SortOptions> kSortPictures;
