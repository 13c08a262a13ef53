/*
 * Edits curves by picks on them and compares the results with lengths worked out by hand. Figures
 * are drawn flat and placed in a random frame, so nothing may rely on the world's axes. Joining
 * two curves takes two steps: CADTrace_Fillet or CADTrace_Chamfer makes the joint from the picked
 * curves, then CADTrace_TrimToJoin cuts both curves back to that joint. Rounding a corner within
 * one curve, extending, trimming and exploding each take a single call.
 */
#include "cfiles/cad/CADTrace.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceCross.h"
#include "support/check.h"

namespace {

constexpr double kNear = 1e-6;

// At, Up and Placed read the current frame. A test that draws a new one has to do so before it
// places any curve or pick, or the two end up in different planes.
struct CurveEdit : testing::Test {
  Vec3 At(const Vec3 &flat) const { return ToWorld(frame, flat); }
  const Vec3 &Up() const { return frame.axes.z; }
  Owned<Trace> Placed(const Owned<Trace> &flat) const { return Moved(*flat, frame); }

  // Must stay ahead of frame, whose initial value is drawn from it: members are initialised in the
  // order of their declaration.
  Random random;
  CoordFrame frame = random.Frame(1000);
};

// Whether one ends where the other does, and leaves in the same line.
bool JoinSmoothly(const Trace &a, const Trace &b) {
  for (const TraceEnd endOfA : {TraceEnd::Start, TraceEnd::End}) {
    for (const TraceEnd endOfB : {TraceEnd::Start, TraceEnd::End}) {
      const CurvePoint p = trace_GetEndPointAndTangent(endOfA, a), q = trace_GetEndPointAndTangent(endOfB, b);
      // Tangents follow the direction in which a curve runs. Where an end meets a start they
      // agree, but where two starts or two ends meet the curves run against each other, so one
      // tangent is turned round.
      if (Distance(p.point, q.point) < kNear && Distance(p.tangent, endOfA == endOfB ? -q.tangent : q.tangent) < 1e-4)
        return true;
    }
  }
  return false;
}

TEST_F(CurveEdit, FilletsAndChamfersKeepThePickedLegs) {
  for (int trial = 0; trial < Trials(100); ++trial) {
    frame = random.Frame(1000);
    const double angle = trial == 0 ? kPi / 2 : random.Real(0.3, 2.8);
    const Vec3 way{std::cos(angle), std::sin(angle)};
    // Both legs run 5 past their crossing at the origin. The picks lie on the long sides, so the
    // short stubs have to go and 30 of each leg counts.
    Owned<Trace> a = Placed(Polyline({{-5, 0}, {30, 0}})), b = Placed(Polyline({way * 30, way * -5})), joint, before,
                 after;
    if (random.Chance()) ring_Reverse(*a);
    const PickedCurve first{*a, At({20, 0})}, second{*b, At(way * 20)};

    ASSERT_OK(CADTrace_Fillet(first, second, 2, joint));
    // An arc of radius 2 turns by what the angle between the legs lacks to a half turn: at a right
    // angle its length is 2 * pi / 2, about 3.14.
    EXPECT_NEAR(trace_GetLength(*joint), 2 * (kPi - angle), kNear);
    ASSERT_OK(CADTrace_TrimToJoin(*a, *b, *joint, before, after));
    ASSERT_TRUE(before && after);
    EXPECT_TRUE(JoinSmoothly(*before, *joint) && JoinSmoothly(*joint, *after));
    // Each leg loses 2 / tan(angle / 2) up to the touching point. At a right angle that is 2,
    // which leaves 56 of 60.
    EXPECT_NEAR(trace_GetLength(*before) + trace_GetLength(*after), 60 - 4 / std::tan(angle / 2), kNear);

    ASSERT_OK(CADTrace_Chamfer(first, second, 2, joint));
    // The size of a chamfer is the length of its line, not what it takes off the legs.
    EXPECT_NEAR(trace_GetLength(*joint), 2, kNear);
    ASSERT_OK(CADTrace_TrimToJoin(*a, *b, *joint, before, after));
    // The chamfer closes an isosceles triangle, so each leg loses 1 / sin(angle / 2). At a right
    // angle that is 1.414, which leaves about 57.17.
    EXPECT_NEAR(trace_GetLength(*before) + trace_GetLength(*after), 60 - 2 / std::sin(angle / 2), kNear);
    // A line of 100 would need at least 50 of each leg, and they have 30.
    EXPECT_EQ(CADTrace_Chamfer(first, second, 100, joint), Status::BadArgument);
  }
}

// The corner between two sides of a polygon, whichever else lies near, and with it nothing else.
TEST_F(CurveEdit, ACornerOfOneCurveIsRoundedWithinIt) {
  for (int trial = 0; trial < Trials(300); ++trial) {
    SCOPED_TRACE(trial);
    frame = random.Frame(1000);
    std::vector<Vec3> corners = Positions(*RandomLoop(random, random.Int(4, 9), {}, 30, 0));
    // The loop repeats its first position at the end, so it has one corner fewer than positions.
    const int count = std::ssize(corners) - 1, at = random.Int(0, count - 1);
    // The stretch flattens the loop, which brings other sides close to the corner. The repeated
    // position is stretched too, so the loop stays closed.
    for (Vec3 &corner : corners) corner.x *= 5;
    const Vec3 corner = corners[at], before = corners[(at + count - 1) % count], after = corners[(at + 1) % count];
    // The first and last corners have the closing side as a neighbour, so they need it. For the
    // others it may go, together with the repeated position.
    const bool closed = at == 0 || at == count - 1 || random.Chance();
    if (!closed) corners.pop_back();
    const Vec3 in = UnitOrZero(corner - before), out = UnitOrZero(after - corner);
    // Turn is the change of direction at the corner, 0 for straight on. Room is how much of each
    // side the arc takes; at a third of the shorter one, something is left of both.
    const double turn = std::acos(std::clamp(Dot(in, out), -1.0, 1.0)),
                 room = std::min(Distance(before, corner), Distance(corner, after)) / 3;
    if (turn < 0.1 || turn > 3) continue;
    // Makes the arc touch exactly room away from the corner. With sides of 9 and 12 at a right
    // angle, room and radius are both 3, and the length changes by -6 + 4.71.
    const double radius = room / std::tan(turn / 2);

    const Owned<Trace> curve = Placed(Polyline(corners));
    Vec3 picks[] = {At(Lerp(corner, before, random.Real(0.1, 0.9))), At(Lerp(corner, after, random.Real(0.1, 0.9)))};
    if (random.Chance()) std::swap(picks[0], picks[1]);
    Owned<Trace> rounded;
    ASSERT_OK(CADTrace_FilletCorner({*curve, picks[0]}, picks[1], radius, rounded));
    EXPECT_NEAR(trace_GetLength(*rounded), trace_GetLength(*curve) - 2 * room + radius * turn, kNear);
    EXPECT_EQ(trace_IsClosed(*rounded), closed);
    EXPECT_EQ(trace_CountElements(*rounded), trace_CountElements(*curve) + 1);
    // A curve that begins at the rounded corner has to begin where the arc leaves it; otherwise
    // the start stays.
    EXPECT_TRUE(IsNear(trace_FirstPosition(*rounded), At(at == 0 ? corner + out * room : corners[0]), kNear));
    for (int i = 0; i < std::ssize(corners); ++i) {
      const double away = trace_FindClosestPoint(At(corners[i]), *rounded).distance;
      // Other corners stay on the curve. The rounded one keeps its distance to the centre less the
      // radius: at a right angle and radius 3 that is 4.24 - 3. Comparing by value also covers the
      // repeated position of a closed loop.
      EXPECT_NEAR(away, corners[i] == corner ? radius / std::cos(turn / 2) - radius : 0, kNear);
    }
    const TraceLocation first =
                            trace_LocationOfFoot(trace_FindClosestPoint(At(corner - in * room), *rounded), *rounded),
                        second =
                            trace_LocationOfFoot(trace_FindClosestPoint(At(corner + out * room), *rounded), *rounded);
    // At corner 0 the second place is both start and end of the curve, so their order would tell
    // nothing.
    EXPECT_TRUE(at == 0 || trace_CompareLocations(first, second) < 0) << "it runs the other way";
    // Two picks on the same side have no corner between them.
    EXPECT_NE(CADTrace_FilletCorner({*curve, picks[0]}, picks[0], radius, rounded), Status::Ok);
  }
}

TEST_F(CurveEdit, WhatIsRoundHasNoCorner) {
  std::vector<Vec3> steps;
  // An ellipse in 60 steps bends by roughly 3 to 12 degrees at each, which must pass for round and
  // not for corners.
  for (int i = 0; i <= 60; ++i) steps.push_back({20 * std::cos(i * kTwoPi / 60), 10 * std::sin(i * kTwoPi / 60)});
  // The cosine and sine of a full turn are not exact, so the last point is set equal to the first
  // to close the curve.
  steps.back() = steps.front();
  const Owned<Trace> curves[] = {Polyline(steps), Circle({}, 10)};
  for (const Owned<Trace> &flat : curves) {
    const Owned<Trace> curve = Placed(flat);
    Owned<Trace> rounded;
    EXPECT_NE(CADTrace_FilletCorner({*curve, At({10, 0})}, At({0, 10}), 1, rounded), Status::Ok);
  }
}

TEST_F(CurveEdit, AFilletJoinsALineAndAnArc) {
  Owned<Trace> line = Placed(Polyline({{5, 0}, {30, 0}})),
               arc = Placed(trace_MakeArc3Points({0, -10}, {10, 0}, {0, 10})), joint, before, after;
  // The curves cross at (10, 0). The picks keep the line outside the arc's circle and the upper
  // part of the arc.
  const PickedCurve first{*line, At({20, 0})}, second{*arc, At({6, 8})};
  ASSERT_OK(CADTrace_Fillet(first, second, 3, joint));
  ASSERT_OK(CADTrace_TrimToJoin(*line, *arc, *joint, before, after));
  ASSERT_TRUE(before && after);
  EXPECT_TRUE(JoinSmoothly(*before, *joint) && JoinSmoothly(*joint, *after));
  // A fillet can join a line to an arc, a chamfer can't. The two refusals after it are a parallel
  // line, reported as degenerate, and a line one unit above the plane.
  EXPECT_EQ(CADTrace_Chamfer(first, second, 1, joint), Status::AlgorithmFailed);
  EXPECT_EQ(CADTrace_Fillet(first, {*Placed(Polyline({{0, 4}, {9, 4}})), {}}, 1, joint), Status::Degenerate);
  EXPECT_EQ(CADTrace_Fillet(first, {*Placed(Polyline({{9, -4, 1}, {9, 4, 1}})), {}}, 1, joint),
            Status::AlgorithmFailed);
}

// A line, an arc or a polyline that runs through the origin in about the given direction. It bends by less than a
// quarter turn on either side of it.
Owned<Trace> CurveThroughOrigin(Random &random, double direction) {
  const Vec3 way{std::cos(direction), std::sin(direction)}, left{-way.y, way.x};
  const double bend = random.Real(-12, 12);
  const Vec3 before = way * random.Real(-40, -20) + left * bend, after = way * random.Real(20, 40);
  // The arc has both its outer points on the same side of the direction. The polyline has them on
  // opposite sides, so it makes an S whose middle piece runs straight through the origin.
  switch (random.Int(0, 2)) {
    case 0: return Polyline({way * -30, way * 30});
    case 1: return trace_MakeArc3Points(before, {}, after + left * bend);
    default: return Polyline({before, way * -8, way * 9, after - left * bend});
  }
}

// Curves that bend may meet again, next to a click.
bool AreNextToOrigin(const Trace &a, const Vec3 &pickOnA, const Trace &b, const Vec3 &pickOnB) {
  ElemArray<TraceIntersection> crossings;
  trace_FindIntersections(a, b, crossings);
  return std::ranges::all_of(crossings, [&](const TraceIntersection &one) {
    // Length(pick) is the pick's distance to the origin, so this asks that no crossing lies nearer
    // to the pick than the origin does. It holds for flat coordinates only.
    const auto isFarther = [&](const Vec3 &pick) { return Distance(pick, one.a.point) >= Length(pick) - kNear; };
    return isFarther(pickOnA) && isFarther(pickOnB);
  });
}

// What was clicked stays, as far as the fillet leaves it.
TEST_F(CurveEdit, FilletsKeepTheClickedPiecesOfCurves) {
  // Not each pair of curves has room for the fillet. Only those made count, and the limit on
  // trials ends the loop if too few succeed.
  for (int trial = 0, made = 0; made < Trials(300) && trial < 10 * Trials(300); ++trial) {
    SCOPED_TRACE(trial);
    frame = random.Frame(1000);
    const double direction = random.Real(0, kTwoPi);
    const Owned<Trace> flat[] = {CurveThroughOrigin(random, direction),
                                 CurveThroughOrigin(random, direction + random.Real(0.5, 2.6))},
                       curves[] = {Placed(flat[0]), Placed(flat[1])};
    const TraceEnd ends[] = {TraceEnd(random.Int(0, 1)), TraceEnd(random.Int(0, 1))};
    const auto pickOf = [&](int i) { return trace_GetEndPointAndTangent(ends[i], *curves[i]).point; };
    Owned<Trace> joint, pieces[2];
    if (CADTrace_Fillet({*curves[0], pickOf(0)}, {*curves[1], pickOf(1)}, 1.5, joint) != Status::Ok) continue;
    ++made;
    ASSERT_OK(CADTrace_TrimToJoin(*curves[0], *curves[1], *joint, pieces[0], pieces[1]));
    ASSERT_TRUE(pieces[0] && pieces[1]);
    // An arc may also touch a polyline where that bends.
    const auto isBend = [&](const Vec3 &place) {
      return std::ranges::any_of(curves, [&](const Owned<Trace> &curve) {
        return std::ranges::any_of(Positions(*curve), [&](const Vec3 &bend) { return IsNear(bend, place, kNear); });
      });
    };
    EXPECT_TRUE(JoinSmoothly(*pieces[0], *joint) || isBend(trace_FirstPosition(*joint)));
    EXPECT_TRUE(JoinSmoothly(*joint, *pieces[1]) || isBend(trace_LastPosition(*joint)));
    for (const int i : {0, 1}) {
      // Asks only that the clicked end lies on one of the two pieces, so it doesn't matter which.
      EXPECT_LT(std::min(trace_FindClosestPoint(pickOf(i), *pieces[0]).distance,
                         trace_FindClosestPoint(pickOf(i), *pieces[1]).distance),
                kNear);
    }
    const auto flatPickOf = [&](int i) { return trace_GetEndPointAndTangent(ends[i], *flat[i]).point; };
    if (AreNextToOrigin(*flat[0], flatPickOf(0), *flat[1], flatPickOf(1))) {
      // Two straight legs 0.5 radians apart put an arc of radius 1.5 about 4.6 from their
      // crossing; the bound leaves room for curves that bend.
      EXPECT_LT(trace_FindClosestPoint(At({}), *joint).distance, 15);
    }
  }
}

TEST_F(CurveEdit, EndsAreExtendedToTheNextBoundary) {
  const Owned<Trace> box = Placed(Rectangle({-20, -6}, {20, 20})), far = Placed(Rectangle({-30, -8}, {30, 30}));
  const Owned<Trace> hook = Placed(Polyline({{}, {5, 0}, {5, 5}})),
                     arc = Placed(trace_MakeArc3Points({10, 0}, {0, 10}, {-10, 0}));
  const auto lengthOf = [&](const Trace &curve, std::optional<Vec3> pick) {
    Owned<Trace> extended;
    // The farther box comes first and the curve itself is among the boundaries, so neither the
    // order of the list nor the curve's own entry may decide where it stops.
    return CADTrace_Extend({far.get(), &curve, box.get()}, Up(), curve, pick, extended) == Status::Ok
               ? trace_GetLength(*extended)
               : -1;
  };
  // The hook is 10 long. Its start gains 20 up to x = -20, its end 15 up to y = 20, and without a
  // pick both ends grow, to 45.
  EXPECT_NEAR(lengthOf(*hook, At({1, 0})), 30, kNear);
  EXPECT_NEAR(lengthOf(*hook, At({5, 4})), 25, kNear);
  EXPECT_NEAR(lengthOf(*hook, {}), 45, kNear);
  EXPECT_NEAR(lengthOf(*Placed(Polyline({{}, {5, 0}})), At({4, 0})), 20, kNear);
  // The arc goes on along its own circle down to y = -6, where the sine is 0.6: asin(0.6) more at
  // each extended end.
  EXPECT_NEAR(lengthOf(*arc, At({-10, 0})), 10 * (kPi + std::asin(0.6)), kNear);
  EXPECT_NEAR(lengthOf(*arc, {}), 10 * (kPi + 2 * std::asin(0.6)), kNear);
  // A closed curve has no end to extend.
  EXPECT_EQ(lengthOf(*box, {}), -1);
}

TEST_F(CurveEdit, TrimmingTakesOnlyThePickedPiece) {
  const Owned<Trace> square = Placed(Rectangle({}, {10, 10})), round = Placed(Circle({10, 10}, 3)),
                     other = Placed(Circle({0, 10}, 2));
  TraceList pieces;
  ASSERT_OK(CADTrace_Trim({square.get(), round.get(), other.get()}, Up(), {*square, At({9, 10})}, pieces));
  ASSERT_EQ(bslist_GetLast(pieces), &*pieces.begin());
  // The circle of radius 3 cuts the square at (7, 10) and (10, 7). The picked piece between them
  // runs round the corner and is 6 long, so 34 of 40 stay, in one piece; the crossings with the
  // other circle must not split it.
  EXPECT_NEAR(trace_GetLength(*pieces.begin()->trace), 34, kNear);
  EXPECT_GT(trace_FindClosestPoint(At({10, 10}), *pieces.begin()->trace).distance, 2.9);
  // These circles are 10 apart with radii 3 and 2, so nothing bounds a piece to take.
  EXPECT_EQ(CADTrace_Trim({other.get()}, Up(), {*round, {}}, pieces), Status::AlgorithmFailed);
}

TEST_F(CurveEdit, ExplodingKeepsEveryElement) {
  const Owned<Trace> curves[] = {RandomTrace(random, 7, 50), Circle({}, 4)};
  for (const Owned<Trace> &curve : curves) {
    double length = 0;
    for (const TraceListNode &piece : CADTrace_Explode(*curve)) {
      EXPECT_EQ(trace_CountElements(*piece.trace), 1);
      length += trace_GetLength(*piece.trace);
    }
    // The sum would show an element that was lost or given twice, which the count within each
    // piece can't.
    EXPECT_NEAR(length, trace_GetLength(*curve), kNear);
  }
}

}  // namespace
