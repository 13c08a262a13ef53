// How code without windows speaks to the user: numbered texts, message boxes, questions and the wait cursor.
// All texts here are UTF-8.
//
//   appsup_ShowMessage({62014, "%1 tools successfully loaded from library.", {std::to_string(count)}});
//   if (!appsup_Ask({63003, "Changing the part units deletes all machining operations.  Continue?"})) return;
//
// Until a program fills the host table nothing is shown, and every question is answered with No.
#pragma once

#include <string>
#include <string_view>
#include <vector>

enum class MessageIcon { Information, Question, Warning, Error };
enum class MessageButtons { Ok, OkCancel, YesNo, YesNoCancel };
enum class Answer { Ok = 1, Cancel = 2, Yes = 6, No = 7 };
// What Enter answers to a question. No where a Yes in haste does harm.
enum class Preselected { Yes, No };

// A text in English with its number, by which a language file replaces it; 0 when it has none.
struct UserText {
  int id = 0;
  std::string_view english;
  std::vector<std::string> arguments;  // for %1 to %9
};

// In the user's language, with its arguments in place.
std::string appsup_Text(const UserText &text);

// What the host is given to show.
struct UserMessage {
  int id = 0;
  std::string text;
  MessageIcon icon = MessageIcon::Warning;
  MessageButtons buttons = MessageButtons::Ok;
  Preselected preselected = Preselected::Yes;
};

void appsup_ShowMessage(const UserText &text, MessageIcon icon = MessageIcon::Warning);
// Whether the answer is Yes.
[[nodiscard]] bool appsup_Ask(const UserText &question, Preselected preselected = Preselected::Yes);
[[nodiscard]] Answer appsup_AskOrCancel(const UserText &question);

// Shows the wait cursor while it lives. They nest.
struct [[nodiscard]] CWaitCursorGuard {
  CWaitCursorGuard();
  ~CWaitCursorGuard();
  CWaitCursorGuard(const CWaitCursorGuard &) = delete;
  CWaitCursorGuard &operator=(const CWaitCursorGuard &) = delete;
};
