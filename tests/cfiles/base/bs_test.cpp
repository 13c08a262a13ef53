/*
 * Checks the basic geometry helpers along with rounding, colours, ids and units. Many calls return
 * a status and write their result through the last argument, so the status is asserted before the
 * value is used. Random frames supply known axes, from which the expected results follow.
 * Tolerances and the id counter are shared state, which their tests set before checking it.
 */
#include "cfiles/base/geometry/bs.h"

#include "cfiles/base/color.h"
#include "cfiles/base/objectid.h"
#include "cfiles/base/util.h"
#include "support/check.h"
#include "support/random.h"

namespace {

TEST(Tolerances, FollowTheUnits) {
  bs_SetTolerance(Tolerance::General, 0.5);
  EXPECT_EQ(bs_GetTolerance(Tolerance::General), 0.5);
  // Choosing units replaces the 0.5 that was set by hand.
  bs_SetUnitTolerances(true);
  EXPECT_EQ(bs_GetTolerance(Tolerance::General), 0.01);
  EXPECT_EQ(bs_GetTolerance(Tolerance::Length), std::nextafter(1e-5, 0));
  // Shorter than the metric length tolerance just below 1e-5, so it has no direction there, yet it
  // passes once the other units are chosen.
  Vec3 tiny{5e-6, 0, 0};
  EXPECT_EQ(bs_Normalize(tiny), Status::Degenerate);

  bs_SetUnitTolerances(false);
  EXPECT_FALSE(bs_IsMetric());
  EXPECT_EQ(bs_GetTolerance(Tolerance::General), 0.001);
  EXPECT_OK(bs_Normalize(tiny));
  EXPECT_EQ(tiny, kAxisX);
}

TEST(Rounding, HalvesGoDown) {
  const double cases[][2] = {{2.5, 2}, {-2.5, -3}, {2.51, 3}, {2.999999999999999, 3}, {2.000000000000001, 2}, {7, 7}};
  for (const auto &[value, rounded] : cases) EXPECT_EQ(bs_Round(value), rounded) << value;
  EXPECT_DOUBLE_EQ(bs_RoundToDecimals(1.23456, 3), 1.235);
  // Negative decimals count as none here: rounding to tens would give 0.
  EXPECT_EQ(bs_RoundToDecimals(1.6, -1), 2);
}

TEST(Angles, FindTheTurnThatARotationMade) {
  Random random;
  for (int trial = 0; trial < 2000; ++trial) {
    const Matrix3 axes = random.Frame(0).axes;
    // Stays clear of 0 and of a full turn, where a tiny error could make the angle jump from one
    // end to the other.
    const double turn = random.Real(0.01, kTwoPi - 0.01);
    const Vec3 turned = bs_RotateVector(axes.x, axes.z, turn);
    ASSERT_TRUE(IsNear(turned, axes.x * std::cos(turn) + axes.y * std::sin(turn)));
    // With an axis the angle runs through the full turn, without one it is the smaller of the two:
    // a turn of 4 gives 4 and about 2.283.
    double around = 0, shortest = 0;
    ASSERT_OK(bs_VectorAngle(axes.x * 3, turned * 7, axes.z, around));
    ASSERT_OK(bs_VectorAngle(axes.x, turned, std::nullopt, shortest));
    ASSERT_NEAR(around, turn, 1e-9);
    ASSERT_NEAR(shortest, std::min(turn, kTwoPi - turn), 1e-9);
    ASSERT_NEAR(bs_VectorAngle2D(axes.x, bs_RotateVector(axes.x, kAxisZ, turn)).degrees, turn * 180 / kPi, 1e-7);
  }
}

TEST(Angles, SnapAndRefuseWhatHasNoDirection) {
  double angle = 1;
  // The angle is just below a full turn and must snap to 0.
  EXPECT_OK(bs_VectorAngle(kAxisX, {1, -1e-7, 0}, kAxisZ, angle));
  EXPECT_EQ(angle, 0);
  EXPECT_EQ(bs_VectorAngle(kAxisX, {1e-7, 0, 0}, kAxisZ, angle), Status::Degenerate);
  EXPECT_EQ(bs_VectorAngle2D(kAxisX, {1e-15, -1, 0}).cosine, 0);
  EXPECT_EQ(bs_VectorAngle2D(kAxisX, {-1, -1e-15, 0}).degrees, 180);
  EXPECT_EQ(bs_VectorAngle2D(kAxisZ, {-1, -1, 0}).degrees, 0);
  // Half the angle has the cosine (10 - 5) / 10 = 0.5, so it is 60 degrees and the whole 120.
  EXPECT_OK(bs_ArcAngleForSagitta(10, 5, angle));
  EXPECT_NEAR(angle, kTwoPi / 3, 1e-12);
  EXPECT_EQ(bs_ArcAngleForSagitta(1, 2, angle), Status::BadArgument);
}

TEST(Frames, AreRightHandedAndLeadThereAndBack) {
  Random random;
  for (int trial = 0; trial < 1000; ++trial) {
    const Vec3 normal = random.Direction(), point = random.Point(100);
    CoordFrame frame{random.Point(100)};
    ASSERT_OK(bs_FrameFromNormal(normal * 5, frame.axes));
    ASSERT_TRUE(IsNear(Cross(frame.axes.x, frame.axes.y), normal));
    ASSERT_TRUE(IsNear(ToLocal(frame, ToWorld(frame, point)), point));
    ASSERT_TRUE(IsNear(bs_TriangleNormal(point, point + frame.axes.x, point + frame.axes.y * 2), normal));
    Matrix3 fromXZ, fromXY;
    ASSERT_OK(bs_FrameFromXZ(frame.axes.x * 2, normal, fromXZ));
    ASSERT_OK(bs_FrameFromXY(frame.axes.x, frame.axes.y * 2, fromXY));
    ASSERT_TRUE(IsNear(fromXZ.y, frame.axes.y) && IsNear(fromXY.z, normal));
    const Matrix3 other = random.Frame(0).axes;
    // The product applies its second matrix first.
    ASSERT_TRUE(IsNear(bs_MatrixMultiply(frame.axes, other) * point, frame.axes * (other * point)));
  }
}

TEST(Frames, ChooseTheirXAxisAndRefuseSkewOnes) {
  Matrix3 axes;
  ASSERT_OK(bs_FrameFromNormal(kAxisZ, axes));
  EXPECT_EQ(axes, Matrix3());
  ASSERT_OK(bs_FrameFromNormal(kAxisY, axes));
  EXPECT_EQ(axes.x, -kAxisZ);
  EXPECT_EQ(bs_FrameFromNormal({}, axes), Status::Degenerate);
  // About half a degree off the right angle is refused, not corrected.
  EXPECT_EQ(bs_FrameFromXY(kAxisX, {0.01, 1, 0}, axes), Status::Degenerate);
}

TEST(Points, TellCollinearAndConcave) {
  bool collinear = false;
  EXPECT_TRUE(bs_PointsCollinear({}, {2, 2, 2}, {1, 1, 1}, collinear) == Status::Ok && collinear);
  EXPECT_TRUE(bs_PointsCollinear({}, {2, 2, 2}, {3, 3, 3.001}, collinear) == Status::Ok && !collinear);
  EXPECT_EQ(bs_PointsCollinear({}, {}, kAxisX, collinear), Status::Degenerate);
  // Both normals lean along x. Where they lean towards each other the faces form a valley, which
  // is concave; swapped they form a ridge.
  const Vec3 left{-0.6, 0, 0.8}, right{0.6, 0, 0.8};
  EXPECT_TRUE(bs_IsConcaveJoin({}, right, kAxisX, left));
  EXPECT_FALSE(bs_IsConcaveJoin({}, left, kAxisX, right));
  EXPECT_FALSE(bs_IsConcaveJoin({}, left, kAxisX, left));
}

TEST(Boxes, StartEmptyAndCountTheirBorders) {
  BoundingBox box;
  EXPECT_FALSE(bbox_IsValid(box) || bbox_Overlaps(box, {{}, {1, 1, 1}}));
  bbox_AddPoint(box, {0.1, 0.7, 0});
  bbox_ExpandBy(box, 0.3);
  EXPECT_TRUE(bbox_IsValid(box) && bbox_Contains2D(box, box) && bbox_ContainsPoint(box.max, box));
  // Seen from above it meets the box at a single corner, which counts as overlap, but it lies 1
  // higher.
  const BoundingBox above{box.max + kAxisZ, box.max + Vec3{1, 1, 2}};
  EXPECT_TRUE(bbox_Overlaps2D(box, above));
  EXPECT_FALSE(bbox_Overlaps(box, above) || bbox_Contains2D(above, box));
}

TEST(Colours, ArePackedBlueFirst) {
  EXPECT_EQ(bs_PaletteColor(25), 0x0080FFu);
  EXPECT_EQ(bs_ColorToRgb(bs_PaletteColor(46)), bs_SetRgb(64, 0, 64));
  for (int index : {-1, 47, 48}) EXPECT_EQ(bs_PaletteColor(index), 0xFFFFFFu);
  EXPECT_EQ(bs_SetRgbaClamped(-1, 0.5, 2, 1).blue, 1);
}

TEST(ObjectIds, CountOnAndAreNeverLowered) {
  SetObjectIdCounter(7);
  EXPECT_EQ(NextObjectId(), 7);
  // The counter stands at 8 after handing out 7, so raising it to 3 changes nothing.
  EXPECT_EQ(RaiseObjectId(3), 8);
  EXPECT_EQ(RaiseObjectId(20), 20);
  EXPECT_EQ(NextObjectId(), 20);
}

TEST(Units, AgreeWithTheirSizesInMillimetres) {
  const double millimetres[] = {304.8, 1609344, 1e6, 1e-3, 25.4e-6, 0.0254, 25.4, 1, 10, 1000};
  for (int from = 1; from <= 10; ++from) {
    for (int to = 1; to <= 10; ++to) {
      // The n-th size belongs to unit n: from 1 to 7 gives 304.8 / 25.4 = 12.
      EXPECT_DOUBLE_EQ(util_ConvertLength(LengthUnit{from}, 1, LengthUnit{to}),
                       millimetres[from - 1] / millimetres[to - 1]);
    }
  }
  EXPECT_EQ(util_ConvertLength(LengthUnit::None, 3, LengthUnit::Millimetre), 3);
  EXPECT_EQ(util_BaseLengthUnit(LengthUnit::Foot), LengthUnit::Inch);
  EXPECT_EQ(util_BaseLengthUnit(LengthUnit::Metre), LengthUnit::Millimetre);
}

}  // namespace
