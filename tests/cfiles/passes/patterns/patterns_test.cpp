/*
 * Runs the pattern makers on small shapes with known answers and on random pockets, and checks the
 * traces they produce. In most tests an Area holds the borders of the tool's centre and a nest
 * tree made from them; a pattern function fills the pass lists in the tree's nodes, and Area reads
 * them back as pointers or as a text of motion codes. The random tests can't know the exact
 * passes, so they sample points and ask whether the tool reaches them. Other tests call spiral,
 * rounding, ramp and extension functions directly and compare positions, radii and lengths.
 */
#include "VRONI/distances.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/offsets/TraceUncutRest.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/passes/patterns/tar.h"
#include "cfiles/passes/patterns/tas.h"
#include "cfiles/passes/patterns/traceorder.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.005;

// Borders of the tool's centre, and the passes that are made in them.
struct Area {
  TraceList borders;
  // Made from borders, so it has to stay declared after them: members are initialised in the order
  // of their declaration.
  NestTree tree = tah_NestOf(borders);

  std::vector<const TraceList *> Lists() const {
    std::vector<const TraceList *> lists;
    tracenest_ForEachNode(tree, [&](NestNode &node, int) {
      for (const TraceListHolder &list : node.passLists) lists.push_back(&list.traces);
    });
    return lists;
  }
  // Gives bare pointers to traces that the tree's nodes own. They are of use only until the next
  // pattern is made in the same tree, as that replaces the passes.
  Traces Passes(std::optional<MotionCode> code = std::nullopt) const {
    Traces passes;
    for (const TraceList *list : Lists()) {
      for (const TraceListNode &pass : *list) {
        if (!code || pass.motionCode == code) passes.push_back(pass.trace.get());
      }
    }
    return passes;
  }
  // "101 102 120 | 101"
  std::string Codes() const {
    // Each pass gives its code, then "/" and its mark if that isn't 0, then a space. The text
    // therefore ends in a space, and the expected texts must too.
    std::string text;
    for (const TraceList *list : Lists()) {
      if (!text.empty()) text += "| ";
      for (const TraceListNode &pass : *list) {
        text += std::to_string(int(pass.motionCode)) + (pass.mark ? "/" + std::to_string(pass.mark) : "") + " ";
      }
    }
    return text;
  }
};

Area Square(double side) { return {ListOf(Rectangle({}, {side, side, 0}))}; }

// The sign of an area tells which way round a pass goes. Rounding to whole units lets the tests
// compare with ==: a circle of radius 20 gives 1257, not 1256.637.
std::vector<double> Areas(const Traces &passes) {
  std::vector<double> areas;
  for (const Trace *pass : passes) areas.push_back(std::round(SignedArea(*pass)));
  return areas;
}

// Every list is one unbroken way in the area, and every point of the area that `matters` is within the radius of one.
void ExpectCleared(const Area &area, double radius, Random &random, const std::function<bool(const Vec3 &)> &matters) {
  const CurveDistance fromBorder(area.borders), fromPasses(area.Passes());
  for (const TraceList *list : area.Lists()) {
    // Takes the head without a check, so a pattern that leaves an empty list in a node breaks this
    // line.
    Vec3 at = trace_FirstPosition(*list->head->trace);
    for (const TraceListNode &pass : *list) {
      // A gap between two passes of one list would be a jump of the tool inside the material, so
      // each must begin where the last one ended.
      ASSERT_TRUE(IsNear(trace_FirstPosition(*pass.trace), at, 1e-6));
      at = trace_LastPosition(*pass.trace);
      for (const Vec3 &point : Samples(*pass.trace, 2)) {
        // Samples of a wall pass lie on the border itself, where rounding may put them on either
        // side. A quarter of the tolerance, 0.00125, decides for them before the test for the
        // region.
        ASSERT_TRUE(fromBorder(point) < kTolerance / 4 || IsInRegion(point, area.borders)) << point;
      }
    }
  }
  const BoundingBox box = trace_GetListBoundingBox(area.borders);
  for (int i = 0; i < 400; ++i) {
    const Vec3 point{random.Real(box.min.x, box.max.x), random.Real(box.min.y, box.max.y), 0};
    // The cheap question comes first: only points that no pass reaches need the tests for the
    // region and for `matters`.
    if (fromPasses(point) <= radius + kTolerance) continue;
    ASSERT_FALSE(IsInRegion(point, area.borders) && matters(point)) << point;
  }
}

PatternValues RandomValues(Random &random) {
  PatternValues values{.direction = CutDirection{random.Int(0, 2)},
                       .side = CutSide{random.Int(0, 1)},
                       .cleanup = true,
                       .tolerance = kTolerance,
                       .radius = random.Real(2, 4),
                       .angle = random.Real(0, kTwoPi)};
  // Stays below two radii, the width of the tool, so that neighbouring straight passes still
  // overlap. Above one radius, corners can be left between passes, which is why cleanup is on in
  // these values.
  values.stepover = values.radius * random.Real(0.7, 1.95);
  if (random.Chance()) values.slack = values.radius * random.Real(0, 0.05);
  if (random.Chance()) values.cornerRadius = random.Real(0.5, 8);
  return values;
}

// Offsets a random pocket by a flat tool of the given radius and makes a fresh Area of the result,
// whose borders are then ways of the tool's centre. The checks in it are EXPECT and not ASSERT,
// since a fatal check can't return from a function that gives a value.
Area RandomArea(OffsetMode mode, double radius, Random &random) {
  Area curves{RandomPocket(random)};
  double distance = 0;
  const Owned<MillToolRecord> tool = ParseTool("flat:" + std::to_string(2 * radius));
  EXPECT_OK(tahcutpat_OffsetPattern({.mode = mode, .tolerance = kTolerance}, *tool, curves.tree, distance));
  TraceList borders;
  traceoffset_TakeOffsets(curves.tree, borders);
  return {std::move(borders)};
}

// Changes the passes in place although the area is const: the const doesn't reach the nodes behind
// the head pointer.
void Smooth(const Area &area) {
  for (NestNode *region = area.tree.head; region; region = bslist_Next(region, area.tree)) {
    traceorder_CollectPasses(PassKind::Area, *region);
  }
}

TEST(Patterns, ClearRandomPockets) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const PatternValues values = RandomValues(random);
    Area area = RandomArea(OffsetMode::Pocket, values.radius, random);
    // Trials with remainder 0 and 4 both go to the default, so linked pockets get two fifths of
    // the trials and the other patterns one fifth each.
    switch (trial % 5) {
      case 1: ASSERT_OK(tahcutpat_ZigzagPattern(values, area.tree)); break;
      case 2: ASSERT_OK(tas_MakeSpiralPasses(values, 0, 0, area.tree)); break;
      case 3: ASSERT_OK(tar_MakeRadialPasses(values, 0, random.Chance(), 0, area.tree)); break;
      default: ASSERT_OK(tahcutpat_LinkedPocketPattern(values, values.radius, area.tree));
    }
    if (random.Chance()) Smooth(area);
    // ExpectCleared stops at its first fatal failure but returns here as if nothing had happened;
    // the macro is what ends the test. The reach is widened by one and a half times the slack that
    // the pattern was allowed.
    ASSERT_NO_FATAL_FAILURE(ExpectCleared(area, values.radius + 1.5 * values.slack, random, [](const Vec3 &) {
      return true;
    })) << trial;
  }
}

TEST(Patterns, ClearRandomFaces) {
  Random random;
  for (int trial = 0; trial < Trials(20); ++trial) {
    const PatternValues values = RandomValues(random);
    Area area = RandomArea(OffsetMode::Face, values.radius, random);
    ASSERT_OK(tahcutpat_FacingPattern(values, area.tree));
    if (random.Chance()) Smooth(area);
    const CurveDistance fromBorder(area.borders);
    // Points within a radius of the border don't count, as facing passes needn't follow the
    // border. The rest of the face must be cleared.
    const auto isOnFace = [&](const Vec3 &point) { return fromBorder(point) > values.radius + kTolerance; };
    ASSERT_NO_FATAL_FAILURE(ExpectCleared(area, values.radius + 1.5 * values.slack, random, isOnFace)) << trial;
  }
}

TEST(Hatching, SpreadsItsLinesEvenly) {
  Area area = Square(10);
  ASSERT_OK(tahcutpat_ZigzagPattern({.stepover = 3}, area.tree));
  EXPECT_EQ(area.Codes(), "101 | 101 | 101 | 101 | 101 ");
  // A width of 10 with a stepover of at most 3 needs four gaps, so the lines stand about 2.5 apart
  // instead of leaving a narrow last strip. The outer two lie 0.003 inside the border.
  const double heights[] = {0.003, 2.5, 5, 7.5, 9.997};
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(IsNear(trace_FirstPosition(*area.Passes()[i]), {10, heights[i], 0}));
  // Makes the pattern again in the same tree, and the codes that follow show that the earlier
  // passes are gone. With mixed directions the three lines are joined by 103 into one list, and
  // the top side puts the first of them at 9.995.
  ASSERT_OK(
      tahcutpat_ZigzagPattern({.direction = CutDirection::Mixed, .side = CutSide::Top, .stepover = 5}, area.tree));
  EXPECT_EQ(area.Codes(), "101 103 101 103 101 ");
  EXPECT_TRUE(IsNear(trace_FirstPosition(*area.Passes()[0]), {10, 9.995, 0}));
  // A stepover this small is refused here, whereas the facing pattern below accepts it and makes
  // no passes.
  EXPECT_EQ(tahcutpat_ZigzagPattern({.stepover = 5e-7}, area.tree), Status::BadArgument);
}

TEST(Hatching, SwitchesCompensationOnBesideTheWall) {
  Area area = Square(10);
  trace_SetMotionCodeTraceList(kBoundaryPass, area.borders);
  ASSERT_OK(tahcutpat_ZigzagPattern({.direction = CutDirection::Mixed, .cleanup = true, .stepover = 5}, area.tree));
  TraceUncut_JoinBoundaryPasses(ListOf(Rectangle({-3, -3, 0}, {13, 13, 0})), area.tree);
  TraceUncut_SetBoundaryLinkCodes(CutDirection::Mixed, area.tree);
  EXPECT_EQ(area.Codes(), "101 103 101 103 101 | 102/203 120 ");
  // The way to the wall starts at 5, 7, which is 3 inside the middle of the wall at y = 10, just
  // as the outer rectangle lies 3 outside it. Its mark 203 stands in the codes above.
  EXPECT_TRUE(IsNear(trace_FirstPosition(*area.Passes(kPassConnection)[0]), {5, 7, 0}));
  EXPECT_GT(SignedArea(*area.Passes().back()), 0);
}

TEST(OffsetPasses, ClimbFromEitherSide) {
  using enum CutDirection;
  const struct {
    CutDirection direction;
    CutSide side;
    // The sides shrink by two stepovers from pass to pass: 40, 30, 20 and 10 give these areas.
    // From the inside the smallest comes first, from the outside the wall does. Mixed cutting
    // alternates the sign, but the wall, last here, stays positive.
    std::vector<double> areas;
  } cases[] = {{Climb, CutSide::Inside, {100, 400, 900, 1600}},
               {Conventional, CutSide::Inside, {-100, -400, -900, -1600}},
               {Mixed, CutSide::Inside, {-100, 400, -900, 1600}},
               {Climb, CutSide::Outside, {1600, -900, -400, -100}}};
  for (const auto &[direction, side, areas] : cases) {
    Area area{Moved(ListOf(Rectangle({}, {40, 40.001, 0})), OddFrame())};
    ASSERT_OK(tahcutpat_LinkedPocketPattern({direction, side, false, 5.001, kTolerance, 6}, 6, area.tree));
    Traces cuts = area.Passes();
    // Drops the open passes, which only link the loops, and leaves the closed cuts in the order
    // they are made.
    std::erase_if(cuts, [](const Trace *pass) { return !trace_IsClosed(*pass); });
    ASSERT_EQ(area.Lists().size(), 1u);
    ASSERT_EQ(cuts.size(), areas.size());
    for (std::size_t i = 0; i < cuts.size(); ++i) EXPECT_NEAR(SignedArea(*cuts[i]), areas[i], 0.2);
  }
}

TEST(OffsetPasses, ReachBothWallsOfARingAndBothEndsOfANeck) {
  const PatternValues values{.stepover = 4, .tolerance = kTolerance, .radius = 4};
  Area ring{ListOf(Circle({}, 20), Circle({}, 10))};
  ASSERT_OK(tahcutpat_LinkedPocketPattern(values, 4, ring.tree));
  EXPECT_EQ(ring.Codes(), "101 102 120 | 101 102 120 ");
  // The outer wall has the area 400 pi and the inner one 100 pi. Their signs differ because the
  // material lies on opposite sides of the two walls.
  EXPECT_EQ(Areas(ring.Passes(kPassWall)), (std::vector<double>{1257, -314}));
  // The neck is 2 wide at x = 20, so a pass one stepover of 4 inside the border can't go through
  // it and splits in two. Each end gets its own cut, but the single border needs only one wall
  // pass, so one list has no link or wall.
  Area neck{ListOf(Polygon({{0, 0, 0},
                            {15, 0, 0},
                            {20, 6, 0},
                            {25, 0, 0},
                            {40, 0, 0},
                            {40, 14, 0},
                            {25, 14, 0},
                            {20, 8, 0},
                            {15, 14, 0},
                            {0, 14, 0}}))};
  ASSERT_OK(tahcutpat_LinkedPocketPattern(values, 4, neck.tree));
  EXPECT_EQ(neck.Codes(), "101 | 101 102 120 ");
}

// The strip in the neck reaches to the tips of the passes at its two ends, and is no corner for all that.
TEST(OffsetPasses, LeaveCornersButNeitherCoreNorNeck) {
  Area area{ListOf(Polygon({{0, 0, 0},
                            {30, 0, 0},
                            {30, 11, 0},
                            {60, 11, 0},
                            {60, 0, 0},
                            {90, 0, 0},
                            {90, 30, 0},
                            {60, 30, 0},
                            {60, 19, 0},
                            {30, 19, 0},
                            {30, 30, 0},
                            {0, 30, 0}}))};
  PatternValues values{.stepover = 5.7, .tolerance = kTolerance, .radius = 3};
  for (const bool cleanup : {false, true}) {
    values.cleanup = cleanup;
    ASSERT_OK(tahcutpat_LinkedPocketPattern(values, 3, area.tree));
    const CurveDistance fromPasses(area.Passes());
    EXPECT_LT(fromPasses({15, 15, 0}), 3);
    // The neck is 8 wide and its middle lies 4 from either wall. The wall pass with its radius of
    // 3 can't reach it, so a pass between them is needed even without cleanup.
    EXPECT_LT(fromPasses({45, 15, 0}), 3);
    // This point lies 3.3 from both walls, out of reach of the wall pass. A pass 5.7 further in
    // turns at 5.7, 5.7, which is 3.39 away, so only cleanup clears the corner.
    EXPECT_EQ(fromPasses({3.3, 3.3, 0}) < 3, cleanup);
  }
}

TEST(FacingPasses, ComeInSidewaysFromTheBorder) {
  Area plate{ListOf(Rectangle({}, {40, 30, 0}))};
  traceoffset_SetClass(kPointClass2, plate.borders);
  ASSERT_OK(tahcutpat_FacingPattern({.stepover = 6, .tolerance = kTolerance, .radius = 6}, plate.tree));
  EXPECT_EQ(plate.Codes(), "102 101 102 101 ");
  // The 40 by 30 plate gets loops 6 and 12 inside its border, of 28 by 18 and 16 by 6. None runs
  // on the border itself, though the first link starts there.
  EXPECT_EQ(Areas(plate.Passes(kPassCut)), (std::vector<double>{-28 * 18, -16 * 6}));
  EXPECT_NEAR(CurveDistance(plate.borders)(trace_FirstPosition(*plate.Passes()[0])), 0, 1e-9);
  ASSERT_OK(tahcutpat_FacingPattern({.stepover = 5e-7, .tolerance = kTolerance}, plate.tree));
  EXPECT_EQ(plate.Codes(), "");
}

TEST(RestRegions, AreTheCornersOfASquare) {
  const Area pocket{Moved(ListOf(Rectangle({}, {40, 40, 0})), OddFrame())};
  TraceList rest;
  ASSERT_OK(TraceUncut_RestRegionsByTool({.tolerance = kTolerance}, *ParseTool("flat:6"), OffsetMode::Pocket,
                                         *ParseTool("flat:20"), pocket.tree, rest));
  ASSERT_EQ(bslist_Count(rest), 4);
  for (const TraceListNode &corner : rest) {
    // A corner of radius r leaves r squared times (1 - pi / 4). For the small tool's centre the
    // large tool's radius of 10 shrinks by 3, so r is 7.
    EXPECT_NEAR(SignedArea(*corner.trace), 49 * (1 - kPi / 4), 0.1);
    ASSERT_EQ(trace_CountElements(*corner.trace), 3);
    for (const TraceElement &side : trace_Elements(*corner.trace)) {
      // Of the three sides two are straight walls and one is the arc left by the larger tool. Only
      // the arc is open, towards what has been cleared.
      EXPECT_EQ(pattern_IsOnOpenSide(trace_ElementMidpoint(side), side), side.IsCurved());
    }
  }
}

std::vector<double> Radii(const Trace &trace) {
  std::vector<double> radii;
  for (const TraceElement &element : trace_Elements(trace)) {
    // Straight elements are skipped, so an empty result means that no corner has been rounded. Six
    // decimals make the radii fit for ==.
    if (element.IsCurved()) radii.push_back(bs_RoundToDecimals(trace_FitElementXY(element).arc.radius, 6));
  }
  return radii;
}

TEST(Rounding, HalvesTheRadiusUntilItFits) {
  const struct {
    double side, first, second;
    std::vector<double> radii;
  } cases[] = {{10, 2, 0, {2, 2, 2, 2}},
               {3, 2, 0, {1, 1, 1, 1}},
               {3, 5, 0, {1.25, 1.25, 1.25, 1.25}},
               {2, 5, 0, {}},
               {3, 5, 2, {}}};
  for (const auto &[side, first, second, radii] : cases) {
    const Owned<Trace> pass = Moved(*Rectangle({}, {side, side, 0}), OddFrame());
    traceorder_RoundTrace(kTolerance, traceorder_RoundingOf(kTolerance, {true, first, second}), *pass);
    EXPECT_EQ(Radii(*pass), radii) << side << " " << first;
    EXPECT_TRUE(trace_IsClosed(*pass));
  }
}

TEST(Smoothing, BendsConnectionsButNotCompensatedOnes) {
  for (const bool compensated : {false, true}) {
    Area area{ListOf(Rectangle({}, {60, 18, 0}))};
    if (compensated) trace_SetMotionCodeTraceList(kBoundaryPass, area.borders);
    ASSERT_OK(tahcutpat_LinkedPocketPattern({.stepover = 5, .tolerance = kTolerance, .radius = 5}, 5, area.tree));
    TraceUncut_SetBoundaryLinkCodes(CutDirection::Climb, area.tree);
    Smooth(area);
    const Trace &connection = *area.Passes(kPassConnection)[0];
    // The bent link moves 5 across and 10 along in two equal arcs. Their radius is (25 + 100) / (4
    // * 5) = 6.25. The compensated one stays straight and goes just the 5 across.
    EXPECT_EQ(Radii(connection), (compensated ? std::vector<double>{} : std::vector{6.25, 6.25}));
    EXPECT_NEAR(trace_GetGap(connection), std::hypot(5, compensated ? 0 : 10), 1e-6);
  }
}

TEST(Spirals, HaveTheirTurnsAndPoints) {
  SpiralSize spiral;
  ASSERT_OK(tas_ComputeTurns(*Circle({1, 2, 0}, 4), 4, 0, spiral));
  EXPECT_NEAR(spiral.pitch, 1, 1e-9);
  ASSERT_OK(tas_ComputeTurns(*Circle({1, 2, 0}, 4), std::nullopt, 1.5, spiral));
  // With no number of turns given, 4 / 1.5 = 2.67 is rounded up to 3. The size becomes 3 * 1.5 =
  // 4.5, so the spiral reaches beyond the circle rather than stopping short of it.
  EXPECT_EQ(spiral.turns, 3);
  EXPECT_EQ(spiral.size, 4.5);
  EXPECT_EQ(tas_ComputeTurns(*Circle({}, 4), std::nullopt, 0, spiral), Status::BadStepover);
  const Owned<Trace> helix = tas_MakeSpiralTrace(0.002, 4, -2, 4, {}, Orientation::Clockwise);
  EXPECT_EQ(ring_Count(*helix), 564);
  EXPECT_TRUE(IsNear(Positions(*helix)[141], {4, 0, -2}));
  EXPECT_LT(Positions(*helix)[1].y, 0);
  EXPECT_EQ(ring_Count(*tas_MakeInwardSpiralTrace(5, 1, 4, 1, {}, Orientation::Clockwise)), 21);
}

TEST(Spokes, StopShortOfTheCentre) {
  Area area{ListOf(Circle({}, 8))};
  ASSERT_OK(tar_MakeRadialPasses({.tolerance = 1e-4}, -1, true, 8, area.tree));
  std::vector<double> radii;
  for (const Trace *spoke : area.Passes())
    radii.push_back(bs_RoundToDecimals(LengthXY(trace_FirstPosition(*spoke)), 3));
  // Only the first of the eight spokes begins at the centre. The fourth after it begins at 1, the
  // second and sixth at 2 and the odd ones at 4, so fewer of them crowd together near the middle.
  EXPECT_EQ(radii, (std::vector<double>{0, 4, 2, 4, 1, 4, 2, 4}));
  EXPECT_LT(trace_LastPosition(*area.Passes()[1]).y, 0);
  EXPECT_EQ(trace_LastPosition(*area.Passes()[1]).z, -1);
}

TEST(BoundaryRamps, GoRoundAndStopAtTheCeiling) {
  const Owned<Trace> loop = Rectangle({}, {5, 2.5, 0});
  const double angle = 10 * kRadiansPerDegree;
  const Owned<Trace> ramp = tahcutpat_RampAlongTrace(100, {1, 0, 0}, *loop, 20, angle);
  EXPECT_NEAR(trace_GetLength(*ramp), 20, 1e-9);
  // The ramp is 20 * cos(10 degrees) = 19.696 long in plan and the loop 15 round. Backwards from
  // its end it takes a whole lap, 1 to the corner and 2.5 up the side, 18.5 in all, and the
  // remaining 1.196 lies along the top.
  EXPECT_TRUE(IsNear(trace_FirstPosition(*ramp), {20 * std::cos(angle) - 18.5, 2.5, 20 * std::sin(angle)}));
  EXPECT_TRUE(IsNear(trace_LastPosition(*ramp), {1, 0, 0}));
  EXPECT_NEAR(trace_FirstPosition(*tahcutpat_RampAlongTrace(1.5, {1, 0, 0}, *loop, 20, angle)).z, 1.5, 1e-9);
  // No ramp is given when the ceiling lies below its end, nor, in the next line, when the loop has
  // no length.
  EXPECT_FALSE(tahcutpat_RampAlongTrace(-1, {1, 0, 0}, *loop, 20, angle));
  EXPECT_FALSE(tahcutpat_RampAlongTrace(100, {}, *Polyline({{}, {}, {}}), 20, angle));

  const Owned<Trace> line = Polyline({{0, 0, 0}, {4, 0, 0}});
  // An open line can't be gone round, so the ramp turns at its end: of 7 in plan, 4 lead to the
  // far end and 3 back, to x = 1.
  EXPECT_NEAR(trace_FirstPosition(*tahcutpat_RampAlongTrace(100, {}, *line, 7 / std::cos(angle), angle)).x, 1, 1e-9);
}

TEST(FlaggedPasses, StartEarlier) {
  NestNode region;
  for (const std::uint32_t flags : {kPointExtendable, kPointClass1}) {
    pattern_OpenList(pattern_Connection({0, 0, 0}, {3, 0, 4}), region.passLists).head->trace->front().flags = flags;
  }
  ASSERT_OK(tahcutpat_ExtendFlaggedPasses(nullptr, 10, region));
  // The link rises along 3, 0, 4, which has length 5. Ten more backwards is twice that, -6, 0, -8.
  // The second list carries another flag and keeps its start.
  EXPECT_TRUE(IsNear(trace_FirstPosition(*region.passLists.head->traces.head->trace), {-6, 0, -8}));
  EXPECT_TRUE(IsNear(trace_FirstPosition(*region.passLists.head->next->traces.head->trace), {}));
}

}  // namespace
