#include "dialogs/roughing/CHroughEngRetDlg.h"

#include "dialogs/pictures/catalog.h"

Ties<MopEntryExitParams> CHroughEngRetDlg::EntryExitTies() {
  return WithRampTies(
      {{materialMode, &EntryExit::inMaterialEntryType},
       {materialVerticalDistance, &EntryExit::verticalApproachCopy, &EntryExit::verticalApproachDistance},
       Opposite(engageInCutArea, &EntryExit::ownStarts),
       {airMode, &EntryExit::inAirTypeCopy, &EntryExit::inAirType},
       {airLinearExtension, &EntryExit::extensionCopy, &EntryExit::extension},
       {airVerticalDistance, &EntryExit::inAirApproachCopy, &EntryExit::inAirApproachDistance},
       {transfer, &EntryExit::linkMode},
       {skimClearance, &EntryExit::linkClearance}});
}

Dialog CHroughEngRetDlg::Describe() {
  const Group air{tr("Engage/Retract in Air"),
                  {{Option(1064, tr("Vertical Approach(D)"), airMode, kVerticalEngage),
                    Number(1144, airVerticalDistance).PositiveSpin(1488, 0.1)},
                   {Option(1125, tr("Linear Extension (D)"), airMode, kLinearExtension),
                    Number(1126, airLinearExtension).PositiveSpin(1487, 0.1)}},
                  {Picture(1049)}};
  const auto beyondSkim = [this] { return transfer > kSkimTransfer; };
  const Group links{tr("Cut Transfer"),
                    {{Option(1051, tr("Clearance Plane"), transfer, kClearancePlaneTransfer).AlsoWhile(beyondSkim)},
                     {Option(1073, tr("Skim"), transfer, kSkimTransfer)},
                     {Label(tr("Skim Clearance (C)")), Number(1457, skimClearance).PositiveSpin(1458, 0.1)}},
                    {Picture(1050)}};
  return {{{MaterialGroup(), air, links}}};
}

Group CHroughEngRetDlg::MaterialGroup() {
  std::vector<Row> rows = WithRampRows(
      {{Option(1141, tr("Vertical Approach(D)"), materialMode, kVerticalEngage),
        Number(1143, materialVerticalDistance).PositiveSpin(1489, 0.1)},
       {Heading(tr("Ramp "))},
       {Option(1142, tr("Path"), materialMode, kPathRamp), Option(1146, tr("Linear"), materialMode, kLinearRamp),
        Option(1147, tr("Helix"), materialMode, kHelixRamp)}});
  rows.push_back({Check(1319, tr("Always engage in previously cut area if possible"), engageInCutArea)});
  return {tr("Engage/Retract in Material"), rows, {Picture(1048)}};
}

void CHroughEngRetDlg::UpdateControls() {
  if (const int picture = MaterialEntryPicture(materialMode); picture != kNoPicture) {
    SetPicture(1048, picture);
    Enable(1143, materialMode == kVerticalEngage);
    Enable({kAngleField, kHeightField}, materialMode != kVerticalEngage);
    Enable(kDistanceField, materialMode == kLinearRamp);
    Enable(kRadiusField, materialMode == kHelixRamp);
  }
  if (airMode == kVerticalEngage || airMode == kLinearExtension) {
    SetPicture(1049, airMode == kVerticalEngage ? 224 : 223);
    Enable(1144, airMode == kVerticalEngage);
    Enable(1126, airMode == kLinearExtension);
  }
  SetPicture(1050, TransferPicture(transfer));
}
