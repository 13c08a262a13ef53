/*
 * Fills numbered texts with their arguments and passes messages, questions and the wait cursor on
 * to the host table. Message boxes go through Show, which completes the text first, so the host
 * receives a finished string along with its number.
 */
#include "cfiles/base/host/usermessage.h"

#include "cfiles/base/host/host.h"

namespace {

Answer Show(const UserText &text, MessageIcon icon, MessageButtons buttons,
            Preselected preselected = Preselected::Yes) {
  return host_Table().showMessage({text.id, appsup_Text(text), icon, buttons, preselected});
}

}  // namespace

// In one pass, so that a "%2" within an argument stays as it is.
std::string appsup_Text(const UserText &text) {
  const std::string pattern = host_Table().numberedText(text.id, text.english);
  std::string filled;
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    // "%1" gives index 0. "%0", "%x" and a '%' at the very end, where pattern[size()] reads as
    // '\0', give a negative difference that becomes a huge std::size_t, so the bounds check fails
    // and the '%' stays.
    const std::size_t argument = pattern[i] == '%' ? pattern[i + 1] - '1' : -1;
    if (argument < text.arguments.size()) {
      filled += text.arguments[argument];
      ++i;
    } else {
      filled += pattern[i];
    }
  }
  return filled;
}

void appsup_ShowMessage(const UserText &text, MessageIcon icon) { Show(text, icon, MessageButtons::Ok); }

bool appsup_Ask(const UserText &question, Preselected preselected) {
  // Cancel or any other answer counts as not Yes.
  return Show(question, MessageIcon::Question, MessageButtons::YesNo, preselected) == Answer::Yes;
}

Answer appsup_AskOrCancel(const UserText &question) {
  return Show(question, MessageIcon::Question, MessageButtons::YesNoCancel);
}

// Nothing is counted here, so nesting is up to the host's two entries.
CWaitCursorGuard::CWaitCursorGuard() { host_Table().beginWaitCursor(); }
CWaitCursorGuard::~CWaitCursorGuard() { host_Table().endWaitCursor(); }
