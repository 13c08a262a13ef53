// The solids of a job's `solid` statement. Each becomes a mesh of its own; they may reach into each other.
//
//   box X0 Y0 Z0 X1 Y1 Z1
//   wedge X0 Y0 Z0 X1 Y1 Z1 Z2     its top goes from Z1 at X0 to Z2 at X1
//   prism Z0 Z1 FIGURE             a closed figure of jobregions.h, all of which can be seen from its centroid
//   loft S Z S Z ... FIGURE        the figure scaled by each S about its centroid, at the height Z. The profile runs
//                                  outward below and inward on top: a cone is `loft 0 0 1 0 0 10 circle 0 0 8`, a
//                                  block with a pocket `loft 0 0 2 0 2 10 1 10 1 4 0 4 rect -10 -10 10 10`
//   plate Z0 Z1 FIGURE FIGURE ...  what the outer figure encloses without the ones in it
//   sphere X Y Z RADIUS
//   barrel LENGTH RADIUS           half a cylinder that lies on z = 0, along x from the origin
//   lying SOLID                    any of these with its Z along X, its X along Y and its Y along Z
//   hills SIZE TRIANGLES [NOISE]   HillsSoup
//   floor SEED                     a plate -30 -22 -3 to 30 22 0 with a wall or none, and up to four bosses at random,
//                                  whose feet are fillets or sharp
//   counterbores SEED              a plate -7 -7 -8 to 77 35 0 with 18 of them 4 deep, at random places, over through
//                                  holes: six each for M4, M5 and M6 (8, 10 and 11 wide)
//   hard                           on a plate 0 0 -3 to 64 46 0: a round boss 8 high, a wall 6 high and a pin 7
//                                  high, both 0.3 thick, a star 5 high, and a slanting slot 6 high and 6.7 wide
#pragma once

#include "cfiles/mesh/shapes.h"
#include "cfiles/strategies/job/Words.h"

std::vector<Soup> TakeSolids(Words &words);

// What stands on the regions that these curves make; a failure throws.
Owned<Geom> ExtrudeCurves(const TraceList &curves, double bottom, double top, double tolerance);
