/*
 * Lays out four pages of engage, retract and cut level settings and decides which of their
 * controls are live. A Describe builds rows whose controls are tied to the page's own fields, and
 * the UpdateControls beside it greys the values that the chosen mode or checkbox leaves without
 * use. The two engage pages share the ramp rows, the transfer group and the picture numbers, so a
 * change to one of these shows on both.
 */
#include "dialogs/spare/spare.h"

#include "dialogs/groups/levels.h"

namespace {

constexpr int kVerticalPicture = 179, kRampPicture = 182, kRadialPicture = 183;
constexpr double kStep = 0.1;

// The values come by reference, so that the rows are made for the page's own fields and not for
// copies that end with the call.
std::vector<Row> RampRows(double &angle, double &distance) {
  return {{Label(tr("Angle (A)")), Number(1067, angle).PositiveSpin(1466, kStep)},
          {Label(tr("Distance (D)")), Number(1068, distance).PositiveSpin(1467, kStep)}};
}

Group TransferGroup(CutTransfer &links) {
  return links.Describe({.title = tr("Cut Transfer "), .greying = Greying::Nothing});
}

}  // namespace

Dialog CContourEngageRetract::Describe() {
  // The lambda holds the page and not the mode, so a call reads the mode of that moment: Ramp
  // gives 182, Radial 183 and Vertical 179.
  const auto picture = [this] {
    if (engageMode == Engage::Ramp) return kRampPicture;
    return engageMode == Engage::Radial ? kRadialPicture : kVerticalPicture;
  };
  // The three options share one field, so choosing one gives up the others. Ramp needs two
  // numbers, which follow as rows of their own from RampRows.
  const Group engage{tr("Cut Engage/Retract"),
                     {{Option(1064, tr("Vertical Approach (D)"), engageMode, Engage::Vertical),
                       Number(1069, verticalDistance).PositiveSpin(1459, kStep)},
                      {Option(1066, tr("Radial Extension (R)"), engageMode, Engage::Radial),
                       Number(117, radialExtension).PositiveSpin(1468, kStep)},
                      {Option(1065, tr("Ramp"), engageMode, Engage::Ramp)}},
                     {Picture(1048, picture)}};
  return {{{WithRows(engage, RampRows(rampAngle, rampDistance)), TransferGroup(links)}}};
}

// The tests exclude one another, so the numbers of one mode are live at a time: in Ramp the angle
// and the distance, with the other two greyed.
void CContourEngageRetract::UpdateControls() {
  Enable(verticalDistance, engageMode == Engage::Vertical);
  Enable({rampAngle, rampDistance}, engageMode == Engage::Ramp);
  Enable(radialExtension, engageMode == Engage::Radial);
}

Dialog CFinishEngRet::Describe() {
  // The checkbox outranks the kind: without it the picture is the vertical one, even while
  // engageKind says Ramp.
  const auto picture = [this] {
    if (!needEngageRetract) return kVerticalPicture;
    return engageKind == LeadKind::Ramp ? kRampPicture : kRadialPicture;
  };
  const Group approach{
      tr("Cut Approach Motion "),
      {{Check(1319, tr("Need Approach"), needApproach)},
       {Label(tr("Vertical Approach (D)")), Number(1069, verticalApproach).PositiveSpin(1459, kStep)}}};
  const Group engage{tr("Cut Engage/Retract Motion"),
                     {{Check(1318, tr("Need Engage/Retract "), needEngageRetract)},
                      {Option(1066, tr("Radial (R)"), engageKind, LeadKind::VerticalArc),
                       Number(117, radius).PositiveSpin(1468, kStep)},
                      {Option(1065, tr("Ramp"), engageKind, LeadKind::Ramp)}},
                     {Picture(1048, picture)}};
  return {{{approach, WithRows(engage, RampRows(rampAngle, rampDistance)), TransferGroup(links)}}};
}

// A number of the engage group needs both the checkbox and its own kind. With needEngageRetract at
// 0 and the kind at Ramp, the angle, the distance and the radius are all greyed.
void CFinishEngRet::UpdateControls() {
  EnableWithSpin(verticalApproach, needApproach);
  Enable(engageKind, needEngageRetract);
  EnableWithSpin(rampAngle, needEngageRetract && engageKind == LeadKind::Ramp);
  EnableWithSpin(rampDistance, needEngageRetract && engageKind == LeadKind::Ramp);
  EnableWithSpin(radius, needEngageRetract && engageKind == LeadKind::VerticalArc);
}

Dialog CEngraveCutLevels::Describe() {
  const Group global{tr("Global Parameters "),
                     {{Label(tr("Tolerance:")), Number(1562, tolerance).PositiveSpin(1563, 0.01)}}};
  return {{{global, passes.Describe(tr("Z Depth (RDz)"), tr("Z Depth (FDz)"), 281)}}};
}

Dialog C4thAxisParallelFinishCutLevels::Describe() {
  // The spin of one end is given the value of the other end for its limit, so the two rows can't
  // be described apart.
  const Group levels{
      tr("Cut Levels"),
      {{Check(1131, tr("Top (T)"), topOn), Number(1426, topValue).Spin(1135, kStep, AboveBottom(topOn, bottomValue))},
       {Check(1132, tr("Bottom (B)"), bottomOn),
        Number(1427, bottomValue).Spin(1136, kStep, BelowTop(bottomOn, topValue))}},
      {Picture(kNoId, 421)}};
  return {{{levels, stepdown.Describe({.percent = {1071, 1073}, .distance = {1070, 1074}, .pictures = {}})}}};
}

void C4thAxisParallelFinishCutLevels::UpdateControls() {
  Enable(topValue, topOn);
  Enable(bottomValue, bottomOn);
}
