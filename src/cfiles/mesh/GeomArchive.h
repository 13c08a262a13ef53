// A geometry inside a binary file: the stock in a part file, and what the converters hand over.
//
//   int32 count of meshes; a 0 ends it here
//   name (129 bytes), int32 unit flag, int32 source
//   the meshes, in the layout (mesharchive.h) of the part file's version: V1 up to 2.5, V2 in 2.54, V3 from 3 to 5
//
// NURBS surfaces are not stored.
#pragma once

#include "cfiles/mesh/geom.h"
#include "cfiles/mesh/mesharchive.h"

// The version in which the converters write a file that holds nothing but one geometry.
inline constexpr double kConverterArchiveVersion = 4;

// Null is written as a geometry without meshes. An empty mesh, which V1 and V2 can't hold, is left out there.
// UnknownArchiveVersion, before the first byte, for any but 2.5, 2.54, 3, 4 and 5.
Status GeomArchive_Write(double version, OutputFile &file, const Geom *geom);

// Null for a count of 0. Fails as the mesh readers do; UnknownArchiveVersion for meshes of a version above 5.
Status GeomArchive_Read(double version, InputFile &file, Owned<Geom> &geom);

// The oldest form, in which name, unit and source follow even a count of 0: never null.
Status GeomArchive_ReadV1(InputFile &file, Owned<Geom> &geom);
