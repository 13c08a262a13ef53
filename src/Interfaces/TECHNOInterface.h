// Reading the height grids of a 3D scanner (*.dat), in millimetres. The file is numbers between white space:
//
//   two that mean nothing here, the step in y, the step in x, the number of rows, the number of columns;
//   then the heights, row after row.
//
// The result is one mesh with its first node over the origin and two triangles to a cell. Those at a node that the
// scanner missed ("nan") are left out and counted in Mesh::leftOut. A last height with nothing behind it is read, but
// may have lost digits: it gives Mesh::cutShort.
//
// Both give EndOfData for a file with fewer numbers than it claims, BadFileFormat for a word that is no number, and
// BadArgument for fewer than two rows or columns or when no triangle is left.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/geom.h"

// Also BadArgument for an empty path, and CannotOpenFile.
Status TECHNOInterface_ReadFile(const std::string &path, Owned<Geom> &geom);

// From where the file stands.
Status TECHNOInterface_ReadGrid(const std::string &path, InputFile &file, Owned<Mesh> &mesh);
