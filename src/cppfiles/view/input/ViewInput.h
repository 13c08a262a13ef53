// ViewInput: mouse and keys of the 3D view. They go to the view mode if there is one, else, snapped (snapping.h), to
// the frame's mouse handler. During a computation only the modes work.
//
// A short right click opens a menu or repeats the last command; held, the button turns, with Shift pans, with Ctrl
// zooms.
#pragma once

#include <QTimer>

#include "cppfiles/view/input/snapping.h"

class CLumDoc;
class CMainFrame;
class QMouseEvent;

// Each has the id of its command.
enum class ViewMode {
  None = -1,
  Pan = 32776,
  Center = 32777,
  Clockwise = 32784,
  CounterClockwise = 32785,
  ZoomBox = 32790,
  Trackball = 32842,
  Zoom = 32844,
  RotateAboutZ = 32849,
};

class ViewInput {
 public:
  ViewInput(CLumView &ofView, CLumDoc &document, CMainFrame &mainFrame);
  ~ViewInput();

  // False for an event that is none of its business.
  bool Take(QEvent &event);
  // A code of KeyRecord.
  void OnKeyDown(int code);
  // In eighths of a degree, as the wheel counts.
  void ZoomAtCursor(int wheelDelta);

  ViewMode GetMode() const { return mode; }
  // The mode stays until Escape, a right click, another mode or another mouse handler.
  void SetMode(ViewMode newMode);
  void CancelViewCommand();
  Vec3 stepAxis = kAxisZ;  // of Clockwise and CounterClockwise

  // Zoom box, tool at the cursor, and the handler's rubber band.
  void DrawFeedback();

 private:
  void OnMouse(const QMouseEvent &event);
  void OnLeftDown(const QMouseEvent &press);
  bool RepeatsClick(const QMouseEvent &press);
  void OnMove();
  void OnRightDown();
  void OnRightHeld();
  void OnRightUp();
  void OnRightClick();
  void OnEscape();
  void OnHandlerChanged();

  void ClickInMode();
  void DragInMode(WindowPoint from);
  void EndMode();

  // Null while a computation runs.
  MouseHandler *Handler() const;
  void Tell(const std::function<void(MouseHandler &)> &call);
  ViewEvent EventAt(const Vec3 &point) const;
  bool ShowsGhost() const;
  void DrawToolGhost();
  void UpdateCursor();

  CLumView &view;
  CLumDoc &doc;
  CMainFrame &frame;
  SnapFinder snapFinder;

  ViewMode mode = ViewMode::None;
  bool dragging = false;
  std::optional<Vec3> boxCorner;

  struct Press {
    quint64 milliseconds = 0;
    QPointF place;
  };
  std::optional<Press> lastRepeat;  // the last further press of a double or triple click

  WindowPoint pixel;
  Qt::KeyboardModifiers modifiers;
  std::optional<SnappedPoint> hover;  // while the mouse is in the view
  CursorId cursor = CursorId::Arrow;
  QTimer rightHold;
};
