/*
 * Takes random tool profiles apart, writes their lines and arcs to a region file, and checks what
 * toolprofile_Read makes of them. One profile per trial goes through a plain drawing, drawings
 * with a wrong start, a stray point, an axis and random faults; a single line or arc with an axis
 * comes last. All drawings go through the same temporary path, so each is read before the next one
 * is written. Where a drawing is ambiguous, a refusal passes, and a profile that does come back
 * must have the right width.
 */
#include "CmdTargets/files/ToolProfile.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// Each line and arc by itself, in any order and direction. Their ends meet as well as rounded numbers do.
TraceList DrawnInPieces(const Trace &curve, Random &random) {
  TraceList inOrder = CADTrace_Explode(curve), drawn;
  while (Owned<TraceListNode> piece = bslist_PopHead(inOrder)) {
    // Just the front point of a piece moves, and that after the piece may have been reversed. At a
    // corner, neither end, one or both may therefore be off, and the small share of the tolerance
    // leaves room for both.
    const double rounding = bs_GetTolerance(Tolerance::General) / 4;
    if (random.Chance()) ring_Reverse(*piece->trace);
    piece->trace->front().position += InXY(random.Point(rounding));
    if (random.Chance()) {
      bslist_Append(std::move(piece), drawn);
    } else {
      bslist_Prepend(std::move(piece), drawn);
    }
  }
  return drawn;
}

// From the tip up, and wider and wider.
Owned<Trace> RandomProfile(Random &random) {
  Owned<Trace> profile = Polyline({{0, 0, 0}, {random.Real(1, 5), 0, 0}});
  for (int i = random.Int(1, 5); i > 0; --i) {
    const Vec3 from = trace_LastPosition(*profile), way{random.Real(0.5, 4), random.Real(0.5, 6), 0};
    // The bend is at a right angle to the chord, and this is its largest share of the chord's
    // length. For way = (4, 1) it is 0.05: the chord climbs at 14 degrees and the arc's ends turn
    // from it by 11.4, so the arc still rises everywhere.
    const double mostBent = 0.2 * std::min(way.y / way.x, 1.0);  // so that it only rises
    const Vec3 bend = Vec3{way.y, -way.x, 0} * random.Real(-mostBent, mostBent);
    if (random.Chance()) trace_AppendPoint(*profile, from + way / 2 + bend, kPointArcInterior);
    trace_AppendPoint(*profile, from + way);
  }
  return profile;
}

// An axis, or the other half of the tool, would make a wrong one.
TEST(ToolProfile, IsJoinedFromTheLinesAndArcsOfADrawing) {
  Random random;
  PartModel part;
  for (int trial = 0; trial < Trials(60) && !HasFailure(); ++trial) {
    const Owned<Trace> profile = RandomProfile(random);
    const Vec3 top = trace_LastPosition(*profile), tip{}, topOfAxis{0, top.y + random.Int(0, 5), 0};
    const auto read = [&](const TraceList &drawn) {
      EXPECT_OK(trace_WriteRegionFile(TempPath("bit.mrg"), drawn));
      return toolprofile_Read(TempPath("bit.mrg"), part);
    };
    const auto width = [](const Trace &curve) { return bbox_Size(trace_GetTightBox(curve)).x; };
    Owned<Trace> joined = read(DrawnInPieces(*profile, random));
    ASSERT_TRUE(joined);
    const double tolerance = bs_GetTolerance(Tolerance::General);
    EXPECT_NEAR(trace_GetLength(*joined), trace_GetLength(*profile), 20 * tolerance);
    // The length alone would also fit a curve of another shape, so places along the joined one are
    // compared too.
    for (const Vec3 &place : Samples(*joined, 9)) {
      EXPECT_LE(trace_FindClosestElement(place, *profile).distance, tolerance);
    }
    Owned<Trace> otherHalf = ring_Copy(*profile);
    for (TracePoint &point : *otherHalf) point.position.x *= -1;
    ring_Reverse(*otherHalf);
    Owned<Trace> wrongStarts[] = {std::move(otherHalf), Polyline({topOfAxis, tip}), Polyline({top, topOfAxis, tip}),
                                  Polyline({{0, -2, 0}, tip})};
    for (Owned<Trace> &wrong : wrongStarts) {
      // The wrong starts end in the tip, where the copied profile begins. The mirrored half is
      // reversed for that reason: with an opening there, the drawing could be refused for the
      // opening instead.
      trace_Join(ring_Copy(*profile), wrong);
      EXPECT_FALSE(read(DrawnInPieces(*wrong, random)));
    }
    TraceList marked = DrawnInPieces(*profile, random);
    bslist_Prepend(trace_MakePointNode({random.Real(-9, 9), random.Real(-9, 9), 0}), marked);  // the drawing's zero
    joined = read(marked);
    if (joined) {
      EXPECT_NEAR(width(*joined), width(*profile), 20 * tolerance);
    }
    EXPECT_FALSE(read(ListOf(Polyline({tip}))));
    // Whatever meets it.
    joined = read(ListOf(ring_Copy(*profile), Polyline({tip, topOfAxis})));
    ASSERT_TRUE(joined);
    // An equal number of points shows that the axis added nothing to the profile.
    EXPECT_EQ(Positions(*joined).size(), Positions(*profile).size());
    // With lines of edges, lines that were drawn twice, and gaps, it is whole or refused.
    TraceList faulty = DrawnInPieces(*profile, random), more;
    for (TraceListNode &piece : faulty) {
      const Vec3 corner = trace_LastPosition(*piece.trace);
      // The copy is made before the piece may be shifted below, so it can stay in the right place
      // while its original moves away.
      if (random.Chance(0.2)) trace_AppendToList(ring_Copy(*piece.trace), more);
      if (random.Chance(0.2)) trace_AppendToList(Polyline({{0, corner.y, 0}, corner}), more);
      if (random.Chance(0.2)) trace_Translate(*piece.trace, {random.Real(0.02, 0.9), 0, 0});
    }
    bslist_AppendList(std::move(more), faulty);
    joined = read(faulty);
    if (joined) {
      EXPECT_NEAR(width(*joined), width(*profile), 0.2);
    }
    // One line or arc is a whole V-bit or core box, whatever its axis and its shank do.
    const Vec3 rim{top.x, top.x, 0}, shank{0, top.x, 0}, below{0, -random.Real(0, 2), 0};
    Owned<Trace> end = Polyline({tip});
    // The arc is a quarter circle round (0, top.x). With a radius of 10 its middle is at (7.07,
    // 2.93), which is 10 from (0, 10).
    if (random.Chance()) {
      trace_AppendPoint(*end, Vec3{std::sqrt(0.5), 1 - std::sqrt(0.5), 0} * top.x, kPointArcInterior);
    }
    trace_AppendPoint(*end, rim);
    TraceList withAxis = ListOf(std::move(end), Polyline({random.Chance() ? tip : below, 2 * shank}));
    if (random.Chance()) trace_AppendToList(Polyline({rim, rim + shank}), withAxis);
    joined = read(withAxis);
    ASSERT_TRUE(joined);
    EXPECT_NEAR(width(*joined), rim.x, tolerance);
  }
}

}  // namespace
