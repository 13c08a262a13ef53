// GlContext: an OpenGL context without a window. It is Qt's where there is a display, else one of EGL that needs none.
#pragma once

#include <memory>

class GlContext {
 public:
  // Null when the machine has no OpenGL with frame buffers.
  static std::unique_ptr<GlContext> Create();
  virtual ~GlContext() = default;

  virtual bool MakeCurrent() = 0;
};
