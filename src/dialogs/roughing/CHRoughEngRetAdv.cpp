/*
 * Sets how roughing enters and leaves the material, and how it moves in the air. The main page
 * holds the moves in the air and the transfer, and keeps a place for the nested engage and retract
 * pages. The retract page writes to the block only if it has been shown, so exit settings the user
 * never looked at stay as they were.
 */
#include "dialogs/roughing/CHRoughEngRetAdv.h"

Ties<MopEntryExitParams> CHRoughEngRetAdv::EntryExitTies() {
  // The box and the stored flag are opposites: a checked box means that ownStarts is off.
  return {Opposite(allLevels, &EntryExit::ownStarts),
          {airLinearExtension, &EntryExit::extension},
          {airVerticalDistance, &EntryExit::inAirApproachDistance}};
}

Dialog CHRoughEngRetAdv::Describe() {
  // Gives both lengths in the air the same step and the same limits, from 0 to the longest that
  // the transfer group allows.
  const auto length = [](int id, double &member, int spinId) {
    return Number(id, member).PositiveSpin(spinId, 0.1).Between(0, CutTransfer::kLongest);
  };
  const Group pages{{}, {{Placeholder(kPlaceholder)}}};
  const Group air{tr("Engage/Retract in Air"),
                  {{Label(tr("Linear Extension (D):")), length(1126, airLinearExtension, 1487)},
                   {Label(tr("Vertical Approach (V):")), length(1144, airVerticalDistance, 1488)},
                   {Check(1489, tr("Apply entry/exit at all cut levels"), allLevels)}},
                  {Picture(1049, 223)}};
  return {{{pages, air, links.Describe({.checksRange = true})}}};
}

Dialog CHRoughEngageAdv::Describe() {
  const Group approach{tr("Approach Motion "),
                       {{Label(tr("Length (L)")), Number(1128, approachLength).PositiveSpin(1478, 0.1)}}};
  return {{{approach, ramp.Describe(tr("Engage Motion"), 1243)}}};
}

// The retract group is told through member pointers which fields of the block to use, here the
// four of the exit in material. The last argument lists the kinds of lead it offers, a line and an
// arc.
CHRoughRetractAdv::CHRoughRetractAdv()
    : OperationPage(tr("Exit")),
      retract(*this,
              {&EntryExit::inMaterialExitType, &EntryExit::inMaterialExitLength, &EntryExit::inMaterialExitAngle,
               &EntryExit::inMaterialExitRadius},
              {LeadKind::Line, LeadKind::Arc, 592, 590}) {
  // Keeps the group from saving when the page was not opened, the same rule that SaveDeparture
  // applies to its own fields.
  retract.saves = [this] { return WasShown(); };
}

Ties<MopEntryExitParams> CHRoughRetractAdv::EntryExitTies() {
  return {
      {[this](const EntryExit &block) { LoadDeparture(block); }, [this](EntryExit &block) { SaveDeparture(block); }}};
}

void CHRoughRetractAdv::LoadDeparture(const EntryExit &block) {
  const Approach kind = block.inMaterialDepartureType;
  // A departure of another kind cannot be shown here, so the members keep their values and the
  // block is not read further.
  if (kind != Approach::None && kind != Approach::Line) return;
  departureLength = block.inMaterialDepartureLength;
  // Without a departure the stored angle has no meaning, so the page starts at 0.
  departureAngle = kind == Approach::Line ? block.inMaterialDepartureAngle : 0;
}

void CHRoughRetractAdv::SaveDeparture(EntryExit &block) const {
  if (!WasShown()) return;
  // The kind follows from the length: 5 at 30 degrees is saved as a line, while a length of 0 is
  // saved as None, with the angle still written.
  block.inMaterialDepartureType = departureLength != 0 ? Approach::Line : Approach::None;
  block.inMaterialDepartureLength = departureLength;
  block.inMaterialDepartureAngle = departureAngle;
}

Dialog CHRoughRetractAdv::Describe() {
  const Group departure{tr("Departure Motion "),
                        {{Label(tr("Length (L)")), Number(1536, departureLength).Spin(LeadLengthSpin(1540))},
                         {Label(tr("Angle (A)")), Number(1537, departureAngle).Spin(LeadAngleSpin(1541))}}};
  return {{{retract.Describe(tr("Retract Motion")), departure}}};
}
