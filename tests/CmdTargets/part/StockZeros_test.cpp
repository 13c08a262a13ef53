/*
 * Checks that zeros go along when the stock or the solid part on which they sit gives way to
 * another. The tests build a part, let zeros_NotePlaces record where its zeros lie, set the next
 * stock and call zeros_FollowStock, which asks the user and gives back the moves. The answer
 * therefore has to be in User before that call. zeros_Move then takes the moves back and makes
 * them again, as undo and redo would. Random trials get their expected places from PointAt and
 * count the moves, so that a run in which hardly anything moves fails.
 */
#include "CmdTargets/part/StockZeros.h"

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// A block of whole lengths.
BoundingBox SomeBlock(double unit, Random &random) {
  const Vec3 corner{unit * random.Int(-20, 20), unit * random.Int(-20, 20), unit * random.Int(-20, 20)};
  return {corner, corner + Vec3{unit * random.Int(5, 40), unit * random.Int(5, 40), unit * random.Int(5, 40)}};
}

// Where a zero with these axes lies, of which the shares of the block's extents along them are known.
Vec3 PointAt(const Vec3 &shares, const Matrix3 &axes, const BoundingBox &block) {
  // The axes have unit length and stand at right angles, so a point is the sum of its reaches
  // along them. With a block from 0 to 10 in x and a share of 0.5, the x axis adds 5.
  Vec3 point;
  for (int axis = 0; const Vec3 &along : {axes.x, axes.y, axes.z}) {
    double low = DBL_MAX, high = -DBL_MAX;
    // The three bits of corner choose min or max for x, y and z. With slanted axes any of the
    // eight corners may reach farthest, so all are tried.
    for (int corner = 0; corner < 8; ++corner) {
      const double reach = Dot(along, {corner & 1 ? block.min.x : block.max.x, corner & 2 ? block.min.y : block.max.y,
                                       corner & 4 ? block.min.z : block.max.z});
      low = std::min(low, reach);
      high = std::max(high, reach);
    }
    point += along * std::lerp(low, high, shares[axis++]);
  }
  return point;
}

// The origin before the change and the one that is due after a Yes. The checks reach the zero
// through op, so an operation has to keep its address while others are added.
struct Zero {
  MopRecord *op;
  Vec3 shares, before, after;
};

TEST(StockZeros, GoOverToTheSamePlaceOfTheNextStock) {
  Random random;
  User user;
  int moved = 0;
  for (int trial = Trials(400); trial > 0; --trial) {
    PartModel part;
    part.SetUnitMode(kUnitModes[random.Int(0, 1)]);
    // 0.04 inch is about a millimetre, so blocks and tolerances are of similar real size in both
    // modes.
    const double unit = part.IsMetric() ? 1 : 0.04;
    const BoundingBox first = SomeBlock(unit, random);
    // Now and then the same block comes again, and then nothing may move.
    const BoundingBox second = random.Chance(0.1) ? first : SomeBlock(unit, random);
    std::vector<Zero> zeros;
    bool isAnyToMove = false;
    for (int i = random.Int(1, 3); i > 0; --i) {
      const Matrix3 axes = random.Chance() ? Matrix3{} : random.Frame(1).axes;
      const Vec3 shares{random.Int(0, 2) / 2.0, random.Int(0, 2) / 2.0, random.Int(0, 2) / 2.0};
      // An extent is at least 5 units, so places half an extent apart are at least 2.5 apart. A
      // shift of 0.3 thus hits no other place, and is still far above the tolerance of 0.02.
      const Vec3 place = PointAt(shares, axes, first), beside = place + axes.x * unit * 0.3;
      const bool isOnStock = random.Chance(0.7);
      MopRecord &op = part.AddOperation(SetMcs({isOnStock ? place : beside, axes}));
      const Vec3 next = isOnStock ? PointAt(shares, axes, second) : beside;
      // Goes by the tolerance that expectAt uses, so a question is due exactly when a check could
      // tell the two places apart.
      isAnyToMove |= !IsNear(next, op.mcsFrame->origin, 0.02 * unit);
      zeros.push_back({&op, shares, op.mcsFrame->origin, next});
    }
    SetBoxStock(first, part);
    zeros_NotePlaces(part);
    // Places noted on the first stock have to outlast a second noting while the part has no stock.
    // Otherwise the zeros would stay behind below.
    if (random.Chance()) part.simulation.SetStock(nullptr);
    zeros_NotePlaces(part);
    SetBoxStock(second, part);
    const bool agrees = random.Chance(0.8);
    user.answers = {agrees ? Answer::Yes : Answer::No};
    std::vector<ZeroMove> moves = zeros_FollowStock(part);
    // A single question covers up to three zeros that would move.
    EXPECT_EQ(user.TakeMessages(),
              isAnyToMove
                  ? "The zero of \"Set MCS\" is no longer in its place on the stock or the part.  Put it back there?\n"
                  : "");
    const auto expectAt = [&](Vec3 Zero::*place) {
      for (const Zero &zero : zeros) EXPECT_TRUE(IsNear(zero.op->mcsFrame->origin, zero.*place, 0.02 * unit));
    };
    // zeros_FollowStock has already moved the zeros. The first zeros_Move undoes that and the
    // second does it again; after a No the zeros are at their old origins throughout.
    expectAt(agrees ? &Zero::after : &Zero::before);
    moved += static_cast<int>(moves.size());
    zeros_Move(moves, part);
    expectAt(&Zero::before);
    zeros_Move(moves, part);
    expectAt(agrees ? &Zero::after : &Zero::before);
    // Neither a Yes nor a No may lead to the same question again for the same stock.
    EXPECT_TRUE(zeros_FollowStock(part).empty()) << "it asks twice";
    EXPECT_EQ(user.TakeMessages(), "");
  }
  EXPECT_GE(moved, Trials(400) / 4);
}

TEST(StockZeros, WhatWasSetElsewhereStaysThereOnUndo) {
  PartModel part;
  User user;
  // On the block set next, the first zero is at a bottom corner and the second in the middle of
  // the bottom.
  MopRecord &corner = part.AddOperation(SetMcs({})), &middle = part.AddOperation(SetMcs({{5, 5, 0}}));
  SetBoxStock({{0, 0, 0}, {10, 10, 10}}, part);
  zeros_NotePlaces(part);
  SetBoxStock({{-2, -2, 0}, {10, 10, 10}}, part);
  user.answers = {Answer::Yes};
  std::vector<ZeroMove> moves = zeros_FollowStock(part);
  EXPECT_EQ(corner.mcsFrame->origin, Vec3(-2, -2, 0));
  // The middle between -2 and 10 is 4, while z stays at the bottom, 0.
  EXPECT_EQ(middle.mcsFrame->origin, Vec3(4, 4, 0));
  // Undo takes back a move only where the zero still is where that move put it. This one was set
  // anew, so it keeps 7, 7, 7 while the other returns.
  corner.mcsFrame->origin = {7, 7, 7};
  zeros_Move(moves, part);
  EXPECT_EQ(corner.mcsFrame->origin, Vec3(7, 7, 7));
  EXPECT_EQ(middle.mcsFrame->origin, Vec3(5, 5, 0));
}

// A block may lie askew in the chuck, as one with a margin only on top.
TEST(StockZeros, OnTheAxisOfATurningPartGoOnlyAlongThat) {
  // The zero starts at z = 0, the middle of a bar from -5 to 5 or the top of one from -5 to 0. The
  // next bar reaches from -5 to 9, so a free zero goes to its middle, 2, or its top, 9. One held
  // on the axis stays at 0. A table rotation holds it even at the top, but a four-axis machine
  // alone does so only in the middle.
  const struct {
    MachineKind machine;
    bool turns;
    double top;  // of a bar that reaches 5 down
    double zeroAfter;
  } cases[] = {
      {MachineKind::ThreeAxis, false, 5, 2}, {MachineKind::ThreeAxis, true, 5, 0}, {MachineKind::FourAxis, false, 5, 0},
      {MachineKind::FiveAxis, false, 5, 0},  {MachineKind::FourAxis, false, 0, 9}, {MachineKind::FourAxis, true, 0, 0},
  };
  for (const auto &[machine, turns, top, zeroAfter] : cases) {
    PartModel part;
    User user;
    part.machine.kind = machine;
    // The zero's own axes are turned by a quarter, so its move to x = -2 runs along its y axis.
    // The axis of the part counts here, not an axis of the zero.
    MopRecord &zero = part.AddOperation(SetMcs({{}, {kAxisY, -kAxisX, kAxisZ}}));
    if (turns) part.AddOperation(RotateTable(90));
    SetBoxStock({{0, -5, -5}, {30, 5, top}}, part);
    zeros_NotePlaces(part);
    SetBoxStock({{-2, -5, -5}, {30, 5, 9}}, part);
    user.answers = {Answer::Yes};
    zeros_FollowStock(part);
    EXPECT_EQ(zero.mcsFrame->origin, Vec3(-2, 0, zeroAfter));
  }
}

// Moving, scaling and mirroring at these planes turn an upright box into another upright box. The
// bounding box is then still the part itself, and PointAt can work from it.
Movement SomeChange(double unit, Random &random) {
  const Vec3 point{unit * random.Int(-20, 20), unit * random.Int(-20, 20), unit * random.Int(-20, 20)};
  if (random.Chance(0.3)) return MoveBy{point};
  if (random.Chance()) return ScaleBy{{random.Real(1.1, 2), random.Real(1.1, 2), random.Real(1.1, 2)}};
  return MirrorAt{random.Chance() ? MirrorPlane::XZ : MirrorPlane::YZ, point};
}

TEST(StockZeros, OfASolidPartGoBackToTheirPlaceOnItWithTheNextStock) {
  Random random;
  User user;
  int moved = 0;
  for (int trial = Trials(400); trial > 0; --trial) {
    PartModel part;
    part.SetUnitMode(kUnitModes[random.Int(0, 1)]);
    const double unit = part.IsMetric() ? 1 : 0.04;
    const BoundingBox block = SomeBlock(unit, random);
    part.database.AddObject(part.database.CreateSurface(MeshOf(BoxSoup(block))));
    const Matrix3 axes = random.Chance() ? Matrix3{} : random.Frame(1).axes;
    const Vec3 shares{random.Int(0, 2) / 2.0, random.Int(0, 2) / 2.0, random.Int(0, 2) / 2.0};
    MopRecord &zero = part.AddOperation(SetMcs({PointAt(shares, axes, block), axes}));
    zero.placeOnStock = kZeroOfPart;
    zero.placeOnPart = zeros_FindPlaceOnPart(*zero.mcsFrame, part);
    const Vec3 before = zero.mcsFrame->origin;
    // Notes the places before anything changes, as zeros_FollowStock compares with them. It gives
    // the number of moves.
    const auto change = [&](bool changesPart, Newcomer newcomer) {
      zeros_NotePlaces(part);
      if (changesPart) part.database.TransformObjects(kAllObjects, SomeChange(unit, random));
      if (newcomer == Newcomer::Stock) SetBoxStock(SomeBlock(unit, random), part);
      return zeros_FollowStock(part, newcomer).size();
    };
    EXPECT_EQ(change(false, Newcomer::Stock) + change(false, Newcomer::Stock), 0u);
    if (random.Chance(0.2)) {
      // The shift in y is at least 50 units and a block is at most 40 long, so the copy lies clear
      // of the first one.
      const Vec3 beside{unit * random.Int(-90, 90), unit * random.Int(50, 90), 0};
      part.database.AddObject(part.database.CreateSurface(MeshOf(BoxSoup({block.min + beside, block.max + beside}))));
      EXPECT_EQ(change(false, Newcomer::Stock), 0u) << "a copy takes it along";
      continue;
    }
    // The part changes here but no stock comes, so the zero waits without a question. The next
    // stock then has to bring it up, though the places have been noted again in between.
    EXPECT_EQ(change(true, Newcomer::Operations), 0u);
    const Vec3 after = PointAt(shares, axes, part.database.ComputeBoundingBox(kAllSurfaces));
    // Some changes leave the zero's place where it was, and then no question may come.
    const bool leaves = !IsNear(before, after, 0.05 * unit), agrees = random.Chance();
    user.answers = {agrees ? Answer::Yes : Answer::No};
    EXPECT_EQ(user.TakeMessages(), "");
    moved += static_cast<int>(change(false, Newcomer::Stock));
    EXPECT_EQ(user.TakeMessages().empty(), !leaves);
    EXPECT_TRUE(IsNear(zero.mcsFrame->origin, agrees ? after : before, 0.05 * unit));
    if (leaves && !agrees) {
      // After a No the zero is no longer bound to the part, so a further change with a new stock
      // is silent.
      EXPECT_EQ(change(true, Newcomer::Stock), 0u) << "it asks after No";
    }
    EXPECT_EQ(user.TakeMessages(), "");
  }
  EXPECT_GE(moved, Trials(400) / 10);
}

}  // namespace
