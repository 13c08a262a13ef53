// The drop along a radial line: the tool comes from far out, with its axis on the line, towards the rotation axis.
// Most callers drop through a RotaryLineProjector (projrotary.h), which finds the triangles to try.
//
// All write `valid` and, at a contact, tip, contact, normal and element, in the world; a corner counts as one
// of its edges. A tool that would pass the axis stops on it, and is not valid. They use the geometry's marks: one drop
// at a time. BadArgument for a line without a direction.
#pragma once

#include "boxtree/boxtree.h"
#include "cfiles/contact/drop/TPOS.h"
#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/mesh/GRID.h"

// Onto the triangles in some cells of a grid of Grid4Ax.h.
Status TPOS_DropAlong(const RadialLine &line, const MillToolRecord &tool, Geom &geom, Grid &grid,
                      const Ring<GridCell> &cells, ToolPosition &position);

// Onto the triangles of a list.
Status TPOS_DropAlongHits(const RadialLine &line, const MillToolRecord &tool, Geom &geom,
                          const PtrDArray<MeshTriangle> &hits, ToolPosition &position);

// Onto the geometry's whole collision model, of which it opens only the boxes that could hold the tool higher.
Status TPOS_DropAlongModel(const RadialLine &line, const MillToolRecord &tool, Geom &geom, const CollisionModel &model,
                           ToolPosition &position);
