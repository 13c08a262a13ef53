/*
 * Shows the stock with the operations below it and rewinds the simulation when the stock's own row
 * is chosen. Set-up operations get no row, so they are also left out of the selection that the
 * base class compares. A choice by keyboard takes effect in OnSelected, one by the left button on
 * the click that follows.
 */
#include "ui/browser/CStockView.h"

#include <QApplication>

#include "command/base/steps/ObjectEdits.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "ui/browser/rows.h"

namespace {

bool IsSetup(const MopRecord &op) { return mop_GetCategory(op) == MopCategory::Setup; }

// A clash outranks the rest. Otherwise a current state is done, a stale one that exists is
// outdated, and a missing one has no mark.
IconMark MarkOfStockState(const MopRecord &op) {
  if (mop_HasClashed(op)) return IconMark::Clashed;
  if (!mop_IsStockStateStale(op)) return IconMark::Done;
  return mop_HasStockState(op) ? IconMark::Outdated : IconMark::None;
}

}  // namespace

CStockView::CStockView(CLumDoc &document) : OperationTree(document) {
  TakeCommands({kTreeCut}, [this] { OnCut(); });
  TakeCommands(
      {kTreeDelete}, [] { Start<ReplaceStockCmd>(nullptr); }, [this] { return doc.GetStock() != nullptr; });
  connect(this, &QTreeView::clicked, this, [this] { ShowUncutStock(); });  // by the left button
}

TreeRows CStockView::Describe() {
  TreeRows top{StockRow(doc)};
  top.front().open = true;
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    if (IsSetup(*op)) continue;
    top.front().children.emplace_back(OperationRow(RowKind::Operation, *op)).mark = MarkOfStockState(*op);
  }
  return top;
}

CStockView::Things CStockView::GetDocumentSelection() const {
  Things things = OperationTree::GetDocumentSelection();
  // Without this the rows could not match the document's selection, and each refresh would set
  // them again.
  std::erase_if(things, [](const void *op) { return IsSetup(*static_cast<const MopRecord *>(op)); });
  return things;
}

bool CStockView::OnDoubleClick(const TreeRow &row) {
  if (row.kind == RowKind::Stock) CMainFrame::Get().RouteCommand(kStockPopupCommand);
  // True for operations too, so a double click does not fold or unfold a row.
  return true;
}

Menu CStockView::GetContextMenu(const TreeRow &caret) const {
  if (Selection().size() != 1) return {};
  if (caret.kind == RowKind::Operation) return {"", {{61465, "Simulate"}, {33073, "Simulate Until"}}};
  return {"",
          {{61465, "Simulate All"},
           kSeparator,
           {32994, "Export Simulation Model to STL"},
           kSeparator,
           {kTreeDelete, "Delete Stock Model"}}};
}

// A right click leaves what is shown, for its menu exports that.
void CStockView::OnSelected() {
  // Comes before the base class passes the new selection to the document.
  if (IsOnlySelected(RowKind::Stock)) doc.simulation.KeepOperationStock();
  OperationTree::OnSelected();
  // With a button down the rewind is left to the clicked signal, which a right click does not
  // send.
  if (QApplication::mouseButtons() == Qt::NoButton) ShowUncutStock();
}

// The stock's own row stands for the stock as it was.
void CStockView::ShowUncutStock() {
  // A simulation that still has a stepper is not rewound.
  if (IsOnlySelected(RowKind::Stock) && !doc.simulation.GetStepper()) doc.simulation.Rewind();
}

// The curves that this tab hides stay selected for the next operation when the stock goes.
void CStockView::OnCut() {
  CSelectionMan &selectionMan = Interaction::Get().selectionMan;
  // More selected than hidden means that something visible is selected. With 5 selected and 3
  // hidden, the 3 are let go and the other 2 are cut. With 3 and 3, the command can only mean the
  // stock.
  if (doc.database.GetObjects(kSelectedObjects).size() > selectionMan.GetHidden().size()) {
    selectionMan.DeselectHidden();
    CMainFrame::Get().RouteCommand(kEditCut);
  } else if (IsOnlySelected(RowKind::Stock)) {
    CMainFrame::Get().RouteCommand(kTreeDelete);
  }
}
