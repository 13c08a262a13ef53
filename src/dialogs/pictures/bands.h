// The pictures of passes on a curve, beside it and between two, seen from above.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

struct BandOptions {
  CurveCut cut;
  bool oneWay = false;
  CutSide start = CutSide::Right;  // of one curve only
  friend bool operator==(const BandOptions &, const BandOptions &) = default;
};

extern const Family<BandOptions> kCurvePictures, kBetweenPictures;
// Options that have no picture give that of the curve alone.
int CurvePicture(const BandOptions &options);
