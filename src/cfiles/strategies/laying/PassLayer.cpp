/*
 * Lays flat passes onto the part and cuts them into the pieces worth keeping. Passes that meet are
 * first joined into polylines. A pass projector then yields the tool's positions along each, in
 * order, to a visitor: the Sifter, which drops what is too low, misses the part or hangs over its
 * outline, or for a floor a plain collector that keeps them all. Both hand their points to a
 * PieceMaker, which turns each unbroken stretch into one cut. Whoever feeds it must call End after
 * the last position, or the last piece is lost.
 */
#include "cfiles/strategies/laying/PassLayer.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/projection/projpass.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/Outline.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr double kStraightShare = 0.02;  // of the tolerance

// Is shown the positions of a pass in their order, with the projector on whose prepared line the last two lie.
using PositionVisitor = std::function<void(const ToolPosition &position, LineProjector &line)>;

Status ProjectPass(const PathRun &run, const Trace &polyline, const PositionVisitor &visit) {
  TracePointSource points(polyline);
  const auto source = [&](PassPoint &next) {
    bool marked = false;
    return trace_NextPointWithMark(points, next.point, marked);
  };
  Owned<PassProjector> projector;
  const auto output = [&](const ToolPosition &position) {
    visit(position, *projector->line);
    // An abort is asked about only at the end of a line, not at each position.
    return position.query == projector->line->end && appsup_CheckAbort() ? Status::Aborted : Status::Ok;
  };
  QX_TRY(proj_CreatePassProjector(run.projection(), source, output, projector));
  QX_TRY(proj_RunPass(*projector));
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

class PieceMaker {
 public:
  PieceMaker(double runTolerance, TraceList &made) : tolerance(runTolerance), pieces(made) {}

  void Add(const Vec3 &tip, const ToolPosition &position) {
    if (!piece) piece = ring_Create<TracePoint>();
    // Skips a point that repeats the last one, as happens when the end found by AddEnd coincides
    // with the position after it.
    if (!piece->empty() && Distance(trace_LastPosition(*piece), tip) <= kPointTolerance) return;
    // Where the tool touches nothing, the tip itself serves as the contact and the normal points
    // up.
    ring_Append(*piece, {.position = tip,
                         .secondPosition = position.valid ? position.contact : tip,
                         .vector = position.valid ? position.normal : kAxisZ});
  }

  void End(double leastLength = 0) {
    // Taking the piece out first means that the next Add starts a new one, whether this one is
    // kept or is too short. Without a piece nothing happens.
    Owned<Trace> ended = std::move(piece);
    if (!ended || !(trace_GetLength(*ended) > std::max(leastLength, 2 * tolerance))) return;
    trace_Simplify(kStraightShare * tolerance, *ended);
    bslist_Append(pass_Make(kPassCut, std::move(ended)), pieces);
  }

 private:
  const double tolerance;
  TraceList &pieces;
  Owned<Trace> piece;
};

// Makes pieces of the stretches of a pass that are kept.
class Sifter {
 public:
  Sifter(const PassLayer &layer, TraceList &pieces)
      : run(layer.run),
        tool(*run.projection().tool),
        tolerance(layer.run.tolerance),
        overhang(layer.run.stepover > 0 ? layer.run.stepover / 2 : tolerance),
        lowestZ(layer.lowestZ.value_or(path_LowestTip(layer.run))),
        missHeight(layer.missHeight),
        maker(tolerance, pieces) {}

  void Take(const ToolPosition &found, LineProjector &line) {
    // Both this position and the last lie on the prepared line, which is what lets AddEnd search
    // between them. On the way in, the end is added before the position, so that it opens the
    // piece. On the way out it is added before End closes it.
    const ToolPosition position = Settled(found, line);
    const bool kept = Keeps(position);
    if (last && kept && !keptLast) AddEnd(position, *last, line);
    if (last && !kept && keptLast) AddEnd(*last, position, line);
    if (kept) {
      maker.Add(TipOf(position), position);
      // Stays true only while all positions of the piece hang on a marked edge by more than the
      // overhang. End reads it and sets it back to true for the next piece.
      onlyGrazes &= TPOS_IsOnMarkedEdge(position) && DistanceXY(position.contact, position.tip) > overhang;
    } else {
      End();
    }
    last = position;
    keptLast = kept;
  }

  // Ends a piece. If it only grazes the outline, it must be longer than the tool is wide: a scrap there is not worth a
  // retract.
  void End() { maker.End(std::exchange(onlyGrazes, true) ? 2 * tool.radius : 0); }

 private:
  bool OverhangsOutline(const ToolPosition &position) {
    // The ledge is sought with the run's own projector. The line of the pass projector must stay
    // prepared, since AddEnd goes on reading from it.
    return path_OverhangsOutline(position, overhang, tool) &&
           !path_ReachesLedge(position, overhang, run.stepover, run.projector);
  }

  static ToolPosition Settled(const ToolPosition &position, LineProjector &line) {
    return TPOS_IsOnMarkedEdge(position) ? path_WithNearestContact(position, line) : position;
  }

  // Beyond the outline the shank may still rest on the part.
  static bool TouchesByFlutes(const ToolPosition &position) { return position.valid && position.heldUp < DBL_MAX; }

  bool Keeps(const ToolPosition &position) {
    // TipOf reads `missHeight` without a check. It may, because a position that the flutes don't
    // touch is kept only if there is such a height.
    if (!TouchesByFlutes(position)) return missHeight.has_value();
    return position.tip.z >= lowestZ - kPointTolerance && !OverhangsOutline(position);
  }

  Vec3 TipOf(const ToolPosition &position) const {
    return TouchesByFlutes(position) ? position.tip : path_TipNotBelow(*missHeight, position);
  }

  // Adds the end of a piece, between the last position that is kept and one that isn't. The end stays on or above the
  // move between the two, which is known to be clear of the part.
  void AddEnd(const ToolPosition &kept, const ToolPosition &dropped, LineProjector &line) {
    // With a miss on either side there is no move between two resting tips on which an end could
    // lie.
    if (!kept.valid || !dropped.valid) return;
    ToolPosition in = kept, out = dropped;
    // Halves the gap until it is within a quarter of the tolerance: from 1 at a tolerance of 0.1,
    // six times. `in` is a position that is kept throughout, and `out` one that isn't.
    while (DistanceXY(in.query, out.query) > tolerance / 4) {
      const ToolPosition middle = Settled(proj_PositionAt(line, Midpoint(in.query, out.query)), line);
      (middle.valid && Keeps(middle) ? in : out) = middle;
    }
    const double length = DistanceXY(kept.query, dropped.query);
    const bool crossesLowest = out.valid && out.tip.z < lowestZ && !OverhangsOutline(out);
    // If the height alone ends the piece, the end is put exactly at that height on the move. From
    // a tip at 3 to one at -1 with the limit at 0, it lies at 3/4 of the way. The contact and
    // normal still come from `in`.
    if (crossesLowest && kept.tip.z > lowestZ && dropped.tip.z < lowestZ) {
      maker.Add(Lerp(kept.tip, dropped.tip, (kept.tip.z - lowestZ) / (kept.tip.z - dropped.tip.z)), in);
    } else if (length > kPointTolerance) {
      const double onMove = std::lerp(kept.tip.z, dropped.tip.z, DistanceXY(kept.query, in.query) / length);
      maker.Add(path_TipNotBelow(onMove, in), in);
    }
  }

  PathRun &run;
  const MillToolRecord &tool;
  const double tolerance, overhang, lowestZ;
  const std::optional<double> missHeight;
  PieceMaker maker;
  std::optional<ToolPosition> last;
  bool keptLast = false;
  bool onlyGrazes = true;
};

Status LayPolyline(const PassLayer &layer, const Trace &polyline, TraceList &pieces) {
  // A Sifter of its own for each polyline, so that no piece runs across the gap to the next one.
  Sifter sifter(layer, pieces);
  QX_TRY(ProjectPass(layer.run, polyline, std::bind_front(&Sifter::Take, &sifter)));
  sifter.End();
  return Status::Ok;
}

}  // namespace

Status path_LayPass(const PassLayer &layer, const TraceList &passes, TraceList &pieces) {
  for (const TraceListNode &pass : path_JoinPasses(layer.run, passes)) QX_TRY(LayPolyline(layer, *pass.trace, pieces));
  return Status::Ok;
}

Status path_LayPass(const PassLayer &layer, const Trace &pass, TraceList &pieces) {
  // A single trace doesn't go through path_JoinPasses, so its arcs are turned into lines here.
  return LayPolyline(layer, *trace_StrokeArcs(layer.run.tolerance / 4, pass), pieces);
}

Status path_LayOnFloor(PathRun &run, double height, const TraceList &passes, TraceList &pieces) {
  PieceMaker maker(run.tolerance, pieces);
  // Nothing is sifted out here: where the part is lower than the floor, or absent, the tip stays
  // at `height`.
  const auto keep = [&](const ToolPosition &at, LineProjector &) { maker.Add(path_TipNotBelow(height, at), at); };
  for (const TraceListNode &pass : path_JoinPasses(run, passes)) {
    QX_TRY(ProjectPass(run, *pass.trace, keep));
    maker.End();
  }
  return Status::Ok;
}

// A negative allowance lets the tool go below the part's box: from a bottom at 0, -0.2 allows
// -0.2. A positive one changes nothing.
double path_LowestTip(const PathRun &run) { return run.projection().geom->box.min.z + std::min(run.allowance, 0.0); }

TraceList path_JoinPasses(const PathRun &run, const TraceList &passes) {
  TraceList joined;
  for (const TraceListNode &pass : passes) {
    if (!pass.trace || pass.trace->empty()) continue;
    Owned<Trace> polyline = trace_StrokeArcs(run.tolerance / 4, *pass.trace);
    TraceListNode *last = bslist_GetLast(joined);
    // The ends are compared from above only, since the heights come from the projection later. The
    // shared point is then removed, so that it isn't there twice.
    if (last && DistanceXY(trace_LastPosition(*last->trace), trace_FirstPosition(*polyline)) <= kPointTolerance) {
      ring_RemoveNode(polyline->used.head, *polyline);
      ring_Concat(std::move(polyline), *last->trace);
    } else {
      bslist_Append(pass_Make(kPassCut, std::move(polyline)), joined);
    }
  }
  return joined;
}
