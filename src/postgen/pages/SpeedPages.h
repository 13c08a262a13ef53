// "Spindle" and "Feed Rate": a one-line block, and the limits and form of its number.
#pragma once

#include "postgen/editor/PostPage.h"

// Base of both pages. It owns the block, its sample and the number settings, so that ValueGroup
// and the overrides here can work on them, while the derived pages add their codes and ties.
class SpeedPage : public PostPage {
 public:
  using PostPage::PostPage;

  // sampleOutput is derived from blockFormat by DrawSamples and is overwritten there.
  std::string blockFormat, sampleOutput;
  double highValue = 0, lowValue = 0, scaleFactor = 0;
  // Flags are int, not bool, like the page's other whole-number settings; 0 means off.
  int decimalPlaces = 0, showTrailingZeros = 0;

 protected:
  // What the two pages' numbers differ in.
  struct ValueRules {
    // Bounds for highValue, the upper bound for lowValue, and the spin step of scaleFactor.
    double leastHigh, mostHigh, mostLow, scaleStep;
    int trailingZerosId;
  };
  Group ValueGroup(const QString &caption, const ValueRules &rules);
  // With 0 decimal places there are no trailing zeros to show, so the box is disabled.
  void UpdateControls() override { Enable(showTrailingZeros, decimalPlaces != 0); }

 private:
  void DrawSamples() override { sampleOutput = ExpandLine(blockFormat); }
};

class CPPSpindle : public SpeedPage {
 public:
  explicit CPPSpindle(CPPGPropertySheet &editor) : SpeedPage(tr("Spindle"), 109, editor) {}

  std::string spindleCode, clockwiseCode, cclockwiseCode, offCode, surfaceSpeedCode, rotationSpeedCode;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  void SetDefaultBlock();
};

class CPPFeedRate : public SpeedPage {
 public:
  explicit CPPFeedRate(CPPGPropertySheet &editor) : SpeedPage(tr("Feed Rate"), 110, editor) {}

  std::string feedRateCode, perMinuteCode, perRevolutionCode, inverseTimeCode;
  int addAfterMotionCode = 0;
  // Both factors exist beside the inherited scaleFactor and don't replace it.
  double zScaleFactor = 0, angularScaleFactor = 0;
  int angularDecimalPlaces = 0, angularShowTrailingZeros = 0;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  // Extends the base version, which knows nothing of the angular pair.
  void UpdateControls() override;
  void SetDefaultBlock();
};
