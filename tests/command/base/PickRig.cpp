/*
 * Plays the user for the tests: points become mouse events on the view, keys go to it as key
 * events, and lines go in through the frame's command line. The results are read back from the
 * widgets of that command line and from the picker that is active.
 */
#include "command/base/PickRig.h"

PickRig::PickRig(QSize viewSize) : ViewRig(viewSize) {
  doc.SetUnitMode(UnitMode::Millimetre);
  view.MoveCamera([](CViewport &camera) {
    camera.ResetView(StandardView::Top);
    camera.Zoom(camera.WorldLengthOfPixels(10));
  });
}

MGraphic *PickRig::AddCurve(Owned<Trace> trace) {
  view.Invalidate();
  return &doc.database.AddObject(doc.database.CreateCurve(std::move(trace)));
}

bool PickRig::Selects() const {
  const PickHandler *picker = interaction.GetPicker();
  return picker && picker->GetKind() == HandlerKind::Selection && picker->figure == PickFigure::Point;
}

void PickRig::ClickAt(const Vec3 &point, Qt::KeyboardModifiers modifiers, Qt::MouseButton button) {
  const ScreenPoint at = view.GetCamera().GetProjection()(point);
  // Whole pixels, so a click may miss the point by up to half a pixel either way, 0.05 mm at 10
  // pixels to the millimetre.
  const QPointF place(std::round(at.x), std::round(at.y));
  for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
    QMouseEvent event(type, place, view.mapToGlobal(place), button, {}, modifiers);
    // Press and release share this time; whoever needs clicks apart advances it first, as
    // Bench::HoverAndClick does.
    event.setTimestamp(milliseconds);
    QApplication::sendEvent(&view, &event);
  }
  frame.OnIdle();
}

void PickRig::Press(Qt::Key key) {
  QKeyEvent event(QEvent::KeyPress, key, {});
  QApplication::sendEvent(&view, &event);
}

void PickRig::Enter(const QString &line) {
  frame.commandLine.SetInputText(line);
  frame.commandLine.OnEnter();
}

QString PickRig::History() const { return frame.commandLine.findChild<QPlainTextEdit *>()->toPlainText(); }
QString PickRig::InputText() const { return frame.commandLine.findChild<QLineEdit *>()->text(); }
