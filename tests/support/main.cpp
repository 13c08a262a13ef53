// Starts every test program.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"

namespace {

// Gives each test millimetres, an empty host table, no log and an empty folder that is also its TMPDIR.
class FreshStart : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo &) override {
    folder = shared + "/qxtest-XXXXXX";
    if (!mkdtemp(folder.data())) std::perror(folder.c_str()), std::abort();
    setenv("TEST_TMPDIR", folder.c_str(), true);
    setenv("TMPDIR", folder.c_str(), true);
    bs_SetUnitTolerances(true);
    host_Table() = {};
    appsup_SetLogPath("");
  }

  void OnTestEnd(const testing::TestInfo &) override {
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }

  const std::string shared = std::filesystem::temp_directory_path();
  std::string folder;
};

}  // namespace

int main(int argc, char **argv) {
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
  return RUN_ALL_TESTS();
}
