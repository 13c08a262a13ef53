/*
 * Builds the dialogs for five roughing patterns from a few shared groups: direction with cleanup,
 * start side and step. The base class holds the values and makes the groups; each Describe puts
 * them in a column and adds what its pattern needs. Picture rules are lambdas over the dialog's
 * members, so they work out the picture from the values at the time they are called.
 */
#include "dialogs/planar/PatternDialogs.h"

#include "dialogs/pictures/patterns.h"

// The cleanup box is added as a further row of the direction group; its label varies by pattern,
// its value does not.
Group PatternDialog::DirectionGroup(const QString &cleanupLabel, Picture::Rule picture, const Direction::Ids &ids) {
  return WithRows(direction.Describe(ids, {Picture(1068, std::move(picture))}), {{Check(1138, cleanupLabel, cleanup)}});
}

Group PatternDialog::SideGroup() {
  return {tr("Start Point"),
          {{Option(1611, tr("Inside"), side, CutSide::Inside), Option(1612, tr("Outside"), side, CutSide::Outside)}}};
}

// The percentage steps by 1 in each pattern; the argument sets only the step of the distance, 1 or
// 0.1 here.
Group PatternDialog::StepGroup(double distanceStep) {
  return stepover.Describe({.title = tr("Step Distance "),
                            .percent = {1065, 1608, {1610, 1}},
                            .distance = {1066, 1609, {1476, distanceStep}},
                            .scallop = {},
                            .percentLabel = tr("% Tool Dia."),
                            .otherwise = std::nullopt,
                            .greying = Greying::FieldAndSpin});
}

// A side other than Inside counts as outside, and a cleanup value other than zero as on.
RoundOptions PatternDialog::AsRound() const {
  return {.direction = direction.cutDirection, .fromOutside = side != CutSide::Inside, .cleanup = cleanup != 0};
}

Dialog COffsetCutsDlg::Describe() {
  const auto picture = [this] {
    return PatternPicture({CutPattern::Offset, direction.cutDirection, side != CutSide::Inside});
  };
  return {.columns = {{DirectionGroup(tr("Corner Cleanup"), picture), SideGroup(), StepGroup(1)}},
          .clicksReportRefusals = true};
}

// Offers no start side, and its picture takes none; the side is still tied by the base class.
Dialog CIslandOffsetCutsDlg::Describe() {
  const auto picture = [this] { return PatternPicture({CutPattern::PartOffset, direction.cutDirection}); };
  return {{{DirectionGroup(tr("Corner Cleanup"), picture), StepGroup(0.1)}}};
}

Ties<MopCutParams> CLinearCutsDlg::CutTies() {
  // Starts from the base ties; without them side and cleanup would no longer be loaded or saved
  // here.
  Ties<Cut> ties = PatternDialog::CutTies();
  ties.emplace_back(cutAngle, &Cut::cutAngle);
  return ties;
}

Dialog CLinearCutsDlg::Describe() {
  const auto picture = [this] {
    return PatternPicture({CutPattern::Linear, direction.cutDirection, side != CutSide::Bottom, cleanup != 0});
  };
  // Uses the same side member as the Inside and Outside options, with Bottom and Top as its
  // values.
  const Group start{tr("Start Point"),
                    {{Option(1402, tr("Start at Bottom"), side, CutSide::Bottom),
                      Option(1400, tr("Start at Top"), side, CutSide::Top)}}};
  const Group angle{tr("Angle of Cuts"), {{Number(1054, cutAngle).Spin(1148, 1, NoBound()), UnitLabel(tr("deg"))}}};
  return {{{DirectionGroup(tr("Cleanup Pass"), picture), start, Beside(angle), StepGroup(0.1)}}};
}

Dialog CSpiralCutsDlg::Describe() {
  const auto picture = [this] { return kPocketSpiralPictures.NumberOf(AsRound()); };
  // Passing kNoId leaves the spiral without a mixed direction; the radial dialog below keeps the
  // default ids.
  return {{{DirectionGroup(tr("Cleanup Pass"), picture, {.mixed = kNoId}), SideGroup(), StepGroup(1)}}};
}

Dialog CRadialCutsDlg::Describe() {
  const auto picture = [this] { return kPocketRayPictures.NumberOf(AsRound()); };
  return {{{DirectionGroup(tr("Cleanup Pass"), picture), SideGroup(), StepGroup(1)}}};
}
