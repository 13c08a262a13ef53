// The application of a test: on an invisible screen, with its settings in the test's folder and without message boxes.
//
//   TestApplication application("FennPrint");
//   ...
//   EXPECT_EQ(application.TakeMessages(), Texts{"Driver was not found!"});
//
// A second one, made after the first has ended, is the program started again.
#pragma once

#include <deque>
#include <functional>
#include <ostream>
#include <string>
#include <vector>

#include "classlib/Application.h"
#include "classlib/messages.h"

using Texts = std::vector<std::string>;

class TestApplication : public Application {
 public:
  explicit TestApplication(const QString &name = "quarrix");

  // The messages since the last call.
  Texts TakeMessages();
  // That of the main program, whatever the name.
  QString GetHelpFilePath() const override;
  // What the user says to the next messages; OK when there is nothing left.
  std::deque<Answer> answers;

 private:
  Texts messages;
  MessageInterceptor interceptor;
};

// Delivers events until `done` says so; false when that has not happened after a minute.
[[nodiscard]] bool PumpUntil(const std::function<bool()> &done);

// For readable failures.
void PrintTo(const QString &text, std::ostream *out);
