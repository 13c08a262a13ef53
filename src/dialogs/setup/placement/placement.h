// Placing: the machine's zero on the part (SetMcs.cpp), the part in the stock (LocatePart.cpp), and both at the world's
// origin (LocateAll.cpp). The pages show every choice at once, and Cancel takes all of it back.
#pragma once

#include <functional>

#include "cfiles/base/geometry/bbox.h"

class CPickPropertySheet;

// The command for which "Locate All Geometry" asks.
struct LocateGeometryOwner {
  // On OK: moves the part with all that belongs to it, so that this point becomes the origin.
  std::function<void(const Vec3 &)> setOrigin;
  std::function<void()> cancel;
};

// The sheet frees itself once it is closed.
CPickPropertySheet &OpenLocateAllGeometry(LocateGeometryOwner owner);
