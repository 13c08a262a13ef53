/*
 * Brings finished passes into the toolpath. Passes are first cut to the run's regions, and the
 * pieces of parallel lines can be put in an order that keeps neighbours together. The writer then
 * takes the pieces one by one and bridges the gap to each from the toolpath's last position,
 * either with a cut over the part or with a placeholder for a lifted link. That last position is
 * read back from the toolpath itself, so each piece has to be written before the way to the next
 * one is sought.
 */
#include "cfiles/strategies/laying/Pieces.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/regions/TraceClip.h"

namespace {

// Clipping.

// Joins the first and the last part of a clipped pass if it is closed and starts in a region, so that it isn't cut in
// two there.
void JoinAtSeam(const Trace &pass, TraceList &parts) {
  // Both are null for an empty list, so this test covers no parts as well as a single one.
  TraceListNode *first = bslist_GetFirst(parts), *last = bslist_GetLast(parts);
  if (first == last || !trace_IsClosed(pass)) return;
  if (Distance(trace_LastPosition(*last->trace), trace_FirstPosition(*first->trace)) > kPointTolerance) return;
  // The first part starts on the point where the last one ends. Without this removal the joined
  // trace would hold that point twice.
  ring_RemoveNode(first->trace->used.head, *first->trace);
  // The joined pass begins where the last part began, and the first part is gone from the list.
  ring_Concat(std::move(bslist_PopHead(parts)->trace), *last->trace);
}

// Ordering.

struct Extent {
  double low, high;
};

// Only the two ends count, whichever way the piece runs, which is enough for pieces of parallel
// lines.
Extent ExtentAlong(const Vec3 &direction, const Trace &piece) {
  const double start = DotXY(direction, trace_FirstPosition(piece)), end = DotXY(direction, trace_LastPosition(piece));
  return {std::min(start, end), std::max(start, end)};
}

// Beside means that the extents along the lines overlap or touch: next to a piece from 0 to 10,
// one from 10 to 20 qualifies and one from 11 to 20 doesn't. Of those, the one whose start is
// nearest to this piece's end wins; null if there is none.
TraceListNode *NearestBeside(const Vec3 &direction, const Trace &piece, TraceList &line) {
  const Extent own = ExtentAlong(direction, piece);
  TraceListNode *nearest = nullptr;
  double least = DBL_MAX;
  for (TraceListNode &other : line) {
    const Extent extent = ExtentAlong(direction, *other.trace);
    const double distance = Distance(trace_LastPosition(piece), trace_FirstPosition(*other.trace));
    if (extent.low > own.high || extent.high < own.low || distance >= least) continue;
    nearest = &other;
    least = distance;
  }
  return nearest;
}

// Writing.

MotionCode MarkerOf(const TraceListNode &piece) {
  // The node's field holds a pass code here, although its type is MotionCode, so it has to be
  // translated before it can serve as a marker.
  if (piece.motionCode == MotionCode::Unset) return kPassCut;
  return cls_MotionCodeFromPassCode(static_cast<std::int32_t>(piece.motionCode));
}

// Without regions every point is near. Otherwise a point outside still passes within half a
// step-over of a boundary, so that a way between neighbouring passes may swing out a little.
bool IsNearRegions(const PathRun &run, const Vec3 &point) {
  const auto isNear = [&](const TraceListNode &boundary) {
    return trace_FindClosestElement(point, *boundary.trace).distance <= std::max(run.stepover / 2, run.tolerance);
  };
  return run.regions.empty() || tracenest_ClassifyPointInTree(point, run.regions) != Containment::Outside ||
         std::any_of(run.boundaries.begin(), run.boundaries.end(), isNear);
}

// A way that is longer than the tool is wide is looked at more closely.
bool StaysNearRegions(const PathRun &run, const Vec3 &from, const Vec3 &to) {
  const double length = DistanceXY(from, to);
  // Samples lie at most half a step-over apart. With a step-over of 2, a way of 10 gets 10 of
  // them, at 0.5, 1.5 and so on up to 9.5; a short way gets just its middle.
  const double count = length < 2 * run.radius || run.regions.empty() ? 1 : std::ceil(2 * length / run.stepover);
  for (int i = 0; i < count; ++i) {
    if (!IsNearRegions(run, Lerp(from, to, (i + 0.5) / count))) return false;
  }
  return true;
}

// A step is a wall if it climbs or falls more than twice its way across: 2.5 over 1 is one, 2 over
// 1 isn't. The tolerance keeps tiny steps between close points from counting.
bool CrossesWall(const PathRun &run, const std::vector<Vec3> &way) {
  constexpr double kWallSlope = 2;
  const auto isWall = [&](const Vec3 &a, const Vec3 &b) {
    return std::abs(b.z - a.z) > std::max(kWallSlope * DistanceXY(a, b), run.tolerance);
  };
  return std::ranges::adjacent_find(way, isWall) != way.end();
}

// Leaves out the tips at the ends of a way where it is clear without them. The way begins and ends at places that may
// lie a little below these tips.
Status SpareEndTips(PathRun &run, std::vector<Vec3> &way) {
  // Each turn treats the back of the way and then reverses it, so after two turns both ends are
  // done and the order is the old one.
  for (int end = 0; end < 2; ++end) {
    const Vec3 shortcut[] = {way[way.size() - 3], way.back()};
    bool collides = false;
    QX_TRY(passlink_ShapeCollides(false, shortcut, run.projector, collides));
    if (!collides) way.erase(way.end() - 2);
    std::ranges::reverse(way);
  }
  return Status::Ok;
}

// Leaves `way` null where the tool must be lifted.
Status FindWayOverPart(PathRun &run, const Vec3 &from, const Vec3 &to, double reach, Owned<Trace> &way) {
  if (run.entryExit.linkMode != LinkMode::Skim || DistanceXY(from, to) >= reach) return Status::Ok;
  if (!StaysNearRegions(run, from, to)) return Status::Ok;
  std::vector<Vec3> points{from, to};
  // Two points above each other give no line to project, so the way between them is the straight
  // one.
  if (DistanceXY(from, to) > kPointTolerance) {
    std::vector<ToolPosition> positions;
    QX_TRY(path_ProjectLine(from, to, run.projector, positions));
    // An obstacle may stand above the higher end by the link clearance at most. With ends at -5
    // and -3 and a clearance of 2, whatever rests above -1 calls for a lift.
    const double ceiling = std::max(from.z, to.z) + run.linkClearance;
    if (std::ranges::any_of(positions, std::bind_front(path_RestsAbove, ceiling))) return Status::Ok;
    const std::vector<Vec3> tips = path_TipsOverMove(from, to, positions);
    points.insert(points.begin() + 1, tips.begin(), tips.end());
    // Only a reach beyond the tool's diameter asks for this. Within the usual reach a way may go
    // up or down a wall.
    if (reach > 2 * run.radius && CrossesWall(run, points)) return Status::Ok;
    QX_TRY(SpareEndTips(run, points));
  }
  way = trace_MakePolyline(points);
  trace_Simplify(kPointTolerance, *way);
  return Status::Ok;
}

// Writes a placeholder for the linker, even between two points above each other: the next pass is to have its leads
// there.
void WritePlaceholder(PathRun &run, const Vec3 &from, const Vec3 &to) {
  cls_AddLinkGoto(FeedClass::Retract, {from.x, from.y, run.transferHeight}, run.toolpath);
  cls_AddLinkGoto(FeedClass::Transfer, {to.x, to.y, run.transferHeight}, run.toolpath);
  cls_AddLinkGoto(FeedClass::Engage, to, run.toolpath);
}

// Writes a way over the part as a cut, except where it falls steeply: what leads down to the next pass is no cut yet.
void WriteWayOver(const Trace &way, ClsToolpath &toolpath) {
  MotionCode marker{};
  for (const TraceElement &line : trace_Elements(way)) {
    const bool falls = line.Start().z - line.End().z > DistanceXY(line.Start(), line.End());
    const MotionCode wanted = falls ? MotionCode::Engage : kPassCut;
    // A marker is written only where the kind of motion changes. A line that falls 3 over 2 across
    // is an engage, one that falls 2 over 2 still a cut.
    if (std::exchange(marker, wanted) != wanted) cls_AddMotionType(wanted, toolpath);
    cls_AddGoto(line.End(), toolpath);
  }
}

Status WriteWayTo(const Vec3 &start, double reach, PathRun &run) {
  const std::optional<Vec3> last = path_LastPosition(run);
  // The first piece has nothing to be joined to, and a piece that starts where the toolpath ends
  // simply runs on.
  if (!last || Distance(*last, start) <= kPointTolerance) return Status::Ok;
  Owned<Trace> way;
  QX_TRY(FindWayOverPart(run, *last, start, reach, way));
  if (way) {
    WriteWayOver(*way, run.toolpath);
  } else {
    WritePlaceholder(run, *last, start);
  }
  return Status::Ok;
}

}  // namespace

// A pass that crosses several regions leaves its parts region by region. The pass code is copied
// to each part, because the writer chooses the marker from it.
void path_ClipToRegions(const PathRun &run, TraceList &passes) {
  if (run.regions.empty()) return;
  ElemArray<TraceIntersection> records;
  TraceList kept;
  for (const TraceListNode &pass : passes) {
    for (const NestNode &region : run.regions) {
      TraceList parts;
      trace_ClipByRegion(pass, region, records, parts);
      JoinAtSeam(*pass.trace, parts);
      for (TraceListNode &part : parts) part.motionCode = pass.motionCode;
      bslist_AppendList(std::move(parts), kept);
    }
  }
  passes = std::move(kept);
}

// Follows a chain from line to line until nothing lies beside, then returns to the earliest line
// with pieces left. With A on the first line, B and C on either side of a hole, D and E below them
// and F after the hole, the order is A B D F C E.
TraceList path_OrderPieces(const Vec3 &direction, std::vector<TraceList> lines) {
  TraceList ordered;
  for (std::size_t first = 0; first < lines.size(); ++first) {
    while (TraceListNode *piece = bslist_GetFirst(lines[first])) {
      for (std::size_t line = first; piece; ++line) {
        bslist_Append(bslist_Remove(piece, lines[line]), ordered);
        // The node itself has moved to the other list, so `piece` still points to it.
        piece = line + 1 < lines.size() ? NearestBeside(direction, *piece->trace, lines[line + 1]) : nullptr;
      }
    }
  }
  return ordered;
}

Status path_WritePieces(PathRun &run, TraceList pieces) {
  return path_WritePieces(run, std::move(pieces), 2 * run.radius);
}

Status path_WritePieces(PathRun &run, TraceList pieces, double reach) {
  while (const Owned<TraceListNode> piece = bslist_PopHead(pieces)) {
    if (appsup_CheckAbort()) return Status::Aborted;
    // The way comes before the piece's own marker, since a way over the part leaves a marker of
    // its own behind.
    QX_TRY(WriteWayTo(trace_FirstPosition(*piece->trace), reach, run));
    cls_AddMotionType(MarkerOf(*piece), run.toolpath);
    passlink_WriteTraceMotion(*piece->trace, run.toolpath);
  }
  return Status::Ok;
}

// Makes the same search as the writer and drops the way it finds. An empty toolpath gives false,
// for there is nothing to join to.
Status path_CanJoin(PathRun &run, const Vec3 &start, double reach, bool &canJoin) {
  const std::optional<Vec3> last = path_LastPosition(run);
  Owned<Trace> way;
  if (last) QX_TRY(FindWayOverPart(run, *last, start, reach, way));
  canJoin = way != nullptr;
  return Status::Ok;
}

// While nothing has been written, the loop keeps its start.
void path_StartNearTool(const PathRun &run, Trace &loop) {
  if (const std::optional<Vec3> last = path_LastPosition(run)) trace_SetStartNearestPoint(*last, loop);
}

std::optional<Vec3> path_LastPosition(const PathRun &run) {
  const ClsRecord *last = cls_LastPositionRecord(run.toolpath);
  return last ? std::optional(last->position()) : std::nullopt;
}
