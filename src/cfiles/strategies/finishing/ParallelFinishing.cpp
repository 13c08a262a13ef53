#include "cfiles/curves/cv.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/strategies/field/SlopeMarks.h"
#include "cfiles/strategies/finishing/Finishing.h"
#include "cfiles/strategies/laying/ParallelLines.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/Pieces.h"

namespace {

struct Hatch {
  double angle = 0;
  std::optional<double> lowestZ;
  const SlopeMarks *marks = nullptr;  // with them, only what they mark is cut
};

// Cuts the lines in all regions. This fills the phase of the progress bar.
Status CutLines(const Hatch &hatch, PathRun &run) {
  const int regionCount = bslist_Count(run.regions);
  int regionsDone = 0;
  for (const NestNode &region : run.regions) {
    std::vector<TraceList> lines;
    QX_TRY(path_MakeParallelLines(run, hatch.angle, region, lines));
    for (std::size_t i = 0; i < lines.size(); ++i) {
      QX_TRY(path_Poll((regionsDone + double(i) / lines.size()) / regionCount, run));
      QX_TRY(path_LayPass({run, hatch.lowestZ}, std::exchange(lines[i], {}), lines[i]));
      if (hatch.marks) path_SplitByMarks(*hatch.marks, 2 * run.radius, lines[i]);
    }
    QX_TRY(path_WritePieces(run, path_OrderPieces(path_DirectionAt(hatch.angle), std::move(lines))));
    ++regionsDone;
  }
  return Status::Ok;
}

Status Prepare(PathRun &run) {
  path_DefaultRegionTo(run.projection().geom->box, run);
  return path_SetStepover(run);
}

// The slope that the part has in a direction.
SlopeMeasure SlopeAlong(const Vec3 &direction) {
  return [=](const Vec3 &normal) { return std::atan2(std::abs(Dot(normal, direction)), normal.z) * kDegreesPerRadian; };
}

// Marks steep ground for two sets of lines. The first marks are for lines across the earlier ones. The second, if asked
// for, are for lines along the earlier ones, where the ground is steep only in that direction.
Status MarkHills(PathRun &run, std::vector<SlopeMarks> &marks) {
  const Vec3 along = path_DirectionAt(run.cut.cutAngle);
  std::vector<SlopeMeasure> measures{SlopeAlong(LeftOf(along))};
  if (run.cut.steepOption == SteepOption::BothDirections) measures.push_back(SlopeAlong(along));
  const BoundingBox box = path_BoxWithinReach(run.projection(), 0);
  QX_TRY(path_MarkSlopes(run, path_ChooseFieldStep(run, run.job.samplingStep, box), box, measures, run.cut.steepAngle,
                         marks));
  for (std::size_t cell = 0; marks.size() > 1 && cell < marks[0].cells.size(); ++cell) {
    if (marks[0].cells[cell]) marks[1].cells[cell] = false;
  }
  return Status::Ok;
}

}  // namespace

Status path_ParallelFinishing(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Parallel Finishing", job, RegionNeed::Optional, toolpath, [](PathRun &run) {
    QX_TRY(Prepare(run));
    Hatch hatch{run.cut.cutAngle};
    if (run.cut.useBottomZ) hatch.lowestZ = run.cut.bottomZ;
    QX_TRY(CutLines(hatch, run));
    return path_LinkRun(true, run);
  });
}

Status path_ParallelHillMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Parallel Hill Machining", job, RegionNeed::Optional, toolpath, [](PathRun &run) {
    QX_TRY(Prepare(run));
    std::vector<SlopeMarks> marks;
    path_BeginPhase(0.6, run);
    QX_TRY(MarkHills(run, marks));
    QX_TRY(path_SwitchProjection(run));
    path_BeginPhase(marks.size() > 1 ? 0.8 : 1, run);
    QX_TRY(CutLines({.angle = run.cut.cutAngle + 90, .marks = &marks[0]}, run));
    path_BeginPhase(1, run);
    if (marks.size() > 1) QX_TRY(CutLines({.angle = run.cut.cutAngle, .marks = &marks[1]}, run));
    return path_LinkRun(true, run);
  });
}
