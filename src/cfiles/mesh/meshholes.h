// Holes in a surface that lacks triangles, as scans do. The tool would fall through them.
#pragma once

#include "cfiles/mesh/geom.h"

// Counts the rims, closed ways along edges with one triangle, whose triangles lie outwards, and which are at least
// `narrowest` wide: twice their area over their length. So the rim of an open skin is none, nor is the end of a tube,
// nor one with another rim beside it, where faces meet that don't share their corners. 0 where most of them don't.
int geom_CountHoles(double narrowest, const Geom &geom);
