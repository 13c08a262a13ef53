/*
 * Sends a message either to the installed interceptor or to a modal Qt box, and translates the
 * program's icons, buttons and answers to and from those of Qt. The interceptor is one variable
 * shared by the whole program; each MessageInterceptor saves the handler that it replaces, so they
 * nest like a stack.
 */
#include "classlib/messages.h"

#include <QApplication>
#include <QMessageBox>
#include <utility>

namespace {

// Empty while nobody intercepts, which ShowMessage tests.
MessageInterceptor::Handler interceptor;

QMessageBox::Icon QtIcon(MessageIcon icon) {
  switch (icon) {
    case MessageIcon::Information: return QMessageBox::Information;
    case MessageIcon::Question: return QMessageBox::Question;
    case MessageIcon::Warning: return QMessageBox::Warning;
    default: return QMessageBox::Critical;
  }
}

QMessageBox::StandardButtons QtButtons(MessageButtons buttons) {
  switch (buttons) {
    case MessageButtons::OkCancel: return QMessageBox::Ok | QMessageBox::Cancel;
    case MessageButtons::YesNo: return QMessageBox::Yes | QMessageBox::No;
    case MessageButtons::YesNoCancel: return QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    default: return QMessageBox::Ok;
  }
}

Answer AnswerOf(int button) {
  switch (button) {
    case QMessageBox::Ok: return Answer::Ok;
    case QMessageBox::Yes: return Answer::Yes;
    case QMessageBox::No: return Answer::No;
    // Whatever is not Ok, Yes or No counts as Cancel, so an unexpected result is never taken for
    // consent.
    default: return Answer::Cancel;
  }
}

// The window that a message belongs to, or null if that is disabled: a box would be disabled with its parent, and
// nobody could close it.
QWidget *Owner() {
  QWidget *active = QApplication::activeWindow();
  return active && active->isEnabled() ? active : nullptr;
}

}  // namespace

Answer ShowMessage(const Message &message) { return interceptor ? interceptor(message) : ShowMessageBox(message); }

Answer ShowMessageBox(const Message &message) {
  const QString title = message.title.isEmpty() ? QApplication::applicationName() : message.title;
  QMessageBox box(QtIcon(message.icon), title, message.text, QtButtons(message.buttons), Owner());
  // Otherwise Qt guesses the format, and a text that looks like HTML would lose its tags.
  box.setTextFormat(Qt::PlainText);
  // Enter then answers No; in other cases Qt picks the default button.
  if (message.preselected == Preselected::No) box.setDefaultButton(QMessageBox::No);
  return AnswerOf(box.exec());
}

// Interceptors must end in the reverse order of their making, since the destructor puts back what
// was installed when its own object was made.
MessageInterceptor::MessageInterceptor(Handler handler) : previous(std::exchange(interceptor, std::move(handler))) {}
MessageInterceptor::~MessageInterceptor() { interceptor = std::move(previous); }
