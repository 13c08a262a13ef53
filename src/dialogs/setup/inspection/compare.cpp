// "Compare Part/Stock Models": colours the simulated stock by its distance from the part.
#include "MWorksInterface/MWInterface.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/CutSimModel.h"
#include "classlib/controls/ColorButton.h"
#include "classlib/controls/Text.h"
#include "classlib/forms/CDialog.h"
#include "cppfiles/frame/handlers.h"

namespace {

class CPartStockCompareDlg : public CDialog<> {
 public:
  explicit CPartStockCompareDlg(double &tolerance) : CDialog(tr("Part/Stock Comparision")), band(tolerance) {
    SetHelpID(1275);
    RemoveCancelButton();
    if (!(band > 0)) band = bs_GetTolerance(Tolerance::General);
    ComputeLimits();
  }

 private:
  Dialog Describe() override {
    const Action showLimits = [this] {
      ComputeLimits();
      ShowTexts({outer, inner, lowInner, lowOuter});
    };
    const Bound notTooFine = EachWay([](double, double after) { return std::max(after, 0.01); });
    const auto limit = [](int id, QString &text) { return Text(id, text).ReadOnly(); };
    Settings &s = Doc().settings;
    const Group width{tr("Tolerance"),
                      {{Label(tr("Tolerance Band")),
                        Number(1439, band).Spin(1334, 0.1, notTooFine).OnEdit(showLimits).OnChange(showLimits),
                        Button(1072, tr("Apply"), [this] { Compare(); })}}};
    const Group bands{tr("Stock Left on the Part"),
                      {{ColorButton(1440, s.psColorM2), Note(tr("More than")), Note({}), limit(1451, outer)},
                       {ColorButton(1441, s.psColorM1), limit(1454, inner), Note(tr("to")), limit(1455, outer)},
                       {ColorButton(1442, s.psColorLMid), limit(1457, inner), Note(tr("to")), limit(1456, lowInner)},
                       {ColorButton(1443, s.psColorL1), limit(1459, lowInner), Note(tr("to")), limit(1458, lowOuter)},
                       {ColorButton(1445, s.psColorL2), Note(tr("Less than")), Note({}), limit(1473, lowOuter)}}};
    return {{{width, bands}}};
  }

  void ComputeLimits() {
    outer = ShownNumber(band).c_str();
    inner = ShownNumber(band / 3).c_str();
    lowInner = ShownNumber(-band / 3).c_str();
    lowOuter = ShownNumber(-band).c_str();
  }

  void Compare() {
    if (!UpdateData(true) || !(band > kZeroTolerance)) return;
    const Status status = status_Guard([this] {
      const CWaitCursorGuard wait;
      Doc().simulation.SetComparisonColors();
      return MWInterface_Compare(band, Doc().GetPartGeometry(), *Doc().GetStock());
    });
    if (status != Status::Ok) Reported(appsup_ReportError(Status::SimulationFailed));
    Doc().UpdateAllViews(HintComparisonComputed);
  }

  double &band;
  QString outer, inner, lowInner, lowOuter;
};

// Without a current operation the mode shows the uncut stock, which nobody wants to compare.
void EnterStockMode(PartModel &part) {
  part.stockMode.Enter();
  if (part.GetCurrentOperation() || part.simulation.GetStepper()) return;
  MopRecord *last = nullptr;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (mop_HasStockState(*op)) last = op.get();
  }
  const Status status = last ? CutSim_RestoreModel(*last->stockState, *part.GetStock()) : Status::Ok;
  if (status != Status::Ok) Reported(appsup_ReportError(status));
}

// The stock is seen only in the stock mode, which is entered for the time if the browser shows another tab.
void OnCompare() {
  static PerUnit<double> tolerance{0.1, 1};
  CLumDoc &doc = Doc();
  if (!doc.simulation.EnsureModel()) return;
  const bool wasShown = doc.stockMode.IsOn();
  if (!wasShown) EnterStockMode(doc);
  CPartStockCompareDlg(tolerance[doc.GetUnitMode()]).DoModal();
  if (const StockRecord *stock = doc.GetStock(); stock && stock->simulationModel)
    MWInterface_EndCompare(*stock->simulationModel);
  if (!wasShown) doc.stockMode.Leave();
  doc.UpdateAllViews(HintRepaint);
}

const Command kCompare{{.id = 33075,
                        .name = "Compare Part/Stock Models",
                        .prompt = "Color the simulated stock by its distance from the part",
                        .enabled = [] { return Doc().GetStock() && Doc().GetSurfaceCount() > 0; },
                        .run = OnCompare}};

}  // namespace
