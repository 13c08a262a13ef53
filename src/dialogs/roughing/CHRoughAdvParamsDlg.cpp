/*
 * Provides the last page of the facing, pocketing and profiling sheets, with arc fitting and
 * smooth connections. The roughing version derives from the facing one, reuses its ties and groups
 * and adds corner rounding. It also greys the numbers whose options are off.
 */
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"

#include <algorithm>

Ties<MopCutParams> CFaceAdvParamsPage::CutTies() {
  return {{arcFitPlanes, &Cut::arcFitFlags},
          {fittingTolerance, &Cut::arcFitTolerance},
          {smoothConnections, &Cut::smoothConnections}};
}

Dialog CFaceAdvParamsPage::Describe() { return {{{ArcsGroup(), TransitionsGroup(575, 576)}}}; }

Group CFaceAdvParamsPage::ArcsGroup() {
  // The step is the tolerance itself, but at least 0.01: 0.05 steps by 0.05, and 0 still steps by
  // 0.01.
  const double step = std::max(0.01, fittingTolerance);
  // The three boxes share one integer, each with a bit of its own, so the planes can be combined
  // freely.
  return {tr("Cut Arc Fitting"),
          {{Check(1288, tr("XY Plane"), arcFitPlanes).Bit(kFitArcsInXY)},
           {Check(1049, tr("XZ Plane"), arcFitPlanes).Bit(kFitArcsInXZ)},
           {Check(1050, tr("YZ Plane"), arcFitPlanes).Bit(kFitArcsInYZ)},
           {Label(tr("Fitting Tolerance (t)")), Number(1412, fittingTolerance).PositiveSpin(1480, step)}},
          {Picture(1070, 297)}};
}

// The picture numbers come from the caller and are copied into the lambda, which is used after
// this function has returned.
Group CFaceAdvParamsPage::TransitionsGroup(int smoothPicture, int plainPicture) {
  return {tr("Smooth Cut Transitions "),
          {{Check(1420, tr("Use Smooth Cut Connections"), smoothConnections)}},
          {Picture(1071, [=, this] { return smoothConnections ? smoothPicture : plainPicture; })}};
}

Ties<MopCutParams> CHRoughAdvParamsDlg::CutTies() {
  Ties<Cut> ties = CFaceAdvParamsPage::CutTies();
  ties.insert(ties.end(), {{cutRounding, &Cut::cornerRounding}, {roundingRadius, &Cut::roundingRadius}});
  return ties;
}

Dialog CHRoughAdvParamsDlg::Describe() {
  // Half the radius, but at least 0.5: a radius of 4 steps by 2, one of 0.6 by 0.5.
  const double step = std::max(0.5, roundingRadius / 2);
  const Group rounding{tr("Cut Corner Rounding Options "),
                       {{Check(1319, tr("Perform Cut Rounding"), cutRounding)},
                        {Label(tr("Rounding Radius (r)")), Number(1407, roundingRadius).PositiveSpin(1481, step)}},
                       {Picture(1069, 392)}};
  return {.columns = {{rounding, ArcsGroup(), TransitionsGroup(416, 417)}}, .clicksReportRefusals = true};
}

// arcFitPlanes is a set of bits, so the tolerance is open as soon as one plane is checked.
void CHRoughAdvParamsDlg::UpdateControls() {
  Enable(roundingRadius, cutRounding);
  Enable(fittingTolerance, arcFitPlanes);
}
