/*
 * Tests the delta callbacks through their life cycle: a delta is opened for writing, which yields
 * its key, then written and closed, and can afterwards be read or deleted by that key. The fixture
 * starts the table before each test and stops it afterwards, so keys count from 1 again.
 */
#include "psbridge/files/deltas.h"

#include "support/check.h"
#include "support/random.h"

namespace {

constexpr int kWrong = 565, kBeyondTheEnd = 1082;

class Deltas : public testing::Test {
 protected:
  Deltas() { EXPECT_EQ(FRU__delta_init(kStartDeltas), 1); }
  // A table left running would make the next start fail, as starting twice returns 0.
  ~Deltas() override { EXPECT_EQ(FRU__delta_init(kStopDeltas), 1); }
};

int Write(const std::string &data) {
  int key = 0;
  EXPECT_EQ(FRU_delta_open_for_write(1, &key), 0);
  EXPECT_EQ(FRU_delta_write(key, data.size(), data.data()), 0);
  EXPECT_EQ(FRU_delta_close(key), 0);
  return key;
}

TEST_F(Deltas, GiveBackWhatWasWritten) {
  Random random;
  std::vector<std::string> all;
  for (int i = 0; i < 25; ++i) {  // more than the table has at first
    // Each delta has a letter of its own, so data returned under the wrong key shows up; the
    // length may be 0.
    all.emplace_back(random.Int(0, 5000), static_cast<char>('a' + i));
    ASSERT_EQ(Write(all.back()), i + 1);
  }
  for (int i = 0; i < std::ssize(all); ++i) {
    ASSERT_EQ(FRU_delta_open_for_read(i + 1), 0);
    // A null buffer skips bytes: of 5 bytes, 2 are skipped and 3 are read.
    const int half = all[i].size() / 2, rest = all[i].size() - half;
    std::string read(rest, '\0');
    EXPECT_EQ(FRU_delta_read(i + 1, half, nullptr), 0);
    EXPECT_EQ(FRU_delta_read(i + 1, rest, read.data()), 0);
    EXPECT_EQ(read, all[i].substr(half));
    EXPECT_EQ(FRU_delta_read(i + 1, 1, nullptr), kBeyondTheEnd);
    EXPECT_EQ(FRU_delta_close(i + 1), 0);
  }
  EXPECT_EQ(FRU_delta_delete(4), 0);
  // The freed key is given out again, ahead of 26.
  EXPECT_EQ(Write("again"), 4);
}

TEST_F(Deltas, RefuseWhatIsOutOfTurn) {
  const int key = Write("data");
  // The messages are compared as one text, so the calls below and the lines expected must keep the
  // same order.
  testing::internal::CaptureStdout();
  EXPECT_EQ(FRU__delta_init(kStartDeltas), 0);
  EXPECT_EQ(FRU__delta_init(7), 0);
  EXPECT_EQ(FRU_delta_open_for_read(0), kWrong);
  // The table starts with 10 places, so 11 is out of range, whereas 2 is in range but holds
  // nothing.
  EXPECT_EQ(FRU_delta_write(11, 1, "x"), kWrong);
  EXPECT_EQ(FRU_delta_write(key, 1, "x"), kWrong);
  EXPECT_EQ(FRU_delta_read(2, 1, nullptr), kWrong);
  EXPECT_EQ(FRU_delta_open_for_read(key), 0);
  EXPECT_EQ(FRU_delta_open_for_read(key), kWrong);
  EXPECT_EQ(FRU_delta_delete(key), kWrong);
  // Unread data brings a message, yet the close succeeds.
  EXPECT_EQ(FRU_delta_close(key), 0);
  EXPECT_EQ(FRU_delta_close(key), kWrong);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "*** FRU__delta_init(): Attempt to start when running!\n"
            "*** FRU__delta_init(): Invalid argument: 7.\n"
            "*** FRU_delta_open_for_read(): Key value 0 out of range!\n"
            "*** FRU_delta_write(): Key value 11 out of range!\n"
            "*** FRU_delta_write(): n_deltas_g = 10 \n"
            "*** FRU_delta_write(): Delta 1 is not open.\n"
            "*** FRU_delta_read(): Delta 2 does not exist.\n"
            "*** FRU_delta_open_for_read(): Delta 1 is already open\n"
            "*** FRU_delta_delete(): Delta 1 is open.\n"
            "*** FRU_delta_close(): Delta 1 closed with data unread\n"
            "*** FRU_delta_close(): Delta 1 is not open\n");
}

}  // namespace
