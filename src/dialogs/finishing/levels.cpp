/*
 * Builds the pages of two finishing operations out of shared sections and a few values of their
 * own. A page ties its own values to the Cut or EntryExit block and lays out its controls in
 * Describe. The sections it holds as members register with it when they are constructed, and bring
 * their own ties and greying. The two functions at the end put the pages into a PageSet, and both
 * sets share the engage/retract page.
 */
#include "dialogs/groups/levels.h"

#include "dialogs/PageSet.h"
#include "dialogs/finishing/finishing.h"
#include "dialogs/groups/leads.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/pictures/leads.h"
#include "dialogs/pictures/surfaces.h"

namespace {

// The picture is looked up from the current cutDirection at each call of the lambda. The lambda
// holds direction by reference, so the section must outlive the use of the returned group.
Group LevelDirectionGroup(Direction &direction, int pictureId) {
  const auto picture = [&direction] { return kWallDirectionPictures.NumberOf(direction.cutDirection); };
  return direction.Describe({1000, 1001, 1002, Direction::Wording::Short}, {Picture(pictureId, picture)});
}

class CHfinishParamsDlg : public OperationPage {
 public:
  CHfinishParamsDlg() : OperationPage(tr("Cut Parameters")) {}

 private:
  Dialog Describe() override {
    // Ids count within one page: 1069 belongs to the tolerances here, to a number on the
    // engage/retract page and to the direction picture on the hill page.
    return {{{tolerances.Describe(1069, tolerances.Mean()), LevelDirectionGroup(direction, 1068)}}};
  }

  Tolerances tolerances{*this};
  Direction direction{*this};
};

class CHfinishCutLeves : public OperationPage {
 public:
  CHfinishCutLeves() : OperationPage(tr("Cut Levels")) {}

 private:
  Ties<Cut> CutTies() override {
    // The two switches go to separate flags of the block, so one end of the range can be limited
    // without the other.
    return {Switch(range.topOn, &Cut::useGivenZ), Switch(range.bottomOn, &Cut::useBottomZ)};
  }

  Dialog Describe() override {
    const Group step = stepdown.Describe({.percent = {1071, 1073}, .distance = {1070, 1074}, .count = {1072, 1058}});
    return {.columns = {{step, range.Describe()}}, .clicksReportRefusals = true};
  }

  Stepdown stepdown{*this};
  LevelRange range{*this};
};

// Passes that clear the shallow ground between two levels.
class CHFinishOptimize : public OperationPage {
 public:
  CHFinishOptimize() : OperationPage(tr("Optimized Machining")) {
    // The conditions are asked anew at each update, so they follow the check box. They bear on
    // greying alone: the ties that Ramp returns do not look at them.
    stepover.OnlyWhile([this] { return optimizeBetweenLevels; });
    ramp.OnlyWhile([this] { return optimizeBetweenLevels; });
  }

 private:
  Ties<Cut> CutTies() override { return {{optimizeBetweenLevels, &Cut::optimizeBetweenLevels}}; }

  Dialog Describe() override {
    const Group use{{}, {{Check(1488, tr("Optimized XY machining between levels"), optimizeBetweenLevels)}}};
    const Group step = stepover.Describe(
        {.distance = {1066, 1063, {1435, scene.LengthStep()}}, .scallop = {1453, 1455, {1436, scene.LengthStep()}}});
    return {{{use, step, ramp.Describe(tr("Engage/Retract for Optimized Cuts "), 1048)}}};
  }

  std::int32_t optimizeBetweenLevels = 0;
  Stepover stepover{*this};
  Ramp ramp{*this};
};

// One choice serves both ends of every pass.
class CHfinishEngRet : public OperationPage {
 public:
  CHfinishEngRet() : OperationPage(tr("Engage/Retract")) {}

 private:
  // Four of the ties name a field for each end, so a linear extension of 5 goes to both
  // engageSideLineLength and retractSideLineLength. The page has no way to show two ends that
  // differ.
  Ties<EntryExit> EntryExitTies() override {
    return {{engageRetractKind, &EntryExit::engageKind, &EntryExit::retractKind},
            {verticalApproach, &EntryExit::approachDistance, &EntryExit::departureDistance},
            {linearExtension, &EntryExit::engageSideLineLength, &EntryExit::retractSideLineLength},
            {radialExtension, &EntryExit::engageSideArcRadius, &EntryExit::retractSideArcRadius},
            {applyAtEachLevel, &EntryExit::leadsOnEveryLevel}};
  }

  Dialog Describe() override {
    const Bound bound = EachWay(BelowZeroTo(0.1));
    const Group leads{tr("Engage/Retract "),
                      {{Option(1064, tr("Vertical Approach(D)"), engageRetractKind, LeadKind::VerticalApproach),
                        Number(1069, verticalApproach).Spin(1475, 0.1, bound)},
                       {Option(1125, tr("Linear Extension (L)"), engageRetractKind, LeadKind::Line),
                        Number(1126, linearExtension).Spin(1476, 0.1, bound)},
                       {Option(1066, tr("Radial Extension (R)"), engageRetractKind, LeadKind::Arc),
                        Number(117, radialExtension).Spin(1477, 0.1, bound)},
                       {Check(1489, tr("Apply Engage/Retract at each level"), applyAtEachLevel)}},
                      {Picture(1048, [this] { return kWallLeadPictures.NumberOf(engageRetractKind); })}};
    // With Greying::Nothing, Section::Enable touches no control, so the skim clearance is not
    // greyed here when the transfer changes.
    return {{{leads, links.Describe({.greying = Greying::Nothing})}}};
  }

  // A kind without a picture is one that the page cannot place, so all three distances stay open.
  // Otherwise just the distance of the chosen kind is open: LeadKind::Line leaves the linear
  // extension and greys the other two.
  void UpdateControls() override {
    const bool unknown = kWallLeadPictures.NumberOf(engageRetractKind) == kNoPicture;
    Enable(verticalApproach, unknown || engageRetractKind == LeadKind::VerticalApproach);
    Enable(linearExtension, unknown || engageRetractKind == LeadKind::Line);
    Enable(radialExtension, unknown || engageRetractKind == LeadKind::Arc);
  }

  LeadKind engageRetractKind = LeadKind::VerticalApproach;
  double verticalApproach = 0, linearExtension = 0, radialExtension = 0;
  std::int32_t applyAtEachLevel = 0;
  CutTransfer links{*this};
};

// Puts tolerances, direction and step down on one page and adds a steepness limit. That angle is
// the only value the page ties itself; the others belong to the sections.
class CHfinishHillParamsDlg : public OperationPage {
 public:
  CHfinishHillParamsDlg() : OperationPage(tr("Cut Parameters")) {}

 private:
  Ties<Cut> CutTies() override { return {{steepAngle, &Cut::steepAngle}}; }

  Dialog Describe() override {
    // An angle of 90 is an upright wall, the steepest that the limit can usefully name. The bound
    // is handed to the arrows, which move by 1.
    const Bound upToUpright = EachWay(BelowZeroTo(1), UpTo(90, NoBound()));
    const Group region{tr("Region Control "),
                       {{Note(tr("Machine Regions Steeper than"))},
                        {Label(tr("Angle (A)")), Number(1196, steepAngle).Spin(1149, 1, upToUpright)}},
                       {Picture(1076, 235)}};
    // The distance arrows move by a fixed 0.1 here, while the stepover of the optimizing page
    // takes its increment from the scene.
    const Group step = stepdown.Describe({.percent = {1071, 1074, PercentSpin(1454)},
                                          .distance = {1070, 1075, {1435, 0.1}},
                                          .count = {1073, 1058, {1468, 1}}});
    return {.columns = {{tolerances.Describe(1072, tolerances.Larger()), region, LevelDirectionGroup(direction, 1069),
                         step}},
            .clicksReportRefusals = true};
  }

  Tolerances tolerances{*this};
  double steepAngle = 0;
  Direction direction{*this};
  Stepdown stepdown{*this};
};

}  // namespace

void AddHorizontalFinishingPages(PageSet &pages) {
  pages.Add<CHfinishParamsDlg>();
  pages.Add<CHfinishCutLeves>();
  pages.Add<CHFinishOptimize>();
  pages.Add<CHfinishEngRet>();
}

// The hill set needs no page for cut levels, because its step down is on the parameters page. It
// offers no level range and no optimizing between levels.
void AddHorizontalHillPages(PageSet &pages) {
  pages.Add<CHfinishHillParamsDlg>();
  pages.Add<CHfinishEngRet>();
}
