/*
 * Checks the ramps that lead down to a pass, the leads put before and after it, and the index that
 * knows the distance to walls. A ramp test nests the curves and asks for a ramp on a RampSite,
 * where null means that none was made. A lead test gives a node a boundary and one cut pass,
 * indexes the walls, and has pathentryexit_AddEntryExitToNode put the leads into the same list,
 * whose head is then the entry. Nodes point at traces owned by the curve lists, which must outlive
 * them.
 */
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/leads/TAHOffset.h"
#include "cfiles/passes/leads/pathentryexit.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

TEST(Ramps, FallAtTheirAngleWithinTheRegion) {
  Random random;
  int made[3] = {};
  for (int trial = 0; trial < Trials(300); ++trial) {
    TraceList curves = Moved(ListOf(RandomLoop(random, 9, {}, 30), Circle({5, 0, 0}, 3)), OddFrame());
    NestTree tree = tah_NestOf(curves);
    tracenest_OrientTree(tree);
    const NestNode &region = *tree.head;
    const Owned<Trace> pass = random.Chance() ? trace_Copy(*region.boundary)
                                              : Moved(*Circle({-5, 0, 0}, random.Magnitude(0.01, 5)), OddFrame());
    const double angle = random.Real(0.03, 0.5), height = random.Real(2, 6), ceiling = random.Real(1, 9);
    const RampSite site{region, *pass, ceiling};
    const int kind = trial % 3;
    // The trial number picks the kind in turn. The path ramp takes a length along the slope, and
    // height / sin(angle) is the one that falls by just height.
    const Owned<Trace> ramp = kind == 0   ? TAHOffset_MakeHelixRamp(site, height, angle, random.Real(1, 6))
                              : kind == 1 ? TAHOffset_MakeZigzagRamp(site, height, random.Real(1, 4), angle)
                                          : TAHOffset_MakePathRamp(site, 1.5, height / std::sin(angle), angle);
    if (!ramp) continue;
    ++made[kind];
    const std::vector<Vec3> points = Positions(*ramp);
    // A ceiling below the height lowers the start: height 5 under ceiling 3 starts at 3.
    EXPECT_NEAR(points.front().z, std::min(height, ceiling), 1e-5);
    // Helix and zigzag must end exactly where the pass starts; the path ramp may end as far off as
    // the 1.5 it was given.
    EXPECT_LE(Distance(points.back(), trace_FirstPosition(*pass)), kind == 2 ? 1.5 + 1e-9 : 0);
    for (std::size_t i = 1; i < points.size(); ++i) {
      ASSERT_NEAR(points[i - 1].z - points[i].z, DistanceXY(points[i - 1], points[i]) * std::tan(angle), 1e-5);
      const Vec3 middle = Midpoint(points[i - 1], points[i]);
      if (tracenest_ClassifyPointInTree(middle, tree) != Containment::Outside) continue;
      // A middle outside can come from a chord across a curved boundary, so it passes within 0.002
      // of one.
      ASSERT_LT(tracenest_FindClosestBoundaryPoint(middle, region, region.children).distance, 0.002) << trial;
    }
  }
  // Trials without a ramp are skipped above, so a kind that was never made would otherwise go
  // unnoticed.
  for (const int count : made) EXPECT_GT(count, 0);
}

TEST(Ramps, AreNotMadeWithoutRoomOrSlope) {
  TraceList curves = ListOf(Circle({}, 4));
  const NestTree tree = tah_NestOf(curves);
  const RampSite site{*tree.head, *tree.head->boundary, 99};
  // The region is a circle of radius 4: a helix of radius 4 just fits and one of 5 doesn't. Also
  // refused are a vertical ramp and one so flat that a fall of 2 would take a run of 2e12.
  EXPECT_TRUE(TAHOffset_MakeHelixRamp(site, 2, 0.1, 4));
  EXPECT_FALSE(TAHOffset_MakeHelixRamp(site, 2, 0.1, 5));
  EXPECT_FALSE(TAHOffset_MakeHelixRamp(site, 2, kPi / 2, 3));
  EXPECT_FALSE(TAHOffset_MakeHelixRamp(site, 2, 1e-12, 3));
  EXPECT_FALSE(TAHOffset_MakeZigzagRamp(site, 2, 3, 0.1)) << "its line leaves the region at once";
  EXPECT_FALSE(TAHOffset_MakeZigzagRamp(site, 2, 0, 0.1));
  EXPECT_FALSE(TAHOffset_MakePathRamp(site, 1, 9, kPi / 2));
}

// Of a pass 3 to the left of a wall along x, as "code from>to" for each piece.
std::string LeadsBeside(const MopEntryExitParams &block, Owned<Trace> neighbour, bool reversed) {
  TraceList curves = ListOf(Polyline({{0, 0, 0}, {20, 0, 0}}), std::move(neighbour));
  NestNode node;
  node.boundary = curves.head->trace.get();
  TraceList &passes = pattern_OpenList(pass_Make(kPassCut, Polyline({{0, 3, 0}, {20, 3, 0}})), node.passLists);
  if (reversed) trace_ReverseTraceList(passes);
  const CurveIndex walls(curves);
  LeadRules rules{pathentryexit_GetEntryExitParams(MopType::Profiling, block), walls, 3, 0.01, 9, true};
  // Turned round, the pass has the wall on its other side. The cut direction changes with it, so
  // that the leads still turn away from the wall.
  if (reversed) rules.direction = CutDirection::Conventional;
  EXPECT_OK(pathentryexit_AddEntryExitToNode(rules, node));
  std::ostringstream text;
  for (const TraceListNode &pass : passes) {
    const Vec3 &start = trace_FirstPosition(*pass.trace);
    text << std::lround(start.x) << "," << std::lround(start.y) << " " << static_cast<int>(pass.motionCode) << " ";
    if (pass.mark) text << "(" << pass.mark << ") ";
  }
  text << std::lround(trace_LastPosition(*bslist_GetLast(passes)->trace).x);
  return text.str();
}

TEST(Leads, TurnAwayFromTheWallAndGiveWayToANeighbour) {
  MopEntryExitParams block{.engageKind = LeadKind::Arc, .engageArcRadius = 3, .approachMode = Approach::Line};
  block.approachLineLength = 5;
  block.retractKind = LeadKind::Line;
  block.retractRampLength = 2;
  block.departureMode = Approach::Line;
  block.departureLineLength = 4;
  block.departureLineAngle = 60;
  // The approach runs 5 down from (-3,11) to (-3,6), and the arc of radius 3 brings it to the pass
  // at (0,3). After the pass come a line of 2 and one of 4 at 60 degrees, which ends at 22 + 4 *
  // cos(60°) = 24. The reversed pass mirrors this and has mark 206 for 205.
  EXPECT_EQ(LeadsBeside(block, nullptr, false), "-3,11 104 (205) -3,6 112 0,3 101 20,3 114 22,3 116 (207) 24");
  EXPECT_EQ(LeadsBeside(block, nullptr, true), "23,11 104 (206) 23,6 112 20,3 101 0,3 114 -2,3 116 (207) -4");
  // A corner beside the approach: both pieces become smaller.
  EXPECT_EQ(LeadsBeside(block, Polyline({{-20, 8.5, 0}, {-5.5, 8.5, 0}}), false),
            "-2,9 104 (205) -2,5 112 0,3 101 20,3 114 22,3 116 (207) 24");
}

// With the compensation, which only the straight approach can switch on.
TEST(Leads, FitIntoSmallHoles) {
  Random random;
  MopEntryExitParams block{.engageKind = LeadKind::Arc, .engageArcRadius = 6, .approachMode = Approach::Line};
  block.approachLineLength = 6;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const double tool = random.Real(0.5, 5), room = random.Magnitude(0.5, 20);
    const TraceList hole = ListOf(Circle({}, tool + room));
    NestNode node;
    node.boundary = hole.head->trace.get();
    TraceList &passes = pattern_OpenList(pass_Make(kPassCut, Circle({}, room)), node.passLists);
    const CurveIndex walls(hole);
    const LeadRules rules{pathentryexit_GetEntryExitParams(MopType::Profiling, block), walls, tool, 0.01, 9, true};
    ASSERT_OK(pathentryexit_AddEntryExitToNode(rules, node));
    ASSERT_EQ(passes.head->motionCode, kPassAngledApproach) << tool << " " << room;
    EXPECT_EQ(pass_GetCutcom(*passes.head), Cutcom::Left);
    for (const TraceListNode &pass : passes) {
      // A start within room of the centre keeps the tool inside the hole of radius tool + room,
      // though the lead asks for 6 and room may be as small as 0.5.
      EXPECT_LE(LengthXY(trace_FirstPosition(*pass.trace)), room + 0.01);
    }
  }
}

// In a slot two or three mills wide the largest lead would end at the wall opposite.
TEST(Leads, EndClearOfTheWallOpposite) {
  Random random;
  MopEntryExitParams block{.engageKind = LeadKind::Arc, .engageArcRadius = 6, .approachMode = Approach::Line};
  block.approachLineLength = 6;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const double tool = random.Real(2, 6), width = tool * random.Real(3.2, 6);
    const TraceList sides = ListOf(Polyline({{0, 0, 0}, {60, 0, 0}}), Polyline({{60, width, 0}, {-60, width, 0}}));
    NestNode node;
    node.boundary = sides.head->trace.get();
    TraceList &passes = pattern_OpenList(pass_Make(kPassCut, Polyline({{0, tool, 0}, {60, tool, 0}})), node.passLists);
    const CurveIndex walls(sides);
    const LeadRules rules{pathentryexit_GetEntryExitParams(MopType::Profiling, block), walls, tool, 0.01, 9, false};
    ASSERT_OK(pathentryexit_AddEntryExitToNode(rules, node));
    ASSERT_NE(passes.head->motionCode, kPassCut);
    // With tool 5 and width 20 the start may lie at 14.5 at most, 5.5 from the far wall: the
    // radius and a tenth of it.
    EXPECT_LE(trace_FirstPosition(*passes.head->trace).y, width - 1.1 * tool + 1e-6) << tool << " " << width;
  }
}

// A closed pass beside a block, with its start in a notch in which the tool has next to no play.
TEST(Leads, MakeRoomByAnotherStart) {
  MopEntryExitParams block{.engageKind = LeadKind::Arc, .engageArcRadius = 6};
  // The notch is 6.2 wide for a tool of radius 3, so there is 0.1 of play on either side and no
  // place for an arc at the start (10,-3).
  TraceList blocks = ListOf(Polyline(
      {{10, 0}, {13.1, 0}, {13.1, -30}, {40, -30}, {40, 20}, {-20, 20}, {-20, -30}, {6.9, -30}, {6.9, 0}, {10, 0}}));
  const CurveIndex walls(blocks);
  NestNode node;
  node.boundary = blocks.head->trace.get();
  const Owned<Trace> pass = Polyline(
      {{10, -3}, {10.1, -3}, {10.1, -33}, {43, -33}, {43, 23}, {-23, 23}, {-23, -33}, {9.9, -33}, {9.9, -3}, {10, -3}});
  const LeadRules rules{pathentryexit_GetEntryExitParams(MopType::Profiling, block), walls, 3, 0.01, 9, false};
  pattern_OpenList(pass_Make(kPassCut, trace_Copy(*pass)), node.passLists);
  // Has to come before the leads are added, as it moves the start of the closed pass to where they
  // fit. The length checked below shows that the pass is still whole.
  pathentryexit_MakeRoom(rules, node);
  ASSERT_OK(pathentryexit_AddEntryExitToNode(rules, node));
  const TraceList &passes = node.passLists.head->traces;
  EXPECT_EQ(passes.head->motionCode, kPassEntryArc);
  EXPECT_NEAR(trace_GetLength(*bslist_GetLast(passes)->trace), trace_GetLength(*pass), 1e-6);
}

TEST(CurveIndex, KnowsWhatIsWithinADistance) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const TraceList curves = ListOf(RandomTrace(random, 5, 15), RandomTrace(random, 5, 15));
    const CurveIndex index(curves);
    const Vec3 point{random.Real(-20, 20), random.Real(-20, 20), 0};
    const double distance = index.NearestTo(point).distance;
    // The limit is inclusive, while a thousandth less must already be refused.
    EXPECT_TRUE(index.IsWithin(distance, point));
    EXPECT_FALSE(index.IsWithin(0.999 * distance, point)) << distance;
  }
}

}  // namespace
