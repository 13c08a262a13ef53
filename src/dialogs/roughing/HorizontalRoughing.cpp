/*
 * Puts together the pages of horizontal roughing and adds them to a PageSet. Two of the four pages
 * are defined here, mostly out of shared groups that are constructed with the page as their owner.
 * What those groups do not cover, the air entry and the check box, the engage page ties, describes
 * and enables itself.
 */
#include "dialogs/PageSet.h"
#include "dialogs/groups/leads.h"
#include "dialogs/groups/levels.h"
#include "dialogs/pictures/entries.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"
#include "dialogs/roughing/CHroughParamsDlg.h"
#include "dialogs/roughing/roughing.h"

namespace {

class CCutLevels : public OperationPage {
 public:
  CCutLevels() : OperationPage(tr("Cut Levels")) {}

 private:
  Dialog Describe() override {
    // The step can be given in three ways. Percent and count move by 1 with a floor of 1, the
    // distance by 0.1 with a floor of 0.1.
    const Group step = stepdown.Describe({.percent = {1071, 1073, {1140, 1, FloorAt(1)}},
                                          .distance = {1070, 1074, {1435, 0.1, FloorAt(0.1)}},
                                          .count = {1072, 1058, {1436, 1, FloorAt(1)}}});
    return {.columns = {{step, range.Describe(), order.Describe()}}, .clicksReportRefusals = true};
  }

  Stepdown stepdown{*this};
  LevelRange range{*this};
  LevelOrder order{*this};
};

// Into the material, in from the air, and from one cut to the next.
class CHroughEngRetDlg : public OperationPage {
 public:
  CHroughEngRetDlg() : OperationPage(tr("Engage/Retract")) {}

 private:
  Ties<EntryExit> EntryExitTies() override {
    // The block holds the reverse of the check box, so the initial 1 corresponds to ownStarts
    // being off.
    return {Opposite(engageInCutArea, &EntryExit::ownStarts),
            {airMode, &EntryExit::inAirTypeCopy, &EntryExit::inAirType},
            {airLinearExtension, &EntryExit::extensionCopy, &EntryExit::extension},
            {airVerticalDistance, &EntryExit::inAirApproachCopy, &EntryExit::inAirApproachDistance}};
  }

  Dialog Describe() override {
    // The ramp group brings its own rows and picture; only the check box row is added to it.
    const Group material =
        WithRows(ramp.Describe(tr("Engage/Retract in Material"), 1048),
                 {{Check(1319, tr("Always engage in previously cut area if possible"), engageInCutArea)}});
    const Group air{tr("Engage/Retract in Air"),
                    {{Option(1064, tr("Vertical Approach(D)"), airMode, AirEntry::Vertical),
                      Number(1144, airVerticalDistance).PositiveSpin(1488, 0.1)},
                     {Option(1125, tr("Linear Extension (D)"), airMode, AirEntry::Extension),
                      Number(1126, airLinearExtension).PositiveSpin(1487, 0.1)}},
                    {Picture(1049, [this] { return kAirEntryPictures.NumberOf(airMode); })}};
    return {{{material, air, links.Describe({.greying = Greying::Nothing})}}};
  }

  void UpdateControls() override {
    // Each test names the other mode, so a value that is neither of the two leaves both fields
    // enabled instead of greying both.
    Enable(airVerticalDistance, airMode != AirEntry::Extension);
    Enable(airLinearExtension, airMode != AirEntry::Vertical);
  }

  Ramp ramp{*this};
  std::int32_t engageInCutArea = 1;
  AirEntry airMode = AirEntry::Vertical;
  double airVerticalDistance = 0, airLinearExtension = 0;
  CutTransfer links{*this};
};

}  // namespace

void AddHorizontalRoughingPages(PageSet &pages) {
  // allowedPatterns starts at 0, which would hide both offset patterns. Setting both bits gives 1
  // | 2 = 3, and the page then keeps whichever of them is stored.
  pages.Add<CHroughParamsDlg>().allowedPatterns =
      CHroughParamsDlg::kOfferStockOffset | CHroughParamsDlg::kOfferPartOffset;
  pages.Add<CCutLevels>();
  pages.Add<CHroughEngRetDlg>();
  pages.Add<CHRoughAdvParamsDlg>();
}
