/*
 * Connects the settings for straight moves with the post definition, lays them out and shows how a
 * linear and a rapid block would come out. DrawSamples first puts a fixed sample point into the
 * coordinate variables, with the register letters of the definition, and then expands each block
 * with its own G code. SetSampleCoordinate does the rounding and formatting for one axis.
 */
#include "postgen/pages/CPPMotion.h"

#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/pages/blocks.h"
#include "ppg/postmath.h"
#include "ppg/variables/PpgTabUtil.h"

namespace {

constexpr double kScaleStep = 0.0001;
// One coordinate fills all decimals, one leaves some over, one has none.
constexpr Vec3 kSamplePoint{0.0123456789, 0.05, 0};

}  // namespace

PostTies CPPMotion::DefinitionTies() {
  // The linear block is a single line: it is tied without Lines, gets one row in the dialog and is
  // expanded with ExpandLine. The rapid block may have several lines and uses the forms for them
  // in all three places.
  return {{linearCode, &Post::MOTION_LinearMotionCode},
          {linearBlockFormat, &Post::MOTION_LinearBlock},
          {rapidCode, &Post::MOTION_RapidMotionCode},
          Lines(rapidBlockFormat, &Post::MOTION_RapidBlock),
          {scaleFactorX, &Post::MOTION_ScaleFactorX},
          {scaleFactorY, &Post::MOTION_ScaleFactorY},
          {scaleFactorZ, &Post::MOTION_ScaleFactorZ},
          {decimalPlaces, &Post::MOTION_NumOfDecimalPlaces},
          {showTrailingZeros, &Post::MOTION_ShowMotionTrailingZeros}};
}

Dialog CPPMotion::Describe() {
  // The default blocks are built from the sheet's definition, which is passed in when the action
  // runs, so they follow its settings at that moment.
  const Group linear = WithRows({tr("Linear Motion Block "), {{Label(tr("G Code")), Code(1036, linearCode)}}},
                                BlockRows(tr("Block Format"), {1140, 1141, 1103}, linearBlockFormat, linearSampleOutput,
                                          1, [this] { linearBlockFormat = DefaultLinearBlock(Sheet().definition); }));
  const Group rapid = WithRows({tr("Rapid Motion Block Format"), {{Label(tr("G Code")), Code(1038, rapidCode)}}},
                               BlockRows(tr("Block Format"), {1142, 1143, 1104}, rapidBlockFormat, rapidSampleOutput, 3,
                                         [this] { rapidBlockFormat = DefaultRapidBlock(Sheet().definition); }));
  const Group coordinates{tr("Motion Coordinates "),
                          {{Label(tr("Scale Factor for X")), ScaleFactor(1200, 1201, scaleFactorX, kScaleStep),
                            Label(tr("# of Decimal Places")), DecimalPlaces(1051, 1052, decimalPlaces)},
                           {Label(tr("Scale Factor for Y")), ScaleFactor(1060, 1061, scaleFactorY, kScaleStep),
                            Check(1167, tr("Show Trailing Zeros"), showTrailingZeros).AnyCode()},
                           {Label(tr("Scale Factor for Z")), ScaleFactor(1063, 1064, scaleFactorZ, kScaleStep)}}};
  return {{{linear, rapid, coordinates}}};
}

void CPPMotion::DrawSamples() {
  const Post &definition = Sheet().definition;
  SetSampleCoordinate("[NEXT_X]", definition.GENERAL_XRegister, kSamplePoint.x);
  SetSampleCoordinate("[NEXT_Y]", definition.GENERAL_YRegister, kSamplePoint.y);
  SetSampleCoordinate("[NEXT_Z]", definition.GENERAL_ZRegister, kSamplePoint.z);
  // Both blocks read the same [G_CODE] variable, so each code is set just before its own block is
  // expanded. If both were set first, the linear sample would show the rapid code. The rapid code
  // stays in the variable afterwards.
  SetSample("[G_CODE]", definition.MOTION_LinearMotionCode);
  linearSampleOutput = ExpandLine(linearBlockFormat);
  SetSample("[G_CODE]", definition.MOTION_RapidMotionCode);
  rapidSampleOutput = ExpandLines(rapidBlockFormat);
}

// Shows the coordinate as a post run writes it.
void CPPMotion::SetSampleCoordinate(std::string_view variable, const std::string &letter, double value) const {
  PostVariable number;
  // The value is rounded before it is formatted. At 4 decimal places 0.0123456789 becomes 0.0123,
  // while 0.05 and 0 stay as they are and so show what the setting for trailing zeros does. The
  // register letter is then put in front of the text.
  Tab_FormatReal(number, postmath_RoundToDecimals(value, decimalPlaces), PpgTabUtil_MotionFormat(Sheet().definition));
  SetSample(variable, letter + number.Text());
}
