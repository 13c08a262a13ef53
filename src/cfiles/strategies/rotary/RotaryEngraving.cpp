/*
 * Turns curves into engraving passes with the tool always pointing at the axis. The depths are
 * settled first; then each curve becomes a piece, a row of poses dense enough for a machine that
 * turns as it moves. With a projection, these pieces are replaced by what the projector lays onto
 * the part. The clearance radius can only be computed after that, as it depends on the outermost
 * tip, and the links need it before the first piece is written. Each piece is cut at all its
 * depths before the next is begun.
 */
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/curves/cv.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/strategies/rotary/RotaryPieces.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

// Computes the depth of each pass. Roughing goes down to its depth, and finishing goes on from there. The block keeps
// their switches in its fields for top and bottom.
Status ComputeDepths(const MopCutParams &cut, std::vector<double> &depths) {
  const auto isImpossible = [](int count) { return count < 1 || count > kMaxSteps; };
  // A count matters only while its switch is on, so an unused field may hold anything.
  if ((cut.roughPasses() && isImpossible(cut.roughPassCount())) ||
      (cut.finishPasses() && isImpossible(cut.finishPassCount()))) {
    remarks_Add({0, "\"# of Passes\" must be from 1 to %1.", {std::to_string(kMaxSteps)}});
    return Status::NoToolpath;
  }
  // Roughing 3 deep in 3 passes and then finishing 0.5 in 1 gives 1, 2, 3 and 3.5. The depth
  // reached is read before the loop, because the last entry changes with each pass added.
  const auto goDown = [&](double depth, int count) {
    const double reached = depths.empty() ? 0 : depths.back();
    for (int i = 1; i <= count; ++i) depths.push_back(reached + depth * i / count);
  };
  if (cut.roughPasses()) goDown(cut.roughPassDepth(), cut.roughPassCount());
  if (cut.finishPasses()) goDown(cut.finishPassDepth(), cut.finishPassCount());
  // With both switches off the curves are cut once where they lie. The driver takes the first and
  // the least depth, so the list must not stay empty.
  if (depths.empty()) depths.push_back(0);
  // The depths add up, so one that is infinite or not a number shows in the last entry.
  return std::isfinite(depths.back()) ? Status::Ok : Status::BadArgument;
}

// Makes a piece of a polyline, with so many points that the machine, which turns as it moves, keeps to it.
class Follower {
 public:
  Follower(const RotaryAxis &about, double within) : axis(about), tolerance(within) {}

  // Halves the way until each part of it passes Keeps. The nearer half goes first, for every test
  // starts from the pose added last.
  void GoTo(const Vec3 &point) {
    const RotaryPose pose{point, axis.LineThrough(point).direction};
    if (!piece.empty() && Distance(piece.back().tip, point) <= kPointTolerance) return;
    if (piece.empty() || Keeps(piece.back(), pose)) return piece.push_back(pose);
    const Vec3 middle = Midpoint(piece.back().tip, point);
    if (middle == piece.back().tip || middle == point) return piece.push_back(pose);  // so far out nothing lies between
    GoTo(middle);
    GoTo(point);
  }

  RotaryPiece piece;

 private:
  // Compares the true path with the straight line halfway, where the machine has done half the
  // turn and stands at the mean radius. Two points at radius 50 that are 3 degrees apart bulge by
  // about 0.017: too much for a tolerance of 0.02, of which half is allowed here. Halved once, the
  // bulge is about 0.004 and passes.
  bool Keeps(const RotaryPose &from, const RotaryPose &to) const {
    // Where the line crosses the axis the direction flips by half a turn, however short the move.
    // Without this way out the halving would go on far below the tolerance.
    if (Distance(from.tip, to.tip) <= tolerance / 4)
      return true;  // on a line through the axis the turn never gets less
    const double turn = Path4_TurnBetween(from.direction, to.direction, axis);
    const double radius = (axis.RadiusOf(from.tip) + axis.RadiusOf(to.tip)) / 2;
    const Vec3 halfway =
        axis.FootOf(Midpoint(from.tip, to.tip)) + Path4_Turned(from.direction, turn / 2, axis) * radius;
    return std::abs(turn) <= kRotaryPlanStep &&
           cv_ClosestPointOnSegment(halfway, from.tip, to.tip).distance <= tolerance / 2;
  }

  const RotaryAxis axis;
  const double tolerance;
};

// Both preparing steps get a quarter of the tolerance, which leaves the half that Keeps allows.
Status FollowCurves(const RotaryJob &job, const TraceList &given, std::vector<RotaryPiece> &pieces) {
  TraceList curves;
  QX_TRY(trace_PrepareCurves(job.cut.intol / 4, given, curves));
  trace_StrokeArcsInList(job.cut.intol / 4, curves);
  for (const TraceListNode &curve : curves) {
    Follower follower(job.axis, job.cut.intol);
    for (const TracePoint &point : *curve.trace) follower.GoTo(point.position);
    if (!follower.piece.empty()) pieces.push_back(std::move(follower.piece));
  }
  return Status::Ok;
}

// Only the direction and station of each pose are used; its own radius is lost. A curve may come
// back as several pieces, or as none where it misses the part.
Status LayOntoPart(const RotaryAxis &axis, Projection &projection, std::vector<RotaryPiece> &pieces) {
  const Progress progress("4th Axis Engraving", static_cast<int>(pieces.size()));
  RotaryLayer layer(axis, projection);
  for (const RotaryPiece &piece : pieces) {
    std::vector<Vec3> pass;
    for (const RotaryPose &pose : piece) pass.push_back(axis.FootOf(pose.tip) + pose.direction * layer.PlanRadius());
    QX_TRY(layer.Lay(pass));
    // Without this the next curve would go on in the same piece, and the tool would cut its way
    // across.
    layer.EndPiece();
    ProgressBar_StepIt();
  }
  pieces = std::move(layer.pieces);
  return Status::Ok;
}

// A negative depth lies outside the curve: with a least depth of -2, a tip at radius 30 counts as
// 32. Depths below the curve add nothing.
double GreatestRadius(const RotaryJob &job, std::span<const RotaryPiece> pieces, double leastDepth) {
  double radius = bbox_IsValid(job.boxes.part) ? job.axis.RadiusOf(job.boxes.part) : 0;
  for (const RotaryPiece &piece : pieces) {
    for (const RotaryPose &pose : piece)
      radius = std::max(radius, job.axis.RadiusOf(pose.tip) - std::min(leastDepth, 0.0));
  }
  return radius;
}

// Writes the piece at each depth. A pass begins where the last one has ended, so an open piece is cut to and fro.
Status WriteDepths(std::span<const double> depths, const RotaryLinks &links, RotaryPiece &piece,
                   ClsToolpath &toolpath) {
  // A closed piece ends where it starts, so each depth can go round the same way. An open one is
  // reversed in place after each pass, and its front is then where the tool stands.
  const bool closed = Distance(piece.front().tip, piece.back().tip) <= kPointTolerance;
  for (std::size_t i = 0; i < depths.size(); ++i) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const RotaryPose start = piece.front().Raised(-depths[i]);
    if (i == 0) Path4_LinkTo(links, start, toolpath);
    cls_AddMotionType(MotionCode::ZLevel, toolpath);
    // Deeper passes go straight down from the end of the last one, without a retract.
    if (i > 0) cls_AddLinkGotoAxis(FeedClass::Engage, start.tip, start.direction, toolpath);
    Path4_WriteCuts(piece, -depths[i], toolpath);
    if (!closed) std::ranges::reverse(piece);
  }
  return Status::Ok;
}

}  // namespace

Status Path4_Engraving(const RotaryJob &job, const TraceList &curves, Projection *projection, double toolRadius,
                       ClsToolpath &toolpath) {
  return path_RunDriver({"4thAxis Engraving"}, toolpath, [&] {
    std::vector<double> depths;
    QX_TRY(ComputeDepths(job.cut, depths));
    // Written so that a tolerance that is not a number is refused as well.
    if (!(job.cut.intol >= kPointTolerance)) return Status::BadTolerances;
    std::vector<RotaryPiece> pieces;
    QX_TRY(FollowCurves(job, curves, pieces));
    if (projection) QX_TRY(LayOntoPart(job.axis, *projection, pieces));

    // The metal begins at the curves.
    RotaryLinks links{.axis = job.axis, .engageLength = std::max(job.entryExit.approachDistance(), depths.front())};
    const double radius = GreatestRadius(job, pieces, std::ranges::min(depths));
    QX_TRY(Path4_ComputeClearanceRadius(job, radius, toolRadius, links.clearanceRadius));
    for (RotaryPiece &piece : pieces) QX_TRY(WriteDepths(depths, links, piece, toolpath));
    Path4_LinkTo(links, std::nullopt, toolpath);
    return Status::Ok;
  });
}
