/*
 * Drops the tool onto triangles of the part to judge moves whose height changes. Prepare comes
 * first: it builds the projection and a line projector, on which the other methods rely. Without a
 * body there is no projector, and nothing counts as in the way. Leads and upright moves are judged
 * by the height at which the tool comes to rest, while lines are tested whole and, if they touch,
 * again in short pieces, of which the free ones are joined up.
 */
#include "cfiles/strategies/planar/part/ToolOnPart.h"

#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

// The lower piece of a pointed tool, at least `height` long: above that the tool is far wider, but never comes as low
// as the part. So the piece rests as the whole tool does, and is quicker to drop. Null for other tools, or if there is
// nothing to leave out. `room` is left at the tool's sides, for no projection takes a tool that is no wider than its
// tolerances.
Owned<MillToolRecord> WithoutTop(const MillToolRecord &tool, double height, double room) {
  constexpr double kLeastShare = 0.05;
  if (!MTOOL_IsParametricKind(tool.shape) || !(tool.taperAngle > 0)) return nullptr;
  // The last term is the height over which the taper widens by the room. For a height of 6, a
  // tangent height of 1, flutes of 40, a room of 0.5 and a taper tangent of 0.25, it is 6 + 0.5 /
  // 0.25 = 8, so the lower 8 of 40 are kept.
  const double needed =
      std::max({height, 2 * tool.tangentHeight, kLeastShare * tool.fluteLength}) + room / tool.taperTangent;
  if (!(needed < tool.fluteLength)) return nullptr;
  Owned<MillToolRecord> lower = MTOOL_Copy(tool);
  lower->fluteLength = needed;
  lower->shankDiameter = 0;
  MTOOL_DeriveCornerTerms(*lower);
  lower->topRadius = lower->baseRadius + lower->taperTangent * lower->taperLength;
  return lower;
}

}  // namespace

Status ToolOnPart::Prepare(const std::vector<Triangle> &triangles, double lowestTip, double allowance,
                           const PlanarRun &run) {
  tolerance = run.tolerance;
  longestPiece = run.radius / 4;
  part = path25_GeomOf(triangles, run);
  if (!part) return Status::Ok;
  const MachiningTolerances tolerances{tolerance / 8, tolerance / 8, allowance};
  // An allowance of 0.1 and a tolerance of 0.01 give 0.4 + 0.1 = 0.5. The allowance may be
  // negative, but the room must not be.
  const double room = 4 * std::abs(allowance) + 10 * tolerance;
  // If the lowest tip is -DBL_MAX, the height asked for exceeds the length of the flutes, and the
  // whole tool is used.
  const Owned<MillToolRecord> lower = WithoutTop(run.job.tool, part->box.max.z - lowestTip + room, room);
  const MillToolRecord &tool = lower ? *lower : run.job.tool;
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, tool, *part, projection, lowestTip));
  return passlink_CreateProjector(*projection, projector);
}

ToolPosition ToolOnPart::RestAt(const Vec3 &place) const {
  // The projector holds one line at a time, and this replaces it, although the method is const.
  // Whoever needs another line must set it again.
  proj_SetLine(place, place, *projector);
  return proj_PrepareLine(*projector) == Status::Ok ? proj_PositionAt(*projector, InXY(place)) : ToolPosition{};
}

bool ToolOnPart::TouchesUpright(const Vec3 &from, const Vec3 &to) const {
  if (DistanceXY(from, to) >= kZeroTolerance) return false;
  const ToolPosition rest = RestAt(from);
  // On a way between 5 and -3, a tool that rests at -1 touches the part, but one that rests at -4
  // doesn't.
  return rest.valid && rest.tip.z > std::min(from.z, to.z) + projection->tolerances.Mean();
}

bool ToolOnPart::GoesThrough(const Vec3 &from, const Vec3 &to) const {
  const auto &[lower, upper] = std::minmax(from, to, [](const Vec3 &a, const Vec3 &b) { return a.z < b.z; });
  if (!projector || upper.z - lower.z <= kPointTolerance) return false;
  const ToolPosition rest = RestAt(lower);
  // The tool must rest between the two ends. On a move from 2 to -5 a rest at -1 counts, but a
  // rest at 4 doesn't, for there the tool is in the part all the way.
  return rest.valid && rest.tip.z > lower.z + tolerance && rest.tip.z <= upper.z + tolerance;
}

bool ToolOnPart::EntersMoreOnLead(const Trace &lead, const Vec3 &onPass) const {
  if (!projector) return false;
  const ToolPosition rest = RestAt(onPass);
  const Owned<Trace> raised = trace_Copy(lead);
  // Raising the lead by the depth of the pass forgives just that depth: with the pass at -5 and
  // the tool resting at -3, the lead is tested 2 higher.
  if (rest.valid && rest.tip.z > onPass.z) trace_OffsetZ(rest.tip.z - onPass.z, *raised);
  bool enters = false;
  return passlink_TraceCollidesAwayFromEnd(TraceEnd::Start, *raised, *projector, enters) == Status::Ok && enters;
}

Status ToolOnPart::KeepLinesOff(TraceList &lines, HeldOff &heldOff) const {
  if (!projector) return Status::Ok;
  TraceList kept;
  for (const TraceListNode &line : lines) {
    TraceList free;
    QX_TRY(AppendFree(*line.trace, free, heldOff));
    // The motion code belongs to the list node and not to the trace, so new pieces would lose it.
    for (TraceListNode &piece : free) piece.motionCode = line.motionCode;
    bslist_AppendList(std::move(free), kept);
  }
  // The caller's lines are replaced only at the end, so they stay whole if a line fails.
  lines = std::move(kept);
  return Status::Ok;
}

Status ToolOnPart::AppendFree(const Trace &line, TraceList &kept, HeldOff &heldOff) const {
  bool touches = false;
  QX_TRY(passlink_TraceCollides(line, *projector, touches));
  if (!touches && !TouchesUpright(trace_FirstPosition(line), trace_LastPosition(line))) {
    // A free line is copied as it is and keeps its arcs; only a line that touches is broken into
    // chords.
    trace_AppendToList(trace_Copy(line), kept);
    return Status::Ok;
  }
  // Stays open from one element to the next, but begins anew with each line, so separate lines
  // aren't joined.
  Trace *open = nullptr;
  const Owned<Trace> chords = trace_StrokeArcs(tolerance / 4, line);
  for (const TraceElement &element : trace_Elements(*chords)) {
    const Vec3 start = element.Start(), end = element.End();
    // With a longest piece of 1, an element of 2.5 gets 3 pieces. An upright element has no length
    // in XY but still gets one.
    const double pieces = std::ceil(std::max(DistanceXY(start, end) / longestPiece, 1.0));
    // Written this way round, the test also refuses NaN, which a division by a zero length can
    // give.
    if (!(pieces <= kMaxSteps)) return Status::BadArgument;
    for (int i = 0; i < pieces; ++i) {
      QX_TRY(AppendPiece({Lerp(start, end, i / pieces), Lerp(start, end, (i + 1) / pieces)}, open, kept, heldOff));
    }
  }
  return Status::Ok;
}

Status ToolOnPart::AppendPiece(const std::array<Vec3, 2> &way, Trace *&open, TraceList &kept, HeldOff &heldOff) const {
  bool touches = false;
  QX_TRY(passlink_ShapeCollides(false, way, *projector, touches));
  if (touches || TouchesUpright(way[0], way[1])) {
    open = nullptr;
    // The flags are only ever set here, so one HeldOff can gather the answer over many lines.
    const bool byShank = proj_PositionAt(*projector, InXY(way[1])).heldUp > 0;
    (byShank ? heldOff.byShank : heldOff.byFlutes) = true;
  } else if (open) {
    // The piece starts where the open line ends, so only its far end is added.
    trace_AppendPoint(*open, way[1]);
  } else {
    open = trace_AppendToList(trace_MakePolyline(way), kept)->trace.get();
  }
  return Status::Ok;
}
