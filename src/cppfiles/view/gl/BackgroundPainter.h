// BackgroundPainter: fills the picture with one colour, or with a gradient to half its brightness.
#pragma once

#include "CmdTargets/part/Settings.h"

struct BackgroundPainter {
  GradientBackground mode = GradientBackground::Plain;
  RgbColor color;

  // Clears the depth too, and leaves both matrices the identity.
  void Paint() const;
};
