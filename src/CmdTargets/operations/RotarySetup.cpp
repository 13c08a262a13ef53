/*
 * Measures where the rotary axis runs against the X and Y axes, the middle of the part and the
 * middle of the stock, and asks the user when they don't fit. Changes of the axis take another
 * path: SetUpAxis alters the machine and hands its former state to rotary_FollowMachine, which
 * compares the two and puts out of date what depended on the old one. So the machine must be
 * copied before it is changed.
 */
#include "CmdTargets/operations/RotarySetup.h"

#include <cstdlib>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/contact/stock/stock.h"

namespace {

bool Confirm(const UserText &question) { return std::getenv("QRX_NOROTARYAXISCHECK") || appsup_Ask(question); }

void SetUpAxis(PartModel &part) {
  const BoundingBox box = part.GetPartBox();
  MachineRecord &machine = part.machine;
  const MachineRecord before = machine;
  machine.kind = MachineKind::FourAxis;
  machine.primaryCentre = bbox_Centre(box);
  // Only a clearly longer X side gives the X axis: 100 by 50 turns about X, 50 by 50 about Y.
  machine.primaryAxis = bbox_Size(box).x > bbox_Size(box).y + kPointTolerance ? kAxisX : kAxisY;
  machine.id = NextObjectId();
  rotary_FollowMachine(before, part);
}

double DistanceFromAxis(const StockRecord &stock, const MachineRecord &machine) {
  return RotaryAxis{machine.primaryCentre, machine.primaryAxis}.RadiusOf(bbox_Centre(stock.box));
}

// How far from the axis the middle of a stock must be to count as beside it. A shaft with a flat is nearer, and rapid
// moves keep farther off the stock than this.
double LeastAside(const PartModel &part) { return part.IsMetric() ? 0.6 : 0.024; }

// Whether the part is only a drawing, and its stock is on the axis. The curves may then lie on one side of the bar.
bool IsDrawingInBarOnAxis(const PartModel &part) {
  const StockRecord *stock = part.GetStock();
  return part.GetSurfaceCount() == 0 && stock && DistanceFromAxis(*stock, part.machine) < LeastAside(part);
}

// Only the direction from the axis centre to the middle of the part is tested, so the distance
// allowed aside grows with the distance along. With the axis along X, an offset of 30 along and
// 0.5 aside gives about 0.9999, which passes; 3 along and 0.5 aside gives 0.986, which passes only
// for a drawing in a bar on the axis.
bool IsPartOnAxis(const PartModel &part) {
  constexpr double kNear = 0.001;
  const Vec3 way = UnitOrZero(bbox_Centre(part.GetPartBox()) - part.machine.primaryCentre, kNear);
  const double along = part.machine.primaryAxis.y == 1 ? way.y : way.x;
  return way == Vec3{} || bs_IsEqualTol(std::abs(along), 1, kNear) || IsDrawingInBarOnAxis(part);
}

// Whether the stock is a bar, which a chuck holds about the axis. A box round a part that lies elsewhere is a block on
// the table.
bool IsBar(const StockRecord &stock, const PartModel &part) {
  const bool isRound = stock.kind == StockKind::Cylinder || stock.kind == StockKind::PartCylinder;
  return isRound || (stock.kind == StockKind::PartBox && IsPartOnAxis(part));
}

}  // namespace

bool rotary_IsSameAxis(const MachineRecord &a, const MachineRecord &b) {
  // Compared exactly, so even a tiny shift counts as another axis.
  return a.primaryAxis == b.primaryAxis && a.primaryCentre == b.primaryCentre;
}

void rotary_OutdateWhatTurns(const MachineRecord &before, ObjectId since, PartModel &part) {
  const bool axisChanged = !rotary_IsSameAxis(before, part.machine);
  if (!axisChanged && before.toolChangePoint == part.machine.toolChangePoint) return;
  bool onTurnedTable = false;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    // Whether the table is turned follows from the operations before, so this state is kept up
    // even for those below `since`, which are skipped only afterwards.
    if (op->type == MopType::SetMcs) onTurnedTable = false;
    if (op->rotation) onTurnedTable = op->rotation->angle != 0;
    // An operation with a rotation depends on the tool change point as well as on the axis; the
    // others matter only when the axis has changed.
    const bool depends = op->rotation || (axisChanged && (onTurnedTable || mop_IsFourthAxis(*op)));
    if (op->id < since || !depends) continue;
    part_Outdate(*op);
    part.UpdateAllViews(HintOperationChanged, op.get());
  }
}

void rotary_FollowMachine(const MachineRecord &before, PartModel &part) {
  const bool hasAxis = part.machine.kind != MachineKind::ThreeAxis;
  // A new tool change point alone leaves this flag as it was.
  if (before.kind != part.machine.kind || !rotary_IsSameAxis(before, part.machine)) part.setup.axisIsSetUp = hasAxis;
  rotary_OutdateWhatTurns(before, 0, part);
  part.UpdateAllViews(HintMachineChanged);
}

bool rotary_CheckAxis(PartModel &part) {
  if (part.machine.kind != MachineKind::ThreeAxis) return rotary_AcceptsAxis(part);
  SetUpAxis(part);
  return true;
}

bool rotary_AcceptsAxis(const PartModel &part) {
  const Vec3 &axis = part.machine.primaryAxis, &centre = part.machine.primaryCentre;
  // The centre may slide along its own axis: (40, 0, 0) passes for X, (40, 5, 0) asks.
  if (axis.x == 1 && !bs_PointsEqualTol(centre, {centre.x, 0, 0}, kPointTolerance)) {
    return Confirm(
        {62307,
         "Rotary axis center is not on X Axis!  Make sure your machine can handle this.  If not, change "
         "Rotation Center to lie on the X axis using the Set Rotation Params dialog.  Do you want to continue?"});
  }
  if (axis.y == 1 && !bs_PointsEqualTol(centre, {0, centre.y, 0}, kPointTolerance)) {
    return Confirm(
        {62308,
         "Rotary axis center is not on Y Axis!  Make sure your machine can handle this.  If not, change "
         "Rotation Center to lie on the Y axis using the Set Rotation Params dialog.  Do you want to continue?"});
  }
  return true;
}

bool rotary_CheckPartOnAxis(const PartModel &part) {
  return IsPartOnAxis(part) ||
         Confirm({62287, "Rotation axis is not aligned with the center of the part.  Do you want to proceed?"});
}

bool rotary_CheckBarOnAxis(const PartModel &part) {
  const StockRecord *stock = part.GetStock();
  if (!stock || !IsBar(*stock, part)) return true;
  // The rounding is for the message only, such as 12.34 shown as 12.3 in metric; the decision uses
  // the exact distance.
  const double aside = DistanceFromAxis(*stock, part.machine), digit = part.IsMetric() ? 0.1 : 0.001;
  if (aside < LeastAside(part)) return true;
  return Confirm({0,
                  "The stock is a bar whose centre is %1 away from the rotation axis.  Do you want to proceed?",
                  {text_Format("%.4g", std::round(aside / digit) * digit)}});
}
