/*
 * Fills the tree of machining operations and turns clicks, menus and drags on it into changes of
 * the document. Describe builds the rows from the operation ring, and the part rows below an
 * operation carry the same MopRecord pointer, so a handler reaches the record from either. The
 * selection lives in the document: OnSelected writes it there, and GetDocumentSelection reads it
 * back for the base class to compare. Cut, copy, paste, move and rename go through one
 * OperationBuffer, while a new tool or new feeds change the record first and then tell the
 * document.
 */
#include "ui/browser/CMopsView.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/toolpath/cls.h"
#include "classlib/recordtext.h"
#include "command/document/operations.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/setup.h"
#include "ui/browser/rows.h"
#include "ui/managers/CSelectedRegionsDlg.h"

namespace {

constexpr int kSetupMachine = 33224, kToolpathEditor = 32891;

// The row must be an operation or one of its parts. The set-up row and the heading are described
// without a thing, so there is no record to refer to.
MopRecord &OperationOf(const TreeRow &row) { return *static_cast<MopRecord *>(row.thing); }

struct PartOfOperation {
  RowKind kind;
  QString text;
  int icon;
  unsigned changes;  // bits of mop_GetOutdatedParts
};

// The order here is the order of the rows below an operation. The stock has no bits, because
// PartRow judges it by the state of the stock instead.
std::vector<PartOfOperation> PartsOfOperations() {
  using enum RowKind;
  return {{ItsStock, NumberedText(62179, "Stock"), kIconStock, 0},
          {ItsTool, "******", kIconTools, kMopToolChanged},
          {ItsFeeds, NumberedText(62107, "Feeds/Speeds"), 32831, kMopFeedsChanged},
          {ItsClearance, NumberedText(62108, "Clearance Plane"), 32836, kMopClearanceChanged},
          {ItsRegions, NumberedText(62106, "Regions"), kIconCurves, kMopRegionsChanged},
          {ItsParameters, NumberedText(62110, "Parameters"), kIconParameters, kMopParamsChanged | kMopEntryExitChanged},
          {ItsToolpath, NumberedText(62109, "Toolpath"), kIconToolpath, kMopToolpathOutdated}};
}

TreeRow PartRow(const PartOfOperation &part, MopRecord &op) {
  TreeRow row{.kind = part.kind, .thing = &op, .text = part.text, .icon = part.icon};
  // One shared bit is enough: the Parameters row joins two, so a changed entry or exit marks it as
  // well.
  if ((mop_GetOutdatedParts(op) & part.changes) != 0) row.mark = IconMark::Outdated;
  // A stale stock that was computed before is outdated, one that was not is pending, and a current
  // one gets no mark.
  if (part.kind == RowKind::ItsStock && mop_IsStockStateStale(op)) {
    row.mark = mop_HasStockState(op) ? IconMark::Outdated : IconMark::Pending;
  }
  // The tool's own name and icon replace the general ones. An operation without a tool keeps those
  // of the table.
  if (part.kind == RowKind::ItsTool && op.tool) {
    row.text = FromRecordText(Tool_Record(*op.tool).name);
    row.icon = IconOfTool(op.tool);
  }
  return row;
}

Menu OperationsMenu() {
  return {"",
          {{32917, "Generate All"},
           {61471, "Post All"},
           {33255, "Post All to MCU"},
           kSeparator,
           {32945, "Information"},
           kSeparator,
           {kTreeCut, "Delete All"}}};
}

Menu OperationMenu() {
  return {"",
          {{121, "Generate"},
           {62021, "Simulate"},
           {61471, "Post"},
           {33255, "Post to MCU"},
           kSeparator,
           {kTreeEdit, "Edit"},
           {kTreeRename, "Rename"},
           kSeparator,
           {kTreeCut, "Cut"},
           {kTreeCopy, "Copy"},
           {kTreePaste, "Paste"},
           kSeparator,
           {31244, "Properties"}}};
}

// The sign is dropped, so a speed of -1200 is shown as 1200, and a speed of 0 gives no message.
void TellKeptSpeed(const MopRecord &op) {
  const double speed = std::abs(op.feeds->spindleSpeed);
  if (speed == 0) return;
  appsup_ShowMessage(
      {0,
       "Check the spindle speed.  %1 still has %2, but this tool is wider and may need a lower speed: double "
       "click on \"Feeds/Speeds\" below the operation.  Steps that were typed as a length also stay the same.",
       {mop_NameInMessages(op), text_Format("%.0f", speed)}},
      MessageIcon::Information);
}

// Whether new operations start with the values of this one.
bool IsNewestOfItsKind(const MopRecord &op, const PartModel &part) {
  // Types with the same owner of cut defaults count as one kind. The operation itself is in the
  // ring too, but is not younger than itself and so does not spoil the result.
  return std::ranges::none_of(part.GetOperationRing(), [&](const Owned<MopRecord> &other) {
    return other->birth > op.birth && mop_CutDefaultsOwner(other->type) == mop_CutDefaultsOwner(op.type);
  });
}

}  // namespace

OperationTree::Things OperationTree::GetDocumentSelection() const {
  Things things;
  for (const MopRecord *op : doc.GetSelectedOperations()) things.insert(op);
  return things;
}

void OperationTree::OnSelected() {
  OperationSelection operations;
  for (const TreeRow *row : Selection()) {
    // Selected rows come in tree order, so the rows of one operation follow each other and a look
    // at the last entry is enough to avoid doubles. The rows A, A's tool, A's feeds and B give A
    // and B.
    const bool further = row->thing && (operations.empty() || operations.back() != row->thing);
    if (further) ring_Append(operations, &OperationOf(*row));
  }
  doc.SelectOperations(operations);
}

CMopsView::CMopsView(CLumDoc &document) : OperationTree(document), buffer(document) {
  const auto oneOperation = [this] { return IsOnlySelected(RowKind::Operation); };
  // Takes the first row unchecked. This holds because TakeCommands refreshes the rows and tests
  // oneOperation right before the action runs.
  const auto selected = [this]() -> MopRecord & { return OperationOf(*Selection().front()); };
  const auto mayPaste = [this] { return !buffer.IsEmpty() && !IsOnlySelected(RowKind::MachineSetup); };
  TakeCommands(
      {kTreeEdit}, [=] { EditOperation(selected()); }, oneOperation);
  const auto anySelected = [this] { return !Selection().empty(); };
  // The heading alone stands for the whole list, so only then is there a question before the cut.
  const auto okay = [this] { return !IsOnlySelected(RowKind::Operations) || appsup_Ask({0, "Okay to delete?"}); };
  TakeCommands(
      {kTreeCut, kTreeDelete},
      [=, this] {
        if (okay()) OnCut();
      },
      anySelected);
  TakeCommands(
      {kEditCut}, [this] { OnCut(); }, anySelected);
  TakeCommands(
      {kTreeCopy, 32974, kEditCopy}, [this] { OnCopy(); },
      [=, this] { return anySelected() && !IsOnlySelected(RowKind::MachineSetup); });
  TakeCommands(
      {kTreePaste, 32975, kEditPaste}, [this] { OnPaste(); }, mayPaste);
}

TreeRows CMopsView::Describe() {
  const std::vector<PartOfOperation> parts = PartsOfOperations();
  TreeRows top{{.kind = RowKind::MachineSetup, .text = NumberedText(62595, "Machine Setup"), .icon = kSetupMachine},
               {.kind = RowKind::Operations,
                .text = NumberedText(62274, "Machining Operations"),
                .icon = kIconOperations,
                .open = true}};
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    TreeRow &row = top.back().children.emplace_back(OperationRow(RowKind::Operation, *op));
    row.renamable = true;
    // Compares addresses without looking into the record, so the row opens when it first appears
    // after HintNewOperation.
    row.open = op.get() == newest;
    if (mop_GetCategory(*op) == MopCategory::Setup) continue;
    for (const PartOfOperation &part : parts) row.children.push_back(PartRow(part, *op));
  }
  return top;
}

void CMopsView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) {
  // The base class renews Selection(), which the next line reads. Unlike OnSelected, this also
  // runs when the program changes the selection, so the flag follows that too.
  OperationTree::selectionChanged(selected, deselected);
  doc.zeroGoesFirst = !Selection().empty() && Selection().front()->kind == RowKind::Operations;
}

void CMopsView::OnUpdate(const Update &update) {
  // The base class merely starts a timer here, so newest is set before Describe runs and the new
  // operation arrives expanded.
  OperationTree::OnUpdate(update);
  switch (update.hint) {
    case HintNewOperation: newest = update.Object(HintNewOperation); return;
    case HintToolListChanged:
    case HintToolsEdited: return FollowEditedTools();
    // Both hold addresses from the part that closes. They are dropped at once, without waiting for
    // the planned refresh.
    case HintPartClosing: newest = nullptr; return ForgetSelection();
    default: return;
  }
}

void CMopsView::FollowEditedTools() {
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    // Passes over operations that have no cutter to renew, or whose tool is not marked as changed.
    if (!op->tool || !op->toolpath || (mop_GetOutdatedParts(*op) & kMopToolChanged) == 0) continue;
    cls_UpdateCutterFromTool({}, op->tool, *op->toolpath);
    // This hint falls to the default case of OnUpdate, so the call does not lead back here.
    if (op.get() == doc.GetCurrentOperation()) doc.UpdateAllViews(HintToolpathEditor, EditorUpdate::Refresh);
  }
}

bool CMopsView::OnDoubleClick(const TreeRow &row) {
  // Null for the set-up row, whose case therefore leaves it alone. Returning false lets the base
  // class fold or unfold the row instead.
  auto *op = static_cast<MopRecord *>(row.thing);
  switch (row.kind) {
    case RowKind::MachineSetup: CMainFrame::Get().RouteCommand(kSetupMachine); break;
    case RowKind::ItsStock: showStockTab(); break;
    case RowKind::ItsTool: ChooseTool(*op); break;
    case RowKind::ItsFeeds:
      if (EditFeedsSpeeds(*op->feeds, op->tool)) doc.NoteOperationEdit();
      break;
    case RowKind::ItsClearance: EditOperationClearance(*op); break;
    case RowKind::ItsRegions: OpenSelectedRegions(op); break;
    case RowKind::Operation:
    case RowKind::ItsParameters: EditOperation(*op); break;
    case RowKind::ItsToolpath:
      if (op->toolpath) CMainFrame::Get().RouteCommand(kToolpathEditor);
      break;
    default: return false;
  }
  return true;
}

// The document's current tool carries the choice in both directions: it is set to the operation's
// tool before EditTools and read afterwards. No tool, or the same one, leaves the operation as it
// was.
void CMopsView::ChooseTool(MopRecord &op) {
  // Measured before the dialog and the change. Without a tool the width is the largest double, so
  // the comparison at the end cannot report a wider tool.
  const ToolWidth before = op.tool ? defaults_WidthOf(*op.tool) : ToolWidth{DBL_MAX, DBL_MAX};
  doc.currentTool = op.tool;
  EditTools(&op);
  if (!doc.currentTool || doc.currentTool == op.tool) return;
  const bool wasMark = defaults_IsMark(op);  // a hole that gets the wrong tool for a moment makes none
  // Comes before the first write to the operation.
  doc.BeginOperationChange(op);
  op.tool = doc.currentTool;
  op.toolStamp = NextObjectId();
  defaults_SuitOtherTool(*op.tool, before, op.type, op);
  if (wasMark) doc.setup.sheets.RememberDrilling(doc.GetUnitMode(), op);
  if (IsNewestOfItsKind(op, doc)) doc.setup.sheets.NoteOtherTool(doc.GetUnitMode(), before, op);
  // Comes back through OnUpdate to FollowEditedTools, which renews the cutter in an existing
  // toolpath if the tool is marked as changed.
  doc.UpdateAllViews(HintToolsEdited);
  // A tip that grows from 6 to 10 brings the message. One that shrinks, or grows by no more than
  // the tolerance, does not.
  if (defaults_WidthOf(*op.tool).tip > before.tip + kPointTolerance) TellKeptSpeed(op);
}

Menu CMopsView::GetContextMenu(const TreeRow &caret) const {
  // Counts operation rows and not their parts, so a part selected alone gets an empty menu, which
  // the base class does not show.
  const std::size_t count = SelectedThings<MopRecord>(RowKind::Operation).size();
  if (caret.kind == RowKind::MachineSetup) return {};
  if (caret.kind == RowKind::Operations || count > 1) return OperationsMenu();
  return count == 1 && doc.GetCurrentOperation() ? OperationMenu() : Menu{};
}

bool CMopsView::Rename(const TreeRow &row, const std::string &name) { return buffer.Rename(OperationOf(row), name); }

void CMopsView::OnItemMoved(const TreeRow &row, const TreeRow *after) {
  // Null means that the row was dropped on its parent, that is, at the top.
  buffer.Move(OperationOf(row), after ? &OperationOf(*after) : nullptr);
}

void CMopsView::OnDeleteItem(const TreeRow &row) { Delete({&OperationOf(row)}); }

// A neighbour takes their place.
void CMopsView::Delete(const std::vector<MopRecord *> &operations) {
  if (operations.empty()) return;
  MopRecord *neighbour = nullptr;
  bool passed = false;
  // Keeps the last survivor before the first removed operation, or else the first one behind it.
  // From A, B, C, D, removing B leaves A current, and removing A leaves B. If none survives, the
  // result is null. The search must come before the cut, while the ring still holds them all.
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    const bool stays = std::ranges::count(operations, op.get()) == 0;
    passed = passed || !stays;
    if (stays && (!passed || !neighbour)) neighbour = op.get();
  }
  buffer.Cut(operations);
  doc.SetCurrentOperation(neighbour);
}

void CMopsView::OnCut() {
  // Part rows do not count here: if nothing else is selected, the list is empty and Delete returns
  // without a change.
  if (!IsOnlySelected(RowKind::Operations)) return Delete(SelectedThings<MopRecord>(RowKind::Operation));
  const OperationSelection all = mop_SelectAll(doc.GetOperationRing());
  Delete({all.begin(), all.end()});
}

void CMopsView::OnCopy() {
  // Asks the document and not the rows, so a selected part copies its operation, although it would
  // not cut it.
  const OperationSelection chosen = doc.GetSelectedOrAllOperations();
  buffer.Copy({chosen.begin(), chosen.end()});
}

// Behind the selected ones, or else to the end.
void CMopsView::OnPaste() {
  const MopRecord *after = IsOnlySelected(RowKind::Operations) ? nullptr : doc.GetOperationBeforeNew();
  // SelectRow refreshes before it looks for the key, so the pasted operation has its row by then.
  SelectRow({RowKind::Operation, &buffer.Paste(after)});
}
