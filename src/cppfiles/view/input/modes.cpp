// ViewInput: how the mouse moves the camera.
#include "cppfiles/view/CLumView.h"
#include "cppfiles/view/input/ViewInput.h"

namespace {

// In degrees: for a drag across the whole window, and for a click.
constexpr double kTrackballSweep = 180, kZSweep = 90, kClickTurn = 10;
constexpr double kLeastDragFactor = 0.01, kWheelNotch = 120;

double WheelStep() {
  // An unset variable reads as 0 and gives the usual 0.1; 3 gives 0.3. The limit of 9 keeps 1 -
  // step above zero for zooming out.
  const int tenths = std::atoi(qgetenv("QRX_MOUSEZOOM_FACTOR").constData());
  return tenths >= 1 && tenths <= 9 ? tenths * 0.1 : 0.1;
}

void Drag(ViewMode mode, WindowPoint from, WindowPoint to, CViewport &camera) {
  // Positive for a move to the left and upwards, since rows count downwards.
  const int dx = from.x - to.x, dy = from.y - to.y;
  const double left = double(dx) / camera.GetWidth(), up = double(dy) / camera.GetHeight();
  const Vec3 centre = camera.GetModelSphere().centre;
  switch (mode) {
    case ViewMode::Pan: return camera.Pan(camera.PointAt(from), camera.PointAt(to));
    // Dragging up by a quarter of the height gives 1.25. A factor near or below zero is replaced
    // by 1, which changes nothing.
    case ViewMode::Zoom: return camera.Zoom(1 + up > kLeastDragFactor ? 1 + up : 1);
    case ViewMode::RotateAboutZ: return camera.RotateAboutZ(centre, left * kZSweep);
    default:
      // The larger share counts: half the width and a tenth of the height turn by 90 degrees.
      const double degrees = std::max(std::abs(left), std::abs(up)) * kTrackballSweep;
      return camera.RotateAbout(centre, camera.TrackballRotation(dx, dy, degrees));
  }
}

}  // namespace

void ViewInput::ZoomAtCursor(int wheelDelta) {
  if (wheelDelta == 0) return;
  const bool in = (wheelDelta > 0) != qEnvironmentVariableIsSet("QRX_MOUSEWHEEL_REVERSE");
  // Two notches in, 240, give 1.1 squared, 1.21; a fine wheel's 30 gives a quarter of a notch.
  const double factor = std::pow(in ? 1 + WheelStep() : 1 - WheelStep(), std::abs(wheelDelta / kWheelNotch));
  view.MoveCamera([&](CViewport &camera) { camera.ZoomAt(camera.PointAt(pixel), factor); });
}

void ViewInput::ClickInMode() {
  const Vec3 point = view.GetCamera().PointAt(pixel);
  const auto turn = [&](double degrees) {
    view.MoveCamera(
        [&](CViewport &camera) { camera.RotateAboutAxis(camera.GetModelSphere().centre, stepAxis, degrees); });
  };
  switch (mode) {
    // Uses the snapped point that OnLeftDown has just stored; the zoom box takes the unsnapped
    // one.
    case ViewMode::Center: return view.MoveCamera([&](CViewport &camera) { camera.CenterAt(hover->point); });
    case ViewMode::Clockwise: return turn(kClickTurn);
    case ViewMode::CounterClockwise: return turn(-kClickTurn);
    case ViewMode::ZoomBox:
      if (boxCorner) view.MoveCamera([&](CViewport &camera) { camera.ZoomBox(*boxCorner, point); });
      // The first click sets the corner, the second zooms and clears it, and the mode stays ready
      // for another box.
      boxCorner = boxCorner ? std::nullopt : std::optional(point);
      return;
    default: dragging = true;
  }
}

void ViewInput::DragInMode(WindowPoint from) {
  view.MoveCamera([&](CViewport &camera) { Drag(mode, from, pixel, camera); });
}
