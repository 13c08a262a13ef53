/*
 * Lets the user change the toolpath of one operation by hand, as single records, as picked motions
 * or as a whole. Load takes the operation, lists its records and, if it is new, makes the backup
 * to which Undo returns. Changes run inside Track, which empties the listing, keeps further edits
 * out and lists the records again at the end. Edit adds the messages to the views and the mark of
 * an edit by hand; Reshape goes through Edit and also demands motion and slows the way down.
 * Questions about doubtful transforms, reversals and grids come before Reshape, so a refusal
 * leaves the toolpath untouched.
 */
#include "CmdTargets/operations/editor/ToolpathEditor.h"

#include <cmath>
#include <map>

#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/StrayLeads.h"
#include "CmdTargets/part/refusals.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/edit/clscrossings.h"
#include "cfiles/toolpath/edit/clsreverse.h"

namespace {

double ToolAllowance(const MopRecord &op) {
  return op.tool && op.tool->mill ? MTOOL_LargestRadius(*op.tool->mill) : op.toolpath->toolRadius;
}

bool HasClearanceMode(ClearanceMode mode, const MopRecord &op) {
  return op.clearance && op.clearance->clearanceMode == mode;
}

Status Apply(const Movement &movement, int copies, ClsToolpath &toolpath) {
  if (const auto *move = std::get_if<MoveBy>(&movement)) return cls_CopyAlongVector(copies, move->vector, toolpath);
  if (const auto *turn = std::get_if<RotateAbout>(&movement))
    return cls_RotateCopies(copies, turn->point, turn->axis, turn->angle, toolpath);
  // Scaling takes no account of the number of copies: the toolpath itself is scaled.
  if (const auto *scale = std::get_if<ScaleBy>(&movement)) return cls_Scale(toolpath, scale->factors);
  const auto *mirror = std::get_if<MirrorAt>(&movement);
  if (!mirror) return Status::BadArgument;
  // With copies the original stays and one mirrored copy is added, however many were asked for;
  // with none the toolpath itself is mirrored.
  if (copies > 0) return cls_AppendMirroredCopy(toolpath, mirror->plane, mirror->point);
  cls_Mirror(toolpath, mirror->plane, mirror->point);
  return Status::Ok;
}

bool TurnsOver(const Movement &movement) {
  if (const auto *mirror = std::get_if<MirrorAt>(&movement)) return mirror->plane == MirrorPlane::XY;
  const auto *turn = std::get_if<RotateAbout>(&movement);
  // The matrix element z.z tells how much of the z axis is left after the turn. About Z it stays 1
  // at each angle; 90 degrees about X makes it 0. So a mere tilt counts too, and the tolerance
  // only absorbs rounding.
  return turn && bs_AxisAngleMatrix(std::cos(turn->angle), std::sin(turn->angle), turn->axis).z.z < 1 - kZeroTolerance;
}

// Whether the movement turns a toolpath of the 4th axis about that axis or one parallel to it. The tool's direction
// then turns with the toolpath.
bool FollowsTable(const Movement &movement, const MachineRecord &machine, const ClsToolpath &toolpath) {
  const auto *turn = std::get_if<RotateAbout>(&movement);
  // The cross product vanishes for parallel directions, opposite ones included. The turn's axis is
  // given in the toolpath's frame, so it is taken to the world first.
  const bool aboutTable =
      turn && Length(Cross(ToWorld(toolpath.msys.axes, turn->axis), machine.primaryAxis)) < kPointTolerance;
  return aboutTable && std::ranges::count(toolpath.records, ClsKind::GotoAxis, &ClsRecord::kind) > 0;
}

// Whether the toolpath has a cut on one level, and later a lower one in the same place.
bool GoesDownByLevels(const MopRecord &op) {
  using enum MopType;
  constexpr MopType kClearing[] = {
      HorizontalRoughing, HorizontalReRoughing, Facing,      Pocketing,     AdvancedPocketing,
      Profiling,          AdvancedProfiling,    ReMachining, HolePocketing, Engraving};
  if (!op.tool || !op.tool->mill || std::ranges::count(kClearing, op.type) == 0) return false;
  // The tolerance keeps the width above zero for a mill without a radius, as the positions are
  // divided by it below.
  const double width = std::max(op.tool->mill->radius, bs_GetTolerance(Tolerance::General));
  std::map<std::pair<double, double>, double> heights;  // of the first cut in a square of that width
  ClsMoveFinder moves;
  FeedClass speed = FeedClass::None;
  for (const ClsRecord &record : op.toolpath->records) {
    // A feed class holds for the moves that follow until another record sets one.
    if (cls_FeedClassSetBy(record) != FeedClass::None) speed = cls_FeedClassSetBy(record);
    const std::optional<ClsMove> move = moves.Take(record);
    // The first position has no start, so it makes no move that could cut.
    if (!move || !move->from || speed != FeedClass::Cut) continue;
    const Vec3 &from = move->from->position(), &to = move->to->position();
    // Ramps and plunges are passed over, or the way down to the first level would look like a
    // second one.
    if (std::abs(from.z - to.z) > kPointTolerance) continue;
    // try_emplace leaves an existing height alone, so a square keeps that of its first cut. With a
    // width of 5, a cut to (12, -3) falls in square (2, -1). If the first one there was at -2, a
    // later one at -4 is a lower level.
    const auto [first, isNew] = heights.try_emplace({std::floor(to.x / width), std::floor(to.y / width)}, to.z);
    if (to.z < first->second - kPointTolerance) return true;
  }
  return false;
}

// The movements from a toolpath to its copies, and from the copies to the toolpath. Of copies that aren't turned only
// the next one comes near, so the others are left out.
std::vector<Movement> PlacesOfCopies(const Movement &movement, int copies) {
  std::vector<Movement> places;
  // Three copies by a turn give the places 1, -1, 2, -2, 3 and -3 times the movement; three copies
  // along a vector give only 1 and -1. Without copies the list is empty.
  if (!std::holds_alternative<RotateAbout>(movement)) copies = std::min(copies, 1);
  for (int times = 1; times <= copies; ++times) {
    for (const int way : {times, -times}) places.push_back(movement_Repeat(movement, way));
  }
  return places;
}

std::vector<Movement> PlacesOfNeighbours(const ClsGrid &grid) {
  std::vector<Movement> places;
  for (const int column : {-1, 0, 1}) {
    for (const int row : {-1, 0, 1}) {
      // A neighbour on either side exists only if the grid has more than one column or row. A grid
      // of 2 columns and 1 row gives two places, (-dx, 0) and (dx, 0); one of 3 by 2 gives all
      // eight.
      const bool isThere = std::abs(column) < grid.columns && std::abs(row) < grid.rows;
      if (isThere && (column != 0 || row != 0)) places.push_back(MoveBy{{column * grid.dx, row * grid.dy, 0}});
    }
  }
  return places;
}

std::string ObjectionTo(const std::vector<Movement> &copies, const MopRecord &op) {
  const bool isProfile = op.type == MopType::Profiling || op.type == MopType::AdvancedProfiling;
  // An empty text means no objection. The tool and the regions are tested before the curves are
  // compared, so operations without them pass unasked.
  if (copies.empty() || !isProfile || !op.tool || !op.regions || !leads_CutIntoCopies(op, copies)) return {};
  return appsup_Text(
      {0, "The copies are so close together that the tool cuts into the next one, usually on its way in or out."});
}

// Without an objection nobody is asked.
bool GoesOnInSpiteOf(const std::string &objections) {
  // The question is whether to leave the toolpath alone, so only No goes on; Yes and Cancel both
  // stop.
  return objections.empty() ||
         appsup_AskOrCancel({0, "%1\n\nLeave the toolpath as it is?", {objections}}) == Answer::No;
}

ClsRecord RecordOf(const ClsKeyword &statement) {
  ClsRecord record(ClsKind::Keyword);
  cls_SetKeywordText(record.keyword(), statement.keyword, statement.text);
  return record;
}

}  // namespace

FittedRow FitCopies(double length, double size) {
  // The small addend saves a copy that rounding would lose: 0.3 / 0.1 comes out just below 3. A
  // size near zero counts as one copy, which avoids the division.
  const double count = size >= 1e-6 ? std::floor(length / size + 1e-9) : 1;
  // A length of 100 and a size of 30 give 3 copies, spaced 33.33 apart to fill the length. Where
  // fewer than two fit, the default row is returned.
  return count > 1 ? FittedRow{count, length / count} : FittedRow{};
}

// Loading.

ToolpathEditor::Stamp ToolpathEditor::StampOf(const MopRecord *operation) {
  if (!operation || !operation->toolpath) return {};
  // The edit count is part of the stamp, so a toolpath changed in place differs from its former
  // state although pointer and id are the same.
  return {operation->toolpath.get(), operation->toolpath->id, operation->toolpath->editCount};
}

void ToolpathEditor::Load(MopRecord *operation) {
  // Asked first, because the next steps replace both the operation and the stamp. A toolpath that
  // is loaded already only gets a new listing; its selection and backup stay.
  const bool isNew = !HasLoaded(operation);
  op = operation;
  MakeListing();
  if (!isNew) return;
  ring_Clear(selection);
  MakeBackup();
  part.UpdateAllViews(HintErasePreview);
}

void ToolpathEditor::MakeListing() {
  listing = GetToolpath() ? ToolpathListing(*op) : ToolpathListing();
  stamp = StampOf(op);
  onListed();
}

void ToolpathEditor::MakeBackup() {
  // The old backup goes first: after a failure it might be that of another operation.
  backup.reset();
  if (!GetToolpath()) return;
  Succeeded(status_Guard([this] {
    cls_CopyToolpath(*op->toolpath, backup);
    backup->id = op->toolpath->id;
    return Status::Ok;
  }));
}

std::optional<ToolMarkerPose> ToolpathEditor::GetToolPose(int row) const {
  ClsRecord *record = listing.GetRecord(row);
  if (!record) return std::nullopt;
  ToolMarkerPose pose;
  if (record->IsPosition()) {
    // An arc has no position of its own to show, so the tool stands at its midpoint. Other
    // records, and arcs whose midpoint can't be found, give no pose.
    pose.position = record->position();
  } else if (record->kind != ClsKind::Circle || cls_ArcMidPoint(*op->toolpath, *record, pose.position) != Status::Ok) {
    return std::nullopt;
  }
  if (record->kind == ClsKind::GotoAxis) pose.axis = record->gotoAxis().axis;
  pose.position = ToWorld(op->toolpath->msys, pose.position);
  return pose;
}

BoundingBox ToolpathEditor::GetPartBox() const {
  // Measured in the toolpath's own frame, so that its top can be compared with the heights of the
  // records. Needs a loaded toolpath.
  return part.database.ComputeBoundingBox(kAllObjects, &op->toolpath->msys);
}

// The frame of every edit.

bool ToolpathEditor::MayEdit() const { return GetToolpath() && !editing && !appsup_IsBusy(); }

// The listing is empty meanwhile: a message may have the list painted while records are gone.
bool ToolpathEditor::Track(const std::function<void()> &work) {
  // The flag refuses a second edit while one is running, for instance from a message that is shown
  // meanwhile.
  if (!MayEdit()) return false;
  editing = true;
  listing = {};
  const bool done = Succeeded(status_Guard([&] {
    work();
    return Status::Ok;
  }));
  // Reached after a failure too, since the guard turns it into a status. The listing is made last,
  // from the records as they are now.
  editing = false;
  ring_Clear(selection);
  part.UpdateAllViews(HintErasePreview);
  MakeListing();
  return done;
}

// The views are told after a failure too, for the records are others then.
bool ToolpathEditor::Edit(const std::function<Status(ClsToolpath &)> &change) {
  // Stays Aborted if Track refuses the work or it fails before the change has returned, so the
  // caller gets false.
  Status status = Status::Aborted;
  Track([&] {
    ClsToolpath &toolpath = *op->toolpath;
    part.UpdateAllViews(HintToolpathEditBegins);
    part.BeginOperationChange(*op, op);
    status = mopedit_ChangeToolpath(*op, part, [&] {
      const CWaitCursorGuard wait;
      mop_NoteEditByHand(*op);
      return change(toolpath);
    });
    cls_MarkEdited(toolpath);
    part.UpdateAllViews(HintRepaint);
    part.UpdateAllViews(HintToolpathEdited);
    Succeeded(status);
  });
  return status == Status::Ok;
}

bool ToolpathEditor::RequireMotion() const {
  if (!MayEdit()) return false;
  // MayEdit has made sure that there is a toolpath to look into. While editing isn't possible, the
  // refusal is silent.
  const bool hasMotion = cls_FirstPositionRecord(*GetToolpath()) != nullptr;
  if (!hasMotion) appsup_ShowMessage(kNoMotion, MessageIcon::Error);
  return hasMotion;
}

void ToolpathEditor::Reshape(const std::function<Status(ClsToolpath &)> &change) {
  // Callers that ask the user something have checked this before, as their questions need a
  // toolpath; InstanceZ relies on the check here.
  if (!RequireMotion()) return;
  Edit([&](ClsToolpath &toolpath) {
    QX_TRY(change(toolpath));
    // The tool may meet material where it now comes down at other places, or in another order.
    return mopedit_SlowWayDown(part, *op);
  });
}

// The id comes back too, and with it whether the toolpath counts as edited.
void ToolpathEditor::Undo() {
  // Goes back to the last load or save, not by a single step. The backup is kept, so this can be
  // done again after further edits.
  if (!backup) return;
  Edit([this](ClsToolpath &) {
    cls_CopyToolpath(*backup, op->toolpath);
    return Status::Ok;
  });
}

void ToolpathEditor::SaveEdits() {
  if (!MayEdit()) return;
  // The present state becomes the one to which Undo returns; edits made before can't be undone any
  // more.
  MakeBackup();
  part.UpdateAllViews(HintRepaint);
  part.UpdateAllViews(HintToolpathEdited);
}

// Single records.

bool ToolpathEditor::Copy(int row) {
  if (!MayEdit() || !listing.GetRecord(row)) return false;
  clipboard = *listing.GetRecord(row);
  return true;
}

bool ToolpathEditor::Cut(int row) {
  // The record is fetched before Edit, because Track empties the listing before the change runs.
  // Insert and Replace do the same.
  ClsRecord *record = listing.GetRecord(row);
  // The copy comes first: if it fails, nothing is removed, and the removed record can be pasted
  // elsewhere.
  return Copy(row) && Edit([record](ClsToolpath &toolpath) {
           cls_RecycleRecord(toolpath, bslist_Remove(record, toolpath.records));
           return Status::Ok;
         });
}

bool ToolpathEditor::Insert(int row, const ClsRecord &record) {
  // This record comes before the new one, which is linked in right behind it. A row without a
  // record inserts nothing.
  ClsRecord *before = listing.GetRecord(row);
  return before && Edit([&](ClsToolpath &toolpath) {
           bslist_InsertAfter(cls_CopyRecord(record, toolpath), *before);
           return Status::Ok;
         });
}

bool ToolpathEditor::PasteAfter(int row) {
  if (!clipboard || !Insert(row, *clipboard)) return false;
  // Emptied only once the record is in, so a failed paste can be repeated, while a successful one
  // can't.
  clipboard.reset();
  return true;
}

bool ToolpathEditor::InsertAfter(int row, const ClsKeyword &statement) {
  return !statement.keyword.empty() && Insert(row, RecordOf(statement));
}

bool ToolpathEditor::Replace(int row, const ClsKeyword &statement) {
  ClsRecord *record = listing.GetRecord(row);
  // Only keyword statements can be overwritten, so a motion is never lost this way. An empty
  // keyword is refused.
  return record && record->kind == ClsKind::Keyword && !statement.keyword.empty() && Edit([&](ClsToolpath &) {
           *record = RecordOf(statement);
           return Status::Ok;
         });
}

// The picked motions. The routines of OperationEdits.h have told the user of a failure.

void ToolpathEditor::CutSelection() {
  // The selection is still whole while the routine runs; Track clears it afterwards.
  Track([this] { static_cast<void>(mopedit_RelinkToolpath(selection, *op, part)); });
}

void ToolpathEditor::IsolateSelection() {
  Track([this] { static_cast<void>(mopedit_IsolateMotions(selection, *op, part)); });
}

void ToolpathEditor::MoveSelectionInZ(ZChange mode, double z) {
  Track([&] { static_cast<void>(mopedit_ChangeSectionZ(mode, z, selection, *op, part)); });
}

// The whole toolpath.

bool ToolpathEditor::AcceptsTransform(const Movement &movement, int copies) const {
  std::string objections = ObjectionTo(PlacesOfCopies(movement, copies), *op);
  if (TurnsOver(movement) && !FollowsTable(movement, part.machine, *GetToolpath())) {
    // This replaces an objection to close copies, while the one to a mirrored thread below is
    // added on a new line. So the user gets one question with two reasons at most.
    objections = appsup_Text({0, "The toolpath would be turned over, but the tool still comes from above."});
  }
  if (op->type == MopType::ThreadMilling && std::holds_alternative<MirrorAt>(movement)) {
    if (!objections.empty()) objections += '\n';
    objections += appsup_Text({0,
                               "A mirrored right-hand thread becomes a left-hand one.  Mirror its curves instead, and "
                               "generate the operation again."});
  }
  return GoesOnInSpiteOf(objections);
}

void ToolpathEditor::Transform(const Movement &movement, int copies) {
  // Motion is required first, since the objections are worked out from the operation and its
  // toolpath.
  if (!RequireMotion() || !AcceptsTransform(movement, copies)) return;
  Reshape([&](ClsToolpath &toolpath) { return Apply(movement, copies, toolpath); });
}

void ToolpathEditor::Reverse() {
  if (!RequireMotion()) return;
  const UserText lowestFirst{
      0, "In reverse, the lowest level comes first, and all the material above it is cut in one go."};
  // With levels at -2 and -4, the reversed toolpath would start at -4 in full material. Other
  // toolpaths are reversed without a question.
  if (GoesDownByLevels(*op) && !GoesOnInSpiteOf(appsup_Text(lowestFirst))) return;
  Reshape([this](ClsToolpath &toolpath) {
    cls_ReverseToolpath(toolpath);
    // What a crossing came back over may only be cut after it now.
    const bool isMilled = op->tool && op->tool->mill && !op->hole && !cls_CutsByPlunging(*op);
    // The height is taken once, before crossings are changed, and is the same for each of them.
    // Holes and plunging cuts are left as they are.
    if (isMilled) cls_KeepCrossingsUp([top = cls_HighestZ(toolpath)](double) { return top; }, toolpath);
    return Status::Ok;
  });
}

double ToolpathEditor::TopOfPart() const {
  const BoundingBox box = GetPartBox();
  // Without anything in the part to measure, the highest point of the toolpath stands in for its
  // top.
  return bbox_IsValid(box) ? box.max.z : cls_HighestZ(*op->toolpath);
}

void ToolpathEditor::InstanceXY(const ClsGrid &grid, bool yFirst) {
  if (!RequireMotion() || !GoesOnInSpiteOf(ObjectionTo(PlacesOfNeighbours(grid), *op))) return;
  Reshape([&](ClsToolpath &toolpath) {
    double clearance = std::max(TopOfPart() + ToolAllowance(*op), cls_HighestZ(toolpath));
    if (HasClearanceMode(ClearanceMode::Absolute, *op)) clearance = op->clearance->clearanceZ;
    if (HasClearanceMode(ClearanceMode::AbovePart, *op)) clearance += op->clearance->partOffset;
    // The last comparison also holds for a clearance set by the user: an absolute one of 2 is
    // raised to 10 if the toolpath itself goes up to 10.
    return cls_InstanceXY(std::max(clearance, cls_HighestZ(toolpath)), yFirst, grid, toolpath);
  });
}

void ToolpathEditor::InstanceZ(int levels, double spacing) {
  Reshape([&](ClsToolpath &toolpath) {
    double clearance = TopOfPart() + ToolAllowance(*op);
    if (HasClearanceMode(ClearanceMode::Absolute, *op)) clearance = op->clearance->clearanceZ;
    // The user's offset takes the place of the tool allowance here: with the top at 0 and an
    // offset of 5, the clearance is 5, whatever the mill's radius.
    if (HasClearanceMode(ClearanceMode::AbovePart, *op)) clearance = TopOfPart() + op->clearance->partOffset;
    // Never below the toolpath's own transfers, which may have to clear a stock.
    return cls_InstanceZ(std::max(clearance, cls_HighestZ(toolpath)), levels, spacing, toolpath);
  });
}

void ToolpathEditor::FitArcs(const ClsArcParams &params) {
  const bool anyPlane = !params.fitXY && !params.fitXZ && !params.fitYZ;
  // With no plane chosen, arcs are fitted in any plane. Edit is enough here, so the way down isn't
  // slowed anew as in Reshape.
  Edit([&](ClsToolpath &toolpath) { return (anyPlane ? ClsArc_FitAnyPlane : ClsArc_FitByPlanes)(params, toolpath); });
}

void ToolpathEditor::StrokeArcs(double tolerance) {
  Edit([&](ClsToolpath &toolpath) { return cls_StrokeCircles(tolerance, toolpath); });
}
