// Depths that the user may not have meant: a level through more material than the tool is wide, a cut that takes none,
// one that takes the wall below a broken edge or the floor on which its curve lies, and one into what is under the
// part. The curve of a first level may lie on a pocket's floor, below all that it cuts.
//
//   path25_NoteLevels(top, levels, run);    // for each region, when its passes are made
//   ...
//   return path25_DoubtDepths(false, run);  // after the links
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

// Takes note of the levels of a region or a profile below its top.
void path25_NoteLevels(double top, const ZLevels &levels, PlanarRun &run);
// And of one of its curves: the cut may be all under the part, as from the edge that was on top before the part was
// turned over.
void path25_NoteUnderPart(const Trace &curve, double top, double floor, PlanarRun &run);
// And of a curve along which they cut a wall, which gets its heights here. Above `partFrom` the tool keeps off the
// part.
void path25_NoteWall(CutWall wall, double partFrom, const ZLevels &levels, PlanarRun &run);

// For what cuts with the tool's whole width. A facing without "Top (T)" may take no depth, for its curve lies where it
// ends; what stands above that it takes in steps of roughing. Fails as the search for the standing stock does, after
// which nothing may be projected.
Status path25_DoubtDepths(bool isFacing, const PlanarRun &run);

// Asks where a drawing lies at the bottom of its block, as it does once that is turned over, and the cut goes through
// what was to become the part. Fails as the search for the standing stock does.
Status path25_DoubtCurvesAtBottom(bool isFacing, const PlanarRun &run, bool &isAsked);

// Asks where the tool goes far below the stock, but not where the curve lies at the part's bottom: that has a question
// of its own.
void path25_DoubtBelowStock(const PlanarRun &run);

// Whether material may stand above one of the places under the middle of a tool: earlier operations may have cut it.
// Fails as the search for the standing stock does.
Status path25_MayStandAbove(const std::vector<Vec3> &places, double toolRadius, const PlanarRun &run, bool &mayStand);

// The most that a first cut may take, however wide it is. For what runs on lines (LineDoubts.h) the question about one
// that takes more.
double path25_MostOnLine(const PlanarRun &run);
void path25_DoubtMaterialOverLine(double depth, const PlanarRun &run);
