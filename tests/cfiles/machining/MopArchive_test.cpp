/*
 * Checks that operations are stored at fixed places in the file, come back unchanged, and can
 * still be read from older versions. Blocks are filled with noise, so that a field which is lost
 * or put in the wrong place shows up when the bytes are compared. Old records are described by
 * short texts, from which one helper writes the file while laying the same noise into the blocks
 * that should result. The last test uses a similar notation to state how old parameters are
 * changed into present ones. Readers are also given shortened and damaged files.
 */
#include "cfiles/machining/MopArchive.h"

#include <map>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/files/clsarchive.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/random.h"

namespace {

using Reader = std::function<Status(InputFile &)>;

// Takes the object as it lies in memory, padding included, so it suits only plain blocks without
// pointers to other data.
template <class Block>
std::string BytesOf(const Block &block) {
  return {reinterpret_cast<const char *>(&block), sizeof block};
}

template <class Block>
Block Noise(Random &random) {
  std::array<unsigned char, sizeof(Block)> bytes;
  // Zero is left out, so that a field which was never filled can't pass for noise and a text in
  // the block doesn't end early.
  for (unsigned char &byte : bytes) byte = random.Int(1, 255);
  return std::bit_cast<Block>(bytes);
}

void ExpectEveryCutFails(const std::string &bytes, const Reader &read) {
  // Stops before the full size, since the whole record must of course be readable.
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    InputFile cut(bytes.substr(0, size));
    ASSERT_EQ(read(cut), Status::ReadFailed) << size;
  }
}

// The direction is set here so that the test can see whether it survives in the stored toolpath.
Owned<ClsToolpath> Turning() {
  Owned<ClsToolpath> toolpath;
  cls_CreateEmptyToolpath(toolpath);
  cls_AddRotateTable(ClsTableAxis::A, {}, {30, true}, *toolpath);
  return toolpath;
}

std::string Stored(const MopRecord &op, const MopReferences &references, Toolpaths toolpaths = Toolpaths::With) {
  OutputFile file;
  EXPECT_OK(mop_WriteOp(file, toolpaths, op, references));
  return file.Bytes();
}

TEST(MopArchive, EveryCategoryComesBackByteForByte) {
  Random random;
  const auto strategy = Noise<MopStrategy>(random);
  const auto hole = Noise<MopHoleParams>(random);
  const auto aux = Noise<MopHoleAuxParams>(random);
  const auto clearance = Noise<MopClearanceParams>(random);
  const auto feeds = Noise<MopFeedsSpeeds>(random);
  Owned<MopRecord> mill, holes, turn, frame;
  // The name of 300 characters is longer than its field, and so is the output name stamped below.
  // Of that one the file keeps 256 characters and a zero, which fill the bytes from 1551 up to the
  // date at 1808.
  mop_SetMillOp(MopType::Engraving, std::string(300, 'n'), nullptr, &strategy.cut, &strategy.entryExit, &clearance,
                &feeds, nullptr, Turning().get(), mill);
  mop_SetHoleOp(MopType::Tapping, "Tap", nullptr, &hole, &aux, &clearance, &feeds, nullptr, nullptr, holes);
  mop_SetTableRotateOp("Turn", {.direction = 1, .angle = 30}, Turning().get(), turn);
  mop_SetMcsOp("Frame", random.Frame(9), frame);
  frame->placeOnStock = 27;
  frame->placeOnPart = 26;
  mill->comment = "c";
  mill->partNumber = "p";
  OperationSelection posted;
  ring_Append(posted, mill.get());
  mop_StampOutput(std::string(300, 'o'), std::string(40, 'd'), posted);

  // Offsets count from the start of the record, and only the places listed are compared. The sizes
  // are those without a toolpath.
  const struct {
    const MopRecord &op;
    std::size_t size;
    std::map<int, std::string> bytesAt;
  } cases[] = {
      {*mill,
       4613,
       {{267, "c"},
        {1292, "p"},
        {1551, std::string(256, 'o') + '\0'},
        {1808, mill->postDate},
        {1841, BytesOf(3)},
        {1849, BytesOf(mill->strategy->cut)},
        {2989, BytesOf(mill->strategy->entryExit)},
        {3681, BytesOf(*mill->clearance)},
        {4037, BytesOf(feeds)},
        {4597, BytesOf(11)}}},
      {*holes, 3517, {{1849, BytesOf(*holes->hole)}, {2261, BytesOf(*holes->holeAux)}, {2941, BytesOf(feeds)}}},
      {*turn, 2161, {{1845, BytesOf(1)}, {1849, BytesOf(30.0)}}},
      {*frame, 2241, {{1841, BytesOf(*frame->mcsFrame)}, {1937, BytesOf(27)}}}};
  for (const auto &[op, size, bytesAt] : cases) {
    MopReferences references{3, {11, 12}};
    const std::string bytes = Stored(op, references), bare = Stored(op, references, Toolpaths::Without);
    EXPECT_EQ(bare.size(), size);
    for (const auto &[offset, expected] : bytesAt) EXPECT_EQ(bytes.substr(offset, expected.size()), expected) << offset;

    Owned<MopRecord> read;
    // Two records in a row show that the reader stops exactly at the end of the first, even when
    // it is told to leave out the toolpath that the file contains.
    InputFile twice(bytes + bytes);
    // The references are emptied first, so that the comparison below can only succeed with what
    // was read from the file.
    ASSERT_OK(mop_ReadOp(twice, Toolpaths::Without, references = {}, read));
    EXPECT_TRUE(Stored(*read, references) == bare);
    ASSERT_OK(mop_ReadOp(twice, Toolpaths::With, references, read));
    EXPECT_TRUE(Stored(*read, references) == bytes);
    // The table must still turn clockwise after the round trip, as Turning made it.
    EXPECT_TRUE(!read->rotation || read->toolpath->records.head->rotabl().clockwise);

    const Reader reader = [&](InputFile &file) { return mop_ReadOp(file, Toolpaths::With, references, read); };
    ExpectEveryCutFails(bytes, reader);
    ExpectSurvivesDamage(bytes, reader);
  }
}

// An old record is told as words. C8d is the double at byte 8 of the cut block, C0i an int32, F16t a text of 32 bytes;
// E, H, A, L and F are the entry/exit, hole, auxiliary, clearance and feeds blocks. _5d are five doubles that mean
// nothing, and #1 is that int32.
const std::string kCutFront = "C0i C8d C16d C24d C32i ", kCutPasses = "C56i C60i C64i C72d C80d C96i C104d ";
const std::string kCutLevels = "C300i C304d C312d C320i C328i C336d C344i C352d C360i C364i ";
// The words stand in the order of the file, while their numbers are places in the block. That is
// why C324i can follow C364i.
const std::string kCut2 = kCutPasses + "C168i C172i C176d C184d C192i C196i C200d C208d C216d C256d C264d C272d " +
                          "C280i C288d C296i " + kCutLevels + "C324i ";
const std::string kEntryExit =
    "E0i E4i E8d E16d E24d E32d E72i E80d E88d E96d E104d E144i E152d E168d E176d E228i E232d E240d E248d E296i E304d "
    "E312d E320i E328d E336d E344d E352d E360d E368d E380i ";
const std::string kHole = "H0i H4i H8d H16i H24d H32i H36i H40d H48d H64i H68i H72d H80i ", kAux = "A0i A4i A8d A16d ";
const std::string kClearance = "L0i L4i L8d L16d L24d L32d L40d L48d ";
const std::string kFeeds =
    "F0i F8d F16t F48d F56t F120d F88d F160d F128d F168d F112d F176d F144d F152i F184d F192t "
    "F224d F232d F240d ";
// The number 1 picks the second tool of the list, counting from zero, and 77 is its stamp. Of the
// three regions 1, 9 and 0 the list has no number 9, so the second and the first remain, in that
// order, and 78 is the id.
const std::string kSpare = "_25d _25i ", kTool = "#1 #77 ", kRegions = "#3 #1 #9 #0 #78 ";
const std::string kEnd2 = kClearance + "_5d _5i " + kFeeds + "_10d _10i " + kRegions;
const std::string kEnd4 = kClearance + kSpare + kFeeds + kSpare + kRegions;

// One record for each layout to be read; the version decides which words are expected in the file.
const struct OldRecord {
  double version;
  MopType type;
  std::string words;
} kOldRecords[] = {
    {1.5, MopType::Facing,
     kTool + kCutFront + "_1d " + kCutPasses + "C176d C184d C196i C200d C208d C216d C256d C264d C272d " + kCutLevels +
         kEntryExit + kClearance + kFeeds + kRegions},
    {2, MopType::Facing, kTool + kCutFront + "_1d " + kCut2 + "_10d _9i " + kEntryExit + "_10d _10i " + kEnd2},
    {2.54, MopType::Facing,
     kTool + "#1 " + kCutFront + "_1d " + kCut2 + "_10d #0 _9i " + kEntryExit + "E184d E160d _8d _10i " + kEnd2},
    {3, MopType::Boring, kTool + "#2 " + kHole + "_10d _9i " + kAux + "_10d _10i " + kEnd2},
    {2.5, MopType::RotateTable, "R0i R4i R16d _5d _5i"},
    {4, MopType::Facing,
     kTool + "#1 " + kCutFront + "C40d " + kCut2 +
         "C376i C408d C384d C400d C432d C440d C424d C736d C744d C752d C760d C380i C416i C448i C232d C240d C800d C808d "
         "C88d _20d C224i C248i _22i " +
         kEntryExit + "E184d E160d E224i E376i E384d E192i E200d E208d E216d _21d _24i " + kEnd4},
    {4, MopType::Drilling, kTool + "#2 " + kHole + kSpare + kAux + kSpare + kEnd4},
    {4, MopType::RotateTable, "R0i R4i R16d " + kSpare},
    {4, MopType::SetMcs, "M0t M32t M64t " + kSpare}};

using Blocks = std::map<char, std::string>;

// Writes noise for every field, and lays the same into the blocks.
std::string Body(const OldRecord &record, Random &random, Blocks &blocks) {
  OutputFile file;
  archive_Write(76, file);
  archive_WriteText("Old", 259, file);
  archive_Write(record.type, file);
  // Only version 4 has a comment, so the older ones must come back with an empty one.
  if (record.version == 4) archive_WriteText("Note", 1025, file);
  for (std::string_view rest = record.words, word; !(word = MStr_TakeWord(rest)).empty();) {
    std::string_view digits = word.substr(1);
    // The number is taken off first, and the width then depends on the letter that is left: C8d
    // gives 8 and 8, F16t gives 16 and 32. A word such as #77 leaves nothing and is 4 bytes wide.
    const int number = *text_TakeInt(digits), width = digits == "d" ? 8 : digits == "t" ? 32 : 4;
    const std::string noise = BytesOf(Noise<std::array<char, 256>>(random));
    // For a word that means nothing the number is a count, so _5d writes 40 bytes. The longest,
    // _21d, needs 168 and still fits into the 256 bytes of noise.
    file.Write(word[0] == '#' ? BytesOf(number) : noise.substr(0, word[0] == '_' ? number * width : width));
    // The block must already have its full size, because replacing beyond the end of a string
    // throws. Skipped words leave no trace in what is expected.
    if (word[0] != '#' && word[0] != '_') blocks[word[0]].replace(number, width, noise, 0, width);
  }
  archive_Write(1, file);
  EXPECT_OK(cls_WriteToolpath(*Turning(), file));
  return file.Bytes();
}

Blocks BlocksOf(const MopBlocks &op) {
  Blocks blocks;
  const auto add = [&](char letter, const auto &block) {
    if (block) blocks[letter] = BytesOf(*block);
  };
  // Assigns the whole map and so has to come before the other blocks are added.
  if (op.strategy) blocks = {{'C', BytesOf(op.strategy->cut)}, {'E', BytesOf(op.strategy->entryExit)}};
  add('H', op.hole), add('A', op.holeAux), add('L', op.clearance), add('F', op.feeds);
  add('R', op.rotation), add('M', op.mcsFrame);
  return blocks;
}

// What the blocks hold where the file says nothing.
Blocks Unstored(const OldRecord &record, ObjectId firstTool) {
  MopBlocks op;
  if (record.type == MopType::RotateTable) return BlocksOf({.rotation = MopRotateParams{}});
  if (record.type == MopType::SetMcs) return BlocksOf({.mcsFrame = MopMcsFrame{}});
  op.clearance.emplace(), op.feeds.emplace();
  // Apart from the two setup types handled above, what isn't facing is a hole operation here and
  // has the two hole blocks instead of a strategy.
  if (record.type != MopType::Facing) return op.hole.emplace(), op.holeAux.emplace(), BlocksOf(op);
  MopCutParams &cut = op.strategy.emplace().cut;
  // Later versions start from the initial parameters, while the older two start from an empty
  // block.
  if (record.version > 2) mop_InitParams(false, cut);
  cut.samplingFactor = 1;
  if (record.version == 4) cut.smallestRoundingRadius() = 0;
  // The word #0 in that record picks the first tool of the list.
  if (record.version == 2.54) cut.referenceTool = firstTool;
  return BlocksOf(op);
}

TEST(MopArchive, ReadsEveryOlderVersion) {
  Random random;
  ToolList tools;
  TraceList regions;
  // Two of each, so that a wrong index or a reversed order can be noticed.
  for (int i = 0; i < 2; ++i) {
    bslist_Append(Tool_Create(ParseTool("flat:6")), tools);
    bslist_Append(trace_MakePointNode({}), regions);
  }
  for (const OldRecord &record : kOldRecords) {
    SCOPED_TRACE(record.words);
    // Begins with what the file doesn't say; Body then writes its noise over the fields that it
    // does.
    Blocks expected = Unstored(record, tools.head->mill->id);
    const std::string body = Body(record, random, expected);
    OperationRing ring;
    const auto read = [&](InputFile &file, MopFilter filter = {}) {
      return mop_ReadOpList(record.version, false, file, Toolpaths::With, tools, regions, ring, filter);
    };
    // The number in front is the count of records that follow.
    InputFile file(BytesOf(2) + body + body), filtered(BytesOf(1) + body);
    ASSERT_OK(read(file));
    ASSERT_TRUE(file.AtEnd() && ring_Count(ring) == 2);
    // The second record can only be right if the first was read to exactly its end.
    const MopRecord &op = *ring.back();
    EXPECT_TRUE(op.id == 76 && op.name == "Old" && op.comment == (record.version == 4 ? "Note" : "") && op.toolpath);
    EXPECT_EQ(BlocksOf(op), expected);
    if (mop_GetCategory(op) != MopCategory::Setup) {
      EXPECT_TRUE(op.tool == tools.head->next && op.toolStamp == 77 && op.regions->id == 78);
      // Expected in the order of the file, with the unknown region dropped.
      EXPECT_EQ(op.regions->traces, MopRegions({regions.head->next->trace.get(), regions.head->trace.get()}));
    }
    // None of the old records is of this type, so the filter lets nothing through. The ring must
    // then be empty although the previous read had left two operations in it.
    const MopType others[] = {MopType::Tapping};
    ASSERT_OK(read(filtered, others));
    EXPECT_TRUE(ring.empty());
    ExpectEveryCutFails(BytesOf(1) + body, read);
    ExpectSurvivesDamage(BytesOf(1) + body, [&](InputFile &damaged) {
      QX_TRY(read(damaged));
      // Where a damaged file can still be read, its operations must also get through the upgrade
      // and be written again.
      for (Owned<MopRecord> &old : ring) mop_UpgradeParams(true, *old), Stored(*old, {});
      return Status::Ok;
    });
  }
}

// Fields as above, with values: "C304d=1".
MopStrategy StrategyOf(std::string_view words) {
  MopStrategy strategy;
  for (std::string_view word; !(word = MStr_TakeWord(words)).empty();) {
    // Writes straight into the bytes of the block. A letter other than C means the entry/exit
    // block.
    char *block =
        word[0] == 'C' ? reinterpret_cast<char *>(&strategy.cut) : reinterpret_cast<char *>(&strategy.entryExit);
    word.remove_prefix(1);
    const int offset = *text_TakeInt(word);
    // After the number is taken from "C304d=1" there remains "d=1", so the value begins two
    // characters further on.
    const double value = *text_ParseDouble(word.substr(2));
    const std::string bytes = word[0] == 'd' ? BytesOf(value) : BytesOf(static_cast<int>(value));
    bytes.copy(block + offset, bytes.size());
  }
  return strategy;
}

TEST(MopArchive, UpgradesOldParameters) {
  const std::string bounds = "C328i=1 C344i=1 C336d=5 C352d=-3 ";
  // Each row has the type, the old fields and the fields that change. For type 21, E4i and E72i
  // become 2 and E48d becomes 0, while C60i isn't named again and has to stay 4.
  const std::tuple<int, std::string, std::string> changes[] = {
      {102, bounds, "C328i=0 C344i=0 C336d=0 C352d=0 C300i=2 C312d=50 C304d=2.5"},
      {103, "C452i=1", "C452i=0"},
      {3, "C60i=3 C56i=1", "C60i=1 C56i=1"},
      {46, "C60i=2 C56i=1", "C60i=1 C56i=0"},
      {10, "C60i=1 E8d=4", "C60i=0 C56i=2 E40i=1 E48d=4 E112i=1 E120d=4"},
      {21, "C60i=4 E4i=1 E48d=3", "E4i=2 E72i=2 E48d=0"},
      {34, bounds + "C320i=4 C280i=1 C364i=1 E144i=6", "C288d=8 C744d=8 C304d=2 C364i=0 E144i=7"},
      {36, bounds + "C300i=2 C312d=50 C736d=1", "C288d=8 C744d=8 C736d=0 C304d=4 E144i=1"},
      {35, "C304d=1 C96i=3 C64i=1 C72d=2 E4i=3 E344d=6",
       "C304d=0 C160d=2 C152d=6 E4i=4 E72i=4 E16d=6 E88d=6 E24d=45 E96d=45"},
      {35, "E4i=4 E352d=7 E40i=1", "E4i=5 E72i=5 E32d=7 E104d=7 E40i=0"},
      {40, "C304d=1 C72d=0.5 C320i=4 E4i=2", "C288d=1.5 C744d=1 C736d=0.5 C304d=0.25 E4i=3 E72i=3"},
      {11, "C376i=1 E4i=3 E144i=7", "E4i=4 E144i=8"},
      {23, "C376i=1 E144i=7", "E4i=1"}};
  // Must outlive the operations below, which only point to it.
  const Owned<ToolEntry> tool = Tool_Create(ParseTool("flat:8"));
  for (const auto &[type, old, changed] : changes) {
    MopRecord op;
    op.type = MopType{type};
    op.tool = tool.get();
    op.strategy = StrategyOf(old);
    mop_UpgradeParams(true, op);
    // Later words overwrite earlier ones, so the old fields followed by the changes give the full
    // result. Comparing the whole strategy also catches a change to a field that no row mentions.
    EXPECT_TRUE(BytesOf(*op.strategy) == BytesOf(StrategyOf(old + " " + changed))) << type << " " << old;
  }
}

}  // namespace
