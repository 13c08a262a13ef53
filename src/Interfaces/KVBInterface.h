// Reading the partner's two binary triangle formats, both in millimetres.
//
//   FF  loose triangles in single precision: one mesh, its corners merged within kPointTolerance
//   FX  blocks of numbered vertices and their triangles: one mesh for each block that has triangles, not merged
//
// Triangles that are collapsed, repeated or not finite are left out and counted in Mesh::leftOut. Bytes behind the
// last FX block, too few to begin another, give Mesh::cutShort.
// All give BadArgument for a file that holds less than it claims, or names a vertex that it lacks.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/geom.h"

// The extension chooses the format: "ff", "FF", "fx" or "FX". BadArgument for any other, for an empty path and for a
// file without triangles; CannotOpenFile.
Status KVBInterface_ReadFile(const std::string &path, std::string_view extension, Owned<Geom> &geom);

// From where the file stands. An FX file without triangles is no failure here: its geometry is null.
Status KVBInterface_ReadFF(const std::string &path, InputFile &file, Owned<Mesh> &mesh);
Status KVBInterface_ReadFX(const std::string &path, InputFile &file, Owned<Geom> &geom);
