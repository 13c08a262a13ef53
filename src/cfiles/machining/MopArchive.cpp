// The newest form of an operation, and what the older ones share with it.
#include "cfiles/machining/MopArchive.h"

#include "cfiles/machining/MopArchiveParts.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/files/clsarchive.h"

namespace {

// The layout of the blocks is asserted in MopFields.cpp. A block that an old file did not have is written as zeros.
template <class Block>
void WriteBlock(const Block &block, OutputFile &file) {
  // The block's bytes in memory are the file format, so moving a field or changing its type makes
  // existing files unreadable.
  file.Write({reinterpret_cast<const char *>(&block), sizeof block});
  archive_WriteZeros(kMopSpareBytes, file);
}

template <class Block>
Status ReadBlock(Block &block, InputFile &file) {
  QX_TRY(file.Read(&block, sizeof block));
  return archive_Skip(kMopSpareBytes, file);
}

// The id, the name and the type come first because mop_ReadIdentity reads these three together.
// The type has to stand ahead of the body, whose layout the readers choose by it.
void WriteHead(const MopRecord &op, OutputFile &file) {
  archive_Write(op.id, file);
  archive_WriteText(op.name, kMopNameBytes, file);
  archive_Write(op.type, file);
  archive_WriteText(op.comment, kMopCommentBytes, file);
  archive_WriteText(op.partNumber, kMopNameBytes, file);
  archive_WriteText(op.outputPath, kMopOutputPathBytes, file);
  archive_WriteText(op.postDate, kMopDateBytes, file);
}

Status ReadHead(InputFile &file, MopRecord &op) {
  QX_TRY(mop_ReadIdentity(file, op));
  QX_TRY(archive_ReadText(op.comment, kMopCommentBytes, file));
  QX_TRY(archive_ReadText(op.partNumber, kMopNameBytes, file));
  QX_TRY(archive_ReadText(op.outputPath, kMopOutputPathBytes, file));
  return archive_ReadText(op.postDate, kMopDateBytes, file);
}

// The places stand at the front of what was spare.
constexpr int kSpareBehindPlaces = kMopSpareBytes - sizeof(MopBlocks::placeOnStock) - sizeof(MopBlocks::placeOnPart);

void WriteSetup(const MopRecord &op, OutputFile &file) {
  if (op.type == MopType::SetMcs) {
    // The places and the shorter spare together take as many bytes as kMopSpareBytes. So
    // mop_ReadSetup, which reads just the frame and skips the full spare, ends at the same
    // position.
    archive_WriteAll(file, op.mcsFrame.value_or(MopMcsFrame{}), op.placeOnStock, op.placeOnPart);
    archive_WriteZeros(kSpareBehindPlaces, file);
  } else {
    // An operation without a rotation still gets one with default values, because the reader
    // expects the bytes. After reading, the rotation is therefore set even if it was empty when
    // written.
    const MopRotateParams rotation = op.rotation.value_or(MopRotateParams{});
    archive_WriteAll(file, rotation.id, rotation.direction, rotation.angle);
    archive_WriteZeros(kMopSpareBytes, file);
  }
}

Status ReadSetup(InputFile &file, MopRecord &op) {
  // Rotations have the same layout in both forms. An MCS is read here because the shared function
  // would skip its places as spare bytes.
  if (op.type != MopType::SetMcs) return mop_ReadSetup(file, op);
  QX_TRY(archive_ReadAll(file, op.mcsFrame.emplace(), op.placeOnStock, op.placeOnPart));
  return archive_Skip(kSpareBehindPlaces, file);
}

void WriteCutting(const MopRecord &op, const MopReferences &references, OutputFile &file) {
  archive_WriteAll(file, references.tool, op.toolStamp);
  // ReadCutting makes the same choice when it has just the head and the tool, so the category must
  // not depend on anything that is read later. Otherwise the two sides would disagree about which
  // blocks follow.
  if (mop_GetCategory(op) == MopCategory::Milling) {
    const MopStrategy strategy = op.strategy.value_or(MopStrategy{});
    WriteBlock(strategy.cut, file);
    WriteBlock(strategy.entryExit, file);
  } else {
    WriteBlock(op.hole.value_or(MopHoleParams{}), file);
    WriteBlock(op.holeAux.value_or(MopHoleAuxParams{}), file);
  }
  WriteBlock(op.clearance.value_or(MopClearanceParams{}), file);
  WriteBlock(op.feeds.value_or(MopFeedsSpeeds{}), file);
  archive_WriteCount(std::ssize(references.regionIds), file);
  for (const std::int32_t id : references.regionIds) archive_Write(id, file);
  // An operation without regions is stored with the id 0. It comes back with `regions` set and
  // that id, so a reader has to look at the id and not at whether `regions` has a value.
  archive_Write(op.regions ? op.regions->id : 0, file);
}

Status ReadCutting(InputFile &file, MopReferences &references, MopRecord &op) {
  QX_TRY(archive_ReadAll(file, references.tool, op.toolStamp));
  // Each emplace makes the part first, so that the block can be read straight into it. The order
  // of the blocks is that of WriteCutting.
  if (mop_GetCategory(op) == MopCategory::Milling) {
    QX_TRY(ReadBlock(op.strategy.emplace().cut, file));
    QX_TRY(ReadBlock(op.strategy->entryExit, file));
  } else {
    QX_TRY(ReadBlock(op.hole.emplace(), file));
    QX_TRY(ReadBlock(op.holeAux.emplace(), file));
  }
  QX_TRY(ReadBlock(op.clearance.emplace(), file));
  QX_TRY(ReadBlock(op.feeds.emplace(), file));
  return mop_ReadRegions(file, references.regionIds, op);
}

// Puts the tap's variant back into the cycles: the binary form of a toolpath has no place for it.
void RestoreTapVariant(ClsTapVariant variant, ClsToolpath &toolpath) {
  for (ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::Cycle) record.cycle().tapVariant = variant;
  }
}

}  // namespace

Status mop_ReadIdentity(InputFile &file, MopRecord &op) {
  QX_TRY(archive_Read(op.id, file));
  QX_TRY(archive_ReadText(op.name, kMopNameBytes, file));
  return archive_Read(op.type, file);
}

// Reads the same three fields, in the same order, as WriteSetup writes for a rotation, but leaves
// the spare bytes to the caller.
Status mop_ReadRotation(InputFile &file, MopRecord &op) {
  MopRotateParams &rotation = op.rotation.emplace();
  return archive_ReadAll(file, rotation.id, rotation.direction, rotation.angle);
}

Status mop_ReadSetup(InputFile &file, MopRecord &op) {
  QX_TRY(op.type == MopType::SetMcs ? archive_Read(op.mcsFrame.emplace(), file) : mop_ReadRotation(file, op));
  return archive_Skip(kMopSpareBytes, file);
}

// Expects a count, that many ids, and then the id of the operation's own regions. The first ids go
// into `references`, apart from the operation, and a count of 0 leaves that list empty.
Status mop_ReadRegions(InputFile &file, std::vector<std::int32_t> &references, MopRecord &op) {
  int count = 0;
  QX_TRY(archive_ReadCount(count, sizeof(std::int32_t), file));
  references.resize(count);
  for (std::int32_t &reference : references) QX_TRY(archive_Read(reference, file));
  return archive_Read(op.regions.emplace().id, file);
}

// Call it after the body has been read, since it needs the rotation and the tap's variant from
// there. A failure can leave the operation half filled, which is why mop_ReadOp passes a record of
// its own.
Status mop_ReadToolpathTail(InputFile &file, Toolpaths toolpaths, MopRecord &op) {
  std::int32_t follows = 0;
  QX_TRY(archive_Read(follows, file));
  // Any value but 1 means that no toolpath follows, and nothing more is read.
  if (follows != 1) return Status::Ok;
  QX_TRY(cls_ReadToolpath(file, op.toolpath));  // also when it is not wanted: the next record begins behind it
  if (op.rotation) cls_SetRotablAbsolute(op.rotation->direction, *op.toolpath);
  if (op.hole && op.type == MopType::Tapping) RestoreTapVariant(op.hole->tapOption, *op.toolpath);
  if (toolpaths == Toolpaths::Without) op.toolpath.reset();
  return Status::Ok;
}

Status mop_WriteOp(OutputFile &file, Toolpaths toolpaths, const MopRecord &op, const MopReferences &references) {
  WriteHead(op, file);
  if (mop_GetCategory(op) == MopCategory::Setup) {
    WriteSetup(op, file);
  } else if (mop_GetCategory(op) != MopCategory::Unknown) {
    WriteCutting(op, references, file);
  }
  // The flag is written in either case, as 0 if the toolpath is missing or not wanted, because
  // mop_ReadToolpathTail expects it behind every operation.
  const bool toolpathFollows = toolpaths == Toolpaths::With && op.toolpath;
  archive_WriteFlag(toolpathFollows, file);
  return toolpathFollows ? cls_WriteToolpath(*op.toolpath, file) : file.status();
}

Status mop_ReadOp(InputFile &file, Toolpaths toolpaths, MopReferences &references, Owned<MopRecord> &op) {
  Owned<MopRecord> read = MakeOwned<MopRecord>();
  MopReferences found;
  QX_TRY(ReadHead(file, *read));
  // An operation of an unknown category has no body: its flag stands right behind the head, as
  // mop_WriteOp puts it.
  if (mop_GetCategory(*read) == MopCategory::Setup) {
    QX_TRY(ReadSetup(file, *read));
  } else if (mop_GetCategory(*read) != MopCategory::Unknown) {
    QX_TRY(ReadCutting(file, found, *read));
  }
  QX_TRY(mop_ReadToolpathTail(file, toolpaths, *read));
  if (read->toolpath) cls_PaintToFeedrates(*read->toolpath);  // read from text by an earlier version
  // From here on nothing can return an error, so the caller gets both results or, after a failure
  // above, keeps its old references and operation.
  references = std::move(found);
  op = std::move(read);
  return Status::Ok;
}
