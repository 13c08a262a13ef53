// How much of a body stands in the way of what goes straight down.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "cfiles/mesh/geom.h"

// A level circle on its way down.
struct SinkingCircle {
  Vec3 top;
  double depth = 0, radius = 0;
};

// For each the length of metal that most of it meets. Which way the faces look plays no part.
std::vector<double> mesh_MetalBelow(const Geom &body, std::span<const SinkingCircle> circles);

// Calls visit(i, face, normal) for each face over boxes[i], or in it, but for upright ones.
void mesh_ForEachFaceOver(const Geom &body, std::span<const BoundingBox> boxes,
                          const std::function<void(int i, const Triangle &face, const Vec3 &normal)> &visit);
