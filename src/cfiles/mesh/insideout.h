// Which way the normals of a part point. Those of a solid point out of it until the part is mirrored; from then on they
// point into the material.
#pragma once

#include "cfiles/mesh/geom.h"

// Marks (geom_NextMark) the triangles whose normals point into the material, and gives that mark. Open meshes, as a
// solid has for each of its faces, tell it together with those whose boxes meet theirs, and so do the connected bodies
// of a closed mesh. A mirrored copy that touches its original tells its own, and so does a solid with planes over its
// holes. What encloses nothing, like an open surface, is never inside out.
MeshMark geom_MarkInsideOut(Geom &part);
