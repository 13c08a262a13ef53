// "Compare Part/Stock Models": colours the simulated stock by its distance from the part. The program counts as busy
// meanwhile, so the view can be turned but the stock can't change.
#include <QCursor>
#include <QScopedValueRollback>
#include <QTimer>

#include "MWorksInterface/MWInterface.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/CutSimModel.h"
#include "classlib/controls/ColorButton.h"
#include "classlib/controls/Text.h"
#include "classlib/forms/CPropertySheet.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"

namespace {

constexpr int kSoonMilliseconds = 400;

// Edits the tolerance and the five colours, and compares again after each change. Changes of a
// field wait for the timer, while opening the page and the Apply button compare at once.
class BandsPage : public CPropertyPage {
 public:
  explicit BandsPage(double &tolerance) : CPropertyPage({}), band(tolerance) {
    // Written as a negation so that NaN is replaced too, not just zero and negative numbers.
    if (!(band > 0)) band = bs_GetTolerance(Tolerance::General);
    ComputeLimits();
    // Each start() begins the wait again, so the comparison runs after 400 ms without a further
    // change.
    soon.setSingleShot(true);
    soon.setInterval(kSoonMilliseconds);
    soon.callOnTimeout([this] { Compare(); });
  }

 private:
  Dialog Describe() override {
    const Action compareSoon = [this] { soon.start(); };
    // The limits follow at once because they are cheap, and only the comparison is put off.
    const Action showLimits = [this] {
      ComputeLimits();
      ShowTexts({outer, inner, lowInner, lowOuter});
      soon.start();
    };
    // Keeps the arrows from reaching zero: one step of 0.1 down from 0.1 gives 0.01.
    const Bound notTooFine = EachWay([](double, double after) { return std::max(after, 0.01); });
    const auto limit = [](int id, QString &text) { return Text(id, text).ReadOnly(); };
    Settings &s = Doc().settings;
    const Group width{tr("Tolerance"),
                      {{Label(tr("Tolerance Band")),
                        Number(1439, band).Spin(1334, 0.1, notTooFine).OnEdit(showLimits).OnChange(showLimits),
                        Button(1072, tr("Apply"), [this] {
                          if (UpdateData(true)) Compare();
                        })}}};
    // From most stock left to deepest cut. The buttons work on the document's settings directly,
    // so a new colour outlives the sheet.
    const Group bands{
        tr("Stock Left on the Part"),
        {{ColorButton(1440, s.psColorM2).Then(compareSoon), Note(tr("More than")), Note({}), limit(1451, outer)},
         {ColorButton(1441, s.psColorM1).Then(compareSoon), limit(1454, inner), Note(tr("to")), limit(1455, outer)},
         {ColorButton(1442, s.psColorLMid).Then(compareSoon), limit(1457, inner), Note(tr("to")),
          limit(1456, lowInner)},
         {ColorButton(1443, s.psColorL1).Then(compareSoon), limit(1459, lowInner), Note(tr("to")),
          limit(1458, lowOuter)},
         {ColorButton(1445, s.psColorL2).Then(compareSoon), Note(tr("Less than")), Note({}), limit(1473, lowOuter)}}};
    return {{{width, bands}}};
  }

  // The middle band is a third of the tolerance to either side: 0.3 gives 0.3, 0.1, -0.1 and -0.3.
  void ComputeLimits() {
    outer = ShownNumber(band).c_str();
    inner = ShownNumber(band / 3).c_str();
    lowInner = ShownNumber(-band / 3).c_str();
    lowOuter = ShownNumber(-band).c_str();
  }

  void OnInitDialog() override { Compare(); }

  void Compare() {
    // Drops a pending run, so that Apply isn't followed by a second comparison of the same values.
    soon.stop();
    // Too small a band, as while a number is being typed, leaves the colours of the last
    // comparison.
    if (!(band > kZeroTolerance)) return;
    const Status status = status_Guard([this] {
      // Lives inside the guarded call, so the wait cursor is gone before an error is reported.
      const CWaitCursorGuard wait;
      Doc().simulation.SetComparisonColors();
      return MWInterface_Compare(band, Doc().GetPartGeometry(), *Doc().GetStock());
    });
    if (status != Status::Ok) Reported(appsup_ReportError(Status::SimulationFailed));
    Doc().UpdateAllViews(HintComparisonComputed);
  }

  QTimer soon;  // while the user types or turns on the arrows, one comparison is enough
  double &band;
  QString outer, inner, lowInner, lowOuter;
};

// Around it the stock stands alone, whatever the user has hidden.
class CPartStockCompareDlg : public CPropertySheet {
 public:
  explicit CPartStockCompareDlg(double &tolerance)
      : CPropertySheet(tr("Part/Stock Comparision"), &CMainFrame::Get()),
        showsStock(std::in_place, Doc().settings.hideStock, false),
        hidesPart(Doc().stockMode.IsPartVisible()) {
    Doc().stockMode.HideLayersAndCsys();
    SetHelpID(1275);
    RemoveApplyButton();
    RemoveCancelButton();
    RemoveTabs();
    MakePage<BandsPage>(tolerance);
    // The content must exist before sizeHint gives the width used for placing the sheet.
    CreateContent();
    move(QCursor::pos() - QPoint(sizeHint().width(), 0));  // the menu is left of the view
  }

 private:
  // Every way of closing a QDialog ends here, so this is where the view gets its state back. Stock
  // and layers are restored before the repaint, which would otherwise draw them as the sheet had
  // them. The sheet was made with new and nobody waits for it, so it deletes itself.
  void done(int outcome) override {
    busy.reset();
    MWInterface_EndCompare(*Doc().GetStock()->simulationModel);
    showsStock.reset();
    if (hidesPart) Doc().stockMode.RestoreLayersAndCsys();
    Doc().UpdateAllViews(HintRepaint);
    CPropertySheet::done(outcome);
    deleteLater();
  }

  std::optional<Abortable> busy{std::in_place};
  // Holds hideStock at false and puts the user's value back on reset.
  std::optional<QScopedValueRollback<bool>> showsStock;
  bool hidesPart;
};

void OnCompare() {
  // Static, because the modeless sheet refers to it after this function has returned. It also
  // keeps the last tolerance for each unit until the program ends.
  static PerUnit<double> tolerance{0.1, 1};
  if (!Doc().simulation.EnsureModel()) return;
  Doc().UpdateAllViews(HintShowStock);
  (new CPartStockCompareDlg(tolerance[Doc().GetUnitMode()]))->show();
}

const Command kCompare{{.id = 33075,
                        .name = "Compare Part/Stock Models",
                        .prompt = "Color the simulated stock by its distance from the part",
                        .enabled = [] { return Doc().GetStock() && Doc().GetSurfaceCount() > 0; },
                        .run = OnCompare}};

}  // namespace
