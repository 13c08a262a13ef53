/*
 * Connects the rotary axis settings with the post definition, lays out their controls and expands
 * the two blocks into samples. DefinitionTies pairs each setting with a field of Post, and
 * Describe binds the same members to controls. The sample strings have no tie, since DrawSamples
 * can rebuild them from the block formats.
 */
#include "postgen/pages/CPP4AxisMotion.h"

#include "postgen/pages/blocks.h"
#include "ppg/PostKeys.h"

PostTies CPP4AxisMotion::DefinitionTies() {
  // Codes and numbers are tied directly. The two blocks may run over several lines, so they go
  // through Lines here and through ExpandLines in DrawSamples.
  return {{aAxisCode, &Post::GENERALMOTION_Aaxis},
          {bAxisCode, &Post::GENERALMOTION_Baxis},
          {cAxisCode, &Post::GENERALMOTION_Caxis},
          {clockwiseRotationCode, &Post::GENERALMOTION_ClockwiseRotation},
          {cclockwiseRotationCode, &Post::GENERALMOTION_CClockwiseRotation},
          {angleScaleFactor, &Post::GENERALMOTION_ScaleFactor},
          {decimalPlaces, &Post::GENERALMOTION_NumOfDecimalPlaces},
          {trailingZeros, &Post::GENERALMOTION_ShowTrailingZeros},
          Lines(motionBlockFormat, &Post::GENERALMOTION_LinearBlock),
          Lines(rapidBlockFormat, &Post::GENERALMOTION_RapidBlock)};
}

Dialog CPP4AxisMotion::Describe() {
  // One length limit for the five code fields of this page. PostWidth::Code is a width, not the
  // Code control that the rows below create.
  constexpr auto kLimit = static_cast<std::size_t>(PostWidth::Code);
  const Group axes{tr("Rotation Axis Code"),
                   {{Label(tr("A AXIS")), Code(1182, aAxisCode, kLimit)},
                    {Label(tr("B AXIS")), Code(1183, bAxisCode, kLimit)},
                    {Label(tr("C AXIS")), Code(1184, cAxisCode, kLimit)}}};
  const Group direction{tr("Rotation Direction Code (Only for Rotate Table )"),
                        {{Label(tr("Clockwise Rotation")), Code(1185, clockwiseRotationCode, kLimit)},
                         {Label(tr("CClockwise Rotation")), Code(1186, cclockwiseRotationCode, kLimit)}}};
  const Group angle{tr("Angle Value"),
                    {{Label(tr("Scale Factor")), ScaleFactor(1187, 1188, angleScaleFactor, 1, 1)},
                     {Label(tr("# Decimal Places")), WholeNumber(1189, 1190, decimalPlaces, 8)},
                     {Check(1191, tr("Trailing Zeros"), trailingZeros).AnyCode()}}};
  // BlockRows gets the text to edit, the string that shows its sample and an action that replaces
  // the text with the default. The rapid group below uses the same default builder and differs
  // only in the variable that it passes, [RAPID] in place of [LINEAR].
  const Group motion{tr("Motion Block"),
                     BlockRows(tr("Block Format"), {1198, 1193, 1199}, motionBlockFormat, motionSampleOutput, 4,
                               [this] { motionBlockFormat = DefaultRotaryBlock("[LINEAR]"); })};
  const Group rapid{tr("Rapid Block"),
                    BlockRows(tr("Block Format"), {1144, 1143, 1105}, rapidBlockFormat, rapidSampleOutput, 2,
                              [this] { rapidBlockFormat = DefaultRotaryBlock("[RAPID]"); })};
  return {{{axes, Beside(direction), Beside(angle), motion, rapid}}};
}

// Sets no variables of its own, so the blocks are expanded with the sample values that are already
// there. CPPMotion, in contrast, sets coordinates and codes first.
void CPP4AxisMotion::DrawSamples() {
  motionSampleOutput = ExpandLines(motionBlockFormat);
  rapidSampleOutput = ExpandLines(rapidBlockFormat);
}
