// Radial drops and rotary passes against the brute-force drop, for which the part is turned until the tool stands
// upright.
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/contact/rotary/projcrossing.h"
#include "cfiles/contact/turning.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.01, kFluteLength = 12, kLength = 30;
constexpr int kShaftCount = 4, kPartCount = kShaftCount + kHardPartCount;

// About the X axis. The hard parts lie beside it, across it, or far from it.
Soup TurningPart(int number, Random &random) {
  const Soup shaft = TubeSoup(kLength, 1, 24, [](double, double) { return 10; });
  switch (number) {
    case 0: return shaft + PinsSoup(random, kLength, 10.1, 20, 15);
    case 1: return TubeSoup(kLength, 8, 16, [&](double, double) { return random.Real(4, 15); });
    case 2: return BoxSoup({{0, -8, -5}, {20, 8, 5}}) + BoxSoup({{20, -1, -20}, {21, 1, 20}});
    case 3: return PinsSoup(random, kLength, 1, 20, 6);
    default: return Placed(HardPart(number, random), {Vec3{0, -20, 0} + random.Point(random.Chance() ? 1 : 25)});
  }
}

// The machine's coordinates.
struct Pose {
  // `x` runs along the axis, `angle` is counted about it and `radius` is the distance from it.
  // Angle 0 points along Z and a quarter turn along -Y, as PoseOf's atan2(-y, z) has it.
  double x, angle, radius;
};

// One tool over one part, with the part about the X axis of a frame that is sometimes turned and
// moved in space. The rig works in world coordinates, while `soup` is kept in the frame, so drops
// are compared with brute force by way of poses. JudgeAt gives the expected drop for a pose,
// IsRight tests a single position against it, and CheckPass goes through a pass and uses
// DeepestCut for the moves between positions.
class Scene {
 public:
  Scene(const char *toolText, int number, Random &dice)
      : random(dice),
        world(random.Chance() ? random.Frame(1000) : CoordFrame{}),
        tool(ParseTool(toolText, kFluteLength)),
        rig(Placed(TurningPart(number, random), world), *tool, {world.origin, world.axes.x}),
        soup(SoupOf(*rig.geom)),
        reach(BruteForceDrop(*tool, {}).Reach()) {
    // Takes the corners from world coordinates back into the frame, in place. `outside` ends up 1%
    // beyond the corner farthest from the axis, so queries at that radius start clear of the part.
    for (Triangle &triangle : soup) {
      for (Vec3 &corner : triangle) {
        bbox_AddPoint(box, corner = ToLocal(world, corner));
        outside = std::max(outside, 1.01 * std::hypot(corner.y, corner.z));
      }
    }
  }

  Vec3 At(const Pose &pose) const { return ToWorld(world, AboutX(pose.x, pose.angle, pose.radius)); }

  // Outside the part, and mostly over it.
  Pose AnyPose() {
    const Vec3 corner = soup[random.Int(0, std::ssize(soup) - 1)][0];
    if (random.Chance(0.1)) return {corner.x + random.Int(-1, 1) * reach, random.Int(0, 3) * kPi / 2, outside};
    const Vec3 near = corner + random.Point(2 * reach);
    return {near.x, std::atan2(-near.y, near.z), outside};
  }

  // Of the tip; on the axis for an invalid position.
  Pose PoseOf(const ToolPosition &position) const {
    // The angle comes from the query, since a tip on the axis has none.
    const Vec3 query = ToLocal(world, position.query), tip = ToLocal(world, position.tip);
    return {query.x, std::atan2(-query.y, query.z), position.valid ? std::hypot(tip.y, tip.z) : 0};
  }

  // For a drop along Z through the origin, with the rotation axis at z = 0.
  BruteForceDrop JudgeAt(const Pose &pose, double floor = -1) const {
    // The frame's third axis is the tool's direction, and its second lies a quarter turn before
    // it; at angle 0 they are Z and Y themselves. In this frame a radial drop becomes a drop along
    // Z.
    const CoordFrame frame{{pose.x, 0, 0}, {kAxisX, AboutX(0, pose.angle - kPi / 2, 1), AboutX(0, pose.angle, 1)}};
    Soup turned;
    for (const auto &[p, q, r] : soup) {
      if (std::min(std::min(p.x, q.x), r.x) > pose.x + reach + 1 ||
          std::max(std::max(p.x, q.x), r.x) < pose.x - reach - 1)
        continue;
      const Triangle seen{ToLocal(frame, p), ToLocal(frame, q), ToLocal(frame, r)};
      if (bbox_Overlaps(tri_Box(seen), {{-reach - 1, -reach - 1, floor}, {reach + 1, reach + 1, 1e9}}))
        turned.push_back(seen);
    }
    return {*tool, std::move(turned)};
  }

  testing::AssertionResult IsRight(const ToolPosition &position) const {
    const Pose pose = PoseOf(position);
    const BruteForceDrop judge = JudgeAt(pose);
    // An invalid position is right when the tool, thinned by the doubt about its rim, would not
    // stop above the axis; stops below the axis count as 0.
    const double error =
        position.valid ? judge.ErrorOf(pose.radius, {}) : std::max(judge.TipAt({}, -kRimDoubt).value_or(0), 0.0);
    const Vec3 direction = ToWorld(world.axes, AboutX(0, pose.angle, 1));
    // Written as a negation so that an error of NaN fails as well.
    if (!(std::abs(error) <= 4e-6) || !IsNear(position.direction, direction)) {
      return testing::AssertionFailure() << "off by " << error << " at " << Told(pose) << ", valid " << position.valid;
    }
    if (!position.valid) return testing::AssertionSuccess();
    const double height = Dot(position.contact - position.tip, direction);
    const double aside = Length(Cross(position.contact - position.tip, direction));
    // The contact must lie on the tool's outline. The outline is looked up 1e-6 inside and outside
    // the contact's distance from the tool's axis, since along a cylinder's side the height
    // changes by a lot within no width at all.
    if (height < judge.HeightAt(aside - 1e-6) - 1e-5 || height > judge.HeightAt(aside + 1e-6) + 1e-5 ||
        std::abs(Length(position.normal) - 1) > 1e-9 || Dot(position.normal, direction) < -1e-9) {
      return testing::AssertionFailure() << "the contact or its normal is not the tool's at " << Told(pose);
    }
    return IsNear(position.tip, At(pose));
  }

  // The worst of forty drops on the move, of a tool that is thinner by what a wall may be cut.
  double DeepestCut(const ToolPosition &from, const ToolPosition &to) const {
    const Pose a = PoseOf(from), b = PoseOf(to);
    // Takes the shorter way round: from 350 to 10 degrees the difference of -340 becomes 20.
    const double turn = std::remainder(b.angle - a.angle, kTwoPi);
    const double thinner = proj_IsKindPairClose(from, to, kTolerance) ? kTolerance : kTolerance / 2;
    double deepest = 0;
    for (double share = 1.0 / 80; share < 1; share += 1.0 / 40) {
      const Pose pose{std::lerp(a.x, b.x, share), a.angle + turn * share, std::lerp(a.radius, b.radius, share)};
      // Only what reaches above the tip's radius matters, so that radius is the judge's floor.
      // Finding nothing gives 0 less the radius, which never raises `deepest`.
      deepest = std::max(deepest, JudgeAt(pose, pose.radius).TipAt({}, -thinner).value_or(0) - pose.radius);
    }
    return deepest;
  }

  void CheckPass(const ElemArray<ToolPosition> &positions) const {
    for (int i = 1; i < positions.size(); ++i) {
      const ToolPosition &from = positions[i - 1], &to = positions[i];
      ASSERT_TRUE(IsRight(to));
      // Two neighbours of which only one is valid bracket the rim of the part and must be closer
      // than the tolerance. Two invalid ones count as radius 0, so between them nothing may hold
      // the tool above the axis by more than the tolerance.
      if (from.valid != to.valid) {
        ASSERT_LT(Distance(from.query, to.query), kTolerance);
      } else if (Distance(from.query, to.query) > kTolerance / 2 || Distance(from.tip, to.tip) > kTolerance) {
        ASSERT_LE(DeepestCut(from, to), kTolerance) << Told(PoseOf(from)) << " to " << Told(PoseOf(to));
      }
    }
  }

  static std::string Told(const Pose &pose) {
    return text_Format("%.12g %.12g %.12g", pose.x, pose.angle, pose.radius);
  }

  // The order of the members matters, as they are initialised in it: the rig from `world` and
  // `tool`, then `soup` from the rig's geometry.
  Random &random;
  const CoordFrame world;
  const Owned<MillToolRecord> tool;
  TurningRig rig;
  Soup soup;  // about the X axis
  const double reach;
  BoundingBox box;
  double outside = 0;
};

using EveryTurningTool = testing::TestWithParam<const char *>;

TEST_P(EveryTurningTool, DropsAsBruteForceDoes) {
  Random random;
  for (int number = 0; number < kPartCount; ++number) {
    SCOPED_TRACE("part " + std::to_string(number));
    Scene scene(GetParam(), number, random);
    for (int trial = 0; trial < Trials(600); ++trial) {
      Pose a = scene.AnyPose(), b = scene.AnyPose();
      a.radius = b.radius = random.Magnitude(0.1, 200);  // the query point may lie inside the part
      const ToolPosition atA = scene.rig.Drop(scene.At(a));
      ASSERT_TRUE(scene.IsRight(atA));
      // Close in on a place where the touched element changes.
      for (int i = random.Int(10, 35); i > 0; --i) {
        // Halves the gap each time: `a` moves while the middle still touches the edge found at
        // first, otherwise `b` does. After 35 rounds the two are 2^-35, about 3e-11, of their
        // first distance apart, hard against a change of contact if there is one.
        const Pose middle{(a.x + b.x) / 2, (a.angle + b.angle) / 2, a.radius};
        (scene.rig.Drop(scene.At(middle)).element.edge == atA.element.edge ? a : b) = middle;
      }
      ASSERT_TRUE(scene.IsRight(scene.rig.Drop(scene.At(random.Chance() ? a : b))));
    }
  }
}

TEST_P(EveryTurningTool, CutsNothingBetweenThePositionsOfAPass) {
  constexpr double kStep = 3 * kRadiansPerDegree;
  Random random;
  for (int number = 0; number < kPartCount; ++number) {
    SCOPED_TRACE("part " + std::to_string(number));
    Scene scene(GetParam(), number, random);
    for (int pieces = 0, kind = number; pieces < Trials(number == 0 ? 2000 : 400);
         pieces += scene.rig.positions.size()) {
      const Pose pose = scene.AnyPose();
      const auto moved = [&](double along, double turn) {
        return scene.At({pose.x + along, pose.angle + turn, pose.radius});
      };
      const double along = random.Real(-15, 15);
      switch (kind++ % 4) {
        case 0: scene.rig.Pass({moved(0, 0), moved(0, kStep), moved(0, 2 * kStep), moved(0, 3 * kStep)}); break;
        case 1: scene.rig.Segment(moved(0, 0), moved(along, 0)); break;
        case 2: scene.rig.Pass({moved(0, 0), moved(along / 3, -kStep), moved(along, -kStep)}); break;
        default: scene.rig.Segment(moved(0, 0), moved(along / 3, random.Real(-0.3, 0.3)));
      }
      ASSERT_NO_FATAL_FAILURE(scene.CheckPass(scene.rig.positions)) << "kind " << (kind - 1) % 4;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Rotary, EveryTurningTool, testing::ValuesIn(kToolsOfEveryShape));

TEST(RotaryPass, LeavesTheStockOnAShaftWithFewPositions) {
  const Soup shaft = TubeSoup(kLength, 6, 120, [](double, double) { return 20; });
  const CoordFrame world = Random().Frame(300);
  const RotaryAxis axis{world.origin, world.axes.x};
  const auto at = [&](double x, double degrees) { return ToWorld(world, AboutX(x, degrees * kRadiansPerDegree, 30)); };
  Points circle;
  for (int degrees = 0; degrees <= 360; degrees += 3) circle.push_back(at(12, degrees));
  for (const char *text : kToolsOfEveryShape) {
    for (const double stock : {0.0, 0.5}) {
      SCOPED_TRACE(text + (" " + std::to_string(stock)));
      TurningRig rig(Placed(shaft, world), *ParseTool(text, kFluteLength), axis, {kTolerance, kTolerance, stock});
      const auto check = [&](const ElemArray<ToolPosition> &positions, int most) {
        EXPECT_LE(positions.size(), most);
        for (const ToolPosition &position : positions) {
          ASSERT_TRUE(position.valid);
          // The shaft has 120 flat sides, and the middle of a side lies 20 (1 - cos 1.5) = 0.0069
          // inside the circle through its corners, with 1.5 in degrees. A limit of 0.007 leaves
          // next to nothing for other errors.
          ASSERT_NEAR(axis.RadiusOf(position.tip), 20 + stock, 0.007);
        }
      };
      check(rig.Pass(circle), 1500);
      for (const double degrees : {0.0, 1.5, 17.0}) check(rig.Segment(at(0, degrees), at(kLength, degrees)), 400);
    }
  }
}

TEST(RotaryDrop, StopsOnAPlaneAtTheAxisOrNowhere) {
  const Soup plate = HeightFieldSoup(40, 1, [](double, double) { return 0; });
  TurningRig above(Placed(plate, {{-10, -25, 4}}), *ParseTool("ball:6"));
  // A query on the axis has no direction of its own and is dropped along Z.
  for (const Vec3 &query : {Vec3{0, 0, 10}, Vec3{}}) {
    const ToolPosition position = above.Drop(query);
    EXPECT_TRUE(position.valid && position.element.kind == MeshElementKind::Facet);
    EXPECT_TRUE(IsNear(position.tip, {0, 0, 4}));
    EXPECT_TRUE(IsNear(position.normal, kAxisZ));
  }
  for (const Vec3 &query : {Vec3{0, 0, -10}, Vec3{900, 0, 10}}) {
    const ToolPosition position = above.Drop(query);
    EXPECT_FALSE(position.valid);
    EXPECT_EQ(position.tip, Vec3{});
  }
  TurningRig beside(Placed(plate, {{-10, 2.9, 0.5}}), *ParseTool("ball:6"));
  // At 2.9 aside, the ball of radius 3 is already 3 - sqrt(9 - 8.41) = 2.23 above its tip, so the
  // plate's edge at height 0.5 would let the tip sink to -1.73, past the axis. The position is
  // invalid, but its tip is put on the axis.
  const ToolPosition tooDeep = beside.Drop({7, 0, 10});
  EXPECT_FALSE(tooDeep.valid);
  EXPECT_TRUE(IsNear(tooDeep.tip, {7, 0, 0}));
}

TEST(RotaryPass, FollowsItsSourceThePartAndTheUser) {
  TurningRig rig(BoxSoup({{0, -5, -5}, {20, 5, 5}}), *ParseTool("ball:6"));
  const Vec3 a{8, 0, 9}, b{9, 0, 9}, c{10, 0, 9};
  EXPECT_TRUE(rig.Pass({a}).empty());
  EXPECT_TRUE(rig.Segment(a, a).empty());
  // The repeated point makes no move. The two moves left give 3 positions each, and b is both the
  // last of the first and the first of the second.
  ASSERT_EQ(rig.Pass({a, b, b, c}).size(), 6);
  EXPECT_EQ(rig.positions[2].query, rig.positions[3].query);

  geom_Translate(*rig.geom, kAxisZ * 30);
  EXPECT_TRUE(IsNear(rig.Segment(a, c).back().tip, {10, 0, 35}));
  EXPECT_TRUE(IsNear(rig.Pass({{8, 0, -9}, {9, 0, 9}}).back().tip, {9, 0, 35}));  // through the axis

  array_Clear(rig.positions);
  for (const auto run : {proj_RunRotaryPass, proj_RunRotarySegment}) {
    proj_SetRotaryPassSource(SourceOf({a, {NAN, 0, 0}}), *rig.projector);
    EXPECT_EQ(run(*rig.projector), Status::BadArgument);
    const Abortable busy;
    int asked = 0;
    // This source never ends, as the comma expression sets `next` and returns true. The abort
    // asked for along with the second point is what stops the run.
    const auto cancelling = [&](Vec3 &next) {
      if (++asked == 2) appsup_RequestAbort();
      return next = a + kAxisX * asked, true;
    };
    proj_SetRotaryPassSource(cancelling, *rig.projector);
    EXPECT_EQ(run(*rig.projector), Status::Aborted);
    EXPECT_TRUE(rig.positions.empty());
  }

  Owned<RotaryLineProjector> none;
  EXPECT_EQ(proj_CreateRotaryLineProjector({{}, {}}, *rig.projection, {}, none), Status::Degenerate);
  ASSERT_OK(proj_CreateOrUpdate(ProjectionMode::Grid, {0.01, 0.01}, *ParseTool("ball:6"), *rig.geom, rig.projection));
  EXPECT_EQ(proj_ProjectRotarySegment(*rig.projector->line), Status::BadArgument);
}

TEST(RotaryDrop, NeverSlipsBetweenAFacetAndItsEdge) {
  for (const char *text : {"flat:6", "taper:4:10"}) {
    const Owned<MillToolRecord> tool = ParseTool(text, kFluteLength);
    for (double beyond = 1e-14; beyond < 1e-7; beyond *= 3) {
      // The top edge misses the tool by `beyond`, from 1e-14 to about 5e-8, and the facet just
      // below it leans in under the tool. The tool must catch on that facet and not fall through
      // between the two.
      const double x = MTOOL_LargestRadius(*tool) + beyond;
      const Soup wall{{Vec3{x, -50, 150}, {x, 50, 150}, {x - 10, 0, 50}}};
      EXPECT_NEAR(TurningRig(wall, *tool).Drop(kAxisZ).tip.z, *BruteForceDrop(*tool, wall).TipAt({}), 1e-5) << beyond;
    }
  }
}

TEST(RotaryDrop, IsRightAfterACancelledUpdate) {
  TurningRig rig(BoxSoup({{0, -5, -5}, {20, 5, 5}}), *ParseTool("ball:6"));
  geom_Translate(*rig.geom, kAxisZ);
  {
    const Abortable busy;
    appsup_RequestAbort();
    EXPECT_EQ(proj_Refresh(*rig.projection), Status::Aborted);
  }
  // The top of the box went from 5 to 6 with the move, and the drop must find it there though the
  // refresh did not finish.
  EXPECT_TRUE(IsNear(rig.Drop({8, 0, 9}).tip, {8, 0, 6}));
}

TEST(LineCrossings, LieOnBothTheLineAndTheSurface) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const RotaryAxis axis{random.Point(50), random.Direction()};
    const double radius = random.Magnitude(0.1, 50);
    // `a` lies inside the sphere, and so inside the cylinder. Both lines start at b and have `a`
    // at t = 1, between the crossings. But the sphere's function takes a direction and gives the
    // larger t first, while the cylinder's takes an end point and gives the smaller one first.
    const Vec3 a = axis.point + random.Direction() * (radius * random.Real(0, 0.99)), b = random.Point(100);
    const LineCrossings sphere = proj_LineSphereIntersection(b, a - b, axis.point, radius);
    const LineCrossings cylinder = proj_LineCylinderIntersection(b, a, axis, radius);
    ASSERT_TRUE(sphere.count == 2 && sphere.t1 > 1 && sphere.t2 < 1);
    ASSERT_TRUE(cylinder.count == 2 && cylinder.t1 < 1 && cylinder.t2 > 1);
    ASSERT_NEAR(Distance(sphere.point1, axis.point), radius, 1e-9);
    ASSERT_NEAR(Distance(Lerp(b, a, sphere.t2), axis.point), radius, 1e-9);
    ASSERT_NEAR(axis.RadiusOf(cylinder.point1), radius, 1e-9);
    ASSERT_NEAR(axis.RadiusOf(Lerp(b, a, cylinder.t2)), radius, 1e-9);
  }
  EXPECT_EQ(proj_LineSphereIntersection({5, 2, 0}, kAxisX, {}, 2).count, 1);
  EXPECT_EQ(proj_LineSphereIntersection({5, 2, 1}, kAxisX, {}, 2).count, 0);
  EXPECT_EQ(proj_LineCylinderIntersection({0, 2, 0}, {3, 2, 0}, {}, 2).point2, (Vec3{3, 2, 0}));
  EXPECT_EQ(proj_LineCylinderIntersection({0, 1, 0}, {3, 1, 0}, {}, 2).count, 0);
  EXPECT_EQ(proj_LineCylinderIntersection({0, 3, 0}, {1, 3, 1}, {}, 2).count, 0);
}

}  // namespace
