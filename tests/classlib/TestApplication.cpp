/*
 * Builds the application in which tests run and waits for events on their behalf. The environment
 * is set while the arguments of the base constructor are evaluated, so it is in place before Qt
 * reads it. Once built, the interceptor notes the text of each message and answers it from the
 * front of the queue.
 */
#include "classlib/TestApplication.h"

#include <QDeadlineTimer>
#include <QThread>
#include <utility>

#include "support/files.h"

namespace {

char programName[] = "test";
char *commandLine[] = {programName, nullptr};

// Runs before the application is made.
int &PrepareEnvironment() {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  qputenv("XDG_CONFIG_HOME", TempPath("config").c_str());
  qputenv("XDG_RUNTIME_DIR", TempPath("").c_str());
  // The reference outlives this call, so the count must be static.
  static int count = 1;
  return count;
}

}  // namespace

TestApplication::TestApplication(const QString &name)
    : Application(PrepareEnvironment(), commandLine, name), interceptor([this](const Message &message) {
        messages.push_back(message.text.toStdString());
        if (answers.empty()) return Answer::Ok;
        const Answer answer = answers.front();
        answers.pop_front();
        return answer;
      }) {}

QString TestApplication::GetHelpFilePath() const { return ProgramPath("Help/quarrix.chm").c_str(); }

Texts TestApplication::TakeMessages() { return std::exchange(messages, {}); }

bool PumpUntil(const std::function<bool()> &done) {
  for (const QDeadlineTimer deadline(std::chrono::minutes(1)); !deadline.hasExpired(); QThread::msleep(1)) {
    QCoreApplication::processEvents();
    // processEvents alone leaves objects waiting that were given to deleteLater.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    if (done()) return true;
  }
  return false;
}

void PrintTo(const QString &text, std::ostream *out) { *out << '"' << text.toStdString() << '"'; }
