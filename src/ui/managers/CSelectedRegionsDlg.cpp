/*
 * Keeps a one-column list of the selected curves' names beside the drawing, and writes that
 * selection into an operation on closing. OpenSelectedRegions selects the operation's own curves
 * before the window is built, so the first Refill finds them. From then on the document's
 * selection is the one state: buttons and pickers change it, OnUpdate hears of it and refills the
 * grid, and done() reads it back. With a null operation nothing is written.
 */
#include "ui/managers/CSelectedRegionsDlg.h"

#include <QCursor>

#include "classlib/recordtext.h"
#include "command/base/Interaction.h"
#include "command/base/picking/DialogPickers.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "ui/managers/ManagerDlg.h"

namespace {

const ObjectList &SelectedCurves() { return Doc().database.GetCurves().GetSelected(); }
CSelectionMan &Selection() { return Interaction::Get().selectionMan; }

class CSelectedRegionsDlg : public ManagerDlg, private PartView {
 public:
  explicit CSelectedRegionsDlg(MopRecord *edited)
      : ManagerDlg(tr("Selected Regions"), 1346, 1147, {NumberedText(62594, "Current Selection")}, tr("OK")),
        PartView(Doc()),
        operation(edited) {
    AddButton(32885, tr("Single Select"), [] { Start<RegionListPicker>(PickFigure::Point); });
    AddButton(32976, tr("Select inside Rectangle"), [] { Start<RegionListPicker>(PickFigure::Rectangle); });
    AddButton(32979, tr("Select inside Polygon"), [] { Start<RegionListPicker>(PickFigure::Polygon); });
    AddButton(32889, tr("Select All"), [] {
      DropPicker();
      Selection().SelectAll(kKindCurve);
    });
    AddButton(32890, tr("Select None"), [] {
      DropPicker();
      Selection().SelectNone(kKindCurve);
    });
    grid.setSelectionMode(QAbstractItemView::SingleSelection);
    setWindowFlag(Qt::Tool);
    setAttribute(Qt::WA_DeleteOnClose);
    move(QCursor::pos());
    Refill();
    DropPicker();
    // Set after DropPicker, as done() lifts it before its own DropPicker, so neither call meets
    // the lock of this window.
    CMainFrame::Get().pickLock = true;
  }

 private:
  static void DropPicker() { Interaction::Get().StartSelection(); }

  int GetCount() const override { return static_cast<int>(SelectedCurves().size()); }
  std::vector<QTableWidgetItem *> GetRow(int entry) const override {
    return {TextCell(FromRecordText(SelectedCurves()[entry]->name))};
  }

  void OnUpdate(const Update &update) override {
    const bool gone = update.hint == HintOperationClosing && update.Object(HintOperationClosing) == operation;
    // The pointer is cleared before reject(), which runs done(): nothing is then written to an
    // operation that is going away. Without the test for visibility, a window closed but not yet
    // deleted would run done() again.
    if (gone || update.hint == HintPartClosing) {
      operation = nullptr;
      if (isVisible()) reject();
    }
    if (update.hint == HintCurveSelection || update.hint == HintCurveSelectionCleared ||
        update.hint == HintCurvesChanged) {
      Refill();
    }
  }

  // OK and the close box alike.
  void done(int result) override {
    // The exchange empties the member first, so an update that comes back to OnUpdate from below
    // finds no operation here, and a second done() would write nothing.
    if (MopRecord *op = std::exchange(operation, nullptr)) {
      mop_SetRegions(*op, Doc().GetSelectedRegions().traces);
      Doc().NoteOperationEdit();
      Doc().UpdateAllViews(HintRegionsChanged);
    }
    CMainFrame::Get().FollowSheets();  // which lifts the lock
    DropPicker();
    QDialog::done(result);
    CMainFrame::Get().activateWindow();
  }

  MopRecord *operation;
};

const Command kSelectRegions{{.id = 32886,
                              .name = "Select Regions",
                              .prompt = "Pick the curves that the next operation machines",
                              .enabled = [] { return Doc().GetCurveCount() > 0; },
                              .run = [] { OpenSelectedRegions(nullptr); }}};

}  // namespace

void OpenSelectedRegions(MopRecord *operation) {
  if (Doc().GetCurveCount() == 0) return appsup_ShowMessage({62024, "No regions found to activate!  "});
  if (std::exchange(Doc().settings.hideRegions, false)) Doc().UpdateAllViews(HintRepaint);
  // An operation without regions leaves the selection as it is, and gets that on closing unless
  // the user changes it.
  if (operation && operation->regions)
    Selection().Select(Doc().database.FindCurvesByTraces(operation->regions->traces));
  (new CSelectedRegionsDlg(operation))->show();
}
