// The pictures of a part on the rotary table.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

struct RotaryOptions {
  RotaryCut cut;
  bool highToLow, oneWay;
  friend bool operator==(const RotaryOptions &, const RotaryOptions &) = default;
};

extern const Singles kRotaryPictures;
extern const Family<RotaryOptions> kRotaryPassPictures;
