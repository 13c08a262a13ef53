/*
 * Ties three sections to the entry and exit block: the transfer between cuts, the way into
 * material, and the lead at one end of a pass. Each greys the values that its chosen kind does not
 * use. Transfer and ramp may show a stored code as another choice while the member keeps the code
 * itself. The flags storedReversed and rampsOnly are read when the ties are made, so they must be
 * set before that.
 */
#include "dialogs/groups/leads.h"

#include "dialogs/pictures/entries.h"

namespace {

// Any code other than ClearancePlane becomes ClearancePlane, so this undoes itself for the two
// known codes only.
LinkMode Reversed(LinkMode mode) {
  return mode == LinkMode::ClearancePlane ? LinkMode::Skim : LinkMode::ClearancePlane;
}

}  // namespace

Ties<MopEntryExitParams> CutTransfer::EntryExitTies() {
  const Tie<EntryExit> reversed{[this](const EntryExit &block) { transfer = Reversed(block.linkMode); },
                                [this](EntryExit &block) {
                                  // Written only if the choice differs from what the block already
                                  // means. An unknown code loads as ClearancePlane, and without
                                  // this test saving would replace it with Skim.
                                  if (transfer != Reversed(block.linkMode)) block.linkMode = Reversed(transfer);
                                }};
  return {storedReversed ? reversed : Tie<EntryExit>(transfer, &EntryExit::linkMode),
          {skimClearance, &EntryExit::linkClearance}};
}

Group CutTransfer::Describe(const Ids &ids) {
  // Kept for UpdateControls. Until then it is Greying::Nothing, so an earlier update leaves the
  // clearance alone.
  greying = ids.greying;
  // Codes above Skim look like the clearance plane in the option and the picture, but transfer
  // itself is not changed.
  const auto shown = [this] { return transfer > LinkMode::Skim ? LinkMode::ClearancePlane : transfer; };
  Number clearance = Number(1457, skimClearance).PositiveSpin(1458, 0.1);
  if (ids.checksRange) clearance.Between(0, kLongest);
  return {ids.title,
          {{Option(1051, tr("Clearance Plane"), transfer, LinkMode::ClearancePlane).AlsoWhile([shown] {
             return shown() == LinkMode::ClearancePlane;
           })},
           {Option(1073, tr("Skim"), transfer, LinkMode::Skim)},
           {Label(tr("Skim Clearance (C)")), clearance}},
          {Picture(1050, [shown] { return kTransferPictures.NumberOf(shown()); })}};
}

void CutTransfer::UpdateControls() {
  // A code below ClearancePlane matches neither option, so the clearance stays open for it.
  Enable(skimClearance, transfer == LinkMode::Skim || transfer < LinkMode::ClearancePlane, greying);
}

Ties<MopEntryExitParams> Ramp::EntryExitTies() {
  Ties<EntryExit> ties{{kind, &EntryExit::inMaterialEntryType},
                       {rampAngle, &EntryExit::rampAngleDeg},
                       {rampHeight, &EntryExit::rampHeight},
                       {rampDistance, &EntryExit::rampDistance},
                       {helixRadius, &EntryExit::helixRadius}};
  // A page with ramps only has no field for this distance. Without a tie, this section leaves both
  // stored distances as they are.
  if (!rampsOnly)
    ties.emplace_back(verticalApproach, &EntryExit::verticalApproachCopy, &EntryExit::verticalApproachDistance);
  return ties;
}

// For display and greying only. With rampsOnly a stored Vertical appears as the path ramp, with
// angle and height open, yet kind stays Vertical until the user picks another.
MaterialEntry Ramp::Shown() const {
  using enum MaterialEntry;
  return rampsOnly && kind != LinearRamp && kind != HelixRamp ? PathRamp : kind;
}

Group Ramp::Describe(const QString &title, int pictureId) {
  using enum MaterialEntry;
  Group group{title, {}, {Picture(pictureId, [this] { return kMaterialEntryPictures.NumberOf(Shown()); })}};
  if (!rampsOnly) {
    group.rows = {{Option(1141, tr("Vertical Approach(D)"), kind, Vertical),
                   Number(1143, verticalApproach).PositiveSpin(1489, 0.1)},
                  {Heading(tr("Ramp "))}};
  }
  return WithRows(group, {{Option(1142, tr("Path"), kind, PathRamp).AlsoWhile([this] { return Shown() == PathRamp; }),
                           Option(1146, tr("Linear"), kind, LinearRamp), Option(1147, tr("Helix"), kind, HelixRamp)},
                          {Label(tr("Angle (A)")), Number(1139, rampAngle).PositiveSpin(1490, 1)},
                          {Label(tr("Height (H)")), Number(1309, rampHeight).PositiveSpin(1491, 0.1)},
                          {Label(tr("Distance (D)")), Number(1140, rampDistance).PositiveSpin(1493, 0.1)},
                          {Label(tr("Radius(R)")), Number(1145, helixRadius).PositiveSpin(1492, 0.1)}});
}

void Ramp::UpdateControls() {
  using enum MaterialEntry;
  const bool unknown = kMaterialEntryPictures.NumberOf(Shown()) == kNoPicture;
  // Not redundant: Section::Enable still asks the condition from OnlyWhile, so this greys the
  // options while the section is not in use.
  Enable(kind, true);
  if (!rampsOnly) Enable(verticalApproach, unknown || Shown() == Vertical);
  Enable({rampAngle, rampHeight}, Shown() != Vertical);
  Enable(rampDistance, unknown || Shown() == LinearRamp);
  Enable(helixRadius, unknown || Shown() == HelixRamp);
}

// One tie handles the whole block, because which numbers count depends on the kind stored beside
// them.
Ties<MopEntryExitParams> LeadMotion::EntryExitTies() {
  return {{[this](const EntryExit &block) { Load(block); }, [this](EntryExit &block) { Save(block); }}};
}

void LeadMotion::Load(const EntryExit &block) {
  motionKind = block.*fields.kind;
  length = motionKind == kinds.linear ? block.*fields.length : 0;
  angle = motionKind == kinds.linear ? block.*fields.angle : 0;
  radius = motionKind == kinds.radial ? block.*fields.radius : 0;
  // Must follow the reads above, which go by the stored kind. A lead stored as none thus appears
  // as linear with length 0, and Save turns that back into none.
  if (motionKind == LeadKind::None || (kinds.othersAreNone && motionKind != kinds.radial)) motionKind = kinds.linear;
}

void LeadMotion::Save(EntryExit &block) const {
  // A kind that matches neither option leaves the block untouched, so its code and numbers
  // survive.
  if ((saves && !saves()) || (motionKind != kinds.linear && motionKind != kinds.radial)) return;
  block.*fields.kind = motionKind;
  // A lead needs a size: linear with length 0 ends in the last branch as none, whatever its angle.
  // Saving a radial lead leaves the old length and angle in the block, where Load ignores them.
  if (motionKind == kinds.linear && length != 0) {
    block.*fields.length = length;
    block.*fields.angle = angle;
  } else if (motionKind == kinds.radial && radius != 0) {
    block.*fields.radius = radius;
  } else {
    block.*fields.kind = LeadKind::None;
    block.*fields.length = block.*fields.angle = block.*fields.radius = 0;
  }
}

Group LeadMotion::Describe(const QString &title) {
  const auto picture = [this] {
    if (motionKind == kinds.linear) return kinds.linearPicture;
    return motionKind == kinds.radial ? kinds.radialPicture : kNoPicture;
  };
  return {title,
          {{Option(1125, tr("Linear"), motionKind, kinds.linear), Option(1066, tr("Radial"), motionKind, kinds.radial)},
           {Label(tr("Length (L)")), Number(1126, length).Spin(LeadLengthSpin(1476))},
           {Label(tr("Angle (A)")), Number(1054, angle).Spin(LeadAngleSpin(1148))},
           {Label(tr("Radius (R)")), Number(117, radius).Spin(LeadLengthSpin(1477))}},
          {Picture(1048, picture)}};
}

void LeadMotion::UpdateControls() {
  // Both tests ask for the opposite kind, so a code that is neither linear nor radial leaves all
  // three fields open.
  Enable({length, angle}, motionKind != kinds.radial);
  Enable(radius, motionKind != kinds.linear);
}
