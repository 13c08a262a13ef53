/*
 * Edits a machine record in modeless sheets while the machine follows along. Controls write to the
 * page's copy, edited; ApplyToMachine copies that to the live record and calls show. OK makes the
 * copy the new saved state and reports the former one through keep, and Close puts the saved state
 * back. Both pages inherit this cycle and add only their controls.
 */
#include <array>
#include <utility>

#include "cfiles/machining/Machine.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/OperationPage.h"
#include "dialogs/settings/settings.h"

namespace {

using ThreeIds = std::array<int, 3>;
constexpr double kStep = 0.1;

// However its sheet ends, the machine is left as it was at the last OK, or else at the start.
class LiveMachinePage : public OperationPage {
 protected:
  LiveMachinePage(const QString &tabTitle, MachineRecord &record, MachineChanged onChange)
      : OperationPage(tabTitle), edited(record), machine(record), savedMachine(record), changed(std::move(onChange)) {}

  // The whole record is copied each time, so the machine also receives earlier edits. The flag is
  // only passed on to show and does not affect the copying.
  void ApplyToMachine(bool live = true) {
    machine = edited;
    changed.show(live);
  }

  Action Applying() {
    return [this] { ApplyToMachine(); };
  }

  // The member is both shown and edited through its reference, and both hooks apply it at once.
  // NoBound leaves negative coordinates possible.
  Number LiveNumber(int id, double &member, int spinId = kNoId) {
    return Number(id, member).Spin(spinId, kStep, NoBound()).OnEdit(Applying()).OnChange(Applying());
  }

  // The callback keeps a reference to the point and may run long after this call, so the point has
  // to be a member of the page, such as one in edited.
  TakePoint Taking(Vec3 &point) {
    return [this, &point](const Vec3 &picked) {
      point = picked;
      ApplyToMachine();
    };
  }

  void OnInitDialog() override { ApplyToMachine(); }
  void OnOK() override {
    machine = edited;
    // exchange hands the record as it was before this OK to keep, and stores the accepted one in
    // the same step. If a centre's X goes from 0 to 5, keep receives 0 and savedMachine holds 5.
    changed.keep(std::exchange(savedMachine, edited));
  }

  // Runs for both endings. After OK savedMachine equals the accepted record, so the assignment
  // changes nothing; after Cancel it undoes the live edits. The machine is restored before show is
  // called, so that the listener sees the final state.
  void Close() override {
    machine = savedMachine;
    changed.show(false);
    OperationPage::Close();
  }

  MachineRecord edited;  // what the controls show

 private:
  MachineRecord &machine;
  MachineRecord savedMachine;
  MachineChanged changed;
};

class CMachineSetupPage : public LiveMachinePage {
 public:
  CMachineSetupPage(MachineRecord &record, MachineChanged onChange)
      : LiveMachinePage(tr("Machine Setup"), record, std::move(onChange)),
        outputRotated(record.keepRotatedCoordinates) {
    // Only an exact match selects X or Y. Another direction, a reversed X axis included, stays at
    // Specify and can be edited as numbers.
    if (record.primaryAxis == kAxisX) axisChoice = AxisChoice::X;
    if (record.primaryAxis == kAxisY) axisChoice = AxisChoice::Y;
  }

 private:
  enum class AxisChoice { X, Y, Specify };
  static constexpr ControlId kPickFourth{1628}, kPickFifth{1635};

  Dialog Describe() override {
    // Choosing 3 Axis still writes the record, but passes false to show.
    const Action ofKind = [this] { ApplyToMachine(edited.kind != MachineKind::ThreeAxis); };
    const Group kind{tr("Machine Type"),
                     {{Option(1048, tr("3 Axis"), edited.kind, MachineKind::ThreeAxis).Then(ofKind),
                       Option(1049, tr("4 Axis"), edited.kind, MachineKind::FourAxis).Then(ofKind),
                       Option(1050, tr("5 Axis"), edited.kind, MachineKind::FiveAxis).Then(ofKind)}}};
    const Group toolChange{
        tr("Tool Change Position "),
        {PointRow(tr("Position:"), edited.toolChangePoint, {1619, 1620, 1621}, {1623, 1624, 1625}, 1622)}};
    const Group fourth{
        tr("4th Axis (Primary Axis) "),
        {PointRow(tr("Rotary Center:"), edited.primaryCentre, {1626, 1631, 1629}, {1627, 1632, 1630}, kPickFourth),
         {Option(1392, tr("X Axis"), axisChoice, AxisChoice::X).Then(Along(kAxisX)),
          Option(1393, tr("Y Axis"), axisChoice, AxisChoice::Y).Then(Along(kAxisY)),
          Option(1394, tr("Specify "), axisChoice, AxisChoice::Specify).Then(Applying())},
         VectorRow(tr("Rotary Axis:"), edited.primaryAxis, {1640, 1641, 1642})}};
    const Group fifth{
        tr("5th Axis (Secondary Axis )"),
        {PointRow(tr("Rotary Center:"), edited.secondaryCentre, {1633, 1638, 1636}, {1634, 1639, 1637}, kPickFifth),
         VectorRow(tr("Rotary Axis:"), edited.secondaryAxis, {1643, 1644, 1645})}};
    const Group output{tr("Output"),
                       {{Check(1318, tr("Output all Co-ordinates in Rotated Co-ordinate System"), outputRotated)},
                        {Label(tr("Distance from Pivot to Tool Start (Gage Length): "))},
                        {Number(1440, edited.gageLength).Spin(1646, kStep, BelowZeroTo(0))}}};
    return {{{kind, toolChange, fourth, fifth, output}}};
  }

  // Builds a label followed by X, Y and Z fields, taking the ids in that order. For the primary
  // centre, X gets field 1626 with spin 1627, Y 1631 with 1632, and Z 1629 with 1630.
  Row VectorRow(const QString &label, Vec3 &vector, ThreeIds fields, ThreeIds spins = {}) {
    Row row{Label(label)};
    for (int axis = 0; const char *letter : {"X", "Y", "Z"}) {
      row.insert(row.end(), {Label(letter), LiveNumber(fields[axis], vector[axis], spins[axis])});
      ++axis;
    }
    return row;
  }

  Row PointRow(const QString &label, Vec3 &point, ThreeIds fields, ThreeIds spins, int pickId) {
    Row row = VectorRow(label, point, fields, spins);
    row.push_back(PickButton(pickId, tr("Pick the point"), Taking(point)));
    return row;
  }

  Action Along(const Vec3 &axis) {
    return [this, axis] {
      edited.primaryAxis = axis;
      // The three axis fields show edited.primaryAxis, so they have to be refreshed here or they
      // would keep the previous direction.
      UpdateData(false);
      ApplyToMachine();
    };
  }

  void UpdateControls() override {
    // Five axes include the fourth, so FiveAxis enables both groups, FourAxis the first one only,
    // and ThreeAxis neither.
    const bool hasFifth = edited.kind == MachineKind::FiveAxis,
               hasFourth = hasFifth || edited.kind == MachineKind::FourAxis;
    for (int axis = 0; axis < 3; ++axis) {
      EnableWithSpin(edited.primaryCentre[axis], hasFourth);
      // The axis numbers open only under Specify, since the X and Y choices fill them in. Their
      // rows are made without spin ids, hence Enable and not EnableWithSpin.
      Enable(edited.primaryAxis[axis], hasFourth && axisChoice == AxisChoice::Specify);
      EnableWithSpin(edited.secondaryCentre[axis], hasFifth);
      Enable(edited.secondaryAxis[axis], hasFifth);
    }
    Enable({kPickFourth, axisChoice}, hasFourth);
    Enable({kPickFifth, outputRotated}, hasFifth);
    EnableWithSpin(edited.gageLength, hasFifth);
  }

  void OnOK() override {
    // The check box has a member of its own and reaches the record only here. It must be copied
    // before the base class saves edited, or the choice would be lost.
    edited.keepRotatedCoordinates = outputRotated;
    LiveMachinePage::OnOK();
  }

  AxisChoice axisChoice = AxisChoice::Specify;
  std::int32_t outputRotated;
};

// An axis that is neither X nor Y stays until the user chooses.
class CFourthAxisTableParams : public LiveMachinePage {
 public:
  // An x of exactly 1 selects the A option and anything else the B option. A Z axis therefore
  // shows as B, while the record keeps Z.
  CFourthAxisTableParams(MachineRecord &record, MachineChanged onChange)
      : LiveMachinePage(tr("Set 4th Axis Table Rotation Params"), record, std::move(onChange)),
        axisIsY(record.primaryAxis.x != 1) {}

 private:
  Dialog Describe() override {
    const Action turn = [this] {
      // No refresh is needed, as this page has no fields that show the axis.
      edited.primaryAxis = axisIsY ? kAxisY : kAxisX;
      ApplyToMachine();
    };
    const Group axis{tr("Rotation Axis "),
                     {{Option(1392, tr("A Axis (X Axis)"), axisIsY, 0).Then(turn)},
                      {Option(1393, tr("B Axis (Y Axis)"), axisIsY, 1).Then(turn)}},
                     {Picture(kNoId, 390)}};
    Vec3 &centre = edited.primaryCentre;
    const Group point{tr("Rotation Center"),
                      {{Label(tr("X")), LiveNumber(1162, centre.x, 1154),
                        Button(1344, tr("Pick Center ..."), [this] { PickPoint(Taking(edited.primaryCentre)); })},
                       {Label(tr("Y")), LiveNumber(1163, centre.y, 1149)},
                       {Label(tr("Z")), LiveNumber(1164, centre.z, 1151)}}};
    return {{{axis, point}}};
  }

  std::int32_t axisIsY;
};

// The page keeps a reference to machine and the sheet stays open after this returns, so the record
// must outlive the sheet. The callbacks are moved into the page for the same reason.
template <class Page>
void Open(const QString &caption, int helpId, MachineRecord &machine, MachineChanged changed) {
  auto *sheet = new CPickPropertySheet(caption);
  sheet->SetHelpID(helpId);
  sheet->RemoveApplyButton();
  sheet->MakePage<Page>(machine, std::move(changed));
  sheet->Create();
}

}  // namespace

void OpenMachineSetup(MachineRecord &machine, MachineChanged changed) {
  Open<CMachineSetupPage>(tr("Setup Machine"), 1347, machine, std::move(changed));
}

void OpenTableRotationParams(MachineRecord &machine, MachineChanged changed) {
  Open<CFourthAxisTableParams>(tr("Set 4th Axis Table Rotation Params"), 1264, machine, std::move(changed));
}
