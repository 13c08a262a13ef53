// The lowest height of a map within a region: how deep the Z levels of a 2.5-axis operation can reach.
//
// Boundaries are taken as closed polylines, rounded to the nearest nodes. Both routines only lower `lowest`, so start
// with DBL_MAX or a known height.
#pragma once

#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/trace/regions/tracenest.h"

// Inside the node's boundary and outside its islands, the boundaries included.
void GBUFFSCAN2D_RegionMinHeight(const NestNode &region, const HeightMap &map, double &lowest);

// Also the first region inside the first island, and so on down; no other nested region.
void GBUFFSCAN2D_NestMinHeight(const NestNode &region, const HeightMap &map, double &lowest);
