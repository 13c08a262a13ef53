#include "dialogs/roughing/CHRoughAdvParamsDlg.h"

#include <algorithm>

Ties<MopCutParams> CHRoughAdvParamsDlg::CutTies() {
  return {{cutRounding, &Cut::cornerRounding},
          {roundingRadius, &Cut::cornerValue1},
          {arcFitPlanes, &Cut::arcFitFlags},
          {fittingTolerance, &Cut::arcFitTolerance},
          {smoothConnections, &Cut::orderPasses}};
}

Dialog CHRoughAdvParamsDlg::Describe() {
  const double radiusStep = std::max(0.5, roundingRadius / 2), toleranceStep = std::max(0.01, fittingTolerance);
  const Group rounding{
      tr("Cut Corner Rounding Options "),
      {{Check(1319, tr("Perform Cut Rounding"), cutRounding)},
       {Label(tr("Rounding Radius (r)")), Number(1407, roundingRadius).PositiveSpin(1481, radiusStep)}},
      {Picture(1069, 392)}};
  const Group arcs{
      tr("Cut Arc Fitting"),
      {{Check(1288, tr("XY Plane"), arcFitPlanes).Bit(kFitArcsInXY)},
       {Check(1049, tr("XZ Plane"), arcFitPlanes).Bit(kFitArcsInXZ)},
       {Check(1050, tr("YZ Plane"), arcFitPlanes).Bit(kFitArcsInYZ)},
       {Label(tr("Fitting Tolerance (t)")), Number(1412, fittingTolerance).PositiveSpin(1480, toleranceStep)}},
      {Picture(1070, 297)}};
  const Group transitions{tr("Smooth Cut Transitions "),
                          {{Check(1420, tr("Use Smooth Cut Connections"), smoothConnections)}},
                          {Picture(1071)}};
  return {.columns = {{rounding, arcs, transitions}}, .clicksReportRefusals = true};
}

void CHRoughAdvParamsDlg::UpdateControls() {
  Enable(1407, cutRounding);
  Enable(1412, arcFitPlanes);
  SetPicture(1071, smoothConnections ? 416 : 417);
}
