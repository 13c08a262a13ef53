/*
 * Checks curves and regions that are moved sideways or subtracted from each other. Simple shapes
 * have an expected list of lengths and radii, while random ones are compared with a slow but plain
 * answer: the distance to the original border and whether a point is inside it. ExpectRegion does
 * that comparison for offsets and differences alike, and the makers above Outline supply shapes
 * with tiny overlaps and cusps. The last tests run the same offset through a nest tree with a
 * tool, where walls and open sides are told apart.
 */
#include "cfiles/passes/offsets/traceoffset.h"

#include <sstream>

#include "VRONI/distances.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.005;

// Each element as its length, an arc as "r" and its radius, sorted; traces are parted by "|".
std::string Shape(const TraceList &list) {
  std::string text;
  for (const TraceListNode &node : list) {
    // Counting by printed text makes the result independent of where a trace starts. The text has
    // six significant digits, and the order is that of text, not of numbers: "16" comes before
    // "2", and radii follow the plain lengths.
    std::map<std::string, int> counts;
    for (const TraceElement &element : trace_Elements(*node.trace)) {
      const FittedCurveXY curve = trace_FitElementXY(element);
      std::ostringstream word;
      word << (curve.straight ? "" : "r") << (curve.straight ? curve.Length() : curve.arc.radius);
      ++counts[word.str()];
    }
    if (!text.empty()) text += "| ";
    for (const auto &[word, count] : counts) text += std::to_string(count) + "x" + word + " ";
  }
  return text;
}

// An offset that leaves nothing is still a success; it gives an empty list.
TraceList Offset(const Trace &trace, OffsetSide side, double distance) {
  TraceList list;
  EXPECT_OK(traceoffset_OffsetTrace(side, distance, kTolerance, std::nullopt, trace, list));
  return list;
}

// A plate of 60 by 40 that runs counterclockwise, so its left side is the inside.
Owned<Trace> Rounded(double radius) {
  return std::move(trace_MakeRoundedRectangle({0, 0, 0}, {60, 0, 0}, {60, 40, 0}, {0, 40, 0}, radius)->trace);
}

TEST(OffsetTrace, KeepsLinesAndArcs) {
  using enum OffsetSide;
  const struct {
    Owned<Trace> trace;
    OffsetSide side;
    double distance;
    const char *shape;
  } cases[] = {
      {Rounded(8), Left, 3, "2x24 2x44 4xr5 "},
      {Rounded(8), Left, 9, "2x22 2x42 "},
      {Rounded(8), Left, 8, "2x24 2x44 "},
      {Rounded(8), Right, 3, "2x24 2x44 4xr11 "},
      {Rounded(0), Right, 3, "2x40 2x60 4xr3 "},
      {Rounded(0.0006), Right, 3, "2x39.9988 2x59.9988 4xr3.0006 "},
      {Rounded(0), Left, 21, ""},
      {Circle({}, 5), Left, 1, "1xr4 "},
      {Circle({}, 5), Right, 1, "1xr6 "},
      {Polyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}), Right, 2, "2x10 1xr2 "},
      {Polyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}), Left, 2, "2x8 "},
      {Polyline({{0, 20, 0}, {0, 0, 0}, {10, 0, 0}, {10, 20, 0}}), Left, 4, "2x16 1x2 "},
      {Polyline({{0, 20, 0}, {0, 0, 0}, {10, 0, 0}, {10, 20, 0}}), Left, 6, ""},
      {trace_MakeArc3Points({5, 0, 0}, {0, 5, 0}, {-5, 0, 0}), Right, 2, "1xr7 "},
  };
  // Inwards by 3 the fillets shrink from 8 to 5, while the sides stay 60 - 16 = 44 and 24. By 9
  // the fillets are gone and the sides are 60 - 18 = 42 and 22. By 21 nothing is left, as half the
  // width is 20. Outwards, a sharp corner gets an arc of the offset's own radius.
  for (const auto &[trace, side, distance, shape] : cases) {
    // Moving the curve to an odd place changes no length or radius, but keeps the offset from
    // relying on lines that run along the axes.
    EXPECT_EQ(Shape(Offset(*Moved(*trace, OddFrame()), side, distance)), shape) << distance;
  }
}

TEST(OffsetTrace, RunsTheCurvesWayAtItsHeights) {
  const Owned<Trace> slope = Polyline({{0, 0, 1}, {10, 0, 3}});
  // The heights 1 and 3 come over from the curve's ends, and the direction stays the curve's own
  // on both sides.
  EXPECT_EQ(Positions(*Offset(*slope, OffsetSide::Left, 2).head->trace), (std::vector<Vec3>{{0, 2, 1}, {10, 2, 3}}));
  EXPECT_EQ(Positions(*Offset(*slope, OffsetSide::Right, 2).head->trace), (std::vector<Vec3>{{0, -2, 1}, {10, -2, 3}}));
  const TraceList ring = Offset(*Circle({1, 1, 7}, 5), OffsetSide::Right, 1);
  EXPECT_TRUE(IsNear(trace_FirstPosition(*ring.head->trace), {7, 1, 7}));
  // A positive area means counterclockwise, like the circle it came from; the radius is now 6.
  EXPECT_NEAR(SignedArea(*ring.head->trace), 36 * kPi, 1e-9);
}

TEST(OffsetTrace, OfAListPassesOverWhatFails) {
  // The second curve has no usable coordinates and the third is smaller than the offset. Neither
  // stops the others: radius 5 gives 3, and radius 9 gives 7.
  const TraceList curves = ListOf(Circle({}, 5), Polyline({{}, {NAN, 0, 0}}), Circle({}, 1), Circle({}, 9));
  TraceList list;
  ASSERT_OK(traceoffset_OffsetTraceList(OffsetSide::Left, 2, kTolerance, curves, list));
  EXPECT_EQ(Shape(list), "1xr3 | 1xr7 ");
  // The side alone tells the direction, so a negative distance is refused.
  EXPECT_EQ(traceoffset_OffsetTraceList(OffsetSide::Left, -2, kTolerance, curves, list), Status::BadArgument);
}

TEST(StartOnBoundaryOffset, IsNearestToThePoint) {
  Owned<Trace> inset;
  ASSERT_OK(TraceUncut_StartOnBoundaryOffset(5, {20, 40, 0}, *Rounded(8), inset));
  EXPECT_TRUE(IsNear(trace_FirstPosition(*inset), {20, 35, 0}));
  // Past half the plate's width no inset exists. The call still succeeds, but must clear the trace
  // that the first call left in `inset`.
  ASSERT_OK(TraceUncut_StartOnBoundaryOffset(21, {20, 40, 0}, *Rounded(8), inset));
  EXPECT_FALSE(inset);
}

TEST(OffsetTrace, OfATangleLiesOnItsSide) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const Owned<Trace> curve = RandomTrace(random, random.Int(1, 4), 15);
    const double distance = random.Magnitude(0.1, 5);
    const OffsetSide side = trial % 2 ? OffsetSide::Left : OffsetSide::Right;
    for (const TraceListNode &node : Offset(*curve, side, distance)) {
      for (const TraceElement &element : trace_Elements(*node.trace)) {
        const CurvePoint at = trace_FitElementXY(element).Evaluate(0.5);
        const TraceFoot foot = trace_FindClosestElement(at.point, *curve);
        // The middle of an element is checked against the whole curve, so a piece that comes too
        // close to some other part of a tangled curve is found too.
        ASSERT_NEAR(foot.distance, distance, kTolerance / 4) << trial;
        // On very short elements the direction is too unsure to judge the side by.
        if (trace_ElementLength(element) < 0.1) continue;
        // The vector from the curve to the offset must lie to the left of the offset's direction
        // for a left offset. This fails if the result lies on the wrong side or runs backwards.
        ASSERT_EQ(CrossXY(at.tangent, at.point - foot.point) > 0, side == OffsetSide::Left) << trial;
        ASSERT_EQ(trace_SideOfPoint(at.point, *curve), side == OffsetSide::Left ? 1 : -1) << trial;
      }
    }
  }
}

// By random points that are clear of the result's border.
void ExpectRegion(const TraceList &result, const Vec3 &centre, Random &random,
                  const std::function<bool(const Vec3 &)> &belongs) {
  const CurveDistance border(result);
  double area = 0;
  for (const TraceListNode &node : result) area += SignedArea(*node.trace);
  // Holes run the other way round and count as negative, so the sum is the region's area and can't
  // fall below zero but for rounding.
  ASSERT_GE(area, -1e-6);
  for (int i = 0; i < 100; ++i) {
    const Vec3 point = centre + InXY(random.Point(50));
    // This close to the border either answer would be within the tolerance.
    if (border(point) < kTolerance) continue;
    ASSERT_EQ(IsInRegion(point, result), belongs(point)) << point;
  }
}

// The factor turns a radius into the x and y of a point at 45 degrees: with 10 and 10 it gives
// 7.071 each, which is 10 from the centre. That is the middle of a quarter fillet, as
// trace_AppendArc needs it.
Vec3 OnDiagonal(const Vec3 &centre, double x, double y) { return centre + Vec3{x, y, 0} * std::sqrt(0.5); }

// With a step in one side, between whose fillets it runs a hair backwards.
Owned<Trace> SteppedPlate(Random &random) {
  const double overlap = random.Magnitude(5e-4, 0.5), hollow = random.Real(1, 10), round = random.Real(1, 10);
  const Vec3 low{30 + hollow, 20, 0}, high{30 - round, 20 + hollow + round - overlap, 0};
  Owned<Trace> plate = Polyline({{}, {60, 0, 0}, {60, low.y, 0}, low});
  trace_AppendArc(*plate, OnDiagonal({low.x, low.y + hollow, 0}, -hollow, -hollow), {30, low.y + hollow, 0});
  // The backwards step: with hollow 5, round 3 and overlap 0.1 the first fillet ends at y 25, and
  // this point is at 24.9.
  trace_AppendPoint(*plate, {30, high.y - round, 0});
  trace_AppendArc(*plate, OnDiagonal({high.x, high.y - round, 0}, round, round), high);
  for (const Vec3 &corner : {Vec3{0, high.y, 0}, Vec3{}}) trace_AppendPoint(*plate, corner);
  return plate;
}

// Its ends are made of two fillets each, which overlap by a hair.
Owned<Trace> Slot(Random &random) {
  const double overlap = random.Magnitude(5e-4, 0.5), r = random.Real(1, 10), length = random.Real(5, 40);
  const double height = 2 * r - overlap;
  Owned<Trace> slot = Polyline({{}, {length, 0, 0}});
  trace_AppendArc(*slot, OnDiagonal({length, r, 0}, r, -r), {length + r, r, 0});
  // With r 5 and overlap 0.2 the height is 9.8, so this goes from y 5 back to 4.8 between the two
  // fillets.
  trace_AppendPoint(*slot, {length + r, height - r, 0});
  trace_AppendArc(*slot, OnDiagonal({length, height - r, 0}, r, r), {length, height, 0});
  trace_AppendPoint(*slot, {0, height, 0});
  trace_AppendArc(*slot, OnDiagonal({0, height - r, 0}, -r, r), {-r, height - r, 0});
  trace_AppendPoint(*slot, {-r, r, 0});
  trace_AppendArc(*slot, OnDiagonal({0, r, 0}, -r, -r), {});
  return slot;
}

// Half circles in a row, up or down, below one over them all. Between most of them it turns right back.
Owned<Trace> Arches(Random &random) {
  Owned<Trace> arches = Polyline({{}});
  Vec3 end;
  for (int left = random.Int(2, 5); left > 0; --left) {
    // A fixed radius of 5 about as often as a random one makes equal neighbours likely.
    const double r = random.Chance() ? 5 : random.Real(2, 10);
    const Vec3 start = end, top = start + Vec3{r, random.Chance(0.7) ? r : -r};
    end.x += 2 * r;
    trace_AppendArc(*arches, top, end);
  }
  // The small diameters add up to that of the big half circle, which leads back to the origin and
  // closes the outline.
  trace_AppendArc(*arches, {end.x / 2, end.x / 2, 0}, {});
  return arches;
}

Owned<Trace> Outline(Random &random) {
  using Make = Owned<Trace> (*)(Random &);
  const Make makers[] = {SteppedPlate, Slot, Arches,
                         [](Random &any) { return RandomLoop(any, any.Int(4, 24), {}, 40); }};
  Owned<Trace> outline = Moved(*makers[random.Int(0, 3)](random), random.FrameXY(500));
  // Rounding moves points by up to half a unit of the last decimal, so fillets no longer meet
  // their lines exactly tangent, and the offset has to bridge small gaps and kinks.
  const double grid = std::pow(10, random.Int(3, 6));  // drawings are written with so many decimals
  for (TracePoint &point : *outline)
    point.position = Vec3{std::round(point.position.x * grid), std::round(point.position.y * grid), 0} / grid;
  return outline;
}

TEST(OffsetTrace, OfAnOutlineBoundsWhatBruteForceFinds) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const TraceList outline = ListOf(Outline(random));
    const CurveDistance away(outline);
    const double distance = random.Real(0.2, 8);
    const bool inside = random.Chance();
    const TraceList result = Offset(*outline.head->trace, inside ? OffsetSide::Left : OffsetSide::Right, distance);
    for (const TraceListNode &node : result) ASSERT_TRUE(trace_IsClosed(*node.trace)) << trial;
    const Vec3 centre = bbox_Centre(trace_GetListBoundingBox(outline));
    ASSERT_NO_FATAL_FAILURE(ExpectRegion(result, centre, random, [&](const Vec3 &point) {
      // The distance is taken as positive inside the outline and negative outside. For an outward
      // offset of 3, a point 2 outside has -2, which is more than -3, and belongs.
      return (IsInRegion(point, outline) ? 1 : -1) * away(point) > (inside ? distance : -distance);
    })) << trial;
  }
}

TEST(OffsetRegion, HoldsThePointsThatBruteForceFinds) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const TraceList pocket = RandomPocket(random);
    const Vec3 centre = bbox_Centre(trace_GetListBoundingBox(pocket));
    const CurveDistance away(pocket);
    const double distance = random.Real(-8, 8);
    Traces islands = trace_TracesOf(pocket);
    // The pocket's first trace is its outer border and is passed separately; the others are its
    // islands.
    islands.erase(islands.begin());
    TraceList result;
    ASSERT_OK(traceoffset_OffsetRegion(distance, kTolerance, {pocket.head->trace.get()}, islands, result));
    ASSERT_NO_FATAL_FAILURE(ExpectRegion(result, centre, random, [&](const Vec3 &point) {
      // A negative distance makes the region grow: the border moves outwards and the islands
      // shrink.
      return (IsInRegion(point, pocket) ? 1 : -1) * away(point) > distance;
    })) << trial;
  }
}

TEST(SubtractRegions, HoldsThePointsThatBruteForceFinds) {
  Random random;
  for (int trial = 0; trial < Trials(30); ++trial) {
    const TraceList a = RandomPocket(random);
    const Vec3 centre = InXY(bbox_Centre(trace_GetListBoundingBox(a)));
    // Every second time most of the two borders coincide.
    TraceList b, core, rest;
    if (trial % 2) {
      // Shrinking by 4 and growing again by 4 returns to the old border except where the pocket is
      // too narrow or its corners too sharp. Only those places are left when this is taken from
      // `a`.
      ASSERT_OK(traceoffset_OffsetRegion(4, kTolerance, trace_TracesOf(a), {}, core));
      ASSERT_OK(traceoffset_OffsetRegion(-4, kTolerance, trace_TracesOf(core), {}, b));
    } else {
      b = ListOf(RandomLoop(random, 9, centre + InXY(random.Point(20)), 30));
    }
    ASSERT_OK(traceoffset_SubtractRegions(kTolerance, a, b, rest));
    ASSERT_NO_FATAL_FAILURE(ExpectRegion(rest, centre, random, [&](const Vec3 &point) {
      return IsInRegion(point, a) && !IsInRegion(point, b);
    })) << trial;
    const CurveDistance fromA(a), fromB(b);
    for (const TraceListNode &node : rest) {
      for (const Vec3 &point : Samples(*node.trace, 4)) {
        // Every border of the difference must come from one of the two regions, so its points lie
        // on the border of `a` or `b`. This finds stray edges which random points would miss.
        ASSERT_LE(std::min(fromA(point), fromB(point)), kTolerance) << trial;
      }
    }
  }
}

TEST(SubtractRegions, LeavesNoSliverAlongSharedSides) {
  const TraceList square = Moved(ListOf(Rectangle({}, {10, 10, 0})), OddFrame());
  TraceList rest;
  ASSERT_OK(traceoffset_SubtractRegions(kTolerance, square, square, rest));
  // A region less itself must be empty, not a band as thin as the rounding along its border.
  EXPECT_TRUE(rest.empty());
  ASSERT_OK(
      traceoffset_SubtractRegions(kTolerance, square, Moved(ListOf(Rectangle({}, {10, 4, 0})), OddFrame()), rest));
  ASSERT_EQ(bslist_Count(rest), 1);
  // Taking the lower 4 off a square of 10 leaves 6 by 10. Three of the sides are shared.
  EXPECT_NEAR(SignedArea(*rest.head->trace), 60, 1e-3);
}

TraceList Border(const RegionOffset &offset, TraceList curves) {
  NestTree tree;
  tracenest_MakeNodes(curves, tree);
  tracenest_BuildTree(tree);
  double distance = 0;
  EXPECT_OK(traceoffset_OffsetRegionNode(offset, *ParseTool("flat:6"), *tree.head, distance));
  // The tool's radius is 3, and stock and extension add to it. The small margin lets the offset
  // differ from that sum by a hair.
  EXPECT_NEAR(distance, 3 + offset.stock + offset.extension, 2e-5);
  TraceList border;
  traceoffset_TakeOffsets(tree, border);
  return border;
}

TEST(OffsetRegionNode, EntersASlotAsWideAsTheTool) {
  const RegionOffset offset{.levelZ = -2, .tolerance = kTolerance};
  const TraceList slot = Border(offset, Moved(ListOf(Rectangle({}, {40, 6, 0})), OddFrame()));
  ASSERT_EQ(bslist_Count(slot), 1);
  // In a slot of 40 by 6 the tool's centre can only run along the middle, 40 - 6 = 34 long. The
  // border goes there and back, which makes 68.
  EXPECT_NEAR(trace_GetLength(*slot.head->trace), 68, 0.01);
  EXPECT_EQ(trace_FirstPosition(*slot.head->trace).z, -2);
  // The ring between radius 20 and 14 is also 6 wide, and the border keeps both its outer and
  // inner curve.
  EXPECT_EQ(bslist_Count(Border(offset, ListOf(Circle({}, 20), Circle({}, 14)))), 2);
}

TEST(OffsetRegionNode, TellsWallsFromOpenSides) {
  // The boss almost touches the side at y 0. Grown by the radius of 3 and 1 more it reaches down
  // to y -3.9, so it breaks into the outer border and a single curve has both walls and open
  // sides.
  const TraceList curves = ListOf(Rectangle({}, {50, 30, 0}), Circle({25, 5.1, 0}, 5));
  const CurveDistance boss({curves.head->next->trace.get()});
  const TraceList border = Border({OffsetMode::Face, -1, kTolerance, 1, 0.5}, Moved(curves, {}));
  ASSERT_EQ(bslist_Count(border), 1);
  int walls = 0;
  for (const TraceElement &element : trace_Elements(*border.head->trace)) {
    // An element is open only if both its ends carry the flag; one that joins an open point to a
    // wall point counts as wall.
    const bool open = element.startNode->data.flags & element.endNode->data.flags & kPointClass2;
    // Walls keep 4 from the boss, the radius of 3 plus 1. Whatever lies further away than that
    // must be open.
    EXPECT_EQ(open, boss(trace_ElementMidpoint(element)) > 4.01);
    walls += !open;
  }
  // Without this the test would also pass on a border that has no wall at all.
  EXPECT_GT(walls, 0);
}

}  // namespace
