#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/strategies/field/CutLevels.h"
#include "cfiles/strategies/rotary/RotaryPieces.h"
#include "cfiles/toolpath/clsbuild.h"

namespace {

constexpr double kFullTurn = 360;

// The angle 0 is the top of the part.
struct Place {
  double station = 0, angle = 0;
};

struct Pass {
  Place from, to;
};

bool IsSet(double value) { return std::abs(value) < DBL_MAX; }

Status RefuseExtent(const char *reason) {
  remarks_Add({0, reason});
  return Status::NoToolpath;
}

// The diagonal of what is to be covered, from where the first pass starts. The block keeps the two angles and the two
// stations in fields that are named for other operations.
Status ComputeExtent(const RotaryJob &job, Pass &extent) {
  const double start = job.cut.startAngle(), givenEnd = job.cut.endAngle();
  if (!(std::abs(start) <= kFullTurn && std::abs(givenEnd) <= kFullTurn)) return Status::BadAngleRange;
  const double end = givenEnd > start ? givenEnd : givenEnd + kFullTurn;
  if (!(end > start) || end - start > kFullTurn + kPointTolerance) return Status::BadSweepAngle;

  double low = IsSet(job.cut.lowLimit()) ? job.cut.lowLimit() : job.axis.StationOf(job.boxes.part.min);
  double high = IsSet(job.cut.highLimit()) ? job.cut.highLimit() : job.axis.StationOf(job.boxes.part.max);
  if (!(low < high)) return RefuseExtent("High Value must be above Low Value.");
  if (job.cut.cutSide != CutSide::Bottom) std::swap(low, high);
  extent = {{low, start * kRadiansPerDegree}, {high, end * kRadiansPerDegree}};
  return Status::Ok;
}

// Computes the heights of the layers above the finished surface, the highest first.
Status ComputeLayers(const PathRun &run, ElemArray<double> &heights) {
  const MopCutParams &cut = run.cut;
  const double bottom = cut.useBottomZ && IsSet(cut.bottomZ) ? cut.bottomZ : 0;
  if (!cut.useGivenZ || !IsSet(cut.givenZ)) {
    array_Append(bottom, heights);
    return Status::Ok;
  }
  if (!(cut.givenZ > bottom + kPointTolerance)) return Status::BadZLevels;
  double step = 0;
  QX_TRY(path_ComputeStepdown(cut, *run.tool, cut.givenZ - bottom, step));
  return tah_ComputeStepHeights(cut.givenZ, bottom, step, {}, heights);
}

Status PlanPasses(const Pass &extent, double partRadius, const PathRun &run, std::vector<Pass> &passes) {
  const auto &[first, last] = extent;
  const bool rings = run.cut.rotaryCut() == RotaryCut::AcrossAxis;
  const double sweep = last.angle - first.angle;
  const double width = rings ? std::abs(last.station - first.station) : sweep * partRadius;
  int steps = 0;
  if (tah_CountSteps(width, run.stepover, steps) != Status::Ok) return Status::BadStepover;
  steps = std::max(steps, 1);
  const bool lastIsFirst = !rings && sweep > kTwoPi - kPointTolerance;
  for (int i = 0; i < (lastIsFirst ? steps : steps + 1); ++i) {
    Pass pass = extent;
    if (rings) {
      pass.from.station = pass.to.station = std::lerp(first.station, last.station, double(i) / steps);
    } else {
      pass.from.angle = pass.to.angle = first.angle + sweep * i / steps;
    }
    if (!run.cut.zigOnly() && i % 2 == 1) std::swap(pass.from, pass.to);
    passes.push_back(pass);
  }
  return Status::Ok;
}

std::vector<Vec3> PointsOf(const Pass &pass, double radius, const RotaryAxis &axis) {
  const double turn = pass.to.angle - pass.from.angle;
  const double steps = std::max(std::ceil((std::abs(turn) - kZeroTolerance) / kRotaryPlanStep), 1.0);
  std::vector<Vec3> points;
  for (int i = 0; i <= steps; ++i) {
    const Vec3 foot = axis.point + axis.direction * std::lerp(pass.from.station, pass.to.station, i / steps);
    points.push_back(foot + Path4_Turned(kAxisZ, pass.from.angle + turn * i / steps, axis) * radius);
  }
  return points;
}

// Lays the passes onto the part. When they run to and fro, the way from one to the next is laid like a pass, so the
// tool stays on the part.
Status LayPasses(std::span<const Pass> passes, const RotaryJob &job, RotaryLayer &layer) {
  const auto lay = [&](const Pass &pass) { return layer.Lay(PointsOf(pass, layer.PlanRadius(), job.axis)); };
  for (std::size_t i = 0; i < passes.size(); ++i) {
    QX_TRY(lay(passes[i]));
    if (job.cut.zigOnly() || i + 1 == passes.size()) {
      layer.EndPiece();
    } else {
      QX_TRY(lay({passes[i].to, passes[i + 1].from}));
    }
    ProgressBar_StepIt();
  }
  return Status::Ok;
}

// How far the stock stands above a tip, on any side of the tool.
double StandingAbove(const RotaryPose &pose, const BoundingBox &stock) {
  if (!bbox_IsValid(stock)) return 0;
  const auto &[tip, up] = pose;
  const Vec3 corner{(up.x > 0 ? stock.max : stock.min).x, (up.y > 0 ? stock.max : stock.min).y,
                    (up.z > 0 ? stock.max : stock.min).z};
  return std::max(Dot(corner - tip, up), 0.0);
}

// Writes the pieces at the height of each layer. This is safe, for a tool that is moved outward along its own axis
// never meets the part. The plunge feed ends above the stock, or above what the layer before has left.
Status WriteLayers(std::span<const RotaryPiece> pieces, std::span<const double> heights, const BoundingBox &stock,
                   const RotaryLinks &links, ClsToolpath &toolpath) {
  for (std::size_t layer = 0; layer < heights.size(); ++layer) {
    const double height = heights[layer];
    cls_AddMotionType(MotionCode::ZLevel, toolpath);
    for (const RotaryPiece &piece : pieces) {
      if (appsup_CheckAbort()) return Status::Aborted;
      const RotaryPose start = piece.front().Raised(height);
      RotaryLinks way = links;
      way.engageLength += layer == 0 ? StandingAbove(start, stock) : heights[layer - 1] - height;
      Path4_LinkTo(way, start, toolpath);
      Path4_WriteCuts(piece, height, toolpath);
    }
  }
  Path4_LinkTo(links, std::nullopt, toolpath);
  return Status::Ok;
}

Status Finish(const RotaryJob &job, PathRun &run) {
  QX_TRY(path_BeginRun(RegionNeed::Optional, run));
  QX_TRY(path_SetStepover(run));
  Pass extent;
  QX_TRY(ComputeExtent(job, extent));
  ElemArray<double> heights;
  QX_TRY(ComputeLayers(run, heights));

  const double partRadius = Path4_RadiusOf(*run.projection().geom, job.axis);
  const double highestTip = partRadius + std::max(run.allowance + heights[0], 0.0);
  RotaryLinks links{.axis = job.axis, .engageLength = job.entryExit.approachDistance()};
  QX_TRY(Path4_ComputeClearanceRadius(job, highestTip, run.radius, links.clearanceRadius));
  std::vector<Pass> passes;
  QX_TRY(PlanPasses(extent, partRadius, run, passes));

  ProgressBar_SetRange(0, static_cast<int>(passes.size()));
  RotaryLayer layer(job.axis, run.projection());
  QX_TRY(LayPasses(passes, job, layer));
  if (layer.pieces.empty()) {
    return RefuseExtent("There is nothing of the part between Low Value and High Value at these angles.");
  }
  return WriteLayers(layer.pieces, heights, job.boxes.stock, links, run.toolpath);
}

}  // namespace

Status Path4_ParallelFinishing(const RotaryJob &job, Owned<Projection> &projection, ClsToolpath &toolpath) {
  return path_RunDriver({"4thAxis Parallel Finishing"}, toolpath, [&] {
    const Progress progress("4th Axis Parallel Finishing", 1);
    const TraceList noRegions;
    const PathJob onPart{projection, job.cut, job.entryExit, job.clearance, noRegions};
    PathRun run{.job = onPart, .toolpath = toolpath};
    return Finish(job, run);
  });
}
