/*
 * Finishes in levels, either over the whole part or only on its steep ground. Both ways sample a
 * height map, derive the cut levels from it, hand both to path_MakeContours and then link the run.
 * The steep way first marks slopes with the projection it starts with and then switches, so its
 * heights and levels come from the second one.
 */
#include "cfiles/mesh/geom.h"
#include "cfiles/strategies/field/CutLevels.h"
#include "cfiles/strategies/finishing/Contours.h"
#include "cfiles/strategies/finishing/Finishing.h"

namespace {

// Depends on the projection in use, so the steep way gets its step anew after switching.
double FieldStep(const PathRun &run) {
  return path_ChooseFieldStep(run, run.job.samplingStep, run.projection().geom->box);
}

// The margin of two steps makes the field reach beyond the part, as path_MakeContours requires. A
// step of 0.5 asks for a margin of 1.
Status SampleLevels(PathRun &run, HeightMap &field, std::vector<double> &heights) {
  const double step = FieldStep(run);
  QX_TRY(path_SampleField(kMapHeights, run.projection(), path_BoxWithinReach(run.projection(), 2 * step), step, field));
  return path_ComputeCutLevels(run, field.box.zMax, run.projection().geom->box.min.z, &field, heights);
}

Status FinishInLevels(PathRun &run) {
  const bool fills = run.cut.optimizeBetweenLevels;
  if (fills) QX_TRY(path_SetStepover(run));
  HeightMap field;
  std::vector<double> heights;
  QX_TRY(SampleLevels(run, field, heights));
  // With filling, the contours take the bar to 0.4 and the offset passes take the rest.
  path_BeginPhase(fills ? 0.4 : 1, run);
  QX_TRY(path_MakeContours(run, field, heights, nullptr));
  path_BeginPhase(1, run);
  if (fills) QX_TRY(path_FillBetweenLevels(run, field, heights));
  return path_LinkRun(false, run);  // the contours have made their own direct links
}

// Whether the shank holds the tool up over steep ground. Contours there run so far from the walls that they miss the
// steep ground.
bool IsHeldUpOnSlope(const HeightMap &field, const SlopeMarks &steep, double lowestLevel) {
  for (int i = 0; i < field.nx; ++i) {
    for (int j = 0; j < field.ny; ++j) {
      const bool isHeldUp = field.cellFlags[field.IndexOf({i, j})] & kCellHeldUp;
      // The marks were made on a grid of their own, so they are looked up by point and not by node
      // index.
      if (isHeldUp && field.Height({i, j}) > lowestLevel && steep.Has(field.Point({i, j}))) return true;
    }
  }
  return false;
}

Status FinishSteepInLevels(PathRun &run) {
  // The angle between the normal and the vertical: 0 for level ground, 90 for a wall, above 90
  // where the face looks down.
  const SlopeMeasure slope = [](const Vec3 &normal) {
    return std::atan2(LengthXY(normal), normal.z) * kDegreesPerRadian;
  };
  std::vector<SlopeMarks> marks;
  path_BeginPhase(0.5, run);
  // Must come before the switch, since the slopes are measured with the first projection. One
  // measure goes in, so marks[0] is the one used below.
  QX_TRY(path_MarkSlopes(run, FieldStep(run), path_BoxWithinReach(run.projection(), 0), {&slope, 1}, run.cut.steepAngle,
                         marks));
  QX_TRY(path_SwitchProjection(run));
  HeightMap field;
  std::vector<double> heights;
  QX_TRY(SampleLevels(run, field, heights));
  // The last height is the lowest. With -20 there and a tolerance of 0.01, nodes at -19.99 or
  // below don't count as held up.
  run.heldOffByShank = !heights.empty() && IsHeldUpOnSlope(field, marks[0], heights.back() + run.tolerance);
  path_BeginPhase(1, run);
  QX_TRY(path_MakeContours(run, field, heights, &marks[0]));
  return path_LinkRun(false, run);
}

}  // namespace

Status path_HorizontalFinishing(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Horizontal Finishing", job, RegionNeed::Optional, toolpath, FinishInLevels);
}

Status path_HorizontalHillMachining(const PathJob &job, ClsToolpath &toolpath) {
  MopCutParams cut = job.cut;
  cut.useGivenZ = cut.useBottomZ = cut.clearFlats() = 0;  // they belong to an operation that shares the block
  PathJob own{job.projection, cut, job.entryExit, job.clearance, job.regions, job.tool, job.stock};
  // These fields are not among the braces above and are copied one by one; a field added to
  // PathJob must be carried over here too.
  std::tie(own.samplingStep, own.roughStep, own.standing) = std::tie(job.samplingStep, job.roughStep, job.standing);
  std::tie(own.findStandingPoints, own.block) = std::tie(job.findStandingPoints, job.block);
  return path_Run("Horizontal Hill Machining", own, RegionNeed::Optional, toolpath, FinishSteepInLevels);
}
