/*
 * Puts a document, its frame and a view under one test application, so that a surface can be added
 * and the shown picture read back as pixels. Mouse input reaches the view as Qt events stamped
 * with the rig's own clock. Two such pictures can then be compared with a tolerance per channel.
 */
#include "cppfiles/view/ViewRig.h"

#include "MWorksInterface/MWInterface.h"
#include "Simulation/CutSim.h"

ViewRig::ViewRig(QSize viewSize, CutSimKind kind) : doc({.modelKind = kind}) {
  CutSim_FillHostTable();
  if (MWInterface_StartKit() != Status::Ok) throw std::runtime_error("the simulation kit does not start");
  doc.layerMan.GetCurrentLayer().record->color = kSteelBlue;
  view.setFixedSize(viewSize);
  frame.show();
  application.processEvents();
}

MGraphic &ViewRig::AddSurface(Owned<Mesh> mesh) {
  MGraphic &surface = doc.database.AddObject(doc.database.CreateSurface(std::move(mesh)));
  view.Fit();
  return surface;
}

QImage ViewRig::Look(const QString &name) {
  const QImage picture = view.GetShownPicture();
  const QString folder = qEnvironmentVariable("QX_SHOTS");
  if (!folder.isEmpty() && !name.isEmpty()) picture.save(folder + '/' + name + ".png");
  return picture;
}

QRgb ViewRig::ColorAt(const Vec3 &point) {
  // The projection gives window units and the picture has device pixels: with a ratio of 2, x =
  // 100 is read at pixel 200.
  const ScreenPoint at = view.GetCamera().GetProjection()(point);
  return Look().pixel(at.x * view.devicePixelRatio(), at.y * view.devicePixelRatio());
}

void ViewRig::Mouse(QEvent::Type type, WindowPoint at, Qt::MouseButton button, Qt::MouseButtons held) {
  const QPointF place(at.x, at.y);
  QMouseEvent event(type, place, view.mapToGlobal(place), button, held, {});
  // Time passes only when a test raises `milliseconds`, so the gap between two clicks is the
  // test's choice.
  event.setTimestamp(milliseconds);
  QApplication::sendEvent(&view, &event);
}

void ViewRig::Click(WindowPoint at, Qt::MouseButton button) {
  Mouse(QEvent::MouseButtonPress, at, button, button);
  Mouse(QEvent::MouseButtonRelease, at, button);
}

int CountDifferences(const QImage &a, const QImage &b, int slack) {
  int count = 0;
  const auto *p = reinterpret_cast<const QRgb *>(a.constBits()), *q = reinterpret_cast<const QRgb *>(b.constBits());
  // Needs pictures of equal width with 4 bytes per pixel; no more than the length that both have
  // is compared.
  for (const QRgb *end = p + std::min(a.sizeInBytes(), b.sizeInBytes()) / 4; p != end; ++p, ++q) {
    if (*p == *q) continue;
    // The widest channel decides: (10, 20, 30) against (12, 20, 25) differs by 5, which counts
    // with a slack of 4 but not of 5.
    count += std::max({std::abs(qRed(*p) - qRed(*q)), std::abs(qGreen(*p) - qGreen(*q)),
                       std::abs(qBlue(*p) - qBlue(*q))}) > slack;
  }
  return count;
}

void RubberLine::RedrawFeedback(CLumView &view) {
  if (!start) return;
  view.BeginFrontXor();
  display_DrawPolyline({{*start, end, *start}});  // back over itself, as a tool's outline seen from above
  view.EndFrontXor();
}
