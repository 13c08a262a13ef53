#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cv.h"
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"
#include "cfiles/strategies/finishing/valleys/ValleyLines.h"
#include "cfiles/strategies/finishing/valleys/Valleys.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

constexpr double kUprightNormalZ = 0.1;  // beside such a wall a strip ends at its foot
constexpr double kSteepestRise = 10;     // a pass more can't stand higher on a wall that is all but upright
constexpr double kCornerReach = 1.5;     // in radii of the ball

double BallRadius(const PathRun &run) { return run.cut.refToolDiameter / 2; }

// Here the code that means climb to every other operation means conventional, and the others mean climb.
bool CutsBackward(const PathRun &run) { return run.cut.cutDirection == CutDirection::Climb; }

// What the ball leaves in the corner.
double RestAt(const ValleyPoint &point, const PathRun &run) {
  return BallRadius(run) * (1 / Length(Midpoint(point.left, point.right)) - 1);
}

// The edge, on one side of a valley, of the strip that the ball has left: where the tool stands, seen from above, when
// it all but touches the ball's contact on that side; and on by the overlap.
Vec3 EdgeOfStrip(const ValleyPoint &point, const Vec3 &normal, const Vec3 &outward, const PathRun &run) {
  const Vec3 touching = point.tip - normal * (BallRadius(run) - run.radius - run.tolerance);
  return InXY(touching) + outward * (run.cut.restOverlap * std::max(normal.z - kUprightNormalZ, 0.0));
}

// On the inner side of a bend a pass overshoots and comes back. Such a loop lies along a short stretch of the line.
std::vector<Vec3> WithoutLoops(std::span<const Vec3> pass, const ValleyLine &line, double longest) {
  longest = std::min(longest, valley_Length(line) / 3);
  std::vector<Vec3> kept{pass[0]};
  for (std::size_t i = 0; i + 1 < pass.size(); ++i) {
    const Vec3 start = kept.back(), move = pass[i + 1] - start;
    double along = 0;
    std::size_t resume = i;
    Vec3 end = pass[i + 1];
    for (std::size_t j = i + 2; j + 1 < pass.size() && along < longest; ++j) {
      along += Distance(line[j - 1].tip, line[j].tip);
      const Vec3 later = pass[j + 1] - pass[j];
      const double s = CrossXY(pass[j] - start, later) / CrossXY(move, later);
      const double t = CrossXY(pass[j] - start, move) / CrossXY(move, later);
      if (!(s > 0 && s <= 1 && t >= 0 && t <= 1) || std::abs(CrossXY(move, later)) < Square(kPointTolerance)) continue;
      end = start + move * s;
      resume = j - 1;
    }
    kept.push_back(end);
    i = resume;
  }
  return kept;
}

// The way of the tool over the part, from one edge of a strip to the other.
Status LayAcross(const Vec3 &from, const Vec3 &to, PathRun &run, std::vector<Ruler> &ways) {
  std::vector<ToolPosition> positions;
  QX_TRY(path_ProjectLine(from, to, run.projector, positions));
  std::vector<Vec3> way{from};
  std::optional<double> last;
  for (const ToolPosition &position : positions) {
    if (!position.valid) continue;
    const double steepest = kSteepestRise * DistanceXY(way.back(), position.tip);
    const double rise = std::clamp(position.tip.z - last.value_or(position.tip.z), -steepest, steepest);
    way.push_back(InXY(position.tip) + kAxisZ * (way.back().z + rise));
    last = position.tip.z;
  }
  way.push_back(InXY(to) + kAxisZ * way.back().z);
  ways.emplace_back(*trace_MakePolyline(way));
  return Status::Ok;
}

// Plans the passes along a valley, from the right edge of its strip to the left one. They are spread evenly over the
// surface: seen from above, passes on a slope lie closer.
Status PlanStrip(const ValleyLine &line, PathRun &run, PlannedPasses &passes) {
  std::vector<Ruler> ways;
  double width = 0, longest = 0;
  for (const ValleyPoint &point : line) {
    const Vec3 toLeft = UnitOrZero(LeftOf(point.Direction()), kPointTolerance);
    const Vec3 left = EdgeOfStrip(point, point.left, toLeft, run);
    const Vec3 right = EdgeOfStrip(point, point.right, -toLeft, run);
    QX_TRY(LayAcross(right, left, run, ways));
    width = std::max(width, Distance(left, right));
    longest = std::max(longest, ways.back().length);
  }
  int steps = 0;
  QX_TRY(guided_CountSteps(longest, run, steps));
  for (int j = 0; j <= steps; ++j) {
    std::vector<Vec3> points;
    for (const Ruler &way : ways) points.push_back(InXY(way.At(double(j) / steps)));
    points = WithoutLoops(points, line, 4 * width);
    if (CutsBackward(run)) std::ranges::reverse(points);
    passes.push_back(guided_PassThrough(points));
    trace_SimplifyTraceList(run.tolerance / 8, passes.back());
  }
  return Status::Ok;
}

// Each is marked with the number of its line.
TraceList StartsByNearness(std::span<const ValleyLine> lines) {
  TraceList starts;
  for (int i = 0; i < std::ssize(lines); ++i)
    bslist_Append(trace_MakePointNode(InXY(lines[i][0].tip)), starts)->mark = i;
  trace_ChainByNearestStart(false, starts);
  return starts;
}

Status CutStrips(PathRun &run, std::span<const ValleyLine> lines) {
  PlannedPasses all;
  for (const TraceListNode &start : StartsByNearness(lines)) {
    PlannedPasses passes;
    QX_TRY(PlanStrip(lines[start.mark], run, passes));
    guided_Alternate(run, passes);
    for (TraceList &pass : passes) path_ClipToRegions(run, all.emplace_back(std::move(pass)));
    QX_TRY(path_Poll(0, run));
  }
  return guided_Cut(run, std::move(all));
}

void KeepNear(std::span<const ValleyLine> others, double reach, double minLength, std::vector<ValleyLine> &lines) {
  std::vector<BoundingBox> places;
  for (const ValleyLine &line : others) {
    for (const ValleyPoint &point : line) places.push_back({point.tip, point.tip});
  }
  const BoxIndex index(places);
  const auto isNear = [&](const ValleyPoint &point, const ValleyPoint &) {
    BoundingBox window{point.tip, point.tip};
    bbox_ExpandBy(window, reach);
    bool near = false;
    index.ForEachOverlap(window, [&](int i) {
      near = DistanceXY(places[i].min, point.tip) <= reach;
      return !near;
    });
    return near;
  };
  valley_KeepWhere(isNear, minLength, lines);
}

// Cuts along the tool's own valleys, but only near those of the ball.
Status CutCorners(PathRun &run, double step, std::span<const ValleyLine> ofBall) {
  std::vector<ValleyLine> lines;
  path_BeginPhase(0.95, run);
  QX_TRY(path_FindValleys(run, step, 180, lines));
  KeepNear(ofBall, kCornerReach * BallRadius(run), 2 * step, lines);
  if (CutsBackward(run)) std::ranges::for_each(lines, valley_Reverse);
  path_BeginPhase(1, run);
  return valley_Cut(run, lines);
}

Status ReMachine(PathRun &run) {
  QX_TRY(path_SetStepover(run));
  const double step = valley_Step(run), thinnest = run.cut.restThickness();
  std::vector<ValleyLine> lines;
  path_BeginPhase(0.45, run);
  QX_TRY(path_FindValleys(run, step, 180, lines));
  const auto isWorthCutting = [&](const ValleyPoint &a, const ValleyPoint &b) {
    return std::min(RestAt(a, run), RestAt(b, run)) >= thinnest;
  };
  valley_KeepWhere(isWorthCutting, 2 * step, lines);
  if (lines.empty()) return Status::NoToolpath;
  QX_TRY(path_SwitchProjection(run));
  path_BeginPhase(0.65, run);
  QX_TRY(CutStrips(run, lines));
  QX_TRY(CutCorners(run, step, lines));
  return path_LinkRun(true, run);
}

}  // namespace

Status path_ValleyReMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Valley ReMachining", job, RegionNeed::Optional, toolpath, ReMachine);
}
