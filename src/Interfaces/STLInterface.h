// Reading STL files, as text or binary, into a geometry of one mesh whose corners are merged within kPointTolerance.
//
// The files carry no unit: the result is never metric, and the caller decides. Their normals are ignored. Triangles
// that are collapsed or repeated are left out and counted in Mesh::leftOut; so are those with a coordinate that can't
// be read, which also gives Mesh::cutShort. A text whose last solid is not closed gives the triangles that are whole,
// and Mesh::cutShort.
//
// All give CannotOpenFile, or BadArgument for a file that holds no triangle or fewer than it claims.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/geom.h"

enum class StlFormat { Neither = -1, Ascii = 0, Binary = 1 };

// Goes by size and content: a binary file may well begin with "solid".
Status STLInterface_DetectFormat(const std::string &path, StlFormat &format);

// The geometry is named after the file, the mesh after the whole path.
Status STLInterface_ReadAscii(const std::string &path, Owned<Geom> &geom);
Status STLInterface_ReadBinary(const std::string &path, Owned<Geom> &geom);
// Whichever of the two the file is; BadFileFormat when it is neither.
Status STLInterface_Read(const std::string &path, Owned<Geom> &geom);

// From where the file stands. All solids of a text make one mesh, and so do all bodies of a binary file that we
// wrote. Other bytes behind the first body count as so many triangles left out as they could hold, and give
// Mesh::cutShort; zeros don't.
Status STLInterface_ReadAsciiMesh(const std::string &path, InputFile &file, Owned<Mesh> &mesh);
Status STLInterface_ReadBinaryMesh(const std::string &path, InputFile &file, Owned<Mesh> &mesh);
