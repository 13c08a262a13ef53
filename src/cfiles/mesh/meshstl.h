// Writing meshes as STL. The readers are in Interfaces/STLInterface.h.
#pragma once

#include <string>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/mesh/geom.h"

// One solid of the live triangles, with seven digits to a number; nothing for a mesh without triangles.
Status mesh_WriteStlAscii(OutputFile &file, const Mesh &mesh);

// How the header of every body written here begins.
inline constexpr std::string_view kStlBinaryTitle = "Tessaly STL File Output";

// One body, with header and count, of all triangles: the deleted ones too.
Status mesh_WriteStlBinary(OutputFile &file, const Mesh &mesh);

// One solid or body for each mesh. Other programs read only the first body of a binary file, so merge the meshes first.
// WriteFailed, and the old file stays, when the file can't be made or written.
Status geom_WriteStlAscii(const std::string &path, const Geom &geom);
Status geom_WriteStlBinary(const std::string &path, const Geom &geom);

// The seven lines of one triangle, for those who have no mesh.
void mesh_WriteStlAsciiFacet(OutputFile &file, const Vec3 &normal, const Triangle &corners);
