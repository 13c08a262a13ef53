/*
 * Lets the user set the step down, the height range and the level order for horizontal roughing.
 * The ties move these between the block and the members, filling open heights from the part, so
 * the part has to be set before loading. The description builds the three groups, and
 * UpdateControls then greys the fields that the current choices do not use.
 */
#include "dialogs/roughing/CCutLevels.h"

#include <cfloat>

Ties<MopCutParams> CCutLevels::CutTies() {
  // A top of DBL_MAX is an open one and loads as the top of the part, for example 25. Saving
  // writes the number shown, so the mark is replaced by 25. The bottom works likewise with
  // -DBL_MAX.
  const Tie<Cut> top{[this](const Cut &cut) { topZ = cut.givenZ == DBL_MAX ? part.max.z : cut.givenZ; },
                     [this](Cut &cut) { cut.givenZ = topZ; }};
  const Tie<Cut> bottom{[this](const Cut &cut) { bottomZ = cut.bottomZ == -DBL_MAX ? part.min.z : cut.bottomZ; },
                        [this](Cut &cut) { cut.bottomZ = bottomZ; }};
  return {{stepdownMode, &Cut::stepdownMode},
          {stepdownPercent, &Cut::finishStepdown},
          {stepdownDistance, &Cut::roughStepdown},
          {levelCount, &Cut::stepdownCount},
          {topOn, &Cut::useGivenZ},
          top,
          {bottomOn, &Cut::useBottomZ},
          bottom,
          {clearFlats, &Cut::cutAtRegionHeights},
          {levelOrdering, &Cut::regionFirst}};
}

Dialog CCutLevels::Describe() {
  const Group ordering{
      tr("Cut Levels Ordering"),
      {{Option(1048, tr("Level First"), levelOrdering, 0)},
       {Option(1049, tr("Depth First"), levelOrdering, 1).AlsoWhile([this] { return levelOrdering; })}},
      {Picture(1139)}};
  return {.columns = {{StepdownGroup(), HeightsGroup(), ordering}}, .clicksReportRefusals = true};
}

Group CCutLevels::StepdownGroup() {
  const auto byCount = [this] { return StepsByCount(); };
  return {tr("Stepdown Control (dZ)"),
          {{Option(1071, tr("% Tool Diameter"), stepdownMode, StepdownMode::Percent),
            Number(1073, stepdownPercent).PositiveSpin(1140, 1)},
           {Option(1070, tr("Distance"), stepdownMode, StepdownMode::Distance),
            Number(1074, stepdownDistance).PositiveSpin(1435, 0.1)},
           {Option(1072, tr("Number of Levels"), stepdownMode, StepdownMode::Count).AlsoWhile(byCount),
            Number(1058, levelCount).PositiveSpin(1436, 1)}},
          {Picture(1137, 218)}};
}

Group CCutLevels::HeightsGroup() {
  // Returning the old value refuses the step. Going up is allowed while the top is on, even from
  // below the bottom; going down must end above it. With the bottom at 0, a top of 0.1 does not
  // step down to 0.
  const Bound aboveBottom = [this](double before, double after) {
    return topOn && (after > before || after > bottomZ) ? after : before;
  };
  // The mirror image: down is free while the bottom is on, and up must end below the top.
  const Bound belowTop = [this](double before, double after) {
    return bottomOn && (after < before || after < topZ) ? after : before;
  };
  return {tr("Cut Levels"),
          {{Check(1131, tr("Top (T)"), topOn).AnyCode(), Number(1077, topZ).Spin(1135, zStep, aboveBottom)},
           {Check(1132, tr("Bottom (B)"), bottomOn).AnyCode(), Number(1079, bottomZ).Spin(1136, zStep, belowTop)},
           {Check(1130, tr("Clear Flats (F)"), clearFlats)}},
          {Picture(1138, 219)}};
}

void CCutLevels::UpdateControls() {
  const bool byPercent = stepdownMode == StepdownMode::Percent, byDistance = stepdownMode == StepdownMode::Distance;
  // With a reserved mode none of the three fields belongs to the choice, so their state is left as
  // it is.
  if (byPercent || byDistance || StepsByCount()) {
    Enable(1073, byPercent);
    Enable(1074, byDistance);
    Enable(1058, StepsByCount());
  }
  Enable(1077, topOn);
  Enable(1079, bottomOn);
  SetPicture(1139, levelOrdering ? 273 : 274);
}

// Codes above 3 count as a number of levels, just like Count. StepdownGroup uses this too, so that
// the marked button and the enabled field agree.
bool CCutLevels::StepsByCount() const {
  constexpr StepdownMode kLastReserved{3};
  return stepdownMode == StepdownMode::Count || stepdownMode > kLastReserved;
}
