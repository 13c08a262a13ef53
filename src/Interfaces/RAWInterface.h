// Reading RAW triangle files (*.raw): text with the nine coordinates of one triangle on each line. Lines with more or
// fewer words, such as the names of objects, are passed over.
//
// The result is one mesh whose corners are merged within kPointTolerance. The files carry no unit: it is never metric.
// Triangles that are collapsed, repeated or not made of numbers are left out and counted in Mesh::leftOut.
// A last line without its end is read, but may have lost digits: it gives Mesh::cutShort.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/geom.h"

// NullReference when the file can't be opened, BadArgument when it holds no triangle.
Status RAWInterface_ReadFile(const std::string &path, Owned<Geom> &geom);

// From where the file stands.
Status RAWInterface_ReadMesh(const std::string &path, InputFile &file, Owned<Mesh> &mesh);
