/*
 * Asks for the measures of a stock in modal dialogs, one per way of defining it. An Edit function
 * builds its dialog as a temporary and calls Edit, which copies the caller's values into `values`,
 * runs the dialog and copies them back after OK. Describe ties the controls to members of
 * `values`, so code that changes `values` while the dialog is open must call UpdateData(false) to
 * show the result. The cylinder dialog also calls back to its caller for a new proposal when
 * another axis is chosen.
 */
#include "dialogs/setup/stock/StockDialogs.h"

#include "classlib/forms/CDialog.h"
#include "dialogs/OperationPage.h"
#include "dialogs/SheetFrame.h"
#include "dialogs/pictures/stocks.h"

namespace {

// Edits a copy of the values.
template <class Values>
class StockDialog : public CDialog<OperationPage> {
 public:
  // `stored` is written in one place, after OK, so callers may pass their remembered values
  // directly and lose nothing on Cancel.
  bool Edit(Values &stored) {
    values = stored;
    if (DoModal() != kIdOk) return false;
    stored = values;
    return true;
  }

 protected:
  StockDialog(const QString &caption, int helpId) : CDialog(caption, SheetFrame::Get()) { SetHelpID(helpId); }

  // The controls refer to this member, so it has to live as long as the dialog and be filled
  // before DoModal.
  Values values{};
};

// Both options write the same `axis`. `then` runs after a choice, and a dialog that has nothing to
// recompute leaves it empty.
Row AxisRow(StockAxis &axis, const Action &then = {}) {
  return {Option(1048, tr("X"), axis, StockAxis::X).Then(then), Option(1049, tr("Y"), axis, StockAxis::Y).Then(then)};
}

class CBoxStockDlg : public StockDialog<BoxStockValues> {
 public:
  CBoxStockDlg() : StockDialog(tr("Box Stock"), 134) {}

 private:
  Dialog Describe() override {
    const Group size{tr("Dimensions"),
                     {{Label(tr("Length (L)")), Number(1008, values.size.x).Between(0, 1e5)},
                      {Label(tr("Width (W)")), Number(1009, values.size.y).Between(0, 1e6)},
                      {Label(tr("Height (H)")), Number(1007, values.size.z).Between(0, 1e5)}},
                     {Picture(1169, kBoxStockPicture)}};
    const Group corner{tr("Corner"),
                       {{Label(tr("Xc")), Number(1010, values.corner.x)},
                        {Label(tr("Yc")), Number(1011, values.corner.y)},
                        {Label(tr("Zc")), Number(1012, values.corner.z)}}};
    return {{{size, corner}}};
  }
};

// The smallest bar that holds both.
CylinderStockValues HoldTyped(const TypedBar &typed, CylinderStockValues cylinder) {
  // Proposed start 0 and length 10, typed start 2 and length 12: the bar starts at 0 and is 14
  // long, so it still ends where the typed one does. With typed start -3 and no typed length it
  // starts at -3 and is 13 long.
  const int axis = static_cast<int>(cylinder.axis);
  const double partStart = cylinder.start[axis], barStart = typed.start[axis].value_or(partStart),
               start = std::min(partStart, barStart);
  cylinder.start[axis] = start;
  // Moving the start back must not pull the far end along, so the length grows by the same amount.
  // The difference is never negative, as `start` is the smaller of the two.
  cylinder.length += partStart - start;
  if (typed.length) cylinder.length = std::max(cylinder.length, *typed.length + (barStart - start));
  cylinder.radius = std::max(cylinder.radius, typed.radius.value_or(0));
  // The proposal knows nothing of what was typed. Without this line the entries would be gone at
  // the second change of axis.
  cylinder.typed = typed;
  return cylinder;
}

class CCylinderStockDlg : public StockDialog<CylinderStockValues> {
 public:
  explicit CCylinderStockDlg(std::function<CylinderStockValues(StockAxis)> proposal)
      : StockDialog(tr("Cylinder Stock"), 420), onAxis(std::move(proposal)) {}

 private:
  Dialog Describe() override {
    const Group axis{tr("Axis"), {AxisRow(values.axis, [this] { PutOnAxis(); })}};
    // TypedInto records what the user enters apart from the value shown, so PutOnAxis can tell an
    // entry from a proposal.
    const Group size{tr("Dimensions"),
                     {{Label(tr("Length (L)")), Number(1442, values.length).TypedInto(values.typed.length)},
                      {Label(tr("Radius (R)")), Number(1441, values.radius).TypedInto(values.typed.radius)}},
                     {Picture(1169, kCylinderStockPicture)}};
    const Group start{tr("Start"),
                      {{Label(tr("Xc")), Number(1477, values.start.x).TypedInto(values.typed.start[0])},
                       {Label(tr("Yc")), Number(1479, values.start.y).TypedInto(values.typed.start[1])},
                       {Label(tr("Zc")), Number(1480, values.start.z)}}};
    return {{{axis, size, start}}};
  }

  // Only the coordinate along the bar is open to the user. The other two place the axis itself,
  // and those come from the proposal. Z stays closed because the bar lies along X or Y.
  void UpdateControls() override {
    Enable(values.start.x, values.axis == StockAxis::X);
    Enable(values.start.y, values.axis == StockAxis::Y);
    Enable(values.start.z, false);
  }

  // Runs when an axis is chosen. HoldTyped returns a new value, so `values.typed` is read in full
  // before the assignment replaces it.
  void PutOnAxis() {
    values = HoldTyped(values.typed, onAxis(values.axis));
    UpdateData(false);
  }

  const std::function<CylinderStockValues(StockAxis)> onAxis;
};

class CPartCylinderStockDlg : public StockDialog<PartCylinderValues> {
 public:
  CPartCylinderStockDlg() : StockDialog(tr("Cylinder Offset Stock"), 1279) {}

 private:
  Dialog Describe() override {
    // No action is needed here, since the cylinder is worked out from the axis only after OK.
    const Group axis{tr("Axis"), {AxisRow(values.axis)}};
    const Group size{tr("Offset"),
                     {{Label(tr("Radial Offset (O)")), Number(1477, values.offset)}},
                     {Picture(1169, kPartCylinderStockPicture)}};
    return {{{axis, size}}};
  }
};

// What tells the margin dialogs apart, so that one class serves them all. The caption is kept
// untranslated, as the table is a constant, and goes through tr when a dialog is built.
struct MarginLook {
  const char *caption;
  int helpId, picture;
  int x, y, z;  // the fields
};

// In the order of MarginUse.
constexpr MarginLook kMarginLooks[] = {{"Part Bounding Box Stock", 131, kPartBoxStockPicture, 1004, 1005, 1006},
                                       {"Toolpath Bounding Box Stock", 130, kToolpathStockPicture, 1004, 1005, 1006},
                                       {"Part Bounding Box Region", 1213, kBoxRegionPicture, 1250, 1251, 1249},
                                       {"Stock Bounding Box Region", 1214, kBoxRegionPicture, 1250, 1251, 1249}};

class MarginsDlg : public StockDialog<Vec3> {
 public:
  // The base is built before `look` is set, so its arguments have to come from `own`.
  explicit MarginsDlg(const MarginLook &own) : StockDialog(tr(own.caption), own.helpId), look(own) {}

 private:
  Dialog Describe() override {
    const Group margins{tr("Margins"),
                        {{Label(tr("X Margin")), Number(look.x, values.x)},
                         {Label(tr("Y Margin")), Number(look.y, values.y)},
                         {Label(tr("Z Margin")), Number(look.z, values.z)}},
                        {Picture(1169, look.picture)}};
    return {{{margins}}};
  }

  // A reference, so the entry must outlive the dialog. Those of kMarginLooks do.
  const MarginLook &look;
};

class CPartOffsetStockDlg : public StockDialog<double> {
 public:
  CPartOffsetStockDlg() : StockDialog(tr("Part Offset Stock"), 135) {}

 private:
  Dialog Describe() override {
    const Group offset{
        tr("Offset"), {{Label(tr("Offset (O)")), Number(1013, values)}}, {Picture(1169, kOffsetStockPicture)}};
    return {{{offset}}};
  }
};

class CRegionsStockDlg : public StockDialog<StockExtrusion> {
 public:
  explicit CRegionsStockDlg(const StockExtrusion &partHeights)
      : StockDialog(tr("Stock Using Active Regions"), 1208), part(partHeights) {}

 private:
  static constexpr double kStep = 0.1;

  Dialog Describe() override {
    // Spinning may not bring the heights closer once they are 0.2 or less apart: from 1 and 0.7 a
    // step is taken, from 1 and 0.8 it is not. In plain doubles 0.9 - 0.7 comes out a hair above
    // 0.2, which would let one more step through.
    const Bound keepApart = [this](double before, double after) {
      return DecimalSum(values.height, -values.baseHeight) > 2 * kStep ? after : before;
    };
    const Group heights{
        tr("Heights"),
        {{Label(tr("High Z (Zh)")), Number(1227, values.height).Spin(1229, kStep, EachWay(keepApart))},
         {Label(tr("Low Z (Zl)")), Number(1228, values.baseHeight).Spin(1230, kStep, EachWay(NoBound(), keepApart))},
         {Button(1246, tr("Set Part Z's"), [this] { TakePartHeights(); })}},
        {Picture(1169, kRegionsStockPicture)}};
    return {{{heights}}};
  }

  // Replaces both heights, typed ones included. Cancel still leaves the caller's as they were.
  void TakePartHeights() {
    values = part;
    UpdateData(false);
  }

  StockExtrusion part;
};

}  // namespace

bool EditBoxStock(BoxStockValues &box) { return CBoxStockDlg().Edit(box); }
bool EditCylinderStock(std::function<CylinderStockValues(StockAxis)> onAxis, CylinderStockValues &cylinder) {
  return CCylinderStockDlg(std::move(onAxis)).Edit(cylinder);
}
bool EditPartCylinderStock(PartCylinderValues &cylinder) { return CPartCylinderStockDlg().Edit(cylinder); }
// The value of `use` is the index into the table, so a new MarginUse needs its entry at the same
// place.
bool EditMargins(MarginUse use, Vec3 &margins) { return MarginsDlg(kMarginLooks[static_cast<int>(use)]).Edit(margins); }
bool EditPartOffset(double &offset) { return CPartOffsetStockDlg().Edit(offset); }
bool EditRegionsStock(const StockExtrusion &part, StockExtrusion &heights) {
  return CRegionsStockDlg(part).Edit(heights);
}
