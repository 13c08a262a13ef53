// Which way the normals of a part point. Those of a solid point out of it until the part is mirrored; from then on they
// point into the material.
#pragma once

#include <unordered_set>

#include "cfiles/mesh/geom.h"

// The meshes whose normals point into the material. A closed mesh tells it by itself. Open ones, as a solid has for
// each of its faces, tell it together with those whose boxes meet theirs; a mirrored copy that touches its original
// tells its own. What encloses nothing, like an open surface, is never inside out.
std::unordered_set<const Mesh *> geom_FindInsideOutMeshes(const Geom &part);
