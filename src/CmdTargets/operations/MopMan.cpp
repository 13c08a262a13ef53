/*
 * Makes, edits, regenerates and simulates the operations of a part. DefineOperation and
 * EditOperation fill a MopDraft, RunSheet shows it, Confirm has it computed, and Commit moves it
 * into the ring. A modeless sheet comes back through TakeRequest, which first brings the draft up
 * to date. Refresh and Recompute use the same Compute and Commit without a sheet, and the runs
 * over several operations are built on them. Because the computation works on the draft, one that
 * fails leaves the operation with its old blocks and toolpath.
 */
#include "CmdTargets/operations/MopMan.h"

#include "CmdTargets/operations/CutSides.h"
#include "CmdTargets/operations/DrillFeeds.h"
#include "CmdTargets/operations/LastHoles.h"
#include "CmdTargets/operations/LeftoverFeeds.h"
#include "CmdTargets/operations/NoToolpath.h"
#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/ReferenceCut.h"
#include "CmdTargets/operations/SharedDepths.h"
#include "CmdTargets/operations/StrayLeads.h"
#include "CmdTargets/operations/TypedTop.h"
#include "CmdTargets/part/StockZeros.h"
#include "CmdTargets/part/refusals.h"
#include "CmdTargets/part/report.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/edit/clstransform.h"

namespace {

bool Cuts(const MopRecord &op) { return mop_GetCategory(op) != MopCategory::Setup; }

// Called at the start of the commands that open a sheet, take its answer, or regenerate or
// simulate on request. Recompute and RecomputeAll don't call it, so their callers have to see to
// that.
Status CheckIdle() {
  if (!appsup_IsBusy()) return Status::Ok;
  return Refuse({62050, "Toolpath generation currently in progress.   Please try again after completion."});
}

// Drafts.

// What a new operation takes from the part and not from its sheet.
void TakeCurrentValues(PartModel &part, MopRecord &record) {
  // A setup gets no tool, clearance or feeds, so code further on has to test these for null before
  // it uses them.
  if (!Cuts(record)) return;
  record.tool = part.currentTool;
  record.clearance = part.GetDefaults().ClearanceFor(record.type);
  record.feeds = part.GetDefaults().feeds;
}

void SuitTool(const PartModel &part, MopRecord &record) {
  StepWidths lastWidths = part.setup.sheets.WidthsOf(record.type, part.GetUnitMode());
  // For a drilling, the hole and the step widths come from the last drilling with this very tool;
  // other types take the widths last used for the type. The tool is dereferenced, so the caller
  // must have checked that there is one.
  if (record.type == MopType::Drilling) {
    const LastDrilling last = part.setup.sheets.DrillingWith(*record.tool, part.GetUnitMode());
    record.hole = last.hole;
    lastWidths = last.width;
  }
  defaults_SuitTool(*record.tool, lastWidths, record.type, record);
}

// Gives the draft the operation whose rest it cuts. A horizontal re-roughing with nothing before it becomes a roughing.
void SetReference(MopRecord *previous, MopDraft &draft) {
  if (rules_Find(draft.record.type)->cutsRest) draft.reference = previous;
  // From here on the type of the draft can differ from the one that was asked for. RunSheet and
  // Recompute therefore look up the rules by the type in the record.
  if (!previous && draft.record.type == MopType::HorizontalReRoughing) draft.record.type = MopType::HorizontalRoughing;
}

// The toolpath is left behind on purpose: in a draft, a toolpath means that one was computed from
// its present values, and TakeOver relies on that.
void CopyOperation(MopRecord &op, const PartModel &part, MopDraft &draft) {
  MopRecord &record = draft.record;
  static_cast<MopBlocks &>(record) = op;
  record.type = op.type;
  record.name = op.name;
  record.tool = op.tool;
  // The levels get an array of their own, so that a change in the draft doesn't reach the
  // operation in the ring.
  if (op.cutLevels) record.cutLevels = MakeOwned<ElemArray<double>>(array_Copy(*op.cutLevels));
  draft.edited = &op;
  draft.units = part.GetUnitMode();
  SetReference(part.FindPreviousOperation(op), draft);
}

// The pointers lead into the blocks of the draft, and a block that is absent gives null. The
// request carries the shared pointer too, which keeps those blocks alive while a modeless sheet is
// open.
MopSheetRequest RequestFor(const std::shared_ptr<MopDraft> &draft) {
  MopRecord &record = draft->record;
  const auto addressOf = [](auto &block) { return block ? &*block : nullptr; };
  return {.commandId = mopman_GetCommandId(record.type),
          .name = draft->edited ? "" : rules_DefaultName(record),
          .cutParams = record.strategy ? &record.strategy->cut : nullptr,
          .entryExitParams = record.strategy ? &record.strategy->entryExit : nullptr,
          .context = {addressOf(record.clearance), addressOf(record.feeds), addressOf(record.regions), draft->edited},
          .draft = draft};
}

// Takes over what the user may have changed while a modeless sheet was open: tool, feeds and curves.
void CatchUp(PartModel &part, MopDraft &draft) {
  MopRecord &record = draft.record;
  if (record.type == MopType::SetMcs) record.mcsFrame = part.csysMan.GetMcs().frame;
  if (const MopRecord *op = draft.edited) {
    // Name, tool, clearance, feeds and regions come from the operation in the ring, which may have
    // been changed elsewhere in the meantime. The strategy stays as the sheet has left it.
    std::tie(record.name, record.tool) = std::tie(op->name, op->tool);
    std::tie(record.clearance, record.feeds, record.regions) = std::tie(op->clearance, op->feeds, op->regions);
    return;
  }
  TakeCurrentValues(part, record);
  if (!record.regions) return;
  // The list of traces is emptied first and refilled with the curves that are still found, so a
  // curve deleted while the sheet was open drops out.
  const ObjectList stillThere = part.database.FindCurvesByTraces(std::exchange(record.regions->traces, {}));
  for (const MGraphic *curve : stillThere) record.regions->traces.push_back(curve->GetTrace());
}

// What a computation needs besides the blocks.

Status MakeBoxStock(PartModel &part) {
  std::string path;
  Owned<StockRecord> stock;
  // The file name must be there before the stock is created, which the order of the two tests
  // ensures. If either fails, the part keeps the stock state it had.
  if (MakeStockFileName(path) != Status::Ok ||
      stock_Create(part.IsMetric(), StockKind::PartBox, part.GetGeometryBoundingBox(), {}, {}, {}, {}, {}, path,
                   stock) != Status::Ok) {
    return Refuse(kNoStock);
  }
  part.simulation.SetStock(std::move(stock));
  zeros_FollowStock(part);
  return Status::Ok;
}

// Simulates the stock that `reference` leaves, unless that was done. BadArgument if there is none afterwards.
Status SimulateRest(MopRecord &reference, PartModel &part) {
  if (!reference.toolpath) {
    return Refuse({0, "The previous operation has no toolpath.  Please generate it first."});
  }
  if (part.simulation.HasStockAfter(reference)) return Status::Ok;
  if (!appsup_Ask(
          {62282,
           "Simulation model for previous operation is necessary before proceeding.  Do you want to create it?"})) {
    // Compute hands this status on, so answering No ends the computation of the operation that
    // needs the rest.
    return Status::BadArgument;
  }
  QX_TRY(part.simulation.SimulateOperation(reference, Repaint::No));
  part.simulation.TellClashes();
  // Tested although the simulation returned Ok, because Compute passes the stock state of the
  // reference to the workbench.
  if (mop_HasStockState(reference)) return Status::Ok;
  return Refuse({0, "The previous operation has left no simulated stock.  Please generate it first."});
}

// Sets the top and bottom levels to the extent of the part, except where the user has given them.
// With a box from -20 to 5 the levels become 5 and -20; if useGivenZ is set with a top of 3, the
// top stays 3. The box is measured in the operation's own frame if that is a local one.
void FollowPart(const CoordFrame &frame, const PartModel &part, MopCutParams &cut) {
  const BoundingBox box = part.database.ComputeBoundingBox(kAllObjects, part_IsLocalFrame(frame) ? &frame : nullptr);
  if (!cut.useGivenZ) cut.givenZ = box.max.z;
  if (!cut.useBottomZ) cut.bottomZ = box.min.z;
}

// Whether the operation asks for arcs in the plane of this circle. Such arcs stay, whatever the preference says.
bool IsInFittedPlane(const ClsCircle &circle, std::int32_t planes) {
  // The cross product vanishes for parallel and for opposite vectors, so a circle with the axis
  // (0, 0, -1) lies in the XY plane just like one with (0, 0, 1).
  const auto isAlong = [&](const Vec3 &normal) { return Length(Cross(circle.axis, normal)) <= kPointTolerance; };
  return ((planes & kFitArcsInXY) && isAlong(kAxisZ)) || ((planes & kFitArcsInXZ) && isAlong(kAxisY)) ||
         ((planes & kFitArcsInYZ) && isAlong(kAxisX));
}

// Turns arcs into lines, and the tip into the centre of the tool's round end, as the settings ask. Call it only once
// for a toolpath: each call shifts it.
Status FinishToolpath(const Settings &settings, MopRecord &op) {
  const MopCutParams &cut = op.strategy->cut;
  if (!(settings.outputLinearizedArcs & kKeepArcs)) {
    // Without an inner tolerance, half of the outer one is used: an intol of 0 and an outtol of
    // 0.04 give 0.02.
    const double tolerance = cut.intol > kZeroTolerance ? cut.intol : (cut.intol + cut.outtol) / 2;
    const auto isLinear = [&](const ClsCircle &circle) { return !IsInFittedPlane(circle, cut.arcFitFlags); };
    QX_TRY(cls_StrokeCirclesIf(isLinear, tolerance, *op.toolpath));
  }
  if (settings.programmedPoint == ProgrammedPoint::ToolCentre && op.tool->mill) {
    cls_ShiftByCornerRadius(false, *op.tool->mill, *op.toolpath);
  }
  return Status::Ok;
}

// Gives the operation the blocks and the tool of `record`, and its toolpath. If none was computed, the old toolpath
// stays, and is out of date. The feeds of an edited operation keep their id, which tells whether the next operation
// still has the same feeds.
void TakeOver(MopRecord &record, MopRecord &op) {
  // Both are worked out before the blocks are assigned and the toolpath is moved, since afterwards
  // neither record tells what the operation had before.
  const bool keepsToolpath = op.toolpath && !record.toolpath, keepsFeeds = op.feeds && record.feeds;
  const ObjectId keptId = keepsToolpath ? op.toolpath->id : 0;
  static_cast<MopBlocks &>(op) = record;
  op.tool = record.tool;
  if (record.toolpath) {
    op.toolpath = std::move(record.toolpath);
    // The new toolpath was made from the curves that are left, so those lost earlier no longer
    // count against it.
    if (op.regions) op.regions->lost = 0;
  }
  mop_RenewIds(op);
  // New ids mark blocks and toolpath as belonging together. An old toolpath gets its former id
  // back, or it would pass for one made with the new values.
  if (keepsToolpath) op.toolpath->id = keptId;
  if (keepsFeeds) op.feeds->id = record.feeds->id;
}

}  // namespace

MopType mopman_GetOperationType(int commandId) {
  const auto found = std::ranges::find(rules_All(), commandId, &OperationRules::command);
  return found == rules_All().end() ? MopType::None : found->type;
}

int mopman_GetCommandId(MopType type) { return rules_Find(type) ? rules_Find(type)->command : 0; }

// Setting the MCS needs no strategy because Compute has nothing to do for it; the other types need
// both rules and a strategy.
bool mopman_IsAvailable(MopType type) { return rules_Find(type) && (type == MopType::SetMcs || operations_Find(type)); }

// Changed feeds count only for holes: their cycles hold feed and dwell, but a milling toolpath only names the kind of
// each move.
unsigned mopman_OutdatedPartsOfToolpath(const MopRecord &op) {
  // If nothing but the feeds has changed, a milling gives 0 here and a drilling gives
  // kMopFeedsChanged.
  return mop_GetOutdatedParts(op) & ~(op.hole ? 0 : kMopFeedsChanged);
}

// With a sheet.

MopRecord *CMopMan::GetReferenceOperation() const {
  // If the last operation is a setup, the search goes on from there with FindPreviousOperation.
  // The result is null when nothing comes before the new operation.
  MopRecord *last = part.GetOperationBeforeNew();
  return !last || Cuts(*last) ? last : part.FindPreviousOperation(*last);
}

Status CMopMan::DefineOperation(MopType type, const OperationSheet &sheet) {
  QX_TRY(CheckIdle());
  if (!mopman_IsAvailable(type)) return appsup_ReportError(Status::Unsupported);
  const auto draft = std::make_shared<MopDraft>();
  MopRecord &record = draft->record;
  draft->units = part.GetUnitMode();
  static_cast<MopBlocks &>(record) = part.setup.sheets.Get(type, draft->units);
  record.type = type;
  // Has to come before the current values and the tool are filled in, because clearance and step
  // widths are looked up by the type in the record. A re-roughing that has become a roughing thus
  // gets those of a roughing.
  SetReference(GetReferenceOperation(), *draft);
  TakeCurrentValues(part, record);
  if (Cuts(record)) record.regions = part.GetSelectedRegions();
  typedtop_DropOther(part, record);
  if (type == MopType::SetMcs) record.mcsFrame = part.csysMan.GetMcs().frame;
  // SuitTool dereferences the tool, and a setup has none.
  if (record.tool) SuitTool(part, record);
  if (record.strategy) job_ClearRoughing(part.GetOperationsBefore(nullptr), part.IsMetric(), record);
  if (type == MopType::ReMachining) reference_Propose(part, record);
  draft->sheet = sheet;
  return RunSheet(draft);
}

Status CMopMan::EditOperation(MopRecord &op, const OperationSheet &sheet) {
  QX_TRY(CheckIdle());
  if (!mopman_IsAvailable(op.type)) return appsup_ReportError(Status::Unsupported);
  // The tool of the operation becomes the current one of the part, and stays so even if the sheet
  // is cancelled.
  if (op.tool) part.currentTool = op.tool;
  const auto draft = std::make_shared<MopDraft>();
  CopyOperation(op, part, *draft);
  if (Cuts(op) && !op.tool) draft->record.tool = part.currentTool;  // the way to give it one again
  draft->sheet = sheet;
  return RunSheet(draft);
}

Status CMopMan::RunSheet(const std::shared_ptr<MopDraft> &draft) {
  MopRecord &record = draft->record;
  const OperationRules &rules = *rules_Find(record.type);
  QX_TRY(rules_CheckNeeds(rules, record, part, Occasion::Sheet));
  part.UpdateAllViews(HintErasePreview);
  // Kept between 0.1 and 1, so a preference of 0.02 acts as 0.1.
  if (rules.samplesPart) record.strategy->cut.samplingFactor = std::clamp(part.settings.partSamplingFactor, 0.1, 1.0);
  const auto knowsRest = [&] {
    // The reference can be dereferenced here, because SetReference turns a horizontal re-roughing
    // without one into a roughing.
    return record.type != MopType::HorizontalReRoughing || SimulateRest(*draft->reference, part) == Status::Ok;
  };
  // If the operation before has no toolpath yet, the sheet opens all the same and its values can
  // be saved. The rest is then asked for after the sheet, and just when Generate was chosen.
  const bool isPlannedAhead = draft->reference && !draft->reference->toolpath;
  bool canCompute = isPlannedAhead || knowsRest();
  const SheetOutcome outcome = draft->sheet(record.type, record, RequestFor(draft));
  if (isPlannedAhead && outcome == SheetOutcome::Generate) canCompute = knowsRest();
  if (outcome == SheetOutcome::Cancel) return Status::Aborted;
  // Open is no failure: the draft lives on in the request, and TakeRequest continues with it. If
  // the rest isn't known, Generate becomes Save, so that what was typed isn't lost.
  return outcome == SheetOutcome::Open ? Status::Ok : Confirm(draft, canCompute ? outcome : SheetOutcome::Save);
}

Status CMopMan::OnMopGenerate(const MopSheetRequest &request) { return TakeRequest(request, SheetOutcome::Generate); }
Status CMopMan::OnMopSave(const MopSheetRequest &request) { return TakeRequest(request, SheetOutcome::Save); }

Status CMopMan::TakeRequest(const MopSheetRequest &request, SheetOutcome outcome) {
  QX_TRY(CheckIdle());
  MopDraft &draft = *request.draft;
  // The draft holds a plain pointer, and the operation may have been deleted while the sheet was
  // open. This must be tested before CatchUp reads through it.
  if (draft.edited && !part.HasOperation(draft.edited)) return Refuse({0, "The operation no longer exists."});
  if (draft.units != part.GetUnitMode()) return appsup_ReportError(Status::UnitsMismatch);
  CatchUp(part, draft);
  // Checked a second time, because CatchUp may just have brought in another tool or dropped
  // curves.
  QX_TRY(rules_CheckNeeds(*rules_Find(draft.record.type), draft.record, part, Occasion::Sheet));
  return Confirm(request.draft, outcome);
}

namespace {

// Shows the doubts among the remarks, and asks whether to change the values. Yes must not be the answer that breaks a
// tool, because Enter gives it.
bool WantsOtherValues(const std::vector<Remark> &remarks) {
  std::vector<Remark> doubts;
  std::ranges::copy_if(remarks, std::back_inserter(doubts), &Remark::isDoubt);
  return !doubts.empty() && appsup_Ask({0, "%1\n\nGo back and change the values?", {remarks_Text(doubts)}});
}

std::string NamesOf(const auto &operations) {
  std::string names;
  for (const MopRecord *op : operations) names += (names.empty() ? "" : ", ") + mop_NameInMessages(*op);
  return names;
}

bool MayReplaceEdits(const std::vector<const MopRecord *> &edited) {
  return appsup_Ask({0, "These toolpaths were edited by hand: %1.  Replace them with new ones?", {NamesOf(edited)}});
}

// Works on an operation that already has its new depth, with `before` holding the old blocks. If a
// pocket went from 10 to 12, the operations still 10 deep along the same curves are listed, and
// Yes makes them 12 deep.
void OfferNewDepth(const MopBlocks &before, const MopRecord &edited, PartModel &part) {
  const std::vector<MopRecord *> others = depths_FindLeftBehind(before, edited, part);
  if (others.empty()) return;
  const double depth = depths_Of(edited);
  const UserText question{0,
                          "These operations are still %1 deep along the same curves: %2.  Make them %3 deep as well?",
                          {text_Format("%.6g", depths_Of(before)), NamesOf(others), text_Format("%.6g", depth)}};
  if (!appsup_Ask(question)) return;
  for (MopRecord *op : others) depths_Change(depth, *op, part);
  part.UpdateAllViews(HintOperationChanged);
}

// Whether the next new operation of this type starts from the values that were typed here. A new drilling starts from
// the last hole that was made.
bool IsTypedForNext(const MopDraft &draft) { return !draft.edited && draft.record.type != MopType::Drilling; }

void ShowOtherThanDoubts(std::vector<Remark> remarks) {
  std::erase_if(remarks, [](const Remark &remark) { return remark.isDoubt; });
  remarks_Show(remarks);
}

}  // namespace

Status CMopMan::Confirm(const std::shared_ptr<MopDraft> &confirmed, SheetOutcome outcome) {
  MopDraft &draft = *confirmed;
  MopRecord &record = draft.record;
  if (record.hole) record.hole->cycleType = record.type;
  record.placeOnStock &= kZeroOfPart;  // its zero is set anew
  if (!draft.edited) {
    // Remembered before the computation, so that the typed values are there for the next sheet
    // even if this operation fails.
    part.setup.sheets.Remember(draft.units, typedtop_ZeroOfNew(part), record);
    record.name = rules_DefaultName(record);
  }
  if (rules_Find(record.type)->makesStock && !part.GetStock()) QX_TRY(MakeBoxStock(part));
  if (record.clearance) part.GetClearanceExtents(draft.edited, *record.clearance);
  const bool replacesEdits = outcome == SheetOutcome::Generate && draft.edited && mop_IsEditedByHand(*draft.edited);
  // Answering No saves the new values but keeps the edited toolpath, which TakeOver then leaves
  // out of date.
  if (replacesEdits && !MayReplaceEdits({draft.edited})) outcome = SheetOutcome::Save;
  std::optional<MopFeedsSpeeds> feedsOfNext;
  if (outcome == SheetOutcome::Generate) {
    const Status status = Compute(draft);
    // A new operation that fails ends here, as its values were remembered above. An edited
    // operation or a new drilling goes back to its sheet instead, because a fresh sheet wouldn't
    // start from what was typed.
    if (status != Status::Ok && IsTypedForNext(draft)) return status;
    if (status != Status::Ok || WantsOtherValues(draft.remarks)) {
      // Without this, choosing Save in the sheet that follows would commit a toolpath made from
      // the earlier values.
      record.toolpath.reset();
      return RunSheet(confirmed);
    }
    if (!draft.edited) part.setup.sheets.AcceptTop(draft.units, typedtop_ZeroOfNew(part), record);
    if (!draft.edited) feedsOfNext = leftoverfeeds_Offer(part, record);
    if (feedsOfNext && record.hole) QX_TRY(Compute(draft));  // its cycles hold the feed
  }
  // Noted before Commit, which sets `draft.edited` for a new operation too. The old blocks are
  // copied here for the same reason: Commit overwrites them.
  const bool isEdit = draft.edited;
  const MopBlocks before = isEdit ? static_cast<const MopBlocks &>(*draft.edited) : MopBlocks();
  part.setup.sheets.RememberDrilling(draft.units, record, draft.edited);  // not before, for its depth may be given up
  Commit(draft);
  part.SetCurrentOperation(draft.edited);
  if (feedsOfNext) part.GetDefaults().feeds = *feedsOfNext;
  if (isEdit) part.UpdateAllViews(HintToolsEdited);
  part.UpdateAllViews(HintRepaint);
  // The doubts were already put to the user by WantsOtherValues, so the other remarks are what is
  // left to show.
  ShowOtherThanDoubts(draft.remarks);
  if (isEdit) OfferNewDepth(before, *draft.edited, part);
  return Status::Ok;
}

// Computing.

namespace {

void RemarkLostCurves(const MopRecord &record) {
  if (!record.regions || record.regions->lost == 0) return;
  remarks_Add({0, "Curves of this operation that no longer exist: %1.", {std::to_string(record.regions->lost)}});
}

// Adds remarks on how the operation fits the other curves of its sheet, and does nothing if there
// are no such curves. Engravings get a check of their own; operations that run on the curves get
// the note on stray leads but not the doubts about passes and sides.
void NoteRestOfSheet(const MopRecord &record, const MopRecord *edited, const PartModel &part) {
  std::optional<SheetCurves> curves = sheet_CurvesOf(record, edited, part);
  if (!curves) return;
  if (record.type == MopType::Engraving) {
    if (part.GetSurfaceCount() > 0) leads_DropSpared(record, curves->others);
    return sides_DoubtCarving(record.strategy->cut.cutSide, *curves);
  }
  leads_NoteStray(record, *curves);
  if (path25_RunsOnCurves(record.strategy->cut)) return;
  leads_DoubtPasses(record, *curves);
  sides_Doubt(*curves);
}

}  // namespace

// Whether only the Stock keeps the tool out of the curves: tries the computation without it.
bool CMopMan::FitsWithoutStock(MopDraft &draft) {
  using enum MopType;
  constexpr MopType kBetweenCurves[] = {Facing,          Pocketing, AdvancedPocketing,
                                        PocketFinishing, Profiling, AdvancedProfiling};
  MopRecord &record = draft.record;
  // The type is tested first, since the strategy is dereferenced after it. With no Stock there is
  // nothing to leave out, and the trial is skipped.
  if (std::ranges::count(kBetweenCurves, record.type) == 0 || !(record.strategy->cut.stock > 0)) return false;
  // Takes in the remarks of the trial, which would otherwise mix with those of the real
  // computation.
  const RemarkCollector unheard;
  const MopCutParams typed = record.strategy->cut;
  record.strategy->cut.stock = record.strategy->cut.finishStock = 0;
  const Status status = status_Guard([&] {
    const CWaitCursorGuard wait;
    const Abortable busy;
    return workbench.Compute(draft.edited, nullptr, record);
  });
  // The trial ran on the draft itself, so both the typed values and the lack of a toolpath are
  // restored, whatever came of it. Compute still needs the typed Stock for its message.
  record.strategy->cut = typed;
  record.toolpath.reset();
  return status == Status::Ok;
}

// Computes the toolpath into the draft and leaves the operation in the ring alone. The remarks are
// kept in the draft on success; on failure they go into the report or give way to advice. Setting
// the MCS succeeds without a toolpath.
Status CMopMan::Compute(MopDraft &draft) {
  MopRecord &record = draft.record;
  if (record.type == MopType::SetMcs) return Status::Ok;
  const OperationRules &rules = *rules_Find(record.type);
  if (draft.reference) QX_TRY(SimulateRest(*draft.reference, part));
  RemarkCollector heard;
  const Status status = status_Guard([&] {
    const CWaitCursorGuard wait;
    const Abortable busy;
    if (appsup_CheckAbort()) return Status::Aborted;
    // Must come before the workbench, which computes from these levels.
    if (rules.levelsFollowPart) FollowPart(part.GetOperationMcs(draft.edited), part, record.strategy->cut);
    QX_TRY(workbench.Compute(draft.edited, draft.reference ? draft.reference->stockState.get() : nullptr, record));
    NoteRestOfSheet(record, draft.edited, part);
    if (!draft.edited) lastholes_DoubtDepth(record, part);
    if (!draft.edited && !leftoverfeeds_FindOwn(record, part)) drillfeeds_Doubt(record, part);
    if (!draft.edited) typedtop_DoubtOfLowerSide(record, part);
    RemarkLostCurves(record);
    // Comes last and once for each fresh toolpath, since a second call would shift it again. The
    // checks above thus see the toolpath before arcs are turned into lines.
    return rules.finished ? FinishToolpath(part.settings, record) : Status::Ok;
  });
  const bool isDoubted = std::ranges::any_of(heard.remarks, &Remark::isDoubt);
  // The trial costs a second computation, so it is made just when there is no toolpath and no
  // doubt has been raised that could explain it.
  const bool fitsWithoutStock = status == Status::NoToolpath && !isDoubted && FitsWithoutStock(draft);
  if (status != Status::Ok) part.UpdateAllViews(HintErasePreview);  // what was drawn of it so far
  if (fitsWithoutStock) {
    return report_Error(
        status,
        appsup_Text({0,
                     "The tool only has room without the Stock of %1.  Type a smaller Stock, or use a smaller tool.",
                     {text_Format("%.4g", record.strategy->cut.stock)}}));
  }
  // What the engine has said of a tool that gets nowhere tells more than any advice.
  const bool hasReason = status == Status::Unsupported || (status == Status::NoToolpath && !heard.remarks.empty());
  if (hasReason) return report_Error(status, remarks_Text(heard.remarks));
  if (status != Status::Ok)
    return report_Error(status, notoolpath_AdviceOn(status, record, part.GetSurfaceCount() > 0));
  draft.remarks = std::move(heard.remarks);
  return Status::Ok;
}

// Puts the draft into the part, as a new operation or into the one that was edited. Afterwards `draft.edited` is that
// operation.
void CMopMan::Commit(MopDraft &draft) {
  // For an edited operation, TakeOver moves the toolpath out of the draft between the Begin and
  // End calls. The part is told beforehand which record holds the toolpath to come: the draft if
  // one was computed, otherwise the operation itself.
  if (MopRecord *op = draft.edited) {
    part.BeginOperationChange(*op, draft.record.toolpath ? &draft.record : op);
    TakeOver(draft.record, *op);
    part.EndOperationChange(*op);
    part.UpdateAllViews(HintToolpathEditor, EditorUpdate::Load);
    part.UpdateAllViews(HintOperationChanged, op);
    return;
  }
  Owned<MopRecord> op = MakeOwned<MopRecord>();
  op->type = draft.record.type;
  op->name = draft.record.name;
  // Counted before the operation is added: in a ring of three, the new one gets %O3.
  if (rules_Find(op->type)->numbered) op->partNumber = "%O" + std::to_string(ring_Count(part.GetOperationRing()));
  TakeOver(draft.record, *op);
  // The part owns the operation from here on, and the draft merely points to it.
  draft.edited = &part.AddOperation(std::move(op));
}

// Without a sheet.

namespace {

// Hands the draft's remarks to the caller, with the name of the operation, for they are shown with those of others.
void PassOn(const MopDraft &draft) {
  // The text of the remark is completed first, so that its own values are filled in before it
  // becomes the second value of the new text.
  for (const Remark &remark : draft.remarks)
    remarks_Add({0, "%1: %2", {mop_NameInMessages(draft.record), appsup_Text(remark.text)}});
}

Status MakeMissingStock(const MopRecord &op, PartModel &part) {
  QX_TRY(MakeBoxStock(part));
  // Added after the stock has been made; if that fails, the refusal is returned without this
  // remark.
  remarks_Add({0,
               "%1: there was no stock, so this uses a block that is just as large as the part.  If your block is "
               "larger, the tool will run into it at rapid.",
               {mop_NameInMessages(op)}});
  return Status::Ok;
}

}  // namespace

// Computes the operation anew from its own values, without asking about doubts: they are passed on
// as remarks. Nothing is committed unless Compute succeeds, so after a failure the operation still
// has its old toolpath.
Status CMopMan::Recompute(MopRecord &op) {
  if (!mopman_IsAvailable(op.type)) return appsup_ReportError(Status::Unsupported);
  MopDraft draft;
  CopyOperation(op, part, draft);
  const OperationRules &rules = *rules_Find(draft.record.type);
  // Without a sheet there is no way to choose a tool here, whereas EditOperation fills in the
  // current one.
  if (Cuts(op) && !op.tool) return Refuse(kNoTool);
  QX_TRY(rules_CheckNeeds(rules, draft.record, part, Occasion::Regeneration));
  part.UpdateAllViews(HintErasePreview);
  if (rules.makesStock && !part.GetStock()) QX_TRY(MakeMissingStock(op, part));
  if (draft.record.clearance) part.GetClearanceExtents(&op, *draft.record.clearance);
  QX_TRY(Compute(draft));
  Commit(draft);
  part.UpdateAllViews(HintRepaint);
  PassOn(draft);
  return Status::Ok;
}

namespace {

// True for a milling whose feeds alone have changed. False for a drilling, whose cycles hold the
// feed, and also for an operation that is up to date, which Refresh therefore computes again.
bool OnlyFeedsChanged(const MopRecord &op) {
  return mop_GetOutdatedParts(op) == kMopFeedsChanged && !mopman_OutdatedPartsOfToolpath(op);
}

}  // namespace

bool CMopMan::WouldReplaceEdits(const MopRecord &op) const { return mop_IsEditedByHand(op) && !OnlyFeedsChanged(op); }

Status CMopMan::Refresh(MopRecord &op) {
  if (!OnlyFeedsChanged(op)) return Recompute(op);
  // The toolpath still fits the blocks, so new ids are enough to make it current. This also keeps
  // edits made by hand.
  mop_RenewIds(op);
  part.NoteOperationEdit();
  part.UpdateAllViews(HintOperationChanged, &op);
  return Status::Ok;
}

Status CMopMan::RegenerateOperation(MopRecord &op) {
  QX_TRY(CheckIdle());
  if (WouldReplaceEdits(op) && !MayReplaceEdits({&op})) return Status::Aborted;
  RemarkCollector heard;
  // The remarks are collected and shown after the run, even if it failed.
  const Status status = Refresh(op);
  remarks_Show(heard.remarks);
  return status;
}

RegenerateResult CMopMan::GenerateAll() {
  // A current operation doesn't narrow the run: all operations are generated then. Without one,
  // the selection decides.
  const bool oneIsSelected = part.GetCurrentOperation();
  return RegenerateOperations(oneIsSelected ? mop_SelectAll(part.GetOperationRing())
                                            : part.GetSelectedOrAllOperations());
}

namespace {

// Calls `visit` for each operation until it returns false. Escape ends the whole run, even if it is pressed between two
// operations.
void VisitUntilStopped(const OperationSelection &operations, const std::function<bool(MopRecord &)> &visit) {
  const Abortable busy;
  for (MopRecord *op : operations) {
    if (!visit(*op) || appsup_IsAbortRequested()) return;
  }
}

}  // namespace

RegenerateResult CMopMan::RegenerateOperations(OperationSelection operations) {
  if (operations.empty()) return {Refuse({62056, "Nothing to generate.  Please select valid operations to generate."})};
  RegenerateResult result{CheckIdle()};
  if (result.status != Status::Ok) return result;
  std::vector<const MopRecord *> asked;
  std::ranges::copy_if(operations, std::back_inserter(asked), [&](auto *op) { return WouldReplaceEdits(*op); });
  // One question covers the toolpaths that would lose their edits as things stand now. Those that
  // become out of date during the run are asked about one by one in isKept.
  const bool areReplaced = asked.empty() || MayReplaceEdits(asked);
  const auto isKept = [&](const MopRecord &op) {
    if (std::ranges::count(asked, &op) > 0) return !areReplaced;
    return WouldReplaceEdits(op) && !MayReplaceEdits({&op});  // one before it has put it out of date
  };
  // Saved before the loop, which makes one operation after another the current one; EndRun puts it
  // back.
  const NextChoice choice = part.setup.GetChoice();
  const Workbench::Run run(workbench);
  RemarkCollector heard;
  bool isSimulated = true;  // until a question about the stock's model is answered with No
  VisitUntilStopped(operations, [&](MopRecord &op) {
    if (isKept(op)) return true;
    part.SetCurrentOperation(&op, Notify::No);
    const Status status = Refresh(op);
    // The first failure is the one reported, but the run goes on: if the second and the fourth
    // fail, the result names the second.
    if (status != Status::Ok && !result.failed) result = {status, &op};
    // After an Aborted the flag stays false and the && skips further simulations, while the
    // toolpaths are still generated.
    if (status == Status::Ok) isSimulated = isSimulated && part.simulation.SimulateOperation(op) != Status::Aborted;
    return true;
  });
  EndRun(operations, choice);
  remarks_Show(heard.remarks);
  part.simulation.TellClashes();
  return result;
}

constexpr const char *kKeptEdits = "%1: the toolpath was edited by hand and is kept.";
constexpr const char *kReplacedEdits =
    "%1: the toolpath was edited by hand, but is out of date; a new one replaces it.";

RegenerateResult CMopMan::RecomputeAll() {
  const Workbench::Run run(workbench);
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (mop_IsEditedByHand(*op)) {
      // Nobody is asked here. An edited toolpath that is still up to date is kept, one that isn't
      // is replaced, and a remark tells which.
      const bool isKept = mopman_OutdatedPartsOfToolpath(*op) == 0;
      remarks_Add({0, isKept ? kKeptEdits : kReplacedEdits, {mop_NameInMessages(*op)}});
      if (isKept) continue;
    }
    // Unlike RegenerateOperations, this stops at the first failure and leaves the operations after
    // it as they were.
    if (const Status status = Recompute(*op); status != Status::Ok) return {status, op.get()};
  }
  return {};
}

void CMopMan::SimulateOperations(OperationSelection operations) {
  if (CheckIdle() != Status::Ok) return;
  const NextChoice choice = part.setup.GetChoice();
  part.simulation.HoldPictures();
  VisitUntilStopped(operations, [&](MopRecord &op) {
    part.SetCurrentOperation(&op, Notify::No);
    // A stock that is already known for this operation is taken over instead of being simulated
    // again.
    if (part.simulation.HasStockAfter(op)) {
      part.simulation.ResetSimulation();
      part.simulation.KeepOperationStock();
      return true;
    }
    const Status status = part.simulation.SimulateOperation(op);
    part.UpdateAllViews(HintSimulationState);
    // A failure ends the run here, so the operations after it aren't simulated.
    return status == Status::Ok;
  });
  EndRun(operations, choice);
  part.simulation.RestoreOperationStock();
  part.simulation.TellClashes();
}

// Restores what was chosen for the next operation, and updates the views, which weren't told of the operations that
// were current during the run.
void CMopMan::EndRun(const OperationSelection &operations, const NextChoice &choice) {
  // After a run over several operations none stays current; after a run over one, that one does.
  if (ring_Count(operations) > 1) part.SetCurrentOperation(nullptr, Notify::No);
  // Follows the change of the current operation, so that what was chosen before the run has the
  // last word.
  part.setup.PutBackChoice(choice);
  part.UpdateAllViews(HintOperationSelection);
  part.UpdateAllViews(HintRepaint);
  part.UpdateAllViews(HintSimulationState);
}
