// Reading the faces of a VRML file (*.wrl), version 1.0 or 2.0: one mesh for each index list of an IndexedFaceSet or an
// IndexedTriangleStripSet, over the point list of the same node or else the last one before it. Points are not merged.
//
// This is a scanner, not a reader of the scene: transforms, names (DEF and USE) and all other nodes play no part. The
// result is never metric. The end of the file is no failure: a list that it cuts gives no mesh, so there may be none.
// When it comes within a node, the meshes have Mesh::cutShort; when a transform is not the identity, they have
// Mesh::transformIgnored.
//
// Both give BadArgument for an index that names no point, and the status of tess_Triangulate for a face that it
// refuses.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/mesh/geom.h"

// Also CannotOpenFile.
Status VRMLInterface_ReadFile(const std::string &path, Owned<Geom> &geom);

// From where the file stands. What was added before a failure stays.
Status VRMLInterface_ReadMeshes(const std::string &path, InputFile &file, Geom &geom);
