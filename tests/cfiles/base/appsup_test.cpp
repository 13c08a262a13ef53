/*
 * Checks error reports, the log, cancelling and the turning of an exception into a code. The tests
 * put their own functions into the shared host table, and the code under test calls them to show a
 * message or to pump messages. An Abortable marks a computation as running, and a request to abort
 * lasts until the outermost one ends.
 */
#include "cfiles/base/host/appsup.h"

#include <gmock/gmock.h>

#include <chrono>

#include "cfiles/base/host/host.h"
#include "support/check.h"
#include "support/files.h"

namespace {

TEST(ErrorReport, ShowsTheMessageAndLogsItsId) {
  const struct {
    Status code;
    std::string id, text;
  } cases[] = {{Status::Aborted, "62022", "Processing aborted!"},
               {Status::RegionsIntersect, "62295", "Regions cannot intersect!  "},
               {Status{5}, "61489", "Unknown internal error!"}};
  for (const auto &[code, id, text] : cases) {
    std::string shown;
    host_Table().showError = [&](int, std::string_view message) { shown = message; };
    // The old content must be gone afterwards, since the pattern has to match the whole file.
    const std::string log = WriteTempFile("QXLog.txt", "from an earlier run");
    appsup_SetLogPath(log);
    EXPECT_EQ(appsup_ReportError(code), code);
    EXPECT_EQ(shown, text);
    EXPECT_THAT(ReadFile(log), testing::MatchesRegex("[0-9/]+-[0-9:]+: User Toolkit Error Message: " + id + "\r\n"));
  }
}

TEST(Log, StampsWithoutLeadingZeros) {
  // tm counts months from 0 and years from 1900, so 11 and 126 come out as 12 and 2026.
  std::tm morning{.tm_sec = 3, .tm_min = 5, .tm_hour = 8, .tm_mday = 19, .tm_mon = 11, .tm_year = 126, .tm_isdst = -1};
  EXPECT_EQ(appsup_FormatTimeStamp(std::mktime(&morning)), "12/19/2026-8:5:3");
}

TEST(Cancel, SurvivesTheEndOfAnInnerComputation) {
  host_Table().pumpMessages = appsup_RequestAbort;
  EXPECT_FALSE(appsup_CheckAbort()) << "nothing is pumped while idle";
  {
    const Abortable outer;
    EXPECT_TRUE(appsup_CheckAbort());
    { const Abortable inner; }
    EXPECT_TRUE(appsup_IsBusy() && appsup_IsAbortRequested());
  }
  EXPECT_FALSE(appsup_IsBusy() || appsup_IsAbortRequested());
}

TEST(Cancel, PumpsAtMostEvery20Milliseconds) {
  int pumps = 0;
  host_Table().pumpMessages = [&] { ++pumps; };
  const Abortable busy;
  const auto start = std::chrono::steady_clock::now();
  while (pumps < 4) ASSERT_FALSE(appsup_CheckAbort());
  // Four pumps have three gaps of 20 milliseconds between them, as the first may come at once.
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(60));
}

TEST(Status, MemoryThatRunsOutBecomesACode) {
  EXPECT_EQ(status_Guard([]() -> Status { throw std::bad_alloc(); }), Status::OutOfMemory);
}

}  // namespace
