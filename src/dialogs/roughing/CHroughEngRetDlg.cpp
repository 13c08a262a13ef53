/*
 * Lays out the engage and retract page and keeps its controls in step with the chosen modes.
 * EntryExitTies links the page's members to fields of the stored block, Describe binds the same
 * members to controls, and UpdateControls reads them to choose pictures and enable fields. The
 * ramp's ties and rows come from RampValues.
 */
#include "dialogs/roughing/CHroughEngRetDlg.h"

#include "dialogs/pictures/catalog.h"

// ownStarts is tied through Opposite, so a ticked check box stands for the flag being off.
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
                  {{Option(1064, tr("Vertical Approach(D)"), airMode, AirEntry::Vertical),
                    Number(1144, airVerticalDistance).PositiveSpin(1488, 0.1)},
                   {Option(1125, tr("Linear Extension (D)"), airMode, AirEntry::Extension),
                    Number(1126, airLinearExtension).PositiveSpin(1487, 0.1)}},
                  {Picture(1049)}};
  // The group has only two buttons, so Clearance Plane also answers for modes that compare greater
  // than Skim.
  const auto beyondSkim = [this] { return transfer > LinkMode::Skim; };
  const Group links{tr("Cut Transfer"),
                    {{Option(1051, tr("Clearance Plane"), transfer, LinkMode::ClearancePlane).AlsoWhile(beyondSkim)},
                     {Option(1073, tr("Skim"), transfer, LinkMode::Skim)},
                     {Label(tr("Skim Clearance (C)")), Number(1457, skimClearance).PositiveSpin(1458, 0.1)}},
                    {Picture(1050)}};
  return {{{MaterialGroup(), air, links}}};
}

Group CHroughEngRetDlg::MaterialGroup() {
  std::vector<Row> rows =
      WithRampRows({{Option(1141, tr("Vertical Approach(D)"), materialMode, MaterialEntry::Vertical),
                     Number(1143, materialVerticalDistance).PositiveSpin(1489, 0.1)},
                    {Heading(tr("Ramp "))},
                    {Option(1142, tr("Path"), materialMode, MaterialEntry::PathRamp),
                     Option(1146, tr("Linear"), materialMode, MaterialEntry::LinearRamp),
                     Option(1147, tr("Helix"), materialMode, MaterialEntry::HelixRamp)}});
  // Added after WithRampRows has returned, so that the check box comes below the ramp's measures.
  rows.push_back({Check(1319, tr("Always engage in previously cut area if possible"), engageInCutArea)});
  return {tr("Engage/Retract in Material"), rows, {Picture(1048)}};
}

void CHroughEngRetDlg::UpdateControls() {
  // A mode without a picture leaves the whole group as it stands. Otherwise Vertical enables only
  // its own distance, while each ramp enables angle and height. LinearRamp adds the distance and
  // HelixRamp the radius.
  if (const int picture = MaterialEntryPicture(materialMode); picture != kNoPicture) {
    SetPicture(1048, picture);
    Enable(1143, materialMode == MaterialEntry::Vertical);
    Enable({kAngleField, kHeightField}, materialMode != MaterialEntry::Vertical);
    Enable(kDistanceField, materialMode == MaterialEntry::LinearRamp);
    Enable(kRadiusField, materialMode == MaterialEntry::HelixRamp);
  }
  // A mode that is neither of these two leaves the picture and both fields untouched.
  if (airMode == AirEntry::Vertical || airMode == AirEntry::Extension) {
    SetPicture(1049, airMode == AirEntry::Vertical ? 224 : 223);
    Enable(1144, airMode == AirEntry::Vertical);
    Enable(1126, airMode == AirEntry::Extension);
  }
  SetPicture(1050, TransferPicture(transfer));
}
