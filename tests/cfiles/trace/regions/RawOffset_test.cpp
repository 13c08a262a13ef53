/*
 * Tests raw offsets, both as one trace for each curve and as separate pieces. Random loops are
 * checked by geometry: points that lie exactly at the distance must be on the offset. Squares and
 * circles are checked by counting points by their flags, which tell sides, corners and arcs apart.
 */
#include "cfiles/trace/regions/RawOffset.h"

#include <map>

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "support/check.h"

namespace {

using FlagCounts = std::map<std::uint32_t, int>;

FlagCounts CountFlags(const Trace &trace) {
  FlagCounts counts;
  for (const TracePoint &point : trace) ++counts[point.flags];
  return counts;
}

// The raw offset has more, but it must hold every point that is exactly that far to the left of the trace.
TEST(TraceOffset, PassesThroughAllPointsAtTheDistance) {
  constexpr double kTolerance = 0.001;
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const Owned<Trace> loop = Moved(*RandomLoop(random, 7, {}, 30), random.FrameXY(1000));
    // The offset lies to the left, so a reversed loop is offset on its other side.
    if (random.Chance()) ring_Reverse(*loop);
    const double distance = random.Real(0.1, 4);
    const TraceList single = trace_OffsetRawSingle(distance, kTolerance, *loop);
    TraceList pieces;
    trace_OffsetRawPieces(distance, kTolerance, *loop, pieces);
    ASSERT_TRUE(trace_IsClosed(*single.head->trace));

    for (int i = 0; i < 60; ++i) {
      const Vec3 probe = trace_GetCentroid(*loop) + InXY(random.Point(40));
      const TraceFoot foot = trace_FindClosestElement(probe, *loop);
      const bool inside = trace_ClassifyPoint(probe, *loop) == Containment::Inside;
      // Left is the inside of a loop with positive area and the outside of one with negative area.
      // Probes on the wrong side or nearer than the distance say nothing about the offset.
      if (foot.distance < distance || inside != (SignedArea(*loop) > 0)) continue;
      // The foot stays the closest point all along the way to the probe, so this point is exactly
      // at the distance. With the foot 10 away and a distance of 2 it lies at 0.2 of the way.
      const Vec3 point = Lerp(foot.point, probe, distance / foot.distance);
      ASSERT_LE(trace_FindClosestElement(point, *single.head->trace).distance, kTolerance);
      double nearest = DBL_MAX;
      for (const TraceListNode &piece : pieces) {
        nearest = std::min(nearest, trace_FindClosestElement(point, *piece.trace).distance);
      }
      ASSERT_LE(nearest, kTolerance);
    }
  }
}

// A quarter turn of radius 0.1 within 0.001 takes 7 chords, so 6 points.
TEST(TraceOffset, CornersOfASquare) {
  const Owned<Trace> square = Rectangle({}, {1, 1});
  EXPECT_EQ(CountFlags(*trace_OffsetRawSingle(0.1, 0.001, *square).head->trace),
            (FlagCounts{{kPointOffset, 9}, {kPointBorderCorner, 6}}));
  TraceList pieces;
  trace_OffsetRawPieces(0.1, 0.001, *square, pieces);
  ASSERT_EQ(bslist_Count(pieces), 4);
  // The side is shifted but not trimmed: it keeps its full length from 0 to 1, although the sides
  // next to it now cross it.
  EXPECT_EQ(Positions(*pieces.head->trace), (std::vector<Vec3>{{0, 0.1}, {1, 0.1}}));

  ring_Reverse(*square);
  trace_OffsetRawPieces(0.1, 0.001, *square, pieces);
  // The pieces are appended to the four from before. Reversed, the square is offset outwards,
  // where arcs at the corners join everything into one piece.
  ASSERT_EQ(bslist_Count(pieces), 5);
  // Two ends for each of four sides and the closing point make 9, and four corners of 6 points
  // make 24.
  EXPECT_EQ(CountFlags(*pieces.head->prev->trace), (FlagCounts{{kPointOffset, 9}, {kPointOffset | kPointCorner, 24}}));

  ring_GetAt(*square, 3)->flags = kPointReversedCopy;
  // The totals are still 9 and 24, but two side points and the points of two corners now carry the
  // mark.
  EXPECT_EQ(CountFlags(*trace_OffsetRawSingle(0.1, 0.001, *square).head->trace),
            (FlagCounts{{kPointOffset, 7},
                        {kPointOffset | kPointReversedCopy, 2},
                        {kPointCorner, 12},
                        {kPointBorderCorner | kPointReversedCopy, 12}}));
}

TEST(TraceOffset, CirclesAndPoints) {
  TraceList pieces;
  trace_OffsetRawPieces(1, 0.001, *Circle({}, 5), pieces);
  EXPECT_EQ(CountFlags(*pieces.head->trace), (FlagCounts{{kPointOffset, 2}, {kPointOffset | kPointArcInterior, 2}}));
  // An offset to the inside leaves a radius of 4, hence a length of 8 pi.
  EXPECT_NEAR(trace_GetLength(*pieces.head->trace), 8 * kPi, 1e-9);
  EXPECT_TRUE(trace_OffsetRawSingle(1, 0.001, *Polyline({{1, 2, 3}})).empty());
}

}  // namespace
