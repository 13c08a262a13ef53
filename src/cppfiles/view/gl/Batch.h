// Batch: a shape that OpenGL keeps. It is made, drawn and destroyed while the renderer's context is current.
#pragma once

#include <memory>

#include "cppfiles/view/gl/Shape.h"

class Batch {
 public:
  // Many lines get a stand-in by themselves; triangles with a cell size for shape_CoarsenTriangles.
  explicit Batch(const Shape &shape, double coarseCell = 0);
  ~Batch();
  Batch(const Batch &) = delete;
  Batch &operator=(const Batch &) = delete;

  const Primitive primitive;
  const Vec3 origin;
  const BoundingBox box;

  // The stand-in, if it has one.
  const Batch &Quick() const { return standIn ? *standIn : *this; }
  // With the arrays that are switched on.
  void Draw() const;

 private:
  unsigned vertexBuffer = 0, indexBuffer = 0;
  int count = 0;
  std::unique_ptr<Batch> standIn;
};
