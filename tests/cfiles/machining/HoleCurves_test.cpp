/*
 * Checks where holecurves_Find puts its holes for a given set of curves, for both tools and with
 * options such as skipped doubles and external threads. The helpers build the curves: true
 * circles, polygons with rounded corners, and shapes that are not round. The random tests lay out
 * a drawing in flat coordinates, note the places or counts that must come out, and move each curve
 * through one random frame before the search. Expected places therefore have to pass through that
 * same frame before they are compared.
 */
#include "cfiles/machining/HoleCurves.h"

#include <chrono>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/random.h"

namespace {

std::vector<Vec3> Drilled(const TraceList &curves) {
  return holecurves_Find(trace_TracesOf(curves), HoleTool::Drill, {}, nullptr);
}

// The last point stays one step short of the sweep, so that a full turn doesn't repeat its first
// point: six points over kTwoPi stand at 0, 60 and so on up to 300 degrees.
std::vector<Vec3> OnArc(const Vec3 &centre, double radius, double sweep, int count) {
  std::vector<Vec3> points;
  for (int i = 0; i < count; ++i) {
    const double angle = sweep * i / count;
    points.push_back(centre + Vec3{std::cos(angle), std::sin(angle), 0} * radius);
  }
  return points;
}

// As files have it: as a circle, or in short lines with few digits, of which a small one has only some.
Owned<Trace> RandomRound(const Vec3 &centre, double radius, Random &random) {
  if (random.Chance()) return Circle(centre, radius);
  std::vector<Vec3> corners = OnArc(centre, radius, kTwoPi, random.Int(radius < 3 ? 5 : 8, 200));
  // Rounding to hundredths shifts a corner by up to 0.005 in x and in y, so 1.2345 becomes 1.23.
  // The height is kept as it is.
  for (Vec3 &corner : corners) corner = {std::round(corner.x * 100) / 100, std::round(corner.y * 100) / 100, corner.z};
  return Polygon(corners);
}

// What isn't drilled with the holes: a panel, a nut, a letter, an O, a curved groove, and a line. All are 10 wide at
// most.
Owned<Trace> RandomOther(const Vec3 &place, Random &random) {
  const int kind = random.Int(0, 5);
  if (kind == 0) return Rectangle(place, place + Vec3{random.Real(5, 10), random.Real(5, 10), 0});
  if (kind == 1) return Polygon(OnArc(place, 5, kTwoPi, 6));
  if (kind == 2)
    return Polygon({place, place + kAxisX * 5, place + Vec3{5, 1, 0}, place + Vec3{1, 1, 0}, place + kAxisY * 8});
  if (kind == 3) {
    const double sweep = random.Real(1, 5);
    std::vector<Vec3> groove = OnArc(place, 5, sweep, 20);
    const std::vector<Vec3> inside = OnArc(place, 4.8, sweep, 20);
    // The inner arc is added backwards, so that the outline runs out along one side and returns
    // along the other without crossing itself. The sweep of 5 radians at most is short of a full
    // 6.28, which keeps the groove's two ends apart.
    groove.insert(groove.end(), inside.rbegin(), inside.rend());
    return Polygon(groove);
  }
  if (kind == 4) {
    std::vector<Vec3> letter = OnArc({}, 5, kTwoPi, 40);
    // Squeezed to 9.5 by 10, which is enough to make it an oval and no hole's edge.
    for (Vec3 &corner : letter) corner = place + Vec3{corner.x * 0.95, corner.y};
    return Polygon(letter);
  }
  return Polyline({place, place + Vec3{7, 2, 0}});
}

}  // namespace

TEST(HoleCurves, AHoleBeginsAtAPlaceOfItsCurve) {
  Owned<Trace> sloping;
  // The circle's plane rises by 0.6 along its first axis, so with radius 5 its highest point lies
  // 3 above the centre. Drilling is expected at the centre's height of 3, milling above the centre
  // at 6.
  ASSERT_OK(trace_MakeCircle({1, 2, 3}, 5, {0.8, 0, 0.6}, {-0.6, 0, 0.8}, sloping));
  // An arc is drilled at its centre but milled from its start. A rectangle gives its middle, and a
  // line its first point, whatever the tool.
  const struct {
    Owned<Trace> curve;
    Vec3 drilled, milled;
  } cases[] = {{Circle({100.1, 200.3, 1}, 3), {100.1, 200.3, 1}, {100.1, 200.3, 1}},
               {std::move(sloping), {1, 2, 3}, {1, 2, 6}},
               {trace_MakeArc3Points({5, 0, 2}, {3, 4, 2}, {0, 5, 2}), {0, 0, 2}, {5, 0, 2}},
               {Rectangle({0, 0, 3}, {4, 2, 3}), {2, 1, 3}, {2, 1, 3}},
               {Polyline({{7, 7, 4}, {9, 9, 4}}), {7, 7, 4}, {7, 7, 4}},
               {Polyline({{8, 8, 5}}), {8, 8, 5}, {8, 8, 5}}};
  for (const auto &[curve, drilled, milled] : cases) {
    for (const auto &[tool, expected] : {std::pair{HoleTool::Drill, drilled}, {HoleTool::Mill, milled}}) {
      const std::vector<Vec3> holes = holecurves_Find({curve.get()}, tool, {}, nullptr);
      ASSERT_EQ(holes.size(), 1U);
      EXPECT_TRUE(IsNear(holes[0], expected));
    }
  }
}

TEST(HoleCurves, CirclesOnOneAxisAreOneHoleUnlessDoublesAreWanted) {
  // The radii 3 and 7 share a centre and the point lies elsewhere, so three curves make two holes
  // until doubles are allowed.
  const TraceList curves = ListOf(Circle({10, 20, 1}, 3), Polyline({{8, 8, 5}}), Circle({10, 20, 1}, 7));
  EXPECT_EQ(Drilled(curves).size(), 2U);
  EXPECT_EQ(holecurves_Find(trace_TracesOf(curves), HoleTool::Drill, {.skipsDoubles = false}, nullptr).size(), 3U);
}

// Each cell of a panel has a hole, perhaps with something drawn in it. The panel lies in a larger one or alone.
TEST(HoleCurves, OutlinesThatAreSelectedWithTheirHolesGetNone) {
  Random random;
  for (int trial = Trials(200); trial > 0; --trial) {
    TraceList curves;
    std::vector<Vec3> expected;
    const CoordFrame frame = random.FrameXY(200);
    const auto add = [&](Owned<Trace> curve) { trace_AppendToList(Moved(*curve, frame), curves); };
    const int columns = random.Int(2, 5), rows = random.Int(1, 3);
    const bool isDisc = random.Chance(0.3), hasRim = !isDisc && random.Chance();
    const Vec3 size{20.0 * columns, 20.0 * rows, 0}, middle = size / 2;
    // The disc has to reach past the corners of the grid. With 3 columns and 2 rows the middle is
    // (30, 20), so its radius is 36.06 plus the margin.
    const auto outline = [&](double larger) {
      return isDisc ? Circle(middle, Length(middle) + larger)
                    : Rectangle({-larger, -larger, 0}, size + Vec3{larger, larger, 0});
    };
    add(outline(1));
    if (random.Chance(0.3)) add(outline(1));  // drawn twice
    if (hasRim) add(outline(10));
    for (int i = 0; i < columns * rows; ++i) {
      // Cells are numbered row by row: with 3 columns, i = 4 is column 1 in row 1, and its hole is
      // at (30, 30). The height is -5, 0 or 5, so a hole need not lie in the plane of the outline.
      const Vec3 hole{20.0 * (i % columns) + 10, 20.0 * (i / columns) + 10, random.Int(-1, 1) * 5.0};
      const int drawnIn = random.Int(0, 4);
      // Less than 10 keeps the curve within its cell, and 4 or more leaves room for what is drawn
      // in it: the small circle at (2, 1) reaches 2.24 + 1 = 3.24 from the centre.
      const double radius = random.Real(4, 9);
      add(drawnIn == 1 ? Circle(hole, radius) : RandomRound(hole, radius, random));
      expected.push_back(hole);
      // A circle off the centre is a hole of its own, and the next line takes its place from the
      // end of this list. The concentric circle and the line further down add nothing to what is
      // expected.
      if (drawnIn == 1) expected.push_back(hole + Vec3{2, 1, 0});
      if (drawnIn == 1) add(Circle(expected.back(), 1));
      if (drawnIn == 2) add(Circle(hole, 2));
      if (drawnIn == 3) add(Polyline({hole + Vec3{-3, 1, 0}, hole + Vec3{3, 2, 0}}));
    }
    const std::vector<Vec3> holes = Drilled(curves);
    EXPECT_EQ(holes.size(), expected.size());
    for (const Vec3 &hole : expected) {
      // The tolerance leaves room for the middle of a polygon whose corners were rounded. Together
      // with the equal counts, finding each expected place also rules out surplus holes.
      EXPECT_TRUE(std::ranges::any_of(holes, [&](const Vec3 &h) { return IsNear(h, ToWorld(frame, hole), 0.01); }));
    }
  }
}

// Pockets are drilled before they are milled. But beside an outline whose holes are circles or points only these count.
TEST(HoleCurves, CurvesThatAreNotRoundGetAHoleWithoutAnOutline) {
  Random random;
  for (int trial = Trials(300); trial > 0; --trial) {
    TraceList curves;
    const CoordFrame frame = random.FrameXY(200);
    const auto add = [&](Owned<Trace> curve) { trace_AppendToList(Moved(*curve, frame), curves); };
    const int count = random.Int(1, 12);
    int round = random.Int(0, 1);
    // Has to be fixed before the loop, which goes on raising round for each round curve it adds.
    const int all = count + round;
    if (round > 0) bslist_Append(trace_MakePointNode(ToWorld(frame, {-40, 0, 0})), curves);  // the drawing's zero
    for (int i = 0; i < count; ++i) {
      // With 30 between the places and nothing reaching further than 10 from its own, the curves
      // can't hold one another or touch the outline that ends at x = -20.
      const Vec3 place{30.0 * i, random.Real(0, 50), 0};
      const bool isRound = random.Chance();
      round += isRound;
      add(isRound ? RandomRound(place, random.Real(0.4, 10), random) : RandomOther(place, random));
    }
    add(Rectangle({-40, 0, 0}, {-20, 50, 0}));
    add(Rectangle({-35, 5, 0}, {-25, 20, 0}));
    // The outline gets no hole but the rectangle inside it does, hence the one on top.
    EXPECT_EQ(std::ssize(Drilled(curves)), all + 1);
    if (random.Chance()) {
      bslist_Append(trace_MakePointNode(ToWorld(frame, {-30, 30, 0})), curves);
    } else {
      add(RandomRound({-30, 30, 0}, 3, random));
    }
    // Now the outline holds something round, so the other shapes drop out, the rectangle in it
    // too. With five curves of which two are round, and the zero point, the counts are 7 before
    // and 4 after.
    EXPECT_EQ(std::ssize(Drilled(curves)), round + 1);
  }
}

// Many parts have the wall or chamfer of a hole in pieces, and the edge of such a piece has its middle elsewhere.
TEST(HoleCurves, TheEdgeOfHalfAWallIsAskedAbout) {
  constexpr int kSides = 24;
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const double radius = random.Real(1, 30), foot = radius * (random.Chance() ? 1 : random.Real(0.6, 1));
    const double depth = random.Real(0.1, 3) * radius, slope = random.Real(0.1, 2), sweep = random.Real(1, kPi * 1.1);
    const CoordFrame frame = random.FrameXY(100);
    const auto at = [](double distance, double angle) { return Vec3{std::cos(angle), std::sin(angle), 0} * distance; };
    // Along the piece's upper end, and back along an inner or lower one.
    const auto edgeDownTo = [&](double inner, double z) {
      std::vector<Vec3> corners;
      // Dividing by kSides - 1 puts a corner on both ends of the sweep. The rim below divides by
      // kSides instead, because it closes on itself.
      for (int i = 0; i < kSides; ++i) corners.push_back(at(radius, sweep * i / (kSides - 1)));
      for (int i = kSides; i-- > 0;) corners.push_back(at(inner, sweep * i / (kSides - 1)) + kAxisZ * z);
      return corners;
    };
    std::vector<Vec3> rim;
    for (int i = 0; i < kSides; ++i) rim.push_back(at(radius, kTwoPi * i / kSides));
    // Tilts the whole ring, whose middle still lies on the axis.
    for (Vec3 &corner : rim) corner.z = slope * corner.x;
    const auto questionsAbout = [&](const std::vector<Vec3> &corners) {
      const Owned<Trace> curve = Moved(*Polygon(corners), frame);
      // Has to exist before the search, whose remarks it gathers.
      const RemarkCollector heard;
      EXPECT_EQ(holecurves_Find({curve.get()}, HoleTool::Drill, {1, 1}, nullptr).size(), 1U);
      return std::ranges::count_if(heard.remarks, &Remark::isDoubt);
    };
    SCOPED_TRACE(text_Format("trial %d, radius %g above %g, depth %g, sweep %g", trial, radius, foot, depth, sweep));
    // One question for a piece that leads down the wall, none for a flat one or for a whole rim,
    // even a sloping one. The hole itself is found in each case.
    EXPECT_EQ(questionsAbout(edgeDownTo(foot, -depth)), 1);
    EXPECT_EQ(questionsAbout(edgeDownTo(foot / 2, 0)), 0);
    EXPECT_EQ(questionsAbout(rim), 0);
  }
}

// External threads stand on bosses: on all that are selected, also on one that holds others.
TEST(HoleCurves, EveryCurveIsABossForAnExternalThread) {
  const TraceList curves = ListOf(Rectangle({0, 0, 0}, {50, 50, 0}), Circle({10, 10, 0}, 3), Circle({40, 10, 0}, 3));
  const auto count = [&](bool isExternal) {
    const HoleCut cut{.thread = HoleThread{1, isExternal}};
    return holecurves_Find(trace_TracesOf(curves), HoleTool::Mill, cut, nullptr).size();
  };
  // The rectangle holds both circles. It counts as a boss of its own for an external thread, but
  // as their outline for an internal one.
  EXPECT_EQ(count(true), 3U);
  EXPECT_EQ(count(false), 2U);
}

TEST(HoleCurves, ManyPointsBesideManyCurvesTakeNoTime) {
  // The pockets have 240,000 corners together, so comparing each point with each corner would take
  // 2.4 billion steps.
  constexpr int kPoints = 10000, kPockets = 4000, kCorners = 60;
  TraceList curves = ListOf(Rectangle({-20, 0, 0}, {-10, 10, 0}), Rectangle({-19, 1, 0}, {-15, 2, 0}));
  for (int i = 0; i < kPockets; ++i) {
    trace_AppendToList(Polygon(OnArc({5.0 * i, 0, 0}, 2, kTwoPi, kCorners)), curves);
  }
  for (int i = 0; i < kPoints; ++i) trace_AppendToList(Polyline({{2.0 * i, 5, 0}}), curves);
  // Started after the curves are built, so that only the search is timed.
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Drilled(curves).size(), kPoints + kPockets + 1U);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}
