/*
 * Lists small edits to a good file, draws a sample of them and gives each edited copy to a reader
 * under limits on processor time and heap. Both forms of ExpectSurvivesDamage wrap their reader
 * into a Reader that takes bytes. ExpectSurvivesAll then tries the good bytes first and goes
 * through the damages until one fails.
 */
#include "support/damage.h"

#include <cstdlib>
#include <vector>

#include "cfiles/base/text/text.h"
#include "support/Watchdog.h"
#include "support/check.h"
#include "support/files.h"
#include "support/heap.h"
#include "support/random.h"

using namespace std::string_view_literals;

namespace {

constexpr int kSampleSize = 3000;
constexpr int kSecondsAllowed = 20;
// A file of 1000 bytes may take 67,108,864 + 200,000 bytes.
constexpr std::int64_t kBytesAllowed = 64 << 20, kBytesAllowedPerFileByte = 200;

// Puts `text` in the place of `length` bytes.
struct Damage {
  std::size_t place, length;
  std::string text;
};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

void AddBinaryDamage(const std::string &good, std::size_t place, std::vector<Damage> &all) {
  // As int32: -1, the largest, the smallest, 0, 2^24. As the upper half of a double or as a float: NaN, 0, tiny, huge.
  for (const auto bytes :
       {"\xFF\xFF\xFF\xFF"sv, "\xFF\xFF\xFF\x7F"sv, "\0\0\0\x80"sv, "\0\0\0\0"sv, "\0\0\0\x01"sv, "\0\0\0\x7F"sv}) {
    // Near the end fewer bytes are left than are put in; replace stops at the end, so the file
    // grows.
    all.push_back({place, bytes.size(), std::string(bytes)});
  }
  for (const int change : {1, -1, 0x40, 0x80}) all.push_back({place, 1, {static_cast<char>(good[place] + change)}});
  all.push_back({place, 1, ""});
  // The length reaches past the end and replace cuts it there, so this truncates the file at
  // `place`; place 0 leaves it empty.
  all.push_back({place, good.size(), ""});
}

void AddTextDamage(const std::string &good, std::size_t place, std::vector<Damage> &all) {
  // Only the first digit of a run counts, so 127 is replaced as a whole and once. If the digits
  // end the file, the length comes from npos and is again cut by replace.
  if (IsDigit(good[place]) && (place == 0 || !IsDigit(good[place - 1]))) {
    const std::size_t length = good.find_first_not_of("0123456789", place) - place;
    for (const char *lie : {"0", "-1", "2147483647", "99999999999999999999", "1e308", "nan", ""}) {
      all.push_back({place, length, lie});
    }
  }
  if (place == 0 || good[place - 1] == '\n') {
    const std::string line = good.substr(place, good.find('\n', place) + 1 - place);
    // Drops the line; the next one puts a second copy in front of it.
    all.push_back({place, line.size(), ""});
    all.push_back({place, 0, line});
  }
}

// Half of a sample is of each kind, or the rarer text damage would drown.
std::vector<Damage> ChosenDamage(const std::string &good) {
  Random random;
  std::vector<Damage> chosen;
  for (const auto add : {AddBinaryDamage, AddTextDamage}) {
    std::vector<Damage> all;
    for (std::size_t place = 0; place < good.size(); ++place) add(good, place, all);
    // The + 1 avoids dividing by zero for an empty list. 10,000 damages give a share of about
    // 0.15; up to 1499 give at least 1, and all are taken, since Chance draws below 1.
    const double share = std::getenv("QX_ALL_DAMAGE") ? 1 : kSampleSize / 2.0 / (all.size() + 1);
    for (Damage &damage : all) {
      if (random.Chance(share)) chosen.push_back(std::move(damage));
    }
  }
  return chosen;
}

std::string Describe(const Damage &damage) {
  return text_Format("at byte %zu, up to %zu bytes replaced by ", damage.place, damage.length) +
         testing::PrintToString(damage.text);
}

using Reader = std::function<Status(const std::string &bytes)>;

void ExpectSurvives(std::string bytes, const Damage &damage, const Reader &read) {
  const std::string description = Describe(damage);
  SCOPED_TRACE(description);
  bytes.replace(damage.place, damage.length, damage.text);
  // Takes the description because the process ends without GoogleTest printing the trace.
  const Watchdog watchdog(kSecondsAllowed, description);
  Status status = Status::Ok;
  {
    // The inner scope ends the watch before the assertions below allocate for their messages.
    const HeapWatch heap(kBytesAllowed + kBytesAllowedPerFileByte * std::ssize(bytes));
    status = status_Guard([&] { return read(bytes); });
    // The reader may have caught the bad_alloc and answered otherwise, so the recorded limit
    // overrules its status.
    if (heap.HitLimit()) status = Status::OutOfMemory;
  }
  EXPECT_NE(status, Status::OutOfMemory) << "the reader asks for more memory than the file can fill";
  EXPECT_TRUE(status == Status::Ok || status_Message(status).id != status_Message(Status::Ok).id) << status;
}

void ExpectSurvivesAll(const std::string &good, const Reader &read) {
  ASSERT_OK(read(good)) << "the undamaged file";
  for (const Damage &damage : ChosenDamage(good)) {
    ExpectSurvives(good, damage, read);
    // One bad reader could fail on thousands of damages; the first failure is enough.
    if (testing::Test::HasFailure()) return;
  }
}

}  // namespace

void ExpectSurvivesDamage(const std::string &good, const std::function<Status(InputFile &file)> &read) {
  ExpectSurvivesAll(good, [&](const std::string &bytes) {
    InputFile file(bytes);
    return read(file);
  });
}

void ExpectSurvivesDamage(const std::string &good, const std::string &name,
                          const std::function<Status(const std::string &path)> &read) {
  // The file is written inside the Reader, so that work counts towards the time and heap limits
  // too.
  ExpectSurvivesAll(good, [&](const std::string &bytes) { return read(WriteTempFile(name, bytes)); });
}
