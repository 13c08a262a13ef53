// "Z Level Display": the view shows one level of the current toolpath. The program counts as busy meanwhile, so the
// view can be turned but the toolpath can't change.
#include <QCursor>

#include "cfiles/machining/clsop.h"
#include "cfiles/toolpath/clslevels.h"
#include "classlib/controls/Table.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/look/Look.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"

namespace {

// Turns the levels into table texts and sends the position of the selected row to the views. It
// keeps no reference to `levels`, so the caller's list may go away while the sheet is open.
class LevelsPage : public CPropertyPage {
 public:
  explicit LevelsPage(const ElemArray<double> &levels) : CPropertyPage({}) {
    // The size is read before the row is added, so numbering starts at 1: a first level of 0.5
    // becomes "1" and "0.5000".
    for (const double z : levels) rows.push_back({QString::number(rows.size() + 1), QString::number(z, 'f', 4)});
  }

 private:
  Dialog Describe() override {
    Table list(1147, {{"#", 25}, {tr("Z Level"), 75}}, rows);
    return {{{Group{{}, {{list.Selecting(row, [this] { ShowLevel(); })}}}}}};
  }

  void OnInitDialog() override { ShowLevel(); }
  void ShowLevel() const {
    // Views get the row counted from 0, not the height or the number shown, so the rows must keep
    // the order of the collected levels. A row outside the table is ignored.
    if (row >= 0 && row < std::ssize(rows)) Doc().UpdateAllViews(HintShowZLevel, row);
  }

  TableRows rows;
  int row = 0;
};

class CZLevelDisplayDlg : public CPropertySheet {
 public:
  explicit CZLevelDisplayDlg(const ElemArray<double> &levels)
      : CPropertySheet(tr("Z Level Display"), &CMainFrame::Get()) {
    SetHelpID(413);
    RemoveApplyButton();
    RemoveCancelButton();
    RemoveTabs();
    MakePage<LevelsPage>(levels);
    CreateContent();
    move(QCursor::pos() + QPoint(Em(0.5), -Em(3)));
  }

 private:
  // An empty level ends the display of a single one. As nobody waits for the modeless sheet, it
  // deletes itself.
  void done(int outcome) override {
    busy.reset();
    Doc().UpdateAllViews(HintShowZLevel, std::nullopt);
    CPropertySheet::done(outcome);
    deleteLater();
  }

  std::optional<Abortable> busy{std::in_place};
};

// OnZLevels dereferences the operation and its toolpath without asking again, and depends on this
// condition.
bool ShowsToolpath() {
  const MopRecord *op = Doc().GetCurrentOperation();
  return op && op->toolpath && !Doc().settings.hideToolpath;
}

void OnZLevels() {
  const MopRecord &op = *Doc().GetCurrentOperation();
  const ElemArray<double> levels = cls_CollectZLevelValues(cls_LevelAxis(op, Doc().machine), *op.toolpath);
  // Checked before the reset below, so a toolpath without levels doesn't cost the user a paused
  // simulation.
  if (levels.empty()) return appsup_ShowMessage({0, "This toolpath has no Z levels."});
  Doc().simulation.ResetSimulation();  // a paused one would show its own share of the toolpath
  (new CZLevelDisplayDlg(levels))->show();
}

const Command kZLevels{{.id = 32926,
                        .name = "Display Z Levels",
                        .prompt = "Show the toolpath level by level",
                        .enabled = ShowsToolpath,
                        .run = OnZLevels}};

}  // namespace
