/*
 * Turns a frame plan into pixels. Render paints the background, sets the state and the lights,
 * lets a FramePainter draw the passes in order, and reads the result into the caller's image. A
 * fine frame goes through a multisampled buffer, which is first resolved into the plain one.
 * MakeCurrentGL must have succeeded beforehand, as Render does not call it. The picture is drawn
 * upside down, so that OpenGL's bottom row is the image's top row.
 */
#include "cppfiles/view/gl/Renderer.h"

#include "cppfiles/view/gl/opengl.h"

// A colour and a depth buffer of one size. Making one leaves it bound.
class Renderer::FrameBuffer {
 public:
  FrameBuffer(QSize pixels, int samples) : size(pixels) {
    glGenFramebuffers(1, &id);
    glGenRenderbuffers(2, buffers);
    glBindFramebuffer(GL_FRAMEBUFFER, id);
    Attach(buffers[0], GL_COLOR_ATTACHMENT0, GL_RGBA8, samples);
    Attach(buffers[1], GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24, samples);
    complete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
  }
  ~FrameBuffer() {
    glDeleteFramebuffers(1, &id);
    glDeleteRenderbuffers(2, buffers);
  }

  // Makes it anew unless it has this size; whether it can be drawn into.
  static bool Provide(std::unique_ptr<FrameBuffer> &buffer, QSize pixels, int samples) {
    // The old buffer goes before the new one is made, so the two never take memory together.
    if (buffer && buffer->size != pixels) buffer.reset();
    if (!buffer) buffer = std::make_unique<FrameBuffer>(pixels, samples);
    // An incomplete buffer is kept as well, so the same size is not tried afresh on each frame.
    return buffer->complete;
  }

  GLuint id = 0;

 private:
  void Attach(GLuint buffer, GLenum attachment, GLenum format, int samples) {
    glBindRenderbuffer(GL_RENDERBUFFER, buffer);
    // With 0 samples this gives ordinary storage, so one call serves both buffers.
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, size.width(), size.height());
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer);
  }

  QSize size;
  GLuint buffers[2] = {};
  bool complete = false;
};

namespace {

constexpr int kSamples = 4;
constexpr double kMaterialSpecular = 0.22, kShininess = 40;
constexpr Vec3 kTowardsFillLight{0.1, 0, 1};

using Four = std::array<GLfloat, 4>;
Four Grey(double share) { return {GLfloat(share), GLfloat(share), GLfloat(share), 1}; }

void Switch(GLenum state, bool on) { (on ? glEnable : glDisable)(state); }
void SwitchArray(GLenum array, bool on) { (on ? glEnableClientState : glDisableClientState)(array); }

void SetLight(GLenum light, const Vec3 &towards, const Lighting &shares) {
  glEnable(light);
  // The last component, 0, makes this a direction and not a place. OpenGL transforms it by the
  // modelview matrix of this moment.
  glLightfv(light, GL_POSITION, Four{GLfloat(towards.x), GLfloat(towards.y), GLfloat(towards.z), 0}.data());
  glLightfv(light, GL_AMBIENT, Grey(shares.ambient).data());
  glLightfv(light, GL_DIFFUSE, Grey(shares.diffuse).data());
  glLightfv(light, GL_SPECULAR, Grey(shares.specular).data());
}

// Call this while the modelview matrix is the identity, so that the lights turn with the viewer.
void SetupLighting(const FramePlan &plan) {
  // OpenGL adds some ambient light of its own by default; without this it would come on top of the
  // plan's.
  glLightModelfv(GL_LIGHT_MODEL_AMBIENT, Grey(0).data());
  SetLight(GL_LIGHT0, plan.towardsLight, plan.lighting);
  SetLight(GL_LIGHT1, kTowardsFillLight, {.diffuse = plan.lighting.diffuse / 2});
  // The mode is chosen before the switch goes on, as enabling it copies the current colour into
  // the material at once.
  glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
  glEnable(GL_COLOR_MATERIAL);
  glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, Grey(kMaterialSpecular).data());
  glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, kShininess);
}

void SetupState() {
  // Equal depths must pass: a translucent pass draws its surface a second time at the depths it
  // has just written.
  glDepthFunc(GL_LEQUAL);
  glFrontFace(GL_CW);  // the picture is drawn upside down, as Qt reads it
  glEnable(GL_POLYGON_OFFSET_FILL);
  glPolygonOffset(1, 1);  // or lines that lie on a face are dotted
  // The weight is the pass's opacity, not the alpha of the vertices. The last two factors keep the
  // picture's own alpha.
  glBlendFuncSeparate(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA, GL_ZERO, GL_ONE);
  glEnableClientState(GL_VERTEX_ARRAY);
}

// Along the view, from the eye.
struct DepthRange {
  double middle = 0, half = 1;
};

DepthRange ComputeDepthRange(const FramePlan &plan, const CViewport &camera) {
  BoundingBox box;
  for (const DrawPass &pass : plan.passes) {
    for (const DrawPass::Item &item : pass.items) {
      if (pass.hasDepth) box = bbox_Union(box, item.batch->box);
    }
  }
  if (!bbox_IsValid(box)) return {};
  return {Dot(bbox_Centre(box) - camera.GetEye(), camera.GetNormal()),
          std::max(Length(bbox_Size(box)), camera.WorldLengthOfPixels(1))};
}

class FramePainter {
 public:
  FramePainter(const FramePlan &plan, const CViewport &seenBy, FrameQuality wanted, double pixelScale)
      : camera(seenBy), depth(ComputeDepthRange(plan, seenBy)), quality(wanted), scale(pixelScale) {}

  // Sets each state it depends on, on or off, so a pass does not inherit from the one before.
  void Draw(const DrawPass &pass) {
    LoadProjection(pass.hasDepth);
    glLineWidth(pass.width * scale);
    glPointSize(pass.width * scale);
    Switch(GL_DEPTH_TEST, pass.hasDepth);
    Switch(GL_CULL_FACE, pass.isClosed);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, !pass.isClosed);
    Switch(GL_BLEND, pass.opacity < 1);
    glBlendColor(0, 0, 0, pass.opacity);
    // The first run writes depth alone. The second then passes only at the foremost surface, so
    // hidden faces do not shine through.
    if (pass.opacity < 1 && pass.hasDepth) {
      glColorMask(false, false, false, false);
      DrawItems(pass);
      glColorMask(true, true, true, true);
    }
    DrawItems(pass);
  }

 private:
  // What has no depth is pressed flat, and so never clipped.
  void LoadProjection(bool hasDepth) const {
    const ViewRect &window = camera.GetWindowExtents();
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glScaled(1, 1, hasDepth ? 1 / depth.half : 0);
    // The vertical limits are swapped, which turns the picture over. The scaling above acts after
    // this on the depth, bringing it into -1 to 1, or to 0 for a flat pass.
    glOrtho(window.xMin, window.xMax, window.yMax, window.yMin, -1, 1);
    glMatrixMode(GL_MODELVIEW);
  }

  // Maps from the batch's origin to the view. The large offset is worked out in doubles here, so
  // the float vertices stay small and precise. OpenGL reads the matrix column by column.
  void LoadPlace(const Vec3 &origin) const {
    const auto [x, y, z] = camera.GetFrame().axes;
    const Vec3 t = ToLocal(camera.GetFrame(), origin) - kAxisZ * depth.middle;
    const double matrix[] = {x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0, t.x, t.y, t.z, 1};
    glLoadMatrixd(matrix);
  }

  void DrawItems(const DrawPass &pass) const {
    for (const auto &[batch, color] : pass.items) {
      LoadPlace(batch->origin);
      Switch(GL_LIGHTING, batch->primitive == Primitive::Triangles);
      SwitchArray(GL_NORMAL_ARRAY, batch->primitive == Primitive::Triangles);
      // An enabled colour array would override the single colour set below.
      SwitchArray(GL_COLOR_ARRAY, !color);
      if (color) glColor3ub(color->red, color->green, color->blue);
      (quality == FrameQuality::Quick ? batch->Quick() : *batch).Draw();
    }
  }

  const CViewport &camera;
  const DepthRange depth;
  const FrameQuality quality;
  const double scale;
};

}  // namespace

Renderer::Renderer() : context(GlContext::Create()) {}

// The buffers are destroyed after this body and before the context, and their destructors need it
// current.
Renderer::~Renderer() { static_cast<void>(MakeCurrentGL()); }

bool Renderer::MakeCurrentGL() { return context && context->MakeCurrent(); }

bool Renderer::Render(const FramePlan &plan, const CViewport &camera, FrameQuality quality, QImage &picture) {
  const int width = picture.width(), height = picture.height();
  if (!FrameBuffer::Provide(plain, picture.size(), 0)) return false;
  // If the multisampled buffer can't be had, a fine frame is still drawn, with jagged lines.
  const bool smooth = quality == FrameQuality::Fine && FrameBuffer::Provide(sampled, picture.size(), kSamples);
  glBindFramebuffer(GL_FRAMEBUFFER, (smooth ? sampled : plain)->id);
  glViewport(0, 0, width, height);
  plan.background.Paint();
  SetupState();
  // Relies on the background having left the modelview matrix the identity.
  SetupLighting(plan);
  FramePainter painter(plan, camera, quality, picture.devicePixelRatio());
  for (const DrawPass &pass : plan.passes) painter.Draw(pass);
  if (smooth) {
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, plain->id);
    // A multisampled buffer can't be read directly; this averages its samples into the plain one.
    glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, plain->id);
  }
  // Needs an image of 32 bits per pixel, whose rows then have no padding.
  glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_BYTE, picture.bits());
  return true;
}
