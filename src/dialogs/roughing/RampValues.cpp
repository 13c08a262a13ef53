/*
 * Appends the four ramp measures to what a page already has, as ties and as rows. Both functions
 * take their list by value and return it extended, so the page's own entries stay in front.
 */
#include "dialogs/roughing/RampValues.h"

#include "classlib/Form.h"

Ties<MopEntryExitParams> RampValues::WithRampTies(Ties<MopEntryExitParams> ties) {
  // The eight ties of CHroughEngRetDlg, for example, come back as twelve.
  ties.insert(ties.end(), {{rampAngle, &MopEntryExitParams::rampAngleDeg},
                           {rampHeight, &MopEntryExitParams::rampHeight},
                           {rampDistance, &MopEntryExitParams::rampDistance},
                           {helixRadius, &MopEntryExitParams::helixRadius}});
  return ties;
}

std::vector<Row> RampValues::WithRampRows(std::vector<Row> rows) {
  rows.insert(rows.end(), {{Label(tr("Angle (A)")), Number(kAngleField, rampAngle).PositiveSpin(1490, 1)},
                           {Label(tr("Height (H)")), Number(kHeightField, rampHeight).PositiveSpin(1491, 0.1)},
                           {Label(tr("Distance (D)")), Number(kDistanceField, rampDistance).PositiveSpin(1493, 0.1)},
                           {Label(tr("Radius(R)")), Number(kRadiusField, helixRadius).PositiveSpin(1492, 0.1)}});
  return rows;
}
