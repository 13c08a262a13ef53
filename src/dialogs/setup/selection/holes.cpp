// "Select Holes": selects the round curves that pass the masks, by their radius and their plane.
#include "CmdTargets/part/refusals.h"
#include "command/base/Interaction.h"
#include "command/base/picking/DialogPickers.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/pictures/catalog.h"

namespace {

// The page works on copies of the settings kept in the selection manager. OK does the selecting
// and writes the copies back, so the next page starts with them; on Cancel the manager keeps its
// old ones.
class CSelectByGeomPage : public CPropertyPage {
 public:
  explicit CSelectByGeomPage(CPickPropertySheet &owner) : CPropertyPage(tr("Select Holes")), sheet(owner) {}

 private:
  static constexpr ControlId kPickMin{1604}, kPickMax{1605};

  Dialog Describe() override {
    const double step = Doc().IsMetric() ? 1 : 0.1;
    // Keeps the maximum's spin from going below the minimum: with a minimum of 5, a step to 4
    // becomes 5. It reads minRadius anew at each call, so it follows later edits.
    const Bound notBelowMin = EachWay([this](double, double after) { return std::max(after, minRadius); });
    // `radius` has to be a field of the page, because the button's action keeps a reference to it
    // after Describe has returned.
    const auto pick = [this](ControlId id, const QString &tip, double &radius) {
      return Button(id, tip, [this, &radius] { Pick(radius); }).Icon(DrawPickIcon);
    };
    const Group size{tr("Size"),
                     {{Check(1594, tr("Use Radius Range"), useRange)},
                      {Label(tr("Min Radius")), Number(1600, minRadius).Spin(1601, step, BelowZeroTo(0)),
                       pick(kPickMin, tr("Pick the smallest hole"), minRadius)},
                      {Label(tr("Max Radius")), Number(1570, maxRadius).Spin(1571, step, notBelowMin),
                       pick(kPickMax, tr("Pick the largest hole"), maxRadius)}}};
    const Group location{tr("Location"),
                         {{Option(1048, tr("Entire Model"), coplanarOnly, false)},
                          {Option(1049, tr("Co-planar to XY plane of current Machining CSYS"), coplanarOnly, true)}}};
    return {{{size, location}}};
  }

  void UpdateControls() override {
    EnableWithSpin(minRadius, useRange);
    EnableWithSpin(maxRadius, useRange);
    Enable({kPickMin, kPickMax}, useRange);
  }

  // The picker is a member because it must live on while the sheet is hidden and the user picks.
  // An object that isn't a curve leaves the radius as it was. The control shows the new value
  // after OnPickFinished.
  void Pick(double &radius) {
    picker = MakeDialogObjectPicker(sheet, [&radius](MGraphic &object) {
      if (!object.AsCurve()) return;
      radius = object.AsCurve()->GetRadiusOrCentreDistance().value_or(CentreAndRadius{}).radius;
    });
    sheet.HideForPick();
  }

  void OnPickFinished(bool, Vec3) override {
    picker.reset();
    UpdateData(false);
  }

  // The picker's callback refers to a field of this page, so it goes before the page closes, even
  // in the middle of a pick.
  void Close() override {
    picker.reset();
    CPropertyPage::Close();
  }

  // Equal radii are accepted, and without the range the two aren't compared at all. This check is
  // needed beside the bound of the spin, since lowering the maximum isn't the only way to cross
  // the two: raising the minimum does it as well.
  bool Confirms() override {
    const bool areValid = !useRange || minRadius <= maxRadius;
    if (!areValid) appsup_ShowMessage({0, "Max Radius must be at least Min Radius."});
    return areValid;
  }

  void OnOK() override {
    const ObjectList curves = Doc().database.GetObjects(kAllCurves);
    // The selection masks come first, and each later step narrows what is left.
    ObjectList holes = QueryByFilter(selection.GetFilter(), curves);
    // Without the range the limits are 0 and HUGE_VAL, so the stored radii have no effect. Plates
    // are then filtered out instead, for which all the curves are needed, also those that the
    // masks rejected.
    holes = FilterHoles(useRange ? minRadius : 0, useRange ? maxRadius : HUGE_VAL, std::move(holes));
    if (!useRange) holes = FilterOutPlates(curves, std::move(holes));
    if (coplanarOnly) holes = FilterCurvesByPlane(Doc().GetOperationMcs(nullptr), std::move(holes));
    selection.Select(holes);
    selection.holeMinRadius = minRadius;
    selection.holeMaxRadius = maxRadius;
    selection.holeUseRadiusRange = useRange;
    selection.holeCoplanarOnly = coplanarOnly;
  }

  CPickPropertySheet &sheet;
  CSelectionMan &selection = Interaction::Get().selectionMan;
  std::unique_ptr<PointPicker> picker;
  double minRadius = selection.holeMinRadius, maxRadius = selection.holeMaxRadius;
  // These are std::int32_t, not bool, as they are in the other pages whose options and checks bind
  // to them.
  std::int32_t useRange = selection.holeUseRadiusRange, coplanarOnly = selection.holeCoplanarOnly;
};

bool IsSolidWithoutCurves() { return Doc().database.GetCurveCount() == 0 && Doc().database.GetSurfaceCount() > 0; }

Status SelectHoles() {
  // Holes are found among curves, so a part with surfaces alone is refused before a sheet is made.
  if (IsSolidWithoutCurves()) {
    return Refuse({0, "First choose Draw > Curves > \"All Flat Area Regions\". The part has no curves yet."});
  }
  Interaction::Get().selectionMan.ShowPart();
  auto *sheet = new CPickPropertySheet(tr("Select Holes"));
  sheet->RemoveApplyButton();
  sheet->RemoveTabs();
  sheet->SetHelpID(535);
  sheet->MakePage<CSelectByGeomPage>(*sheet);
  sheet->Create();
  return Status::Ok;
}

const Command kSelectHoles{
    {.id = 33186, .name = "Select Holes", .prompt = "Select Holes", .run = [] { Reported(SelectHoles()); }}};

}  // namespace
