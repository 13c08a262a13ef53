// Reversing, repeating, picking and arc fitting; programs_test.cpp has the random programs.
#include <functional>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/ClsArc.h"
#include "cfiles/toolpath/edit/clscopies.h"
#include "cfiles/toolpath/edit/clsregion.h"
#include "cfiles/toolpath/edit/clsreverse.h"
#include "cfiles/toolpath/tracer.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

// Each pair holds a program and what its reversal must give. In the first, the points come back in
// opposite order and the words change their role: the RETRACT up to 5,0,9 turns into the PLUNGE
// down from it, while COOLNT/OFF stays last.
TEST(Reverse, Cases) {
  const std::pair<const char *, const char *> cases[] = {
      // Entries become exits.
      {"TRANSFER 0,0,9 PLUNGE 0,0,0 CUT 5,0,0 RETRACT 5,0,9 COOLNT/OFF",
       "TRANSFER 5,0,9 PLUNGE 5,0,0 CUT 0,0,0 TRANSFER 0,0,9 COOLNT/OFF"},
      // The tool rises out of each hole before it goes on.
      {"TRANSFER 1,0,9 DRILL 1,0,0 CYCLE/OFF TRANSFER 1,0,9 DRILL 2,0,0 CYCLE/OFF TRANSFER 2,0,9",
       "TRANSFER 2,0,9 DRILL 2,0,0 CYCLE/OFF TRANSFER 2,0,9 DRILL 1,0,0 CYCLE/OFF TRANSFER 1,0,9"},
      {"1,0,0 HELIX/START HELIX/1,2 HPARMS/0,0,0,0,0,1,1 1,0,0 -1,0,-1 HELIX/END -1,0,-1",
       "-1,0,-1 HELIX/START HELIX/1,2 HPARMS/0,0,0,0,0,-1 -1,0,-1 1,0,0 HELIX/END 1,0,0"},
      // The compensation builds up on the lead, not on the wall.
      {"0,-5,0 CUTCOM/LEFT 0,0,0 9,0,0 CUTCOM/OFF 9,-5,0", "9,-5,0 CUTCOM/RIGHT 9,0,0 0,0,0 CUTCOM/OFF 0,-5,0"},
      {"0,-5,9 0,-5,0 CUTCOM/LEFT 0,-5,0 0,0,0 9,0,0 CUTCOM/OFF 9,0,0 9,-5,0 9,-5,9",
       "9,-5,9 9,-5,0 CUTCOM/RIGHT 9,0,0 9,0,0 0,0,0 CUTCOM/OFF 0,-5,0 0,-5,0 0,-5,9"},
      {"ZLEVEL 0,0,2 1,0,2 DWELL/3 ZLEVEL 1,0,1 0,0,1", "ZLEVEL 0,0,1 1,0,1 ZLEVEL 1,0,2 DWELL/3 0,0,2"},
      // What rose at rapid doesn't fall at rapid, and a move that had no feed inherits neither.
      {"0,0,0 1,0,0 RAPID 1,0,9", "1,0,9 PLUNGE 1,0,0 CUT 0,0,0"},
      {"TRANSFER 0,0,9 ENGAGE 0,0,0 CUT 5,0,0 RETRACT 5,0,1 TRANSFER 5,0,9",
       "TRANSFER 5,0,9 PLUNGE 5,0,1 ENGAGE 5,0,0 CUT 0,0,0 RETRACT 0,0,9"}};
  // The reversal works in place, so each case builds a toolpath of its own.
  for (const auto &[before, after] : cases) {
    const Owned<ClsToolpath> toolpath = ToolpathOf(before);
    cls_ReverseToolpath(*toolpath);
    EXPECT_EQ(Outline(*toolpath), after);
  }
}

// On the way back too: a lead is no cut, and a plunge no lead.
TEST(Reverse, TwiceLeavesEveryFeed) {
  // The leads differ on purpose. RADIAL_ENGAGE to 1,1,0 must come back as a plain RETRACT to
  // 0,0,0, whereas HRADIAL_RETRACT and HRADIAL_ENGAGE change places.
  const char *const before =
      "TRANSFER 0,0,9 PLUNGE 0,0,1 ENGAGE 0,0,0 RADIAL_ENGAGE 1,1,0 CUT 5,0,0 HRADIAL_RETRACT 6,1,0 TRANSFER 6,1,9 "
      "TRANSFER 9,0,9 PLUNGE 9,0,0 HRADIAL_ENGAGE 9,1,0 CUT 8,1,0 RETRACT 8,1,9 DEPARTURE 8,9,9";
  // The seven numbers differ, so a move that ends up under the wrong kind of motion shows as
  // another feed in the text.
  constexpr ClsFeeds kFeeds{
      .plunge = 1, .approach = 2, .engage = 3, .cut = 4, .retract = 5, .depart = 6, .transfer = 7};
  const Owned<ClsToolpath> toolpath = ToolpathOf(before);
  // Taken before the first reversal, since both reversals change the same object.
  const std::string text = TextOf(*toolpath, {.feeds = kFeeds});
  cls_ReverseToolpath(*toolpath);
  EXPECT_EQ(Outline(*toolpath),
            "TRANSFER 8,9,9 APPROACH 8,1,9 ENGAGE 8,1,0 CUT 9,1,0 HRADIAL_RETRACT 9,0,0 TRANSFER 9,0,9 6,1,9 "
            "PLUNGE 6,1,0 HRADIAL_ENGAGE 5,0,0 CUT 1,1,0 RETRACT 0,0,0 RETRACT 0,0,1 TRANSFER 0,0,9");
  cls_ReverseToolpath(*toolpath);
  EXPECT_EQ(TextOf(*toolpath, {.feeds = kFeeds}), text);
}

// In the expected outlines the statements before the first cut and the COOLNT/OFF after the last
// one appear once, however many copies of the cut lie between them.
TEST(Copies, LinksHeaderAndTrailer) {
  // Runs an edit twice: on a small program whose outline is returned, and on one without a point,
  // which the edit has to refuse.
  const auto outline = [](const std::function<Status(ClsToolpath &)> &edit) {
    const Owned<ClsToolpath> toolpath = ToolpathOf("LOADTL/1 MOTION/START CUT 0,0,0 1,0,0 COOLNT/OFF");
    EXPECT_OK(edit(*toolpath));
    // A lone CUT is a motion word with no position, so there is nothing to copy and the result
    // must be BadArgument.
    EXPECT_EQ(edit(*ToolpathOf("CUT")), Status::BadArgument);
    return Outline(*toolpath);
  };
  EXPECT_EQ(
      outline([](ClsToolpath &t) {
        // The copy lies 5 along x. The link climbs from 1,0,0 to z 9, crosses to 5,0,9 and engages
        // down to 5,0,0 before the cut goes on to 6,0,0.
        return cls_InstanceXY(9, false, {2, 1, 5, 0}, t);
      }),
      "LOADTL/1 MOTION/START CUT 0,0,0 1,0,0 RETRACT 1,0,9 TRANSFER 5,0,9 ENGAGE 5,0,0 CUT 5,0,0 6,0,0 COOLNT/OFF");
  // The level 3 higher comes before the original at z 0, so material is taken from the top down.
  // Each level opens with its own ZLEVEL.
  EXPECT_EQ(outline([](ClsToolpath &t) { return cls_InstanceZ(9, 2, 3, t); }),
            "LOADTL/1 MOTION/START CUT ZLEVEL TRANSFER 0,0,9 ENGAGE 0,0,3 CUT 0,0,3 1,0,3 RETRACT 1,0,9 TRANSFER "
            "ZLEVEL CUT 0,0,0 1,0,0 COOLNT/OFF");
  // The mirror plane stands at x 2, so x 0 becomes 4 and x 1 becomes 3. This edit adds no retract
  // between the original and the copy.
  EXPECT_EQ(outline([](ClsToolpath &t) {
              return cls_AppendMirroredCopy(t, MirrorPlane::YZ, {2, 0, 0});
            }),
            "LOADTL/1 MOTION/START CUT 0,0,0 1,0,0 CUT 4,0,0 3,0,0 COOLNT/OFF");
}

TEST(Copies, WhatGoesDownLeavesTheCrossingsUp) {
  const auto lowered = [](const char *outline) {
    const Owned<ClsToolpath> toolpath = ToolpathOf(outline);
    // With 0 as the first argument the program itself is moved and no copy joins it: the outlines
    // below have as many cuts as they had before.
    EXPECT_OK(cls_CopyAlongVector(0, {0, 0, -5}, *toolpath));
    return Outline(*toolpath);
  };
  // Two pockets with a wall between them.
  EXPECT_EQ(lowered("TRANSFER 0,0,3 PLUNGE 0,0,-1 CUT 5,0,-1 RETRACT 5,0,3 TRANSFER 9,0,3 PLUNGE 9,0,-1 CUT 12,0,-1"),
            "TRANSFER 0,0,3 PLUNGE 0,0,-6 CUT 5,0,-6 RETRACT 5,0,3 TRANSFER 9,0,3 PLUNGE 9,0,-6 CUT 12,0,-6");
  // The crossing begins and ends at the cut, where the part is clear at this height.
  EXPECT_EQ(lowered("CUT 0,0,-1 5,0,-1 RAPID 9,0,-1 CUT 12,0,-1"),
            "CUT 0,0,-6 5,0,-6 RETRACT 5,0,-1 RAPID 9,0,-1 PLUNGE 9,0,-6 CUT 12,0,-6");
  // The hole goes down from z 0 to -5, and CLEAR grows from 2 to 7 with it. Measured from the
  // point, both give z 2, so the tool still passes between the holes at the old height. Feed and
  // dwell keep their text.
  EXPECT_EQ(lowered("RAPID 1,0,9 CYCLE/DRILL,5,IPM,80,CLEAR,2,DWELL,0 1,0,0 2,0,0 CYCLE/OFF RAPID 2,0,9"),
            "RAPID 1,0,9 CYCLE/DRILL,5,IPM,80,CLEAR,7.000000,DWELL,0 1,0,-5 2,0,-5 CYCLE/OFF RAPID 2,0,9");
}

TEST(Transforms, MirrorSwapsTheCompensationAndUnequalScalingLeavesPoints) {
  // The helix is there to be lost: stretched in x alone it is no longer round, so its records must
  // go while its point stays.
  const Owned<ClsToolpath> toolpath = ToolpathOf("CUTCOM/LEFT,2 1,2,3 HELIX/START HELIX/1,2 1,1,1 HELIX/END");
  cls_Mirror(*toolpath, MirrorPlane::XZ, {});
  // Only x is really scaled here. The factors 0 and -1 leave y and z as they are: 1,2,3 is
  // mirrored to 1,-2,3 and then becomes 2,-2,3.
  ASSERT_OK(cls_Scale(*toolpath, {2, 0, -1}));
  EXPECT_EQ(Outline(*toolpath), "CUTCOM/RIGHT,2 2,-2,3 2,-1,1");

  // A full circle of radius 10 stretched by 3 in x becomes an ellipse. The points that replace it
  // must reach x -30 and y -10 to within 0.01, so a coarse stroke would fail.
  const Owned<ClsToolpath> circle = ToolpathOf("10,0,0 CIRCLE/0,0,0,0,0,1,10 10,0,0");
  ASSERT_OK(cls_Scale(*circle, {3, 1, 1}));
  BoundingBox box;
  ASSERT_OK(cls_GetBoundingBox(*circle, box));
  EXPECT_TRUE(IsNear(box.min, {-30, -10, 0}, 0.01));
}

// The first corner is repeated as the last, which closes the outline. The sides are twice the
// argument long.
Owned<Trace> Square(double half) {
  return trace_MakePolyline(
      {{{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}, {-half, -half, 0}}});
}

// A program together with the pieces of it that lie inside a square from -2 to 2 in x and y, seen
// in the default view.
struct Picked {
  Owned<ClsToolpath> toolpath;
  ClsPickRing ring;
  int firstIndex = 0;

  explicit Picked(std::string_view outline) : toolpath(ToolpathOf(outline)) {
    EXPECT_OK(cls_SelectRecordsInRegion({}, *Square(2), *toolpath, ring, firstIndex));
  }

  // Whether something changed is told by the flag that the edit sets, not by comparing outlines.
  std::string Changed(ZChange mode, double z) {
    bool changed = false;
    // Must come before the change of height: it puts points where the path crosses the border, so
    // that the part outside keeps its z.
    cls_InsertSplitPoints(ring, *toolpath);
    EXPECT_OK(cls_ChangePickedPiecesZ(mode, ring, *toolpath, z, changed));
    return changed ? Outline(*toolpath) : "unchanged";
  }
};

TEST(Region, RaisesThePiecesInside) {
  // In the first case the cut crosses the border at x -2 and 2. Each crossing appears at z 0 and
  // again at z 7, so the tool rises and falls straight at the border. The path from 0,4,0 to 4,0,0
  // merely touches the corner at 2,2 and yields no piece. Holes count as points: the way between
  // two of them may cross the square without being picked.
  const std::pair<const char *, const char *> cases[] = {
      {"RAPID -5,0,0 CUT 5,0,0", "RAPID -5,0,0 CUT -2,0,0 -2,0,7 2,0,7 2,0,0 5,0,0"},
      {"0,0,0 5,0,0 1,0,0", "0,0,7 2,0,7 2,0,0 5,0,0 2,0,0 2,0,7 1,0,7"},
      {"-5,-5,0 5,5,0", "-5,-5,0 -2,-2,0 -2,-2,7 2,2,7 2,2,0 5,5,0"},  // through two corners
      {"0,4,0 4,0,0", "unchanged"},                                    // past one
      {"DRILL -5,0,0 0,0,0 5,0,0 CYCLE/OFF", "DRILL -5,0,0 0,0,7 5,0,0 CYCLE/OFF"},
      {"DRILL -5,0,0 5,0,0 CYCLE/OFF", "unchanged"}};
  for (const auto &[before, after] : cases) EXPECT_EQ(Picked(before).Changed(ZChange::Shift, 7), after);
}

TEST(Region, SettingZLevelsArcs) {
  // Both arcs have radius 1 and so lie wholly inside the square. One is level, about z; the other
  // stands upright, about y.
  Picked level("1,0,3 CIRCLE/0,0,3,0,0,1,1 -1,0,3"), upright("1,0,0 CIRCLE/0,0,0,0,1,0,1 -1,0,0");
  EXPECT_EQ(level.Changed(ZChange::Set, 7), "1,0,7 CIRCLE -1,0,7");
  // The outline shows no numbers for the arc, so its middle is checked apart. At 0,1,7 it proves
  // that the centre moved up with the ends and that the arc still turns the same way.
  EXPECT_TRUE(IsNear(*TraceRecords(*level.toolpath)[1].arcMiddle, {0, 1, 7}));
  // An upright arc with all its points set to one height is flat, so no circle can describe it any
  // more.
  EXPECT_EQ(upright.Changed(ZChange::Set, 7).find("CIRCLE"), std::string::npos);
}

TEST(Region, Inverts) {
  Picked picked("TRANSFER -9,0,0 CUT -5,0,0 5,0,0 RETRACT 5,1,0 -5,1,0");
  // Motion words are records too, so index 3 is the point -5,0,0, where the first move that enters
  // the square begins.
  EXPECT_EQ(picked.firstIndex, 3);
  int index = 0;
  // From index 0 this goes on to the second run. The pair read next ends at -2,1,0, where the way
  // back along y 1 leaves the square, and no pair follows it.
  EXPECT_TRUE(cls_NextPickRun(picked.ring, index));
  EXPECT_TRUE(IsNear(cls_NextPickPair(picked.ring, index)->end.point, {-2, 1, 0}));
  EXPECT_FALSE(cls_NextPickPair(picked.ring, index));

  // Two pieces inside leave three outside: up to x -2, round the far end from 2,0,0 to 2,1,0, and
  // on from -2,1,0. A second toggle must restore the two.
  ASSERT_OK(cls_TogglePickEnds(*picked.toolpath, picked.ring));
  EXPECT_EQ(cls_PickPairs(picked.ring).size(), 3u);
  ASSERT_OK(cls_TogglePickEnds(*picked.toolpath, picked.ring));
  EXPECT_EQ(cls_PickPairs(picked.ring).size(), 2u);
}

TEST(Picks, AChainRunsForwardsWhicheverEndIsPickedFirst) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("0,0,0 1,0,0 2,0,0 3,0,0 4,0,0");
  // Returns a reference into the toolpath's own records, as the picking calls take the records
  // themselves and not copies.
  const auto at = [&](int index) -> ClsRecord & { return *bslist_GetAt(toolpath->records, index); };
  // The numbers name moves: move i runs from point i to point i + 1.
  for (const auto &[first, second] : {std::pair{0, 3}, {3, 0}, {0, 1}, {1, 0}}) {
    ClsPickRing ring;
    for (const int index : {first, first + 1}) cls_AppendPickEntry(at(index), {}, ring);
    ASSERT_OK(cls_OrderPickPair(*toolpath, ring, at(second), at(second + 1)));
    // For moves 0 and 3, picked in either order, the chain must run from x 0 to x 4; for 0 and 1,
    // from x 0 to x 2.
    EXPECT_EQ(std::pair(ring.front().point.x, ring.back().point.x), std::pair(0.0, std::max(first, second) + 1.0));
  }
}

// Seen at random: the pieces are as long as a fine walk finds, and splitting changes nothing that the tool does.
TEST(Region, AgreesWithAFineWalk) {
  Random random;
  for (int trial = Trials(300); trial > 0; --trial) {
    const Owned<ClsToolpath> toolpath = RandomProgram(random);
    // Program and view get unrelated frames, so a mix-up between program, world and view
    // coordinates can't cancel out.
    toolpath->msys = random.Frame(10);
    const CoordFrame view = random.Frame(10);
    const Owned<Trace> region = Square(25);
    // The square is drawn in the view's own plane and then put into the world, where the selection
    // expects it.
    trace_TransformByFrame(FrameMapping::ToWorld, view, *region);
    SCOPED_TRACE(Outline(*toolpath));

    double walked = 0;
    ClsMoveFinder finder;
    for (const ClsRecord &record : toolpath->records) {
      // The finder remembers the position reached so far, so it must be given the records in
      // order, including those that are no moves.
      const std::optional<ClsMove> move = finder.Take(record);
      // The first position has no start and therefore no length.
      if (!move || !move->from) continue;
      ClsArcPath path;
      ASSERT_OK(move->arc ? cls_ArcPath(move->arc->circle(), move->from->position(), record.position(), path)
                          : Status::Ok);
      const auto at = [&](double t) {
        return move->arc ? path.PointAt(t) : Lerp(move->from->position(), record.position(), t);
      };
      // The step is a power of two, so the sum reaches 1 exactly after 1024 steps.
      for (double t = 0, step = 1.0 / 1024; t < 1; t += step) {
        // The middle of a step decides for the whole step. The depth along the view doesn't
        // matter, hence only x and y are compared with 25, half the side.
        const Vec3 seen = ToLocal(view, ToWorld(toolpath->msys, at(t + step / 2)));
        if (std::max(std::abs(seen.x), std::abs(seen.y)) < 25) walked += Distance(at(t), at(t + step));
      }
    }

    ClsPickRing ring;
    int firstIndex = 0;
    TraceList pieces;
    ASSERT_OK(cls_SelectRecordsInRegion(view, *region, *toolpath, ring, firstIndex));
    ASSERT_OK(cls_PickedPiecesToTraces(*toolpath, ring, pieces));
    double length = 0;
    for (const TraceListNode &piece : pieces) {
      for (const TraceElement &element : trace_Elements(*piece.trace)) length += trace_ElementLength(element);
    }
    // The allowance covers the walk, which counts a step at the border wholly or not at all.
    ASSERT_NEAR(length, walked, 1.5);

    double before = 0, after = 0;
    // Traces the records anew at each call, so it sees the toolpath as it is then, before or after
    // the split.
    const auto holes = [&] {
      return std::ranges::count_if(TraceRecords(*toolpath), [](const Deed &d) { return d.holeDepth.has_value(); });
    };
    const auto holesBefore = holes();
    ASSERT_OK(cls_EstimateMachiningTime(true, {400, 120, 3000, 150}, *toolpath, before));
    cls_InsertSplitPoints(ring, *toolpath);
    ASSERT_OK(cls_EstimateMachiningTime(true, {400, 120, 3000, 150}, *toolpath, after));
    // Extra points on a straight or round move must change neither its length nor its feed, so the
    // time may differ by rounding alone.
    ASSERT_NEAR(after, before, before * 2e-4);
    ASSERT_EQ(holes(), holesBefore);
  }
}

// Calls the function once for each index, in rising order. The wandering path below depends on
// that, because its function carries the position from one call to the next.
Owned<ClsToolpath> Sampled(int count, const std::function<Vec3(int)> &point) {
  Owned<ClsToolpath> toolpath = ToolpathOf("");
  for (int i = 0; i < count; ++i) cls_AddGoto(point(i), *toolpath);
  return toolpath;
}

Vec3 OnCircle(double radius, double degrees) {
  return Vec3{std::cos(degrees * kRadiansPerDegree), std::sin(degrees * kRadiansPerDegree), 0} * radius;
}

int ArcsIn(const ClsToolpath &toolpath) {
  return std::ranges::count(toolpath.records, ClsKind::Circle, &ClsRecord::kind);
}

TEST(ArcFit, Cases) {
  // Puts the circle's y into z, which stands it up in the XZ plane.
  const auto upright = [](int i) { return Vec3{OnCircle(10, 3 * i).x, 0, OnCircle(10, 3 * i).y}; };
  // At radius 10, steps of 3 degrees leave the circle by 0.0034 midway, while the 13 degrees of
  // "coarse" leave it by 0.064, well over the 0.01 used below. The "two turns" cover 240 times 3,
  // or 720 degrees, and need two arcs. The "helix" sinks 0.01 with each point and fits no plane.
  const struct {
    const char *name;
    int points;
    std::function<Vec3(int)> point;
    bool allPlanes;
    int arcs;
  } cases[] = {{"quarter", 31, [](int i) { return OnCircle(10, -3 * i); }, false, 1},
               {"full", 121, [](int i) { return OnCircle(10, 3 * i); }, false, 1},
               {"dense", 36001, [](int i) { return OnCircle(10, 0.01 * i); }, false, 1},
               {"two turns", 241, [](int i) { return OnCircle(10, 3 * i); }, false, 2},
               {"upright", 31, upright, true, 1},
               {"other plane", 31, upright, false, 0},
               {"coarse", 8, [](int i) { return OnCircle(10, 13 * i); }, false, 0},
               {"small", 121, [](int i) { return OnCircle(0.04, 3 * i); }, false, 0},
               {"flat", 31, [](int i) { return OnCircle(2000, 0.1 * i); }, false, 0},
               {"helix", 241, [](int i) { return OnCircle(10, 3 * i) - kAxisZ * (i * 0.01); }, true, 0}};
  for (const auto &[name, points, point, allPlanes, arcs] : cases) {
    const Owned<ClsToolpath> toolpath = Sampled(points, point);
    ClsArcParams params = ClsArc_ParamsFor(0.01);
    // Turns the two upright planes on or off together, which is what separates "upright" from
    // "other plane".
    params.fitXZ = params.fitYZ = allPlanes;
    ASSERT_OK(ClsArc_FitByPlanes(params, *toolpath));
    EXPECT_EQ(ArcsIn(*toolpath), arcs) << name;
    // The start counts once and each arc adds two: 3 for one arc, 5 for two. Sampled points left
    // beside an arc would raise the count.
    EXPECT_TRUE(arcs == 0 || cls_CountMoves(*toolpath) == 2 * arcs + 1) << name;
  }
}

TEST(ArcFit, LeavesHolesAlone) {
  // After DRILL each of these points is a hole, and an arc in their place would lose the holes
  // between its ends.
  const Owned<ClsToolpath> toolpath = ToolpathOf("DRILL");
  for (int i = 0; i < 31; ++i) cls_AddGoto(OnCircle(10, 3 * i), *toolpath);
  ASSERT_OK(ClsArc_FitByPlanes(ClsArc_DefaultParams(true), *toolpath));
  EXPECT_EQ(ArcsIn(*toolpath), 0);
}

// Measures one way only: a detour of the polyline that no point follows goes unnoticed. The caller
// therefore asks in both directions.
double FarthestFrom(const std::vector<Vec3> &polyline, const std::vector<Vec3> &points) {
  double farthest = 0;
  for (const Vec3 &point : points) {
    double nearest = DBL_MAX;
    for (std::size_t i = 1; i < polyline.size(); ++i) {
      const Vec3 along = polyline[i] - polyline[i - 1];
      // The tiny addend keeps a segment of no length from dividing zero by zero. The clamp holds
      // the foot of the perpendicular within the segment.
      const double t = std::clamp(Dot(point - polyline[i - 1], along) / (Dot(along, along) + 1e-30), 0.0, 1.0);
      nearest = std::min(nearest, Distance(point, polyline[i - 1] + along * t));
    }
    farthest = std::max(farthest, nearest);
  }
  return farthest;
}

TEST(ArcFit, StaysWithinTheToleranceOfAWanderingPath) {
  Random random;
  int arcs = 0;
  for (int trial = Trials(60); trial > 0; --trial) {
    const CoordFrame frame = random.Frame(50);
    std::vector<Vec3> before, after;
    Vec3 at;
    double heading = 0, turn = 0;
    const Owned<ClsToolpath> toolpath = Sampled(300, [&](int) {
      // A turn that lasts for many points makes a true arc. The strongest, 8 degrees for each step
      // of 0.2, has a radius of about 1.4.
      if (random.Chance(0.03)) turn = random.Real(-8, 8);
      // Now and then the heading jumps, which makes a corner that no arc may round off.
      heading += turn + (random.Chance(0.01) ? random.Real(0, 360) : 0);
      at += OnCircle(0.2, heading);
      // The noise goes into the recorded point but not into the running position, so it doesn't
      // add up along the path.
      return before.emplace_back(ToWorld(frame, at + random.Point(0.002)));
    });
    ASSERT_OK(ClsArc_FitAnyPlane(ClsArc_DefaultParams(true), *toolpath));
    arcs += ArcsIn(*toolpath);
    ClsMoveFinder finder;
    for (const ClsRecord &record : toolpath->records) {
      const std::optional<ClsMove> move = finder.Take(record);
      ElemArray<Vec3> points;
      // Arcs are stroked a hundred times finer than the tolerance, so the chords add next to
      // nothing to the measured distance.
      ASSERT_OK(move && move->arc ? cls_StrokeMove(1e-4, *move, points) : Status::Ok);
      after.insert(after.end(), points.begin(), points.end());
      if (move) after.push_back(record.position());
    }
    // The tolerance holds along the radius and across the plane, each by itself.
    ASSERT_LE(std::max(FarthestFrom(before, after), FarthestFrom(after, before)), 0.01 * std::sqrt(2.0));
  }
  // Without this a fitter that never made an arc would pass the check of the distance.
  EXPECT_GT(arcs, Trials(60) * 5);
}

}  // namespace
