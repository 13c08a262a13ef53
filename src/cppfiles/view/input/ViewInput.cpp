/*
 * Turns Qt events into camera work or calls on the frame's mouse handler. Take sorts the events.
 * OnMouse first records modifiers and pixel, then passes presses, releases, moves and drags on, so
 * later steps can read those two instead of the event. Left presses and moves work out hover, the
 * snapped point that the handler, the ghost and the cursor share. Handler calls go through Tell,
 * which does nothing when there is no handler or a computation runs. SetMode and EndMode bracket a
 * view mode, and the frame reports Escape and handler changes through callbacks set in the
 * constructor.
 */
#include "cppfiles/view/input/ViewInput.h"

#include <QMouseEvent>
#include <QStyleHints>

#include "cfiles/base/host/appsup.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "cppfiles/view/CLumView.h"
#include "cppfiles/view/input/cursors.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

// A right press released before this time is a click; OnRightUp tells by the timer still running.
constexpr int kRightHoldMilliseconds = 250;

// Rounds down rather than towards zero: -0.5, just left of the window, becomes -1 and so stays
// outside, where a cast would give 0.
WindowPoint PixelOf(const QSinglePointEvent &event) {
  return {qFloor(event.position().x()), qFloor(event.position().y())};
}

// Zero means that the view has no use for the key, and Take then leaves the event to others.
// Escape is not here because it comes through frame.onEscape.
int CodeOf(const QKeyEvent &event) {
  switch (event.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: return KeyRecord::kEnter;
    case Qt::Key_Delete: return KeyRecord::kDelete;
    default: return 0;
  }
}

CursorId CursorOfMode(ViewMode mode) {
  switch (mode) {
    case ViewMode::Pan: return CursorId::Pan;
    case ViewMode::Center: return CursorId::Center;
    case ViewMode::ZoomBox: return CursorId::ZoomBox;
    case ViewMode::Zoom: return CursorId::Zoom;
    case ViewMode::RotateAboutZ: return CursorId::RotateAboutZ;
    default: return CursorId::Trackball;
  }
}

// The type goes first, since grid, ortho and origin snaps leave snapKind at 0. A point with
// neither gets the plain input cursor.
CursorId CursorOfSnap(const SnappedPoint &snap) {
  if (snap.snapType == kSnapToGrid) return CursorId::SnapGrid;
  if (snap.snapType == kSnapOrtho) return CursorId::SnapOrtho;
  if (snap.snapType == kSnapToOrigins) return CursorId::SnapOrigin;
  switch (snap.snapKind) {
    case kSnapEnd: return CursorId::SnapEnd;
    case kSnapMid: return CursorId::SnapMid;
    case kSnapCentre: return CursorId::SnapCentre;
    case kSnapIntersection: return CursorId::SnapIntersection;
    case kSnapQuadrant: return CursorId::SnapQuadrant;
    default: return CursorId::PointInput;
  }
}

}  // namespace

ViewInput::ViewInput(CLumView &ofView, CLumDoc &document, CMainFrame &mainFrame)
    : view(ofView), doc(document), frame(mainFrame) {
  // Fires once for each press; a repeating timer would start the mode anew every 250 milliseconds.
  rightHold.setSingleShot(true);
  rightHold.callOnTimeout([this] { OnRightHeld(); });
  frame.onEscape = [this] { OnEscape(); };
  frame.onHandlerChanged = [this] { OnHandlerChanged(); };
}

// The callbacks hold this object's address, so they must not outlast it. onHandlerChanged gets a
// function that does nothing, so that it can still be called.
ViewInput::~ViewInput() {
  frame.onEscape = {};
  frame.onHandlerChanged = [] {};
}

bool ViewInput::Take(QEvent &event) {
  switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove: OnMouse(static_cast<QMouseEvent &>(event)); break;
    case QEvent::Wheel:
      // Wheel events do not pass through OnMouse, and ZoomAtCursor zooms about the stored pixel.
      pixel = PixelOf(static_cast<QWheelEvent &>(event));
      ZoomAtCursor(static_cast<QWheelEvent &>(event).angleDelta().y());
      break;
    case QEvent::KeyPress:
      if (CodeOf(static_cast<QKeyEvent &>(event)) == 0) return false;
      OnKeyDown(CodeOf(static_cast<QKeyEvent &>(event)));
      break;
    case QEvent::FocusIn: frame.FocusCommandLine(); return false;
    case QEvent::Leave:
      // Asked before hover is cleared, since without hover there is no ghost and the question
      // would always give false.
      if (ShowsGhost()) view.RefreshFeedback();
      hover.reset();
      return false;
    default: return false;
  }
  UpdateCursor();
  return true;
}

void ViewInput::OnMouse(const QMouseEvent &event) {
  modifiers = event.modifiers();
  // Keeps the previous pixel, from which DragInMode measures the step.
  const WindowPoint from = std::exchange(pixel, PixelOf(event));
  const bool released = event.type() == QEvent::MouseButtonRelease;
  if (event.button() == Qt::RightButton) return released ? OnRightUp() : OnRightDown();
  if (event.button() == Qt::LeftButton && !released) return OnLeftDown(event);
  // A left press has returned above, so this is a left release, or an event with no button down,
  // as when the release was missed.
  if (event.button() == Qt::LeftButton || !event.buttons()) dragging = false;
  // Moves within one pixel are dropped, unless hover is empty: after Leave or a change of handler
  // the point must be snapped again even if the mouse stands still.
  if (event.type() != QEvent::MouseMove || (hover && from.x == pixel.x && from.y == pixel.y)) return;
  if (dragging) return DragInMode(from);
  // With a button held, Qt also sends moves from outside the widget. A drag goes on there, but no
  // point is taken.
  if (view.rect().contains(pixel.x, pixel.y)) OnMove();
}

MouseHandler *ViewInput::Handler() const { return appsup_IsBusy() ? nullptr : frame.GetMouseHandler(); }

void ViewInput::Tell(const std::function<void(MouseHandler &)> &call) {
  if (!Handler()) return;
  // Named so that it lives until the function returns; an unnamed object would be gone before the
  // call.
  const HandlerSlot::Call underWay(frame);
  call(*Handler());
  view.RefreshFeedback();
}

ViewEvent ViewInput::EventAt(const Vec3 &point) const {
  return {view, pixel, point, modifiers.testFlag(Qt::ControlModifier), modifiers.testFlag(Qt::ShiftModifier)};
}

// Whether it is a further press of a double or triple click. To Qt the third one begins a new click.
bool ViewInput::RepeatsClick(const QMouseEvent &press) {
  const QStyleHints &hints = *QApplication::styleHints();
  // With an interval of 400 ms, a double click at 1000 is followed by a plain press at 1200: 200
  // is less than 400, so it counts as a repeat if it is near enough. Each repeat renews time and
  // place, so a fourth press at 1500 counts too.
  const bool followsRepeat =
      lastRepeat && press.timestamp() - lastRepeat->milliseconds < quint64(hints.mouseDoubleClickInterval()) &&
      (press.position() - lastRepeat->place).manhattanLength() <= hints.mouseDoubleClickDistance();
  if (press.type() != QEvent::MouseButtonDblClick && !followsRepeat) return false;
  lastRepeat = {press.timestamp(), press.position()};
  return true;
}

void ViewInput::OnLeftDown(const QMouseEvent &press) {
  // Comes before any return, so that repeats are recorded in view modes as well.
  const bool isRepeat = RepeatsClick(press);
  // Snapped for the handler even in a view mode, so that Center can go to a snapped point. A press
  // may also come without a move before it.
  hover = SnapPoint(doc, snapFinder, view.GetCamera(), Handler(), pixel);
  if (mode != ViewMode::None) return ClickInMode();
  const bool takesPoints = Handler() && Handler()->TakesPoints();
  if (takesPoints) view.setFocus();     // they may also be typed
  if (isRepeat && takesPoints) return;  // or it would get the same point twice
  Tell([&](MouseHandler &handler) { handler.OnLButtonDown(EventAt(hover->point)); });
}

void ViewInput::OnMove() {
  hover = SnapPoint(doc, snapFinder, view.GetCamera(), mode == ViewMode::None ? Handler() : nullptr, pixel);
  const Vec3 point = hover->point;
  frame.ShowCursorPosition(point);
  if (boxCorner) view.RefreshFeedback();
  if (mode == ViewMode::None) Tell([&](MouseHandler &handler) { handler.OnMouseMove(EventAt(point)); });
}

void ViewInput::OnRightDown() {
  if (mode != ViewMode::None) return CancelViewCommand();
  // Null also during a computation, so holding the button still turns the view then.
  const MouseHandler *taker = Handler();
  if (!taker || (taker->GetKind() == HandlerKind::Selection && !taker->AcceptsRightButton())) {
    return rightHold.start(kRightHoldMilliseconds);
  }
  Tell([&](MouseHandler &handler) { handler.OnRButtonDown(EventAt(view.GetCamera().PointAt(pixel))); });
}

void ViewInput::OnRightHeld() {
  // Ctrl wins if both are down. The modifiers are those of the last mouse event.
  SetMode(modifiers & Qt::ControlModifier ? ViewMode::Zoom
          : modifiers & Qt::ShiftModifier ? ViewMode::Pan
                                          : ViewMode::Trackball);
  // Must follow SetMode, which clears the flag by way of EndMode.
  dragging = true;
}

void ViewInput::OnRightUp() {
  // Read before the timer is stopped. A press that cancelled a mode or went to the handler never
  // started it, so its release is no click.
  const bool click = rightHold.isActive();
  rightHold.stop();
  CancelViewCommand();
  if (click && !appsup_IsBusy()) OnRightClick();
}

void ViewInput::OnRightClick() {
  view.setFocus();  // for Cut and Copy in its menu
  const bool selection = doc.database.HasSelection();
  bool recalled = false;
  if (!selection && doc.settings.rightMouseButtonRecall)
    Tell([&](MouseHandler &handler) { recalled = handler.Recall(); });
  // With no handler, Tell leaves recalled false and the menu opens.
  if (!recalled)
    frame.TrackPopup(selection ? SelectionPopup() : SelectPopup(), view.mapToGlobal(QPoint(pixel.x, pixel.y)));
}

void ViewInput::OnKeyDown(int code) {
  if (code == KeyRecord::kEscape) OnEscape();
  if (code == KeyRecord::kEnter) Tell(&MouseHandler::OnEnterKey);
  if (code == KeyRecord::kDelete && Handler() && Handler()->GetKind() == HandlerKind::Selection)
    Tell(&MouseHandler::OnDeleteKey);
}

void ViewInput::OnEscape() {
  // In a view mode Escape ends just the mode and the handler goes on. The test must come first,
  // since CancelViewCommand sets the mode to None.
  if (mode == ViewMode::None) Tell(&MouseHandler::Cancel);
  CancelViewCommand();
}

void ViewInput::OnHandlerChanged() {
  hover.reset();
  // A new handler ends the view mode; a slot that has become empty leaves it on.
  if (frame.GetMouseHandler()) EndMode();
  view.RefreshFeedback();
  UpdateCursor();
}

void ViewInput::SetMode(ViewMode newMode) {
  // Clears the old mode, its drag and its box corner, so it has to come before the new mode is
  // set.
  CancelViewCommand();
  view.ComputeSceneSphere();
  mode = newMode;
  UpdateCursor();
}

void ViewInput::EndMode() {
  mode = ViewMode::None;
  dragging = false;
  if (std::exchange(boxCorner, std::nullopt)) view.RefreshFeedback();
  frame.commandLine.Resume();
  UpdateCursor();
}

void ViewInput::CancelViewCommand() {
  EndMode();
  // Asks the frame and not Handler(), which is also null during a computation, when the slot may
  // well be filled.
  if (!frame.GetMouseHandler()) frame.onSlotEmpty();
}

bool ViewInput::ShowsGhost() const {
  return hover && mode == ViewMode::None && Handler() && Handler()->TakesPoints() && Handler()->ShowsSnapMarker();
}

void ViewInput::UpdateCursor() {
  CursorId wanted = mode == ViewMode::None ? frame.GetCursorId() : CursorOfMode(mode);
  if (ShowsGhost()) wanted = CursorOfSnap(*hover);
  // Take comes here after each event it accepts, and CursorOf may paint a picture, so the cursor
  // is set just when it changes.
  if (std::exchange(cursor, wanted) != wanted) view.setCursor(CursorOf(wanted, view.devicePixelRatio()));
}

void ViewInput::DrawFeedback() {
  view.BeginFrontXor();
  if (ShowsGhost()) DrawToolGhost();
  if (boxCorner) {
    const CViewport &camera = view.GetCamera();
    // The part of the diagonal along the screen's x axis, so that the box stands upright however
    // the camera is turned. From (0, 0) to (4, 3) it is (4, 0), and the other corners are (4, 0)
    // and (0, 3).
    const Vec3 across = camera.GetXAxis() * Dot(camera.PointAt(pixel) - *boxCorner, camera.GetXAxis());
    display_DrawPolyline(
        {{*boxCorner, *boxCorner + across, camera.PointAt(pixel), camera.PointAt(pixel) - across, *boxCorner}});
  }
  view.EndFrontXor();
  if (Handler()) Handler()->RedrawFeedback(view);
}

void ViewInput::DrawToolGhost() {
  display_DrawPolyline({&hover->point, 1});
  if (!doc.settings.displayToolAtCursor || !doc.currentTool) return;
  const Shape ghost = shape_OfToolGhost(*doc.currentTool, {hover->point, doc.GetConstructionPlane().axes});
  // Vertices count from the shape's origin, so it is added back; each pair of indices is one line.
  const auto end = [&](std::size_t i) { return ghost.origin + Widened(ghost.vertices[ghost.indices[i]].position); };
  for (std::size_t i = 0; i < ghost.indices.size(); i += 2) display_DrawLine(end(i), end(i + 1));
}
