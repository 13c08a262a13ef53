/*
 * Describes and ties the tolerance, stock and compensation fields of three kinds of operation. The
 * surface and planar sections tie their own fields to the cut block, while the engraving one has
 * no ties here and replaces a tolerance that is too small when the dialog opens.
 */
#include "dialogs/groups/tolerances.h"

namespace {

double EngravingStep(bool metric) { return metric ? 0.01 : 0.001; }

}  // namespace

Ties<MopCutParams> Tolerances::CutTies() { return {{intol, &Cut::intol}, {outol, &Cut::outtol}, {stock, &Cut::stock}}; }

Group Tolerances::Describe(int pictureId) { return Describe(pictureId, Arrows(), Arrows(), Arrows()); }

// Stock gets NoBound, so its spin may go below 0, while the tolerances keep the default bound.
Group Tolerances::Describe(int pictureId, double step) {
  return Describe(pictureId, {1463, step}, {1462, step}, {1464, step, NoBound()});
}

Group Tolerances::Describe(int pictureId, const Arrows &inner, const Arrows &outer, const Arrows &ofStock) {
  return {tr("Global Parameters"),
          {{Label(tr("Intol")), Number(106, intol).Spin(inner)},
           {Label(tr("Outol")), Number(1051, outol).Spin(outer)},
           {Label(tr("Stock")), Number(1052, stock).Spin(ofStock)}},
          {Picture(pictureId, 205)}};
}

Ties<MopCutParams> PlanarTolerances::CutTies() {
  // Two sections can split one block: the finishing one takes outtol and finishStock, the other
  // intol and stock. Compensation is the same field for both.
  return {{tolerance, ofFinishing ? &Cut::outtol : &Cut::intol},
          {stockAllowance, ofFinishing ? &Cut::finishStock : &Cut::stock},
          {compensation, &Cut::compensation}};
}

Group PlanarTolerances::Describe(const Ids &ids) {
  const auto choices = Combo::Numbered({NumberedText(62509, "NONE"), NumberedText(62510, "ON")});
  return {ids.title,
          {{Label(tr("Tolerance:")), Number(ids.tolerance, tolerance).Spin(ids.toleranceSpin)},
           {Label(tr("Stock:")), Number(1052, stockAllowance).Spin(ids.stockSpin)},
           {Label(tr("Compensation:")), Combo(ids.compensation, choices, compensation)}},
          {ids.picture}};
}

Group EngravingTolerance::Describe(bool metric) {
  return {tr("Global Parameters "),
          {{Label(tr("Tolerance:")), Number(1562, tolerance).Spin({1563, EngravingStep(metric)})}}};
}

void EngravingTolerance::OnInitDialog(bool metric) {
  constexpr double kLeastTolerance = 1e-7;
  // The negated test also catches NaN, along with 0 and negatives. In metric, 0 or 1e-8 becomes
  // 0.01, while 0.0005 stays.
  if (!(tolerance > kLeastTolerance)) tolerance = EngravingStep(metric);
}
