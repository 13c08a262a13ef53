/*
 * Opens an OpenGL context for drawing into frame buffers, trying Qt first and EGL second. Each
 * kind reports success only once its context has been made current, so what Create returns is
 * ready for use.
 */
#include "cppfiles/view/gl/GlContext.h"

#include <QGuiApplication>
#include <QOffscreenSurface>
#include <QOpenGLContext>

#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>

namespace {

// Frame buffers and blitting between them belong to core OpenGL from version 3.0.
constexpr int kLeastVersion = 3;

class QtContext : public GlContext {
 public:
  bool Open() {
    const QString platform = QGuiApplication::platformName();
    // These platforms have no display, so the choice passes to EGL.
    if (platform == "offscreen" || platform == "minimal") return false;
    surface.create();
    // Qt may create a context other than the one hoped for, so its kind and version are checked
    // afterwards.
    return context.create() && !context.isOpenGLES() && context.format().majorVersion() >= kLeastVersion &&
           MakeCurrent();
  }
  bool MakeCurrent() override { return context.makeCurrent(&surface); }

 private:
  // Declared before the context, and so destroyed after it.
  QOffscreenSurface surface;
  QOpenGLContext context;
};

class EglContext : public GlContext {
 public:
  ~EglContext() override {
    if (context == EGL_NO_CONTEXT) return;
    // EGL puts off destroying a context that is still current, so it is released first.
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display, context);
  }
  bool Open() {
    display = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    // EGL creates OpenGL ES contexts unless told otherwise, so the API is bound before the context
    // is made.
    if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
      return false;
    const EGLint wanted[] = {EGL_CONTEXT_MAJOR_VERSION, kLeastVersion, EGL_NONE};
    context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, wanted);
    return context != EGL_NO_CONTEXT && MakeCurrent();
  }
  bool MakeCurrent() override { return eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context); }

 private:
  EGLDisplay display = EGL_NO_DISPLAY;
  EGLContext context = EGL_NO_CONTEXT;
};

// A context that fails to open is destroyed here, so the destructors must cope with one that is
// half opened.
template <class Kind>
std::unique_ptr<GlContext> Opened() {
  auto context = std::make_unique<Kind>();
  return context->Open() ? std::move(context) : nullptr;
}

}  // namespace

std::unique_ptr<GlContext> GlContext::Create() {
  std::unique_ptr<GlContext> context = Opened<QtContext>();
  return context ? std::move(context) : Opened<EglContext>();
}
