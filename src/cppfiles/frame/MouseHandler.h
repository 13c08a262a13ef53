// MouseHandler: a command or a picker, as the frame and the 3D view know it. The one in the frame's slot
// (CMainFrame::SetMouseHandler) gets the view's mouse and keys, unless a view mode has them or a computation runs.
//
// The slot only borrows. A handler has one owner, and never deletes itself: one that is done is handed to
// CMainFrame::Retire, which deletes it when the event is over.
#pragma once

#include <optional>

#include "cfiles/base/host/host.h"

class CLumView;

enum class HandlerKind { Plain = 1, PointInput = 2, Pick = 3, Command = 5, Selection = 10 };

enum class CursorId {
  Arrow = 131,
  Cross = 133,
  Center = 141,
  ZoomBox = 142,
  Pan = 143,
  Trackball = 144,
  Zoom = 145,
  RotateAboutZ = 146,
  Busy = 156,
  PointInput = 157,
  PickRectangle = 158,
  PickPolygon = 159,
  PickCircle = 160,
  SnapEnd = 161,
  SnapMid = 162,
  SnapIntersection = 163,
  SnapQuadrant = 164,
  SnapCentre = 165,
  SnapGrid = 166,
  SnapOrtho = 167,
  SnapOrigin = 168,
};

// What the command line tells a command.
enum class TypedInput { Line = 1, EmptyLine = 10 };

struct ViewEvent {
  CLumView &view;
  WindowPoint pixel;
  // Under the pixel on the construction plane, or where a snap has taken it. For the right button on the view plane.
  Vec3 point;
  bool control = false, shift = false;
};

class MouseHandler {
 public:
  MouseHandler() = default;
  // Leaves the slot if it is in it.
  virtual ~MouseHandler();
  MouseHandler(const MouseHandler &) = delete;
  MouseHandler &operator=(const MouseHandler &) = delete;

  virtual HandlerKind GetKind() const { return HandlerKind::Plain; }
  // The view snaps the points of these.
  bool TakesPoints() const { return GetKind() == HandlerKind::PointInput || GetKind() == HandlerKind::Command; }
  // In the slot.
  bool IsInstalled() const;
  CursorId cursorId = CursorId::Arrow;

  // Events.

  virtual void OnLButtonDown(const ViewEvent &) {}
  virtual void OnMouseMove(const ViewEvent &) {}
  // A handler of the kind Selection gets the right button only while AcceptsRightButton() says so; else the view turns,
  // or opens its menu.
  virtual void OnRButtonDown(const ViewEvent &) {}
  virtual bool AcceptsRightButton() const { return false; }
  virtual void OnEnterKey() {}
  // Only for the kind Selection.
  virtual void OnDeleteKey() {}
  // Only for the kind Command.
  virtual void OnCommandLine(TypedInput) {}
  // A right click with nothing selected: starts the last command again, if there is one.
  virtual bool Recall() { return false; }
  // Escape. This one leaves the slot.
  virtual void Cancel();
  // Another one is about to take the slot.
  virtual void Terminate() {}

  // Feedback.

  // Draws the rubber band as it is now (CLumView::BeginFrontXor). The view asks whenever it shows its picture, and on a
  // fresh copy of that, so nothing is ever erased. It does so after every event; else call CLumView::RefreshFeedback.
  virtual void RedrawFeedback(CLumView &) {}
  // Whether it only wants the height of a point: that of the edge or face that the user sees under the mouse.
  virtual bool TakesHeights() const { return false; }
  // Whether the view shows the snapped point, and the tool there.
  virtual bool ShowsSnapMarker() const { return false; }
  // Through which the ortho lines run.
  virtual std::optional<Vec3> GetLastPoint() const { return std::nullopt; }
  // A point of its own to snap to.
  virtual std::optional<Vec3> GetReferencePoint() const { return std::nullopt; }
};
