/*
 * Clears colour and depth, then for a gradient covers the picture with one quad whose corners have
 * the full or the halved colour, leaving OpenGL to blend between them.
 */
#include "cppfiles/view/gl/BackgroundPainter.h"

#include "cppfiles/view/gl/opengl.h"

namespace {

// The picture's top is OpenGL's bottom.
bool IsBrightCorner(GradientBackground mode, int x, int y) {
  switch (static_cast<int>(mode)) {
    case 0: return y < 0;
    case 1: return y > 0;
    case 2: return x < 0;
    default: return x > 0;
  }
}

}  // namespace

void BackgroundPainter::Paint() const {
  glClearColor(color.red / 255.f, color.green / 255.f, color.blue / 255.f, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  // With both matrices the identity, corners at -1 and 1 are exactly the picture's corners.
  for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
    glMatrixMode(matrix);
    glLoadIdentity();
  }
  if (mode == GradientBackground::Plain) return;
  // These stay off afterwards; the renderer sets them again as it draws.
  for (const GLenum state : {GL_LIGHTING, GL_DEPTH_TEST, GL_BLEND, GL_CULL_FACE}) glDisable(state);
  glBegin(GL_QUADS);
  for (const auto &[x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
    // A channel of 200 becomes 100 at the dark edge.
    const int shift = IsBrightCorner(mode, x, y) ? 0 : 1;
    glColor3ub(color.red >> shift, color.green >> shift, color.blue >> shift);
    glVertex2i(x, y);
  }
  glEnd();
}
