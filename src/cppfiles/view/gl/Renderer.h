// Renderer: draws a list of batches with OpenGL, into buffers of its own, and hands back the picture.
// It knows nothing of the document. Shape.h and Batch.h have what it draws.
#pragma once

#include <QImage>
#include <optional>

#include "cppfiles/view/gl/BackgroundPainter.h"
#include "cppfiles/view/gl/Batch.h"
#include "cppfiles/view/gl/GlContext.h"
#include "objects/Viewport.h"

// Batches that are drawn alike. Triangles are lit, lines and points are not.
struct DrawPass {
  struct Item {
    const Batch *batch = nullptr;
    std::optional<RgbColor> color;  // none: those of its vertices
  };

  double width = 1;       // of lines and points, in logical pixels
  bool hasDepth = true;   // else it hides nothing that comes later, and nothing hides it
  bool isClosed = false;  // the backs of its triangles are never seen
  double opacity = 1;     // with depth, only its foremost surface shows
  std::vector<Item> items;
};

struct FramePlan {
  BackgroundPainter background;
  Lighting lighting;
  Vec3 towardsLight;  // in the view's axes
  std::vector<DrawPass> passes;
};

// Quick has jagged lines, and the batches' stand-ins.
enum class FrameQuality { Fine, Quick };

class Renderer {
 public:
  Renderer();
  ~Renderer();

  // Before any batch is touched. False without OpenGL.
  [[nodiscard]] bool MakeCurrentGL();
  // At the picture's size and scale; false when there are no buffers that large.
  [[nodiscard]] bool Render(const FramePlan &plan, const CViewport &camera, FrameQuality quality, QImage &picture);

 private:
  class FrameBuffer;

  std::unique_ptr<GlContext> context;
  std::unique_ptr<FrameBuffer> plain, sampled;
};
