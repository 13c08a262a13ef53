#include "cfiles/base/host/appsup.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/ParallelLines.h"
#include "cfiles/strategies/roughing/Roughing.h"
#include "cfiles/toolpath/clsbuild.h"

namespace {

constexpr double kMostPoints = 5e6;

// The heights are those of the tool's tip.
struct PlungePoint {
  Vec3 place;
  int number = 0;          // on its line
  double top = -DBL_MAX;   // of the material
  double work = -DBL_MAX;  // the same for the flutes alone
  double way = -DBL_MAX;   // the highest material from the point before it on the line
  double target = 0;

  Vec3 At(double height) const { return {place.x, place.y, height}; }
};

// The points that have work, in the order of cutting.
struct PlungeLine {
  Vec3 start, end;
  std::vector<PlungePoint> points;
};

int CountSteps(const PlungeLine &line, double stepover) {
  return static_cast<int>(
      std::clamp(std::ceil(DistanceXY(line.start, line.end) / stepover - kPointTolerance), 1.0, kMostPoints));
}

Status MakeLines(PathRun &run, std::vector<PlungeLine> &lines) {
  path_DefaultRegionTo(run.job.stock, run);
  double points = 0;
  for (const NestNode &region : run.regions) {
    std::vector<TraceList> rows;
    QX_TRY(path_MakeParallelLines(run, run.cut.cutAngle, region, rows));
    for (const TraceList &row : rows) {
      for (const TraceListNode &piece : row) {
        lines.push_back({trace_FirstPosition(*piece.trace), trace_LastPosition(*piece.trace)});
        points += CountSteps(lines.back(), run.stepover);
      }
    }
  }
  return points < kMostPoints ? Status::Ok : Status::BadStepover;
}

Status FindMaterial(double stepover, LineProjector &onStock, PlungeLine &line) {
  const int steps = CountSteps(line, stepover);
  Vec3 before = line.start;
  for (int i = 0; i <= steps; ++i) {
    if (appsup_CheckAbort()) return Status::Aborted;
    PlungePoint point{Lerp(line.start, line.end, double(i) / steps), i};
    QX_TRY(passlink_MaxHeightAlongLine(before, point.place, onStock, point.way));
    const ToolPosition rest = proj_PositionAt(onStock, InXY(point.place));
    QX_TRY(passlink_RaiseOverBend(std::exchange(before, point.place), point.place, onStock, point.way));
    point.top = rest.tip.z;
    point.work = rest.tip.z - rest.heldUp;
    if (rest.valid) line.points.push_back(point);
  }
  return Status::Ok;
}

Status FindTargets(PathRun &run, PlungeLine &line) {
  if (line.points.empty()) return Status::Ok;
  const double bottom = run.cut.useBottomZ ? run.cut.bottomZ : run.projection().geom->box.min.z;
  QX_TRY(path_PrepareLine(line.start, line.end, run.projector));
  for (PlungePoint &point : line.points) {
    point.target = path_TipNotBelow(bottom, proj_PositionAt(run.projector, InXY(point.place))).z;
  }
  std::erase_if(line.points, [&](const PlungePoint &point) { return point.work - point.target <= 2 * run.tolerance; });
  return Status::Ok;
}

class PlungeWriter {
 public:
  explicit PlungeWriter(PathRun &pathRun) : run(pathRun) {}

  Status Write(const PlungeLine &line) {
    for (const PlungePoint &point : line.points) {
      double height = run.transferHeight;
      const bool follows = &point != line.points.data() && point.number == last->number + 1;
      // Any other link may cross any of the stock, also between the lines and outside the regions.
      const double material = follows ? point.way : run.job.stock.max.z;
      if (last && run.entryExit.linkMode == LinkMode::Skim) QX_TRY(Skim(point, material, height));
      Retract(height);
      Plunge(point, height);
    }
    return Status::Ok;
  }

  // Through the hole that it has made.
  void Retract(double height) {
    if (last) cls_AddLinkGoto(FeedClass::Transfer, last->At(height), run.toolpath);
  }

 private:
  // Finds the height at which the tool skims to the next point. It must clear the part, too, for the allowance may
  // stand above the stock.
  Status Skim(const PlungePoint &point, double material, double &height) {
    double part = 0;
    QX_TRY(passlink_MaxHeightAlongLine(last->place, point.place, run.projector, part));
    QX_TRY(passlink_RaiseOverBend(last->place, point.place, run.projector, part));
    height = std::min(std::max(material, part) + run.linkClearance, run.transferHeight);
    return Status::Ok;
  }

  void Plunge(const PlungePoint &point, double height) {
    const double feedFrom = point.top + std::max(run.entryExit.approachDistance(), run.linkClearance);
    cls_AddLinkGoto(FeedClass::Transfer, point.At(height), run.toolpath);
    if (feedFrom < height) cls_AddLinkGoto(FeedClass::Transfer, point.At(feedFrom), run.toolpath);
    cls_AddLinkGoto(FeedClass::Plunge, point.At(point.target), run.toolpath);
    last = &point;
  }

  PathRun &run;
  const PlungePoint *last = nullptr;
};

// Calls `visit` for each line, and fills the progress bar up to this share.
Status ForEachLine(double share, std::vector<PlungeLine> &lines, PathRun &run,
                   const std::function<Status(PlungeLine &)> &visit) {
  path_BeginPhase(share, run);
  for (std::size_t i = 0; i < lines.size(); ++i) {
    QX_TRY(path_Poll(double(i) / lines.size(), run));
    QX_TRY(visit(lines[i]));
  }
  return Status::Ok;
}

}  // namespace

Status path_PlungeRoughing(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Plunge Roughing", job, RegionNeed::Optional, toolpath, [&](PathRun &run) {
    QX_TRY(path_RequireStock(job));
    QX_TRY(path_SetStepover(run));
    std::vector<PlungeLine> lines;
    QX_TRY(MakeLines(run, lines));

    // All of the stock first: it may lie on the part's meshes, which hold the offsets of one tool at a time.
    Owned<LineProjector> onStock;
    QX_TRY(passlink_CreateProjector(*job.stockProjection, onStock));
    QX_TRY(ForEachLine(0.4, lines, run, [&](PlungeLine &line) { return FindMaterial(run.stepover, *onStock, line); }));
    QX_TRY(proj_Refresh(run.projection()));
    QX_TRY(ForEachLine(0.6, lines, run, [&](PlungeLine &line) { return FindTargets(run, line); }));

    PlungeWriter writer(run);
    QX_TRY(ForEachLine(1, lines, run, [&](PlungeLine &line) { return writer.Write(line); }));
    writer.Retract(run.transferHeight);
    return Status::Ok;
  });
}
