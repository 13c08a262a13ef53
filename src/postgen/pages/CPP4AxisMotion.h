// "Multi Axis Motion": the words and blocks of the rotary axes.
#pragma once

#include "postgen/editor/PostPage.h"

// Keeps the page's values as plain members, which the ties link to the post definition and the
// dialog links to controls. The two sample strings are results: DrawSamples overwrites them.
class CPP4AxisMotion : public PostPage {
 public:
  explicit CPP4AxisMotion(CPPGPropertySheet &editor) : PostPage(tr("Multi Axis Motion"), 172, editor) {}

  std::string aAxisCode, bAxisCode, cAxisCode, clockwiseRotationCode, cclockwiseRotationCode;
  double angleScaleFactor = 0;
  int decimalPlaces = 0, trailingZeros = 0;
  std::string motionBlockFormat, motionSampleOutput, rapidBlockFormat, rapidSampleOutput;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  // With 0 decimal places there is no fraction to pad with zeros, so the choice has no effect and
  // is disabled.
  void UpdateControls() override { Enable(trailingZeros, decimalPlaces != 0); }
  void DrawSamples() override;
};
