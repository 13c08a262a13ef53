/*
 * Carries what was set up for a part through its moves, its turns and its replacement by another
 * part. The values lie partly here, in `next` and `sheets`, and partly in the model's operations,
 * machine and plane manager, so a move goes through these in turn and only then tells the views.
 * For a replacement, BeginPart takes one snapshot, and MakeWay gives it back through PutBack,
 * which drops it so that the next BeginPart can take a new one. Clear goes through the same
 * PutBack, but with fresh defaults.
 */
#include "CmdTargets/part/PartSetup.h"

#include <cfloat>

#include "CmdTargets/part/PartModel.h"
#include "CmdTargets/part/StockZeros.h"
#include "cfiles/base/geometry/bs.h"

namespace {

using Clearance = MopClearanceParams MachiningDefaults::*;
// PutBack goes through this list. A clearance block that is missing here would keep its absolute
// height when the part is replaced.
constexpr Clearance kClearances[] = {&MachiningDefaults::clearance, &MachiningDefaults::clearance4};

MopFeedsSpeeds FeedsFor(UnitMode mode, const std::optional<CFeedsSpeedsDatabase> &feedsDatabase,
                        const std::string &stockMaterial = {}) {
  constexpr int kFlutes = 2;
  if (!feedsDatabase) return {};
  return feedsDatabase->FillFeedsRecord(mode, 2 * kBaseLength[mode], kFlutes, stockMaterial);
}

// Draws new ids on every call, so the blocks of the two units don't share theirs.
MachiningDefaults DefaultsFor(UnitMode mode, const std::optional<CFeedsSpeedsDatabase> &feedsDatabase) {
  return {.clearance = {.id = NextObjectId()},
          .clearance4 = {.id = NextObjectId()},
          .feeds = FeedsFor(mode, feedsDatabase),
          .arcParams = ClsArc_DefaultParams(mode == UnitMode::Millimetre)};
}

// Moves the typed heights of a cut along with the part. A height that is not set is the largest number, and stays so.
// Round an axis heights are distances from the axis and stay, but the limits along it move.
void MoveCut(MopType type, const MachineRecord &machine, const Vec3 &way, MopCutParams &cut) {
  if (type == MopType::FourthAxisFinishing) {
    // An axis that isn't exactly along X counts as one along Y. A move by (5, 2, 1) shifts both
    // limits by 5 in the first case and by 2 in the second.
    const double along = machine.primaryAxis.x == 1 ? way.x : way.y;
    cut.lowLimit() += along;
    cut.highLimit() += along;
  } else if (type != MopType::FourthAxisEngraving) {
    // An unset height needs no test of its own: DBL_MAX + 10 rounds back to DBL_MAX, while a typed
    // -5 becomes 5.
    cut.givenZ += way.z;
    cut.bottomZ += way.z;
  }
}

bool TurnsTheTable(const MopRecord &op) { return op.rotation || mop_IsFourthAxis(op); }

// A level counts only if its switch is on and a number was set. The absolute value makes -DBL_MAX
// count as unset, too.
bool HasTypedLevel(const MopCutParams &cut) {
  return (cut.useGivenZ && std::abs(cut.givenZ) < DBL_MAX) || (cut.useBottomZ && std::abs(cut.bottomZ) < DBL_MAX);
}

bool HasTypedHeight(const MopRecord &op) {
  const bool isClearance = op.clearance && op.clearance->clearanceMode == ClearanceMode::Absolute;
  return !mop_IsFourthAxis(op) && (isClearance || (op.strategy && HasTypedLevel(op.strategy->cut)));
}

// True for half a turn about Y, which reverses X and Z. Two axes are enough, as the third follows
// from them in a right-handed frame.
bool TurnsOverSideways(const Matrix3 &axes) {
  return bs_PointsEqualTol(axes.x, -kAxisX, kPointTolerance) && bs_PointsEqualTol(axes.z, -kAxisZ, kPointTolerance);
}

}  // namespace

// Reads the model's feedsDatabase at once, so the model must have constructed that before its
// setup.
PartSetup::PartSetup(PartModel &model) : part(model) {
  for (const UnitMode mode : kUnitModes) next[mode] = DefaultsFor(mode, part.feedsDatabase);
}

void PartSetup::CutMaterial(const std::string &material) {
  // Choosing the same material again must not overwrite feeds that were changed or copied from an
  // operation since.
  if (material == stockMaterial) return;
  stockMaterial = material;
  for (const UnitMode mode : kUnitModes) next[mode].feeds = FeedsFor(mode, part.feedsDatabase, material);
}

// The part moves.

void PartSetup::MoveAlong(const Vec3 &way) {
  part.simulation.MoveStock(way);
  sheets.MoveZeros(part.GetUnitMode(), way);
  MoveNextSheets(way);
  MoveOperations(way);
  if (std::ranges::any_of(part.GetOperationRing(), [](const auto &op) { return TurnsTheTable(*op); })) {
    MoveRotaryAxis(way);
  }
  // Taken only now, since MoveOperations has just moved the frames in the operations, and before
  // the views are told.
  part.csysMan.GetMcs().frame = part.GetOperationMcs(part.GetCurrentOperation());
  part.UpdateAllViews(HintClearanceChanged);
  part.UpdateAllViews(HintOperationChanged);
}

// Whether the heights of an operation count from a Set MCS before it. That zero moves with the part, so the heights
// stay.
bool PartSetup::CountsFromZero(const MopRecord *op) const {
  // Null, as MoveNextSheets passes it, stands for the operation that is made next.
  const MopRecord *setBy = part.FindSetupOperation(op);
  return setBy && setBy->mcsFrame;
}

void PartSetup::MoveOperations(const Vec3 &way) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    // Must come before the test below, for a zero moves even when another one precedes it. With a
    // move up by 10, a zero at height 0 goes to 10, and a later bottom of -5 stays -5. Without a
    // zero before it, that bottom becomes 5.
    if (op->mcsFrame) op->mcsFrame->origin += way;
    // Also for operations whose numbers stay: the zero they count from has moved, and the toolpath
    // with it.
    part_Outdate(*op);
    if (CountsFromZero(op.get())) continue;
    if (op->strategy) MoveCut(op->type, part.machine, way, op->strategy->cut);
    if (op->clearance && !mop_IsFourthAxis(*op)) op->clearance->clearanceZ += way.z;
    if (!op->cutLevels) continue;
    for (double &level : *op->cutLevels) level += way.z;
  }
}

void PartSetup::MoveNextSheets(const Vec3 &way) {
  if (CountsFromZero(nullptr)) return;
  const UnitMode units = part.GetUnitMode();
  // clearance4 stays, because round an axis the clearance is a distance from that axis.
  next[units].clearance.clearanceZ += way.z;
  sheets.ChangeCuts(units, [&](MopType type, MopCutParams &cut) { MoveCut(type, part.machine, way, cut); });
}

void PartSetup::MoveRotaryAxis(const Vec3 &way) {
  part.machine.primaryCentre += way;
  part.machine.secondaryCentre += way;
  part.machine.id = NextObjectId();
  part.UpdateAllViews(HintMachineChanged);
}

// The part turns.

void PartSetup::TurnAlong(FrameMapping direction, const CoordFrame &frame) {
  part.simulation.TurnStock(direction, frame);
  zeros_LeaveSide(part);
  const std::string names = NamesOfUnturned();
  if (direction == FrameMapping::ToWorld || names.empty()) return;
  const UserText turned{0, "The part has turned, but not what was set up on it.  Please check: %1.", {names}};
  if (!TurnsOverSideways(frame.axes)) return appsup_ShowMessage(turned);
  appsup_ShowMessage(
      {0, "%1\nTurn the blank over in the same way: its left edge to the right.", {appsup_Text(turned)}});
}

// Lists each operation once, even if it has both a zero and a typed height, and the rotary axis
// once at the end, however many operations turn about it. An empty result means that nothing needs
// checking, and TurnAlong then shows no message.
std::string PartSetup::NamesOfUnturned() const {
  std::string names;
  const auto add = [&](const std::string &name) { names += (names.empty() ? "" : ", ") + name; };
  bool turnsTheTable = false;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    turnsTheTable |= TurnsTheTable(*op);
    if (op->mcsFrame || HasTypedHeight(*op)) add(mop_NameInMessages(*op));
  }
  if (turnsTheTable) add(appsup_Text({0, "the rotary axis"}));
  return names;
}

// The tool is kept as a plain pointer, so it must still exist when PutBackChoice is called.
NextChoice PartSetup::GetChoice() const {
  return {part.currentTool, part.GetDefaults(), part.database.GetCurves().GetSelected()};
}

void PartSetup::PutBackChoice(const NextChoice &choice) {
  part.currentTool = choice.tool;
  part.GetDefaults() = choice.blocks;
  part.database.SelectCurves(choice.curves);
}

// Another part comes.

void PartSetup::BeginPart() {
  if (withoutPart) return;
  withoutPart = {.next = next,
                 .sheets = sheets,
                 .primaryCentre = part.machine.primaryCentre,
                 .secondaryCentre = part.machine.secondaryCentre,
                 .plane = part.planeMan.grid.frame,
                 .axisIsSetUp = axisIsSetUp};
}

// Starts the next operations from the values in `before`. Of the clearances only absolute ones are replaced: those
// above part or stock fit every part.
void PartSetup::PutBack(const WithoutPart &before) {
  for (const UnitMode mode : kUnitModes) {
    for (const Clearance block : kClearances) {
      MopClearanceParams &clearance = next[mode].*block;
      // The mode of the present block decides, not that of the earlier one. Feeds and arc
      // parameters aren't touched here, and so outlast the part.
      if (clearance.clearanceMode == ClearanceMode::Absolute) clearance = before.next[mode].*block;
    }
  }
  sheets = before.sheets;
  axisIsSetUp = before.axisIsSetUp;
  withoutPart.reset();
  ForgetPart();
}

void PartSetup::ForgetPart() {
  lastProgram.clear();
  convertible.reset();
  posted = {};
}

void PartSetup::Clear() {
  WithoutPart first;
  for (const UnitMode mode : kUnitModes) {
    first.next[mode] = DefaultsFor(mode, part.feedsDatabase);
    // PutBack leaves the feeds alone, so they are reset here.
    next[mode].feeds = first.next[mode].feeds;
  }
  PutBack(first);
  // Goes with the feeds, which were just filled without a material. If the old name stayed,
  // choosing that material again would return early in CutMaterial and leave these feeds in place.
  stockMaterial.clear();
  part.machine = part_NewMachine();
  part.ResetConstructionPlane();
}

void PartSetup::MakeWay() {
  if (!withoutPart) return ForgetPart();
  part.machine.primaryCentre = withoutPart->primaryCentre;
  part.machine.secondaryCentre = withoutPart->secondaryCentre;
  // Only the plane comes back; spacing, margin and extents stay as they are now. Going through
  // LoadFromGrid also renews `savedGrid`, so cancelling the grid's pages can't bring back the old
  // plane.
  ConstructionGrid grid = part.planeMan.grid;
  grid.frame = withoutPart->plane;
  part.planeMan.LoadFromGrid(grid);
  // A copy, because PutBack resets `withoutPart`, and a reference into it would dangle from then
  // on.
  PutBack(WithoutPart(*withoutPart));
}

void PartSetup::TakeOwnMachine(const MachineRecord &stored) {
  part.machine = stored;
  part.machine.id = NextObjectId();
  // A rotary machine from a part file counts as set up, so TakeMachineFrom won't replace it later.
  axisIsSetUp = stored.kind != MachineKind::ThreeAxis;
}

void PartSetup::TakeMachineFrom(const MachineRecord &knowledge) {
  // Noted before the machine is overwritten. The zero vector means that no point was set: (0, 0,
  // 0) gives way to the knowledge base's point, while (0, 0, 50) stays.
  const Vec3 toolChange = part.machine.toolChangePoint;
  if (!axisIsSetUp) part.machine = knowledge;
  part.machine.toolChangePoint = toolChange == Vec3{} ? knowledge.toolChangePoint : toolChange;
  part.machine.id = NextObjectId();
}
