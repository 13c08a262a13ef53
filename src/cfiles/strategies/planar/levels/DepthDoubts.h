// Questions about depths that the user may not have meant:
// - a level goes through more material than the tool is wide, as the first one may if its curve lies on the floor of a
//   pocket, below all that is cut;
// - a cut takes no material;
// - a cut takes the wall below a broken edge, or the floor on which its curve lies (BrokenEdges.h);
// - a cut goes into what is under the part.
//
//   path25_NoteLevels(top, levels, run);    // for each region, when its passes are made
//   ...
//   return path25_DoubtDepths(false, run);  // after the links
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

// Takes note of the levels of a region or a profile below its top.
void path25_NoteLevels(double top, const ZLevels &levels, PlanarRun &run);
// Notes whether a curve lies at the part's bottom, so that all of its cut is under the part. The curve may be the edge
// that was on top before the part was turned over.
void path25_NoteUnderPart(const Trace &curve, double top, double floor, PlanarRun &run);
// Notes a curve along which the levels cut a wall, and fills in the heights of `wall`. The tool keeps off the part
// above `partFrom`: a wall that reaches higher isn't noted.
void path25_NoteWall(CutWall wall, double partFrom, const ZLevels &levels, PlanarRun &run);

// Asks about the depths that were noted, for operations that cut with the tool's whole width. Call this last: it may
// overwrite the offsets in the part's meshes, and with them every projection on the part. Fails as the search for the
// standing stock does.
//
// A facing without "Top (T)" needs no depth, for its curve lies where the cut ends. What stands above the curve is cut
// in steps of roughing.
Status path25_DoubtDepths(bool isFacing, const PlanarRun &run);

// Asks when a drawing lies at the bottom of its block, as it does once the block is turned over, and the cut goes
// through what was to become the part. Fails as the search for the standing stock does.
Status path25_DoubtCurvesAtBottom(bool isFacing, const PlanarRun &run, bool &isAsked);

// Asks when the tool goes far below the stock, but not if a curve lies at the part's bottom: that has a question of its
// own.
void path25_DoubtBelowStock(const PlanarRun &run);

// Whether material may stand above one of the places: it may, unless earlier operations are known to have cut it. Fails
// as the search for the standing stock does.
Status path25_MayStandAbove(const std::vector<Vec3> &places, const PlanarRun &run, bool &mayStand);

// How deep a first cut may go through material, whatever the width of the tool.
double path25_MostOfFirstCut(const PlanarRun &run);
// Asks about a first cut that goes deeper than that, for operations that run on lines (LineDoubts.h).
void path25_DoubtMaterialOverLine(double depth, const PlanarRun &run);
