// Shape: points, lines or triangles, ready to be sent to OpenGL. Its floats count from an origin nearby, so that a part
// far out in the world keeps its precision.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/host/StockScene.h"

enum class Primitive { Points, Lines, Triangles };

struct ShapeVertex {
  FloatVec3 position, normal;  // only triangles have normals
  RgbColor color;
  std::uint8_t alpha = 255;
};

struct Shape {
  Primitive primitive = Primitive::Lines;
  Vec3 origin;
  std::vector<ShapeVertex> vertices;
  std::vector<std::uint32_t> indices;  // one, two or three for each primitive; none: the vertices in their order

  // These take points of the world.
  std::uint32_t AddVertex(const Vec3 &point, RgbColor color = {}, const Vec3 &normal = {});
  void AddPolyline(std::span<const Vec3> points, RgbColor color = {});
  void AddLine(const Vec3 &from, const Vec3 &to, RgbColor color = {}) { AddPolyline({{from, to}}, color); }

  // The box of the vertices, in the world.
  BoundingBox Box() const;
};

// Stand-ins for a picture that has to be quick.

// The corners in each cell of the world's lattice become one. The triangles have indices.
Shape shape_CoarsenTriangles(const Shape &triangles, double cell);
// Runs that are nearly straight become one line; of what remains, evenly spread lines are left out.
Shape shape_ThinLines(const Shape &lines, std::size_t mostLines);
