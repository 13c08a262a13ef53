/*
 * Keeps a camera without perspective and converts between the world, its view plane and pixels.
 * SetLookAt derives the axes from eye, target and up, and whatever turns the view goes through it;
 * panning and centring shift eye and target alike, so the axes stay valid. Zooming and resizing
 * change only the rectangle of the view plane, about its own centre. World points become view
 * plane coordinates first and pixels second, and the way back runs in reverse. Reading and writing
 * share one list of values.
 */
#include "objects/Viewport.h"

#include <algorithm>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kDefaultHalfExtent = 5, kPickShare = 0.0075;
constexpr double kLeastExtent = 1e-7, kGreatestExtent = 1e12;
constexpr ViewRect kEmptyWindow{1e10, -1e10, 1e10, -1e10};

// Top looks along Z and so needs Y as its up direction; the other views can use Z.
LookAt LookAtOf(StandardView kind) {
  switch (kind) {
    case StandardView::Top: return {{0, 0, 10}, {}, kAxisY};
    case StandardView::Left: return {{-10, 0, 0}, {}, kAxisZ};
    case StandardView::Right: return {{10, 0, 0}, {}, kAxisZ};
    case StandardView::Front: return {{0, -10, 0}, {}, kAxisZ};
    default: return {{10, -10, 10}, {}, kAxisZ};
  }
}

// Limits before the cast, because casting a double that does not fit an int is undefined. NaN
// fails the comparison and becomes -1e9. Two results differ by at most 2e9, which still fits.
int WholePixel(double pixel) {
  constexpr double kFarthest = 1e9;
  return pixel > -kFarthest ? static_cast<int>(std::min(pixel, kFarthest)) : static_cast<int>(-kFarthest);
}

// The turned axes serve as the rows of the matrix, so turning them backwards makes the matrix turn
// a vector forwards.
Matrix3 Rotation(const Vec3 &axis, double degrees) {
  const auto turned = [&](const Vec3 &v) { return bs_RotateVector(v, axis, -degrees * kRadiansPerDegree); };
  return {turned(kAxisX), turned(kAxisY), turned(kAxisZ)};
}

Matrix3 Transposed(const Matrix3 &m) { return {{m.x.x, m.y.x, m.z.x}, {m.x.y, m.y.y, m.z.y}, {m.x.z, m.y.z, m.z.z}}; }

// Ten thousand times wider than the limits of zooming, which go by the height alone: the width of
// a long window may lie beyond them. NaN fails both comparisons.
bool IsExtent(double length) { return length >= kLeastExtent / 1e4 && length <= kGreatestExtent * 1e4; }
bool IsInReach(const Vec3 &point) { return Length(point) <= kGreatestExtent * 1e4; }

}  // namespace

void CViewport::SetStandardView(StandardView kind, int windowWidth, int windowHeight) {
  width = windowWidth;
  height = windowHeight;
  SetFromLookAt(LookAtOf(kind));
  ResetModelSphere();
}

void CViewport::SetFromLookAt(const LookAt &newLookAt) {
  SetLookAt(newLookAt);
  SetDefaultExtents();
  modelWindow = kEmptyWindow;
  carried = {};
  scale = 1;
}

// `up` need not be square to the view: it is replaced by the part that is. Were it parallel to the
// line of sight, the cross product would vanish and leave x and y zero.
void CViewport::SetLookAt(const LookAt &newLookAt) {
  lookAt = newLookAt;
  axes.z = UnitOrZero(lookAt.eye - lookAt.target);
  axes.x = UnitOrZero(Cross(lookAt.up, axes.z));
  axes.y = UnitOrZero(Cross(axes.z, axes.x));
  lookAt.up = axes.y;
}

void CViewport::ResetModelSphere() {
  modelWindow = kEmptyWindow;
  sphere = {};
}

// Clearing the window first puts its centre, which SetHalfExtents keeps, back on the eye. A window
// of 800 by 400 pixels gets 0.0125 per pixel, hence half extents of 10 and 5.
void CViewport::SetDefaultExtents() {
  const double perPixel = kDefaultHalfExtent / std::min(GetWidth(), GetHeight());
  window = {};
  SetHalfExtents(perPixel * GetWidth(), perPixel * GetHeight());
}

void CViewport::SetHalfExtents(double halfX, double halfY) {
  const double x = (window.xMin + window.xMax) / 2, y = (window.yMin + window.yMax) / 2;
  window = {x - halfX, x + halfX, y - halfY, y + halfY};
}

void CViewport::Resize(int windowWidth, int windowHeight) {
  if (windowWidth < 1 || windowHeight < 1) return;
  const double shorter = std::min(window.Width(), window.Height());
  // Must be measured before the new size is stored. If 400 pixels show 10 units, a height of 800
  // will show 20.
  const double pixel = HasSize() ? WorldLengthOfPixels(1) : shorter / std::min(windowWidth, windowHeight);
  width = windowWidth;
  height = windowHeight;
  SetHalfExtents(pixel * width / 2, pixel * height / 2);
}

// The camera moves against the drag, so that `from` comes to show where `to` did.
void CViewport::Pan(const Vec3 &from, const Vec3 &to) {
  const Vec3 way = from - to;
  lookAt.eye += way;
  lookAt.target += way;
}

void CViewport::CenterAt(const Vec3 &point) {
  // The target goes first, as the shift needs the old eye.
  lookAt.target += point - lookAt.eye;
  lookAt.eye = point;
}

double CViewport::AllowedFactor(double factor) const {
  // Keeps the height after zooming between 1e-7 and 1e12: a view 10 units high takes factors from
  // 1e-11 to 1e8.
  return std::clamp(factor, window.Height() / kGreatestExtent, window.Height() / kLeastExtent);
}

void CViewport::Zoom(double factor) {
  factor = AllowedFactor(factor);
  SetHalfExtents(window.Width() / 2 / factor, window.Height() / 2 / factor);
  scale *= factor;
}

void CViewport::ZoomAt(const Vec3 &point, double factor) {
  // Limited here as well as in Zoom, since the eye must move by the same factor that the extents
  // get. At factor 2 an eye 8 units from the point ends 4 away, while the extents halve too.
  factor = AllowedFactor(factor);
  CenterAt(point + (lookAt.eye - point) / factor);
  Zoom(factor);
}

void CViewport::ZoomToRect(ViewPlanePoint a, ViewPlanePoint b) {
  const double du = std::abs(a.u - b.u), dv = std::abs(a.v - b.v);
  // Written as a negation so that NaN is turned away too.
  if (!(du >= kPointTolerance && dv >= kPointTolerance)) return;
  CenterAt(ViewPlaneToWorld({(a.u + b.u) / 2, (a.v + b.v) / 2}));
  // The smaller ratio lets the whole rectangle fit: in a view of 20 by 10, one of 4 by 5 gives 5
  // and 2, and 2 is used.
  Zoom(std::min(window.Width() / du, window.Height() / dv));
}

void CViewport::FitModel() {
  const auto [u, v] = WorldToViewPlane(sphere.centre);
  if (const double r = sphere.radius; r >= kZeroTolerance) {
    modelWindow = {u - r, u + r, v - r, v + r};
    return ZoomToRect({u - r, v - r}, {u + r, v + r});
  }
  // Without a sphere a box 20 units wide is shown, shaped roughly like the window. The division is
  // in whole numbers, so 1100 by 100 pixels would give 0, a flat box that ZoomToRect ignores;
  // hence the 1.
  const int k = std::max(1, 10 * GetHeight() / GetWidth());
  ZoomToRect({u - 10, v - k}, {u + 10, v + k});
}

void CViewport::RotateAboutAxis(const Vec3 &centre, const Vec3 &unitAxis, double degrees) {
  RotateAbout(centre, Rotation(unitAxis, degrees));
}

void CViewport::RotateAbout(const Vec3 &centre, const Matrix3 &rotation) {
  const auto turned = [&](const Vec3 &point) { return centre + rotation * (point - centre); };
  // `up` is a direction, so it turns without the centre. SetLookAt squares the axes anew, which
  // keeps rounding from skewing them over many small turns.
  SetLookAt({turned(lookAt.eye), turned(lookAt.target), rotation * lookAt.up});
}

Matrix3 CViewport::TrackballRotation(int dx, int dy, double degrees) const {
  if (dx == 0 && dy == 0) return {};
  // `dy` counts downwards, so this axis is square to the drag: a purely sideways one turns about
  // the view's Y axis.
  return Rotation(UnitOrZero(axes.x * dy + axes.y * dx), degrees);
}

ViewPlanePoint CViewport::WindowToViewPlane(CameraPixel pixel) const {
  return {window.xMin + window.Width() * pixel.x / GetWidth(), window.yMin + window.Height() * pixel.y / GetHeight()};
}

ViewPlanePoint CViewport::WorldToViewPlane(const Vec3 &point) const {
  return {Dot(point - lookAt.eye, axes.x), Dot(point - lookAt.eye, axes.y)};
}

Vec3 CViewport::ViewPlaneToWorld(ViewPlanePoint point) const { return ToWorld(GetFrame(), {point.u, point.v, 0}); }

CameraPixel CViewport::ViewPlaneToWindow(ViewPlanePoint point) const {
  // With xMin -10 and 20 units across 800 pixels, u = 2.5 gives 12.5 * 800 / 20 = 500.
  return {WholePixel((point.u - window.xMin) * GetWidth() / window.Width()),
          WholePixel((point.v - window.yMin) * GetHeight() / window.Height())};
}

ScreenProjection CViewport::GetProjection() const {
  const double perU = GetWidth() / window.Width(), perV = GetHeight() / window.Height();
  // The negative Y makes rows count downwards from yMax: with yMax 5 and 40 pixels per unit the
  // eye shows at row 200, and a point 5 units above it at row 0.
  return {lookAt.eye, axes.x * perU, axes.y * -perV, axes.z, -window.xMin * perU, window.yMax * perV};
}

double CViewport::GetPickTolerance() const { return kPickShare * std::min(window.Width(), window.Height()); }

// The one list of what is stored, for writing and reading.
template <class Camera, class Visit>
Status CViewport::VisitStored(Camera &c, Visit visit) {
  // Follows from the axes, so reading fills this local and drops it.
  Matrix3 viewToWorld = Transposed(c.axes);
  auto &kept = c.carried;
  // The order is the file format. `initialised` stands at both ends, and on reading the last one
  // wins.
  return visit(kept.initialised, kept.reserved1, kept.reserved2, c.width, c.height, c.window.xMin, c.window.xMax,
               c.window.yMin, c.window.yMax, c.modelWindow.xMin, c.modelWindow.xMax, c.modelWindow.yMin,
               c.modelWindow.yMax, c.lookAt.eye, c.lookAt.target, c.lookAt.up, c.scale, kept.reserved3, kept.reserved4,
               c.axes, viewToWorld, c.sphere.centre, c.sphere.radius, kept.setting1, kept.setting2, kept.setting3,
               kept.setting4, kept.initialised);
}

Status CViewport::Write(OutputFile &file) const {
  return VisitStored(*this, [&](const auto &...values) {
    archive_WriteAll(file, values...);
    return file.status();
  });
}

Status CViewport::Read(InputFile &file) {
  // Read into a separate camera, so that a short file or unsound numbers leave this one as it was.
  CViewport read;
  QX_TRY(VisitStored(read, [&](auto &...values) { return archive_ReadAll(file, values...); }));
  if (!read.IsSound()) return Status::ReadFailed;
  *this = read;
  return Status::Ok;
}

// Derives the axes again from the eye, target and up and compares them with the stored ones. The
// length test is needed because an eye on its target gives zero axes, which would agree with
// stored zeros.
bool CViewport::IsSound() const {
  CViewport rebuilt = *this;
  rebuilt.SetLookAt(lookAt);
  const auto agrees = [](const Vec3 &a, const Vec3 &b) { return Distance(a, b) < 1e-3 && Length(a) > 0.5; };
  // The corner and the radius are packed into one vector only to share the range check.
  return HasSize() && IsExtent(window.Width()) && IsExtent(window.Height()) && IsInReach(lookAt.eye) &&
         IsInReach(lookAt.target) && IsInReach(sphere.centre) && IsInReach({window.xMin, window.yMin, sphere.radius}) &&
         std::isfinite(scale) && agrees(axes.x, rebuilt.axes.x) && agrees(axes.y, rebuilt.axes.y) &&
         agrees(axes.z, rebuilt.axes.z);
}
