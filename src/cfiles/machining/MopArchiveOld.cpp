// Operations of versions 1 to 4. They were stored field by field, and each version added some to those before it.
#include "cfiles/machining/MopArchiveParts.h"

namespace {

// The order counts: Since compares layouts by age, and Skip uses them as indexes from 0 into the
// Spare tables.
enum class Layout { V1, V2, V3, V4 };
using enum Layout;

// Compares exactly, so 2.2 or 3.5 has no layout. Anything below 2, zero and negative numbers too,
// counts as V1, and 2.5, 2.54 and 3 share one layout.
std::optional<Layout> LayoutOf(double version) {
  if (version < 2) return V1;
  if (version == 2) return V2;
  if (version == 2.5 || version == 2.54 || version == 3) return V3;
  return version == 4 ? std::optional(V4) : std::nullopt;
}

// The spare bytes behind each block, by layout.
using Spare = std::array<int, 4>;
// With doubles of 8 bytes and integers of 4, V2 skips 10 * 8 + 9 * 4 = 116 bytes, V3 36 and V4 88.
// A wrong size here would shift everything that is read after the block.
constexpr Spare kCutSpare = {0, mop_SpareBytes(10, 9), mop_SpareBytes(0, 9), mop_SpareBytes(0, 22)};
constexpr Spare kSpareInsideCut = {0, 0, mop_SpareBytes(10, 0), mop_SpareBytes(20, 0)};
// V3 has two doubles fewer than V2, the room that helixRadius and rampHeight take up in
// ReadEntryExit.
constexpr Spare kEntryExitSpare = {0, mop_SpareBytes(10, 10), mop_SpareBytes(8, 10), mop_SpareBytes(21, 24)};
// The zeros for V1 and V2 are not used: ReadCutting reads hole blocks from V3 on.
constexpr Spare kHoleSpare = {0, 0, mop_SpareBytes(10, 9), kMopSpareBytes};
constexpr Spare kHoleAuxSpare = {0, 0, mop_SpareBytes(10, 10), kMopSpareBytes};
constexpr Spare kClearanceSpare = {0, mop_SpareBytes(5, 5), mop_SpareBytes(5, 5), kMopSpareBytes};
constexpr Spare kFeedsSpare = {0, mop_SpareBytes(10, 10), mop_SpareBytes(10, 10), kMopSpareBytes};
constexpr int kRotationSpareV3 = mop_SpareBytes(5, 5);

enum class BlockKind : std::int32_t { Strategy = 1, Hole = 2 };

// Reads operations one after another from the current position of the file. It holds references,
// so the file, the tool list and the regions must outlive it.
struct OldReader {
  Layout layout;
  bool metric;
  InputFile &file;
  const ToolList &tools;
  const MopRegions &regions;

  Status ReadOp(Toolpaths toolpaths, MopRecord &op);

 private:
  // The fields that a layout has from `first` on.
  template <class... Field>
  Status Since(Layout first, Field &...fields) {
    // For an older layout the file doesn't move and the fields keep the values they had, which is
    // how defaults survive.
    return layout >= first ? archive_ReadAll(file, fields...) : Status::Ok;
  }
  Status Skip(const Spare &spare) { return archive_Skip(spare[static_cast<int>(layout)], file); }

  Status ReadCutting(MopRecord &op);
  Status ReadCut(MopCutParams &cut);
  Status ReadCutEnd(MopCutParams &cut);
  Status ReadEntryExit(MopEntryExitParams &block);
  Status ReadHoles(MopHoleParams &hole, MopHoleAuxParams &aux);
  Status ReadClearance(MopClearanceParams &block);
  Status ReadFeeds(MopFeedsSpeeds &feeds);
  Status ReadRegions(MopRecord &op);
};

// The runs follow the order in the file. Fields that V2 added lie between those of V1, so the
// calls can't be merged or reordered.
Status OldReader::ReadCut(MopCutParams &cut) {
  // Has to come before the reads, or it would overwrite them. V1 and V2 keep the values that a new
  // MopCutParams starts with.
  if (layout >= V3) mop_InitParams(metric, cut);
  // samplingFactor is read for the older layouts too, because its bytes must be passed; the next
  // line then replaces it by 1.
  QX_TRY(Since(V1, cut.id, cut.intol, cut.outtol, cut.stock, cut.cutDirection, cut.samplingFactor));
  if (layout < V4) cut.samplingFactor = 1;  // the field meant something else
  QX_TRY(Since(V1, cut.finishStepoverMode, cut.cutSide, cut.stepoverMode, cut.stepoverDistance, cut.stepoverPercent,
               cut.passCount, cut.cutAngle));
  QX_TRY(Since(V2, cut.spare168, cut.spare172));
  QX_TRY(Since(V1, cut.flatAngle, cut.steepAngle));
  QX_TRY(Since(V2, cut.steepOption));
  QX_TRY(Since(V1, cut.spare196, cut.spare200, cut.maxIncludedAngle, cut.spare216, cut.refToolDiameter, cut.restOverlap,
               cut.finishStock));
  QX_TRY(Since(V2, cut.pattern, cut.totalDepth, cut.cutBothSides));
  QX_TRY(Since(V1, cut.stepdownMode, cut.roughStepdown, cut.finishStepdown, cut.stepdownCount, cut.useGivenZ,
               cut.givenZ, cut.useBottomZ, cut.bottomZ, cut.cutAtRegionHeights, cut.patternOption));
  QX_TRY(Since(V2, cut.regionFirst));
  return ReadCutEnd(cut);
}

Status OldReader::ReadCutEnd(MopCutParams &cut) {
  QX_TRY(Since(V4, cut.optimizeBetweenLevels, cut.largestRoundedAngle, cut.cornerValue1, cut.smallestRoundedAngle,
               cut.arcMinLength, cut.arcMaxRadius, cut.arcFitTolerance, cut.finishDepth, cut.roughDepth,
               cut.threadStartAngle, cut.spare760, cut.cornerRounding, cut.arcFitFlags, cut.orderPasses,
               cut.finishStepoverPercent, cut.finishStepoverDistance, cut.holeDepth, cut.holeDiameter,
               cut.scallopHeight));
  // V4 has no field for this value, so 0 replaces what mop_InitParams may have set.
  if (layout == V4) cut.cornerValue2 = 0;
  // This gap lies in the middle of the block: in V4 before splitCuts, in V3 before the place of
  // the reference tool.
  QX_TRY(Skip(kSpareInsideCut));
  QX_TRY(Since(V4, cut.splitCuts, cut.cutOutput));
  // V3 names the reference tool by its place in the tool list, while the parameter holds the
  // tool's id. A place without a tool gives 0.
  if (layout == V3) {
    std::int32_t place = 0;
    QX_TRY(archive_Read(place, file));
    const ToolEntry *tool = bslist_GetAt(tools, place);
    cut.referenceTool = tool ? Tool_Record(*tool).id : 0;
  }
  return Skip(kCutSpare);
}

Status OldReader::ReadEntryExit(MopEntryExitParams &block) {
  QX_TRY(Since(V1, block.id, block.engageKind, block.relinkEngageLength, block.engageRampLength, block.engageRampAngle,
               block.engageArcRadius, block.retractKind, block.relinkRetractLength, block.retractRampLength,
               block.retractRampAngle, block.retractArcRadius, block.inMaterialEntryType,
               block.verticalApproachDistance, block.rampDistance, block.rampAngleDeg, block.inMaterialExitType,
               block.verticalApproachCopy, block.inMaterialExitLength, block.inMaterialExitAngle, block.inAirType,
               block.extension, block.inAirApproachDistance, block.inAirTypeCopy, block.extensionCopy,
               block.inAirApproachCopy, block.engageSideLineLength, block.engageSideArcRadius,
               block.retractSideLineLength, block.retractSideArcRadius, block.linkMode));
  QX_TRY(Since(V3, block.helixRadius, block.rampHeight));
  QX_TRY(Since(V4, block.ownStarts, block.leadsOnEveryLevel, block.linkClearance, block.rampByPitch, block.rampAngle,
               block.rampPitch, block.helixDiameter));
  return Skip(kEntryExitSpare);
}

// Two blocks in a row, with spare bytes behind each. No field depends on the layout, since V3 and
// V4 store the same ones.
Status OldReader::ReadHoles(MopHoleParams &hole, MopHoleAuxParams &aux) {
  QX_TRY(archive_ReadAll(file, hole.id, hole.cycleType, hole.drillDepth, hole.dwellMode, hole.dwellTime,
                         hole.dwellRevolutions, hole.drillCycle, hole.countersinkDiameter, hole.stepIncrement,
                         hole.tapCycle, hole.boreCycle, hole.shiftDistance, hole.shiftOn));
  QX_TRY(Skip(kHoleSpare));
  QX_TRY(archive_ReadAll(file, aux.id, aux.retractMode, aux.approachDistance, aux.skimDistance));
  return Skip(kHoleAuxSpare);
}

Status OldReader::ReadClearance(MopClearanceParams &block) {
  QX_TRY(archive_ReadAll(file, block.id, block.clearanceMode, block.spare8, block.clearanceZ, block.partOffset,
                         block.stockOffset, block.partTop, block.stockTop));
  return Skip(kClearanceSpare);
}

Status OldReader::ReadFeeds(MopFeedsSpeeds &feeds) {
  QX_TRY(archive_ReadAll(file, feeds.id, feeds.surfaceSpeed));
  // The texts are read as raw bytes over their full size, so the sizes of these arrays are part of
  // the file format.
  QX_TRY(file.Read(feeds.text16, sizeof feeds.text16));
  QX_TRY(archive_Read(feeds.feedPerTooth, file));
  QX_TRY(file.Read(feeds.text56, sizeof feeds.text56));
  QX_TRY(archive_ReadAll(file, feeds.cutFeed, feeds.spindleSpeed, feeds.retractFactor, feeds.retractFeed,
                         feeds.engageFactor, feeds.engageFeed, feeds.transferFactor, feeds.transferFeed,
                         feeds.transferAtRapid, feeds.spare184));
  QX_TRY(file.Read(feeds.text192, sizeof feeds.text192));
  QX_TRY(archive_ReadAll(file, feeds.spare224, feeds.spare232, feeds.spare240));
  return Skip(kFeedsSpare);
}

// Turns places into regions, in the order stored. With three regions, the places 0, 5 and 2 give
// the first and the third; a place that occurs twice gives its region twice.
Status OldReader::ReadRegions(MopRecord &op) {
  std::vector<std::int32_t> places;
  QX_TRY(mop_ReadRegions(file, places, op));
  for (const std::int32_t place : places) {
    if (place >= 0 && place < std::ssize(regions)) op.regions->traces.push_back(regions[place]);
  }
  return Status::Ok;
}

Status OldReader::ReadCutting(MopRecord &op) {
  std::int32_t toolPlace = 0;
  // V1 and V2 store no kind, so this start value sends them to the strategy blocks.
  BlockKind kind = BlockKind::Strategy;
  QX_TRY(Since(V1, toolPlace, op.toolStamp));
  QX_TRY(Since(V3, kind));
  // Null if the list has no tool at this place; the operation is still read to its end.
  op.tool = bslist_GetAt(tools, toolPlace);
  // Any other kind has neither block, and reading goes on with the clearance.
  if (kind == BlockKind::Strategy) {
    QX_TRY(ReadCut(op.strategy.emplace().cut));
    QX_TRY(ReadEntryExit(op.strategy->entryExit));
  } else if (kind == BlockKind::Hole) {
    QX_TRY(ReadHoles(op.hole.emplace(), op.holeAux.emplace()));
  }
  QX_TRY(ReadClearance(op.clearance.emplace()));
  QX_TRY(ReadFeeds(op.feeds.emplace()));
  return ReadRegions(op);
}

Status OldReader::ReadOp(Toolpaths toolpaths, MopRecord &op) {
  QX_TRY(mop_ReadIdentity(file, op));
  if (layout == V4) QX_TRY(archive_ReadText(op.comment, kMopCommentBytes, file));
  // The category follows from the type that mop_ReadIdentity has just read. In V1 and V2 an
  // operation is read as milling whatever its type.
  const MopCategory category = layout < V3 ? MopCategory::Milling : mop_GetCategory(op);
  if (category == MopCategory::Setup && layout == V4) {
    QX_TRY(mop_ReadSetup(file, op));
  } else if (category == MopCategory::Setup) {
    QX_TRY(mop_ReadRotation(file, op));
    // mop_ReadSetup skips its own spare bytes, but mop_ReadRotation leaves them to the caller: 5 *
    // 8 + 5 * 4 = 60 here.
    QX_TRY(archive_Skip(kRotationSpareV3, file));
  } else if (category != MopCategory::Unknown) {
    QX_TRY(ReadCutting(op));
  }
  // An operation of unknown category has nothing between its identity, with the comment in V4, and
  // this tail.
  return mop_ReadToolpathTail(file, toolpaths, op);
}

}  // namespace

Status mop_ReadOpList(double version, bool metric, InputFile &file, Toolpaths toolpaths, const ToolList &tools,
                      const TraceList &regions, OperationRing &ring, MopFilter filter) {
  const std::optional<Layout> layout = LayoutOf(version);
  // Returns before anything is read, so the file and the ring stay as they were.
  if (!layout) return Status::UnknownArchiveVersion;
  const MopRegions traces = mop_RegionsOf(regions);
  OldReader reader{*layout, metric, file, tools, traces};
  std::int32_t count = 0;
  QX_TRY(archive_Read(count, file));
  // The ring is emptied once the count is known; if the count can't be read, it keeps its old
  // contents. A count of zero or less leaves it empty and gives Ok.
  ring = {};
  for (; count > 0; --count) {
    Owned<MopRecord> op = MakeOwned<MopRecord>();
    QX_TRY(reader.ReadOp(toolpaths, *op));
    // Filtering has to wait until here: a record doesn't tell its length, so the next one is found
    // by reading this one in full. A filter with an empty list keeps nothing, unlike no filter.
    if (!filter || std::count(filter->begin(), filter->end(), op->type) > 0) ring_Append(ring, std::move(op));
  }
  return Status::Ok;
}
