/*
 * Writes small SLDPRT and PAR documents as temporary files, reads them back through SldprtDocument
 * and document_ReadPar, and compares the status and the bytes. A case is a list of named streams
 * with the expected outcome, and the writers put the containers around it. kPart is the data to be
 * found, and kOther is mostly a decoy beside it. ExpectPart does the reading for the tables of
 * SLDPRT cases, while ReadAll is the reader handed to the damage tests.
 */
#include "kits/documents/documents.h"

#include <filesystem>

#include "kits/documents/writers.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/heap.h"

using namespace std::string_literals;

namespace {

// The dashes bring it to 5048 bytes, so that Wrapped, at 3000 bytes a piece, splits it into 3000
// and 2048. The s suffix keeps the zero bytes, at which a plain literal would end.
const std::string kPart = "PS\0\0 the part, whose data come in several pieces"s + std::string(5000, '-');
const std::string kOther = "PS\0\0 another one"s;

// As the older documents have them.
std::string Imploded(const std::string &prefix, const std::string &data) { return prefix + Imploder()(data); }

// What names the active configuration.
std::string Marking(int configuration, const std::string &tag = "dmConfigHeader_c",
                    const std::string &nameLength = "\3") {
  // The number is one byte followed by three zeros, which makes four bytes with the lowest first,
  // so it has to fit into one byte. The name has three letters of two bytes, so nameLength must
  // say 3 in whatever form it takes.
  return "\xFF\xFF\x01\0\x13\0"s + tag + "\x01\0\0\0\xFF\xFE\xFF"s + nameLength + "A\0b\0c\0"s +
         static_cast<char>(configuration) + "\0\0\0 more"s;
}

struct Sldprt {
  const char *what;
  std::vector<NamedData> streams;
  Status status = Status::Ok;
  std::string part = kPart;
  bool hasPartition = true;
};

// A document has at least four members.
std::vector<NamedData> WithVersion(int version, std::vector<NamedData> streams) {
  for (const char *name : {"Summary", "Preview"}) streams.push_back({name, "x"});
  // This folder, the two streams above and at least one entry from the case make the four members.
  streams.push_back({"_MO_VERSION_" + std::to_string(version) + "/History", "x"});
  return streams;
}

void ExpectPart(const Sldprt &document, const std::string &path) {
  SCOPED_TRACE(document.what);
  SldprtDocument file;
  std::string part;
  ASSERT_OK(file.Open(path));
  EXPECT_EQ(file.ReadPart(part), document.status);
  // After a failure the part must still be empty. Comparing inside EXPECT_TRUE keeps a mismatch
  // from printing thousands of bytes.
  EXPECT_TRUE(part == (document.status == Status::Ok ? document.part : "")) << part.substr(0, 40);
}

TEST(SldprtDocument, FindsThePartOfTheActiveConfiguration) {
  const std::string whole = Wrapped(kPart) + Wrapped(kOther), other = Wrapped(kOther);
  // Config-10 comes before Config-9 both in the file and in the alphabet, so the lowest number has
  // to be found by value. The cut after 60 bytes leaves 4 of length, 16 of mark, 8 of sizes and 32
  // of packed data.
  const Sldprt documents[] = {
      {"one configuration", {{"Contents/Config-0-Partition", whole}}},
      {"the lowest number where none is marked",
       {{"Contents/Config-10-Partition", other}, {"Contents/Config-9-Partition", whole}}},
      {"the marked one",
       {{"Contents/CMgrHdr2", Marking(2)},
        {"Contents/Config-0-Partition", other},
        {"Contents/Config-2-Partition", whole}}},
      {"marked by a reference to the class",
       {{"Contents/CMgrHdr2", Marking(2, "\x03\x80")},
        {"Contents/Config-0-Partition", other},
        {"Contents/Config-2-Partition", whole}}},
      {"with a length as of a long name",
       {{"Contents/CMgrHdr2", Marking(2, "\x03\x80", "\xFF\3\0"s)},
        {"Contents/Config-0-Partition", other},
        {"Contents/Config-2-Partition", whole}}},
      {"the marked one is missing",
       {{"Contents/CMgrHdr2", Marking(1)}, {"Contents/Config-0-Partition", whole}},
       Status::NoValidData},
      {"names that only look like it",
       {{"Contents/Config-0-GhostPartition", other},
        {"Config-0-Partition", other},
        {"Contents/a/Config-0-Partition", other}},
       Status::NoValidData},
      {"wrapped data without their end", {{"Contents/Config-0-Partition", whole.substr(0, 60)}}, Status::ReadFailed},
  };
  for (const Sldprt &document : documents) {
    ExpectPart(document, WriteTempFile("new.sldprt", PackedFileOf(document.streams)));
    ExpectPart(document, WriteTempFile("old.sldprt", CompoundWriter().File(WithVersion(5000, document.streams))));
  }
}

TEST(SldprtDocument, FindsImplodedParts) {
  // Four bytes stand before the imploded data in the 1500 and 2600 cases, five in the 2300 one; in
  // the Zip case they are packed along with the part. Of several bodies the highest number counts,
  // whereas unmarked partitions go by the lowest.
  const std::string four = "abcd", five = "abcde";
  const struct {
    int version;
    Sldprt document;
  } cases[] = {
      {1500, {"a body", {{"Contents/Config-0-Body", Imploded(four, kPart)}}}},
      {2300, {"a longer prefix", {{"Contents/Config-0-Body", Imploded(five, kPart)}}}},
      {1500,
       {"the last body",
        {{"Contents/Config-1-Body", Imploded(four, kPart)}, {"Contents/Config-0-Body", Imploded(four, kOther)}}}},
      {1500, {"the prefix is packed", {{"Contents/Default__Zip", Imploded("", four + kPart)}}}},
      {2600,
       {"a partition",
        {{"Contents/Config-0-Partition", Imploded(four, kPart)}, {"Contents/Config-0-Body", Imploded(five, kOther)}}}},
      {1500, {"damaged", {{"Contents/Config-0-Body", kPart}}, Status::ReadFailed}},
  };
  for (const auto &[version, document] : cases) {
    const std::string path = WriteTempFile("a.sldprt", CompoundWriter().File(WithVersion(version, document.streams)));
    ExpectPart(document, path);
    SldprtDocument file;
    ASSERT_OK(file.Open(path));
    EXPECT_EQ(file.HasPartition(), version >= 2500);
  }
}

TEST(SldprtDocument, FindsLocalBodies) {
  // A count of two, then two wrapped bodies with loose text between and behind them, which must
  // not end up in the result.
  const std::string bodies = "\2\0\0\0"s + Wrapped(kPart) + "between" + Wrapped(kOther) + "behind";
  const std::string path =
      WriteTempFile("a.sldprt", PackedFileOf({{"Contents/CMgrHdr2", Marking(3)},
                                              {"Config-0-FeatureBodies/LocalBodies", Wrapped("no")},
                                              {"Config-3-FeatureBodies/LocalBodies", bodies}}));
  SldprtDocument file;
  ASSERT_OK(file.Open(path));
  std::vector<std::string> found;
  ASSERT_OK(file.ReadLocalBodies(found));
  EXPECT_TRUE(found == std::vector({kPart, kOther}));
}

TEST(SldprtDocument, RefusesDataThatExpandWithoutEnd) {
  constexpr int kSize = 50 << 20;
  // Fifty MiB of zeros in a single piece, which deflate shrinks about a thousandfold.
  const std::string bomb = Wrapped(std::string(kSize, '\0'), kSize);
  SldprtDocument file;
  ASSERT_OK(file.Open(WriteTempFile("a.sldprt", CompoundWriter().File({{"Contents/Config-0-Partition", bomb}}))));
  std::string part;
  const HeapWatch heap;
  EXPECT_EQ(file.ReadPart(part), Status::ReadFailed);
  // One MiB is a fiftieth of the expanded data, so the reader has to give up long before it holds
  // the whole.
  EXPECT_LT(heap.PeakBytes(), 1 << 20);
}

TEST(ParDocument, FindsItsStream) {
  const std::string part = "**ABC\r\n**END_OF_HEADER**\r\n" + kPart;
  // P_B goes before X_B, and the lowest number counts, 3 before 10, in capitals or small letters.
  // Another ending, a missing number or a place outside the folder yields nothing.
  const struct {
    std::vector<NamedData> streams;
    Status status = Status::Ok;
  } cases[] = {
      {{{"PARASOLID/STREAM0.P_B", part}, {"PARASOLID/STREAM1.P_B", kOther}, {"PARASOLID/STREAM0.X_B", kOther}}},
      {{{"parasolid/stream3.p_b", part}, {"parasolid/Stream10.p_b", kOther}}},
      {{{"PARASOLID/STREAM0.X_B", part}, {"PARASOLID/STREAM0.D_B", kOther}}},
      {{{"PARASOLID/STREAM3.P_T", part}, {"PARASOLID/STREAMS.P_B", part}, {"STREAM0.P_B", part}}, Status::NoValidData},
  };
  for (const auto &[streams, status] : cases) {
    std::string data;
    EXPECT_EQ(document_ReadPar(WriteTempFile("a.par", CompoundWriter().File(streams)), data), status);
    EXPECT_TRUE(data == (status == Status::Ok ? part : ""));
  }
  std::string data;
  // An existing file that is no container has to be told apart from one that does not exist.
  EXPECT_EQ(document_ReadPar(WriteTempFile("a.par", "no document"), data), Status::ReadFailed);
  EXPECT_EQ(document_ReadPar(TempPath("missing.par"), data), Status::CannotOpenFile);
}

Status ReadAll(const std::string &path) {
  SldprtDocument file;
  QX_TRY(file.Open(path));
  std::string part;
  std::vector<std::string> bodies;
  const Status status = file.ReadPart(part);
  // Local bodies are tried when no part was found; any other outcome is passed on as it is.
  return status == Status::NoValidData ? file.ReadLocalBodies(bodies) : status;
}

TEST(Documents, SurviveDamage) {
  const std::vector<NamedData> streams{{"Contents/CMgrHdr2", Marking(0)},
                                       {"Contents/Config-0-Partition", Wrapped(kPart)}};
  ExpectSurvivesDamage(PackedFileOf(streams), "a.sldprt", ReadAll);
  ExpectSurvivesDamage(CompoundWriter().File(streams), "a.sldprt", ReadAll);
  // With no partition in the document, ReadAll goes on to the local bodies, so the damage reaches
  // that path too.
  ExpectSurvivesDamage(PackedFileOf({{"Config-0-FeatureBodies/LocalBodies", Wrapped(kPart)}}), "a.sldprt", ReadAll);
}

// Files of other people, which lie beside the project on the developers' machines.
TEST(Documents, ReadsRealFiles) {
  const std::filesystem::path samples = SourcePath("../shared/samples/solids");
  if (!std::filesystem::exists(samples)) GTEST_SKIP() << "there are no samples in " << samples;
  int parts = 0;
  for (const auto &file : std::filesystem::directory_iterator(samples)) {
    SCOPED_TRACE(file.path());
    const bool isPar = file.path().extension() == ".par";
    if (!isPar && file.path().extension() != ".sldprt") continue;
    std::string data;
    SldprtDocument document;
    if (isPar) {
      EXPECT_EQ(document_ReadPar(file.path(), data),
                file.path().stem() == "no-body" ? Status::NoValidData : Status::Ok);
    } else {
      ASSERT_OK(document.Open(file.path()));
      EXPECT_EQ(document.ReadPart(data), file.path().stem() == "no-body" ? Status::NoValidData : Status::Ok);
    }
    if (data.empty()) continue;
    ++parts;
    EXPECT_TRUE(data.starts_with(isPar ? "**" : "PS\0\0"s));
    EXPECT_TRUE(file.path().stem() != "socket" || data == ReadFile(samples / "socket.x_b"));
  }
  // Catches a folder that exists but yields no part, where the loop would otherwise pass without
  // having compared anything.
  EXPECT_GT(parts, 0);
}

}  // namespace
