/*
 * Finds the parts of a toolpath that lie in a region seen in a view, and turns picked parts into
 * traces. Region brings toolpath points into the view's frame and answers where a line meets the
 * border. Selector follows the moves in order, remembers whether the tool is inside and makes a
 * ring entry at each change, so that the entries pair up as starts and ends. The way back walks
 * the moves from the start of a pair to its end and writes lines and arcs in the toolpath's frame
 * before the trace goes to world.
 */
#include "cfiles/toolpath/edit/clsregion.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

// The region in the view's frame, asked about points and lines of the toolpath.
class Region {
 public:
  // The classifier is built on the border, so `border` has to be declared before it.
  Region(const CoordFrame &viewFrame, const Trace &inWorld, const CoordFrame &toolpathFrame)
      : view(viewFrame), msys(toolpathFrame), border(trace_CopyInFrame(viewFrame, inWorld)), classifier(*border) {
    for (const TraceElement &element : trace_Elements(*border)) box = bbox_Union(box, trace_ElementBox(element));
    bbox_ExpandBy(box, kPointTolerance);
    // Two points that Crossings overwrites for each line it is asked about.
    trace_AppendPoint(line, {});
    trace_AppendPoint(line, {});
  }

  // A point on the border counts as inside.
  bool Contains(const Vec3 &point) const { return classifier.Classify(Seen(point)) != Containment::Outside; }

  // In order along the line.
  const ElemArray<TraceIntersection> &Crossings(const Vec3 &from, const Vec3 &to) {
    // The result is a buffer that the next call overwrites. It is empty for a line seen end on or
    // clear of the border's box, and FollowLine then still tests the line as one stretch.
    array_Clear(crossings);
    const Vec3 a = line.front().position = Seen(from), b = line.back().position = Seen(to);
    if (DistanceXY(a, b) > kZeroTolerance && bbox_Overlaps2D(bbox_Union({a, a}, {b, b}), box)) {
      trace_FindIntersections(*border, line, crossings);
      array_Sort(crossings, cls_CompareCrossingParam);
    }
    return crossings;
  }

 private:
  Vec3 Seen(const Vec3 &point) const { return ToLocal(view, ToWorld(msys, point)); }

  CoordFrame view, msys;
  Owned<Trace> border;
  TraceClassifier classifier;
  BoundingBox box;
  Trace line;
  ElemArray<TraceIntersection> crossings;
};

// Makes an entry wherever the side changes, not at every crossing: a corner is crossed twice and a touch is no change,
// and either would put the pairs out of step.
class Selector {
 public:
  Selector(Region &of, ClsPickRing &target) : region(of), ring(target) {}

  void Start(ClsRecord &first) {
    inside = region.Contains(first.position());
    if (inside) cls_AppendPickEntry(first, first.position(), ring);
  }

  Status Follow(const ClsMove &move, bool &crossed) {
    const Vec3 &from = move.from->position(), &to = move.to->position();
    const auto enter = [&](const Vec3 &point) {
      cls_AppendPickEntry(*move.from, point, ring);
      crossed = true;
    };
    if (!move.arc) {
      FollowLine(from, to, [&](double t) { enter(Lerp(from, to, t)); });
      return Status::Ok;
    }
    ClsArcPath path;
    QX_TRY(cls_ArcPath(move.arc->circle(), from, to, path));
    QX_TRY(cls_StrokeMove(bs_GetTolerance(Tolerance::General), move, points));
    const int chords = points.size() - 1;
    for (int i = 0; i < chords; ++i) {
      // Puts the entry on the arc and not on its chord: halfway along the third of 8 chords is (2
      // + 0.5) / 8 = 0.3125 of the path.
      FollowLine(points[i], points[i + 1], [&](double t) { enter(path.PointAt((i + t) / chords)); });
    }
    return Status::Ok;
  }

  void End(ClsRecord &last) {
    // Closes the pair that is still open when the toolpath ends inside.
    if (inside) cls_AppendPickEntry(last, last.position(), ring);
  }

 private:
  template <class Visitor>
  void FollowLine(const Vec3 &from, const Vec3 &to, Visitor &&sideChangesAt) {
    double start = 0;
    const auto stretchUpTo = [&](double end) {
      // A stretch this short has no midpoint clear of the border. `start` stays, so it joins the
      // next stretch.
      if ((end - start) * Distance(from, to) <= kPointTolerance) return;
      // With crossings at 0.3 and 0.7 the tests are at 0.15, 0.5 and 0.85. If just the middle one
      // is inside, the entries fall at 0.3 and 0.7.
      const bool nowInside = region.Contains(Lerp(from, to, (start + end) / 2));
      if (std::exchange(inside, nowInside) != nowInside) sideChangesAt(start);
      start = end;
    };
    for (const TraceIntersection &crossing : region.Crossings(from, to)) stretchUpTo(crossing.b.parameter);
    stretchUpTo(1);
  }

  Region &region;
  ClsPickRing &ring;
  ElemArray<Vec3> points;
  bool inside = false;
};

void AppendArc(const ClsArcPath &path, const Vec3 &end, Trace &trace) {
  // With two parts the interior points lie at 0.25 and 0.75 of the path and the joint at 0.5. The
  // last point is the given `end`, so no rounding gets into the trace.
  const int parts = path.sweep > kMaxArcSweep ? 2 : 1;
  for (int part = 1; part <= parts; ++part) {
    trace_AppendPoint(trace, path.PointAt((part - 0.5) / parts), kPointArcInterior);
    trace_AppendPoint(trace, part == parts ? end : path.PointAt(static_cast<double>(part) / parts));
  }
}

// Along the move, from the trace's last point to `end`; both lie on it.
Status AppendPartOfMove(const ClsMove &move, const Vec3 &end, Trace &trace) {
  if (!move.arc) {
    trace_AppendPoint(trace, end);
    return Status::Ok;
  }
  const double tolerance = bs_GetTolerance(Tolerance::General);
  ClsArcPath path;
  QX_TRY(cls_ArcPath(move.arc->circle(), trace_LastPosition(trace), end, path));
  // An arc that drifts by more than the tolerance is written as short lines instead.
  if (Length(path.drift) <= tolerance) {
    AppendArc(path, end, trace);
    return Status::Ok;
  }
  ElemArray<Vec3> points;
  QX_TRY(cls_StrokeCircleArc(tolerance, move.arc->circle(), trace_LastPosition(trace), end, points));
  // Point 0 is already the last one of the trace.
  for (int i = 1; i < points.size(); ++i) trace_AppendPoint(trace, points[i]);
  return Status::Ok;
}

Status TraceOfPiece(const ClsToolpath &toolpath, const ClsPickPair &piece, Trace &trace) {
  trace_AppendPoint(trace, piece.start.point);
  ClsMove move = cls_MoveFrom(toolpath, *piece.start.record);
  // Adds whole moves up to the one that starts at the end's record. If start and end share a move,
  // none is added here and the part below is the whole piece.
  for (; move.from != piece.end.record; move = cls_MoveFrom(toolpath, *move.to)) {
    // The toolpath ran out, so the end's record does not come after the start's.
    if (!move.to) return Status::BadArgument;
    QX_TRY(AppendPartOfMove(move, move.to->position(), trace));
  }
  // The end is a position that has been reached. This also covers the toolpath's last position,
  // from which no move leads on.
  if (Distance(trace_LastPosition(trace), piece.end.point) <= kPointTolerance) return Status::Ok;
  return AppendPartOfMove(move, piece.end.point, trace);
}

}  // namespace

Status cls_SelectRecordsInRegion(const CoordFrame &viewFrame, const Trace &region, const ClsToolpath &toolpath,
                                 ClsPickRing &ring, int &firstIndex) {
  ring_Clear(ring);
  Region seen(viewFrame, region, toolpath.msys);
  Selector selector(seen, ring);
  ClsMoveFinder finder;
  ClsRecord *last = nullptr;
  std::optional<int> firstCrossing;
  int index = -1, lastIndex = 0;
  for (const ClsRecord &record : toolpath.records) {
    ++index;
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move) continue;
    bool crossed = false;
    if (move->from) QX_TRY(selector.Follow(*move, crossed));
    if (!move->from) selector.Start(*move->to);
    // `lastIndex` still names the position at which the crossed move starts, as it is updated
    // further down.
    if (crossed && !firstCrossing) firstCrossing = lastIndex;
    last = move->to;
    lastIndex = index;
  }
  if (last) selector.End(*last);
  // Another value than 0 from the caller is kept.
  if (firstIndex == 0) firstIndex = firstCrossing.value_or(0);
  return Status::Ok;
}

int cls_CompareCrossingParam(const TraceIntersection &a, const TraceIntersection &b) {
  // Gives -1, 0 or 1; a plain difference of parameters such as 0.7 - 0.3 would be cut to 0 as an
  // int.
  return (a.b.parameter > b.b.parameter) - (a.b.parameter < b.b.parameter);
}

Status cls_PickedPiecesToTraces(const ClsToolpath &toolpath, const ClsPickRing &ring, TraceList &traces) {
  // If a piece fails, the traces of those before it stay in the list.
  for (const ClsPickPair &piece : cls_PickPairs(ring)) {
    Owned<Trace> trace = ring_Create<TracePoint>();
    QX_TRY(TraceOfPiece(toolpath, piece, *trace));
    trace_TransformByFrame(FrameMapping::ToWorld, toolpath.msys, *trace);
    trace_AppendToList(std::move(trace), traces);
  }
  return Status::Ok;
}
