// The pictures of setting up: stocks, the points of a box, the construction grid, the feeds.
#pragma once

#include <cstdint>

#include "dialogs/pictures/Family.h"

inline constexpr int kBoxStockPicture = 2001, kCylinderStockPicture = 2002, kPartBoxStockPicture = 2003,
                     kPartCylinderStockPicture = 2004, kOffsetStockPicture = 2005, kRegionsStockPicture = 2006,
                     kToolpathStockPicture = 2007, kBoxRegionPicture = 2008, kPickedOriginPicture = 2009,
                     kGridPicture = 2010, kFeedsPicture = 2011;
extern const Singles kStockPictures;

// One of the 27 points of a box.
struct BoxPoint {
  enum class Face : std::int32_t { Top, Middle, Bottom } face{};
  std::int32_t position = 0;  // seen from above, row by row from the north-west

  // Of the box's size, from its lowest corner.
  double ShareX() const { return position % 3 / 2.0; }
  double ShareY() const { return 1 - position / 3 / 2.0; }
  double ShareZ() const { return 1 - static_cast<int>(face) / 2.0; }
  friend bool operator==(const BoxPoint &, const BoxPoint &) = default;
};

// With the origin there; and with part and stock meeting there.
extern const Family<BoxPoint> kBoxPointPictures, kAlignmentPictures;
