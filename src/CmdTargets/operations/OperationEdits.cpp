/*
 * Changes texts and settings of operations, and edits finished toolpaths in place. Edits of picked
 * pieces go through EditPieces, which tells the views and runs the work inside
 * mopedit_ChangeToolpath; that one holds a copy, puts it back on failure, and on success outdates
 * operations that relied on a lost cut. Marking the edit, raising the crossings and slowing the
 * way down happen inside the same guarded change, so a failure in one of them undoes the whole
 * edit. The setters for the programmed point and the arcs compare old and new value and outdate
 * just the toolpaths concerned.
 */
#include "CmdTargets/operations/OperationEdits.h"

#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/part/outdating.h"
#include "CmdTargets/part/refusals.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/edit/clscrossings.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

constexpr std::size_t kLongestName = 256;

// Gives true only if the stored text was replaced, so that callers note an edit for a real change.
// The limit counts bytes.
bool SetText(const std::string &text, std::size_t longest, std::string &stored) {
  if (text.empty() || text == stored) return false;
  stored = text.substr(0, longest);
  return true;
}

// The height for new transfers in an edited toolpath. An automatic height is above the stock, too, because the edit
// doesn't know what has been cut. A chosen height may lie in uncut material: then the toolpath itself crosses higher,
// and its height counts. All heights are those of the programmed point.
double TransferHeight(const MopRecord &op, const PartModel &part) {
  // A copy, because GetClearanceExtents writes the tops of part and stock into the block it is
  // given, and the operation's own block must stay as it is.
  MopClearanceParams clearance = *op.clearance;
  part.GetClearanceExtents(&op, clearance);
  const double aboveTip = mopedit_PointAboveTip(op, part);
  // These heights are meant for the tip, while the toolpath already holds those of the programmed
  // point; `own` is therefore not shifted. With the centre programmed and a corner radius of 3, a
  // part top of 10 becomes 13, and an offset of 5 puts the transfer at 18.
  for (double *height : {&clearance.clearanceZ, &clearance.partTop, &clearance.stockTop}) *height += aboveTip;
  const double own = cls_HighestZ(*op.toolpath);
  switch (clearance.clearanceMode) {
    case ClearanceMode::Absolute: return std::max(clearance.clearanceZ, own);
    case ClearanceMode::AbovePart: return std::max(clearance.partTop + clearance.partOffset, own);
    case ClearanceMode::AboveStock: return std::max(clearance.stockTop + clearance.stockOffset, own);
    default: break;
  }
  // The automatic height: one tool radius above the higher top. Tops of 10 and 12 with a radius of
  // 4 give 16. A tool without a mill is taken to be a drill.
  const double radius = op.tool->mill ? MTOOL_LargestRadius(*op.tool->mill) : op.tool->drill->radius;
  return std::max(clearance.partTop, clearance.stockTop) + radius;
}

// Whether its passes come back over what they have cut. After an edit material may still stand there.
bool CrossesItsCuts(const MopRecord &op) {
  using enum MopType;
  constexpr MopType kClearing[] = {HorizontalRoughing, HorizontalReRoughing, Facing, Pocketing, AdvancedPocketing};
  return op.tool && !op.hole && std::ranges::count(kClearing, op.type) > 0;
}

// The curves are copied because the transformation works in place, and the operation's own curves
// must keep their frame. The copies end up in the frame of the toolpath, where they can be
// compared with its motions.
TraceList CurvesInFrame(const MopRecord &op) {
  TraceList copies;
  if (!op.regions) return copies;
  for (const Trace *curve : op.regions->traces) trace_AppendToList(trace_Copy(*curve), copies);
  trace_TransformTraceList(FrameMapping::ToLocal, op.toolpath->msys, copies);
  return copies;
}

// Runs `edit` on the toolpath as one change that is kept whole or undone. `edit` must set its flag
// if it altered anything; otherwise the steps that follow an edit are skipped and the views aren't
// told of a new toolpath.
Status EditPieces(ClsPickRing &picks, MopRecord &op, PartModel &part, const std::function<Status(bool &)> &edit) {
  if (picks.empty()) return Status::Ok;
  part.UpdateAllViews(HintToolpathEditBegins);
  part.BeginOperationChange(op, &op);
  bool changed = false;
  const Status status = mopedit_ChangeToolpath(op, part, [&] {
    // Leaving with an error here, or from the last step below, makes mopedit_ChangeToolpath
    // restore the toolpath.
    QX_TRY(edit(changed));
    if (!changed) return Status::Ok;
    mop_NoteEditByHand(op);
    ring_Clear(picks);  // the view may draw them meanwhile, and they name records that are gone
    if (CrossesItsCuts(op)) {
      cls_KeepCrossingsUp([height = TransferHeight(op, part)](double) { return height; }, *op.toolpath);
    }
    return mopedit_SlowWayDown(part, op);
  });
  if (status == Status::Ok && !changed) return Status::Ok;
  // After a success the ring is empty already. This is for a failure: the restored toolpath has
  // other records, and the picks would still point to the old ones.
  ring_Clear(picks);
  part.UpdateAllViews(HintRepaint);
  part.UpdateAllViews(HintToolpathEdited);
  part.UpdateAllViews(HintToolpathEditor, EditorUpdate::Refresh);
  return status == Status::Ok ? status : appsup_ReportError(status);
}

Status CutHoles(HoleChoice choice, ClsPickRing &picks, MopRecord &op, PartModel &part) {
  // Starts as true because EditPieces gives Ok without calling the edit when nothing is picked,
  // and that must not end in the refusal below.
  bool any = true;
  QX_TRY(EditPieces(picks, op, part, [&](bool &changed) {
    any = changed = cls_CutHoles(choice, picks, *op.toolpath);
    return Status::Ok;
  }));
  return any ? Status::Ok : Refuse({0, "The selected motions drill no hole."});
}

bool IsFinished(const MopRecord &op) {
  const OperationRules *rules = rules_Find(op.type);
  return rules && rules->finished;
}

// Unfinished kinds are left out, since the setting for arcs doesn't touch their toolpaths.
bool HoldsArcs(const MopRecord &op) {
  return op.toolpath && IsFinished(op) && std::ranges::any_of(op.toolpath->records, &ClsRecord::HasCircle);
}

// The views are told once after the loop, and not at all if no operation was concerned.
void OutdateWhere(bool (*isConcerned)(const MopRecord &), PartModel &part) {
  bool any = false;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!isConcerned(*op)) continue;
    part_Outdate(*op);
    any = true;
  }
  if (any) part.UpdateAllViews(HintOperationChanged);
}

}  // namespace

// A new comment or program number is merely noted as an edit; a new name is also announced to the
// views.
void mopedit_SetTexts(const OperationTexts &texts, MopRecord &op, PartModel &part) {
  if (SetText(texts.comment, kMopCommentBytes - 1, op.comment)) part.NoteOperationEdit();
  if (SetText(texts.programNumber, kLongestName, op.partNumber)) part.NoteOperationEdit();
  if (!SetText(texts.name, kLongestName, op.name)) return;
  part.NoteOperationEdit();
  part.UpdateAllViews(HintOperationChanged);
}

// With a corner radius of 0 the centre and the tip are at the same height, so either setting gives
// the same toolpath.
bool mopedit_DependsOnPoint(const MopRecord &op) {
  return op.toolpath && IsFinished(op) && op.tool && op.tool->mill && op.tool->mill->cornerRadius > 0;
}

double mopedit_PointAboveTip(const MopRecord &op, const PartModel &part) {
  const bool isCentre = part.settings.programmedPoint == ProgrammedPoint::ToolCentre && mopedit_DependsOnPoint(op);
  return isCentre ? op.tool->mill->cornerRadius : 0;
}

void mopedit_SetProgrammedPoint(ProgrammedPoint point, PartModel &part) {
  // The exchange stores the new point and yields the old one, so choosing the same point again
  // outdates nothing.
  if (std::exchange(part.settings.programmedPoint, point) != point) OutdateWhere(mopedit_DependsOnPoint, part);
}

void mopedit_SetKeptArcs(int outputLinearizedArcs, PartModel &part) {
  const int before = std::exchange(part.settings.outputLinearizedArcs, outputLinearizedArcs);
  // Picks out the bits that were set and no longer are: 3 before and 1 now leave 2, which counts
  // if it belongs to kKeepArcs. Newly set bits outdate nothing.
  if (before & ~outputLinearizedArcs & kKeepArcs) OutdateWhere(HoldsArcs, part);
}

Status mopedit_RelinkToolpath(ClsPickRing &picks, MopRecord &op, PartModel &part) {
  // Comes before the checks below, because taking holes out needs neither a part nor a clearance
  // height.
  if (op.hole) return CutHoles(HoleChoice::Picked, picks, op, part);
  if (part.GetObjectCount() == 0) return Refuse(kNoPart);
  if (!op.strategy) return Status::Ok;
  if (!op.tool) return Refuse(kNoTool);
  // The new ways know only an upright tool: the table would turn back with the tool in the part.
  if (mop_IsFourthAxis(op)) return Refuse({0, "Motions can't be taken out of a 4th-axis toolpath."});
  // Collects what the engine remarks during the edit. The remarks are shown afterwards even if the
  // edit failed, as they may explain why.
  RemarkCollector heard;
  const Status status = EditPieces(picks, op, part, [&](bool &changed) {
    cls_InsertSplitPoints(picks, *op.toolpath);
    return passlink_RelinkToolpath(op.strategy->entryExit, TransferHeight(op, part), CurvesInFrame(op), picks,
                                   *op.toolpath, changed);
  });
  remarks_Show(heard.remarks);
  return status;
}

Status mopedit_IsolateMotions(ClsPickRing &picks, MopRecord &op, PartModel &part) {
  if (op.hole) return CutHoles(HoleChoice::Others, picks, op, part);
  // Must stop here: with nothing picked there is nothing to keep, and the toggle below is meant
  // for existing picks.
  if (picks.empty()) return Status::Ok;
  // Turns the selection round, so that taking out the picked pieces leaves those the user had
  // chosen.
  QX_TRY(cls_TogglePickEnds(*op.toolpath, picks));
  return mopedit_RelinkToolpath(picks, op, part);
}

Status mopedit_ChangeSectionZ(ZChange mode, double z, ClsPickRing &picks, MopRecord &op, PartModel &part) {
  return EditPieces(picks, op, part, [&](bool &changed) {
    cls_InsertSplitPoints(picks, *op.toolpath);
    return cls_ChangePickedPiecesZ(mode, picks, *op.toolpath, z, changed);
  });
}

Status mopedit_ChangeToolpath(MopRecord &op, PartModel &part, const std::function<Status()> &change) {
  ClsToolpath &toolpath = *op.toolpath;
  Owned<ClsToolpath> before;
  // The copy is made before `change` runs. If it fails, the function returns with the toolpath
  // still untouched.
  QX_TRY(status_Guard([&] {
    cls_CopyToolpath(toolpath, before);
    return Status::Ok;
  }));
  // The copy takes over the id, so that a restored toolpath is still known by the same one.
  before->id = toolpath.id;
  const Status status = status_Guard(change);
  if (status == Status::Ok) {
    // A bare record with the former type, tool and toolpath, for comparing the cut before and
    // after. The copy moves into it, which is fine because nothing has to be restored any more.
    MopRecord old;
    old.type = op.type;
    old.tool = op.tool;
    old.toolpath = std::move(before);
    OutdateForLostCut(old, op, part);
    return status;
  }
  // Without a copy, for memory may have run out.
  std::swap<ClsHeader>(toolpath, *before);
  // Header and records change places with the copy. The edited records then die with `before` on
  // return, which is why pointers to them become invalid.
  std::swap(toolpath.records, before->records);
  cls_MarkEdited(toolpath);
  return status;
}

// Does nothing for tools other than mills, for the 4th axis and for toolpaths that cut by
// plunging.
Status mopedit_SlowWayDown(const PartModel &part, MopRecord &op) {
  if (!op.tool || !op.tool->mill || mop_IsFourthAxis(op) || cls_CutsByPlunging(op)) return Status::Ok;
  const Abortable busy;
  MopClearanceParams tops;
  part.GetClearanceExtents(&op, tops);
  // One height serves for every place, so a spot that is already cleared counts as full. A part
  // top of 0, a stock top of 2 and a programmed centre 3 above the tip give 5.
  const double top = std::max(tops.partTop, tops.stockTop) + mopedit_PointAboveTip(op, part);
  return passlink_SlowWayDown(
      top, [&](const Vec3 &) { return top; }, *op.tool->mill, *op.toolpath);
}
