#include "cfiles/strategies/laying/FillArea.h"

#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/passes/patterns/traceorder.h"

namespace {

PatternValues ValuesOf(CutPattern pattern, const PathRun &run) {
  const MopCutParams &cut = run.cut;
  PatternValues values{.direction = cut.cutDirection,
                       .side = cut.cutSide,
                       .cleanup = cut.patternOption != 0 || pattern != CutPattern::Linear,  // only lines have a switch
                       .stepover = run.stepover,
                       .tolerance = run.tolerance / 2,
                       .radius = path_EffectiveRadius(run),
                       .angle = cut.cutAngle * kRadiansPerDegree};
  if (cut.cornerRounding) values.cornerRadius = cut.cornerValue1;
  return values;
}

Status MakePasses(CutPattern pattern, double reach, const PathRun &run, NestTree &regions) {
  const PatternValues values = ValuesOf(pattern, run);
  switch (pattern) {
    case CutPattern::Linear: return tahcutpat_ZigzagPattern(values, regions);
    case CutPattern::Offset: return tahcutpat_LinkedPocketPattern(values, reach, regions);
    case CutPattern::PartOffset: return tahcutpat_FacingPattern(values, regions);
    default: return Status::Ok;
  }
}

CornerRoundParams RoundingOf(const MopCutParams &cut) {
  CornerRoundParams rounding{.firstRadius = cut.cornerValue1,
                             .secondRadius = cut.cornerValue2,
                             .smallestAngle = cut.smallestRoundedAngle * kRadiansPerDegree};
  if (cut.largestRoundedAngle > 0) rounding.largestAngle = cut.largestRoundedAngle * kRadiansPerDegree;
  return rounding;
}

}  // namespace

Status path_FillArea(CutPattern pattern, double reach, const PathRun &run, NestTree &regions) {
  QX_TRY(MakePasses(pattern, reach, run, regions));
  const MopCutParams &cut = run.cut;
  return pattern_ForEachRegion(regions, [&](NestNode &region) {
    if (cut.cornerRounding && pattern != CutPattern::Offset)
      traceorder_RoundCorners(run.tolerance, RoundingOf(cut), region);
    if (cut.orderPasses && pattern != CutPattern::Linear) traceorder_CollectPasses(PassKind::Area, region);
    return Status::Ok;
  });
}

double path_EffectiveRadius(const PathRun &run) {
  return std::max(run.tool->radius - run.tool->cornerRadius, run.stepover / 2);
}
