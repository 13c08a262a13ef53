// The main frame with the 3D view on an empty part, and a mouse for it.
#pragma once

#include <QMouseEvent>

#include "classlib/TestApplication.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/view/CLumView.h"

inline constexpr RgbColor kSteelBlue{120, 140, 170};

struct ViewRig {
  explicit ViewRig(QSize viewSize = {480, 360}, CutSimKind kind = CutSimKind::Kit);

  MGraphic &AddSurface(Owned<Mesh> mesh);
  // With QX_SHOTS=FOLDER a picture with a name is also saved there, to be looked at.
  QImage Look(const QString &name = {});
  QRgb ColorAt(const Vec3 &point);

  void Mouse(QEvent::Type type, WindowPoint at, Qt::MouseButton button = Qt::NoButton, Qt::MouseButtons held = {});
  void Hover(WindowPoint at) { Mouse(QEvent::MouseMove, at); }
  void Click(WindowPoint at, Qt::MouseButton button = Qt::LeftButton);
  quint64 milliseconds = 0;  // when the mouse does that

  TestApplication application;
  CLumDoc doc;
  CMainFrame frame{doc};
  CLumView view{doc, frame};
};

// Pixels of which a channel differs by more than `slack`.
int CountDifferences(const QImage &a, const QImage &b, int slack = 0);

// Takes points, and shows a line from the first to the mouse.
struct RubberLine : MouseHandler {
  HandlerKind GetKind() const override { return HandlerKind::PointInput; }
  void OnLButtonDown(const ViewEvent &event) override { start = event.point; }
  void OnMouseMove(const ViewEvent &event) override { end = event.point; }
  std::optional<Vec3> GetLastPoint() const override { return start; }
  void RedrawFeedback(CLumView &view) override;

  std::optional<Vec3> start;
  Vec3 end;
};
