// Triangles for the polygons of one quadtree leaf, whose corners are numbered by place.
//
// Unlike tess.h it takes polygons that touch themselves and each other, and it keeps triangles small in space, where
// they must follow a surface.
#pragma once

#include <vector>

#include "cfiles/base/geometry/vec3.h"

struct FaceVertex {
  Vec3 share;  // its place, as shares of the parameter range
  Vec3 position;
};

using CornerRing = std::vector<int>;

// Appends counter-clockwise triples. What has no width gets none, nor does a clockwise polygon that touches no other,
// nor a tangle of hundreds of corners; so their area tells whether the polygons were sound.
void leaf_Triangulate(std::vector<CornerRing> rings, const std::vector<FaceVertex> &vertices,
                      std::vector<int> &triples);
