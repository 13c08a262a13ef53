// Reading the triangles of a DXF file that is text, without the drawing kit: one mesh for each polyface mesh, in the
// order of the file, and last one for all 3DFACE entities, whose corners are merged within kPointTolerance.
//
// Sections are not told apart: what stands in a block is read once, in the block's own coordinates. The result is never
// metric, and has no mesh when the file has no faces. An entity's groups may come in any order. A 3DFACE that lacks
// one of its twelve coordinates is left out and counted in Mesh::leftOut. A file without "EOF" gives Mesh::cutShort.
//
// Both give NoValidData for a polyface mesh that holds less than it claims, and BadArgument for one with a negative
// count or a corner that is none of its vertices.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/geom.h"

// Also CannotOpenFile.
Status DXFGeom_ReadMeshFile(const std::string &path, Owned<Geom> &geom);

// From where the file stands. What was added before a failure stays.
Status DXFGeom_ReadMeshes(const std::string &path, InputFile &file, Geom &geom);
