/*
 * Checks that part files survive being saved, opened, cut, damaged and merged. A sample part is
 * written to memory, its bytes are split into tagged chunks, a test may alter one chunk, and the
 * pieces are joined behind a fresh head before CFileMan opens them through a temporary file. The
 * tests then compare the part, the completeness and the messages that the user got. Files of old
 * versions are put together field by field further down and go the same way. Some tests skip
 * CFileMan and read into PartFileContents, so that they see what was lost before it is installed.
 */
#include <gmock/gmock.h>

#include "CmdTargets/files/FileMan.h"
#include "CmdTargets/files/PartFileChunks.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/contact/stock/StockArchive.h"
#include "cfiles/mesh/GeomArchive.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceBinary.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

using Chunks = std::vector<std::pair<std::int32_t, std::string>>;

std::string Saved(PartModel &part, PartChunks chunks = kWholePart) {
  OutputFile file;
  EXPECT_OK(partfile_WritePart(file, chunks, part));
  return file.Bytes();
}

std::string SampleFile() {
  PartModel part;
  FillSamplePart(part);
  return Saved(part);
}

// The head takes 40 bytes, 32 of text and 8 of version, and each chunk has 8 more for its tag and
// the size of its body. The step to the next chunk uses the body just added, so a first chunk with
// a body of 4 bytes puts the second one at 40 + 8 + 4 = 52.
Chunks ChunksOf(const std::string &bytes) {
  Chunks chunks;
  for (std::size_t at = 40; at < bytes.size(); at += 8 + chunks.back().second.size()) {
    std::int32_t header[2];
    // Copied out, because a chunk may begin at an address that does not suit an integer.
    bytes.copy(reinterpret_cast<char *>(header), 8, at);
    chunks.emplace_back(header[0], bytes.substr(at + 8, header[1]));
  }
  return chunks;
}

// Undoes ChunksOf. The sizes are taken from the bodies as they are now, so a test can lengthen or
// shorten a body and the chunks behind it are still found.
std::string FileOf(double version, const Chunks &chunks) {
  OutputFile file;
  archive_WriteText("Quarrix Part File", 32, file);
  archive_Write(version, file);
  for (const auto &[tag, body] : chunks) {
    archive_WriteAll(file, tag, static_cast<std::int32_t>(body.size()));
    file.Write(body);
  }
  return file.Bytes();
}

// Gives the first chunk with this tag, for changing in place. The tag must be there, since the
// result of the search is used unchecked.
std::string &BodyOf(std::int32_t tag, Chunks &chunks) {
  return std::ranges::find(chunks, tag, &Chunks::value_type::first)->second;
}

// One part is opened into again and again, so a test also sees what an earlier Open left behind.
// files is built from part, which therefore has to be declared before it.
class PartFile : public testing::Test {
 protected:
  Status Open(const std::string &bytes, Overwrite overwrite = {}) {
    return files.OpenPart(WriteTempFile("part.QXP", bytes), overwrite, completeness);
  }
  // Looks the operation up anew on each call, because an Open can replace the ring or add to it.
  // The index must lie within the ring.
  MopRecord &Operation(int index) const { return **ring_GetAt(part.GetOperationRing(), index); }

  User user;
  PartModel part;
  CFileMan files{part};
  Completeness completeness{};
};

TEST_F(PartFile, ComesBackAsItWasSaved) {
  Chunks first = ChunksOf(SampleFile());
  ASSERT_OK(Open(FileOf(5, first)));
  EXPECT_EQ(completeness, Completeness::Whole);
  for (const Owned<MopRecord> &op : part.GetOperationRing()) EXPECT_EQ(mop_GetOutdatedParts(*op), 0) << op->name;
  // The regions point to the traces of the part's own curves, the second before the first, so
  // neither the pointers nor their order may be lost on the way.
  EXPECT_EQ(Operation(0).regions->traces,
            (MopRegions{part.database.GetCurveAt(1)->GetTrace(), part.database.GetCurveAt(0)->GetTrace()}));
  EXPECT_EQ(Operation(2).tool, part.tools.head->next);
  EXPECT_EQ(part.GetStock()->box, (BoundingBox{{}, {100, 60, 20}}));

  Chunks second = ChunksOf(Saved(part));
  // Operations, 0x20, stand last. The tests that cut a file count on this: whatever the cut
  // removes, it takes from the operations first.
  EXPECT_THAT(second,
              testing::ElementsAre(testing::Key(1), testing::Key(0x2000), testing::Key(0x206), testing::Key(0x400),
                                   testing::Key(0x800), testing::Key(2), testing::Key(0x10), testing::Key(4),
                                   testing::Key(8), testing::Key(0x40), testing::Key(0x4000), testing::Key(0x20)));
  BodyOf(kChunkStock, first) = BodyOf(kChunkStock, second);  // it names its temporary file
  EXPECT_TRUE(first == second);
}

TEST_F(PartFile, CarriesTheViewAndTheUsersOwnVisibility) {
  struct View : PartView {
    using PartView::PartView;
    void OnUpdate(const Update &update) override {
      // While saving, the part asks its view for camera and picture; after opening, it hands the
      // camera back with HintNewPart.
      if (update.hint == HintCaptureView) *update.Object(HintCaptureView) = {{std::string(404, 'c')}, "JFIF"};
      if (update.hint == HintNewPart) camera = update.Object(HintNewPart).bytes;
    }
    std::string camera;
  } view(part);
  // In this mode the current layer is hidden, and it still is after saving. The file must hold the
  // visibility from before, which is why the opened part shows the layer.
  part.stockMode.Enter();
  const std::string bytes = Saved(part);
  EXPECT_FALSE(part.layerMan.GetCurrentLayer().record->visible);
  // The first chunk starts at 40 and has 8 bytes of header and 416 of body, so the second starts
  // at 464. Its tag 0x2000 has its low byte first: 0, then 0x20.
  EXPECT_EQ(bytes.substr(464, 2), std::string("\0\x20", 2));
  EXPECT_EQ(bytes.substr(504, 4), "JFIF");
  ASSERT_OK(Open(bytes));
  EXPECT_EQ(view.camera, std::string(404, 'c'));
  EXPECT_TRUE(part.layerMan.GetCurrentLayer().record->visible);
}

// Where each operation ends in the file.
std::vector<std::size_t> EndsOfOperations(PartModel &part) {
  std::vector<std::size_t> ends;
  // The operations are the last chunk, so the size of a file with only the first n of them is
  // where the n-th one ends. Removing from the back yields the ends in falling order, and
  // inserting at the front turns them round. The part has no operations afterwards, so its bytes
  // must be saved before this is called.
  for (; !part.GetOperationRing().empty(); part.RemoveOperation(part.GetOperationRing().back().get())) {
    ends.insert(ends.begin(), Saved(part).size());
  }
  return ends;
}

TEST_F(PartFile, CutAtAnyByteIsRefusedOrKeepsWhatIsWhole) {
  FillSamplePart(part);
  const std::string bytes = Saved(part);
  const std::vector<std::size_t> ends = EndsOfOperations(part);
  // Every length is tried if Trials leaves its number unchanged, otherwise each 37th.
  const std::size_t stride = Trials(20) == 20 ? 1 : 37;
  // The size is unsigned: a step below zero wraps to a huge number, which is no longer less than
  // bytes.size() and ends the loop.
  for (std::size_t size = bytes.size() - 1; size < bytes.size(); size -= stride) {
    InputFile file(bytes.substr(0, size));
    PartFileContents contents;
    // A refusal is a good answer to any cut. What follows holds for the files that are accepted in
    // spite of it.
    if (partfile_ReadPart(file, kWholePart, {}, contents) != Status::Ok) continue;
    ASSERT_TRUE(contents.lost & kChunkOperations) << size;
    // Curves and tools come whole or not at all, and an empty list has to be reported as lost.
    ASSERT_EQ(contents.curves.empty(), bool(contents.lost & kChunkCurves)) << size;
    ASSERT_EQ(contents.tools.empty(), bool(contents.lost & kChunkTools)) << size;
    const int whole = std::ranges::count_if(ends, [&](std::size_t end) { return end <= size; });
    ASSERT_EQ(ring_Count(contents.operations), whole) << size;
    // With the cut between the first and the second end, one operation is whole and two are
    // missing. If none is whole the number is compared with itself, so that case is left open.
    ASSERT_EQ(contents.missingOperations, whole > 0 ? 3 - whole : contents.missingOperations) << size;
  }
}

// As on a stick that was pulled out before all was written.
TEST_F(PartFile, AnEndOfZerosCostsNoMoreThanOneWholeOperation) {
  FillSamplePart(part);
  const std::string bytes = Saved(part);
  const std::vector<std::size_t> ends = EndsOfOperations(part);
  // The file keeps its full length, so its size does not tell where the writing stopped. Starting
  // at the first end leaves everything before the second operation as it was written.
  for (std::size_t size = ends[0]; size < bytes.size(); size += 7) {
    InputFile file(bytes.substr(0, size) + std::string(bytes.size() - size, 0));
    PartFileContents contents;
    ASSERT_OK(partfile_ReadPart(file, kWholePart, {}, contents));
    const int whole = std::ranges::count_if(ends, [&](std::size_t end) { return end <= size; }),
              kept = ring_Count(contents.operations);
    if (contents.lost == 0) continue;  // what became zero was no more than numbers
    // With two operations before the zeros, two or one may be kept. The number reported as missing
    // has to fit what was kept, not what was whole.
    ASSERT_TRUE(kept == whole || kept == whole - 1) << size;
    ASSERT_EQ(contents.missingOperations, 3 - kept) << size;
  }
}

TEST_F(PartFile, WithoutItsLastByteItLacksOneOperation) {
  std::string bytes = SampleFile();
  bytes.pop_back();
  ASSERT_OK(Open(bytes));
  EXPECT_EQ(completeness, Completeness::Incomplete);
  EXPECT_EQ(user.TakeMessages(), "Could not be read from the file: operations (1 of 3)\n");
  ASSERT_EQ(ring_Count(part.GetOperationRing()), 2);
  // The loss of the last operation must not make the toolpaths of the others outdated.
  EXPECT_EQ(mop_GetOutdatedParts(Operation(0)), 0);
}

TEST_F(PartFile, ADamagedChunkCostsOnlyWhatStandsOnIt) {
  // Each case gives a tag, the change to the first byte of that chunk, and the names in the
  // message. For operations the count goes from 3 to 2, hence "1 of 2". Without tools the
  // operations fall too, as they refer to them.
  const std::tuple<int, int, std::string> cases[] = {{0x10, -1, "curves"},           {0x10, 1, "curves"},
                                                     {0x8, -1, "tools, operations"}, {0x20, -1, "operations (1 of 2)"},
                                                     {0x206, -1, "layers"},          {0x1, 1, "units"}};
  for (const auto &[tag, change, names] : cases) {
    Chunks chunks = ChunksOf(SampleFile());
    BodyOf(tag, chunks)[0] += change;
    ASSERT_OK(Open(FileOf(5, chunks)));
    EXPECT_EQ(completeness, Completeness::Incomplete);
    EXPECT_EQ(user.TakeMessages(), "Could not be read from the file: " + names + "\n");
    EXPECT_EQ(part.GetSurfaceCount(), 1);
    if (tag != 0x10) continue;
    // The first operation machines regions from the lost curves, so it stays but is marked. The
    // third does not depend on them and keeps its toolpath.
    EXPECT_EQ(mop_GetOutdatedParts(Operation(0)), kMopRegionsChanged);
    EXPECT_EQ(mop_GetOutdatedParts(Operation(2)), 0);
  }
  // A version that is not known and a file without the head are refused before anything is
  // replaced: the surface from the last good Open is still there.
  EXPECT_EQ(Open(FileOf(1.7, {})), Status::BadFileVersion);
  EXPECT_EQ(Open("solid"), Status::NotAPartFile);
  EXPECT_EQ(part.GetSurfaceCount(), 1);
}

// What it takes can be installed and saved, and leaves ids that still tell old from new.
Status OpenAndSave(InputFile &file) {
  // Starts each trial alike. Without it, earlier trials would have driven the counter above the
  // ids in the file, and the check for NextObjectId below would pass by itself.
  SetObjectIdCounter(0);
  PartModel part;
  PartFileContents contents;
  // A refused file ends the trial here with its status; the rest is for files that were accepted.
  QX_TRY(partfile_ReadPart(file, kWholePart, {}, contents));
  contents.stock.reset();  // spares the test a file for each
  QX_TRY(CFileMan(part).InstallPart(std::move(contents), {}));
  EXPECT_GT(NextObjectId(), mop_GetMaxId(part.GetOperationRing()));
  OutputFile saved;
  return partfile_WritePart(saved, kWholePart, part);
}

TEST_F(PartFile, SurvivesDamage) {
  FillSamplePart(part);
  part.setup.posted.Add({.path = "posted.nc", .operations = {Operation(0).birth, Operation(2).birth}}, true);
  const std::string bytes = Saved(part);
  ExpectSurvivesDamage(bytes, OpenAndSave);

  // Without its list the part is whole, and has written nothing.
  Chunks chunks = ChunksOf(bytes);
  // FileOf writes the shorter size into the chunk header, so the chunk itself is well formed and
  // just the list inside ends too early.
  BodyOf(kChunkPrograms, chunks).pop_back();
  ASSERT_OK(Open(FileOf(5, chunks)));
  EXPECT_EQ(completeness, Completeness::Whole);
  EXPECT_TRUE(part.setup.posted.programs.empty());
}

TEST_F(PartFile, AFullDiskIsNoticedAtAnyByte) {
  FillSamplePart(part);
  const std::int64_t size = Saved(part).size();
  // The number given to OutputFile is how many bytes fit. At size - 1 the very last byte fails,
  // and even that must come back as WriteFailed.
  for (std::int64_t room = size - 1; room >= 0; room -= 211) {
    OutputFile file(room);
    ASSERT_EQ(partfile_WritePart(file, kWholePart, part), Status::WriteFailed) << room;
  }
}

TEST_F(PartFile, MergesIntoAnOpenPart) {
  const std::string bytes = SampleFile();
  ASSERT_OK(Open(bytes));
  // With both flags false, what is there stays and the file is added: 3 objects become 6, and the
  // new operations start at index 3. Their tools are added as well, so Operation(3) must use the
  // fourth tool and not the like one of the first part.
  ASSERT_OK(Open(bytes, {.geometry = false, .operations = false}));
  EXPECT_EQ(part.GetObjectCount(), 6);
  EXPECT_EQ(part.layerMan.GetCount(), 4);
  EXPECT_EQ(Operation(3).tool, bslist_GetAt(part.tools, 3));
  // Both sets of operations now face geometry that their toolpaths were not made for.
  EXPECT_TRUE(mop_GetOutdatedParts(Operation(0)) && mop_GetOutdatedParts(Operation(3)));

  // Here the geometry is replaced and the operations are kept. There are 3 objects again, the old
  // operations lose the traces they pointed to, and the new ones, from index 6, fit the geometry
  // they came with.
  ASSERT_OK(Open(bytes, {.geometry = true, .operations = false}));
  EXPECT_EQ(part.GetObjectCount(), 3);
  EXPECT_TRUE(Operation(0).regions->traces.empty());
  EXPECT_EQ(mop_GetOutdatedParts(Operation(6)), 0);

  Chunks inches = ChunksOf(bytes);
  BodyOf(kChunkUnits, inches)[0] = 0;
  // Geometry that stays has its units, so a file in other units cannot join it. The 9 operations,
  // three from each Open, must still be there after the refusal.
  EXPECT_EQ(Open(FileOf(5, inches), {.geometry = false}), Status::UnitsMismatch);
  EXPECT_EQ(ring_Count(part.GetOperationRing()), 9);
  // Replacing everything leaves nothing to disagree with, so the part takes the units of the file.
  ASSERT_OK(Open(FileOf(5, inches)));
  EXPECT_FALSE(part.IsMetric());
}

TEST_F(PartFile, OperationsForgetTheirProgramInAnotherPart) {
  PartModel posted;
  FillSamplePart(posted);
  posted.GetOperationRing().front()->outputPath = "posted.nc";
  for (const bool isItsOwn : {true, false}) {
    // If the geometry is replaced, the part becomes the one from the file and its program belongs
    // to it. If it is merged, the program is that of another part, and the path is emptied.
    ASSERT_OK(Open(Saved(posted), {.geometry = isItsOwn}));
    EXPECT_EQ(Operation(0).outputPath, isItsOwn ? "posted.nc" : "");
  }
}

TEST_F(PartFile, MergedToolpathsHoldOnlyWhereNothingStaysThatTheyDoNotKnow) {
  const std::string bytes = SampleFile();
  // Opens the sample into a part that was prepared first. The operations that stay come before the
  // new ones, so the last one is from the file.
  const auto isGoodAfter = [&](const std::function<void(PartModel &)> &prepare) {
    PartModel other;
    prepare(other);
    EXPECT_OK(CFileMan(other).OpenPart(WriteTempFile("part.qxp", bytes), {.operations = false}, completeness));
    return mop_GetOutdatedParts(*other.GetOperationRing().back()) == 0;
  };
  EXPECT_TRUE(isGoodAfter([](PartModel &) {}));
  // An operation that stays in front sets another coordinate system, and in the next case the
  // machine turns about another axis. Either one is unknown to the toolpaths from the file.
  EXPECT_FALSE(isGoodAfter([](PartModel &other) { other.AddOperation(SetMcs(OddFrame())); }));
  EXPECT_FALSE(isGoodAfter([](PartModel &other) { other.machine.primaryAxis = kAxisY; }));

  // The sample's own stock ends at a height of 20. The one that stays here reaches 50, so the
  // toolpaths were computed for less material.
  SetBoxStock({{}, {100, 60, 50}}, part);
  ASSERT_OK(Open(bytes, {.geometry = false, .operations = false}));
  EXPECT_NE(mop_GetOutdatedParts(Operation(2)), 0);
}

TEST_F(PartFile, AKnowledgeBaseBringsPatternsOnly) {
  PartModel pattern;
  FillSamplePart(pattern);
  pattern.GetOperationRing().front()->outputPath = "pattern.nc";
  const std::string bytes = Saved(pattern, kKnowledgeBase);
  // The one object of the part itself. The count must stay at 1 after each load, since a knowledge
  // base brings no geometry.
  part.database.AddTraces(ListOf(Circle({}, 1)));
  // A whole part may serve as a knowledge base as well. The second load replaces the patterns of
  // the first, otherwise there would be 6 tools.
  for (const std::string &file : {bytes, Saved(pattern)}) {
    ASSERT_OK(files.LoadKnowledgeBase(WriteTempFile("base.qkb", file)));
    EXPECT_EQ(part.GetObjectCount(), 1);
    EXPECT_EQ(bslist_Count(part.tools), 3);
    EXPECT_EQ(Operation(2).tool, part.tools.head->next);
    EXPECT_EQ(mop_GetOutdatedParts(Operation(0)), kMopToolpathOutdated);
    EXPECT_TRUE(Operation(0).regions->traces.empty());
    EXPECT_EQ(Operation(0).outputPath, "");  // else this part's program would replace the pattern's
  }
  // Opening a part keeps the whole operations of a cut file, but a cut knowledge base is refused
  // altogether, and the patterns loaded before remain.
  EXPECT_EQ(files.LoadKnowledgeBase(WriteTempFile("cut.qkb", bytes.substr(0, bytes.size() - 1))), Status::ReadFailed);
  EXPECT_EQ(ring_Count(part.GetOperationRing()), 3);
  part.SetUnitMode(UnitMode::Inch);
  EXPECT_EQ(files.LoadKnowledgeBase(TempPath("base.qkb")), Status::UnitsMismatch);
}

// Old versions, written byte by byte.

template <class Write>
std::string BytesOf(Write &&write) {
  OutputFile file;
  write(file);
  return file.Bytes();
}

void WriteOldTool(double version, OutputFile &file) {
  archive_Write(1, file);
  if (version >= 2.5) archive_Write(ToolKind::Milling, file);
  archive_Write(5, file);
  archive_WriteText("Old flat", 129, file);
  archive_WriteAll(file, MillToolShape::Flat, 4.0, 0.0, 20.0, 50.0, 0.0, 0.0, 1, 2, 0);
  // The zeros at the end grow with the version: 258 bytes up to 2.0, 278 from 2.5 on and 1314 in
  // version 4.
  archive_WriteZeros(258 + (version >= 2.5 ? 20 : 0) + (version >= 4 ? 1036 : 0), file);
}

// Its region is the second of the file, behind one without points.
void WriteOldPocket(double version, OutputFile &file) {
  archive_Write(9, file);
  archive_WriteText("Old pocket", 259, file);
  archive_Write(MopType::Pocketing, file);
  if (version == 4) archive_WriteZeros(1025, file);
  archive_WriteAll(file, 0, 9);
  if (version >= 2.5) archive_Write(1, file);
  // The order of the conditions matters, as 2.5 and 2.54 must pass the test for exactly 2: 1.5
  // takes 684 bytes, 2.0 takes 1132, 2.54 and 3.0 take 1136, and 4.0 takes 2032.
  archive_WriteZeros(version < 2 ? 684 : version == 2 ? 1132 : version < 4 ? 1136 : 2032, file);
  archive_WriteAll(file, 2, 0, 1, 9, 0);
}

void WriteOldStock(double version, const StockRecord &stock, OutputFile &file) {
  // From 2.5 on the writer of the program serves. Older files are pieced together: the first 105
  // bytes of the 2.5 layout, an empty height map, and then the mesh, as a Geom for 1.5 and 2.0 or
  // as a flag and a single mesh for 1.0.
  if (version >= 2.5) return (void)StockArchive_WriteStock(version, file, &stock);
  const std::string newer = BytesOf([&](auto &out) { (void)StockArchive_WriteStock(2.5, out, &stock); });
  file.Write(newer.substr(0, 105));  // the head, with the path "temp"
  (void)StockArchive_WriteHeightMapV25(file, {});
  if (version > 1) return (void)GeomArchive_Write(2.5, file, stock.mesh.get());
  archive_WriteFlag(true, file);
  (void)mesharchive_WriteV1(file, *stock.mesh->meshes.front());
}

Chunks OldChunks(double version) {
  Owned<StockRecord> stock;
  EXPECT_OK(stock_Create(false, StockKind::Box, {{}, {9, 9, 9}}, {}, {}, {}, {}, {}, kStockWithoutFile, stock));
  const Owned<Geom> geom = GeomOf(BoxSoup({{}, {8, 4, 2}}));
  geom->metric = false;
  const auto writeRegions = [&](OutputFile &file) {
    archive_WriteAll(file, 2, 0);
    (void)trace_WriteBinary(version, file, *Rectangle({1, 1, 2}, {3, 3, 2}));
  };
  // The operations come first, before the curves and tools they refer to, so the reader can tie
  // them together only after all chunks are read. The geometry takes the 2.5 layout for the
  // versions below that.
  return {{0x20, BytesOf([&](auto &file) { archive_Write(1, file), WriteOldPocket(version, file); })},
          {0x2, BytesOf([&](auto &file) { (void)GeomArchive_Write(std::max(version, 2.5), file, geom.get()); })},
          {0x10, BytesOf(writeRegions)},
          {0x4, BytesOf([&](auto &file) { WriteOldStock(version, *stock, file); })},
          {0x8, BytesOf([&](auto &file) { WriteOldTool(version, file); })}};
}

TEST_F(PartFile, EachOldVersionOpens) {
  for (const double version : {1.0, 1.5, 2.0, 2.5, 2.54, 3.0, 4.0}) {
    SCOPED_TRACE(version);
    ASSERT_OK(Open(FileOf(version, OldChunks(version))));
    // The first round checks what came from the old file. The part is then saved in the present
    // layout and opened again, and the second round expects the same of it.
    for (int round = 0; round < 2; ++round) {
      ASSERT_EQ(user.TakeMessages(), "");
      EXPECT_FALSE(part.IsMetric());
      EXPECT_EQ(part.GetGeometryBoundingBox(), (BoundingBox{{}, {8, 4, 2}}));
      EXPECT_EQ(part.GetStock()->mesh->box, (BoundingBox{{}, {9, 9, 9}}));
      // The middle of the box from 0 to 8, 4 and 2.
      EXPECT_EQ(part.GetConstructionPlane().origin, (Vec3{4, 2, 1}));
      // The file has two regions, but the one without points gives no curve. The operation refers
      // to the second, which must therefore lead to curve 0.
      ASSERT_EQ(part.GetCurveCount(), 1);
      EXPECT_EQ(Operation(0).regions->traces, MopRegions{part.database.GetCurveAt(0)->GetTrace()});
      ASSERT_EQ(Operation(0).tool, part.tools.head);
      EXPECT_EQ(std::pair(part.tools.head->holder.diameter, part.tools.head->holder.length), std::pair(12.0, 16.0));
      ASSERT_OK(Open(Saved(part)));
    }
  }
}

TEST_F(PartFile, AnOldVersionKeepsItsWholeOperationsToo) {
  for (const double version : {1.0, 2.0, 3.0, 4.0}) {
    SCOPED_TRACE(version);
    Chunks chunks = OldChunks(version);
    // Brings the operations from the front to the end, where the missing last byte will hit them.
    std::ranges::rotate(chunks, chunks.begin() + 1);
    std::string &operations = chunks.back().second;
    // Raises the low byte of the count from 1 to 2 and appends everything behind the 4 bytes of
    // the count once more, so the pocket is there twice and the cut spoils the second one.
    operations = "\2" + operations.substr(1) + operations.substr(4);
    std::string bytes = FileOf(version, chunks);
    bytes.pop_back();
    ASSERT_OK(Open(bytes));
    EXPECT_EQ(user.TakeMessages(), "Could not be read from the file: operations (1 of 2)\n");
    EXPECT_EQ(Operation(0).regions->traces, MopRegions{part.database.GetCurveAt(0)->GetTrace()});
  }
}

TEST_F(PartFile, OldVersionsSurviveDamage) {
  for (const double version : {1.0, 4.0}) ExpectSurvivesDamage(FileOf(version, OldChunks(version)), OpenAndSave);
}

// At 25 m/min a mill of 10 turns at 795, as both operations do; the second one has a mill of 6.
TEST_F(PartFile, TheSpeedsOfAnOldPartTellForWhichToolTheyWereLoaded) {
  FillSamplePart(part);
  // The loaded diameter is left unset. By 25000 / (pi * 10) the speed is about 795 for the mill of
  // 10, so that diameter can be filled in; a mill of 6 would need about 1326, and its value stays
  // 0.
  for (const int index : {0, 2}) *Operation(index).feeds = {.surfaceSpeed = 25, .spindleSpeed = 795};
  ASSERT_OK(Open(Saved(part)));
  EXPECT_EQ(Operation(0).feeds->loadedDiameter, 10);
  EXPECT_EQ(Operation(2).feeds->loadedDiameter, 0);
}

TEST_F(PartFile, AnOldPartThatTurnsItsTableGetsAnAxis) {
  const auto writeTurn = [](OutputFile &file) {
    archive_WriteAll(file, 1, 9);
    archive_WriteText("Turn", 259, file);
    archive_WriteAll(file, MopType::RotateTable, 9, 0, 90.0);
    archive_WriteZeros(64, file);
  };
  // The file holds nothing but this chunk and names no machine, so the axis has to follow from the
  // operation that turns the table.
  ASSERT_OK(Open(FileOf(3, {{0x20, BytesOf(writeTurn)}})));
  EXPECT_EQ(part.machine.kind, MachineKind::FourAxis);
  EXPECT_EQ(part.machine.primaryAxis, kAxisX);
}

TEST_F(PartFile, AnOldStockWithAModelThatCannotBeReadIsMadeAnew) {
  Chunks chunks = OldChunks(4);
  // The bytes up to here describe the stock, and the damage lies behind them. A box can be built
  // again from that description, so nothing is reported as lost.
  BodyOf(kChunkStock, chunks)[105] = 1;
  ASSERT_OK(Open(FileOf(4, chunks)));
  EXPECT_EQ(part.GetStock()->mesh->box, (BoundingBox{{}, {9, 9, 9}}));
  // The first byte is the kind. Imported stock cannot be made anew from its head, so now the same
  // damage costs the stock.
  BodyOf(kChunkStock, chunks)[0] = static_cast<char>(StockKind::Import);
  ASSERT_OK(Open(FileOf(4, chunks)));
  EXPECT_EQ(user.TakeMessages(), "Could not be read from the file: stock\n");
}

}  // namespace
