/*
 * Edits the clearance settings of one or two blocks in a modal sheet. Each page works on its own
 * copy of a block, so nothing reaches the caller until EditClearance sees OK and calls Store on
 * the pages. The 3 axis and 4 axis pages differ only in labels, ids, picture and the height below
 * which an absolute value raises a beep.
 */
#include <cfloat>

#include "cfiles/base/host/appsup.h"
#include "cfiles/machining/pathparams.h"
#include "dialogs/CCutPropertySheet.h"
#include "dialogs/settings/settings.h"

namespace {

class ClearancePage : public OperationPage {
 public:
  // Stores the block. True when the clearance in force is another.
  bool Store() {
    // Compared before the next line overwrites the block, as afterwards the two would be equal.
    const bool changed = !path_IsSameClearance(block, edited);
    block = edited;
    // A new id is given on every store, even when the clearance is the same.
    block.id = NextObjectId();
    return changed;
  }

 protected:
  struct Way {
    int option;
    QString label;
    int field;
  };

  ClearancePage(const QString &tabTitle, MopClearanceParams &stored, double lowest)
      : OperationPage(tabTitle), block(stored), edited(stored), lowestAbsolute(lowest) {}

  Dialog DescribeWays(const Way &part, const Way &stock, const Way &absolute, int picture) {
    // Builds one row: the button that selects the mode, and the number belonging to it. The number
    // is bound to the page's copy, so switching modes does not lose the values of the others.
    const auto row = [this](const Way &way, ClearanceMode mode, double &value) -> Row {
      return {Option(way.option, way.label, edited.clearanceMode, mode).Then([this] { WarnIfLow(); }),
              Number(way.field, value)};
    };
    const Group ways{tr("Clearance Plane Definition"),
                     {{Option(1095, tr("Automatic"), edited.clearanceMode, ClearanceMode::Automatic)},
                      row(part, ClearanceMode::AbovePart, edited.partOffset),
                      row(stock, ClearanceMode::AboveStock, edited.stockOffset),
                      row(absolute, ClearanceMode::Absolute, edited.clearanceZ)},
                     {Picture(1169, picture)}};
    return {.columns = {{ways}}, .clicksReportRefusals = true};
  }

 private:
  void OnInitDialog() override { WarnIfLow(); }

  void WarnIfLow() const {
    // Only a warning, and the value is kept. With a lowest value of 50, an absolute 40 beeps and
    // 50 does not. It is checked when the page opens and when a mode with a number is chosen.
    if (edited.clearanceMode == ClearanceMode::Absolute && edited.clearanceZ < lowestAbsolute) appsup_Beep();
  }

  void UpdateControls() override {
    Enable(edited.partOffset, edited.clearanceMode == ClearanceMode::AbovePart);
    Enable(edited.stockOffset, edited.clearanceMode == ClearanceMode::AboveStock);
    Enable(edited.clearanceZ, edited.clearanceMode == ClearanceMode::Absolute);
  }

  MopClearanceParams &block;
  MopClearanceParams edited;
  double lowestAbsolute;
};

class CClearancePlaneDlg : public ClearancePage {
 public:
  CClearancePlaneDlg(MopClearanceParams &stored, double lowest)
      : ClearancePage(tr("3 Axis Clearance Plane"), stored, lowest) {}

 private:
  Dialog Describe() override {
    return DescribeWays({1071, tr("Part Max Z + Dist"), 1072}, {1074, tr("Stock Max Z + Dist"), 1096},
                        {1069, tr("Absolute Z Value"), 1070}, 178);
  }
};

class C4AxisClearancePlaneDlg : public ClearancePage {
 public:
  // No finite number lies below -DBL_MAX, so this page does not beep for a low radius.
  explicit C4AxisClearancePlaneDlg(MopClearanceParams &stored)
      : ClearancePage(tr("4 Axis Clearance Plane"), stored, -DBL_MAX) {}

 private:
  Dialog Describe() override {
    return DescribeWays({1428, tr("Part Max R + Dist"), 1430}, {1429, tr("Stock Max R + Dist"), 1431},
                        {1433, tr("Absolute R Value"), 1432}, 244);
  }
};

}  // namespace

ClearanceEdit EditClearance(MopClearanceParams *threeAxis, MopClearanceParams *fourthAxis, double lowestAbsolute) {
  CCutPropertySheet sheet(tr("Specify Clearance Control"));
  sheet.SetHelpID(1169);
  sheet.RemoveApplyButton();
  std::vector<ClearancePage *> pages;
  // A null block simply gets no page. With neither block the sheet is not run and the result is
  // Cancelled.
  if (threeAxis) pages.push_back(&sheet.MakePage<CClearancePlaneDlg>(*threeAxis, lowestAbsolute));
  if (fourthAxis) pages.push_back(&sheet.MakePage<C4AxisClearancePlaneDlg>(*fourthAxis));
  if (pages.empty() || sheet.DoModal() != kIdOk) return ClearanceEdit::Cancelled;
  bool changed = false;
  // The |= calls Store for each page even once changed is true; a short-circuiting || would leave
  // the second block unsaved.
  for (ClearancePage *page : pages) changed |= page->Store();
  return changed ? ClearanceEdit::Changed : ClearanceEdit::Same;
}
