#include "dialogs/roughing/CHroughParamsDlg.h"

#include <algorithm>

#include "dialogs/pictures/catalog.h"

Ties<MopCutParams> CHroughParamsDlg::CutTies() {
  const Tie<Cut> start{[this](const Cut &cut) { pocketStart = startAt = cut.cutSide; },
                       [this](Cut &cut) { cut.cutSide = Start(); }};
  return {{intol, &Cut::intol},
          {outol, &Cut::outtol},
          {stock, &Cut::stock},
          {cutPattern, &Cut::pattern},
          {cutDirection, &Cut::cutDirection},
          start,
          {cutAngle, &Cut::cutAngle},
          {cleanupPass, &Cut::patternOption},
          {stepoverMode, &Cut::stepoverMode},
          {stepoverPercent, &Cut::stepoverPercent},
          {stepoverDistance, &Cut::stepoverDistance},
          {scallop, &Cut::scallopHeight}};
}

Dialog CHroughParamsDlg::Describe() {
  const Group pattern{tr("Cut Pattern "),
                      {{Option(1030, tr("Stock Offset (Pocketing)"), cutPattern, CutPattern::Offset)},
                       {Option(1029, tr("Part Offset (Facing)"), cutPattern, CutPattern::PartOffset)},
                       {Option(1125, tr("Linear"), cutPattern, CutPattern::Linear)}},
                      {Picture(1068)}};
  const Group direction{tr("Cut Direction"),
                        {{Option(1049, tr("Climb (Down Cut)"), cutDirection, CutDirection::Climb)},
                         {Option(1048, tr("Conventional (Up Cut)"), cutDirection, CutDirection::Conventional)},
                         {Option(1383, tr("Mixed"), cutDirection, CutDirection::Mixed)}}};
  const Group offset{tr("Offset "),
                     {{Label(tr("Pocket Start Point"))},
                      {Combo(1053, {NumberedText(62091, "Inside"), NumberedText(62092, "Outside")}, pocketStart)}}};
  const Group linear{tr("Linear "),
                     {{Label(tr("Angle of Cuts")), Number(1054, cutAngle).Spin(1148, 1, BelowZeroTo(1))},
                      {Option(1402, tr("Start at Bottom"), startAt, CutSide::Bottom),
                       Option(1400, tr("Start at Top"), startAt, CutSide::Top)},
                      {Check(1138, tr("Cleanup Pass"), cleanupPass)}}};
  return {{{GlobalGroup(), pattern, direction, Beside(offset), Beside(linear), StepoverGroup()}}};
}

Group CHroughParamsDlg::GlobalGroup() {
  const double toleranceStep = std::max(intol, outol);
  return {tr("Global Parameters"),
          {{Label(tr("Intol")), Number(106, intol).PositiveSpin(1463, toleranceStep)},
           {Label(tr("Outol")), Number(1051, outol).PositiveSpin(1462, toleranceStep)},
           {Label(tr("Stock")), Number(1052, stock).Spin(1464, toleranceStep, NoBound())}},
          {Picture(1069, 205)}};
}

Group CHroughParamsDlg::StepoverGroup() {
  constexpr double kStep = 0.1;
  const auto byPercent = [this] { return StepsByPercent(); };
  return {tr("Stepover Control (S)"),
          {{Option(1065, tr("% Tool Diameter"), stepoverMode, StepoverMode::Percent).AlsoWhile(byPercent),
            Number(1064, stepoverPercent).PositiveSpin(1454, kStep)},
           {Option(1066, tr("Distance"), stepoverMode, StepoverMode::Distance),
            Number(1063, stepoverDistance).PositiveSpin(1435, kStep)},
           {Option(1453, tr("Scallop"), stepoverMode, StepoverMode::Scallop),
            Number(1455, scallop).PositiveSpin(1436, kStep)}},
          {Picture(1084, 206)}};
}

void CHroughParamsDlg::OnInitDialog() {
  if (allowedPatterns == kOfferStockOffset && cutPattern == CutPattern::PartOffset) cutPattern = CutPattern::Offset;
  if (allowedPatterns == kOfferPartOffset && cutPattern == CutPattern::Offset) cutPattern = CutPattern::PartOffset;
}

void CHroughParamsDlg::UpdateControls() {
  Show(1030, allowedPatterns & kOfferStockOffset);
  Show(1029, allowedPatterns & kOfferPartOffset);
  Enable(1053, cutPattern != CutPattern::Linear);
  Enable({1054, 1402, 1400, 1138}, cutPattern != CutPattern::Offset && cutPattern != CutPattern::PartOffset);
  SetPicture(1068, PatternPicture({cutPattern, cutDirection, Start() != CutSide::Bottom, cleanupPass != 0}));
  Enable(1064, StepsByPercent());
  Enable(1063, stepoverMode == StepoverMode::Distance);
  Enable(1455, stepoverMode == StepoverMode::Scallop);
}

bool CHroughParamsDlg::StepsByPercent() const {
  return stepoverMode != StepoverMode::Distance && stepoverMode != StepoverMode::Scallop;
}

CutSide CHroughParamsDlg::Start() const { return cutPattern == CutPattern::Linear ? startAt : pocketStart; }
