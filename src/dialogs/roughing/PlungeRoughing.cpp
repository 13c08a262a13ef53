/*
 * Describes the cut parameters page declared in the header, and defines the engage page that goes
 * with it in plunge roughing. Both keep their values in members or groups, which the ties link to
 * the stored blocks and the descriptions link to controls.
 */
#include "dialogs/PageSet.h"
#include "dialogs/groups/leads.h"
#include "dialogs/roughing/CPlungeRoughParams.h"
#include "dialogs/roughing/roughing.h"

Dialog CPlungeRoughParams::Describe() {
  const Group start{tr("Start Side"), {lines.StartRow()}};
  const Group angle{tr("Angle of Cuts "),
                    {{Number(1054, cutAngle).Spin(1148, 1, BelowZeroTo(1)), UnitLabel(tr("deg"))}}};
  // Percent moves by 1 with a floor of 1; distance and scallop move by 0.1 with a floor of 0.1.
  const Group step = stepover.Describe({.percent = {1065, 1064, {1454, 1, FloorAt(1)}},
                                        .distance = {1066, 1063, {1435, 0.1, FloorAt(0.1)}},
                                        .scallop = {1453, 1455, {1436, 0.1, FloorAt(0.1)}}});
  return {.columns = {{tolerances.Describe(1069, tolerances.Mean()), lines.DescribeDirection({1459, 1460, 1461}), start,
                       Beside(angle), step}},
          .clicksReportRefusals = true};
}

namespace {

class CPlungeRoughEngRet : public OperationPage {
 public:
  CPlungeRoughEngRet() : OperationPage(tr("Engage/Retract")) {}

 private:
  // Only the approach distance is tied here, since the cut transfer is a group constructed with
  // this page as its owner.
  Ties<EntryExit> EntryExitTies() override { return {{approachDistance, &EntryExit::approachDistance}}; }

  Dialog Describe() override {
    const Group approach{tr("Cut Engage/Retract"),
                         {{Label(tr("Approach(D)")), Number(1069, approachDistance).PositiveSpin(1456, 0.1)}},
                         {Picture(1048, 179)}};
    return {{{approach, links.Describe({.greying = Greying::Field})}}};
  }

  double approachDistance = 0;
  CutTransfer links{*this};
};

}  // namespace

void AddPlungeRoughingPages(PageSet &pages) {
  pages.Add<CPlungeRoughParams>();
  pages.Add<CPlungeRoughEngRet>();
}
