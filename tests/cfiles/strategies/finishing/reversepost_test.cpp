#include "cfiles/base/host/host.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/strategies/job/MillJob.h"
#include "support/check.h"
#include "support/files.h"

namespace {

TEST(ReversePost, TellsOfLinesThatWereLostAndGoesOn) {
  const std::string path = WriteTempFile("damaged.cls", "GOTO/0,0,5\nGOTO/9,0,5\nGOTO/9,0\nGOTO/9,9,5\n");
  MillJob job = ReadJob("tool ball:4\noperation ReversePostMilling\nprogram " + path);
  std::vector<std::string> messages;
  const Host before = host_Table();
  host_Table().showMessage = [&](const UserMessage &message) {
    messages.push_back(message.text);
    return Answer::Ok;
  };
  EXPECT_FALSE(ComputeJob(job));
  host_Table() = before;
  EXPECT_EQ(messages, std::vector<std::string>{"1 lines of the file could not be read; the toolpath may lack moves."});
  EXPECT_EQ(cls_CountMoves(*job.operations[0].record->toolpath), 3);
}

}  // namespace
