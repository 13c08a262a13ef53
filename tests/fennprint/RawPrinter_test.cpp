/*
 * Sends raw jobs to a private print server and compares the bytes that its device got. A job goes
 * through Open, Write and Close in this order, and the device gets it only after Close. The tests
 * cover awkward names and contents, a server that stops answering, and a program that dies before
 * Close.
 */
#include "fennprint/RawPrinter.h"

#include <gmock/gmock.h>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "fennprint/PrintServer.h"
#include "support/check.h"

using testing::ElementsAre;

namespace {

TEST(RawPrinter, DeliversUnderAnyDocumentName) {
  const PrintServer server;
  std::string longName;
  // Two bytes a letter in UTF-8 make 600 bytes, more than the 255 that IPP allows for a name. The
  // other name has a byte that is not UTF-8 and a line break.
  for (int i = 0; i < 300; ++i) longName += "ä";
  for (const std::string &name : {longName, std::string("Latin-1 \xE4\n.prn")}) {
    CRawPrinter printer;
    ASSERT_OK(printer.Open("router", name)) << printer.ErrorText();
    ASSERT_OK(printer.Write("PU;"));
    ASSERT_OK(printer.Close()) << printer.ErrorText();
  }
  EXPECT_THAT(server.Delivered("router"), ElementsAre("PU;", "PU;"));
}

TEST(RawPrinter, DoesNotUnpackWhatLooksPacked) {
  const PrintServer server;
  // Begins with 1F 8B, the mark of gzip. The length is given because the data contain zeros, at
  // which the string would otherwise end.
  const std::string packed("\x1F\x8B\x08\0\0\0\0\0\0\x03\x4B\x04\0\x43\xBE\xB7\xE8\x01\0\0\0", 21);
  CRawPrinter printer;
  ASSERT_OK(printer.Open("mill", "packed"));
  ASSERT_OK(printer.Write(packed));
  ASSERT_OK(printer.Close());
  EXPECT_THAT(server.Delivered(), ElementsAre(packed));
}

TEST(RawPrinter, WaitsForAServerThatStallsUntilTheUserCancels) {
  const PrintServer server;
  const std::string chunk(10240, 'x');
  for (const bool cancels : {true, false}) {
    const Abortable busy;
    CRawPrinter printer;
    ASSERT_OK(printer.Open("mill", "stalled"));
    Status status = printer.Write(chunk);
    int looks = 0;
    // Called while the printer waits. The third look ends the stall: it asks for the abort if this
    // pass cancels, then wakes the server, which has to answer either way.
    host_Table().pumpMessages = [&] {
      if (++looks != 3) return;
      if (cancels) appsup_RequestAbort();
      server.Pause(false);
    };
    server.Pause(true);
    // Counts the chunk written before the pause.
    std::size_t sent = chunk.size();
    // Writes until the connection takes no more and the waiting starts, which brings on the looks.
    for (; status == Status::Ok && looks < 3; sent += chunk.size()) status = printer.Write(chunk);
    if (status == Status::Ok) status = printer.Close();
    // The function refers to locals of this pass and must not outlive them.
    host_Table() = {};
    EXPECT_EQ(status, cancels ? Status::Aborted : Status::Ok);
    EXPECT_TRUE(server.Delivered() == std::vector(cancels ? 0 : 1, std::string(sent, 'x')));
  }
}

TEST(RawPrinter, AProgramThatDiesLeavesNothingForTheMachine) {
  const PrintServer server;
  // _exit runs no destructors, so nothing closes or cancels the job. Code 7 also proves that Open
  // and Write succeeded.
  const auto dieHalfWay = [] {
    CRawPrinter printer;
    if (printer.Open("mill", "half") == Status::Ok && printer.Write(std::string(100000, 'x')) == Status::Ok) _exit(7);
  };
  EXPECT_EXIT(dieHalfWay(), testing::ExitedWithCode(7), "");
  CRawPrinter printer;
  ASSERT_OK(printer.Open("mill", "whole"));
  ASSERT_OK(printer.Write("PU;"));
  ASSERT_OK(printer.Close());
  EXPECT_THAT(server.Delivered("mill", 1), ElementsAre("PU;")) << "the half job stays held";
}

}  // namespace
