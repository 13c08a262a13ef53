/*
 * Makes spiral or radial passes in the regions and cuts them through the shared guided steps.
 * Either driver settles the count or the step-over first, because ValuesOf copies the step-over
 * out of the run. The pattern makers get the regions to fill, and CutPassLists then gathers their
 * lists, cuts them and links the run.
 */
#include "cfiles/passes/patterns/tar.h"
#include "cfiles/passes/patterns/tas.h"
#include "cfiles/strategies/field/Field.h"
#include "cfiles/strategies/finishing/guided/Guided.h"
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"

namespace {

PatternValues ValuesOf(const PathRun &run) {
  return {
      .direction = run.cut.cutDirection, .side = run.cut.cutSide, .stepover = run.stepover, .tolerance = run.tolerance};
}

Status CutPassLists(PathRun &run) {
  PlannedPasses passes;
  for (NestNode &region : run.regions) {
    // Each list becomes one pass, and the passes of a region stay together, so one region is cut
    // before the next.
    for (TraceListHolder &list : region.passLists) passes.push_back(std::move(list.traces));
  }
  QX_TRY(guided_Cut(run, std::move(passes)));
  return path_LinkRun(true, run);
}

}  // namespace

Status path_SpiralMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Spiral Machining", job, RegionNeed::Boundary, toolpath, [](PathRun &run) {
    int turns = 0;
    // A count of 0 tells the pattern maker that the step-over decides.
    QX_TRY(guided_CountOrStepover(run, turns));
    PatternValues values = ValuesOf(run);
    values.reach = path_BoxWithinReach(run.projection(), 0);
    QX_TRY(tas_MakeSpiralPasses(values, 0, turns, run.regions));
    return CutPassLists(run);
  });
}

Status path_RadialMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Radial Machining", job, RegionNeed::Boundary, toolpath, [](PathRun &run) {
    int spokes = 0;
    QX_TRY(guided_CountOrStepover(run, spokes));
    // The choice of one-way passes goes to the pattern maker, since CutPassLists doesn't alternate
    // them.
    QX_TRY(tar_MakeRadialPasses(ValuesOf(run), 0, run.cut.zigOnly(), spokes, run.regions));
    return CutPassLists(run);
  });
}
