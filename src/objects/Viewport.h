// CViewport: the camera of the 3D view. It looks from an eye at a target without perspective, and a rectangle of the
// view plane, measured from the eye along the view's X and Y axes, fills the window.
//
// Pixels are logical ones. A WindowPoint counts y downwards, as the mouse does; a CameraPixel upwards.
// HitTests.h measures in pixels.
#pragma once

#include <cstdint>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/host/host.h"

enum class StandardView { Top = 1, Left = 3, Right = 4, Front = 5, Iso = 7 };

struct LookAt {
  Vec3 eye, target, up;
};

struct CameraPixel {
  int x = 0, y = 0;
};

struct ViewPlanePoint {
  double u = 0, v = 0;
};

struct ViewRect {
  double xMin = 0, xMax = 0, yMin = 0, yMax = 0;
  double Width() const { return xMax - xMin; }
  double Height() const { return yMax - yMin; }
};

struct ModelSphere {
  Vec3 centre;
  double radius = 100;
};

// Where a point shows, unrounded: y runs downwards, and `depth`, in model units, grows towards the viewer.
struct ScreenPoint {
  double x = 0, y = 0, depth = 0;
};

// A camera boiled down for loops over many points.
struct ScreenProjection {
  Vec3 eye, perX, perY, normal;
  double eyeX = 0, eyeY = 0;

  ScreenPoint operator()(const Vec3 &point) const {
    const Vec3 way = point - eye;
    return {eyeX + Dot(way, perX), eyeY + Dot(way, perY), Dot(way, normal)};
  }
};

class CViewport {
 public:
  // The iso view, in a window that has no size yet.
  CViewport() { SetStandardView(StandardView::Iso, 0, 0); }

  // Setting up. All but SetLookAt and Resize give the shorter side of the window 10 units.

  void SetStandardView(StandardView kind, int windowWidth, int windowHeight);
  void ResetView(StandardView kind) { SetStandardView(kind, width, height); }
  // The eye is not the target, and up does not run along the line between them.
  void SetFromLookAt(const LookAt &newLookAt);
  void SetLookAt(const LookAt &newLookAt);
  void ResetModelSphere();
  void SetModelSphere(const ModelSphere &newSphere) { sphere = newSphere; }
  // A pixel keeps its length. From a window without size the shorter side keeps its extent instead.
  void Resize(int windowWidth, int windowHeight);

  // Moving. A factor above 1 zooms in; zooming stops where the numbers would lose their meaning.

  void Pan(const Vec3 &from, const Vec3 &to);
  void CenterAt(const Vec3 &point);
  void Zoom(double factor);
  // The point keeps its pixel.
  void ZoomAt(const Vec3 &point, double factor);
  // Nothing for a rectangle without width or height.
  void ZoomToRect(ViewPlanePoint a, ViewPlanePoint b);
  void ZoomBox(const Vec3 &a, const Vec3 &b) { ZoomToRect(WorldToViewPlane(a), WorldToViewPlane(b)); }
  // To the model sphere.
  void FitModel();
  // The camera goes round by the right-hand rule, so the model seems to turn the other way.
  void RotateAboutAxis(const Vec3 &centre, const Vec3 &unitAxis, double degrees);
  void RotateAboutZ(const Vec3 &centre, double degrees) { RotateAboutAxis(centre, kAxisZ, degrees); }
  void RotateAbout(const Vec3 &centre, const Matrix3 &rotation);
  // About the axis in the view plane that lies across a drag of the mouse.
  Matrix3 TrackballRotation(int dx, int dy, double degrees) const;

  // Converting. Pixels are cut off towards zero, and stay within a range in which their differences fit an int.

  ViewPlanePoint WindowToViewPlane(CameraPixel pixel) const;
  ViewPlanePoint WorldToViewPlane(const Vec3 &point) const;
  Vec3 ViewPlaneToWorld(ViewPlanePoint point) const;
  CameraPixel ViewPlaneToWindow(ViewPlanePoint point) const;
  Vec3 WindowToWorld(CameraPixel pixel) const { return ViewPlaneToWorld(WindowToViewPlane(pixel)); }
  CameraPixel WorldToWindow(const Vec3 &point) const { return ViewPlaneToWindow(WorldToViewPlane(point)); }
  CameraPixel FlipWindowY(WindowPoint pixel) const { return {pixel.x, height - pixel.y}; }
  WindowPoint FlipWindowY(CameraPixel pixel) const { return {pixel.x, height - pixel.y}; }

  // The same as the mouse counts: the point of the view plane under a pixel, and the pixel that shows a point.
  Vec3 PointAt(WindowPoint pixel) const { return WindowToWorld(FlipWindowY(pixel)); }
  WindowPoint PixelOf(const Vec3 &point) const { return FlipWindowY(WorldToWindow(point)); }
  ScreenProjection GetProjection() const;

  // Looking.

  const LookAt &GetLookAt() const { return lookAt; }
  const Vec3 &GetEye() const { return lookAt.eye; }
  const Vec3 &GetXAxis() const { return axes.x; }
  // Towards the viewer.
  const Vec3 &GetNormal() const { return axes.z; }
  CoordFrame GetFrame() const { return {lookAt.eye, axes}; }
  double GetScale() const { return scale; }
  const ViewRect &GetWindowExtents() const { return window; }
  const ModelSphere &GetModelSphere() const { return sphere; }
  // At least 1.
  int GetWidth() const { return width < 1 ? 1 : width; }
  int GetHeight() const { return height < 1 ? 1 : height; }
  bool HasSize() const { return width > 0 && height > 0; }
  // In model units.
  double WorldLengthOfPixels(double pixels) const { return pixels * window.Height() / GetHeight(); }
  double GetPickTolerance() const;

  // In the part file. ReadFailed, and nothing changes, also for numbers that make no camera.
  Status Write(OutputFile &file) const;
  Status Read(InputFile &file);

 private:
  template <class Camera, class Visit>
  static Status VisitStored(Camera &camera, Visit visit);
  void SetDefaultExtents();
  void SetHalfExtents(double halfX, double halfY);
  double AllowedFactor(double factor) const;
  bool IsSound() const;

  int width = 0, height = 0;
  ViewRect window, modelWindow;
  LookAt lookAt;
  double scale = 1;
  Matrix3 axes;
  ModelSphere sphere;

  // Only carried through the part file.
  struct {
    std::int32_t initialised = 1, reserved1 = 0, reserved2 = 0;
    double reserved3 = 0, reserved4 = 0;
    double setting1 = 0.4, setting2 = 0.6;
    std::int32_t setting3 = 256;
    Vec3 setting4{100, 100, 100};
  } carried;
};
