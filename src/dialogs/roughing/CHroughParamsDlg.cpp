/*
 * Lays out the cut parameters of horizontal roughing and limits the offset patterns to those the
 * owner allows. The owner has to set allowedPatterns before the page opens. OnInitDialog then
 * replaces a stored offset pattern that is not offered, and UpdateControls hides its button.
 */
#include "dialogs/roughing/CHroughParamsDlg.h"

namespace {

constexpr ControlId kStockOffset{1030}, kPartOffset{1029};

}  // namespace

Dialog CHroughParamsDlg::Describe() {
  const Group patterns = pattern.DescribePattern(
      {{Option(kStockOffset, tr("Stock Offset (Pocketing)"), pattern.cutPattern, CutPattern::Offset)},
       {Option(kPartOffset, tr("Part Offset (Facing)"), pattern.cutPattern, CutPattern::PartOffset)}});
  const auto byTenths = [](int id) { return Arrows{id, 0.1, FloorAt(0.1)}; };
  const Group step = stepover.Describe({.percent = {1065, 1064, byTenths(1454)},
                                        .distance = {1066, 1063, byTenths(1435)},
                                        .scallop = {1453, 1455, byTenths(1436)}});
  return {{{tolerances.Describe(1069, tolerances.Larger()), patterns, pattern.DescribeDirection(),
            pattern.DescribeOffset(tr("Pocket Start Point")), pattern.DescribeLinear(BelowZeroTo(1)), step}}};
}

void CHroughParamsDlg::OnInitDialog() {
  CutPattern &chosen = pattern.cutPattern;
  // Only a page limited to one offset pattern swaps: with allowedPatterns 1, a stored PartOffset
  // becomes Offset. With 3 or 0 neither test holds.
  if (allowedPatterns == kOfferStockOffset && chosen == CutPattern::PartOffset) chosen = CutPattern::Offset;
  if (allowedPatterns == kOfferPartOffset && chosen == CutPattern::Offset) chosen = CutPattern::PartOffset;
}

void CHroughParamsDlg::UpdateControls() {
  Show(kStockOffset, allowedPatterns & kOfferStockOffset);
  Show(kPartOffset, allowedPatterns & kOfferPartOffset);
}
