// The classes that have faces or triangles. Each is read from the data of its object.
#pragma once

#include "kits/opennurbs/curves.h"

// With the file's parameters. None for what is no sound surface of a known class.
std::optional<NlibSurface> ReadSurface(StoredObject object);
std::optional<NlibSurface> ReadBareNurbsSurface(Chunk &data);

struct StoredBrep {
  ON_Brep brep;
  int lostFaces = 0;
  std::vector<ON_Mesh> displayMeshes;  // when the archive keeps them
};
StoredBrep ReadBrep(Chunk &data);
StoredBrep ReadExtrusion(Chunk &data);

ON_Mesh ReadMesh(Chunk &data);

// Makes it look the other way: u runs backwards, in the trims too.
void TurnOver(ON_BrepFace &face);

std::int64_t BytesOf(const ON_BrepFace &face);
std::int64_t BytesOf(const ON_Geometry &geometry);
