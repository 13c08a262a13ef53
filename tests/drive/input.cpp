/*
 * Turns clicks, drags, wheel turns and keys into single events, each in its own turn of the event
 * loop, so that the program can react between them. Mouse events go to a place on the screen that
 * is fixed when the call is made, while keys look for their window only when their turn comes. The
 * mouse events share one artificial clock, which decides what Qt takes for a double click, so real
 * time plays no part in that. Moving to a target advances the clock far enough to separate one
 * click from the next.
 */
#include "drive/input.h"

#include <QApplication>
#include <QWheelEvent>
#include <QWindow>

// What Qt's own test library sends its events with.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *, const QPointF &local, const QPointF &global, Qt::MouseButtons,
                                      Qt::MouseButton, QEvent::Type, Qt::KeyboardModifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *, QEvent::Type, int key, Qt::KeyboardModifiers, const QString &text,
                                    bool repeated, ushort count);

namespace {

constexpr int kDragMoves = 10, kRightHoldMilliseconds = 300, kNotch = 120;

// The clock of the mouse events, by which Qt tells a double click.
int mouseTime = 0;

// The window is held by a QPointer, since an earlier event may close it before this one's turn.
struct Spot {
  explicit Spot(const Target &target)
      : window(target.widget->window()), global(target.widget->mapToGlobal(QPointF(target.at))) {}

  QPointer<QWidget> window;
  QPointF global;
};

void SendMouse(const Spot &spot, QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons held,
               Qt::KeyboardModifiers modifiers) {
  Later([=] {
    QWindow *window = spot.window ? spot.window->windowHandle() : nullptr;
    if (!window) window = FrontWindow().window()->windowHandle();  // the button must come up somewhere
    // The local position is worked out from the global one in the window really used, as the
    // fallback has another origin. One tick for each event keeps the times rising.
    qt_handleMouseEvent(window, window->mapFromGlobal(spot.global), spot.global, held, button, type, modifiers,
                        ++mouseTime);
  });
}

void Activate(QWidget &window) {
  if (window.windowType() != Qt::Popup && !window.isActiveWindow()) QApplication::setActiveWindow(&window);
}

// Moves there, a while after the last click.
void Reach(const Spot &spot, Qt::KeyboardModifiers modifiers) {
  Activate(*spot.window);
  // Without this jump, a click soon after another on the same place would count as its second
  // half.
  Later([] { mouseTime += 2 * QApplication::doubleClickInterval(); });
  SendMouse(spot, QEvent::MouseMove, Qt::NoButton, {}, modifiers);
}

// The held buttons are those after the event: the press includes its own button, the release no
// longer does.
void PressAndRelease(const Spot &spot, Qt::MouseButton button, Qt::KeyboardModifiers modifiers) {
  SendMouse(spot, QEvent::MouseButtonPress, button, button, modifiers);
  SendMouse(spot, QEvent::MouseButtonRelease, button, {}, modifiers);
}

// Must run in its own turn, not while the step is planned, because it picks the front window at
// once.
void SendKey(QKeyCombination key, const QString &text, QWidget *window) {
  const QPointer<QWidget> front = (window ? window : &FrontWindow())->window();
  Activate(*front);
  for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
    Later([=] {
      // The press may close the window, as Escape does in a dialog; the release is then dropped.
      if (front && front->isVisible()) {
        qt_handleKeyEvent(front->windowHandle(), type, key.key(), key.keyboardModifiers(), text, false, 1);
      }
    });
  }
}

QString TextOf(QKeyCombination key) {
  // Up to the tilde, Qt's key codes are the ASCII characters, with letters as capitals. So Key_A
  // gives "a", or "A" with Shift, while Ctrl+A and Escape give no text.
  if (key.key() > Qt::Key_AsciiTilde || key.keyboardModifiers() & ~Qt::ShiftModifier) return {};
  const QChar character(key.key());
  return key.keyboardModifiers() ? character : character.toLower();
}

}  // namespace

void MoveMouse(const Target &target, Qt::KeyboardModifiers modifiers) { Reach(Spot(target), modifiers); }

void Click(const Target &target, Qt::MouseButton button, Qt::KeyboardModifiers modifiers) {
  MoveMouse(target, modifiers);
  PressAndRelease(Spot(target), button, modifiers);
}

void DoubleClick(const Target &target, Qt::KeyboardModifiers modifiers) {
  Click(target, Qt::LeftButton, modifiers);
  // Goes without Reach, which would move the clock on: the second press comes 2 ticks after the
  // first, well within the double click interval.
  PressAndRelease(Spot(target), Qt::LeftButton, modifiers);
}

void Drag(const Target &from, const Target &to, Qt::MouseButton button, Qt::KeyboardModifiers modifiers) {
  Spot spot(from);
  const QPointF start = spot.global, way = Spot(to).global - start;
  Reach(spot, modifiers);
  SendMouse(spot, QEvent::MouseButtonPress, button, button, modifiers);
  if (button == Qt::RightButton) Pause(kRightHoldMilliseconds);
  for (int move = 1; move <= kDragMoves; ++move) {
    // From x = 100 to 200 the moves go to 110, 120 and so on, and the tenth lands exactly on 200.
    // Each planned event has its own copy of the spot, so changing it here leaves the earlier ones
    // alone.
    spot.global = start + way * move / kDragMoves;
    SendMouse(spot, QEvent::MouseMove, Qt::NoButton, button, modifiers);
  }
  SendMouse(spot, QEvent::MouseButtonRelease, button, {}, modifiers);
}

void TurnWheel(const Target &target, int notches) {
  MoveMouse(target);
  // One event of 120 for each notch: -2 sends two of -120, and 0 only moves the mouse there.
  for (int notch = 0; notch < std::abs(notches); ++notch) {
    Later([=] {
      QWheelEvent event(target.at, Spot(target).global, {}, {0, notches > 0 ? kNotch : -kNotch}, {}, {},
                        Qt::NoScrollPhase, false);
      QApplication::sendEvent(target.widget, &event);
    });
  }
}

void Focus(QWidget &widget) {
  // The pieces planned before may delete the widget, so it is looked at again here.
  Later([field = QPointer(&widget)] {
    Require(field, "the control is gone");
    Activate(*field->window());
    field->setFocus();
  });
}

void PressKey(QKeyCombination key, QWidget *window) {
  // What SendKey plans comes before anything planned after this piece, so the release of one key
  // precedes the press of the next.
  Later([key, window = QPointer(window)] { SendKey(key, TextOf(key), window); });
}

void TypeText(const QString &text, QWidget *window) {
  for (const QChar character : text) {
    // Letters have the key codes of their capitals, so "b" is sent as Key_B with the text "b". A
    // line break becomes Return with "\r", the text that Qt gives this key.
    const auto key = character == '\n' ? Qt::Key_Return : static_cast<Qt::Key>(character.toUpper().unicode());
    Later([=, window = QPointer(window)] { SendKey(key, character == '\n' ? QChar('\r') : character, window); });
  }
}
