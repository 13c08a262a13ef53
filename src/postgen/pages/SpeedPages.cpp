/*
 * Builds the two pages that edit how a spindle speed and a feed rate are written. DefinitionTies
 * pairs page members with the Post fields that store them, and Describe binds the same members to
 * controls by id, so the members are where stored data and input meet. ValueGroup makes the number
 * rows that both pages share and takes their differences as ValueRules. The block rows are given
 * SetDefaultBlock, which rebuilds blockFormat from the prefix and postfix in the sheet's
 * definition.
 */
#include "postgen/pages/SpeedPages.h"

#include "postgen/editor/CPPGPropertySheet.h"

namespace {

// One step for the feed, Z feed and angular feed factors. The spindle page passes its own, finer
// step of 0.0001.
constexpr double kFeedScaleStep = 0.1;

// The lower bound lies above zero, so a factor of 0 or below is out of range for both pages.
Number Scale(int id, int spinId, double &member, double step) {
  return ScaleFactor(id, spinId, member, step).Between(0.00001, 10000000);
}

// The same two bounds are given twice: the lambda clamps what a spin step leads to, and Between
// covers the field itself. With the spindle's bounds of 0.1 and 10000000, stepping down from 1
// leads to 0, which the clamp turns into 0.1. std::clamp needs `least` to be no greater than
// `most`.
Number Limit(int id, int spinId, double &member, double least, double most) {
  // The first argument, the value before the step, plays no part, so it has no name. The bounds
  // are captured by value because the lambda outlives this call.
  const auto within = [=](double, double after) { return std::clamp(after, least, most); };
  return Number(id, member).Precise().Spin(spinId, 1, within).Between(least, most);
}

}  // namespace

// The controls are bound to the members of this page object, not to copies. High and low are
// limited separately and not against each other. Both pages use the same ids here except for the
// trailing zeros box, whose id comes in with the rules.
Group SpeedPage::ValueGroup(const QString &caption, const ValueRules &rules) {
  return {caption,
          {{Label(tr("High Value")), Limit(1068, 1069, highValue, rules.leastHigh, rules.mostHigh)},
           {Label(tr("Low Value")), Limit(1014, 1015, lowValue, 0, rules.mostLow)},
           {Label(tr("Scale Factor")), Scale(1049, 1050, scaleFactor, rules.scaleStep)},
           {Label(tr("# of Decimal Places")), DecimalPlaces(1051, 1052, decimalPlaces)},
           {Check(rules.trailingZerosId, tr("Show Trailing Zeros"), showTrailingZeros).AnyCode()}}};
}

// sampleOutput has no tie because it is worked out again from blockFormat. The block prefix and
// postfix have none either: the page has no member for them, and SetDefaultBlock reads them from
// the definition.
PostTies CPPSpindle::DefinitionTies() {
  return {{blockFormat, &Post::SPINDLE_Block},
          {spindleCode, &Post::SPINDLE_Code},
          {clockwiseCode, &Post::SPINDLE_ClockwiseRotationCode},
          {cclockwiseCode, &Post::SPINDLE_CClockwiseRotationCode},
          {offCode, &Post::SPINDLE_OffCode},
          {surfaceSpeedCode, &Post::SPINDLE_ConstantSurfaceSpeed},
          {rotationSpeedCode, &Post::SPINDLE_ConstantRotationSpeed},
          {highValue, &Post::SPINDLE_HighValue},
          {lowValue, &Post::SPINDLE_LowValue},
          {scaleFactor, &Post::SPINDLE_ScaleFactor},
          {decimalPlaces, &Post::SPINDLE_NumOfDecimalPlaces},
          {showTrailingZeros, &Post::SPINDLE_ShowSpindleTrailingZeros}};
}

// The groups hold references to the page's members and a lambda that captures `this`, so the page
// must outlive the dialog description.
Dialog CPPSpindle::Describe() {
  const Group block = WithRows({tr("Block  Format"), {{Label(tr("Spindle Code")), Code(1070, spindleCode)}}},
                               BlockRows(tr("Spindle Block Format"), {1140, 1141, 1103}, blockFormat, sampleOutput, 1,
                                         [this] { SetDefaultBlock(); }));
  const Group direction{tr("Spindle Direction "),
                        {{Label(tr("Clockwise Rotation Code")), Code(1062, clockwiseCode)},
                         {Label(tr("C-Clockwise Rotation Code")), Code(1063, cclockwiseCode)},
                         {Label(tr("Spindle Off Code")), Code(1072, offCode)}}};
  const Group modes{tr("Spindle Mode "),
                    {{Label(tr("Constant Surface Speed")), Code(1061, surfaceSpeedCode)},
                     {Label(tr("Constant Rotation Speed")), Code(1066, rotationSpeedCode)}}};
  // Designated initializers must follow the order in which ValueRules declares its members.
  const Group speed = ValueGroup(
      tr("Spindle RPM "),
      {.leastHigh = 0.1, .mostHigh = 10000000, .mostLow = 1000000, .scaleStep = 0.0001, .trailingZerosId = 1164});
  return {{{block, direction, Beside(modes), speed}}};
}

// Changes only the page's blockFormat; the definition is read and not written. With an empty
// prefix and postfix the result is "[SPINDLE_CODE][SPINDLE_SPD][SPINDLE_ARC]". The code stands as
// a placeholder, so a later change of the spindle code needs no new format.
void CPPSpindle::SetDefaultBlock() {
  const Post &definition = Sheet().definition;
  blockFormat =
      definition.SPINDLE_BlockPrefix + "[SPINDLE_CODE][SPINDLE_SPD][SPINDLE_ARC]" + definition.SPINDLE_BlockPostfix;
}

// The three angular members go to the FEEDRATE_Feed... fields, while scaleFactor, decimalPlaces
// and showTrailingZeros go to the fields without that second "Feed". Swapping the two sets would
// still compile, as their types are the same.
PostTies CPPFeedRate::DefinitionTies() {
  return {{blockFormat, &Post::FEEDRATE_Block},
          {feedRateCode, &Post::FEEDRATE_Code},
          {addAfterMotionCode, &Post::FEEDRATE_OutputPlace},
          {perMinuteCode, &Post::FEEDRATE_UnitsPerMinute},
          {perRevolutionCode, &Post::FEEDRATE_UnitsPerRevolution},
          {inverseTimeCode, &Post::FEEDRATE_InverseTime},
          {highValue, &Post::FEEDRATE_HighValue},
          {lowValue, &Post::FEEDRATE_LowValue},
          {scaleFactor, &Post::FEEDRATE_ScaleFactor},
          {decimalPlaces, &Post::FEEDRATE_NumOfDecimalPlaces},
          {showTrailingZeros, &Post::FEEDRATE_ShowTrailingZeros},
          {zScaleFactor, &Post::FEEDRATE_ZScaleFactor},
          {angularScaleFactor, &Post::FEEDRATE_FeedScaleFactor},
          {angularDecimalPlaces, &Post::FEEDRATE_FeedNumOfDecimalPlaces},
          {angularShowTrailingZeros, &Post::FEEDRATE_FeedShowTrailingZeros}};
}

Dialog CPPFeedRate::Describe() {
  const Row code{Label(tr("Feed Rate Code")), Code(1076, feedRateCode),
                 Check(1134, tr("Add after Next Motion Code"), addAfterMotionCode).AnyCode()};
  const Group block = WithRows(
      {tr("Block Format"), {code}},
      BlockRows(tr("Block Format"), {1140, 1141, 1102}, blockFormat, sampleOutput, 1, [this] { SetDefaultBlock(); }));
  const Group modes{tr("Feed Rate Modes "),
                    {{Label(tr("Units/Min Code:")), Code(1216, perMinuteCode), Label(tr("Units/Rev Code:")),
                      Code(1217, perRevolutionCode)},
                     {Label(tr("Inverse Time Code:")), Code(1218, inverseTimeCode)}}};
  // The Z factor is added here and not in ValueGroup because the spindle has no counterpart to it.
  // It shares the range and step of the main factor.
  const Group feed =
      WithRows(ValueGroup(tr("Feed Rate Value"), {.leastHigh = 0,
                                                  .mostHigh = 1000000,
                                                  .mostLow = 100000,
                                                  .scaleStep = kFeedScaleStep,
                                                  .trailingZerosId = 1161}),
               {{Label(tr("Z Feed Rate Scale Factor")), Scale(1055, 1056, zScaleFactor, kFeedScaleStep)}});
  // The angular number has its own scale, decimals and trailing zeros, but no high or low limit of
  // its own.
  const Group angular{tr("Angular Feedrate Value"),
                      {{Label(tr("Scale Factor")), Scale(1157, 1158, angularScaleFactor, kFeedScaleStep)},
                       {Label(tr("# of Decimal Places")), DecimalPlaces(1172, 1160, angularDecimalPlaces)},
                       {Check(1173, tr("Show Trailing Zeros"), angularShowTrailingZeros).AnyCode()}}};
  return {{{block, modes, feed, Beside(angular)}}};
}

void CPPFeedRate::UpdateControls() {
  // The base call handles the main trailing zeros box; without it, only the angular box would
  // follow its decimal places.
  SpeedPage::UpdateControls();
  Enable(angularShowTrailingZeros, angularDecimalPlaces != 0);
}

// Takes prefix and postfix from the FEEDRATE fields, apart from those of the spindle. A prefix of
// "X" and an empty postfix give "X[FEEDRATE_CODE][FEEDRATE]".
void CPPFeedRate::SetDefaultBlock() {
  const Post &definition = Sheet().definition;
  blockFormat = definition.FEEDRATE_BlockPrefix + "[FEEDRATE_CODE][FEEDRATE]" + definition.FEEDRATE_BlockPostfix;
}
