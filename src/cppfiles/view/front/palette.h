// The colours that the engine names by number.
#pragma once

#include "cfiles/base/host/display.h"

// Numbers without a case give white. The meanings of 0 and of the current colour are settled
// before, in ColorIndexToColorRef.
constexpr RgbColor PaletteColor(DisplayColor color) {
  switch (color) {
    case DisplayColor::Blue: return {0, 0, 255};
    case DisplayColor::Green: return {0, 255, 0};
    case DisplayColor::Cyan: return {0, 255, 255};
    case DisplayColor::Red: return {255, 0, 0};
    case DisplayColor::Magenta: return {255, 0, 255};
    case DisplayColor::Yellow: return {255, 255, 0};
    default: return {255, 255, 255};
  }
}
