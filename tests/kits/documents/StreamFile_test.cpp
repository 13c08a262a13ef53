// The wrappings: compound files, the container, imploded data.
#include <set>

#include "kits/documents/CompoundFile.h"
#include "kits/documents/PackedFile.h"
#include "kits/documents/explode.h"
#include "kits/documents/inflate.h"
#include "kits/documents/writers.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/heap.h"
#include "support/random.h"

using namespace std::string_literals;

namespace {

// Noise, with runs and repetitions near and far.
std::string RandomData(int size, Random &random) {
  std::string data;
  while (std::ssize(data) < size) {
    // The upper bound is a random power of two up to 1024, so short pieces are more frequent than
    // long ones.
    const int length = random.Int(1, 1 << random.Int(0, 10));
    const int distance = data.empty() ? 0 : random.Int(1, std::min<int>(data.size(), 1 << random.Int(0, 13)));
    // Copies byte by byte, so the source may overlap what is being added: from "ab", a distance of
    // 2 and a length of 5 append "ababa", and a distance of 1 makes a run. Distance 0, used while
    // there is nothing to copy, means noise.
    for (int i = 0; i < length; ++i) data += distance == 0 ? char(random.Bits()) : data[data.size() - distance];
    data += static_cast<char>(random.Bits());
  }
  data.resize(size);
  return data;
}

// Stops at the first stream that fails. The streams read before it stay in the list.
Status ReadEveryStream(const StreamFile &file, std::vector<NamedData> &streams) {
  for (const StreamEntry &entry : file.Entries()) {
    if (!entry.isFolder) QX_TRY(file.Read(entry, streams.emplace_back(entry.path).data));
  }
  return Status::Ok;
}

Status ReadCompound(std::string bytes, std::vector<NamedData> &streams) {
  CompoundFile file;
  QX_TRY(file.Open(std::move(bytes)));
  return ReadEveryStream(file, streams);
}

// Unlike above, the result comes only from reading the streams.
Status ReadPacked(std::string bytes, std::vector<NamedData> &streams) {
  PackedFile file;
  file.Open(std::move(bytes));
  return ReadEveryStream(file, streams);
}

std::string WholeOf(InputFile &file) {
  std::string bytes(file.Remaining(), '\0');
  EXPECT_OK(file.Read(bytes.data(), bytes.size()));
  return bytes;
}

// Both lists are sorted, since a file may list its streams in another order than they were given.
// The sizes must agree before the loop indexes both.
void ExpectSame(std::vector<NamedData> actual, std::vector<NamedData> expected) {
  std::ranges::sort(actual, {}, &NamedData::path);
  std::ranges::sort(expected, {}, &NamedData::path);
  ASSERT_EQ(actual.size(), expected.size());
  for (std::size_t i = 0; i < actual.size(); ++i) {
    EXPECT_EQ(actual[i].path, expected[i].path);
    EXPECT_TRUE(actual[i].data == expected[i].data) << actual[i].path;
  }
}

TEST(StreamFile, GivesBackWhatWasStored) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    std::vector<NamedData> streams;
    for (int i = random.Int(0, 40); i > 0; --i) {
      // Compound files keep streams below 4096 bytes in small sectors of 64, so these sizes lie on
      // and around both limits.
      const int sizes[] = {0, 1, 64, 4095, 4096, random.Int(0, 9000), random.Int(0, 60000)};
      // The number makes the names unique, which the sorting in ExpectSame needs to pair them up.
      const std::string folder = random.Chance() ? "" : "Folder" + std::to_string(random.Int(1, 3)) + "/";
      streams.push_back({folder + "Stream " + std::to_string(i), RandomData(sizes[random.Int(0, 6)], random)});
    }
    std::vector<NamedData> read, unpacked;
    // Sectors of 512 or 4096 bytes.
    ASSERT_OK(ReadCompound(CompoundWriter{.sectorBits = random.Chance() ? 9 : 12}.File(streams), read));
    ExpectSame(read, streams);
    ASSERT_OK(ReadPacked(PackedFileOf(streams), unpacked));
    ExpectSame(unpacked, streams);
  }
}

// Above 7 MB the table no longer fits into the header.
TEST(CompoundFile, ReadsLargeFiles) {
  Random random;
  // With sectors of 512 bytes a table sector has 128 entries and covers 64 KB. The header lists
  // 109 of them, about 7 MB, and one extra sector lists 127 more. 17 MB take at least 272, so the
  // extra sectors have to be chained.
  const std::vector<NamedData> streams{{"large", RandomData(17 << 20, random)}, {"small", "x"}};
  std::vector<NamedData> read;
  ASSERT_OK(ReadCompound(CompoundWriter().File(streams), read));
  ExpectSame(read, streams);
}

TEST(CompoundFile, ListsShorterNamesFirst) {
  CompoundFile file;
  const std::string classId = "0123456789abcdef";
  ASSERT_OK(file.Open(CompoundWriter{.classId = classId}.File(
      {{"stream10", ""}, {"b/y", ""}, {"b/X", ""}, {"a/", ""}, {"Stream9", ""}, {"STREAM8", ""}})));
  // The root's entries come first, then what is in the folders. Stream9 stands before stream10
  // because it is shorter, although 1 sorts before 9. The name "a/" makes an empty folder.
  std::string paths;
  for (const StreamEntry &entry : file.Entries()) paths += entry.path + ' ';
  EXPECT_EQ(paths, "a b STREAM8 Stream9 stream10 b/X b/y ");
  EXPECT_EQ(file.ClassId(), classId);
}

TEST(StreamFile, SurvivesDamage) {
  Random random;
  const std::vector<NamedData> streams{{"a/b/c", RandomData(9000, random)}, {"a/d", "short"}, {"e", "text"}};
  ExpectSurvivesDamage(CompoundWriter().File(streams), [](InputFile &file) {
    std::vector<NamedData> read;
    return ReadCompound(WholeOf(file), read);
  });
  ExpectSurvivesDamage(PackedFileOf(streams), [](InputFile &file) {
    std::vector<NamedData> read;
    return ReadPacked(WholeOf(file), read);
  });
}

TEST(Explode, KnowsAWorkedExample) {
  std::string data;
  // The suffix makes a string that keeps the leading zero byte. The limit of 100 is well above the
  // 13 bytes that come out.
  ASSERT_OK(explode_Unpack("\x00\x04\x82\x24\x25\x8F\x80\x7F"s, 100, data));
  EXPECT_EQ(data, "AIAIAIAIAIAIA");
}

TEST(Explode, UndoesImplode) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    const std::string data = RandomData(random.Int(0, 12000), random);
    const Imploder implode{.codedLiterals = random.Chance(), .windowBits = random.Int(4, 6)};
    std::string unpacked;
    // The limit is exactly the size of the data, which must be enough; one byte less has to fail
    // below.
    ASSERT_OK(explode_Unpack(implode(data), data.size(), unpacked));
    ASSERT_TRUE(unpacked == data);
    // For empty data the size minus one would wrap around to the largest number and limit nothing.
    if (data.empty()) continue;
    EXPECT_EQ(explode_Unpack(implode(data), data.size() - 1, unpacked), Status::ReadFailed);
  }
}

TEST(Explode, SurvivesDamage) {
  Random random;
  for (const bool codedLiterals : {false, true}) {
    const Imploder implode{.codedLiterals = codedLiterals};
    ExpectSurvivesDamage(implode(RandomData(6000, random)), [](InputFile &file) {
      std::string data;
      // The limit follows from the size of the packed file, as damaged data say nothing reliable
      // about their real length.
      return explode_Unpack(WholeOf(file), unpack_MostBytes(file.Size()), data);
    });
  }
}

TEST(PackedFile, RefusesDataThatExpandWithoutEnd) {
  const std::string file = PackedFileOf({{"bomb", std::string(50 << 20, '\0')}});
  std::vector<NamedData> read;
  // Watches from here on, so making the file does not count. The peak must stay below 1 MB, which
  // means the 50 MB are refused before they are unpacked.
  const HeapWatch heap;
  EXPECT_EQ(ReadPacked(file, read), Status::ReadFailed);
  EXPECT_LT(heap.PeakBytes(), 1 << 20);
}

}  // namespace
