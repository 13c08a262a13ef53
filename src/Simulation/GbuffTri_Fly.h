// A height map, the simulated stock, as triangles for the view or an STL file. No mesh is kept: each patch of 2 x 2
// cells becomes 2, 4, 6 or 8 triangles as it is met, the fewer the flatter it is within a tenth of the map's tolerance.
//
// Every triangle faces out of the material. A range with an odd number of cells loses its last column or row; the maps
// of stocks have an even number.
#pragma once

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/contact/stock/GBUFF.h"

// Nodes of the map, both ends included.
struct NodeRange {
  int firstColumn = 0, lastColumn = 0, firstRow = 0, lastRow = 0;
};

inline NodeRange GbuffTri_WholeMap(const HeightMap &map) { return {0, map.nx - 1, 0, map.ny - 1}; }

// One solid as text: the top and the walls, without a bottom.
Status GbuffTri_WriteStl(OutputFile &file, const HeightMap &map, const NodeRange &range);

// With the bottom, and coloured by the marks of the nodes. It goes tile by tile through display_DrawKept, so a view
// that keeps its tiles is only sent those that were cut since its last repaint.
void GbuffTri_Draw(const HeightMap &map, const NodeRange &range);

// Whether the heights of three nodes in a line bend by less than the threshold.
bool GbuffTri_IsFlat(const HeightMap &map, MapNode p, MapNode m, MapNode q, double threshold);

// These write or draw one triangle, but none that lies at the floor.
void GbuffTri_WriteFacet(OutputFile &file, const HeightMap &map, MapNode a, MapNode b, MapNode c);
void GbuffTri_DrawTriangle(const HeightMap &map, MapNode a, MapNode b, MapNode c);

// Draws a triangle in its colour. It counts as cut where it rises from the corners that were cut to those that were
// not.
void GbuffTri_SelectColor(const Vec3 &a, const Vec3 &b, const Vec3 &c, CellMark markA, CellMark markB, CellMark markC);
