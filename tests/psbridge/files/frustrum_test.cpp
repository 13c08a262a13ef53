/*
 * Tests the file callbacks of the frustrum by calling them as the kernel would, through one table
 * of function pointers. The helpers wrap opening, reading and closing, and turn what is read into
 * a string that shows both the pieces and the final failure code. The fixture starts the frustrum
 * before each test and stops it afterwards; the last test does without it in order to count starts
 * and stops itself. Files are made in the temporary folder and named by keys without their
 * extensions.
 */
#include "psbridge/files/frustrum.h"

#include <cstdlib>
#include <filesystem>

#include "support/check.h"
#include "support/files.h"

namespace {

const PkFrustrum kFiles = fru_Callbacks();

struct Opened {
  int file = 0, ifail = 0;
};

Opened OpenRead(const std::string &key, int kind = kPkTransmitFile, int form = kPkTextFile, bool skipHeader = true) {
  Opened opened;
  kFiles.openRead(kind, form, key.data(), key.size(), skipHeader, &opened.file, &opened.ifail);
  return opened;
}

Opened OpenWrite(const std::string &key, int kind, int form, const std::string &header = "") {
  Opened opened;
  kFiles.openWrite(kind, form, key.data(), key.size(), header.data(), header.size(), &opened.file, &opened.ifail);
  return opened;
}

int Close(int file, int kind = kPkTransmitFile, int action = 0) {
  // Starts as a failure, so a callback that sets nothing is noticed.
  int ifail = -1;
  kFiles.close(kind, file, action, &ifail);
  return ifail;
}

// In pieces of at most so many bytes, with a '|' after each; the last failure stands at the end.
std::string ReadPieces(int file, int maxLength, int kind = kPkTransmitFile) {
  std::string pieces, piece(maxLength, '\0');
  int length = 0, ifail = 0;
  // Only a failure ends the loop. A file holding "text" gives "text|4": one piece, then code 4 at
  // the end of the data.
  for (;;) {
    kFiles.read(kind, file, maxLength, piece.data(), &length, &ifail);
    if (ifail != 0) return pieces + std::to_string(ifail);
    pieces += piece.substr(0, length) + '|';
  }
}

std::string ReadWhole(const std::string &key, int kind = kPkTransmitFile, int form = kPkTextFile) {
  const Opened opened = OpenRead(key, kind, form);
  if (opened.ifail != 0) return "cannot open: " + std::to_string(opened.ifail);
  const std::string pieces = ReadPieces(opened.file, 100, kind);
  EXPECT_EQ(Close(opened.file, kind), 0);
  return pieces;
}

class Frustrum : public testing::Test {
 protected:
  Frustrum() { kFiles.start(&ifail); }
  ~Frustrum() override { kFiles.stop(&ifail); }

  int ifail = 0;
};

TEST_F(Frustrum, FindsFilesByTheirKeys) {
  WriteTempFile("Part.x_t", "text");
  WriteTempFile("Part.x_b", "binary");
  WriteTempFile("OTHER.X_T", "other case");
  // This name and the one before differ only in case. The key "other" must find the one whose stem
  // matches exactly, while "PART" has to make do with Part.x_t.
  WriteTempFile("other.x_T", "the same letters");
  WriteTempFile("Größe.x_t", "letters");
  WriteTempFile("old.x", "old");
  EXPECT_EQ(ReadWhole(TempPath("Part")), "text|4");
  EXPECT_EQ(ReadWhole(TempPath("Part"), kPkPartitionFile, kPkBinaryFile), "binary|4");
  EXPECT_EQ(ReadWhole(TempPath("PART")), "text|4");
  EXPECT_EQ(ReadWhole(TempPath("other")), "the same letters|4");
  EXPECT_EQ(ReadWhole(TempPath("Größe")), "letters|4");
  EXPECT_EQ(ReadWhole(TempPath("old"), 5), "old|4");
  EXPECT_EQ(ReadWhole(TempPath("missing")), "cannot open: 2");
  // A leading blank, a tab and a length of 256 each make a key bad.
  for (const std::string &bad : {std::string(" blank"), std::string("tab\t"), std::string(256, 'a')}) {
    EXPECT_EQ(OpenRead(bad).ifail, kPkIfailBadName);
  }
}

TEST_F(Frustrum, FindsSchemaFilesInTheirFolder) {
  std::filesystem::create_directory(TempPath("schema"));
  WriteTempFile("schema/sch_1.s_t", "layout");
  setenv("P_SCHEMA", TempPath("schema").c_str(), 1);
  EXPECT_EQ(ReadWhole("sch_1", kPkSchemaFile), "layout|4");
  setenv("P_SCHEMA", std::string(250, 'a').c_str(), 1);  // too long to go before the key
  // With the folder left out, the key alone has to lead to the file.
  EXPECT_EQ(ReadWhole(TempPath("schema/sch_1"), kPkSchemaFile), "layout|4");
  // The environment belongs to the whole process, so the variable would otherwise reach later
  // tests.
  unsetenv("P_SCHEMA");
}

TEST_F(Frustrum, PassesOverTheHeaderThatItWrites) {
  const std::string data = "first line\nsecond line\n";
  for (const int form : {kPkTextFile, kPkBinaryFile}) {
    // The last field has no semicolon and is left out: below, **PART3 follows directly on USFLD.
    const Opened written = OpenWrite(TempPath("new"), kPkTransmitFile, form, "SCH=1;USFLD=0;no end");
    ASSERT_EQ(written.ifail, 0);
    kFiles.write(kPkTransmitFile, written.file, data.size(), data.data(), &ifail);
    EXPECT_EQ(ifail, 0);
    EXPECT_EQ(Close(written.file), 0);
    const bool isText = form == kPkTextFile;
    // Text arrives line by line, binary data in one piece, as its 23 bytes fit into the 100 asked
    // for.
    EXPECT_EQ(ReadWhole(TempPath("new"), kPkTransmitFile, form), isText ? "first line\n|second line\n|4" : data + "|4");
  }
  const std::string file = ReadFile(TempPath("new.x_t"));
  for (const char *line : {"\n**PART1;\nMC=unknown;\n", "\nFORMAT=text;\nGUISE=transmit;\nKEY=",
                           "\n**PART2;\nSCH=1;\nUSFLD=0;\n**PART3;\n**END_OF_HEADER*****"}) {
    EXPECT_NE(file.find(line), file.npos) << line;
  }
  // Header lines are filled to 80 characters: the first ends at 80, and the second, starting at
  // 81, at 161.
  EXPECT_EQ(file.find('\n'), 80);
  EXPECT_EQ(file.find('\n', 81), 161);
  // As another system would have written it.
  std::string foreign;
  for (const char character : file) foreign += character == '\n' ? "\r\n" : std::string(1, character);
  WriteTempFile("foreign.x_t", foreign);
  // The longer line ends don't hinder passing over the header, and the data keeps them.
  EXPECT_EQ(ReadWhole(TempPath("foreign")), "first line\r\n|second line\r\n|4");
  WriteTempFile("short.x_t", "**ABC\n**END_OF_HEADER\ndata");
  // These lines lack the full width, so they count as data and not as a header.
  EXPECT_EQ(ReadWhole(TempPath("short")), "**ABC\n|**END_OF_HEADER\n|data|4");
}

TEST_F(Frustrum, GivesLinesInPiecesThatFit) {
  WriteTempFile("a.x_t", "123456789\n\n12345\n6");
  const int file = OpenRead(TempPath("a")).file;
  // The line end counts towards the limit: "6789" and its end make 5 bytes, but "12345" fills the
  // piece and its end comes alone.
  EXPECT_EQ(ReadPieces(file, 5), "12345|6789\n|\n|12345|\n|6|4");
  // A file answers only to the kind it was opened with; an unopened number fails with the same
  // code.
  EXPECT_EQ(ReadPieces(file, 5, kPkPartitionFile), "99");
  EXPECT_EQ(ReadPieces(file + 1, 5), "99");
}

TEST_F(Frustrum, OpensAtMost32Files) {
  WriteTempFile("a.x_t", "x");
  for (int i = 1; i <= 32; ++i) ASSERT_EQ(OpenRead(TempPath("a")).file, i);
  EXPECT_EQ(OpenRead(TempPath("a")).ifail, kPkIfailTooManyFiles);
  EXPECT_EQ(Close(7), 0);
  EXPECT_EQ(Close(7), kPkIfailClose);
  // The failed open must not use up the free place, so 7 is still there for the next file.
  EXPECT_EQ(OpenRead(TempPath("missing")).ifail, kPkIfailNotOpened);
  EXPECT_EQ(OpenRead(TempPath("a")).file, 7);
}

TEST_F(Frustrum, DropsWhatIsNotWanted) {
  for (const int action : {2, 1}) {
    const Opened written = OpenWrite(TempPath("a"), kPkTransmitFile, kPkTextFile);
    EXPECT_EQ(Close(written.file, kPkTransmitFile, action), 0);
    // Closing with action 2 deletes the file, with action 1 it stays.
    EXPECT_EQ(std::filesystem::exists(TempPath("a.x_t")), action != 2);
  }
  EXPECT_EQ(OpenWrite(TempPath("missing/a"), kPkTransmitFile, kPkTextFile).ifail, kPkIfailNotCreated);
}

TEST_F(Frustrum, KeepsARollbackFileWhileItIsOpen) {
  const std::filesystem::path before = std::filesystem::current_path();
  // The rollback file is made in the current folder, so the test moves to the temporary one and
  // back at the end.
  std::filesystem::current_path(TempPath(""));
  int granted = 0, file = 0, position = 0;
  kFiles.openRollback(1, 0, 5000, &granted, &file, &ifail);
  ASSERT_EQ(ifail, 0);
  EXPECT_EQ(granted, 5000);
  kFiles.write(1, file, 6, "abcdef", &ifail);
  kFiles.tell(1, file, &position, &ifail);
  EXPECT_EQ(position, 6);
  kFiles.seek(1, file, 2, &ifail);
  // After the seek to 2, "cdef" is left, which makes one full piece of 3 and one of 1.
  EXPECT_EQ(ReadPieces(file, 3, 1), "cde|f|4");
  EXPECT_TRUE(std::filesystem::exists("rollback.001"));
  EXPECT_EQ(Close(file, 1), 0);
  EXPECT_FALSE(std::filesystem::exists("rollback.001"));
  std::filesystem::current_path(before);
}

TEST(FrustrumThatIsStopped, RefusesAndClosesAll) {
  WriteTempFile("a.x_t", "x");
  int ifail = 0;
  kFiles.start(&ifail);
  kFiles.start(&ifail);
  const int file = OpenRead(TempPath("a")).file;
  kFiles.stop(&ifail);
  // Two starts need two stops: after the first the file is still open, and only the second closes
  // it. A third stop is refused.
  EXPECT_EQ(ReadPieces(file, 9), "x|4");
  kFiles.stop(&ifail);
  EXPECT_EQ(ifail, 0);
  EXPECT_EQ(ReadPieces(file, 9), "99");
  EXPECT_EQ(OpenRead(TempPath("a")).ifail, kPkIfailRefused);
  kFiles.stop(&ifail);
  EXPECT_EQ(ifail, kPkIfailRefused);
}

}  // namespace
