/*
 * Builds, copies and updates operations, and tells from their ids what is out of date. Each setter
 * gets or creates the record, fills its blocks and ends in FinishSetting, which drops the old
 * stock state and then stamps the parts with one new id. That order matters, because a copied
 * block brings the id of its source along. The queries only compare: a part with an id above its
 * operation's has changed since, a toolpath with a lower id is outdated, and a stock state must be
 * at least as new as all it was made from.
 */
#include "cfiles/machining/mop.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

// Lies below 0, the id of a part not yet stamped, so an absent part loses in every std::max and is
// not taken for newer than its operation.
constexpr ObjectId kNoId = -1;

// Set-up and unknown types don't cut: they get no new tool stamp, and never await a simulation.
bool Cuts(const MopRecord &op) {
  return mop_GetCategory(op) == MopCategory::Milling || mop_GetCategory(op) == MopCategory::HoleMaking;
}

// The id of a block or toolpath; kNoId if it is absent.
template <class Part>
ObjectId IdOf(const Part &part) {
  // Works for optional blocks and owned pointers alike, as both can be tested and followed with an
  // arrow.
  return part ? part->id : kNoId;
}

// Gives the id to those parts that exist; absent ones stay absent.
template <class... Part>
void Stamp(ObjectId id, Part &...parts) {
  ((parts ? void(parts->id = id) : void()), ...);
}

ObjectId ToolId(const MopRecord &op) { return op.tool ? Tool_Record(*op.tool).id : kNoId; }

ObjectId ParamsId(const MopRecord &op) {
  // An operation has only the blocks of its type, so the maximum picks the id of the one that is
  // there.
  return std::max({op.strategy ? op.strategy->cut.id : kNoId, IdOf(op.hole), IdOf(op.rotation)});
}

ObjectId EntryExitId(const MopRecord &op) {
  return std::max(op.strategy ? op.strategy->entryExit.id : kNoId, IdOf(op.holeAux));
}

ObjectId NewestOwnId(const MopRecord &op) {
  // The tool's id is left out because the tool belongs to the tool list. The tool stamp is missing
  // too, so mop_GetMaxId adds it.
  return std::max(
      {op.id, ParamsId(op), EntryExitId(op), IdOf(op.clearance), IdOf(op.feeds), IdOf(op.regions), IdOf(op.toolpath)});
}

// With its tool and its toolpath as they are.
bool WasSimulated(const MopRecord &op) {
  // `valid` is not asked, because a simulation that had nothing to save leaves its id as well.
  // With operation, toolpath and stamp at 40 and tool at 12, a state with id 41 is current; once
  // the tool gets id 50, it no longer is.
  return op.toolpath && op.stockState->id >= std::max({op.id, op.toolpath->id, op.toolStamp, ToolId(op)});
}

// Stamps what gets a new id both when an operation is set and when its ids are renewed.
void StampAnew(MopRecord &op) {
  // One id is drawn and shared, so that none of these parts looks newer than the operation.
  op.id = NextObjectId();
  if (Cuts(op)) op.toolStamp = op.id;
  if (op.strategy) op.strategy->cut.id = op.strategy->entryExit.id = op.id;
  Stamp(op.id, op.clearance, op.regions);
}

MopRecord &CreateIfNull(MopType type, std::string_view name, Owned<MopRecord> &op) {
  if (!op) {
    op = MakeOwned<MopRecord>();
    op->type = type;
    // Leaves room for the closing zero of the part file: of a name of 300 bytes, 258 are kept.
    op->name = name.substr(0, kMopNameBytes - 1);
  }
  return *op;
}

template <class Block>
void SetBlock(const Block *given, std::optional<Block> &block) {
  // The block exists afterwards in each case, be it given, kept or new, so the code that follows
  // can rely on it.
  block = given ? *given : block.value_or(Block{});
}

void SetCutting(ToolEntry *tool, const MopClearanceParams *clearance, const MopFeedsSpeeds *feeds,
                const MopRegions *regions, MopRecord &op) {
  op.tool = tool;
  SetBlock(clearance, op.clearance);
  SetBlock(feeds, op.feeds);
  // The list is built anew, so its count of lost curves returns to 0; its id is 0 until StampAnew.
  // The traces are copied before the old list goes, so `regions` may point into this very
  // operation. Only pointers are copied: the curves stay the database's.
  op.regions = MopRegionList{.traces = regions ? *regions : MopRegions()};
}

void FinishSetting(const ClsToolpath *toolpath, MopRecord &op) {
  // The caller may pass the operation's own toolpath to say that it is still good. It is then not
  // copied onto itself, but stamped below all the same.
  if (toolpath && toolpath != op.toolpath.get()) cls_CopyToolpath(*toolpath, op.toolpath);
  // Replacing the owned state frees the old one, and its file with it.
  op.stockState = StockStateFile_Create();
  StampAnew(op);
  // These three are not in StampAnew because mop_RenewIds, which shares it, has to leave them
  // alone.
  Stamp(op.id, op.hole, op.holeAux, op.rotation);
  // A toolpath that wasn't given keeps its lower id: with the operation now at 57 and the old
  // toolpath at 40, mop_GetOutdatedParts reports kMopToolpathOutdated.
  if (toolpath) op.toolpath->id = op.id;
}

}  // namespace

// The queries follow `stockState` without a test, so each record has to start with one, even if it
// is empty.
MopRecord::MopRecord() : stockState(StockStateFile_Create()) {}
MopRecord::~MopRecord() = default;

// The caller's pointer is null before the record is destroyed. A null pointer may be passed, since
// deleting it does nothing.
void mop_FreeOp(MopRecord *&op) { delete std::exchange(op, nullptr); }

MopRegions mop_RegionsOf(const TraceList &list) {
  MopRegions regions;
  for (const TraceListNode &node : list) regions.push_back(node.trace.get());
  return regions;
}

OperationSelection mop_SelectAll(const OperationRing &ring) {
  OperationSelection all;
  // The selection only borrows the operations, so it must not be used after the ring has dropped
  // one of them.
  for (const Owned<MopRecord> &op : ring) ring_Append(all, op.get());
  return all;
}

MopCategory mop_GetCategory(MopType type) {
  using enum MopType;
  // A new milling type has to be added here. Otherwise it counts as Unknown, and then it is never
  // reported as outdated and never awaits a simulation.
  constexpr MopType kMilling[] = {HorizontalRoughing,
                                  PencilTracing,
                                  PlungeRoughing,
                                  ParallelFinishing,
                                  HorizontalFinishing,
                                  PlateauMachining,
                                  ParallelHillMachining,
                                  ValleyReMachining,
                                  HorizontalHillMachining,
                                  PocketFinishing,
                                  RadialMachining,
                                  SpiralMachining,
                                  CurveMachining,
                                  Pocketing,
                                  Profiling,
                                  Facing,
                                  Between2Curves,
                                  ReMachining,
                                  Engraving,
                                  HorizontalReRoughing,
                                  PlungeReRoughing,
                                  HolePocketing,
                                  ThreadMilling,
                                  AdvancedPocketing,
                                  AdvancedProfiling,
                                  ReversePostMilling,
                                  FourthAxisFinishing,
                                  FourthAxisEngraving};
  if (type == RotateTable || type == SetMcs) return MopCategory::Setup;
  if (type == Drilling || type == Tapping || type == Boring || type == ReverseBoring) return MopCategory::HoleMaking;
  return std::count(std::begin(kMilling), std::end(kMilling), type) ? MopCategory::Milling : MopCategory::Unknown;
}

bool mop_IsFourthAxis(const MopRecord &op) {
  return op.type == MopType::FourthAxisFinishing || op.type == MopType::FourthAxisEngraving;
}

std::string mop_NameInMessages(const MopRecord &op) { return std::string(MStr_Trimmed(text_Cp1252ToUtf8(op.name))); }

void mop_SetMillOp(MopType type, std::string_view name, ToolEntry *tool, const MopCutParams *cut,
                   const MopEntryExitParams *entryExit, const MopClearanceParams *clearance,
                   const MopFeedsSpeeds *feeds, const MopRegions *regions, const ClsToolpath *toolpath,
                   Owned<MopRecord> &op) {
  MopRecord &record = CreateIfNull(type, name, op);
  // The block must exist before its halves are set. Each half that is null keeps its old values,
  // or the initial ones in a new block.
  if (!record.strategy) record.strategy.emplace();
  if (cut) record.strategy->cut = *cut;
  if (entryExit) record.strategy->entryExit = *entryExit;
  SetCutting(tool, clearance, feeds, regions, record);
  FinishSetting(toolpath, record);
}

void mop_SetHoleOp(MopType type, std::string_view name, ToolEntry *tool, const MopHoleParams *hole,
                   const MopHoleAuxParams *holeAux, const MopClearanceParams *clearance, const MopFeedsSpeeds *feeds,
                   const MopRegions *regions, const ClsToolpath *toolpath, Owned<MopRecord> &op) {
  MopRecord &record = CreateIfNull(type, name, op);
  SetBlock(hole, record.hole);
  SetBlock(holeAux, record.holeAux);
  SetCutting(tool, clearance, feeds, regions, record);
  FinishSetting(toolpath, record);
}

void mop_SetTableRotateOp(std::string_view name, const MopRotateParams &rotation, const ClsToolpath *toolpath,
                          Owned<MopRecord> &op) {
  CreateIfNull(MopType::RotateTable, name, op).rotation = rotation;
  FinishSetting(toolpath, *op);
}

void mop_SetMcsOp(std::string_view name, const MopMcsFrame &frame, Owned<MopRecord> &op) {
  CreateIfNull(MopType::SetMcs, name, op).mcsFrame = frame;
  FinishSetting(nullptr, *op);
}

void mop_SetRegions(MopRecord &op, MopRegions regions) {
  // The new id is above the operation's, so mop_GetOutdatedParts reports kMopRegionsChanged until
  // the operation is set again.
  op.regions = MopRegionList{NextObjectId(), std::move(regions)};
}

Owned<MopRecord> mop_CopyOp(const MopRecord &op) {
  Owned<MopRecord> copy = MakeOwned<MopRecord>();
  // Assigns the base part alone, with the ids in the blocks. The record as a whole can't be
  // assigned, because `birth` is constant and differs for each record.
  static_cast<MopBlocks &>(*copy) = op;
  copy->id = op.id;
  copy->name = op.name;
  copy->type = op.type;
  copy->tool = op.tool;
  copy->toolStamp = op.toolStamp;
  if (op.cutLevels) copy->cutLevels = MakeOwned<ElemArray<double>>(array_Copy(*op.cutLevels));
  if (op.toolpath) cls_CopyToolpath(*op.toolpath, copy->toolpath);
  // Gives the copied toolpath the id of its source, so the copy is exactly as outdated as the
  // original.
  Stamp(IdOf(op.toolpath), copy->toolpath);
  return copy;
}

void mop_RenewIds(MopRecord &op) {
  StampAnew(op);
  // Feeds and toolpath are included here, so that with equal ids nothing counts as changed. The
  // stock state keeps its old id, so the operation has to be simulated again.
  Stamp(op.id, op.feeds, op.toolpath);
}

void mop_RenewRingIds(OperationRing &ring) {
  for (Owned<MopRecord> &op : ring) mop_RenewIds(*op);
}

// With the operation at 100, a tool at 130 and no toolpath, the result is 0x01 | 0x40 = 0x41. With
// only the feeds changed, to 120, it is 0x10.
unsigned mop_GetOutdatedParts(const MopRecord &op) {
  if (!Cuts(op) && op.type != MopType::RotateTable) return 0;
  const auto ifNewer = [&](ObjectId id, unsigned bit) { return id > op.id ? bit : 0; };
  // The tool can change in two ways: its own record was edited, or another tool was chosen, which
  // the stamp shows.
  const bool toolChanged = Cuts(op) && (!op.tool || std::max(ToolId(op), op.toolStamp) > op.id);
  const bool toolpathGood = op.toolpath && op.toolpath->id >= op.id;
  return (toolChanged ? kMopToolChanged : 0) | (toolpathGood ? 0 : kMopToolpathOutdated) |
         ifNewer(ParamsId(op), kMopParamsChanged) | ifNewer(EntryExitId(op), kMopEntryExitChanged) |
         ifNewer(IdOf(op.clearance), kMopClearanceChanged) | ifNewer(IdOf(op.feeds), kMopFeedsChanged) |
         ifNewer(IdOf(op.regions), kMopRegionsChanged);
}

// In files from before `editedByHand` only the ids tell: a toolpath that was edited is newer than its operation.
bool mop_IsEditedByHand(const MopRecord &op) {
  return op.toolpath && (op.toolpath->editedByHand == kClsEdited || op.toolpath->id > op.id);
}

void mop_NoteEditByHand(MopRecord &op) {
  // The toolpath must exist. One that was good gets a newer id, which also makes the stock state
  // stale. With the operation at 80, a toolpath at 60 keeps its id and so stays outdated; only the
  // flag then tells of the edit.
  if (op.toolpath->id >= op.id) op.toolpath->id = NextObjectId();
  op.toolpath->editedByHand = kClsEdited;
}

ObjectId mop_GetNewestId(const MopRecord &op) { return std::max(NewestOwnId(op), ToolId(op)); }

ObjectId mop_GetMaxId(const OperationRing &ring) {
  ObjectId largest = kNoId;
  // Tool stamps take part because they come from the same counter and can be newer than all else
  // in the operation.
  for (const Owned<MopRecord> &op : ring) largest = std::max({largest, NewestOwnId(*op), op->toolStamp});
  return largest;
}

bool mop_HasStockState(const MopRecord &op) { return stock_StateFileExists(*op.stockState); }

bool mop_IsStockStateStale(const MopRecord &op) { return !mop_HasStockState(op) || !WasSimulated(op); }

bool mop_AwaitsSimulation(const MopRecord &op) {
  // A current state without a file is simulated again only if one was saved and its file has since
  // gone. If nothing was saved, `valid` is false and no new attempt is due.
  return Cuts(op) && op.toolpath && (!WasSimulated(op) || (op.stockState->valid && !mop_HasStockState(op)));
}

// The flag counts only while the state's file exists and its id is current.
bool mop_HasClashed(const MopRecord &op) { return op.stockState->clashed && !mop_IsStockStateStale(op); }

CoordFrame mop_TurnedTable(const MachineRecord &machine, const MopRotateParams &rotation) {
  const double angle = (rotation.direction ? -rotation.angle : rotation.angle) * kRadiansPerDegree;
  const Matrix3 axes = bs_AxisAngleMatrix(std::cos(angle), std::sin(angle), machine.primaryAxis);
  // The origin is chosen so that the centre of the axis stays where it is. With the centre at (10,
  // 0, 0) and half a turn about Z, the turned centre is (-10, 0, 0) and the origin (20, 0, 0),
  // which together give (10, 0, 0) again.
  return {machine.primaryCentre - ToWorld(axes, machine.primaryCentre), axes};
}

Status mop_GetSetupFrame(const MachineRecord &machine, const MopRecord &op, CoordFrame &frame) {
  if (op.type == MopType::SetMcs && op.mcsFrame) {
    frame = *op.mcsFrame;
  } else if (op.type == MopType::RotateTable && op.rotation) {
    frame = mop_TurnedTable(machine, *op.rotation);
  } else {
    // Also the result for a set-up operation that lacks its block; `frame` is then left as it was.
    return Status::BadArgument;
  }
  return Status::Ok;
}

void mop_StampOutput(std::string_view outputPath, std::string_view dateText, const OperationSelection &operations) {
  for (MopRecord *op : operations) {
    // Cut like the name, with room for the closing zero: at most 256 bytes of path and 32 of date.
    op->outputPath = outputPath.substr(0, kMopOutputPathBytes - 1);
    op->postDate = dateText.substr(0, kMopDateBytes - 1);
  }
}

void mop_ForgetOutput(MopRecord &op) {
  op.outputPath.clear();
  op.postDate.clear();
}
