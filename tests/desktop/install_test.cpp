/*
 * Installs the build into temporary folders with cmake and then treats the result as a user would.
 * One test installs again over changed files and looks at which of them survive. The other moves
 * the installed folder and runs its programs from the new place. Every program that must succeed
 * goes through one helper, which expects exit code 0 and hands back the standard output.
 */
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
  // The program lies two levels down: build/bin/quarrix leads to build.
  const fs::path build = fs::path(ProgramPath("quarrix")).parent_path().parent_path();
  OutputOf({"cmake", "--install", build, "--component", "Unspecified", "--prefix", prefix});
}

void ExpectNothingLeadsOutOf(const std::string &prefix) {
  std::vector<std::string> programs{"readelf", "-d"};
  for (const fs::path &file : fs::recursive_directory_iterator(prefix)) {
    if (fs::is_symlink(file)) {
      // Both sides are made canonical, since a temporary folder may itself be reached through a
      // link.
      EXPECT_TRUE(fs::canonical(file).string().starts_with(fs::canonical(prefix).string())) << file;
    } else if (file.parent_path() == prefix + "/lib/quarrix" && fs::is_regular_file(file)) {
      programs.push_back(file);
    }
  }
  // The list begins with "readelf" and "-d", so 12 entries mean at least ten installed files.
  ASSERT_GE(programs.size(), 12);
  // The dynamic section holds the library search paths, where a path into the source tree would
  // show up.
  EXPECT_THAT(OutputOf(programs), Not(HasSubstr(SourcePath(""))));
}

}  // namespace

TEST(Installation, KeepsWhatTheUserHasAdapted) {
  const std::string prefix = TempPath("usual"), own = prefix + "/lib/quarrix/", post = "/Posts/IsoMill-mm.spm";
  const auto put = [&](const std::string &text, const std::string &file) {
    fs::copy_file(WriteTempFile("other", text), own + file, fs::copy_options::overwrite_existing);
  };
  InstallInto(prefix);
  put("mine", "data/FEEDSSPEEDS");
  // As an older version has left it.
  put("old", "data" + post);
  // The same text in data and shipped tells the installer that the user has not touched the file,
  // so the update may replace it. FEEDSSPEEDS differs from its shipped copy and has to stay.
  put("old", "shipped" + post);
  for (int update = 0; update < 2; ++update) {
    InstallInto(prefix);
    EXPECT_EQ(ReadFile(own + "data/FEEDSSPEEDS"), "mine");
    EXPECT_EQ(ReadFile(own + "data" + post), ReadFile(SourcePath("data" + post)));
  }

  // Versions that shipped nothing to compare with can't tell.
  put("old", "data" + post);
  // With no shipped copy the old file is kept, but a fresh copy is laid down for the next update
  // to compare with.
  fs::remove_all(own + "shipped");
  InstallInto(prefix);
  EXPECT_EQ(ReadFile(own + "data" + post), "old");
  EXPECT_EQ(ReadFile(own + "shipped" + post), ReadFile(SourcePath("data" + post)));
}

TEST(Installation, WorksWhereverItIsMoved) {
  const std::string prefix = TempPath("my programs"), bin = prefix + "/bin/";
  InstallInto(TempPath("first"));
  // Moved only after the installation, so that an absolute path stored by it would now point to
  // nothing. The blank in the new name tries the quoting too.
  fs::rename(TempPath("first"), prefix);
  ExpectNothingLeadsOutOf(prefix);

  OutputOf({ProgramPath("lab"), "mill", SourcePath("examples/mould/job.txt"), TempPath("mould.qxp")});
  fs::copy_file(SourcePath("examples/mould/batch.txt"), TempPath("batch.txt"));
  EXPECT_THAT(OutputOf({bin + "quarrix", "-i", TempPath("batch.txt")}), HasSubstr("PostAll: done"));
  const std::string own = prefix + "/lib/quarrix/";
  EXPECT_THAT(OutputOf({bin + "QXPostC", own + "data/Posts/IsoMill-mm.spm", own + "examples/plate.cls",
                        TempPath("plate.nc"), "x"}),
              HasSubstr("\n0 variables are failed to translate."));
  const Outcome editor = RunProgram({bin + "QXPostGen"}, {"QT_QPA_PLATFORM=", "DISPLAY=", "WAYLAND_DISPLAY="});
  EXPECT_EQ(editor.exitCode, 0);
  EXPECT_EQ(editor.err, "QXPostGen: no display\n");
}
