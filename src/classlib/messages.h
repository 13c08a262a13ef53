// The one way to a message box.
//
//   ShowMessage({.text = NumberedText(105, "Driver was not found!")});
//   if (ShowMessage({question, MessageIcon::Question, MessageButtons::YesNo}) == Answer::Yes) ...
#pragma once

#include <QString>
#include <functional>

#include "cfiles/base/host/usermessage.h"

struct Message {
  QString text;  // shown as it is, never as markup
  MessageIcon icon = MessageIcon::Warning;
  MessageButtons buttons = MessageButtons::Ok;
  int id = 0;     // of the text, where it has one
  QString title;  // the program's name when empty
  Preselected preselected = Preselected::Yes;
};

// Shows a modal box over the active window and gives the button that closed it.
Answer ShowMessage(const Message &message);
// Shows the box even while a MessageInterceptor lives. An interceptor that only listens passes its messages on to this.
Answer ShowMessageBox(const Message &message);

// While one lives, messages go to its function and no box opens: for tests, probes and runs without a user. The newest
// one is asked.
class MessageInterceptor {
 public:
  using Handler = std::function<Answer(const Message &)>;
  explicit MessageInterceptor(Handler handler);
  ~MessageInterceptor();
  MessageInterceptor(const MessageInterceptor &) = delete;
  MessageInterceptor &operator=(const MessageInterceptor &) = delete;

 private:
  Handler previous;
};
