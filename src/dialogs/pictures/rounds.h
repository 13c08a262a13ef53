// The pictures of rays and spirals about a centre, seen from above at a slant.
#pragma once

#include <QPolygonF>

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

struct RoundOptions {
  CutDirection direction;
  bool fromOutside = false;
  bool oneWay = false;   // rays on a part; those in a pocket run one way unless the direction is mixed
  bool cleanup = false;  // in a pocket
  friend bool operator==(const RoundOptions &, const RoundOptions &) = default;
};

// What the pictures show, in the order of cutting.
std::vector<QPolygonF> RayPasses(const RoundOptions &options);
QPolygonF SpiralPass(const RoundOptions &options);

extern const Singles kRoundStepPictures;
extern const Family<RoundOptions> kRayPictures, kSpiralPictures, kPocketRayPictures, kPocketSpiralPictures;
