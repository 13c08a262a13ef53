// The pictures of the 2.5-axis operations: passes along a wall, their widths and depths, and engraving.
#pragma once

#include <QPolygonF>

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

struct ProfileOptions {
  CutDirection direction;
  CutSide side;
  friend bool operator==(const ProfileOptions &, const ProfileOptions &) = default;
};

// What the picture shows, in the order of cutting. Its curve runs to the right.
std::vector<QPolygonF> ProfilePasses(const ProfileOptions &options);

extern const Singles kWallPictures;
extern const Family<CutDirection> kWallFinishPictures;
extern const Family<ProfileOptions> kProfilePictures;
