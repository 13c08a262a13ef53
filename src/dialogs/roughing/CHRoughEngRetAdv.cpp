#include "dialogs/roughing/CHRoughEngRetAdv.h"

#include "dialogs/pictures/catalog.h"

Ties<MopEntryExitParams> CHRoughEngRetAdv::EntryExitTies() {
  return {Opposite(allLevels, &EntryExit::ownStarts),
          {airLinearExtension, &EntryExit::extension},
          {airVerticalDistance, &EntryExit::inAirApproachDistance},
          {transfer, &EntryExit::linkMode},
          {skimClearance, &EntryExit::linkClearance}};
}

Dialog CHRoughEngRetAdv::Describe() {
  const auto length = [](int id, double &member, int spinId) {
    return Number(id, member).PositiveSpin(spinId, 0.1).Between(0, 1000000);
  };
  const Group pages{{}, {{Placeholder(kPlaceholder)}}};
  const Group air{tr("Engage/Retract in Air"),
                  {{Label(tr("Linear Extension (D):")), length(1126, airLinearExtension, 1487)},
                   {Label(tr("Vertical Approach (V):")), length(1144, airVerticalDistance, 1488)},
                   {Check(1489, tr("Apply entry/exit at all cut levels"), allLevels)}},
                  {Picture(1049, 223)}};
  const auto beyondSkim = [this] { return transfer > LinkMode::Skim; };
  const Group links{tr("Cut Transfer"),
                    {{Option(1051, tr("Clearance Plane"), transfer, LinkMode::ClearancePlane).AlsoWhile(beyondSkim)},
                     {Option(1073, tr("Skim"), transfer, LinkMode::Skim)},
                     {Label(tr("Skim Clearance (C)")), length(1457, skimClearance, 1458)}},
                    {Picture(1050)}};
  return {{{pages, air, links}}};
}

void CHRoughEngRetAdv::UpdateControls() {
  Enable({1457, 1458}, transfer == LinkMode::Skim || transfer < LinkMode::ClearancePlane);
  SetPicture(1050, TransferPicture(transfer));
}

Ties<MopEntryExitParams> CHRoughEngageAdv::EntryExitTies() {
  return WithRampTies(
      {{approachLength, &EntryExit::verticalApproachDistance}, {engageMode, &EntryExit::inMaterialEntryType}});
}

Dialog CHRoughEngageAdv::Describe() {
  const Group approach{tr("Approach Motion "),
                       {{Label(tr("Length (L)")), Number(1128, approachLength).PositiveSpin(1478, 0.1)}}};
  const auto shownAsPath = [this] { return ShownMode() == MaterialEntry::PathRamp; };
  const Group engage{
      tr("Engage Motion"),
      WithRampRows({{Option(1142, tr("Path"), engageMode, MaterialEntry::PathRamp).AlsoWhile(shownAsPath),
                     Option(1146, tr("Linear"), engageMode, MaterialEntry::LinearRamp),
                     Option(1147, tr("Helix"), engageMode, MaterialEntry::HelixRamp)}}),
      {Picture(1243)}};
  return {{{approach, engage}}};
}

void CHRoughEngageAdv::UpdateControls() {
  Enable(kDistanceField, engageMode == MaterialEntry::LinearRamp);
  Enable(kRadiusField, engageMode == MaterialEntry::HelixRamp);
  SetPicture(1243, MaterialEntryPicture(ShownMode()));
}

MaterialEntry CHRoughEngageAdv::ShownMode() const {
  return engageMode == MaterialEntry::LinearRamp || engageMode == MaterialEntry::HelixRamp ? engageMode
                                                                                           : MaterialEntry::PathRamp;
}

Ties<MopEntryExitParams> CHRoughRetractAdv::EntryExitTies() {
  const auto load = [this](const EntryExit &block) {
    LoadRetract(block);
    LoadDeparture(block);
    loaded = Values();
  };
  const auto save = [this](EntryExit &block) {
    if (!WasShown() && Values() == loaded) return;
    SaveRetract(block);
    SaveDeparture(block);
  };
  return {{load, save}};
}

std::array<double, 6> CHRoughRetractAdv::Values() const {
  return {
      static_cast<double>(retractMode), retractLength, retractAngle, retractRadius, departureLength, departureAngle};
}

void CHRoughRetractAdv::LoadRetract(const EntryExit &block) {
  retractMode = block.inMaterialExitType == LeadKind::None ? LeadKind::Line : block.inMaterialExitType;
  if (block.inMaterialExitType == LeadKind::None) {
    retractLength = retractAngle = retractRadius = 0;
  } else if (retractMode == LeadKind::Line) {
    retractLength = block.inMaterialExitLength;
    retractAngle = block.inMaterialExitAngle;
  } else if (retractMode == LeadKind::Arc) {
    retractRadius = block.inMaterialExitRadius;
  }
}

void CHRoughRetractAdv::SaveRetract(EntryExit &block) const {
  if (retractMode != LeadKind::Line && retractMode != LeadKind::Arc) return;
  block.inMaterialExitType = retractMode;
  if (retractMode == LeadKind::Line && retractLength != 0) {
    block.inMaterialExitLength = retractLength;
    block.inMaterialExitAngle = retractAngle;
  } else if (retractMode == LeadKind::Arc && retractRadius != 0) {
    block.inMaterialExitRadius = retractRadius;
  } else {
    block.inMaterialExitType = LeadKind::None;
    block.inMaterialExitLength = block.inMaterialExitAngle = block.inMaterialExitRadius = 0;
  }
}

void CHRoughRetractAdv::LoadDeparture(const EntryExit &block) {
  const Approach kind = block.inMaterialDepartureType;
  if (kind != Approach::None && kind != Approach::Line) return;
  departureLength = block.inMaterialDepartureLength;
  departureAngle = kind == Approach::Line ? block.inMaterialDepartureAngle : 0;
}

void CHRoughRetractAdv::SaveDeparture(EntryExit &block) const {
  block.inMaterialDepartureType = departureLength != 0 ? Approach::Line : Approach::None;
  block.inMaterialDepartureLength = departureLength;
  block.inMaterialDepartureAngle = departureAngle;
}

Dialog CHRoughRetractAdv::Describe() {
  const Bound notNegative = BelowZeroTo(0);
  const Group retract{tr("Retract Motion"),
                      {{Option(1125, tr("Linear"), retractMode, LeadKind::Line),
                        Option(1066, tr("Radial"), retractMode, LeadKind::Arc)},
                       {Label(tr("Length (L)")), Number(1126, retractLength).Spin(1476, 0.1, notNegative)},
                       {Label(tr("Angle (A)")), Number(1054, retractAngle).Spin(1148, 1, notNegative)},
                       {Label(tr("Radius (R)")), Number(117, retractRadius).Spin(1477, 0.1, notNegative)}},
                      {Picture(1048)}};
  const Group departure{tr("Departure Motion "),
                        {{Label(tr("Length (L)")), Number(1536, departureLength).Spin(1540, 0.1, notNegative)},
                         {Label(tr("Angle (A)")), Number(1537, departureAngle).Spin(1541, 1, notNegative)}}};
  return {{{retract, departure}}};
}

void CHRoughRetractAdv::UpdateControls() {
  Enable({1126, 1054}, retractMode != LeadKind::Arc);
  Enable(117, retractMode != LeadKind::Line);
  SetPicture(1048, retractMode == LeadKind::Line ? 592 : retractMode == LeadKind::Arc ? 590 : kNoPicture);
}
