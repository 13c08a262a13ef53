/*
 * Walks along a trace and moves what lies in the part aside or up, in place. Each step relies on
 * the one before: an element is lifted from a start that is settled, and settles its own end for
 * the next. An arc is tested first and broken into lines only if it cuts. A line that cuts is
 * split at a detour, and both halves are treated again, until nothing cuts or only the way up is
 * left. All questions share one projector with one prepared line, so a line must be prepared again
 * after a point has been settled.
 */
#include "cfiles/strategies/laying/LiftOverPart.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/cv.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr int kMostStepsAside = 12, kDeepestSplit = 8;
constexpr double kStepGrowth = 1.5;

class Lifter {
 public:
  Lifter(LineProjector &onPart, double sideways, const ClearLine &knownClear, Trace &lifted)
      : projector(onPart),
        tolerance(onPart.projection->tolerances.Mean()),
        reach(sideways),
        isClear(knownClear),
        trace(lifted) {}

  // Moves a point that lies in the part out of it: aside if that is possible, else up.
  Status Settle(Vec3 &point) {
    if (isClear && isClear(point, point)) return Status::Ok;
    ToolPosition rest;
    QX_TRY(path_DropAt(point, projector, rest));
    if (!IsSunk(point, rest)) return Status::Ok;
    std::optional<Aside> aside;
    QX_TRY(StepAside(point, rest, aside));
    // StepAside works on a copy of `rest`, so this tip still belongs to the original place.
    point = aside ? aside->point : rest.tip;
    return Status::Ok;
  }

  // Lifts a line or an arc over the part. Its start must be settled already.
  Status Lift(const TraceElement &element) {
    if (!element.IsCurved()) return LiftLine(element.startNode);
    bool cuts = false;
    QX_TRY(ArcCuts(element, cuts));
    if (!cuts) return Status::Ok;
    // The two end nodes outlast the stroking, which puts the points of the chords between them.
    // The loop below depends on that.
    trace_StrokeElement(tolerance / 4, element, trace);
    for (TraceNode *node = element.startNode; node != element.endNode;) {
      // The next node is read before the line is lifted. LiftLine may insert points after this
      // one, and those are dealt with already.
      QX_TRY(LiftLine(std::exchange(node, node->next)));
    }
    return Status::Ok;
  }

 private:
  struct Aside {
    Vec3 point, direction;
  };

  bool IsSunk(const Vec3 &point, const ToolPosition &rest) const {
    return path_RestsAbove(point.z + tolerance / 2, rest);
  }

  Status StepAside(const Vec3 &start, ToolPosition rest, std::optional<Aside> &aside) {
    Aside moved{start};
    // The steps start at an eighth of the tolerance and grow by half: 0.125, 0.1875, 0.28 and so
    // on. Twelve of them in one direction come to about 32 tolerances, so a near miss is left by
    // little while a deeper one is still overcome.
    double step = tolerance / 8;
    for (int i = 0; IsSunk(moved.point, rest); ++i, step *= kStepGrowth) {
      moved.direction = path_AwayFromContact(rest);
      moved.point += moved.direction * step;
      // Leaves `aside` empty, which tells the caller that there is no way out sideways. A zero
      // direction means that the contact is on the tool's axis, so no side is better than another.
      // The reach counts from the start, not along the steps.
      if (i == kMostStepsAside || moved.direction == Vec3{} || DistanceXY(start, moved.point) > reach)
        return Status::Ok;
      QX_TRY(path_DropAt(moved.point, projector, rest));
    }
    aside = moved;
    return Status::Ok;
  }

  // Where a move cuts deepest into the part, if it does. The projector must be prepared for the move's line.
  std::optional<ToolPosition> DeepestCut(const Vec3 &from, const Vec3 &to) const {
    const auto standingAt = [](const Vec3 &tip) { return ToolPosition{.query = InXY(tip), .tip = tip, .valid = true}; };
    // Seen from above such a move is a point, on which there is nothing to search between the
    // ends.
    if (DistanceXY(from, to) <= kPointTolerance) return std::nullopt;
    return proj_FindCut(projector, standingAt(from), standingAt(to), tolerance);
  }
  bool EndIsSunk(const Vec3 &end) const { return IsSunk(end, proj_PositionAt(projector, InXY(end))); }

  Status ArcCuts(const TraceElement &arc, bool &cuts) {
    // The chords are tested on a copy, so that an arc which cuts nothing stays an arc in the pass.
    Trace alone;
    for (const TraceNode *node = arc.startNode; node != arc.endNode; node = node->next) ring_Append(alone, node->data);
    ring_Append(alone, arc.endNode->data);
    const Owned<Trace> chords = trace_StrokeArcs(tolerance / 4, alone);
    for (const TraceElement &chord : trace_Elements(*chords)) {
      if (isClear && isClear(chord.Start(), chord.End())) continue;
      QX_TRY(path_PrepareLine(chord.Start(), chord.End(), projector));
      // Only the end of a chord is asked about. Its start is the end of the chord before, or the
      // start of the arc, which is settled.
      cuts = EndIsSunk(chord.End()) || DeepestCut(chord.Start(), chord.End());
      if (cuts) break;
    }
    return Status::Ok;
  }

  // Lifts a line over the part. Most lines are clear, and are prepared only once.
  Status LiftLine(TraceNode *start) {
    const Vec3 &from = start->data.position;
    Vec3 &to = start->next->data.position;
    if (isClear && isClear(from, to)) return Status::Ok;
    QX_TRY(path_PrepareLine(from, to, projector));
    if (EndIsSunk(to)) {
      // `to` refers to the node, so this moves the point in the trace itself. The line prepared
      // above no longer fits then, and Clear prepares the new one.
      QX_TRY(Settle(to));
    } else if (!DeepestCut(from, to)) {
      return Status::Ok;
    }
    return Clear(start, 0);
  }

  // Leads a line aside or up where it cuts into the part. Both of its ends must be settled.
  Status Clear(TraceNode *start, int depth) {
    const Vec3 from = start->data.position, to = start->next->data.position;
    QX_TRY(path_PrepareLine(from, to, projector));
    const std::optional<ToolPosition> deepest = DeepestCut(from, to);
    if (!deepest) return Status::Ok;
    std::vector<ToolPosition> positions;
    QX_TRY(path_ProjectLine(from, to, projector, positions));
    std::optional<Vec3> detour;
    // Each split goes one level deeper, so a line falls into 256 pieces at most. What still cuts
    // at the last level goes up, as it does where no detour is found.
    if (depth < kDeepestSplit) QX_TRY(FindDetour(MiddleOfFirstCut(from, to, positions, *deepest), detour));
    if (!detour) {
      // The line follows the tips over the part. Those that coincide with an end are left out, as
      // the ends are in the trace already, and `start` moves on so that the others keep their
      // order.
      for (const Vec3 &tip : path_TipsOverMove(from, to, positions)) {
        if (Distance(tip, from) > kPointTolerance && Distance(tip, to) > kPointTolerance)
          start = InsertAfter(start, tip);
      }
      return Status::Ok;
    }
    // The part behind the detour comes first. Its new points go in after the detour, so `start` is
    // still followed by the detour when its own part is treated.
    QX_TRY(Clear(InsertAfter(start, *detour), depth + 1));
    return Clear(start, depth + 1);
  }

  Vec3 MiddleOfFirstCut(const Vec3 &from, const Vec3 &to, const std::vector<ToolPosition> &positions,
                        const ToolPosition &deepest) const {
    const auto onMove = [&](const ToolPosition &at) {
      return Lerp(from, to, cv_ClosestPointOnSegment2D(at.query, from, to).t);
    };
    const auto cuts = [&](const ToolPosition &at) { return path_RestsAbove(onMove(at).z + tolerance, at); };
    const auto first = std::ranges::find_if(positions, cuts);
    // No sampled position need rise above the move by the full tolerance, even though a cut was
    // found between them. The deepest place then stands in.
    if (first == positions.end()) return onMove(deepest);
    // The middle of the first unbroken stretch: if the third to the fifth position cut, it lies
    // halfway between those two. Going back by one is allowed, since `first` itself cuts.
    return Midpoint(onMove(*first), onMove(*(std::find_if_not(first, positions.end(), cuts) - 1)));
  }

  // Finds a place beside a point in the part. It is a little farther out than it must be, for the chords on both sides
  // of it.
  Status FindDetour(const Vec3 &point, std::optional<Vec3> &detour) {
    ToolPosition rest;
    QX_TRY(path_DropAt(point, projector, rest));
    std::optional<Aside> aside;
    QX_TRY(StepAside(point, rest, aside));
    if (!aside) return Status::Ok;
    // The extra quarter of the tolerance is taken only if the tool is free there too. In a narrow
    // gap it may touch the other side, and the nearer place is used. A point that isn't sunk has
    // no direction and comes back unchanged, which merely splits the move.
    const Vec3 farther = aside->point + aside->direction * (tolerance / 4);
    QX_TRY(path_DropAt(farther, projector, rest));
    detour = IsSunk(farther, rest) ? aside->point : farther;
    return Status::Ok;
  }

  TraceNode *InsertAfter(TraceNode *node, const Vec3 &position) {
    TracePoint point = node->data;
    point.position = position;
    return ring_InsertAfter(node, trace, point);
  }

  LineProjector &projector;
  const double tolerance, reach;
  const ClearLine &isClear;  // may be empty
  Trace &trace;
};

Status LiftGuarded(LineProjector &projector, double reach, const ClearLine &isClear,
                   const std::function<bool(const TracePoint &)> &guarded, Trace &trace) {
  if (trace.empty()) return Status::Ok;
  Lifter lifter(projector, reach, isClear, trace);
  if (guarded(trace.front())) QX_TRY(lifter.Settle(trace.front().position));
  for (TraceNode *node = trace.used.head; bslist_Next(node, trace.used);) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const TraceElement element = trace_ElementAtNode(node);
    node = element.endNode;
    if (!guarded(node->data)) continue;
    // An element that comes from an unguarded point is left alone, but its end is settled all the
    // same, because the next element may be lifted from there.
    QX_TRY(guarded(element.startNode->data) ? lifter.Lift(element) : lifter.Settle(node->data.position));
  }
  return Status::Ok;
}

}  // namespace

Status path_LiftOverPart(LineProjector &projector, double reach, Trace &trace) {
  return path_LiftOverPart(projector, reach, ClearLine(), trace);
}

Status path_LiftOverPart(LineProjector &projector, double reach, const ClearLine &isClear, Trace &trace) {
  return LiftGuarded(
      projector, reach, isClear, [](const TracePoint &) { return true; }, trace);
}

Status path_LiftOverPart(LineProjector &projector, double reach, const std::function<bool(const TracePoint &)> &guarded,
                         Trace &trace) {
  return LiftGuarded(projector, reach, {}, guarded, trace);
}
