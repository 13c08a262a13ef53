/*
 * Tests the damage harness itself on a count followed by three doubles. A reader that checks the
 * count has to pass, and one that allocates whatever the count says has to be reported.
 */
#include "support/damage.h"

#include <gtest/gtest-spi.h>

#include <vector>

#include "cfiles/base/files/archive.h"

namespace {

std::string ThreeNumbers() {
  OutputFile file;
  archive_WriteAll(file, std::int32_t{3}, 1.0, 2.0, 3.0);
  return file.Bytes();
}

Status ReadNumbers(std::size_t count, InputFile &file) {
  std::vector<double> numbers(count);
  for (double &number : numbers) QX_TRY(archive_Read(number, file));
  return Status::Ok;
}

TEST(Damage, PassesAReaderThatChecksItsCount) {
  ExpectSurvivesDamage(ThreeNumbers(), [](InputFile &file) {
    int count = 0;
    QX_TRY(archive_ReadCount(count, sizeof(double), file));
    return ReadNumbers(count, file);
  });
}

TEST(Damage, CatchesAReaderThatBelievesIt) {
  const auto believing = [](InputFile &file) {
    // Damaged to four 0xFF bytes, the count is 4,294,967,295, and that many doubles need about 34
    // GB.
    std::uint32_t count = 0;
    QX_TRY(archive_Read(count, file));
    return ReadNumbers(count, file);
  };
  testing::TestPartResultArray failures;
  {
    // The inner scope removes the reporter before the assertions below, which would otherwise be
    // intercepted too.
    const testing::ScopedFakeTestPartResultReporter intercepted(&failures);
    ExpectSurvivesDamage(ThreeNumbers(), believing);
  }
  ASSERT_GT(failures.size(), 0);
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "more memory", failures.GetTestPartResult(0).message());
}

}  // namespace
