/*
 * Runs real programs through a ChildProcess to check its pipes, exit codes and limits. A child is
 * started, written to or read from, and then waited for or simply destroyed. After a Wait the same
 * object can start another.
 */
#include "cfiles/base/files/ChildProcess.h"

#include <signal.h>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "support/check.h"

namespace {

TEST(ChildProcess, AnswersOneRequestAfterTheOther) {
  ChildProcess echo;
  ASSERT_OK(echo.Start({"cat"}));
  std::string answer;
  for (const std::string &request : {std::string("one"), std::string(100000, '\0')}) {
    ASSERT_OK(echo.Write(request));
    ASSERT_OK(echo.Read(request.size(), answer));
    EXPECT_EQ(answer, request);
  }
  echo.EndInput();
  EXPECT_EQ(echo.Read(std::size_t{1} << 40, answer), Status::ReadFailed);
  EXPECT_EQ(echo.Write("late"), Status::WriteFailed);
}

TEST(ChildProcess, TellsHowItEnded) {
  ChildProcess child;
  std::string output;
  int exitCode = 0;
  EXPECT_EQ(child.Start({"/no/such/program"}), Status::CannotOpenFile);
  for (const ChildErrors errors : {ChildErrors::Dropped, ChildErrors::WithOutput}) {
    // The text with the semicolon comes back whole as $0, so arguments reach the program without
    // being split on the way.
    ASSERT_OK(child.Start({"sh", "-c", "echo \"$0\"; echo bad >&2; exit 3", "a; b"}, errors));
    ASSERT_OK(child.ReadToEnd(output));
    ASSERT_OK(child.Wait(exitCode));
    EXPECT_EQ(output, errors == ChildErrors::Dropped ? "a; b\n" : "a; b\nbad\n");
    EXPECT_EQ(exitCode, 3);
  }
  // This is more output than a pipe holds and nobody reads it, so Wait has to take it away, or the
  // child would never reach its kill.
  ASSERT_OK(child.Start({"sh", "-c", "head -c 1000000 /dev/zero; kill -9 $$"}));
  ASSERT_OK(child.Wait(exitCode));
  EXPECT_EQ(exitCode, 128 + SIGKILL);
}

TEST(ChildProcess, OneThatHangsIsGivenUpOrCancelledAndThenGone) {
  std::string id, rest;
  {
    ChildProcess child;
    ASSERT_OK(child.Start({"sh", "-c", "printf %10d $$; while :; do :; done"}));
    ASSERT_OK(child.Read(10, id));
    child.AllowProcessorSeconds(0.02);
    EXPECT_EQ(child.ReadToEnd(rest), Status::Interrupted);
    child.AllowProcessorSeconds(100);
    host_Table().pumpMessages = appsup_RequestAbort;
    const Abortable busy;
    EXPECT_EQ(child.ReadToEnd(rest), Status::Aborted);
  }
  // Signal 0 merely asks whether the process exists. An ended child that nobody had waited for
  // would still answer.
  EXPECT_NE(kill(std::stoi(id), 0), 0);
}

}  // namespace
