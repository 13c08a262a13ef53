/*
 * Copies a shape into OpenGL buffers once, so that drawing it only binds them and issues one call.
 * A heavy shape also gets a simpler batch, which the renderer takes through Quick when speed
 * matters more than detail.
 */
#include "cppfiles/view/gl/Batch.h"

#include "cppfiles/view/gl/opengl.h"

namespace {

constexpr std::size_t kMostQuickLines = 30000;

template <class T>
GLuint Upload(GLenum target, const std::vector<T> &values) {
  // OpenGL never hands out buffer 0, so 0 can mean "none": Draw then uses the vertices in order,
  // and deleting it does nothing.
  if (values.empty()) return 0;
  GLuint buffer = 0;
  glGenBuffers(1, &buffer);
  glBindBuffer(target, buffer);
  glBufferData(target, values.size() * sizeof(T), values.data(), GL_STATIC_DRAW);
  return buffer;
}

const void *InBuffer(std::size_t offset) { return reinterpret_cast<const void *>(offset); }

}  // namespace

Batch::Batch(const Shape &shape, double coarseCell)
    : primitive(shape.primitive),
      origin(shape.origin),
      box(shape.Box()),
      vertexBuffer(Upload(GL_ARRAY_BUFFER, shape.vertices)),
      indexBuffer(Upload(GL_ELEMENT_ARRAY_BUFFER, shape.indices)),
      count(indexBuffer ? shape.indices.size() : shape.vertices.size()) {
  if (primitive == Primitive::Lines && shape.indices.size() > 2 * kMostQuickLines) {
    standIn = std::make_unique<Batch>(shape_ThinLines(shape, kMostQuickLines));
  } else if (primitive == Primitive::Triangles && coarseCell > 0) {
    standIn = std::make_unique<Batch>(shape_CoarsenTriangles(shape, coarseCell));
  }
}

Batch::~Batch() {
  glDeleteBuffers(1, &vertexBuffer);
  glDeleteBuffers(1, &indexBuffer);
}

void Batch::Draw() const {
  if (count == 0) return;
  // The pointer calls below refer to whichever buffer is bound when they are made, so the binding
  // comes first.
  glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
  glVertexPointer(3, GL_FLOAT, sizeof(ShapeVertex), InBuffer(offsetof(ShapeVertex, position)));
  glNormalPointer(GL_FLOAT, sizeof(ShapeVertex), InBuffer(offsetof(ShapeVertex, normal)));
  glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(ShapeVertex), InBuffer(offsetof(ShapeVertex, color)));
  const GLenum mode = primitive == Primitive::Triangles ? GL_TRIANGLES
                      : primitive == Primitive::Lines   ? GL_LINES
                                                        : GL_POINTS;
  if (!indexBuffer) return glDrawArrays(mode, 0, count);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
  glDrawElements(mode, count, GL_UNSIGNED_INT, nullptr);
}
