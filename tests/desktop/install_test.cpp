#include <gmock/gmock.h>

#include <filesystem>

#include "support/check.h"
#include "support/files.h"

namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

std::string OutputOf(const std::vector<std::string> &command) {
  const Outcome outcome = RunProgram(command, {"QT_QPA_PLATFORM=offscreen", "XDG_CONFIG_HOME=" + TempPath("config")});
  EXPECT_EQ(outcome.exitCode, 0) << command[0] << ": " << outcome.out << outcome.err;
  return outcome.out;
}

// Of this build, without its place in the list of what the user has installed.
void InstallInto(const std::string &prefix) {
  const fs::path build = fs::path(ProgramPath("quarrix")).parent_path().parent_path();
  OutputOf({"cmake", "--install", build, "--component", "Unspecified", "--prefix", prefix});
}

void ExpectNothingLeadsOutOf(const std::string &prefix) {
  std::vector<std::string> programs{"readelf", "-d"};
  for (const fs::path &file : fs::recursive_directory_iterator(prefix)) {
    if (fs::is_symlink(file)) {
      EXPECT_TRUE(fs::canonical(file).string().starts_with(fs::canonical(prefix).string())) << file;
    } else if (file.parent_path() == prefix + "/lib/quarrix" && fs::is_regular_file(file)) {
      programs.push_back(file);
    }
  }
  ASSERT_GE(programs.size(), 12);
  EXPECT_THAT(OutputOf(programs), Not(HasSubstr(SourcePath(""))));
}

}  // namespace

TEST(Installation, KeepsWhatTheUserHasAdapted) {
  const std::string prefix = TempPath("usual"), feeds = prefix + "/lib/quarrix/data/FEEDSSPEEDS";
  InstallInto(prefix);
  fs::copy_file(WriteTempFile("mine", "mine"), feeds, fs::copy_options::overwrite_existing);
  InstallInto(prefix);
  EXPECT_EQ(ReadFile(feeds + "~"), "mine");
  EXPECT_EQ(ReadFile(feeds), ReadFile(SourcePath("data/FEEDSSPEEDS")));
  InstallInto(prefix);
  EXPECT_EQ(ReadFile(feeds + "~"), "mine");
}

TEST(Installation, WorksWhereverItIsMoved) {
  const std::string prefix = TempPath("my programs"), bin = prefix + "/bin/";
  InstallInto(TempPath("first"));
  fs::rename(TempPath("first"), prefix);
  ExpectNothingLeadsOutOf(prefix);

  OutputOf({ProgramPath("lab"), "mill", SourcePath("examples/mould/job.txt"), TempPath("mould.qxp")});
  fs::copy_file(SourcePath("examples/mould/batch.txt"), TempPath("batch.txt"));
  EXPECT_THAT(OutputOf({bin + "quarrix", "-i", TempPath("batch.txt")}), HasSubstr("PostAll: done"));
  EXPECT_THAT(OutputOf({bin + "QXPostC", prefix + "/lib/quarrix/data/Posts/IsoMill-mm.spm",
                        SourcePath("examples/plate.cls"), TempPath("plate.nc"), "x"}),
              HasSubstr("\n0 variables are failed to translate."));
}
