/*
 * Settles which ways of giving a step a page offers, and where each value is stored. Describe
 * first sets how codes without an option are shown and how fields are greyed, then offers the ways
 * one by one; the base class uses that list to mark options and enable fields.
 */
#include "dialogs/groups/steps.h"

Ties<MopCutParams> Stepover::CutTies() {
  // The finishing step ties no scallop height or cut count, so those two members keep their values
  // here.
  if (ofFinishing) {
    return {{mode, &Cut::finishStepoverMode},
            {stepoverPercent, &Cut::finishStepoverPercent},
            {stepoverDistance, &Cut::finishStepoverDistance}};
  }
  return {{mode, &Cut::stepoverMode},
          {stepoverPercent, &Cut::stepoverPercent},
          {stepoverDistance, &Cut::stepoverDistance},
          {scallopHeight, &Cut::scallopHeight},
          {cutCount, &Cut::passCount}};
}

Group Stepover::Describe(const Ids &ids) {
  standIn = [shown = ids.otherwise](StepoverMode) { return shown; };
  greying = ids.greying;
  Group group{ids.title, {}, ids.pictures};
  Offer(group, ids.percent, ids.percentLabel, StepoverMode::Percent, stepoverPercent);
  Offer(group, ids.distance, tr("Distance"), StepoverMode::Distance, stepoverDistance);
  Offer(group, ids.scallop, tr("Scallop"), StepoverMode::Scallop, scallopHeight);
  Offer(group, ids.count, ids.countLabel, StepoverMode::PassCount, cutCount);
  return group;
}

Ties<MopCutParams> Stepdown::CutTies() {
  return {{mode, &Cut::stepdownMode},
          {stepdownPercent, &Cut::stepdownPercent},
          {stepdownDistance, &Cut::roughStepdown},
          {levelCount, &Cut::stepdownCount}};
}

Group Stepdown::Describe(const Ids &ids) {
  standIn = [hasCount = ids.count.option != kNoId, always = ids.reservedIsCount](StepdownMode code) {
    constexpr StepdownMode kReserved{3};
    return hasCount && (always || code > kReserved) ? std::optional(StepdownMode::Count) : std::nullopt;
  };
  greying = ids.greying;
  Group group{tr("Stepdown Control (dZ)"), {}, ids.pictures};
  Offer(group, ids.percent, tr("% Tool Diameter"), StepdownMode::Percent, stepdownPercent);
  Offer(group, ids.distance, tr("Distance"), StepdownMode::Distance, stepdownDistance);
  Offer(group, ids.count, tr("Number of Levels"), StepdownMode::Count, levelCount);
  return group;
}
