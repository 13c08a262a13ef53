// "Motion": the blocks of straight moves, and the form of coordinates.
#pragma once

#include "postgen/editor/PostPage.h"

// Holds the settings for straight moves and the number format of coordinates. The two sample
// strings are rewritten by DrawSamples and have no tie to the post.
class CPPMotion : public PostPage {
 public:
  explicit CPPMotion(CPPGPropertySheet &editor) : PostPage(tr("Motion"), 108, editor) {}

  std::string linearCode, linearBlockFormat, linearSampleOutput;
  std::string rapidCode, rapidBlockFormat, rapidSampleOutput;
  double scaleFactorX = 0, scaleFactorY = 0, scaleFactorZ = 0;
  int decimalPlaces = 0, showTrailingZeros = 0;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  // Without decimal places there are no trailing zeros to show, so the check box is disabled.
  void UpdateControls() override { Enable(showTrailingZeros, decimalPlaces != 0); }
  void DrawSamples() override;

  // Const because it changes a sample variable and no member of the page.
  void SetSampleCoordinate(std::string_view variable, const std::string &letter, double value) const;
};
