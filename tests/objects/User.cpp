/*
 * Stands in for the host's message windows: the constructor points showError and showMessage at
 * lambdas that note texts and take answers from the queue, and the destructor puts back those of a
 * default Host.
 */
#include "objects/User.h"

#include "cfiles/base/host/host.h"

User::User() {
  host_Table().showError = [this](int, std::string_view text) { messages.emplace_back(text); };
  host_Table().showMessage = [this](const UserMessage &message) {
    messages.push_back(message.text);
    if (message.buttons == MessageButtons::Ok) return Answer::Ok;
    if (answers.empty()) return Answer::No;
    const Answer answer = answers.front();
    answers.pop_front();
    return answer;
  };
}

User::~User() {
  host_Table().showError = Host().showError;
  host_Table().showMessage = Host().showMessage;
}

std::string User::TakeMessages() {
  std::string lines;
  for (const std::string &message : std::exchange(messages, {})) lines += message + "\n";
  return lines;
}
