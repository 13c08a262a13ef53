// What the readers of triangle files share: the way from a path to a geometry, and from a file's tables to a mesh.
// A mesh is named after the path of its file.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/mesh/geom.h"

using MeshReading = Status (*)(const std::string &path, InputFile &file, Owned<Mesh> &mesh);
using GeomReading = Status (*)(const std::string &path, InputFile &file, Geom &geom);

// Opens the file, lets `read` fill the `empty` geometry with one mesh or with many, and hands that out.
// CannotOpenFile, or the status of `read`.
Status partfile_Read(const std::string &path, MeshReading read, Owned<Geom> empty, Owned<Geom> &geom);
Status partfile_Read(const std::string &path, GeomReading read, Owned<Geom> empty, Owned<Geom> &geom);

// Triangles as three numbers each into a table of points, counted from 0 and not yet checked.
struct IndexedFaces {
  VertexNumbers triples;
  int leftOut = 0;

  void Add(int a, int b, int c) {
    for (const int number : {a, b, c}) array_Append(number, triples);
  }
};

// The points are not merged and keep their order. Those that no triangle names are dropped, since many small meshes may
// share one large table. A triangle with a corner that is not finite is left out and counted, and gives Mesh::cutShort.
// BadArgument for a number outside the table; a null mesh when no triangle with an area is left.
Status partfile_CreateMesh(const std::string &path, const ElemArray<Vec3> &points, IndexedFaces faces,
                           Owned<Mesh> &mesh);
// The same, into a geometry, which counts the triangles when no mesh comes of them.
Status partfile_AddMesh(const std::string &path, const ElemArray<Vec3> &points, IndexedFaces faces, Geom &geom);

// Sets Mesh::cutShort in all.
void partfile_MarkCutShort(Geom &geom);
