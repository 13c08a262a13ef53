/*
 * Checks the byte layout of archives and how files behave on a real disk. An OutputFile replaces
 * the file at its path only on Commit; without Open its bytes stay in memory, and the archive
 * tests hand them to an InputFile. The other tests work in a folder for test files, whose entries
 * FilesInTestFolder counts to find leftovers. Failures are brought about for real, by a size
 * limit, a shrunken file or a link.
 */
#include "support/files.h"

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/files/diskname.h"
#include "cfiles/base/files/tempdir.h"
#include "support/check.h"
#include "support/random.h"

namespace fs = std::filesystem;
using namespace std::string_literals;

namespace {

int FilesInTestFolder() { return std::distance(fs::directory_iterator(TempPath("")), {}); }

TEST(Archive, WritesFixedWidthsLittleEndianAndReadsThemBack) {
  OutputFile out;
  archive_WriteAll(out, std::int16_t{-2}, 1.0);
  archive_WriteFlag(true, out);
  archive_WriteText("endmill", 4, out);
  // The number -2 takes two bytes and 1.0 eight, lowest byte first, and the flag takes four. The
  // text field of 4 keeps three letters and a closing zero. The s suffix keeps the literal from
  // ending at its first zero byte.
  ASSERT_EQ(out.Bytes(), "\xFE\xFF\0\0\0\0\0\0\xF0\x3F\1\0\0\0end\0"s);

  InputFile in(out.Bytes());
  std::int16_t small = 0;
  double real = 0;
  bool flag = false;
  std::string text;
  ASSERT_OK(archive_ReadAll(in, small, real));
  ASSERT_OK(archive_ReadFlag(flag, in));
  // Eight bytes are wanted and four are left. The failed read must not use them up, because the
  // text is read from them next.
  EXPECT_EQ(archive_Read(real, in), Status::ReadFailed);
  ASSERT_OK(archive_ReadText(text, 4, in));
  EXPECT_TRUE(small == -2 && real == 1 && flag && text == "end" && in.AtEnd());
}

TEST(Archive, RefusesCountsThatTheFileCannotFill) {
  // At 8 bytes an element, the 31 bytes after the count hold 3 (24 bytes) but not 4 (32). A
  // refused count becomes 0.
  for (const int claimed : {3, 4, -1, 0x7FFFFFFF}) {
    OutputFile out;
    archive_WriteCount(claimed, out);
    archive_WriteZeros(31, out);
    InputFile in(out.Bytes());
    int count = 0;
    EXPECT_EQ(archive_ReadCount(count, 8, in), claimed == 3 ? Status::Ok : Status::ReadFailed);
    EXPECT_EQ(count, claimed == 3 ? 3 : 0);
  }
}

TEST(Files, KeepEveryByteThroughRandomWritesReadsAndSeeks) {
  Random random;
  std::string model;
  OutputFile out;
  ASSERT_OK(out.Open(TempPath("random.bin")));
  for (int step = 0; step < 200; ++step) {
    if (random.Chance(0.3)) out.Seek(random.Chance() ? model.size() : random.Int(0, model.size()));
    const std::string piece(random.Magnitude(1, 2e5), static_cast<char>(step));
    // Replaces what the piece covers and grows the model at its end, as the file should. The
    // position is asked before the write moves it.
    model.replace(out.Position(), piece.size(), piece);
    out.Write(piece);
  }
  ASSERT_OK(out.Commit());

  InputFile in;
  ASSERT_OK(in.Open(TempPath("random.bin")));
  for (int step = 0; step < 500; ++step) {
    ASSERT_OK(in.Seek(random.Chance() ? in.Position() : random.Int(0, model.size())));
    const std::size_t place = in.Position();
    std::string piece(random.Magnitude(1, 2e5), '\0');
    const bool fits = place + piece.size() <= model.size();
    ASSERT_EQ(in.Read(piece.data(), piece.size()), fits ? Status::Ok : Status::ReadFailed);
    ASSERT_TRUE(!fits || piece == model.substr(place, piece.size()));
  }
}

TEST(InputFile, ReadsLinesOfAnyLengthAndEnding) {
  Random random;
  std::vector<std::string> lines;
  // A UTF-8 byte order mark, which must not show up in the first line.
  std::string bytes = "\xEF\xBB\xBF";
  for (int i = 0; i < 100; ++i) {
    bytes += lines.emplace_back(random.Magnitude(0.1, 3e5), 'a' + i % 26) + (random.Chance() ? "\n" : "\r\n");
  }
  InputFile file;
  ASSERT_OK(file.Open(WriteTempFile("lines.txt", bytes + lines.emplace_back("no line end"))));
  std::string_view line;
  for (const std::string &expected : lines) ASSERT_TRUE(file.ReadLine(line) == Status::Ok && line == expected);
  EXPECT_EQ(file.ReadLine(line), Status::ReadFailed);
}

TEST(InputFile, RefusesWhatIsNoFileAndNoticesOneThatShrinks) {
  InputFile file;
  for (const std::string &path : {TempPath("missing"), TempPath(""), "/dev/zero"s}) {
    EXPECT_EQ(file.Open(path), Status::CannotOpenFile);
  }
  ASSERT_OK(file.Open(WriteTempFile("shrinking", "12345678")));
  // The file held 8 bytes when it was opened, so the size known from then no longer tells what can
  // be read.
  fs::resize_file(TempPath("shrinking"), 3);
  double value;
  EXPECT_EQ(archive_Read(value, file), Status::ReadFailed);
}

TEST(OutputFile, LeavesTheOldFileAloneUnlessAllWasWritten) {
  const std::string path = WriteTempFile("program.nc", "old");
  {
    OutputFile abandoned;
    ASSERT_OK(abandoned.Open(path));
    abandoned.Write(std::string(200000, 'x'));
  }
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // The limit acts like a full disk. SIGXFSZ must be ignored, or the signal would end the process
  // before the write can fail.
  const rlimit fullDisk{1000, limit.rlim_max};
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &fullDisk);
  const Status status = file_Write(path, std::string(1001, 'x'));
  setrlimit(RLIMIT_FSIZE, &limit);

  EXPECT_EQ(status, Status::WriteFailed);
  EXPECT_EQ(ReadFile(path), "old");
  EXPECT_EQ(FilesInTestFolder(), 1);
  EXPECT_EQ(file_Write(TempPath("missing/program.nc"), "new"), Status::CannotOpenFile);
}

TEST(OutputFile, FollowsALinkAndKeepsThePermissions) {
  const std::string path = WriteTempFile("program.nc", "old");
  const fs::perms chosen = fs::perms::owner_all | fs::perms::group_write;
  fs::permissions(path, chosen);
  fs::create_symlink(path, TempPath("link"));
  ASSERT_OK(file_Write(TempPath("link"), "new"));
  EXPECT_EQ(ReadFile(path), "new");
  EXPECT_EQ(fs::status(path).permissions(), chosen);
  // These are the file and the link, so no temporary file stayed behind.
  EXPECT_EQ(FilesInTestFolder(), 2);
}

TEST(DiskName, FindsWhatAnOlderSystemHasNamed) {
  // The literal is split because the c after \xFC is a hexadecimal digit and would join the
  // escape.
  const std::string folder = TempPath(
                        "St\xFC"
                        "cke"),
                    old = folder + "/Geh\xE4use.stl", path = TempPath("Stücke") + "/Gehäuse.stl";
  std::filesystem::create_directory(folder);
  ASSERT_OK(file_Write(old, "old"));
  EXPECT_EQ(diskname_ToPath(old), path);
  EXPECT_EQ(diskname_ToPath(path), path);
  EXPECT_EQ(diskname_ListOld(TempPath("Stücke")), std::vector<std::string>{"Gehäuse.stl"});
  // Written by its UTF-8 name, the text must land in the file that lies on disk under the old
  // bytes.
  ASSERT_OK(file_Write(path, "new"));
  EXPECT_EQ(ReadFile(old), "new");
  EXPECT_TRUE(file_IsSame(old, path));
}

TEST(TempFolder, IsPrivateAndNeverALink) {
  std::string user, process, log;
  const std::string name = TempPath("quarrix-" + std::to_string(geteuid()));
  fs::create_directory_symlink(TempPath(""), name);
  // A link of that name is refused although it leads to an existing folder.
  EXPECT_EQ(tempdir_UserFolder(user), Status::CannotOpenFile);

  fs::remove(name);
  fs::create_directory(name);
  ASSERT_OK(tempdir_UserFolder(user));
  ASSERT_OK(tempdir_ProcessFolder(process));
  ASSERT_OK(tempdir_LogPath(log));
  // The folder was created with default permissions, so the call itself has to narrow them to the
  // owner.
  EXPECT_EQ(fs::status(user).permissions(), fs::perms::owner_all);
  EXPECT_EQ(log, name + "/QXLog.txt");
  EXPECT_TRUE(process.starts_with(user) && process != user && fs::is_directory(process));
}

}  // namespace
