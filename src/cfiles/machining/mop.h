// The machining operation: its names, its tool, its own copies of the parameter blocks, its regions and its toolpath.
//
// The operation and each of its parts carry an object id. Setting an operation stamps them all with one new id, and
// whoever changes a part later gives that part a newer one: so the ids tell whether the toolpath is out of date.
// MopArchive.h stores operations, MopProgram.h writes programs from them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "cfiles/base/containers/array.h"
#include "cfiles/machining/MopParams.h"
#include "cfiles/machining/StockStateFile.h"
#include "cfiles/trace/trace.h"

struct ClsToolpath;
struct MachineRecord;
struct ToolEntry;

enum class MopCategory { Unknown = -1, Milling = 1, HoleMaking = 2, Setup = 3 };

// Curves of the geometry database, which owns them.
using MopRegions = std::vector<Trace *>;
MopRegions mop_RegionsOf(const TraceList &list);

struct MopRegionList {
  ObjectId id = 0;
  MopRegions traces;
  int lost = 0;  // that were deleted since the toolpath was made, or stayed behind in another part
};

struct MopStrategy {
  MopEntryExitParams entryExit;
  MopCutParams cut;
};

// The widths of the texts in a part file, closing zero included.
inline constexpr int kMopNameBytes = 259, kMopCommentBytes = 1025, kMopOutputPathBytes = 257, kMopDateBytes = 33;

// A bit of MopBlocks::placeOnStock, beside the place itself: the zero was set to the part's box, and stays there
// whatever stock the part gets.
inline constexpr std::int32_t kZeroOfPart = 0x20;

// The blocks of an operation. Those that its type has no use for are absent.
struct MopBlocks {
  std::optional<MopStrategy> strategy;  // milling
  std::optional<MopHoleParams> hole;    // hole making
  std::optional<MopHoleAuxParams> holeAux;
  std::optional<MopClearanceParams> clearance;  // both
  std::optional<MopFeedsSpeeds> feeds;
  std::optional<MopRegionList> regions;
  std::optional<MopRotateParams> rotation;  // RotateTable
  std::optional<MopMcsFrame> mcsFrame;      // SetMcs
  std::int32_t placeOnStock = 0;            // of its zero, when that was last noted (StockZeros.h); 0 for none
  std::int32_t placeOnPart = 0;             // likewise, on the box of the solid part to which it was set
  CutsBefore cutsBefore = CutsBefore::Unknown;
};

struct MopRecord;
// Deletes the file of its stock state too.
void mop_FreeOp(MopRecord *&op);

struct MopRecord : MopBlocks {
  static constexpr auto kFree = &mop_FreeOp;
  MopRecord();
  ~MopRecord();

  const ObjectId birth = NextObjectId();  // its address may become another's
  ObjectId id = 0;
  std::string name;  // the texts are code page 1252
  std::string partNumber;
  MopType type = MopType::None;
  std::string comment;
  ToolEntry *tool = nullptr;           // the tool list's; null in a set-up operation
  ObjectId toolStamp = 0;              // when the tool was chosen
  Owned<StockStateFile> stockState;    // what the operation leaves; never null
  Owned<ClsToolpath> toolpath;         // null until it is generated
  Owned<ElemArray<double>> cutLevels;  // given by a batch job, else null; not stored
  std::string outputPath;              // of the last post run; UTF-8
  std::string postDate;
};

// The operations of a part, in machining order; and some of them, borrowed, to be posted or simulated.
using OperationRing = Ring<Owned<MopRecord>>;
using OperationSelection = Ring<MopRecord *>;
OperationSelection mop_SelectAll(const OperationRing &ring);

MopCategory mop_GetCategory(MopType type);
inline MopCategory mop_GetCategory(const MopRecord &op) { return mop_GetCategory(op.type); }
bool mop_IsFourthAxis(const MopRecord &op);

// The operation's name for messages, in UTF-8. The blank at the end of some names is left out.
std::string mop_NameInMessages(const MopRecord &op);

// Setting an operation. A null `op` is created with this type and name; an operation that exists keeps both and is
// updated.
//
// The arguments are copied. A null block or toolpath leaves the old one as it is; a new operation gets zeros, and no
// toolpath. Null regions mean no regions. The stock state is dropped. All ids are renewed, except the feeds' and that
// of a toolpath that was not given: such a toolpath is thereby out of date.

void mop_SetMillOp(MopType type, std::string_view name, ToolEntry *tool, const MopCutParams *cut,
                   const MopEntryExitParams *entryExit, const MopClearanceParams *clearance,
                   const MopFeedsSpeeds *feeds, const MopRegions *regions, const ClsToolpath *toolpath,
                   Owned<MopRecord> &op);
void mop_SetHoleOp(MopType type, std::string_view name, ToolEntry *tool, const MopHoleParams *hole,
                   const MopHoleAuxParams *holeAux, const MopClearanceParams *clearance, const MopFeedsSpeeds *feeds,
                   const MopRegions *regions, const ClsToolpath *toolpath, Owned<MopRecord> &op);
void mop_SetTableRotateOp(std::string_view name, const MopRotateParams &rotation, const ClsToolpath *toolpath,
                          Owned<MopRecord> &op);
void mop_SetMcsOp(std::string_view name, const MopMcsFrame &frame, Owned<MopRecord> &op);

// Replaces the regions; their list gets a new id.
void mop_SetRegions(MopRecord &op, MopRegions regions);

// Copies the operation, with its ids and the toolpath's. Part number, comment, stock state and the stamps of the post
// run are left out.
Owned<MopRecord> mop_CopyOp(const MopRecord &op);

// Gives one new id to the operation, its toolpath, tool stamp, regions and all blocks but those of holes and rotation.
void mop_RenewIds(MopRecord &op);
void mop_RenewRingIds(OperationRing &ring);

// The bits of mop_GetOutdatedParts.
inline constexpr unsigned kMopToolChanged = 0x01;       // or missing
inline constexpr unsigned kMopParamsChanged = 0x02;     // the cut, hole or rotation block
inline constexpr unsigned kMopEntryExitChanged = 0x04;  // or the auxiliary hole block
inline constexpr unsigned kMopClearanceChanged = 0x08;
inline constexpr unsigned kMopFeedsChanged = 0x10;
inline constexpr unsigned kMopRegionsChanged = 0x20;
inline constexpr unsigned kMopToolpathOutdated = 0x40;  // or missing

// What has changed since the operation was set; 0 when its toolpath is good. A toolpath that is newer than its
// operation was edited by hand, and is good, too.
unsigned mop_GetOutdatedParts(const MopRecord &op);

// Whether the toolpath has edits that no computation gives back. It may be out of date as well.
bool mop_IsEditedByHand(const MopRecord &op);
// Call this with every edit by hand. A toolpath that was out of date stays out of date.
void mop_NoteEditByHand(MopRecord &op);

// The newest id among the operation, its blocks, regions, toolpath and tool.
ObjectId mop_GetNewestId(const MopRecord &op);
// The newest id among all that the operations own; -1 for none. After loading, the id counter is raised past it.
ObjectId mop_GetMaxId(const OperationRing &ring);

bool mop_HasStockState(const MopRecord &op);
// Whether the stock state is missing, or older than the operation, its toolpath or its tool. True also without a
// toolpath.
bool mop_IsStockStateStale(const MopRecord &op);
// Whether the operation has a toolpath that was never cut into the stock, or has changed since. A toolpath that
// couldn't be simulated isn't tried again.
bool mop_AwaitsSimulation(const MopRecord &op);
// Whether the tool clashed in the operation's last simulation; false when that is out of date.
bool mop_HasClashed(const MopRecord &op);

// The frame in which the part is machined after the table has turned.
CoordFrame mop_TurnedTable(const MachineRecord &machine, const MopRotateParams &rotation);
// The frame that a set-up operation leaves for those after it; BadArgument for any other.
Status mop_GetSetupFrame(const MachineRecord &machine, const MopRecord &op, CoordFrame &frame);

// Notes where and when the operations were posted.
void mop_StampOutput(std::string_view outputPath, std::string_view dateText, const OperationSelection &operations);
// Forgets where and when the operation was posted. Call this when it comes into another part, which has not posted it
// yet.
void mop_ForgetOutput(MopRecord &op);
